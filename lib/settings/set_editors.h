#pragma once

#include "dialog/widget_class.h"
#include "naming/clv_index_list.h"

#include <memory>
#include <string>

// The small widgets in which a setting row (clv_set.h) edits a value. Each emits "changed" when its value
// changes, mostly also by set_text, and offers the same functions.

struct set_functions {
    void (*set_text)(GtkWidget *editor, const char *text); // null: none
    std::string (*get_text)(GtkWidget *editor);
    std::string (*get_error)(GtkWidget *editor) = nullptr; // what is wrong with the value; null: not checked
    void (*set_data)(GtkWidget *editor, std::shared_ptr<const clv_index_list> variables) = nullptr;
};

// One line; several lines; a colour; an index string; a file or folder; a language of Tesseract; on and off;
// the name of a mask.
GtkWidget *clv_set_str_new();
GtkWidget *clv_set_text_view_new();
GtkWidget *clv_set_color_new();
GtkWidget *clv_set_index_new();
GtkWidget *clv_set_browser_new();
GtkWidget *clv_set_tess_lang_new();
GtkWidget *clv_set_check_new();
GtkWidget *clv_set_mask_combo_new();
const set_functions &set_editor_functions(GtkWidget *editor); // of any of these

// ---- an index string; `wise` says where it is used (naming/clv_index_list.h) ----

enum set_index_policy {
    SET_INDEX_CHECK_PATH = 1,
    SET_INDEX_CONVERT_PATH = 2,
    SET_INDEX_CHECK_SYNTAX = 4,
    SET_INDEX_KEEP_BLANKS = 8,
};
void clv_set_index_set_title(GtkWidget *editor, const char *title);
void clv_set_index_set_policy(GtkWidget *editor, int bits);
void clv_set_index_set_wise(GtkWidget *editor, unsigned mask);
void clv_set_index_set_wise_rem(GtkWidget *editor, unsigned mask); // variables not offered

// ---- a file or folder ----

enum set_browser_policy { SET_BROWSER_FILE = 1, SET_BROWSER_DIRECTORY = 2 };
void clv_set_browser_set_policy(GtkWidget *editor, int bits);

// ---- on and off: the texts that stand for them ----

void clv_set_check_set_false(GtkWidget *editor, const char *text);
void clv_set_check_set_true(GtkWidget *editor, const char *text);

// ---- a mask (masks/clv_mask_combo.h) ----

void clv_set_mask_combo_set_typ(GtkWidget *editor, int typ);
void clv_set_mask_combo_refresh(GtkWidget *editor);

// ---- a combo of values, each with its label. Signal: "par-changed" ----

GtkWidget *clv_par_combo_new();
void clv_par_combo_add(GtkWidget *combo, const char *label, const char *value);
void clv_par_combo_clear(GtkWidget *combo);
void clv_par_combo_set_active_par(GtkWidget *combo, const char *value); // unknown: the first row
std::string clv_par_combo_get_active_par(GtkWidget *combo);             // empty: no row is active
bool clv_par_combo_search(GtkWidget *combo, const char *text); // a label or value holds it; in lower case
