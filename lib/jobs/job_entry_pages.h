#pragma once

#include "jobs/job_page_host.h"

// The pages "Job" and "Directories" of the job window: what the user fills in for the job as a whole.
class job_entry_pages
{
public:
    explicit job_entry_pages(const job_page_host &host);
    job_entry_pages(const job_entry_pages &) = delete;
    job_entry_pages &operator=(const job_entry_pages &) = delete;

    GtkWidget *const job = gtk_vbox_new(FALSE, 2), *const directories = gtk_vbox_new(FALSE, 2);
    GtkWidget *const form; // of jobs/clv_job_usr_var.h
    // The row with the number of the first page: on "Job", or left to the page of the image files.
    GtkWidget *const numbering = gtk_vbox_new(FALSE, 0);
    std::function<void()> browse_jobs, change_template; // the buttons beside the job's id and template

    void read();
    void read_form();                // and what else is on the page "Job"
    bool write();                    // false: the user has been told why not
    std::string check_error() const; // for the user; empty: none
    void show_rights() const;        // only what may be changed can be

    std::string remark() const;
    std::string finalize_folder() const;

private:
    void build_job();
    void build_directories();

    const job_page_host &host_;
    GtkWidget *page_values_, *numbering_start_, *remark_, *id_, *template_name_, *template_button_;
    GtkWidget *capture_top_, *finalize_path_, *location_;
};
