#pragma once

#include "dialog/widget_class.h"

// The frame of all dialogs: an icon, the user area with the content, a status line, and rows of buttons. It
// runs on a loop of its own and ends with a result: by convention 0 for OK and 1 for everything else. A
// changed dialog asks before it drops the changes. Size and place are kept in the program's settings, under
// the widget's name.
//
//     GtkWidget *dialog = clv_dialog_new();
//     ... fill clv_dialog_get_user_area(dialog), add buttons (dialog_rows.h) ...
//     if (clv_dialog_run_with_toplevel(dialog, parent, false) == 0)
//         ... read the widgets ...
//     gtk_widget_destroy(dialog);

enum clv_dialog_policy {
    DIALOG_ASK_ON_DELETE = 1, // the window manager's close button asks before changes are dropped
    DIALOG_CENTER = 2,        // always in the middle, in its own size
    DIALOG_NO_ESCAPE = 4,
    DIALOG_NO_RETURN = 8, // set at the start: Return presses the default button; else it is OK by itself
};

GType clv_dialog_get_type();
#define CLV_IS_DIALOG(widget) G_TYPE_CHECK_INSTANCE_TYPE((widget), clv_dialog_get_type())

GtkWidget *clv_dialog_new();
int clv_dialog_run(GtkWidget *dialog); // the other windows can be used, unless it has been made modal
// Above the window of `widget`, which waits. 1, too, when the dialog or `widget` has gone meanwhile.
int clv_dialog_run_with_toplevel(GtkWidget *dialog, GtkWidget *widget, bool destroy);
void clv_dialog_quit(GtkWidget *dialog, int result); // ends the run; the dialog stays
// As Escape: asks when changed. A dialog that does not run is destroyed.
void clv_dialog_cancel(GtkWidget *dialog, int result = 1);
void clv_dialog_set_changed(GtkWidget *dialog, bool changed);
bool clv_dialog_get_changed(GtkWidget *dialog);
bool clv_dialog_check_discard(GtkWidget *dialog); // true: it may close

void clv_dialog_set_policy(GtkWidget *dialog, int bits);
void clv_dialog_clr_policy(GtkWidget *dialog, int bits);
void clv_dialog_set_title(GtkWidget *dialog, const char *title);
// Below the content: why there is nothing to choose, and how that is made. Null: none.
void clv_dialog_set_hint(GtkWidget *dialog, const char *text);
void clv_dialog_set_status_line(GtkWidget *dialog, int type, const char *text);
void clv_dialog_set_transient_parent(GtkWidget *dialog, GtkWidget *parent, bool modal); // for clv_dialog_run

// Before it opens: it comes beside this part of the screen, which the user wants to see meanwhile.
void clv_dialog_set_beside(GtkWidget *dialog, const GdkRectangle &seen);

GtkWidget *clv_dialog_get_user_area(GtkWidget *dialog);
GtkWidget *clv_dialog_get_button_area(GtkWidget *dialog, int row = 0); // four rows
GtkWidget *clv_dialog_get_status_line_widget(GtkWidget *dialog);
