#pragma once

#include "remote/remote_ctrl.h"
#include "script-widgets/scr_cfg.h"

#include <optional>
#include <string>

// What the builders of all kinds of rows share.

// A new row of that class. `typ` holds unless the layout script says another.
GtkWidget *cfg_kind_new(const char *type_name, int typ);

// Packs a widget of the kind behind the label.
GtkWidget *cfg_kind_pack(GtkWidget *row, const kvn_script_item &item, GtkWidget *widget);

// The last step: reads the item's attributes, shows the row in its form, and registers its remote name, whose
// peer sets the value. Null: it does not fit there.
GtkWidget *cfg_kind_finish(kvn_script &script, kvn_script_item &item, GtkWidget *parent, GtkWidget *row,
                           remote_ctrl_kind remote = REMOTE_ENTRY);

// ---- texts ----

void cfg_entry_show(GtkWidget *entry, const std::string &text); // the cursor stays where nothing changed
// The entry holds the value: each shows what the other gets.
void cfg_kind_bind_entry(GtkWidget *row, GtkWidget *entry);

// ---- numbers ----

// With the item's `value`, `steps`, and, where it names them, `min` and `max`.
GtkWidget *cfg_spin_new(const kvn_script_item &item, int min, int max);
std::optional<int> cfg_spin_number(GtkWidget *spin); // what is typed; nothing: it cannot stand
// Tells every number that can stand, also while the user types it: OK may be next.
void cfg_spin_on_number(GtkWidget *spin, std::function<void(int number)> changed);

// ---- choices ----

struct cfg_choice_row {
    std::string label, value, data, code;
};

// A row with a combo box.
GtkWidget *cfg_choice_new(const char *type_name, const kvn_script_item &item);
void cfg_choice_add(GtkWidget *row, cfg_choice_row choice);
