#pragma once

#include "dialog/widget_class.h"
#include "naming/clv_index_list.h"
#include "parameters/drx_par.h"
#include "settings/settings_lang.h"

// One setting of a scanner, or of a window with settings of its own. Shows the value in the editor that suits
// it (a slider, a combo, a check or icon button, an entry), writes what the user changes into the set of
// settings, and follows it. A setting that the set hides, or doesn't have, hides its row.
//
//     GtkWidget *row = clv_set_new();
//     clv_set_setting(row, "dpi");
//     clv_set_drx_par(row, par);
//
// Signal: "parameter_changed", after the user has changed the value.

GType clv_set_get_type();

GtkWidget *clv_set_new();
void clv_set_setting(GtkWidget *set, const char *name);             // null: none
void clv_set_drx_par(GtkWidget *set, std::shared_ptr<drx_par> par); // null: none
void clv_set_update(GtkWidget *set);                                // shows the present value and state
void clv_set_refresh(GtkWidget *set); // and the row itself, which others may have hidden

// ---- before it is bound ----

void clv_set_set_title(GtkWidget *set, const char *title);                    // of the dialogs that it opens
void clv_set_set_tooltip(GtkWidget *set, const char *text);                   // null: none
void clv_set_set_trans_table(GtkWidget *set, settings_translation_ptr table); // null: the built-in labels
void clv_set_set_hide_parent(GtkWidget *set, GtkWidget *widget); // its label or frame, hidden with it
void clv_set_set_usize(GtkWidget *set, int width, int height);
void clv_set_set_native(GtkWidget *set, bool native);         // values as the scanner calls them
void clv_set_set_par_mode(GtkWidget *set, unsigned set_mask); // not 0: of these sets, always visible
void clv_set_set_icon(GtkWidget *set, const char *icon, const char *on = "on", const char *off = "off");
// Follows the settings that layout scripts share in this slot (script/script_module.h).
void clv_set_signal_settings_init(GtkWidget *set, bool follow, int slot);

// ---- how a range shows its number ----

enum clv_set_mode {
    SET_PLAIN = 0,
    SET_DIV = 1,     // divided by `div`
    SET_MULTI = 2,   // times `multi`
    SET_PERCENT = 3, // of the range
    SET_UNIT = 4,    // from the base unit to the one that the setting "kvn_unit" names, at the dpi
};
void clv_set_set_mode(GtkWidget *set, int mode);
void clv_set_set_div(GtkWidget *set, double div);
void clv_set_set_multi(GtkWidget *set, double multi);
void clv_set_set_offset(GtkWidget *set, double offset); // added to what the first three modes show
void clv_set_set_step(GtkWidget *set, double step);
void clv_set_set_digits(GtkWidget *set, int digits);
void clv_set_set_update_policy(GtkWidget *set, GtkUpdateType policy);
void clv_set_set_base_unit(GtkWidget *set, int unit);
void clv_set_set_dpi(GtkWidget *set, int dpi);

// ---- what windows with many rows ask ----

void clv_set_set_data(GtkWidget *set, std::shared_ptr<const clv_index_list> variables); // for index strings
bool clv_set_get_visible(GtkWidget *set);              // whether the set of settings shows this one
bool clv_set_search(GtkWidget *set, const char *text); // one of its values holds it; in lower case
std::string clv_set_get_err_str(GtkWidget *set);       // what is wrong with the value; empty: nothing
std::string clv_set_get_translated(GtkWidget *set);    // "Resolution=300dpi"; empty: no such setting

// A widget for this entry can be used unless the entry is off, or fixed by a job or a user.
void clv_settings_check_sensitive(GtkWidget *widget, const drx_par_entry *entry);
