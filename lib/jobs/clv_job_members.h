#pragma once

#include "config/kvn_cfg.h"
#include "jobs/clv_job.h"
#include "jobs/job_make.h"
#include "jobs/job_path_rows.h"
#include "pages/index_form.h"
#include "scanner/kvn_scanner_cfg.h"

#include <memory>
#include <string>
#include <vector>

// What the job window consists of. Its pages are in clv_job_pages.cpp, the rest is in clv_job.cpp.

struct clv_job;

// A page: how it is built, what it shows of the job's files, and how it stores there what was changed.
struct job_page {
    int id; // clv_job_page
    const char *label;
    const char *right;    // to change it; null: everybody may
    const char *position; // the setting with its place among the tabs,
    int first_place;      // and where it is before the user has moved one
    GtkWidget *(clv_job::*build)();
    void (clv_job::*read)();
    bool (clv_job::*write)(); // false: the user has been told why not
    GtkWidget *widget = nullptr;
};

struct clv_job {
    explicit clv_job(GtkWidget *self);

    // ---- the window: clv_job.cpp ----
    void add_pages();
    void add_buttons();
    void listen();
    void begin();
    void end();
    void show_page(int id);
    int page_on_show() const;
    void set_changed();
    void show_state();
    void show_title() const;
    void tell(const char *text) const;

    void show_files();
    void load_template(const std::string &id);
    bool load_job(const std::string &job_file);
    bool store();
    bool renew_forms();
    void renew_names();
    void renew_use();

    void create();
    void save(int result);
    void view();
    void test_index();
    void browse_jobs();
    void change_template();
    void save_template();
    void export_job();
    void import_job();

    // ---- pages: clv_job_pages.cpp ----
    GtkWidget *build_job();
    void read_job();
    bool write_job();
    GtkWidget *build_scanner();
    void read_scanner();
    void choose_scanner();
    GtkWidget *build_directories();
    void read_directories();
    GtkWidget *build_hotkeys();
    void read_hotkeys();
    bool write_hotkeys();
    GtkWidget *build_job_index();
    void read_job_index();
    bool write_job_index();
    GtkWidget *build_page_index();
    void read_page_index();
    bool write_page_index();
    GtkWidget *build_functions();
    void read_functions();
    bool write_functions();
    GtkWidget *build_image_files();
    void read_image_files();
    bool write_image_files();
    void show_orders();
    GtkWidget *build_trace_log();
    void read_trace_log();
    bool write_trace_log();
    GtkWidget *build_text_files();
    void read_text_files();
    bool write_text_files();
    GtkWidget *build_properties();
    void read_properties();
    bool write_properties();
    GtkWidget *build_finalize();
    void read_finalize();
    bool write_finalize();

    std::shared_ptr<kvn_cfg> read(const char *name) const; // a damaged file is told, and shows nothing
    std::shared_ptr<kvn_cfg> open(const char *name) const;
    bool write_texts(const clv_index_list &functions) const;
    bool must_confirm_name() const;

    GtkWidget *self, *notebook = gtk_notebook_new();
    std::vector<job_page> pages;
    clv_job_state state = JOB_STATE_NONE;
    job_place job; // that is loaded, or was made; without a pointer file: none
    std::string template_id;
    job_files files;                                                                // what the pages work on
    std::shared_ptr<clv_index_list> variables = std::make_shared<clv_index_list>(); // of all pages
    std::shared_ptr<kvn_cfg> finalize; // shared by the pages of the output files and of finalize
    std::string told;                  // in the status line: what is wrong, or missing
    bool has_begun = false, is_loading = false;
    bool has_new_hotkeys = false;

    GtkWidget *usr_var, *page_values, *numbering_start, *info, *job_id, *template_name, *template_button;
    GtkWidget *scanner_id, *scanner_name, *scanner_address, *scanner_proxy;
    GtkWidget *capture_top, *finalize_path, *location;
    GtkWidget *hotkeys;
    GtkWidget *job_index, *page_index, *functions, *images, *trace;
    GtkWidget *order, *order_help, *batch;
    job_path_rows paths;
    index_form properties{{"job_properties_vbox", "cfg-job-properties", "signal-job-properties-"}};

    GtkWidget *update_button, *open_button, *create_button, *finalize_button, *finalize_delete_button,
        *delete_button, *view_button, *template_save_button, *export_button;
};
