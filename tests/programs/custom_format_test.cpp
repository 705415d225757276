/*
 * Carries out the commands that custom formats produce, with the real tools on small pages, and
 * reads the results back with programs such as exiftool and identify. export_pages turns a
 * settings string into command text and splits it with a lexer; run_command takes a name and then
 * exactly the arguments that belong to it. The lexer is a member because these methods all read on
 * from where the last one stopped. SetUp makes two pages and a mark, and skips the test where a
 * tool is missing.
 */
#include "foundation/checksum.h"
#include "image/icc_profile.h"
#include "image/img_files.h"
#include "installed.h"
#include "job/custom_format_job.h"
#include "naming/name_sym_cfg.h"

using testing::ContainsRegex;
using testing::HasSubstr;
using testing::StartsWith;

namespace
{

using words = std::vector<std::string>;

// What somebody may have printed on a page.
constexpr char BAR_CODE[] = "a\"\n-if\n<b> \\ %f @x";
// Letters beyond ASCII, quotes, angle brackets and a percent sign: each can be damaged by a wrong
// encoding, by splitting into words, by XML or by a format string.
constexpr char TYPED[] = "Größe \"5\" <100%>";
// BAR_CODE as it is read back from a picture: its two line breaks have become blanks, and the last
// newline is the one exiftool prints after a value.
constexpr char BAR_CODE_LINE[] = "a\" -if <b> \\ %f @x\n";

// Runs the commands of a custom format, as finalize does.
class custom_format_export : public custom_format_job
{
protected:
    void SetUp() override
    {
        // GTEST_SKIP returns from SetUp, and the test body is then not run.
        for (const char *tool : {"convert", "exiftool", "pdftk", "tesseract", "vips"})
            if (!is_installed(tool))
                GTEST_SKIP() << "no " << tool;
        setenv("OMP_THREAD_LIMIT", "1", 1); // on a busy machine tesseract's threads wait for each other
        for (const char *directory : {"images/0000", "tmp/info/0000", "files"})
            std::filesystem::create_directories(folder / directory);
        // The pages have no extension, so the format stands before the path. The printed number
        // lets text recognition tell them apart.
        for (const std::string page : {"1", "2"})
            run_program({"convert", "-size", "400x100", "xc:white", "-pointsize", "40", "-gravity", "center",
                         "-annotate", "0", "Invoice " + page,
                         "jpeg:" + (folder / ("images/0000/000" + page))});
        run_program({"convert", "-size", "90x40", "xc:red", folder / "files/mark.png"});
    }

    // What it says.
    std::string run_program(words arguments)
    {
        // The list is a copy, so the caller's keeps the bare name while the installed program is
        // run.
        arguments[0] = installed_program(arguments[0]);
        // Otherwise the output of an earlier program could be taken for this one's.
        std::filesystem::remove(folder / "log");
        const bool done = process_run(arguments, {"", folder / "log"}).ok();
        const std::string said_then = read_text(folder / "log");
        EXPECT_TRUE(done) << testing::PrintToString(arguments) << said_then;
        return said_then;
    }

    // Sets the symbols that a job would have, lets commands() write the text for all pages, and
    // carries it out token by token. HasFailure looks at the whole test, so after a failure no
    // further command runs, not even in a later export of the same test; later commands may need
    // the files of earlier ones.
    void export_pages(const std::string &settings, int pages)
    {
        use(settings, "x");
        set("barcode", BAR_CODE);
        set("user_text", TYPED);
        set("image_ext_org", "jpg");
        set("job_files_path", folder / "files");
        // Only bare names are set here; run_program looks up where each tool is.
        for (const char *tool : {"exiftool", "pdftk", "tesseract"})
            set((tool + std::string("_exe")).c_str(), tool);
        const std::string text = commands(pages);
        lex = clv_lex_new({}, LEX_ESCAPES | LEX_NEWLINE_BLANK);
        clv_lex_set_buf(*lex, clv_lex_buf_mem_new(text));
        while (!lex_take(*lex, LEX_END) && !HasFailure())
            run_command(clv_next_token(*lex).text, pages);
        EXPECT_FALSE(HasFailure()) << text;
    }

