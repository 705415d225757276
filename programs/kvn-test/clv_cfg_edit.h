#pragma once

#include "dialog/widget_class.h"

// A settings file as a tree beside the form for the item selected. Rows are moved with the mouse, or with Alt
// and the arrow keys; without Alt these open and close groups. It works on a copy: only saving writes a file.
// Inside a dialog, changes mark that.

GType clv_cfg_edit_get_type();
#define CLV_IS_CFG_EDIT(widget) G_TYPE_CHECK_INSTANCE_TYPE((widget), clv_cfg_edit_get_type())

GtkWidget *clv_cfg_edit_new();
bool clv_cfg_edit_load(GtkWidget *edit, const char *path); // false: cannot be read, and the tree is empty
void clv_cfg_edit_create(GtkWidget *edit);                 // an empty tree
bool clv_cfg_edit_is_empty(GtkWidget *edit);
bool clv_cfg_edit_is_valid(GtkWidget *edit); // false: what was typed is no value of the item's type
// 0, or the cfg_error of what went wrong; then the file is as it was. An empty tree writes nothing.
int clv_cfg_edit_save(GtkWidget *edit, const char *path);
// A new item before the selected one; without any, at the end.
void clv_cfg_edit_insert(GtkWidget *edit);
