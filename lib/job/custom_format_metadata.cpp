/*
 * Adds to the script the lines that put metadata into pictures and PDF documents. The generated
 * code first prints the values into an argument file and then runs ExifTool or xmp-rewrite with
 * it, so the printing line must always come before its command. PDF values pass through variables
 * that add_xmp_variable() defines and xmp_variable() names. Where all pages share a document,
 * multi_page_ makes both of them use the copies taken from the first page. write_pdf_tags() and
 * rewrite_xmp() work on the same document one after the other, each changing it in place.
 */
#include "job/custom_format_steps.h"

#include "config/kvn_version.h"
// The steps that write metadata. Values come from bar codes, text recognition and people: in the files that
// the tools read their arguments from, each is one argument or one line, whatever it holds.

namespace
{

constexpr auto P = GEN_PAGE_FINALIZE_CMDS;

// A tag of ExifTool with the setting that gives its value.
struct tag {
    const char *name, *setting;
};
constexpr tag IPTC_TAGS[] = {
    {"-IPTC:ObjectName=", "iptc_object_name"},
    {"-IPTC:By-line=", "iptc_by_line"},
    {"-IPTC:By-lineTitle=", "iptc_by_line_title"},
    {"-IPTC:CopyrightNotice=", "iptc_copyright_notice"},
    {"-IPTC:Caption-Abstract=", "iptc_caption_abstract"},
    {"-IPTC:Writer-Editor=", "iptc_writer_editor"},
    {"-IPTC:Headline=", "iptc_headline"},
    {"-IPTC:SpecialInstructions=", "iptc_special_instructions"},
    {"-IPTC:Keywords=", "iptc_keywords"},
    {"-IPTC:SupplementalCategories=", "iptc_supplemental_categories"},
    {"-IPTC:Source=", "iptc_source"},
    {"-IPTC:Credit=", "iptc_credit"},
    {"-IPTC:City=", "iptc_city"},
    {"-IPTC:Sub-Location=", "iptc_sub_location"},
    {"-IPTC:Province-State=", "iptc_province_state"},
    {"-IPTC:Country-PrimaryLocationName=", "iptc_country"},
    {"-IPTC:OriginalTransmissionReference=", "iptc_org_trans_ref"},
};
constexpr tag IPTC_CORE_TAGS[] = {
    {"-XMP-iptcCore:CountryCode=", "iptc_core_country_code"},
    {"-XMP-iptcCore:CreatorCity=", "iptc_core_creator_city"},
    {"-XMP-iptcCore:CreatorCountry=", "iptc_core_creator_country"},
    {"-XMP-iptcCore:CreatorAddress=", "iptc_core_creator_address"},
    {"-XMP-iptcCore:CreatorPostalCode=", "iptc_core_creator_postal_code"},
    {"-XMP-iptcCore:CreatorRegion=", "iptc_core_creator_region"},
    {"-XMP-iptcCore:CreatorWorkEmail=", "iptc_core_creator_work_email"},
    {"-XMP-iptcCore:CreatorWorkTelephone=", "iptc_core_creator_work_telephone"},
    {"-XMP-iptcCore:CreatorWorkUrl=", "iptc_core_creator_work_url"},
    {"-XMP-iptcCore:IntellectualGenre=", "iptc_core_intellectual_genre"},
    {"-XMP-iptcCore:Location=", "iptc_core_location"},
    {"-XMP-iptcCore:Scene=", "iptc_core_scene"},
    {"-XMP-iptcCore:SubjectCode=", "iptc_core_subject_code"},
};

// JPEG 2000 files have no other place for their resolution, and ExifTool would write 72 dots per inch.
constexpr const char *FROM_COLOURS = "\n-ICC_Profile\n"
                                     "-Exif:XResolution<${PixelsPerUnitX;$_=int($_*0.254+0.5)/10}\n"
                                     "-Exif:YResolution<${PixelsPerUnitY;$_=int($_*0.254+0.5)/10}\n";

// What a PDF document says of itself, in the order of the tools' arguments.
constexpr const char *PDF_TAGS[] = {"title",        "author",   "description", "subject", "rights",
                                    "webstatement", "keywords", "copyright",   "creator"};

// The programs that change a file in place. ExifTool's source is where it finds the tags.
custom_command exiftool(std::string_view debug, const std::string &source, const std::string &file)
{
    // "-overwrite_original" keeps ExifTool from leaving a second file with "_original" in its name
    // beside each one that it changes. The file to be changed must still be there when the command
    // starts, hence "delete_dst=0".
    return custom_command(debug, " delete_dst=0")
        .program_of("exiftool_exe")
        .source(source)
        .output(file)
        .options("-charset filename=utf8 -overwrite_original");
}

custom_command xmp_rewrite(std::string_view debug, const std::string &pdf)
{
    return custom_command(debug, " delete_dst=0").program("xmp-rewrite").source(pdf).output(pdf);
}

} // namespace