    // A missing argument becomes a text that is easy to recognise in the failure it causes.
    std::string string() { return lex_get_str(*lex).value_or("no string"); }

    // Each branch must take all the arguments of its command. One left over would be read as the
    // next name and end in the last branch, which accepts nothing but "single"; so does a command
    // that is new.
    void run_command(const std::string &name, int pages)
    {
        if (name == "callext") {
            run_callext();
        } else if (name == "call") {
            // Two numbers and a text come before the command line. They are read only to get past
            // them.
            EXPECT_TRUE(lex_get_int(*lex) && lex_get_int(*lex));
            string();
            run_program(gen_argv(string()));
        } else if (name == "exec") {
            // The order matters: the declarations are carried out from left to right, so the first
            // text is the function and the second the file it has to make.
            const std::string function = string(), file = string();
            name_exec(*script, function.c_str());
            EXPECT_TRUE(std::filesystem::exists(file)) << function << file << said;
        } else if (name == "position") {
            // The whole text was written before its first command ran, so the page has to be set
            // again here for what follows.
            const int page = static_cast<int>(lex_get_int(*lex).value_or(0));
            set_page(page);
            run("__func_finalize_exec_cmds__", page, pages);
        } else if (name == "read_custom_info") {
            EXPECT_EQ(name_get_job_indexe(*script, text("custom_info_src")), 0);
        } else if (name == "custom_prefix") {
            set("shipyard_ext", text((string() + "_ext").c_str()));
        } else if (name == "joinfiles") {
            const std::string file = string();
            // The first text names the result and the second the file with the arguments.
            run_program({"joinfiles", "-cmd-file", string()});
            EXPECT_TRUE(std::filesystem::exists(file)) << file;
        } else if (name == "delete_file") {
            std::filesystem::remove(string());
        } else {
            EXPECT_EQ(name, "single");
        }
    }

    // Reads pairs of key and value up to the semicolon and then runs the program they describe.
    // `par` is split into words, while `parh` adds its value as one word, so "a b" stays one
    // argument; an empty one is left out. Keys not listed here are read and passed over.
    void run_callext()
    {
        // The first place is kept for `prg`, so the arguments come after it whatever the order of
        // the keys.
        words arguments(1), outputs;
        bool check = true;
        while (!lex_take(*lex, ';') && !HasFailure()) {
            const std::string key = clv_next_token(*lex).text;
            EXPECT_TRUE(lex_take(*lex, '=')) << key;
            const std::string value = clv_next_token(*lex).text;
            if (key == "prg")
                arguments[0] = value;
            else if (key == "par")
                std::ranges::copy(gen_argv(value), std::back_inserter(arguments));
            else if (key == "parh" && !value.empty())
                arguments.push_back(value);
            else if (key == "dstfile")
                outputs.push_back(value);
            else if (key == "no_dst_check")
                check = false;
        }
        // The tools do not make missing folders themselves, so these must exist before the run.
        for (const std::string &file : outputs)
            std::filesystem::create_directories(std::filesystem::path(file).parent_path());
        run_program(arguments);
        for (const std::string &file : outputs)
            EXPECT_TRUE(!check || std::filesystem::exists(file)) << testing::PrintToString(arguments) << file;
    }

    std::string result(const std::string &name) const { return folder / ("job-name/" + name); }

    std::unique_ptr<clv_lex> lex;
};

} // namespace

