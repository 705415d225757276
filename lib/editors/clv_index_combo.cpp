/*
 * Keeps the list of choices between a layout script, from which it is read and to which it is
 * written, and the dialog in which the user edits it. The type and element set beforehand decide
 * which children are read and how values are stored. Values are kept as text throughout and are
 * adapted to numbers only in a copy, when they are written or shown.
 */
#include "editors/clv_index_combo.h"

#include "editors/clv_index_combo_entry.h"
#include "foundation/clv_str.h"
#include "naming/clv_index_list.h"

namespace
{

constexpr int RADIO_GROUP = 4; // element

struct clv_index_combo {
    explicit clv_index_combo(GtkWidget *) {}
    const char *entry_element() const
    {
        return element == RADIO_GROUP ? "cfg_radio_entry" : "cfg_combo_entry";
    }

    // Of numbers, those that are none have their place in the list. They are texts again when the type is.
    std::vector<index_choice> fitting_choices() const
    {
        // Works on a copy, so the stored texts survive a change of type and back. With INDEX_INT
        // the values "red", "7", "" and "blue" become "1", "7", "" and "4": numbers and empty
        // values stay.
        std::vector<index_choice> all = choices;
        for (size_t i = 0; data_typ == INDEX_INT && i < all.size(); ++i)
            if (std::string &value = all[i].value; !value.empty() && !clv_str_get_int(value))
                value = std::to_string(i + 1);
        return all;
    }

    // Both must be set before clv_index_combo_set_script_item(), which reads by them.
    int data_typ = 0, element = 0;
    bool paths = false;
    std::vector<index_choice> choices;
};

clv_index_combo &self_of(GtkWidget *page) { return members<clv_index_combo>(page); }

} // namespace

GType clv_index_combo_get_type()
{
    static const GType type = widget_class<clv_index_combo>("ClvIndexCombo", GTK_TYPE_VBOX);
    return type;
}

GtkWidget *clv_index_combo_new() { return widget_new(clv_index_combo_get_type()); }

void clv_index_combo_set_data_typ(GtkWidget *page, int type) { self_of(page).data_typ = type; }

void clv_index_combo_set_element(GtkWidget *page, int element) { self_of(page).element = element; }

void clv_index_combo_set_path_browser(GtkWidget *page, bool paths) { self_of(page).paths = paths; }

void clv_index_combo_set_script_item(GtkWidget *page, const kvn_script_item &item)
{
    clv_index_combo &self = self_of(page);
    self.choices.clear();
    for (const auto &child : item.children) {
        // Children of the other kind are skipped, so a radio group takes no entries of a combo
        // box.
        if (child->element != self.entry_element())
            continue;
        index_choice choice{kvn_script_get_str(*child, "label", ""), {}};
        // A number that is missing and one that is 0 both leave the value empty; the dialog shows
        // that as 0 again.
        if (self.data_typ != INDEX_INT)
            choice.value = kvn_script_get_str(*child, "value", "");
        else if (const int value = kvn_script_get_int(*child, "value", 0))
            choice.value = std::to_string(value);
        self.choices.push_back(std::move(choice));
    }
}

void clv_index_combo_get_script_item(GtkWidget *page, kvn_script_item &item)
{
    const clv_index_combo &self = self_of(page);
    const bool is_int = self.data_typ == INDEX_INT;
    item.element = self.element == RADIO_GROUP ? "cfg_radio" : "cfg_combo";
    // Any type other than INDEX_INT is written as a string.
    kvn_script_item_add_attr(item, ATTR_STRING, "typ", is_int ? "int" : "str");
    kvn_script_set_int(item, "data_typ", is_int ? INDEX_INT : INDEX_STRING);
    for (const index_choice &choice : self.fitting_choices()) {
        kvn_script_item &child =
            kvn_script_item_add_child(item, std::make_unique<kvn_script_item>(item.script));
        child.element = self.entry_element();
        kvn_script_item_add_attr(child, ATTR_STRING, "label", choice.label.c_str());
        kvn_script_item_add_attr(child, is_int ? ATTR_INT : ATTR_STRING, "value", choice.value.c_str());
    }
}

void clv_index_combo_entrys(GtkWidget *page)
{
    clv_index_combo &self = self_of(page);
    GtkWidget *dialog = clv_index_combo_entry_new();
    // The dialog looks at these two settings when it builds a row, so they come before the
    // choices.
    clv_index_combo_entry_set_path_browser(dialog, self.paths);
    clv_index_combo_entry_set_data_typ(dialog, self.data_typ);
    for (const index_choice &choice : self.fitting_choices())
        clv_index_combo_entry_add_child(dialog, choice);
    clv_dialog_set_changed(dialog, false);
    // The Ok button ends the dialog with 0. After any other result the old choices stay. The rows
    // must be read before the dialog is destroyed.
    if (clv_dialog_run_with_toplevel(dialog, page, false) == 0)
        self.choices = clv_index_combo_get_entry_list(dialog);
    gtk_widget_destroy(dialog);
}
