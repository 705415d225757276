/*
 * Turns the settings of a custom image format into the text of an image-format file: the settings
 * themselves, then the functions that finalize runs. The constructor reads and adjusts the
 * settings. After that text() goes through the steps of the chosen file format, and these steps
 * gather generated lines in do_.script and facts about the file in file_. Nothing is converted
 * here: paths passed between the steps are names of variables in the generated code, and a
 * custom_function says which generated function a line goes to. Each format calls name_file()
 * before it asks for output(), because that answer depends on file_.multi_page.
 */
#include "job/custom_format.h"

#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "image/icc_profile.h"
#include "job/custom_format_steps.h"
#include "parameters/drx_par_str.h"
#include "platform/replace_file.h"

#include <algorithm>
#include <cerrno>
#include <cstring>

namespace
{

constexpr auto P = GEN_PAGE_FINALIZE_CMDS;
// Joined GIFs and searchable PDFs are finished here and not in GEN_MPAGE_POSTFIX: join_images()
// and join_pdfs() add only prefix and entry lines, no line that runs the joining.
constexpr auto END = GEN_FINALIZE_CREATE_POSTFIX;

// Decides in picture() whether write_tags() is called. WANTED_TAGS needs at least one of exif,
// iptc and iptc_core to be on.
enum tag_policy {
    NO_TAGS,
    WANTED_TAGS,
    MAKER_TAGS, // the scanner's and the program's, without being asked
};

// One row for each value of "fileformat" that is a plain picture: magick goes to convert(), ext
// becomes the ending of the file.
struct picture_format {
    std::string_view setting;
    const char *magick, *ext;
    tag_policy tags = NO_TAGS;
    bool has_pages = false; // it can hold all of the job's
};
// picture() also decides by ext: "jpg" gets the tags of a JPEG, and of the formats with pages
// "gif" is joined as GIF, any other as TIFF. A changed ending therefore changes more than the
// name.
constexpr picture_format PICTURES[] = {
    {"jpeg", "jpeg", "jpg", WANTED_TAGS},
    {"jpeg2000", "jp2", "jp2", MAKER_TAGS},
    {"tiff", "tiff", "tif", WANTED_TAGS, true},
    {"tiff64", "tiff64", "tif", NO_TAGS, true},
    {"ptiff", "ptif", "tif", WANTED_TAGS}, // smaller sizes take the place of pages
    {"gif", "gif", "gif", NO_TAGS, true},
    {"png", "png", "png"},
    {"bmp", "bmp", "bmp"},
    {"bmp2", "bmp2", "bmp"},
    {"bmp3", "bmp3", "bmp"},
};

// What every file format does with a page.
class custom_format
{
public:
    explicit custom_format(const custom_format_request &request)
        : set_(request.settings, request.sources), do_(set_, request.prefix)
    {
        // Set before anything below reads the settings. file_.source still gets the text of the
        // request, so this name is used without being kept.
        if (request.image_file_name)
            set_.set("image_file_name", request.image_file_name);
        // A std::string must not be made from a null pointer; without settings the source is
        // empty.
        file_.source = request.settings ? request.settings : "";
        file_.label = set_["custom_format_label"];
        // With the label "Thesis" and English texts the copy is called "Copy of Thesis". The new
        // label is merged over the old one in file_.source, so both places agree.
        if (request.copy) { // in its settings too: they are what is kept
            file_.label = lang_get_string("label;", "Copy of") + (' ' + file_.label);
            std::string label;
            drx_par_str_add(label, {"custom_format_label", file_.label});
            file_.source = drx_par_str_merge_par_str(file_.source.c_str(), label.c_str());
        }
        // Of pages scanned as PDF, "image_src" is that file, which nothing here reads: their picture lies
        // beside.
        file_.image_src = set_["image_src"] == "image_src" ? "image_src_org" : set_["image_src"];
        // A profile that cannot be read counts as empty data here; it does not stop the format
        // from being made.
        if (do_.has_profile())
            do_.profile_is_of_scanner = icc_is_of_scanner(
                clv_read_file(gen_path({request.job_path, set_["profile"]}).c_str()).value_or(""));
    }