TEST_F(custom_format_export, texts_from_the_page_stay_texts)
{
    // The bar code goes into every text that ends up in a file or on the page. It has a line that
    // looks like an option, a quote, a tag, a backslash, and the %f that ImageMagick would replace
    // by a file name, so a text that is taken for more than text changes the result or makes a
    // tool fail.
    export_pages(
        "fileformat:jpeg+exif:on+exif_artist:%s(barcode)+iptc:on+iptc_headline:%s(barcode)+"
        "insert_text:on+insert_text_text:%s(barcode)+append_text:on+append_text_text:%s(barcode)+"
        "watermark:mark.png+checksum:sha256+checksum_file:on+text_file:on+text_file_entry:%s(barcode)+"
        "trace_log:on+tess_text:on+tess_text_name:ocr.txt",
        1);
    const std::string picture = result("x.jpg");
    EXPECT_EQ(run_program({"exiftool", "-s3", "-Artist", picture}), BAR_CODE_LINE);
    EXPECT_EQ(run_program({"exiftool", "-s3", "-Headline", picture}), BAR_CODE_LINE);
    EXPECT_EQ(run_program({"exiftool", "-s3", "-Orientation", picture}), "") << "it has none";
    EXPECT_EQ(run_program({"identify", "-format", "%[colorspace] %[jpeg:sampling-factor]", picture}),
              "sRGB 1x1,1x1,1x1"); // the mark is red, and every point has its colour
    // A text file keeps the line breaks that the picture's tags cannot.
    EXPECT_EQ(read_text(result("job-name-0001.txt")), BAR_CODE);
    EXPECT_EQ(read_text(result("job-name.idx")), "job-name-0001.jpg\n");
    EXPECT_THAT(read_text(result("ocr.txt")), HasSubstr("Invoice 1"));
    // Holds only if the sum is taken last: any tag or mark written after it would change the
    // picture.
    EXPECT_THAT(read_text(picture + ".sha256"), StartsWith(clv_sha256sum(picture.c_str())));
}

TEST_F(custom_format_export, texts_leave_the_page_its_depth_and_no_transparency)
{
    for (const std::string depth : {"8", "16"}) {
        run_program({"convert", "-size", "400x100", "gradient:", "-depth", depth,
                     "tiff:" + (folder / "images/0000/0001")});
        for (const std::string text : {"insert_text", "append_text"}) {
            export_pages("fileformat:tiff+" + text + ":on+" + text + "_text:Deeds", 1);
            // "16 False" means 16 bits and no alpha channel. Drawing a text can bring in
            // transparency or reduce the depth, so both are compared with the page that went in.
            EXPECT_EQ(run_program({"identify", "-format", "%z %A", result("x.tif")}), depth + " False")
                << text;
        }
    }
}

TEST_F(custom_format_export, grey_and_fax_pages_take_colours)
{
    const std::string page = folder / "images/0000/0001";
    // The last word of each kind is only the format; the path is added to it further down, which
    // makes "jpeg:" and the page one argument.
    for (const words &kind :
         {words{"-colorspace", "gray", "jpeg:"}, {"-monochrome", "-compress", "zip", "tiff:"}})
        for (const std::string colour : {"watermark:mark.png", "insert_text:on+insert_text_text:Deeds+"
                                                               "insert_text_fg_color:#ff0000"}) {
            words command = {"convert", "-size", "400x100", "xc:white",
                             "-fill",   "black", "-draw",   "rectangle 0,0 20,20"};
            command.insert(command.end(), kind.begin(), kind.end());
            command.back() += page;
            run_program(command);
            for (const std::string format : {"tiff+tiff_compr:lzw", "jpeg"}) {
                export_pages("fileformat:" + format + '+' + colour, 1);
                // A page that stayed grey or black and white would lose the red of the mark or of
                // the text, so the result must have three channels of 8 bits.
                EXPECT_EQ(run_program({"identify", "-format", "%z %[channels] %[colorspace]",
                                       result(format == "jpeg" ? "x.jpg" : "x.tif")}),
                          "8 srgb sRGB")
                    << command.back() << format << colour;
            }
        }
}

