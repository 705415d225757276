#include "job/custom_format.h"

#include "foundation/lang.h"
#include "foundation/log.h"
#include "job/custom_format_steps.h"
#include "platform/replace_file.h"

#include <cerrno>
#include <cstring>

namespace
{

constexpr auto P = GEN_PAGE_FINALIZE_CMDS;
constexpr auto END = GEN_FINALIZE_CREATE_POSTFIX;
using steps = custom_format_steps;

// What every file format does with a page.
class custom_format
{
public:
    explicit custom_format(const custom_format_request &request)
        : set_(request.settings, request.sources), do_(set_, request.prefix)
    {
        if (request.image_file_name)
            set_.set("image_file_name", request.image_file_name);
        file_.source = request.settings ? request.settings : "";
        file_.label = set_["custom_format_label"];
        if (request.copy)
            file_.label = lang_get_string("label;", "Copy of") + (' ' + file_.label);
        file_.image_src = set_["image_src"];
    }

    std::string text()
    {
        do_.script.variable(GEN_TMP_FILE_NAMES, "intermediate", "%s(image_tmp)." + name("intermediate"), "");
        do_.script.variable(GEN_INIT, "custom_image_path", set_["custom_image_path"], "custom-image-path");
        add_steps(set_["fileformat"]);
        if (!file_.intermediate) {
            if (has_texts_ && (set_.on("text_file") || set_.on("trace_log")))
                do_.read_info();
            if (has_texts_ && set_.on("text_file"))
                do_.write_text_file();
            if (has_texts_ && set_.on("trace_log"))
                do_.write_trace_log();
        }
        return custom_format_file_text(file_, do_.script);
    }

private:
    std::string name(const char *variable) const { return do_.script.name(variable); }
    std::string tmp(const char *variable) { return do_.script.tmp_file(variable); }
    const std::string &source() const { return file_.image_src; }
    std::string output() const { return name(file_.multi_page ? "mpage_full_path" : "full_path"); }
    bool has_tags() const { return set_.on("exif") || set_.on("iptc") || set_.on("iptc_core"); }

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
        else if (format == "jpeg")
            jpeg();
        else if (format == "jpeg2000")
            jpeg2000();
        else if (format == "pdf")
            set_.yes("pdf_searchable") ? searchable_pdf() : pdf();
        else if (format == "tiff")
            tiff();
        else if (format == "ptiff" || format == "tiff64")
            large_tiff(format == "ptiff" ? "ptif" : "tiff64");
        else if (format == "gif")
            gif();
        else if (format == "vips")
            vips();
        else
            plain(std::string(format)); // png, bmp and its kin
    }

    // ---- formats that leave the picture alone ----

    void none()
    {
        name_file("");
        do_.write_info(P, source());
        do_.read_info();
        do_.recognise_text(source());
    }

    void original()
    {
        file_.image_src = "image_src_org";
        has_texts_ = false;
        none();
        // A variable of the page, since its name must be known.
        std::string path =
            do_.script.variable(GEN_PAGE_VARS, "copy", "%s(" + name("full_path") + ").%s(image_ext_org)", "");
        do_.copy(P, source(), path);
    }

    // ---- pictures ----

    void intermediate()
    {
        file_.intermediate = true;
        file_.image_src = "image_src_org";
        name_file("png");
        do_.convert("png", source(), name("intermediate"));
    }

    void jpeg()
    {
        name_file("jpg");
        do_.recognise_text(source());
        const std::string image = tmp("jpeg_tmp");
        do_.convert("jpeg", source(), image);
        do_.write_info(P, image, output());
        do_.read_info();
        if (has_tags())
            add_tags(image, true);
        do_.copy(P, image, output());
    }

    void add_tags(const std::string &image, bool is_jpeg)
    {
        do_.write_tags(P, image, is_jpeg);
        do_.write_info(P, image, output(), steps::INFO_CHECKSUM); // the file is another now
        do_.read_info();
    }

    void jpeg2000()
    {
        name_file("jp2");
        set_.set("exif", "off");
        do_.recognise_text(source());
        const std::string image = tmp("jp2_tmp");
        do_.convert("jp2", source(), image);
        do_.write_tags(P, image, false);
        do_.copy(P, image, output());
    }

    void plain(const std::string &format)
    {
        name_file(format == "png" ? "png" : "bmp");
        do_.copy(P, converted(format), output());
    }