    // Call it once for an object: each call would add its lines to the same script again.
    std::string text()
    {
        // Defined for every format, as intermediate() writes to this variable by its name alone.
        do_.script.variable(GEN_TMP_FILE_NAMES, "intermediate", "%s(image_tmp)." + name("intermediate"), "");
        do_.script.variable(GEN_INIT, "custom_image_path", set_["custom_image_path"], "custom-image-path");
        // Must come before the tests of has_texts_, which original() and intermediate() clear.
        add_steps(set_["fileformat"]);
        // The text file and the trace log need what read_info() provides. The PDF formats and
        // vips() do not call it themselves.
        if (has_texts_ && (set_.on("text_file") || set_.on("trace_log")))
            do_.read_info();
        if (has_texts_ && set_.on("text_file"))
            do_.write_text_file();
        if (has_texts_ && set_.on("trace_log"))
            do_.write_trace_log();
        // file_ is complete only now, since the steps above have filled it.
        return custom_format_file_text(file_, do_.script);
    }

private:
    std::string name(const char *variable) const { return do_.script.name(variable); }
    std::string tmp(const char *variable) { return do_.script.tmp_file(variable); }
    const std::string &source() const { return file_.image_src; }
    // The name of the variable with the final path: one for the whole document, or one for each
    // page. Right only after name_file().
    std::string output() const { return name(file_.multi_page ? "mpage_full_path" : "full_path"); }

    // Pages are joined only if the format can hold them and the user wants it: with "multi_page"
    // set, PNG still gives one file a page. An empty ext means that the name gets no ending, and
    // has_ext is false.
    void name_file(const char *ext, bool can_have_pages = false)
    {
        file_.ext = ext;
        file_.has_ext = *ext;
        file_.multi_page = can_have_pages && set_.yes("multi_page");
        do_.name_file(file_.multi_page, file_);
    }

    void add_steps(std::string_view format)
    {
        if (format == "none")
            none();
        else if (format == "copy")
            original();
        else if (format == "intermediate")
            intermediate();
        else if (format == "vips")
            vips();
        else if (format == "pdf")
            set_.yes("pdf_searchable") ? searchable_pdf() : pdf();
        else
            picture(*std::ranges::find(PICTURES, format, &picture_format::setting));
    }

    // ---- formats that leave the picture alone ----

    void none()
    {
        file_.has_picture = false;
        name_file("");
        do_.write_info(source());
        do_.read_info();
        do_.recognise_text(source());
    }

    // Uses none() for everything but the copy. image_src has to be changed before that call,
    // because none() hands source() to write_info() and recognise_text().
    void original()
    {
        file_.image_src = "image_src_org";
        has_texts_ = false;
        none();
        // What corrections have left becomes the page's own kind of file first.
        file_.recovers = true;
        // The path to copy from is a variable, so that the generated code can replace it at run
        // time: where __vr_recover__ is set, the copy is made from __vr_tmp_path__ instead of the
        // scanned file.
        const std::string from = do_.script.variable(GEN_PAGE_VARS, "copy_src", "%s(image_src)", "");
        do_.script.line(P, "  if(__vr_recover__) {\n    strcpy(" + from + ", __vr_tmp_path__);\n  }");
        do_.copy(P, from, finished_file("copy", ".%s(image_ext_org)"));
    }

    // One that is not called as the format's files are, but has something behind that.
    std::string finished_file(const char *variable, const std::string &ending)
    {
        // A variable of the page: its name must be known.
        std::string path =
            do_.script.variable(GEN_PAGE_VARS, variable, "%s(" + name("full_path") + ")" + ending, "");
        // The file and its directory are both entered in the lists of things to check, as the
        // format's usual name does not cover this file.
        do_.script.line(GEN_FILE_CHECK, "  __append_file_check_list__(" + path + ");");
        do_.script.line(GEN_PATH_CHECK_LIST, "  __append_path_check_list__(<P>_path);");
        return path;
    }