TEST_F(custom_format_export, profiles_show_the_colours_of_the_page)
{
    // The digits are tenths of red, green and blue, cut off: 85%, 15% and 45% give 8, 1 and 4. The
    // swapping profile exchanges red and blue, which gives 418.
    const std::string screen = folder.file("files/screen.icc", icc_srgb()),
                      swapping = folder.file("files/swapping.icc", swapping_profile()), as_sent = "814",
                      swapped = "418";
    // Bytes 12 to 15 of an ICC profile tell the class of device; "scnr" makes it one for input.
    for (const std::string of_job : {"", "files/"})
        folder.file(of_job + "scanner.icc", swapping_profile().replace(12, 4, "scnr"));
    // `own` is what the page brings along, `chosen` the setting, and `seen` the colour that a
    // viewer who heeds profiles must get. The fourth row shows that the page's own profile is not
    // simply replaced: its colours have to be converted.
    const struct {
        words own;
        std::string chosen, seen;
    } cases[] = {
        {{}, "off", as_sent},
        {{}, "swapping.icc", swapped}, // that of the scanner, which sends none
        {{"-profile", swapping}, "off", swapped},
        {{"-profile", swapping}, "screen.icc", swapped},
        {{"-profile", screen}, "scanner.icc", swapped}, // to which most programs cannot convert a picture
    };
    for (const auto &[own, chosen, seen] : cases) {
        // The picture has no profile yet, so -profile in `own` attaches one and leaves the points
        // unchanged.
        words command = {"convert", "-size", "90x40", "xc:rgb(85%,15%,45%)"};
        command.insert(command.end(), own.begin(), own.end());
        command.push_back("jpeg:" + (folder / "images/0000/0001"));
        run_program(command);
        for (const std::string format : {"jpeg", "jpeg2000", "tiff"}) {
            export_pages("fileformat:" + format + "+profile:" + chosen, 1);
            const std::string file = result(format == "jpeg"   ? "x.jpg"
                                            : format == "tiff" ? "x.tif"
                                                               : "x.jp2");
            // Converting to the screen's profile makes results with different profiles comparable.
            // A file without any keeps its numbers here and is seen as 814.
            EXPECT_EQ(run_program({"convert", file, "-profile", screen, "-format",
                                   "%[fx:int(p.r*10)]%[fx:int(p.g*10)]%[fx:int(p.b*10)]", "info:"}),
                      seen)
                << format << own.size() << chosen;
        }
    }
}

TEST_F(custom_format_export, pages_keep_their_resolution_and_are_resampled_by_it)
{
    for (const std::string kind : {"png:", "jpeg:"}) { // PNG files count per centimetre
        run_program({"convert", "-size", "300x75", "xc:white", "-units", "PixelsPerInch", "-density", "150",
                     kind + (folder / "images/0000/0001")});
        export_pages("fileformat:jpeg", 1);
        EXPECT_EQ(run_program({"identify", "-format", "%x %U", result("x.jpg")}), "150 PixelsPerInch")
            << kind;
        // Comes after the first export, which therefore has to find the 150 in the page itself.
        folder.file("info0", "version=2\nint image_dpi 150\n");
        export_pages("fileformat:jpeg2000", 1);
        EXPECT_EQ(run_program({"exiftool", "-s3", "-XResolution", result("x.jp2")}), "150\n") << kind;
        export_pages("fileformat:tiff+resample:on+dpi:100", 1);
        // 300 points at 150 per inch are two inches, and at 100 per inch these take 200 points.
        EXPECT_EQ(run_program({"identify", "-format", "%w %x %U", result("x.tif")}), "200 100 PixelsPerInch")
            << kind;
    }
}

TEST_F(custom_format_export, every_kind_of_file)
{
    // The length is given where the start has zero bytes, as a plain literal would end at the
    // first one. "II" is a TIFF file with the low byte first; the * after it is 42, and the + is
    // 43 for the 64-bit kind.
    const struct {
        const char *format, *file;
        std::string_view start;
    } cases[] = {
        {"jpeg2000", "x.jp2", {"\0\0\0\x0CjP", 6}},
        {"tiff", "x.tif", {"II*\0", 4}},
        {"tiff64", "x.tif", {"II+\0", 4}},
        {"ptiff", "x.tif", {"II*\0", 4}},
        {"gif", "x.gif", "GIF8"},
        {"bmp", "x.bmp", "BM"},
        {"png", "x.png", "\x89PNG"},
        {"vips", "x.dzi", "<?xml"},
        {"copy", "x.jpg", "\xFF\xD8"},
        {"pdf", "x.pdf", "%PDF"},
        {"pdf+pdf_searchable:yes", "x.pdf", "%PDF"},
    };
    for (const auto &row : cases) {
        // Only the plain kind is passed over without pdfassemble; the searchable one is still
        // tried.
        if (std::string_view(row.format) == "pdf" && !is_installed("pdfassemble"))
            continue;
        SCOPED_TRACE(row.format);
        // Several rows make a file of the same name, so one left from the row before could hide
        // that nothing was written.
        std::filesystem::remove_all(folder / "job-name");
        export_pages(std::string("tiff_metadata:on+pdf_metadata:on+fileformat:") + row.format, 1);
        EXPECT_THAT(read_text(result(row.file)), StartsWith(std::string(row.start)));
    }
}

