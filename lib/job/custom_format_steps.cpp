#include "job/custom_format_steps.h"

#include <algorithm>

namespace
{

constexpr auto P = GEN_PAGE_FINALIZE_CMDS;

// `colour` is "#rrggbb".
std::string rgba(const std::string &colour, const std::string &opacity)
{
    std::string text = "rgba(";
    for (int at : {1, 3, 5})
        text += std::to_string(std::stoi(colour.substr(at, 2), nullptr, 16)) + ',';
    return text + (opacity == "100" ? "1.0" : "0." + opacity) + ')';
}

} // namespace

// ---- names and paths ----

// The variables `part`_path, _name and _full_path of one output file, from the settings of that name.
void custom_format_steps::add_path(const std::string &setting, const std::string &part)
{
    const std::string &use = set[setting + "_use_image_path"];
    const std::string path = use == "custom" ? "%:unixpath:s(" + script.name("custom_image_path") + ")"
                             : use == "off"  ? set[setting + "_path"]
                                             : "%s(image_path)";
    std::string directory = script.path_variable(GEN_INIT, part + "path", path, "path-default");
    std::string name = script.path_variable(GEN_INIT, part + "name", set[setting + "_name"], "name-default");
    script.path_variable(GEN_INIT, part + "full_path", "%s(" + directory + ")/%s(" + name + ")",
                         "full-path-default");
}

// A text that goes beside every page's file.
void custom_format_steps::add_page_file(const std::string &setting)
{
    add_path(setting, setting + '_');
    script.line(GEN_PATH_CHECK_LIST, "  __append_path_check_list__(" + script.name(setting + "_path") + ");");
    std::string full = script.name(setting + "_full_path");
    script.line(GEN_PAGE_FILE_NAMES, "  /* gen file name */");
    std::string name =
        script.path_variable(GEN_PAGE_FILE_NAMES, setting + "_name", set[setting + "_name"], "name-default");
    script.line(GEN_PAGE_FILE_NAMES,
                "  create_path(" + full + ", 0, " + script.name(setting + "_path") + ", " + name + ");");
    // Of formats with one file for all pages, jobs do not call GEN_FILE_CHECK.
    script.line(multi_page_ ? P : GEN_FILE_CHECK, "  __append_file_check_list__(" + full + ");");
}

void custom_format_steps::name_file(bool multi_page, const custom_format_file &format)
{
    multi_page_ = multi_page;
    const std::string part = multi_page ? "mpage_" : "";
    const auto where = multi_page ? GEN_MPAGE_FILE_NAMES : GEN_PAGE_FILE_NAMES;
    add_path("image_file", part);
    if (multi_page) {
        script.line(GEN_INIT, "  __append_path_create_list__(<P>_mpage_path);");
    } else if (format.has_picture) {
        script.line(GEN_FILE_CHECK, "  __append_file_check_list__(<P>_full_path);");
        script.line(GEN_PATH_CHECK_LIST, "  __append_path_check_list__(<P>_path);");
    }
    std::string name = script.path_variable(where, part + "name", set["image_file_name"],
                                            multi_page ? "image-mpage-file-name" : "image-file-name");
    std::string ext = script.path_variable(GEN_INIT, "ext", "", "img-ext");
    script.line(where, "  /* gen image file name ext */");
    if (format.has_ext) {
        script.line(where, "  strcpy      (" + ext + ", \"" + format.ext + "\");");
        script.line(where, "  repl_img_ext(" + name + ", " + ext + ", 1);");
    }
    script.line(where, "  create_path (" + script.name(part + "full_path") + ", 0, " +
                           script.name(part + "path") + ", " + name + ");");
}

// Finalize runs one of the format's functions, which writes the file or what belongs to it.
void custom_format_steps::run_function(custom_function where, const std::string &function,
                                       const std::string &file, std::string_view ending)
{
    script.line(where, custom_printf("fprintf(__var_finalize_cmd_fp__, ")
                           .text("exec \"__" + script.name(function) + "__\" \"")
                           .value("%:str:s", file)
                           .text(std::string(ending) + "\"\n")
                           .statement());
}

