#pragma once

#include "config/kvn_cfg.h"
#include "dialog/widget_class.h"
#include "script/kvn_script.h"

#include <string>

// One row of a settings form: a label, the widgets of its kind, and perhaps a "use" check box. It is bound to
// an item of a settings file, or to a variable of the environment, and keeps the value as text. "ScrCfg" is
// the base; the kinds ("cfg_entry", "cfg_combo" ...) only show the value and report what the user does:
//
//   - the builder makes the row, packs the kind's widgets into it, sets `entry` (and `entry2`, `button`,
//     `entry_area`), and calls scr_cfg_script;
//   - `show` puts the value into the widgets;
//   - every change of the widgets goes through scr_cfg_edited, which knows whether it was the user's;
//   - kinds with a text keep `length_ok` and `length` up to date before that call.

enum scr_cfg_typ {
    CFG_INT = 1,
    CFG_STR = 2,
    CFG_ENUM = 3,
    CFG_RANGE = 4,
    CFG_SEPARATOR = 5, // no value
    CFG_CRYPT = 6,
    CFG_DISPLAY = 7, // shows only
    CFG_COUNTER = 8,
    CFG_JOB_COUNTER = 9,
    CFG_EXEC = 10,
};

int kvn_script_get_cfg_typ_int(const char *name); // "int", "str" ...; others are CFG_STR

struct scr_cfg {
    explicit scr_cfg(GtkWidget *self);

    GtkWidget *self;
    GtkWidget *box = nullptr; // the form
    GtkWidget *label;
    GtkWidget *use_check = nullptr, *entry = nullptr, *entry2 = nullptr, *button = nullptr; // null: none
    GtkWidget *entry_area = nullptr; // what is as wide as an entry, where that holds more than one widget
    std::function<void()> show;      // the value changed: show it
    std::function<void()> confirm;   // the form was accepted; may be empty

    int typ = CFG_STR;
    std::string value, value_loaded, value_default;
    std::string value_on = "0", value_start = "0"; // of counters
    std::string var, default_var, group0, group, group_on,
        prefix;               // what its keys are made of; groups end in "."
    std::string data, code;   // texts for scripts; "%s" in data is the value
    std::string remote_event; // told to the remote control; empty: nobody
    unsigned access = 0;
    int element = 0, storage_class = 0;
    bool focus = false, editable = true, use = true, use_previous = true, env_var = false, restart = false;
    bool page_indexe_init = false; // counters also store their own value
    unsigned visible_mask = ~0u, visible = ~0u;
    int length_min = 0, length_max = 0, length = 0; // 0: no limit
    bool length_ok = true;
    bool unchanged = true;
    bool unstored = false;     // the user has edited it, and nobody has stored that yet
    bool typed_in = false;     // ... since the keyboard came to it
    bool showing = false;      // what the widgets report now is not by the user
    bool number_taken = false; // a job counter: this job has its number
    bool is_index = false;     // a field of an index: its users may have made it another kind of field
    bool is_stored = false;    // ... that has a value already: no choice is shown in place of another one
    // What is stored for such a field, and cannot be shown in it. It stays until the user gives another
    // value.
    std::string unfitting;
    GtkWidget *unfitting_hint = nullptr;
    int label_x = -1, label_y = -1, entry_x = -1, entry_y = -1, button_x = -1, button_y = -1; // -1: natural
};

GType scr_cfg_get_type();
#define SCR_IS_CFG(widget) G_TYPE_CHECK_INSTANCE_TYPE((widget), scr_cfg_get_type())
inline scr_cfg &scr_cfg_get(gpointer widget) { return members<scr_cfg>(widget); }

// For builders: reads the item's attributes and packs the row into its form. False: it does not fit there,
// and is gone.
bool scr_cfg_script(GtkWidget *row, GtkWidget *parent, kvn_script &script, kvn_script_item &item,
                    const char *element);
void scr_cfg_edited(GtkWidget *row, const char *value); // by the user

void scr_cfg_set_val(GtkWidget *row, const char *value); // by the program: shows it too
const std::string &scr_cfg_get_val(GtkWidget *row);      // without blanks around it
bool scr_cfg_cfg_get(GtkWidget *row, kvn_cfg *cfg);      // null: only what the environment holds
// The same, when others may have changed the settings meanwhile: what the user is editing stays.
void scr_cfg_cfg_renew(GtkWidget *row, kvn_cfg &cfg);
// Into the settings in memory; the form writes the file. False: it cannot be kept there.
bool scr_cfg_cfg_set(GtkWidget *row, kvn_cfg *cfg);
// A job counter whose number was stored as it was shown: it is the job's from now on. False: it cannot be.
bool scr_cfg_take_number(GtkWidget *row, kvn_cfg &cfg);
void scr_cfg_default(GtkWidget *row);
void scr_cfg_set_visible(GtkWidget *row, unsigned bits, bool on);
void scr_cfg_set_group0(GtkWidget *row, const char *group); // null: none
void scr_cfg_set_size(GtkWidget *row);
void scr_cfg_set_use_val(GtkWidget *row, bool on);
bool scr_cfg_has_focus(GtkWidget *row);
bool scr_cfg_set_focus(GtkWidget *row);
std::string scr_cfg_get_data(GtkWidget *row);

// What starts the function "job" of a program: a Lua file for kind 1, its text for kind 2. An entry of the
// type "exec" does so after each edit of the right length. Whoever runs scripts sets this.
extern std::function<std::function<void()>(int kind, const std::string &program)> scr_cfg_exec_new;