TEST_F(custom_format_export, all_pages_in_one_file)
{
    for (const std::string format : {"tiff", "tiff+iptc:on+iptc_headline:Deed %d(page_number)", "gif"}) {
        SCOPED_TRACE(format);
        export_pages("multi_page:yes+fileformat:" + format, 2);
        // %p prints the number of each picture in the file, so "0 1 " means that there are exactly
        // two.
        EXPECT_EQ(run_program({"identify", "-format", "%p ", result(format == "gif" ? "x.gif" : "x.tif")}),
                  "0 1 ");
        if (format.find("iptc") != format.npos) {
            // One file has one headline for both pages, and it is filled in with the number of the
            // first.
            EXPECT_EQ(run_program({"exiftool", "-s3", "-Headline", result("x.tif")}), "Deed 1\n");
        }
    }
    for (const std::string searchable : {"no", "yes"}) {
        if (searchable == "no" && !is_installed("pdfassemble"))
            continue;
        SCOPED_TRACE(searchable);
        export_pages("multi_page:yes+fileformat:pdf+xmp_metadata:on+pdf_metadata:on+"
                     "xmp_title:%s(barcode) %d(page_number)+pdf_searchable:" +
                         searchable,
                     2);
        EXPECT_EQ(run_program({"qpdf", "--show-npages", result("x.pdf")}), "2\n");
        const std::string title = run_program({"exiftool", "-s3", "-PDF:Title", result("x.pdf")});
        EXPECT_THAT(title, StartsWith("a\""));
        EXPECT_THAT(title, testing::EndsWith(" 1\n")); // the first page's
        // What text recognition writes is no PDF/A.
        EXPECT_EQ(run_program({"exiftool", "-s3", "-XMP-pdfaid:Part", result("x.pdf")}),
                  searchable == "no" ? "1\n" : "");
    }
}

TEST_F(custom_format_export, what_shines_through_is_white_paper)
{
    // Black that is fully transparent: if transparency were just dropped, the page would turn
    // black.
    run_program({"convert", "-size", "90x40", "xc:#00000000", "png:" + (folder / "images/0000/0001")});
    for (const std::string format : {"jpeg", "vips+vips_image_format:jpeg"}) {
        export_pages("fileformat:" + format, 1);
        // Each channel goes from 0 to 1, so white adds up to 3. With vips the picture is cut into
        // tiles, and the one read here belongs to the smallest level.
        EXPECT_EQ(run_program({"convert", result(format == "jpeg" ? "x.jpg" : "x_files/0/0_0.jpg"), "-format",
                               "%[fx:p.r+p.g+p.b]", "info:"}),
                  "3")
            << format;
    }
}

TEST_F(custom_format_export, animated_pages_of_all_sizes_are_whole)
{
    // Page 1 is 400x100 and this one 100x200, so neither covers the other and the canvas has to be
    // 400x200.
    run_program({"convert", "-size", "100x200", "xc:white", "jpeg:" + (folder / "images/0000/0002")});
    export_pages("multi_page:yes+fileformat:gif+gif_delay:150", 2);
    // "Background" clears a page before the next is shown; otherwise the sides of the wide page
    // would stay visible beside the narrow one. The delay counts hundredths of a second: 150 is
    // one and a half.
    EXPECT_EQ(run_program({"identify", "-format", "%wx%h %g %D %T|", result("x.gif")}),
              "400x100 400x200+0+0 Background 150|100x200 400x200+0+0 Background 150|");
}

