#pragma once

#include "job/meta_data_combo.h"

// The output formats of a job: which files finalize makes of its pages, what they are called, and the script
// texts that make them. Eight formats are built in; image-format files of the job and of this installation
// add more. The page of the job window shows and changes this record; image_files_functions.h makes the job's
// functions from it.

enum image_format_location { FORMAT_BUILT_IN = 0, FORMAT_CUSTOM = 2, FORMAT_JOB = 3 }; // where its file is
enum image_format_kind {
    FORMAT_PLAIN = 0,
    FORMAT_IMAGE = 1,        // made from the settings in `source`
    FORMAT_INTERMEDIATE = 2, // the same, as a step on the way to others
};
enum image_format_pages {
    PAGES_SINGLE = 0,  // a file for each page
    PAGES_INDEXED = 1, // one file of all pages; the script texts are index strings
    PAGES_RAW = 2,     // the same; they are statements
    PAGES_CUSTOM = 3,  // the same, with functions of a custom format
};

struct image_files_entry {
    std::string prefix{}; // names its script variables: P_name, P_full_path and P_ext
    std::string label_text{}, tooltip{};
    std::string ext{}, default_name{};
    int multipage = PAGES_SINGLE;
    int repl_img_ext = 1;  // names end in the extension,
    int set_img_ext = 0;   // which is `ext`
    int org_img_ext = 0;   // or that of the page's own file
    int vr_recover = 0;    // a page that was virtually rescanned must be restored first
    unsigned ocr_kind = 0; // 1 searchable PDF, 3 of several pages
    meta_data_combo meta{};

    // Statements and commands of the naming language.
    std::string cmd_init{}, cmd_prepare{}, cmd_prefix{}, cmd_entry{}, cmd_postfix{};
    std::string check_options{}, check_limits{};
    // The layout script of its options, as text or as a file.
    std::string par_scr{}, par_file{};

    // Of formats that were read from files.
    std::string file{}, source{}, src{};
    std::string image_src = "image_src_org"; // the picture that it converts
    int location = FORMAT_BUILT_IN;
    int custom_format = FORMAT_PLAIN;
    int version = 0;              // above 0: from a newer program, shown but not used
    bool fileformat_lock = false; // an intermediate format that others need
    int sort_key = 0;             // where its functions come

    // The job's choice.
    bool active = false;
    std::string name{}; // index string of its file names

    bool usable() const { return version <= 0; }
};

// The statements that the options of a format, as chosen in the job of that directory, add to the function
// that names its files.
using format_options_code = std::string (*)(const image_files_entry &format, const std::string &job_path);

struct image_files {
    image_files(); // with the built-in formats

    std::vector<image_files_entry> entries;
    std::string job_path;               // the job's files
    std::string custom_formats_path;    // image-format files of this installation
    std::string job_templates_path;     // has the format that every job comes with
    clv_index_list index_list;          // what the names may use
    std::shared_ptr<kvn_cfg> finalize;  // the job's finalize settings, which keep the choice of metadata
    format_options_code options_code{}; // null: no options add anything

    // Index strings: where the job's files go, and the text that the job itself writes beside each page.
    std::string image_path = "%s(finalize_path)/%s(job_name)", text_file{}; // empty: none
};

// The choices in the files "image-names" of a directory, and the formats in its "image-formats", which is
// made when it is missing. The options are in "image-names-parameter", a file of their own boxes. 0, or 1,
// logged: a file cannot be read or written, and everything is as before.
int clv_image_files_load(image_files &files, const std::string &directory);
int clv_image_files_save(const image_files &files, const std::string &directory);
// Saves and loads the job's files: so that formats which were edited elsewhere are up to date.
int clv_image_files_refresh_entry(image_files &files);

// Adds the formats of every image-format file in the directory, but none whose prefix is taken.
void clv_image_files_read_dir(image_files &files, const std::string &directory, int location);

// What is wrong with the names: a sentence for the user, and whose name it is; empty: nothing.
std::string clv_image_files_check_error(const image_files &files, const image_files_entry **whose = nullptr);

// Switches the intermediate formats on that active formats need, and the others off.
void image_files_set_sources(image_files &files);

// Appends the variables that the formats give to the job's texts.
void clv_image_files_get_index_list(const image_files &files, clv_index_list &list);
