#pragma once

#include <gtk/gtk.h>

// The login, above a window that waits: with the password typed, Return is enough.

enum login_policy { LOGIN_MAY_EXIT = 1, LOGIN_MAY_CANCEL = 2 }; // the buttons beside "Ok"
enum login_result { LOGIN_DONE = 0, LOGIN_CANCELLED = 1, LOGIN_EXIT = 3 };

// Asks until somebody is logged in, whom modes_get_user and modes_get_mode then give. Unless it may be
// cancelled, nobody is while it asks. LOGIN_EXIT: the user has confirmed that he wants to end the program.
//
// The main window calls it only while modes_check_enabled() holds. The message of its two commands holds the
// policy as a hexadecimal number.
login_result clv_login(GtkWidget *window, int policy);
