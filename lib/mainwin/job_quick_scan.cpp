/*
 * Opens and closes the quick scan window and tells its owner who ended it. top_ carries the
 * answer: close and close_and_save clear it before the window goes, so the destroy handler finds
 * it set when the user has closed the window.
 */
#include "mainwin/job_quick_scan.h"

#include "dialog/clv_status.h"
#include "dialog/widget_class.h"
#include "dialog/window_front.h"
#include "quickscan/clv_quick_scan.h"

#include <utility>

GtkWidget *job_quick_scan::open(std::function<void(bool by_user)> ended)
{
    top_ = clv_quick_scan_top_new(false);
    on_signal(top_, "destroy", [this, ended = std::move(ended)] {
        // Clears top_ before the callback runs, which therefore already sees a closed quick scan.
        const bool by_user = std::exchange(top_, nullptr);
        ended(by_user);
    });
    return top_;
}

void job_quick_scan::close()
{
    if (GtkWidget *const open = std::exchange(top_, nullptr))
        gtk_widget_destroy(open);
}

void job_quick_scan::close_and_save()
{
    if (GtkWidget *const open = std::exchange(top_, nullptr))
        clv_quick_scan_exit(clv_quick_scan_top_get_quick_scan_win(open), false);
}

// Needs an open window, and so does present(); the two functions about pages test for it first.
GtkWidget *job_quick_scan::window() const { return clv_quick_scan_top_get_quick_scan_win(top_); }

void job_quick_scan::present(const char *text) const
{
    window_present(top_);
    if (text)
        clv_status_put(clv_quick_scan_get_status_win(window()), text, CLV_STATUS_DISPLAY | CLV_STATUS_INFO);
}

bool job_quick_scan::may_lose_pages() const { return !top_ || clv_quick_scan_may_lose_pages(window()); }

void job_quick_scan::lose_pages() const
{
    if (top_)
        clv_quick_scan_lose_pages(window());
}