// ---- pictures ----

void custom_format_steps::add_tiff_options(custom_command &command)
{
    const std::string &compression = set["tiff_compr"];
    command.options("-format tiff -compress " + (compression == "deflate" ? "zip" : compression));
    if (!set.on("tiff_metadata"))
        return;
    struct tag {
        const char *setting, *variable, *first, *define;
    };
    constexpr tag TAGS[] = {
        {"tifftag_artist", "tifftag_artist", "Artist", "tiff:artist="},
        {"tifftag_software", "tifftag_software", "Software", "tiff:software="},
        {"tifftag_model", "tifftag_model", "Model", "tiff:model="},
        {"tifftag_make", "tifftag_make", "Make", "tiff:make="},
        {"tifftag_hostcomputer", "tifftag_hostcomputer", "hostcomputer", "tiff:hostcomputer="},
        {"tifftag_document_name", "tifftag_document", "Document Name", "tiff:document="},
        {"tifftag_copyright", "tifftag_copyright", "Copyright", "tiff:copyright="},
    };
    for (const tag &row : TAGS)
        command.options("-define").argument(
            row.define, script.variable(GEN_PAGE_VARS, row.variable, set[row.setting], row.first));
    command.options("-define").argument("tiff:timestamp=", "tifftag_create_date");
}

void custom_format_steps::add_size_options(custom_command &command)
{
    const std::string &dpi = set["dpi"], &keep = set["resize_preserve_ratio"];
    if (set.on("resample"))
        command.options("-resample " + dpi + 'x' + dpi);
    if (set["resample"] == "resize") {
        // The page stays as wide or high on paper, also in a document.
        const std::string factor =
            keep == "height" ? set["resize_height"] + "/h" : set["resize_width"] + "/w";
        command.options("-set density %[fx:resolution.x*" + factor + "]x%[fx:resolution.y*" + factor + ']');
        command.options("-resize " + (keep == "height" ? "" : set["resize_width"]) + 'x' +
                        (keep == "width" ? "" : set["resize_height"]) + (keep == "off" ? "!" : ""));
    }
}

// A text reaches ImageMagick as the value of a definition, which it takes as it is. In a text of its own it
// would look for escapes and file names.
void custom_format_steps::add_texts(custom_command &command)
{
    if (set.on("insert_text")) {
        command.options("-pointsize " + set["insert_text_pointsize"] + " -fill " +
                        rgba(set["insert_text_fg_color"], set["insert_text_opacity"]) +
                        " -family Arial -gravity " + set["insert_text_gravity"] + " -define");
        command.argument("korvane:insert-text=",
                         script.variable(GEN_PAGE_VARS, "insert_text_text", set["insert_text_text"], ""));
        command.options("-annotate " + set["insert_text_rotate"]).argument("%[korvane:insert-text]");
        command.options("-alpha remove -alpha off"); // ink that is seen through leaves a channel for it
    }
    if (set.on("append_text")) {
        std::string text = script.variable(GEN_PAGE_VARS, "append_text_text", set["append_text_text"], "");
        // There is no picture of an empty text.
        script.line(P, "  if(strlen(" + text + ") == 0) {\n    strcpy(" + text + ", \" \");\n  }");
        command.options("-pointsize " + set["append_text_pointsize"] + " -fill " +
                        set["append_text_fg_color"] + " -background " + set["append_text_bg_color"] +
                        " -family Arial -define");
        // By itself the picture of a text has 16 bits and transparency, and gives both to the page.
        command.argument("korvane:append-text=", text).options("(").argument("label:%[korvane:append-text]");
        command.options("-alpha off -depth 8 ) -gravity " + set["append_text_gravity"] + " -append");
    }
}