    void vips()
    {
        // The picture itself; other layouts are a folder of that name.
        file_.has_picture = set_["vips_format"] != "dz";
        name_file("");
        // A Deep Zoom pyramid is an index and a folder of tiles. With the full path /out/0001
        // these are /out/0001.dzi and /out/0001_files; make_pyramid() still gets the path without
        // an ending.
        if (!file_.has_picture) {
            finished_file("pyramid", ".dzi");
            finished_file("tiles", "_files");
        }
        do_.recognise_text(source());
        do_.make_pyramid(source(), output());
    }

    // ---- pictures ----

    void intermediate()
    {
        // Written straight to the intermediate path, with no finish(): it is a source for other
        // formats, not a picture of its own.
        file_.intermediate = true;
        file_.has_picture = false;
        has_texts_ = false;
        file_.image_src = "image_src_org";
        name_file("png");
        do_.convert("png", source(), name("intermediate"));
    }

    void picture(const picture_format &format)
    {
        name_file(format.ext, format.has_pages);
        // Has to come before write_tags(), which asks for these settings. Only set_ changes;
        // file_.source keeps what the user chose.
        if (format.tags == MAKER_TAGS) // the form keeps the others where it hides them
            for (const char *hidden : {"exif", "iptc", "iptc_core"})
                set_.set(hidden, "off");
        // With exif on, jpeg is tagged and tiff64 is not; jpeg2000 is tagged although the three
        // settings have just been switched off.
        const bool has_tags = format.tags == MAKER_TAGS || (format.tags == WANTED_TAGS && wants_tags());
        do_.recognise_text(source());
        const std::string image = tmp("img_tmp");
        do_.convert(format.magick, source(), image);
        do_.write_info(image, output());
        do_.write_profile_info();
        do_.read_info();
        // The joining functions tag and finish the document themselves, so a page must not reach
        // the lines below, which would finish it as a file of its own.
        if (file_.multi_page)
            return format.ext == std::string_view("gif") ? join_gif(image) : join_tiff(image, has_tags);
        if (has_tags)
            do_.write_tags(P, image, format.ext == std::string_view("jpg"));
        finish(P, image);
    }

    bool wants_tags() const { return set_.on("exif") || set_.on("iptc") || set_.on("iptc_core"); }

    void finish(custom_function where, const std::string &file) { do_.finish(where, file, output()); }

    // Where a document is made. It has its own name at once, unless more is to be done for it.
    std::string document(const char *variable, bool is_changed = false)
    {
        // Tags and checksums need the complete file before it gets its final name, so in these
        // cases it is made under a temporary one.
        if (!is_changed && !do_.has_checksum_file())
            return output();
        // A document of all pages has one path for the whole job, a single page one path for each
        // page.
        return file_.multi_page ? do_.script.variable(GEN_MPAGE_FILE_NAMES, variable,
                                                      "%s(capture_path_tmp)/" + name(variable), "")
                                : tmp(variable);
    }

    void join_tiff(const std::string &page, bool has_tags)
    {
        // has_tags forces a temporary file, since ExifTool changes the document after it is
        // joined. Joining, tagging and finishing share one generated function, so their order here
        // is the order in which they run.
        const std::string tiff = document("tiff_mpage_tmp", has_tags);
        do_.join_tiffs(page, tiff);
        if (has_tags)
            do_.write_tags(GEN_MPAGE_POSTFIX, tiff, false);
        finish(GEN_MPAGE_POSTFIX, tiff);
    }

    void join_gif(const std::string &page)
    {
        const std::string document = do_.script.path_variable(
            GEN_INIT, "mpage_tmp", "%s(capture_path_tmp)/" + do_.script.prefix + "-mpage.tmp", "mpage-tmp");
        // With a gif_delay of 50 the variable holds "-delay 50 "; the space at the end separates
        // it from the next argument.
        do_.join_images(page, document,
                        do_.script.variable(GEN_INIT, "mpage_list_prefix_par",
                                            "-delay " + set_["gif_delay"] + ' ', "mpage-list-par"));
        do_.fit_pages(END, document);
        finish(END, document);
    }

