#pragma once

#include "dialog/widget_class.h"

// An entry for numbers such as "12/3".

enum clv_int_str_policy {
    INT_STR_DIGITS = 1,  // takes digits, slashes, and the keys that edit; else all
    INT_STR_DECIMAL = 2, // beside those signs, points and commas, Return, and Control with A, V or X
};

GType clv_int_str_entry_get_type();
GtkWidget *clv_int_str_entry_new();
void clv_int_str_entry_set_policy(GtkWidget *entry, int bits);
void clv_int_str_entry_clr_policy(GtkWidget *entry, int bits);
