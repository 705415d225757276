#pragma once

#include "dialog/widget_class.h"
#include "script/kvn_script.h"

// The row in which an attribute of a layout script's item is edited: its kind, its name, and widgets for its
// value. The kind is that of its definition in the prototypes, or that of the value where there is none. Only
// what the user changes is written into the item, so that looking at one changes nothing.

// What a definition calls `data_typ`.
enum kvn_script_attr_typ {
    ATTR_TYP_INT = 1,
    ATTR_TYP_DOUBLE = 2,
    ATTR_TYP_STRING = 3,
    ATTR_TYP_ENUM = 4,
    ATTR_TYP_BOOLEAN = 5,
    ATTR_TYP_ICON = 6,
    ATTR_TYP_IMAGE = 8,
    ATTR_TYP_SIGNAL = 9,
    ATTR_TYP_LANG = 10,
    ATTR_TYP_KEY = 11,
    ATTR_TYP_MODIFIER = 12,
};

struct script_attr_options {
    const kvn_script_item *definition; // null: none
    const char *file;                  // of the script, which new translated texts belong to
    std::function<void()> changed;     // by the user
};
// The item stays as long as the row.
GtkWidget *clv_script_attr_new(kvn_script_item &item, const char *name, const script_attr_options &options);
GtkWidget *clv_script_item_id_new(kvn_script_item &item, std::function<void()> changed);

std::string script_modifier_gen_modifier(unsigned mask); // 5: "Ctrl+Shift+"
