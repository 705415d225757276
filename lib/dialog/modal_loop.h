#pragma once

#include <gtk/gtk.h>

// Waits until a window has its answer, while the rest of the program goes on. It ends when the window, or the
// one that it stands above, is destroyed, and at the end of the program. Loops may run in one another: each
// returns when its own window is done.
class modal_loop
{
public:
    // `window` is modal, and above the window of `parent` (null: none), for as long as the loop runs.
    modal_loop(GtkWidget *window, GtkWidget *parent);
    ~modal_loop();
    modal_loop(const modal_loop &) = delete;
    modal_loop &operator=(const modal_loop &) = delete;

    void run();
    void quit();
    bool window_gone() const { return !window_; }

private:
    GtkWidget *window_, *parent_window_ = nullptr; // null: gone
    bool parent_was_modal_ = false, window_was_modal_ = false;
    GMainLoop *loop_;
    gulong destroyed_ = 0;
};

// Ends every loop that runs, the newest first: the program ends.
void modal_loop_quit_all();