TEST_F(custom_format_export, documents_say_all_that_was_typed)
{
    const char *const NAMES[] = {"title",  "author",    "description", "subject",     "keywords",
                                 "rights", "copyright", "creator",     "webstatement"};
    std::string typed = "fileformat:pdf+xmp_metadata:on+pdf_metadata:on";
    for (const std::string name : NAMES)
        typed += "+xmp_" + name + ":" + name + " %s(user_text)";
    for (const char *kind :
         {"", "+multi_page:yes", "+pdf_searchable:yes", "+pdf_searchable:yes+multi_page:yes"}) {
        SCOPED_TRACE(kind);
        std::filesystem::remove_all(folder / "job-name");
        export_pages(typed + kind, 2);
        const std::string all = run_program({"exiftool", "-a", "-G1", result("x.pdf")}),
                          info = run_program({"pdfinfo", result("x.pdf")});
        for (const std::string name : NAMES)
            EXPECT_THAT(all, HasSubstr(name + ' ' + TYPED));
        // The names cross over here: the author is the Creator of the Dublin Core group, while the
        // field called creator becomes the Creator Tool.
        EXPECT_THAT(all, ContainsRegex("XMP-dc. +Creator +: author"));
        EXPECT_THAT(all, ContainsRegex("XMP-xmp. +Creator Tool +: creator"));
        EXPECT_THAT(info, ContainsRegex("Author: +author"));
        EXPECT_THAT(info, ContainsRegex("Creator: +creator"));
    }
}

TEST_F(custom_format_export, pictures_say_all_that_was_typed)
{
    const struct {
        const char *group, *tags;
        words fields;
    } groups[] = {
        {"iptc",
         "IPTC",
         {"object_name", "by_line", "by_line_title", "copyright_notice", "caption_abstract", "writer_editor",
          "headline", "special_instructions", "keywords", "supplemental_categories", "source", "credit",
          "city", "sub_location", "province_state", "country", "org_trans_ref"}},
        {"iptc_core",
         "XMP-iptcCore",
         {"country_code", "creator_city", "creator_country", "creator_address", "creator_postal_code",
          "creator_region", "creator_work_email", "creator_work_telephone", "creator_work_url",
          "intellectual_genre", "location", "scene", "subject_code"}},
    };
    std::string typed = "+exif:on+exif_artist:artist %s(user_text)+xmp_usage_terms:terms %s(user_text)";
    for (const auto &[group, tags, fields] : groups) {
        typed += std::string("+") + group + ":on";
        // The number marks the field, and the long end goes beyond what IPTC grants some fields: a
        // city has 32 characters, but "no.12" with the typed text and the ending has 49. A tool
        // that cuts at the limit would lose the end.
        for (size_t i = 0; i < fields.size(); ++i)
            typed += std::string("+") + group + '_' + fields[i] + ":no." + std::to_string(i) +
                     " %s(user_text) in the archive of the town";
    }
    for (const std::string format : {"jpeg", "tiff+tiff_metadata:on+tifftag_artist:artist %s(user_text)+"
                                             "tifftag_copyright:rights %s(user_text)+"
                                             "tifftag_document_name:name %s(user_text)"}) {
        SCOPED_TRACE(format);
        std::filesystem::remove_all(folder / "job-name");
        export_pages("fileformat:" + format + typed, 1);
        const std::string picture = result(format == "jpeg" ? "x.jpg" : "x.tif");
        const auto tags_of = [&](const std::string &kind) {
            return run_program({"exiftool", "-a", "-G1", "-" + kind + ":all", picture});
        };
        // The colon before and the blank after the number bind the match to the start of one
        // value, so no.1 is not found in no.12.
        for (const auto &[group, tags, fields] : groups)
            for (size_t i = 0; i < fields.size(); ++i)
                EXPECT_THAT(tags_of(tags), HasSubstr(": no." + std::to_string(i) + ' ' + TYPED +
                                                     " in the archive of the town"))
                    << fields[i];
        EXPECT_THAT(tags_of("XMP-xmpRights"), HasSubstr(std::string(": terms ") + TYPED));
        words values = {"artist"};
        // The other two come from settings that only the TIFF format has in this test.
        if (format != "jpeg")
            values.insert(values.end(), {"rights", "name"});
        for (const std::string &value : values)
            EXPECT_THAT(tags_of("IFD0"), HasSubstr(": " + value + ' ' + TYPED));
    }
}
