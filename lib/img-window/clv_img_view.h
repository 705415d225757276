#pragma once

#include "dialog/widget_class.h"
#include "imgmng/img_shown.h"

// A page of the image manager: the picture with its tools, what is known of it, and what people type at it.
// It shows an img_shown, and tells what was edited; it changes nothing in the job but index values and notes,
// which their forms store.
//
// Signals: "user-name-changed", with each edit of a name or the mark; "img-cmd-changed" and "img-cmd-refresh"
// of the form for index values; "usr-msg-todo-changed".

GType clv_img_view_get_type();
GtkWidget *clv_img_view_new(const char *name);     // under which it is known in the settings
GtkWidget *clv_img_view_get_view(GtkWidget *page); // its ClvView

// Another page, or what has changed of this one. What is equal stays untouched: the picture does not flicker,
// and who types goes on. `mask`: the tools that lie on it, taken when it is another page, version or scan.
void clv_img_view_show(GtkWidget *page, const img_shown &shown, const std::string &mask);
const img_shown &clv_img_view_get_shown(GtkWidget *page);

// Before another page is shown: index values and notes are stored. False: they could not be, which was told.
// Then clv_img_view_give_up lets them go, or the page is shown again.
bool clv_img_view_leave(GtkWidget *page);
void clv_img_view_give_up(GtkWidget *page);

// What stands in the page, and may not be in the job yet.
img_page_texts clv_img_view_get_texts(GtkWidget *page);
void clv_img_view_set_stored(GtkWidget *page, const img_page_texts &texts); // now it is
bool clv_img_view_get_mark(GtkWidget *page);
unsigned clv_img_view_get_changed_mask(GtkWidget *page); // img_status_change

void clv_img_view_set_active(GtkWidget *page, bool active); // the page that commands are for
void clv_img_view_set_x_y(GtkWidget *page, int columns, int rows);

enum img_view_tab { TAB_VIEWER, TAB_PROPERTIES, TAB_TEXT, TAB_MESSAGE };
bool clv_img_view_has_messages(); // only where errors are collected
void clv_img_view_set_tab(GtkWidget *page, int tab); // one that is not there: the viewer

// Whether pages of such a grid have the form for index values beside them. Else one is shared by all.
bool clv_img_view_cmd_has_room(int columns, int rows);
GtkWidget *clv_img_view_cmd_get_form(GtkWidget *page); // a ClvImgCmd; null: it is not on show
// That form's script. Null: the job has none.
void clv_img_view_cmd_set_script(GtkWidget *page, const char *path, const char *group);
