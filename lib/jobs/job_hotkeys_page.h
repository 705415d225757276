#pragma once

#include "jobs/job_page_host.h"

// The page "Hotkeys" of the job window.
class job_hotkeys_page
{
public:
    explicit job_hotkeys_page(const job_page_host &host);
    job_hotkeys_page(const job_hotkeys_page &) = delete;
    job_hotkeys_page &operator=(const job_hotkeys_page &) = delete;

    GtkWidget *const page;

    void read();
    bool write(); // false: the user has been told why not

private:
    const job_page_host &host_;
    bool is_changed_ = false; // others may be changed in the main window meanwhile
};
