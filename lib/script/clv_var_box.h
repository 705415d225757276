#pragma once

#include "dialog/widget_class.h"

// A side box that the user opens and closes with a narrow button beside it. Each workspace remembers what is
// open, in the program's settings, under the box's name.

enum clv_var_box_pos { VAR_BOX_BUTTON_FIRST = 0, VAR_BOX_BUTTON_LAST = 1 };

GType clv_var_box_get_type();
#define CLV_IS_VAR_BOX(widget) G_TYPE_CHECK_INSTANCE_TYPE((widget), clv_var_box_get_type())

GtkWidget *clv_var_hbox_new(); // the same twice: themes tell them apart by their class
GtkWidget *clv_var_vbox_new();

void clv_var_box_pack_start(GtkWidget *box, GtkWidget *child, bool expand, bool fill, unsigned padding);
void clv_var_box_set_pos(GtkWidget *box, clv_var_box_pos position);
// Null: "VarBox". `closed`: until the user has opened or closed it.
void clv_var_box_set_cfg_name(GtkWidget *box, const char *name, bool closed = true);
void clv_var_box_set_tooltip(GtkWidget *box, const char *text); // of the button; null: the usual one
void clv_var_box_set_hide(GtkWidget *box, bool hide); // the whole box, from the next workspace_load on
bool clv_var_box_get_hide(GtkWidget *box);
void clv_var_box_set_close(GtkWidget *box, bool closed);
// Open as if the user had opened it, if the other one is. Either may be null.
void clv_var_box_follow(GtkWidget *box, GtkWidget *other);
// What the user does is kept at once, also where he saves workspaces himself.
void clv_var_box_set_kept(GtkWidget *box);
void clv_var_box_set_word(GtkWidget *box, const char *word); // on the button: what is in the box

// A row in which such boxes stand beside a page. They close as far as the page would become narrower than
// `least`, the one that the user has opened last at last, and open again when there is room.
GtkWidget *clv_var_row_new(int least);
// In all rows that `widget` holds: the page alone, until the user opens a box; off: as it was before.
void clv_var_row_set_bare(GtkWidget *widget, bool on);

// Also done by the box itself: whenever it is shown, and on the signals of workspaces.
void clv_var_box_workspace_load(GtkWidget *box);
void clv_var_box_workspace_save(GtkWidget *box);