// ---- pictures ----

// The line of a picture that has an orientation; 0 stands for none, and no reader knows it.
std::string custom_format_steps::orientation_line()
{
    // Returns the name of a variable that holds a whole line or nothing. An orientation of 6 gives
    // "-Exif:Orientation#=6" with its newline, 0 an empty text. The "#" has ExifTool take the
    // number as it is stored, not as a description.
    const std::string value = script.name("orientation"),
                      line =
                          script.variable(GEN_EXIFTOOL_OPTIONS, "orientation_line", "", "", INDEX_CALL_NONE);
    script.line(GEN_EXIFTOOL_OPTIONS, "  strcpy(" + line + ", \"\");\n  if(" + value +
                                          " > 0) {\n    sprintf(" + line +
                                          ", \"-Exif:Orientation#=%d\\n\", " + value + ");\n  }");
    return line;
}

void custom_format_steps::write_tags(custom_function where, const std::string &file, bool is_jpeg)
{
    script.line(where, "  /* exiftool write. */");
    // The call has to stand between the two lines of the condition. It goes to the commands of the
    // page and not to where, because the values of the first page are wanted; the argument file
    // then waits until the document is joined and where runs.
    if (multi_page_) { // a document of all pages has the values of its first one
        script.line(P, "  if(images_processed == 1) {");
        run_function(P, "gen_exiftool_options", file, ".exif");
        script.line(P, "  }");
    } else {
        run_function(where, "gen_exiftool_options", file);
    }

    // Collects one long print statement, which is added to the script only at the end of the
    // options. The "exif" here and the ".exif" of the command below name the same file and must be
    // changed together.
    custom_printf options("__func_printf_data_file__(" + file + ", \"exif\", 0, ");
    // name ends in "=", and the variable's value fills the rest of the line. Numbers need "%d" in
    // place of the usual conversion.
    auto add = [&](std::string_view name, const std::string &variable, const char *conversion = "%:line:s") {
        options.text(name).value(conversion, variable).text("\n");
    };
    // Defines a variable for the setting in the same generated function that prints it, so it does
    // not exist outside of that.
    auto add_setting = [&](std::string_view name, const char *setting, const char *first = "") {
        add(name, script.variable(GEN_EXIFTOOL_OPTIONS, setting, set[setting], first));
    };
    add_setting("-Make=", "exif_make", "Make");
    add("-CreateDate=", "tifftag_create_date");
    add("-DateTime=", "tifftag_create_date");
    options.text(std::string("-Exif:Software=Korvane ") + KVN_VERSION + "\n");
    add("-Exif:ModifyDate=", "tifftag_create_date");
    add("-Exif:DateTimeOriginal=", "tifftag_create_date");
    if (set.on("exif"))
        add_setting("-Exif:Artist=", "exif_artist", "Artist");
    // A TIFF describes its picture by tags such as these itself, so they are written for JPEG
    // only.
    if (set.on("exif") && is_jpeg) {
        add("-Exif:ImageHeight=", script.name("image_height"), "%d");
        add("-Exif:ImageWidth=", script.name("image_width"), "%d");
        add("-Exif:SamplesPerPixel=", script.name("samples_per_pixel"), "%d");
        add("-Exif:BitsPerSample=", script.name("bits_per_channels"));
        // Printed by a plain "%s", as the value brings its own newline: without an orientation no
        // line at all is left in the file.
        options.value("%s", orientation_line());
        add("-Exif:PhotometricInterpretation#=", script.name("photometric_interpretation"), "%d");
    }
    // "-TagsFromFile" with the file itself as its source: the tags behind it are read from the
    // picture and written back to it. The resolution is turned from dots per metre into dots per
    // inch with one decimal: 11811 * 0.254 + 0.5 is 3000.494, cut to 3000, and a tenth of that is
    // 300.
    if (set["fileformat"] == "jpeg2000")
        options.text("-TagsFromFile\n").value("%:line:s", file).text(COLOURS + std::string(FROM_COLOURS));
    add_setting("-Exif:Model=", "exif_model", "Model");
    add("-Exif:CameraSerialNumber=", "scanner_serial_nr");
    if (set.on("iptc")) {
        for (const tag &row : IPTC_TAGS)
            add_setting(row.name, row.setting);
        // Left without a value here and filled by the line below. time(0) is asked when the
        // generated code runs, so this is the day of finalizing, not the day on which the format
        // was saved.
        std::string today =
            script.variable(GEN_EXIFTOOL_OPTIONS, "iptc_date_created", "", "19700101", INDEX_CALL_NONE);
        script.line(GEN_EXIFTOOL_OPTIONS, "  sprintf_date(" + today + ", \"%Y%m%d\", time(0));");
        add("-IPTC:DateCreated=", today);
        add_setting("-xmp:usageterms=", "xmp_usage_terms");
    }
    if (set.on("iptc_core"))
        for (const tag &row : IPTC_CORE_TAGS)
            add_setting(row.name, row.setting);
    // The file to be changed is the last line of the arguments; only then is the statement
    // complete and put into the script.
    script.line(GEN_EXIFTOOL_OPTIONS, options.value("%:line:s", file).statement());

    // "-m": names of people and archives are longer than the 32 letters after which it would cut them.
    script.line(where, exiftool("custom_magick_exif_cmd", file, file)
                           .options("-m -codedcharacterset=utf8 -@")
                           .argument("", file, ".exif")
                           .statement());
}

