#pragma once

#include "dialog/widget_class.h"

// The frame of the small windows that tell or ask something: an icon on the left, the content beside it, and
// a row of buttons below.

GType clv_popup_get_type();
#define CLV_IS_POPUP(widget) G_TYPE_CHECK_INSTANCE_TYPE((widget), clv_popup_get_type())

GtkWidget *clv_popup_new();
void clv_popup_set_icon(GtkWidget *popup, GtkWidget *icon); // null: none
GtkWidget *clv_popup_get_content_box(GtkWidget *popup);     // a column
GtkWidget *clv_popup_get_button_box(GtkWidget *popup);      // for buttons that leave it open

// Adds a text as wide as it reads well; and a button that gives the answer and closes the window. Return
// presses the default one, Escape closes without an answer.
GtkWidget *clv_popup_add_text(GtkWidget *popup, const char *text);
GtkWidget *clv_popup_add_button(GtkWidget *popup, const char *label, int answer, bool is_default);
// The buttons "Yes" and "No". Where the question `text` offers "Y/N", the letters answer it, too.
void clv_popup_add_yes_no(GtkWidget *popup, const char *text, int yes, int no, bool yes_is_default);
// Shows it above the window of `parent` (null: in the middle of the screen) or at the user, waits, and
// destroys it. -1: closed without an answer, also with its parent or at the end of the program.
int clv_popup_run(GtkWidget *popup, GtkWidget *parent, bool at_user = false);
void clv_popup_show(GtkWidget *popup, GtkWidget *parent); // the same, and the caller goes on

GtkWidget *clv_active_window(); // the one of this program that the user works in; null: none
