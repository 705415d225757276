#pragma once

#include "dialog/widget_class.h"
#include "foundation/clv_status_flag.h"

#include <cstdint>
#include <functional>
#include <stop_token>
#include <string>

// How everything reports to the user: a text with flags goes to a window's status widget, which shows it in
// its line and, when asked to, in a pop-up that waits for the answer. From any thread: a worker goes on at
// once unless it asks, and then gets "no" when the window or the program ends first.

enum clv_status_answer { ANSWER_OK = 0, ANSWER_YES = 2, ANSWER_NO = 3 };

GType clv_status_get_type();

GtkWidget *clv_status_new(); // from now on the one that null stands for
// `status` may be null, `text` too. An answer when the flags ask for a pop-up, else 0. A stop frees a worker
// that waits for the answer, as when its window goes: then "no".
int clv_status_put(GtkWidget *status, const char *text, uint32_t flags, const std::stop_token &stop = {});
// The text holds no longer: a line that still says it is ready again.
void clv_status_take_back(const char *text);

// Which programs' messages the widget shows when they come as a signal (script/clv_status_signal.h).
enum clv_status_app {
    STATUS_APP_KVN = 0x8,
    STATUS_APP_QUICK_SCAN = 0x10,
    STATUS_APP_SCAN_TOOL = 0x20,
    STATUS_APP_FINALIZE = 0x40
};
void clv_status_set_app(GtkWidget *status, int mask);
// Stands behind "Ready" as long as it holds, so that nobody is surprised by what comes next. Empty: nothing.
void clv_status_set_next(GtkWidget *status, const std::string &next);
int clv_status_get_app(GtkWidget *status);

// "Ready", with what the open job has just got: for a window that covers it, and for files that become pages.
std::string clv_status_ready_text(size_t new_pages, int all_pages);

GtkWidget *clv_status_get_icon(uint32_t flags);

// How the owner of a module hears its messages; an empty one stands for the status widget.
using clv_status_func = std::function<int(const char *text, uint32_t flags)>;
int clv_status_func_call(const clv_status_func &status, const char *text, uint32_t flags);

// How a window speaks to its user. It inherits this, so that all of its functions can, and sets one of the
// two members.
struct status_teller {
    int tell(const char *text, uint32_t flags) const; // as clv_status_put
    int tell_info(const std::string &text) const;     // in a box, too, and returns when it has been read
    int tell_error(const std::string &text) const;
    void tell_working(const std::string &text) const; // until it is ready
    void tell_ready() const;                          // a window that can say more has its own

    GtkWidget *status = nullptr;      // its own status widget
    clv_status_func status_func = {}; // that of its owner
};
