#pragma once

#include "dialog/widget_class.h"
#include "naming/clv_index_list.h"

#include <memory>
#include <optional>

// A panel that lists index variables, finds them by a word, and gives the chosen one as a new entry of an
// index string. Signals: "index-list-select" on a double click or Return, and those of the context menu:
// "index-list-prepend", "-insert", "-append", "-replace", "-select" and "-cancel".

enum clv_index_list_policy {
    INDEX_LIST_CHARS = 0x1,     // below the table a text can be typed in place of a variable,
    INDEX_LIST_DIRECTORY = 0x2, // or a folder be chosen
    // The entries of the context menu.
    INDEX_LIST_INSERT = 0x4,
    INDEX_LIST_APPEND = 0x8,
    INDEX_LIST_PREPEND = 0x10,
    INDEX_LIST_SELECT = 0x20,
    INDEX_LIST_REPLACE = 0x40,
    INDEX_LIST_CANCEL = 0x80,
    INDEX_LIST_ADD = 0x100, // this and the next two: shown, but without an action
    INDEX_LIST_EDIT = 0x200,
    INDEX_LIST_DELETE = 0x400,

    INDEX_LIST_NO_FUNCTIONS = 0x1000,
    INDEX_LIST_ESCAPES = 0x2000, // a text's escape can be chosen with it
};

GType clv_index_list_get_type();
#define CLV_IS_INDEX_LIST(widget) G_TYPE_CHECK_INSTANCE_TYPE((widget), clv_index_list_get_type())

GtkWidget *clv_index_list_new();
void clv_index_list_set_policy(GtkWidget *panel, int bits); // clv_index_list_policy
void clv_index_list_clr_policy(GtkWidget *panel, int bits);

// Which variables the next clv_index_list_set_list shows: those that may be used for a bit of `wise` (at
// first none) and for none of `wise_rem`, but not the one whose func is `id` (null: all).
void clv_index_list_set_wise(GtkWidget *panel, unsigned mask);
void clv_index_list_set_wise_rem(GtkWidget *panel, unsigned mask);
void clv_index_list_set_ignore_id(GtkWidget *panel, const char *id);

// Null: none. A list that has changed is given anew.
void clv_index_list_set_list(GtkWidget *panel, std::shared_ptr<const clv_index_list> list);
std::shared_ptr<const clv_index_list> clv_index_list_get_list(GtkWidget *panel);

// The selected variable with its escape, else the text typed, as INDEX_TEXT. Both are given once: the escape
// and the text are empty afterwards.
std::optional<clv_index_entry> clv_index_list_get_entry(GtkWidget *panel);

GtkWidget *clv_index_list_get_view(GtkWidget *panel); // the table
void clv_index_list_grab_focus(GtkWidget *panel);     // goes there
