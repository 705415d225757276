#pragma once

#include "dialog/clv_status.h"

// Texts for the user that come as signals: from other programs, from hotkeys and scripts.

// The status widget shows the messages of that signal, such as "msg=Ready&flags=0x11", as long as it lives.
void clv_status_follow_signal(GtkWidget *status, const char *signal = "signal-kvn-status-put");
struct clv_status_record { // what such a signal may carry in place of a message
    const char *text;
    uint32_t flags;
};
