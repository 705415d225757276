#pragma once

#include "dialog/widget_class.h"
#include "job/job_paths.h"

#include <functional>
#include <memory>

// The rows in which a job's paths and the texts of its text files are edited. They lie on two pages of the
// job window.
class job_path_rows
{
public:
    job_path_rows();
    job_path_rows(const job_path_rows &) = delete;
    job_path_rows &operator=(const job_path_rows &) = delete;

    GtkWidget *const image_path = gtk_vbox_new(FALSE, 0); // the row alone
    GtkWidget *const text_files = gtk_vbox_new(FALSE, 0); // a whole page

    void set_index_list(std::shared_ptr<const clv_index_list> variables); // what the texts may use
    void set(const job_paths &paths);
    job_paths get() const;
    std::string check_error() const; // the first, as a sentence for the user; empty: none

    std::function<void()> changed;
    std::function<void()> index_test; // the user wants to see what the texts give

private:
    void add(job_path path, GtkWidget *box, const char *caption, const char *tooltip);
    void check();

    GtkWidget *on_, *test_;
    std::array<GtkWidget *, JOB_PATHS> texts_{}, edit_{};
    std::array<std::string, JOB_PATHS> errors_;
    std::shared_ptr<const clv_index_list> variables_ = std::make_shared<clv_index_list>();
};
