#pragma once

#include "script/kvn_script.h"

// The container that shows a layout script: it holds the script and the widgets built from one of its items.
// A script that does not parse shows its error there.

GType clv_script_get_type();
#define CLV_IS_SCRIPT(widget) G_TYPE_CHECK_INSTANCE_TYPE((widget), clv_script_get_type())

GtkWidget *clv_script_new();
// `group` and `accel_group` may be null.
GtkWidget *clv_script_from_file(const char *path, const char *group, const char *root,
                                GtkAccelGroup *accel_group);
// The same in place of one that was shown before, which goes. An empty path: none, and `shown` is null.
void clv_script_replace(GtkWidget *&shown, const std::string &path, const char *root,
                        GtkAccelGroup *accel_group = nullptr);
GtkWidget *clv_script_from_mem(const char *text, const char *group, const char *root,
                               GtkAccelGroup *accel_group);
void clv_script_set_file(GtkWidget *widget, const char *group, const char *path,
                         const char *root); // null: empty
// Loaded and given its variables before: builds the item into the container.
void clv_script_set_script(GtkWidget *widget, kvn_script_ptr script, const char *root);
const kvn_script_ptr &clv_script_get_script(GtkWidget *widget); // null: none, or it did not parse

// In a bar of the main window: a click on its buttons leaves the keyboard where it is.
void clv_script_keep_focus(GtkWidget *widget);

int clv_script_set_drx_val(GtkWidget *widget, unsigned flags, const char *name, const char *value);
int clv_script_set_drx_par(GtkWidget *widget, const char *parameters);
void clv_script_drx_par_update(GtkWidget *widget);
