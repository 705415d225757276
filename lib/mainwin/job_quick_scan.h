#pragma once

#include <gtk/gtk.h>

#include <functional>

// The quick scan beside the open job. While it is closed it has no pages that could be lost.
class job_quick_scan
{
public:
    // `ended` is called behind each; `by_user`: he has closed it, not the main window.
    GtkWidget *open(std::function<void(bool by_user)> ended); // not shown yet
    void close();
    void close_and_save();                  // at the end of the session, which asks nobody about its pages
    GtkWidget *top() const { return top_; } // null: it is closed
    GtkWidget *window() const;              // the quick scan in it
    void present(const char *text = nullptr) const; // to the front, where it says this

    bool may_lose_pages() const; // asks when it has some that are nowhere else
    void lose_pages() const;     // then

private:
    GtkWidget *top_ = nullptr;
};
