#pragma once

#include "script-widgets/scr_cfg.h"

#include <string>

// What the builders of all kinds of rows share.

// A new row of that class. `typ` holds unless the layout script says another.
GtkWidget *cfg_kind_new(const char *type_name, int typ);

// Packs a widget of the kind behind the label.
GtkWidget *cfg_kind_pack(GtkWidget *row, const kvn_script_item &item, GtkWidget *widget);

// The last step: reads the item's attributes, shows the row in its form, and registers its remote name, whose
// peer sets the value. Null: it does not fit there.
GtkWidget *cfg_kind_finish(kvn_script &script, kvn_script_item &item, GtkWidget *parent, GtkWidget *row);

// ---- choices ----

struct cfg_choice_row {
    std::string label, value, data, code;
};

// A row with a combo box. `chosen` is told after each choice; it may be empty.
struct cfg_choice {
    GtkWidget *combo = nullptr;
    std::vector<cfg_choice_row> rows;
};
GtkWidget *cfg_choice_new(const char *type_name, const kvn_script_item &item,
                          std::function<void()> chosen = {});
cfg_choice &cfg_choice_get(GtkWidget *row);
void cfg_choice_add(GtkWidget *row, cfg_choice_row choice);
