#pragma once

#include "dialog/widget_class.h"
#include "parameters/drx_par.h"

// A column of widgets that show one set of settings. The caller packs them, usually each in a row with a
// label, and appends them here as well:
//
//     GtkWidget *box = clv_setbox_new();
//     gtk_box_pack_start(GTK_BOX(box), row, FALSE, FALSE, 0);
//     clv_setbox_append_child(box, setting);
//     clv_setbox_set_drx_par(box, par);

GType clv_setbox_get_type();

GtkWidget *clv_setbox_new();

struct setbox_calls {                                                  // any may be left out
    std::function<void(const std::shared_ptr<drx_par> &par)> set = {}; // shows another set; null: none
    std::function<void()> update = {};                                 // something in the set has changed
};
void clv_setbox_append_child(GtkWidget *setbox, GtkWidget *child, setbox_calls calls); // gone with the child
void clv_setbox_append_child(GtkWidget *setbox, GtkWidget *set);                       // a ClvSet

void clv_setbox_set_drx_par(GtkWidget *setbox, std::shared_ptr<drx_par> par); // null: none
const std::shared_ptr<drx_par> &clv_setbox_get_drx_par(GtkWidget *setbox);
void clv_setbox_refresh(GtkWidget *setbox); // hands the set to every child again
