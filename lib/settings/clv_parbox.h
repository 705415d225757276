#pragma once

#include "dialog/widget_class.h"
#include "naming/clv_index_list.h"
#include "parameters/drx_par.h"
#include "settings/settings_lang.h"

#include <functional>

// All settings of a set, a row each, with a search bar above them and buttons below. A small layout program
// may order them, put them on pages and leave some out (parbox_layout.h).
//
// Signal "changed", after the user has changed a value.

enum clv_parbox_flags : unsigned {
    PARBOX_FORCE_ALL = 0x4,   // shows all settings; no buttons for that
    PARBOX_ONLY_LISTED = 0x8, // only those of the layout program
    PARBOX_LOCK = 0x10,       // a column of locks
    PARBOX_HIDE_ALL = 0x20,   // no button "All settings"
    PARBOX_NO_SCROLL = 0x40,  // as high as its rows
    PARBOX_FIXED_SIZE = 0x80, // the window around it keeps its size
    PARBOX_ALL = 0x100,       // also those that the tool bars show
    PARBOX_HIDE_SEARCH = 0x200,
    PARBOX_SHOW_SELECT = 0x400,
    PARBOX_SHOW_CANCEL = 0x800,
    PARBOX_HIDE_CLOSE = 0x1000,
    PARBOX_HIDE_INFO = 0x2000,
};

GType clv_parbox_get_type();
#define CLV_IS_PARBOX(widget) G_TYPE_CHECK_INSTANCE_TYPE((widget), clv_parbox_get_type())

GtkWidget *clv_parbox_new(unsigned flags);
// Locks and scrolling count from the next set on.
void clv_parbox_set_flags(GtkWidget *parbox, unsigned bits);
void clv_parbox_clr_flags(GtkWidget *parbox, unsigned bits);
void clv_parbox_set_native(GtkWidget *parbox, bool native);           // a second column as the scanner has it
void clv_parbox_set_ignore_modes(GtkWidget *parbox, bool ignore);     // whatever rights the user has
void clv_parbox_set_label_fixed(GtkWidget *parbox, const char *text); // above the locks

struct parbox_sizes { // in pixels; up to 80: as it is
    int search_label = 0, search_entry = 0, label = 0, setting = 0, fixed = 0;
};
void clv_parbox_set_sizes(GtkWidget *parbox, const parbox_sizes &sizes);

// ---- what it shows ----

void clv_parbox_set_drx_par(GtkWidget *parbox, std::shared_ptr<drx_par> par); // null: nothing
// The set in this slot of script/script_module.h, from now on: it changes with the scanner.
void clv_parbox_set_slot(GtkWidget *parbox, int slot);
void clv_parbox_set_layout(GtkWidget *parbox, const char *program); // from the next bind on; null: none
// A set of its own from a description of the settings, instead of the scanner's; the other texts may be null.
void clv_parbox_set(GtkWidget *parbox, const char *definition, const char *layout, const char *check,
                    const char *translation);
void clv_parbox_set(GtkWidget *parbox, const char *definition, const char *layout,
                    const char *check); // with the labels that it has
void clv_parbox_set_trans_table(GtkWidget *parbox, settings_translation_ptr table); // null: built-in labels
void clv_parbox_set_translate(GtkWidget *parbox, const char *translation);
void clv_parbox_set_index_list(GtkWidget *parbox, std::shared_ptr<const clv_index_list> variables);

// ---- its values; without a set there are none ----

void clv_parbox_set_par_str(GtkWidget *parbox, const char *values);             // "dpi:300+duplex:on"
int clv_parbox_set_par(GtkWidget *parbox, const char *name, const char *value); // 0, or 1: it cannot
std::string clv_parbox_get_par(GtkWidget *parbox, const char *name);
std::string clv_parbox_get_par_str(GtkWidget *parbox);
std::string clv_parbox_get_par_str_trim(GtkWidget *parbox, char separator = '+', char assign = ':');
std::string clv_parbox_get_error(GtkWidget *parbox); // what is wrong with one of them; empty: nothing
msg_list clv_parbox_get_split_msg_list(GtkWidget *parbox);
std::string clv_parbox_get_par_str_translated(GtkWidget *parbox, const char *separator); // null: " + "
void clv_parbox_set_update_func(GtkWidget *parbox, const void *owner, std::function<void(drx_par &)> call);

// ---- undo, a history for each page ----

void clv_parbox_set_undo(GtkWidget *parbox, bool on); // also for sets to come
void clv_parbox_undo(GtkWidget *parbox);
void clv_parbox_redo(GtkWidget *parbox);
void clv_parbox_reset_undo(GtkWidget *parbox);