void custom_format_steps::convert(const std::string &format, const std::string &from, const std::string &to)
{
    const bool adds_colours = set.on("insert_text") || set.on("append_text") || set["watermark"] != "off";
    script.line(P, "  /* convert to image */");
    custom_command command("image_magick_cmd");
    command.program_of("image_magick_exe").source(from).output(to);
    // Some files count per centimetre, which rounds what was a whole number per inch; JPEG would cut that
    // off.
    command.options("-units PixelsPerInch").argument("", from).options("-auto-orient -set density");
    command.options("%[fx:round(resolution.x*10)/10]x%[fx:round(resolution.y*10)/10]");
    if (format == "jpeg") // which cannot be seen through; it would be black there
        command.options("-background white -alpha remove");
    if (set["fileformat"].find("tiff") != std::string::npos)
        add_tiff_options(command);
    add_size_options(command);
    if (has_profile()) // pages that have one are converted to it
        command.options(profile_is_of_scanner ? "+profile * -profile" : "+profile !icc,* -profile")
            .argument("", "job_files_path", '/' + set["profile"]);
    if (set["fileformat"] == "jpeg" || set["fileformat"] == "jpeg2000")
        command.options("-quality " + set["jpeg_quality"]);
    if (set["fileformat"] == "jpeg") // without a word ImageMagick leaves out colours
        command.options("-sampling-factor " +
                        (set["chroma_subsampling"] == "off" ? "4:4:4" : set["chroma_subsampling"]));
    if (adds_colours)
        command.options("-set option:korvane:depth %[fx:z<8?8:z] -colorspace sRGB"); // grey pages take none
    add_texts(command);
    if (set["watermark"] != "off")
        command.argument("", "job_files_path", '/' + set["watermark"])
            .options("-compose dissolve -define compose:args=" + set["watermark_opacity"] + " -gravity " +
                     set["watermark_gravity"] + " -composite");
    if (adds_colours) // black and white pages have one bit for each; what is still grey is written as grey
        command.options("-set depth %[korvane:depth] -type Optimize");
    // ImageMagick writes neither profile nor resolution into JPEG 2000 files. A PNG file has both, and takes
    // only a profile that suits the picture.
    if (set["fileformat"] == "jpeg2000")
        command.options("( +clone -crop 1x1+0+0 +repage -write")
            .argument("png:", to, COLOURS)
            .options("+delete )");
    script.line(P, command.argument(format + ':', to).statement());
}

void custom_format_steps::make_pyramid(const std::string &from, const std::string &to)
{
    script.line(P, "  /* Create vips image pyramid. */");
    custom_command command("vips_cmd", " no_dst_check=1");
    command.program_of("vips_exe")
        .source(from)
        .output(to, set["vips_format"] == "dz" ? ".dzi" : "") // by which finalize knows it
        .options("dzsave")
        .argument("", from)
        .argument("", to);
    command.options("--layout " + set["vips_format"]);
    command.options("--suffix " + (set["vips_image_format"] == "jpeg"
                                       ? ".jpg[background=255,Q=" + set["vips_jpeg_quality"] + ']'
                                       : ".tif"));
    script.line(P, command.statement());
}

void custom_format_steps::copy(custom_function where, const std::string &from, const std::string &to,
                               std::string_view ending, std::string_view keys)
{
    script.line(where, "  /* copy tmp image to image dir. */");
    script.line(where, custom_command("copy_cmd", keys)
                           .program_of("kvn_copy_exe")
                           .source(from, ending)
                           .output(to)
                           .argument("", from, ending)
                           .argument("", to)
                           .statement());
}

// ---- text recognition ----

