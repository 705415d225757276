#pragma once

#include "dialog/widget_class.h"
#include "parameters/drx_par.h"

// The settings bar of every window that scans. Two bars show what is changed all day, a click each; a window
// has all the rest. The set of settings that it holds is what the next scan gets.
//
//     GtkWidget *settings = clv_settings_new(0);
//     clv_settings_set_slot(settings, SLOT_MAIN);
//     ... clv_settings_get_par_str(settings) ...
//
// While a scan runs it is made insensitive.

GType clv_settings_get_type();

enum clv_settings_flags : unsigned { SETTINGS_NO_FILES = 0x1 }; // no buttons to load and save a file

GtkWidget *clv_settings_new(unsigned flags);
// Shows the set in this slot (script/script_module.h), from now on: it changes with the scanner.
void clv_settings_set_slot(GtkWidget *settings, int slot);
// The job template that jobs/template_settings.h proposes: the open job's. Null, or empty: none.
void clv_settings_set_templ_id(GtkWidget *settings, const char *id);
std::string clv_settings_get_templ_id(GtkWidget *settings);

// ---- the set ----

void clv_settings_set(GtkWidget *settings, std::shared_ptr<drx_par> par); // null: none, and it is hidden
std::shared_ptr<drx_par> clv_settings_get(GtkWidget *settings);           // null: none
void clv_settings_refresh(GtkWidget *settings); // when lookups in the set see other settings (active_mode)

// Value strings (parameters/drx_par_str.h); empty without a set.
std::string clv_settings_get_par_str(GtkWidget *settings);                     // for the scanner
std::string clv_settings_get_par_str_ext(GtkWidget *settings, unsigned flags); // to be stored; ~0u: all
std::string clv_settings_get_par_str_fixed(GtkWidget *settings, unsigned fixed);
// Who asks is for the log: "the template". 0, or 1: no set, no text.
int clv_settings_merge_par_str(GtkWidget *settings, const char *text, const char *who);

void clv_settings_push(GtkWidget *settings); // remembers the values

// ---- its window and buttons ----

// Opens the window with all settings, brings it to the front, or closes it. `layout` may be null.
// Without `takes_keys` it comes by itself: whoever types or is asked something goes on with that.
void clv_settings_parbox(GtkWidget *settings, const char *layout, bool open, bool takes_keys = true);

// What its buttons do instead of asking for a file with settings.
enum clv_settings_button { SETTINGS_LOAD = 0, SETTINGS_SAVE = 1 };
void clv_settings_set_func(GtkWidget *settings, clv_settings_button button, std::function<void()> clicked);
