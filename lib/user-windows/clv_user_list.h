#pragma once

#include "dialog/widget_class.h"

// The users of a user list, and the switch that has them managed at all. The switch holds at once for this
// program; everything else once it is written. `changed` is called after each change.

GtkWidget *clv_user_list_new(std::function<void()> changed);
// `shipped` (may be null) counts only while there is no user list yet. False: it cannot be read, and the
// table is empty.
bool clv_user_list_set_files(GtkWidget *list, const char *shipped, const char *file);
bool clv_user_list_write_list(GtkWidget *list); // false: it was not, and the user knows why

void clv_user_list_add_user(GtkWidget *list);
// Of the user selected; without any, nothing happens.
void clv_user_list_change_passwd(GtkWidget *list);
void clv_user_list_edit(GtkWidget *list);
void clv_user_list_del_user(GtkWidget *list);
