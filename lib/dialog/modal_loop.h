#pragma once

#include "dialog/widget_class.h"

#include <vector>

// Waits until a window has its answer, while the rest of the program goes on. It ends when the window, or the
// one that it stands above, is destroyed, and at the end of the program. Loops may run in one another: each
// returns when its own window is done.
class modal_loop
{
public:
    // `window` stands above the window of `parent`, which waits, for as long as the loop runs. With null it
    // stands above the one that waits for an answer. Where none does, it stands alone, and the others can be
    // used unless it is modal itself.
    modal_loop(GtkWidget *window, GtkWidget *parent);
    ~modal_loop();
    modal_loop(const modal_loop &) = delete;
    modal_loop &operator=(const modal_loop &) = delete;

    // False: whoever asked, `parent` or the window that this one stands above, has gone. Then no answer
    // counts.
    bool run();
    void quit();
    bool window_gone() const { return !window_; }
    GtkWidget *window() const { return window_; } // null: gone
    size_t number() const { return number_; }     // from 1, in the order of their beginning

private:
    const size_t number_;
    GtkWidget *window_;                        // null: gone
    std::shared_ptr<const widget_life> asker_; // null: nobody known
    bool was_modal_, done_ = false;
    GMainLoop *loop_;
    gulong destroyed_;
};

// What is waited for now, the outermost first. Null: its window has gone.
std::vector<GtkWidget *> modal_loop_windows();
// One of them asks somebody: it is seen, and does not just show how something goes on.
bool modal_loop_asks();
void modal_loop_shows_work(GtkWidget *window, bool does);
size_t modal_loops_begun(); // so far: the number of the last one
size_t modal_loop_newest(); // the number of the innermost that runs; 0: none does

// Ends every loop that runs, the newest first: the program ends. What the functions below them still ask or
// tell is closed at once, until a main loop begins anew.
void modal_loop_quit_all();
void modal_loop_begin();
