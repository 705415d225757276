#pragma once

#include "dialog/clv_dialog.h"

#include <string>

// Whether a scanner answers, before anything relies on it. The dialog says what it does, can be stopped at
// every moment, and offers to wake a scanner that is silent (global_prop.scanner_wakeup).

enum DRX_CONNECT_STATUS : int {
    DRX_CONNECT_STATUS_UNKNOWN = 0,
    DRX_CONNECT_STATUS_CONNECTED = 1,
    DRX_CONNECT_STATUS_FAILED = 2,
    DRX_CONNECT_STATUS_ABORT = 3,  // by the user
    DRX_CONNECT_STATUS_CLOSED = 5, // the same in a program that is nothing but a scanner finder
};
struct drx_connect_result {
    DRX_CONNECT_STATUS status;
    std::string mac;   // the scanner's id; empty: it has told none, or is not connected
    std::string error; // why it does not answer, where the user has not been told yet
};
// Above the window of `parent`, which waits; it may be null, and so may the proxy and the hardware address.
// `caller_tells`: when it does not answer, and cannot be woken, the user hears that from the caller.
drx_connect_result clv_try_drx_connect(GtkWidget *parent, const char *host, const char *proxy,
                                       const char *mac, bool caller_tells = false);

GType clv_drx_connect_get_type();

// For all dialogs from now on.
void clv_drx_connect_set_standalone(bool on);
void clv_drx_connect_set_auto_close(bool on); // wakes without asking, and waits for no answer when that fails
