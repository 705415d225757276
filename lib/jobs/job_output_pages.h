#pragma once

#include "jobs/job_page_host.h"
#include "jobs/job_path_rows.h"

// The pages "Image files", "Trace log", "Text files" and "Finalize" of the job window: which files finalize
// makes of the job, what they are called, and what happens then.
class job_output_pages
{
public:
    // `numbering`: the row with the first number, unless another page has it.
    job_output_pages(const job_page_host &host, GtkWidget *numbering);
    job_output_pages(const job_output_pages &) = delete;
    job_output_pages &operator=(const job_output_pages &) = delete;

    GtkWidget *const image_files = gtk_vbox_new(FALSE, 2), *const trace_log;
    GtkWidget *const finalize = gtk_vbox_new(FALSE, 2);
    GtkWidget *text_files() const { return paths_.text_files; }

    void use_variables(); // the draft has new ones
    void read();
    bool write();                    // false: the user has been told why not
    std::string check_error() const; // the first, as a sentence for the user; empty: none

private:
    void build_image_files(GtkWidget *numbering);
    void build_finalize();
    void show_orders();

    const job_page_host &host_;
    std::shared_ptr<kvn_cfg> settings_; // of finalize: several pages change them
    GtkWidget *formats_, *order_, *order_help_, *batch_;
    job_path_rows paths_;
};