// ---- PDF documents ----

std::string custom_format_steps::xmp_variable(const std::string &name) const
{
    // Gives the name only. The variable exists once add_xmp_variable() has been called for the
    // same name.
    return script.name((multi_page_ ? "first_xmp_" : "xmp_") + name);
}

// A document of all pages has the values of its first one.
std::string custom_format_steps::add_xmp_variable(const std::string &name)
{
    std::string value = set["xmp_" + name];
    // Only an empty creator is replaced; other empty settings stay empty and are still defined, as
    // the commands print them regardless.
    if (value.empty() && name == "creator") // what has made the pages
        value = "%s(scanner_device_name)";
    const std::string of_page = script.variable(GEN_PAGE_VARS, "xmp_" + name, value, "");
    if (!multi_page_)
        return of_page;
    const std::string of_first = script.variable(GEN_PAGE_VARS, "first_xmp_" + name, "", "", INDEX_CALL_NONE);
    // Has to follow the definition of the page's variable in the same function, since it copies
    // that value. Later pages change their own variable but not the copy.
    script.line(GEN_PAGE_VARS,
                "  if(images_processed == 1) {\n    strcpy(" + of_first + ", " + of_page + ");\n  }");
    return of_first;
}

void custom_format_steps::add_xmp_variables()
{
    // Must hold every name that a PDF_TAGS table or rewrite_xmp() uses. "marker" is not in the
    // table of this file, but rewrite_xmp() prints it as "marked" and make_pdf() prints it too.
    for (const char *name : {"title", "author", "keywords", "marker", "rights", "subject", "webstatement",
                             "description", "copyright", "creator"})
        add_xmp_variable(name);
}

void custom_format_steps::write_pdf_tags(custom_function where, const std::string &pdf,
                                         const std::string &parameters)
{
    script.line(where, "  /* exif par file ><P>< */");
    custom_printf file("printf_file(" + parameters + ", ");
    // The names are turned into std::string on purpose: '-' added to a const char * would move the
    // pointer by 45 places instead of joining the texts.
    for (const std::string name : PDF_TAGS)
        file.text('-' + name + '=').value("%:line:s", xmp_variable(name)).text("\n");
    script.line(where, file.statement());

    script.line(where, "  /* write exif par ><P>< */");
    // The document is not in the argument file, so it follows as an argument of its own.
    script.line(where, exiftool("custom_magick_write_exif_par_cmd", parameters, pdf)
                           .options("-@")
                           .argument("", parameters)
                           .argument("", pdf)
                           .statement());
}

void custom_format_steps::rewrite_xmp(custom_function where, const std::string &pdf,
                                      const std::string &parameters)
{
    script.line(where, "  /* xmp par file ><P>< */");
    custom_printf file("printf_file(" + parameters + ", ");
    // xmp-rewrite wants an option and its value apart, with a space and not "=", so the value is
    // printed as one argument by "%:arg:s" and not as the rest of a line.
    auto add = [&](const std::string &option, const std::string &variable) {
        file.text('-' + option + ' ').value("%:arg:s", variable).text("\n");
    };
    add("pdf-file", pdf);
    for (const std::string name : PDF_TAGS)
        add(name, xmp_variable(name));
    add("marked", xmp_variable("marker"));
    // Whether the PDF becomes version 1.7 is decided by a variable of the generated code, the same
    // one that set_pdf_version() uses.
    add("v-1-7", "__var_tesseract_patch_1_7__");
    script.line(where, file.statement());

    script.line(where, "  /* patch xmp ><P>< */");
    script.line(where, xmp_rewrite("custom_magick_xmp_rewrite_cmd", pdf)
                           .options("--cmd-line-file")
                           .argument("", parameters)
                           .statement());
}

void custom_format_steps::set_pdf_version(custom_function where, const std::string &pdf)
{
    script.line(where, "  /* patch xmp version ><P>< */");
    // "-patch no" leaves the metadata as it is and has only the version looked after. Two
    // arguments and a file are few enough for the command line, so no argument file is written.
    script.line(where, xmp_rewrite("custom_magick_xmp_rewrite_version_cmd", pdf)
                           .options("-patch no -v-1-7")
                           .argument("", "__var_tesseract_patch_1_7__")
                           .options("-pdf-file")
                           .argument("", pdf)
                           .statement());
}