void custom_format_steps::recognise_text(const std::string &from)
{
    struct output {
        const char *setting, *ending, *config;
        const char *keys = "";
    };
    constexpr output FILES[] = {
        {"tess_alto", ".xml", "alto"},
        {"tess_hocr", ".hocr", "hocr"},
        {"tess_tsv", ".tsv", "tsv"},
        {"tess_text", ".txt", "txt", " check_len=0"}, // a page may have no text
    };
    // The form keeps "searchable" when another format is chosen.
    const bool is_searchable = set["fileformat"] == "pdf" && set.yes("pdf_searchable");
    if (!is_searchable &&
        std::ranges::none_of(FILES, [this](const output &file) { return set.on(file.setting); }))
        return;
    // Beside the page itself, what is written would stay in the job.
    const std::string to = is_searchable ? from : script.tmp_file("ocr");
    custom_command command("tesseract_cmd", " check_len=0");
    command.program_of("tesseract_exe").source(from);
    std::string configs;
    if (is_searchable) {
        command.output(to, ".pdf");
        configs = " pdf";
    }
    for (const output &file : FILES)
        if (set.on(file.setting)) {
            add_page_file(file.setting);
            command.output(to, file.ending);
            configs += ' ' + std::string(file.config);
        }
    std::string languages = set["tess_lang_1"];
    for (int language = 2; language <= set.number("tess_lang_count"); ++language)
        languages = set["tess_lang_" + std::to_string(language)] + '+' + languages;
    command.options("-l " + languages).argument("", from).argument("", to).options(configs.substr(1));
    script.line(P, "  /* tesseract writes pdf|alto|hocr|tsv|text. */");
    script.line(P, command.statement());
    for (const output &file : FILES)
        if (set.on(file.setting))
            copy(P, to, script.name(std::string(file.setting) + "_full_path"), file.ending, file.keys);
}

// ---- what a picture is like ----

custom_command custom_format_steps::info_command(std::string_view debug) const
{
    custom_command command(debug, " delete_dst=0");
    command.program_of("kvn_convert_exe").source("custom_info_src").output("custom_info_src");
    command.options("-prefix " + script.prefix + " -info-file").argument("", "info_src");
    command.options("-custom-info-file").argument("", "custom_info_src");
    return command;
}

void custom_format_steps::write_info(const std::string &picture, const std::string &output)
{
    custom_command command = info_command("write_custom_info_cmd");
    command.options("-info");
    if (multi_page_) { // the page has no name of its own, and its texts come before the document
        command.options("-checksum " + set["checksum"]);
    } else {
        command.options("-image-name").argument("", script.name("name"));
        command.options("-image-full-path").argument("", script.name("full_path"));
    }
    command.argument("", picture);
    if (!output.empty())
        command.argument("", output);
    script.line(P, "  /* read image infos. */");
    script.line(P, command.statement());
}

void custom_format_steps::finish(custom_function where, const std::string &file, const std::string &output)
{
    const std::string ending = '.' + set["checksum"];
    std::string name = output, finished;
    if (has_checksum_file()) { // it holds the name, which is known there
        const custom_function names = multi_page_ ? where : GEN_PAGE_VARS;
        name = script.variable(names, "checksum_tmp", "%s(capture_path_tmp)/checksum%s(" + output + ")", "");
        finished = script.variable(names, "checksum_path", "%s(" + output + ")" + ending, "");
        script.line(multi_page_ ? where : GEN_FILE_CHECK, "  __append_file_check_list__(" + finished + ");");
    }
    if (set["checksum"] != "none") {
        script.line(where, "  /* calculate image checksum. */");
        script.line(where, info_command("write_custom_info_cmd_checksum")
                               .options("-checksum-only " + set["checksum"] + " -checksum-file " +
                                        set["checksum_file"])
                               .argument("", file)
                               .argument("", name)
                               .statement());
    }
    if (file != output)
        copy(where, file, output);
    if (!finished.empty()) // right behind the file: both get their names together
        copy(where, name, finished, ending);
}

void custom_format_steps::write_profile_info()
{
    if (!has_profile())
        return script.line(P, "  /* icc profile off */");
    script.line(P, "  /* read icc profile infos */");
    script.line(P, info_command("profile_info_cmd")
                       .options("-profile-info")
                       .argument("", "job_files_path", '/' + set["profile"])
                       .statement());
}

void custom_format_steps::read_info()
{
    script.line(P, "  /* Read custom infos with prefix ><P><. */");
    script.line(P, R"(  fprintf(__var_finalize_cmd_fp__, "read_custom_info\n");)");
    script.line(P, R"(  fprintf(__var_finalize_cmd_fp__, "custom_prefix \"<P>\"\n");)");
}
