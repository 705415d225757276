#pragma once

#include "jobs/job_page_host.h"

// The page "Scanner" of the job window: the one that the programs use, whatever job is open.
class job_scanner_page
{
public:
    explicit job_scanner_page(const job_page_host &host);
    job_scanner_page(const job_scanner_page &) = delete;
    job_scanner_page &operator=(const job_scanner_page &) = delete;

    GtkWidget *const page = gtk_vbox_new(FALSE, 2);

    void read();

private:
    void choose();

    const job_page_host &host_;
    GtkWidget *id_, *name_, *address_, *proxy_;
};
