#pragma once

#include "job/custom_format_script.h"
#include "job/custom_format_settings.h"

// What finalize does for a custom format, step by step. Each adds its variables and statements to the
// format's functions, in the order of the calls. A file is named by the variable that holds its path; `where`
// is the function that prints the step's commands.
class custom_format_steps
{
public:
    custom_format_steps(const custom_settings &settings, std::string prefix)
        : set(settings), script{std::move(prefix), {}}
    {
    }

    const custom_settings &set;
    custom_format_script script;

    // First: the paths and names of the files that the format makes.
    void name_file(bool multi_page, const custom_format_file &format);

    // ---- pictures ----

    // The form keeps a profile that it does not show, since documents have none.
    bool has_profile() const
    {
        return set["profile"] != "off" && set["fileformat"] != "pdf" && set["fileformat"] != "intermediate";
    }
    bool profile_is_of_scanner = false; // it takes the place of what a page says of its colours
    void convert(const std::string &format, const std::string &from, const std::string &to);
    void make_pyramid(const std::string &from, const std::string &to);
    void recognise_text(const std::string &from);
    void copy(custom_function where, const std::string &from, const std::string &to,
              std::string_view ending = "", std::string_view keys = "");

    // ---- what a picture is like, for the job's texts ----

    void write_info(const std::string &picture, const std::string &output = {}); // `output`: what it becomes
    void write_profile_info();
    void read_info();

    // ---- the finished file ----

    bool has_checksum_file() const { return set["checksum"] != "none" && set.on("checksum_file"); }
    // It gets its name, and one with its checksum goes with it, if the user wants that.
    void finish(custom_function where, const std::string &file, const std::string &output);

    // ---- metadata ----

    void write_tags(custom_function where, const std::string &file, bool is_jpeg);
    std::string orientation_line();
    bool has_pdf_metadata() const { return set.on("pdf_metadata") || set.on("xmp_metadata"); }
    void add_xmp_variables();
    // `parameters`: where the programs find the values.
    void write_pdf_tags(custom_function where, const std::string &pdf, const std::string &parameters);
    void rewrite_xmp(custom_function where, const std::string &pdf, const std::string &parameters);
    void set_pdf_version(custom_function where, const std::string &pdf);

    // ---- documents ----

    void make_pdf(const std::string &image, const std::string &pdf, const std::string &parameters);
    void join_tiffs(const std::string &page, const std::string &document);
    void join_images_to_pdf(const std::string &page, const std::string &document);
    void join_pdfs(const std::string &page);
    void join_images(const std::string &page, const std::string &document, const std::string &options);
    void fit_pages(custom_function where, const std::string &document);

    // ---- texts ----

    void write_text_file();
    void write_trace_log();

private:
    // Ending of a small picture that knows the profile and the resolution of a JPEG 2000 file.
    static constexpr const char *COLOURS = ".colours";

    void add_path(const std::string &setting, const std::string &part);
    void add_page_file(const std::string &setting);
    void run_function(custom_function where, const std::string &function, const std::string &file,
                      std::string_view ending = "");
    // Names the variable of a value that the document's metadata has.
    std::string xmp_variable(const std::string &name) const;
    std::string add_xmp_variable(const std::string &name);
    void add_tiff_options(custom_command &command);
    void add_size_options(custom_command &command);
    void add_texts(custom_command &command);
    custom_command info_command(std::string_view debug) const;
    void join_by_list(const std::string &program, std::string_view debug,
                      const std::vector<std::string> &options, const std::string &page,
                      const std::string &output_option, const std::string &document);

    bool multi_page_ = false;
};