    // The picture in that format, and what it is like.
    std::string converted(const std::string &format)
    {
        do_.recognise_text(source());
        const std::string image = tmp("img_tmp");
        do_.convert(format, source(), image);
        do_.write_info(P, image);
        do_.write_profile_info();
        do_.read_info();
        return image;
    }

    void vips()
    {
        name_file("");
        do_.recognise_text(source());
        do_.make_pyramid(source(), output());
    }

    // ---- TIFF and GIF, which can hold all pages ----

    void tiff()
    {
        name_file("tif", true);
        const std::string image = converted("tiff");
        if (!file_.multi_page) {
            if (has_tags())
                add_tags(image, false);
            return do_.copy(P, image, output());
        }
        if (!has_tags())
            return do_.join_tiffs(image, output());
        const std::string document = do_.script.variable(
            GEN_MPAGE_FILE_NAMES, "tiff_mpage_tmp", "%s(capture_path_tmp)/" + name("tiff_mpage_tmp"), "");
        do_.join_tiffs(image, document);
        do_.write_tags(GEN_MPAGE_POSTFIX, document, false);
        do_.write_info(GEN_MPAGE_POSTFIX, document, output(), steps::INFO_CHECKSUM);
        do_.copy(GEN_MPAGE_POSTFIX, document, output());
    }

    void large_tiff(const std::string &format)
    {
        const bool is_pyramid = format == "ptif"; // its sizes take the place of pages
        name_file("tif", !is_pyramid);
        const std::string image = converted(format);
        if (is_pyramid && set_.on("exif"))
            add_tags(image, false);
        file_.multi_page ? do_.join_tiffs(image, output()) : do_.copy(P, image, output());
    }

    void gif()
    {
        name_file("gif", true);
        const std::string image = converted("gif");
        if (!file_.multi_page)
            return do_.copy(P, image, output());
        const std::string document = do_.script.path_variable(
            GEN_INIT, "mpage_tmp", "%s(capture_path_tmp)/" + do_.script.prefix + "-mpage.tmp", "mpage-tmp");
        do_.join_images(image, document,
                        do_.script.variable(GEN_INIT, "mpage_list_prefix_par",
                                            "-delay " + set_["gif_delay"] + ' ', "mpage-list-par"));
        do_.copy(END, document, output());
    }

    // ---- PDF ----

    void pdf()
    {
        name_file("pdf", true);
        const std::string image = tmp("pdfassemble_tmp");
        do_.convert("jpeg", source(), image);
        do_.recognise_text(image);
        if (file_.multi_page) {
            do_.join_images_to_pdf(image, output());
        } else {
            if (do_.has_pdf_metadata())
                do_.add_xmp_variables();
            do_.make_pdf(image, output(), tmp("pdfassemble_par"));
        }
        do_.write_info(P, image, output());
    }

    // Text recognition writes a PDF of the picture with its text.
    void searchable_pdf()
    {
        name_file("pdf", true);
        const std::string image = tmp(file_.multi_page ? "tess_mpage_tmp" : "tess_tmp");
        do_.convert("png", source(), image);
        do_.write_info(P, image, file_.multi_page ? output() : "");
        do_.recognise_text(image);
        if (!file_.multi_page) {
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
        const std::string document = file("mpage_tmp", do_.script.prefix + "-mpage.tmp.pdf", "mpage-tmp");
        do_.join_pdfs(image);
        finish_pdf(END, document, exif_parameters, xmp_parameters);
    }

    void finish_pdf(custom_function where, const std::string &document, const std::string &exif_parameters,
                    const std::string &xmp_parameters)
    {
        if (do_.has_pdf_metadata()) {
            do_.add_xmp_variables();
            do_.write_pdf_tags(where, document, exif_parameters);
            do_.rewrite_xmp(where, document, xmp_parameters);
        } else {
            do_.set_pdf_version(where, document);
        }
        do_.copy(where, document, output());
    }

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
    if (!path || !custom_format_is_name(request.prefix)) {
        LogPrint(LOG_TIME, "%s: ERROR no path, or wrong prefix >%s<\n", __func__, request.prefix.c_str());
        return 1;
    }
    if (replace_file(path, custom_format_create(request)) == REPLACE_OK)
        return 0;
    LogPrint(LOG_TIME, "%s: ERROR write >%s<: %s\n", __func__, path, strerror(errno));
    return 1;
}
