#pragma once

#include "users/user_list.h"

#include <gtk/gtk.h>

enum user_edit_mode { USER_NEW, USER_EDIT, USER_PASSWORD };

// A dialog above the window of `parent`, for one user of the list: what he is after "Ok". Nothing: cancelled.
// Who is no supervisor has to know the old password.
std::optional<user_record> clv_user_edit(GtkWidget *parent, user_edit_mode mode, const user_list &list,
                                         const user_record &user = {});

const char *user_group_label(uint32_t mode);
