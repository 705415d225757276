#pragma once

#include <gtk/gtk.h>

#include <stop_token>
#include <string>
#include <vector>

// All messages and questions in a window of their own, above the parent's, which waits. A window with a
// status line speaks through that (status_teller), and it shows these. GUI thread; workers use
// clv_status_put. `icon` comes from icon_get and may be null; so may `parent`.

// ---- to tell ----

struct clv_msg_options {
    const char *info = nullptr; // goes into the saved log, not on the screen
    bool save_log = false;      // offers to save the log
    std::stop_token stop = {};  // closes it
};
// The caller has to know that it has been read: returns then; without a parent at once.
void clv_status_msg(GtkWidget *parent, GtkWidget *icon, const char *text,
                    const clv_msg_options &options = {});
// The caller goes on while it is read.
void clv_msg_box(GtkWidget *parent, const char *text);
bool clv_status_is_msg(GtkWidget *window); // one of these, which asks nothing

void clv_save_log(GtkWidget *parent); // of this program, and the one before it, for support

// ---- to ask ----

struct clv_question {
    bool return_means_yes = false; // where nothing can be lost
    GtkWidget *icon = nullptr;     // null: a question mark
    const char *title = nullptr;
};
// Yes or no. No, too, when the window is closed otherwise.
bool clv_yes_no(GtkWidget *parent, const char *text, const clv_question &question = {});

// Where yes and no do not say it.
struct clv_answer {
    const char *label; // translated by the caller
    int id;
};
// The id of the button pressed, of which Return presses the first; -1: the window was closed otherwise.
int clv_status_ask(GtkWidget *parent, GtkWidget *icon, const char *text,
                   const std::vector<clv_answer> &answers);

// What code without windows tells and asks, from any thread (commands/user_talk.h): above the window that the
// user works in. Each returns when he has read or answered it, or the program ends.
void popup_tell(const char *text);
bool popup_ask(const char *text, bool return_means_yes);
