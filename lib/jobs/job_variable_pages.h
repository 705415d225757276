#pragma once

#include "jobs/job_page_host.h"

// The pages "Job index", "Page index" and "Functions" of the job window: what names and texts can use.
class job_variable_pages
{
public:
    explicit job_variable_pages(const job_page_host &host);

    GtkWidget *const job_index, *const page_index, *const functions;

    void clear() const;         // before another job's come
    void use_variables() const; // the draft has new ones
    void read() const;

    bool has_new_fields() const;
    bool has_new_functions() const;
    // False: the user has been told why not.
    bool write_fields() const;
    bool write_functions() const;
    void renew_use() const; // the draft's names use others now

private:
    const job_draft &draft_;
};
