#pragma once

#include "jobs/job_page_host.h"
#include "pages/index_form.h"

// The page "Properties" of the job window: how the job is scanned, and what is asked when one is made.
class job_properties_page
{
public:
    explicit job_properties_page(const job_page_host &host);

    GtkWidget *page() const { return form_.widget; }

    void read();
    bool write(); // false: the user has been told why not

private:
    const job_page_host &host_;
    index_form form_{{"job_properties_vbox", "cfg-job-properties", "signal-job-properties-"}};
};
