#pragma once

#include "dialog/clv_status.h"

#include <stop_token>
#include <string>
#include <vector>

// Messages and questions in a small window above the parent's, which waits. GUI thread; workers use
// clv_status_put. `icon` comes from icon_get and may be null; so may `parent`.

struct clv_msg_options {
    const char *info = nullptr; // goes into the saved log, not on the screen
    bool save_log = false;      // offers to save the log
    std::stop_token stop = {};  // closes it
};
void clv_status_msg(GtkWidget *parent, GtkWidget *icon, const char *text,
                    const clv_msg_options &options = {});
bool clv_status_is_msg(GtkWidget *window); // one of these, which asks nothing

void clv_save_log(GtkWidget *parent); // of this program, and the one before it, for support

// ANSWER_YES or ANSWER_NO. Return presses the button of `otherwise`. Without a parent it does not wait, and
// gives `otherwise`.
int clv_status_yes_no(GtkWidget *parent, GtkWidget *icon, const char *text, int otherwise = ANSWER_NO,
                      const char *title = nullptr);

struct clv_answer {
    const char *label; // translated by the caller
    int id;
};
// The id of the button pressed, of which Return presses the first; -1: the window was closed otherwise.
int clv_status_ask(GtkWidget *parent, GtkWidget *icon, const char *text,
                   const std::vector<clv_answer> &answers);