    // ---- PDF ----

    void pdf()
    {
        name_file("pdf", true);
        const std::string image = tmp("pdfassemble_tmp");
        do_.convert("jpeg", source(), image);
        do_.write_info(image, output());
        do_.recognise_text(image);
        const std::string pdf = document("pdf_tmp");
        if (file_.multi_page) {
            do_.join_images_to_pdf(image, pdf);
        } else {
            // make_pdf() only names the xmp variables, so they must be defined first.
            // join_images_to_pdf() defines its own.
            if (do_.has_pdf_metadata())
                do_.add_xmp_variables();
            do_.make_pdf(image, pdf, tmp("pdfassemble_par"));
        }
        finish(file_.multi_page ? GEN_MPAGE_POSTFIX : P, pdf);
    }

    // Text recognition writes a PDF of the picture with its text.
    void searchable_pdf()
    {
        name_file("pdf", true);
        const std::string image = tmp(file_.multi_page ? "tess_mpage_tmp" : "tess_tmp");
        do_.convert("png", source(), image);
        do_.write_info(image, output());
        do_.recognise_text(image);
        if (!file_.multi_page) {
            // Text recognition appends ".pdf" to the name of its picture, so this path follows
            // from image and is not free to choose.
            const std::string document =
                do_.script.variable(GEN_TMP_FILE_NAMES, "tess_pdf", "%s(" + image + ").pdf", "");
            return finish_pdf(P, document, tmp("exif_par"), tmp("xmp_par"));
        }
        auto file = [&](const char *variable, const std::string &path, const char *first) {
            return do_.script.path_variable(GEN_INIT, variable, "%s(capture_path_tmp)/" + path, first);
        };
        const std::string xmp_parameters =
            file("xmp_rewrite_mpage_par", "info/" + name("xmp_rewrite_mpage_args"), "xmp-rewrite-mpage-par");
        const std::string exif_parameters =
            file("exif_mpage_par", "info/" + name("exif_mpage_args"), "exif-mpage-par");
        // join_pdfs() is not given this path. It has to agree with where the list functions leave
        // the joined PDF in capture_path_tmp.
        const std::string document = file("mpage_tmp", do_.script.prefix + "-mpage.tmp.pdf", "mpage-tmp");
        do_.join_pdfs(image);
        finish_pdf(END, document, exif_parameters, xmp_parameters);
    }

    void finish_pdf(custom_function where, const std::string &document, const std::string &exif_parameters,
                    const std::string &xmp_parameters)
    {
        // ExifTool runs first, then xmp-rewrite, both on the document in place, and only then is
        // it finished. Without metadata just the PDF version is set, and the two parameter files
        // are not written.
        if (do_.has_pdf_metadata()) {
            do_.add_xmp_variables();
            do_.write_pdf_tags(where, document, exif_parameters);
            do_.rewrite_xmp(where, document, xmp_parameters);
        } else {
            do_.set_pdf_version(where, document);
        }
        finish(where, document);
    }

    // do_ is built from set_, and members are initialised in the order of their declaration: set_
    // must stay first.
    custom_settings set_;
    custom_format_steps do_;
    custom_format_file file_;
    bool has_texts_ = true; // a text file and a trace log, where they are wanted
};

} // namespace

std::string custom_format_create(const custom_format_request &request)
{
    return custom_format(request).text();
}

int custom_magick_save_format(const char *path, const custom_format_request &request)
{
    // The prefix becomes part of names in the generated code, so a wrong one is refused before the
    // file at path is touched.
    if (!path || !custom_format_is_name(request.prefix)) {
        LogPrint(LOG_TIME, "%s: ERROR no path, or wrong prefix >%s<\n", __func__, request.prefix.c_str());
        return 1;
    }
    if (replace_file(path, custom_format_create(request)) == REPLACE_OK)
        return 0;
    LogPrint(LOG_TIME, "%s: ERROR write >%s<: %s\n", __func__, path, strerror(errno));
    return 1;
}
