/*
 * Shows the stored masks of the open job as rows of a combo box, less the names that are commands.
 * A refresh reads the names again, fills the rows and tries to select the former name. The vector
 * of names runs parallel to the rows, so the index of the active row is also the index of its
 * name.
 */
#include "masks/clv_mask_combo.h"

#include "masks/mask_file.h"
#include "script/script_module.h"

#include <algorithm>

namespace
{

struct clv_mask_combo {
    explicit clv_mask_combo(GtkWidget *self);

    int typ = MASK_MAIN;
    std::vector<std::string> names; // of the rows
    // Updated only when clv_mask_combo_get_name() finds an active row; it outlives the row itself.
    std::string name;               // chosen last
    bool busy = false;
};

clv_mask_combo &self_of(GtkWidget *combo) { return members<clv_mask_combo>(combo); }

clv_mask_combo::clv_mask_combo(GtkWidget *self)
{
    GtkListStore *rows = gtk_list_store_new(1, G_TYPE_STRING);
    gtk_combo_box_set_model(GTK_COMBO_BOX(self), GTK_TREE_MODEL(rows));
    // The combo holds its own reference to the model, so the one from gtk_list_store_new() is
    // given up here.
    g_object_unref(rows);
    GtkCellRenderer *text = gtk_cell_renderer_text_new();
    gtk_cell_layout_pack_start(GTK_CELL_LAYOUT(self), text, TRUE);
    gtk_cell_layout_add_attribute(GTK_CELL_LAYOUT(self), text, "text", 0);
}

} // namespace

GType clv_mask_combo_get_type()
{
    static const GType type = widget_class<clv_mask_combo>("ClvMaskCombo", GTK_TYPE_COMBO_BOX);
    return type;
}

GtkWidget *clv_mask_combo_new() { return widget_new(clv_mask_combo_get_type()); }

void clv_mask_combo_set_typ(GtkWidget *combo, int typ) { self_of(combo).typ = typ; }

void clv_mask_combo_refresh(GtkWidget *combo)
{
    clv_mask_combo &self = self_of(combo);
    if (self.busy) // what listens to "changed" may refresh
        return;
    self.busy = true;
    // Has to be read before the rows are cleared and the names replaced, as it depends on both.
    const std::string name = clv_mask_combo_get_name(combo);
    GtkListStore *rows = GTK_LIST_STORE(gtk_combo_box_get_model(GTK_COMBO_BOX(combo)));
    gtk_list_store_clear(rows);
    self.names = tool_misc_mask_names(script_module_get_job_capture_path().c_str(), self.typ);
    std::erase_if(self.names, tool_misc_mask_is_command);
    for (const std::string &each : self.names)
        gtk_list_store_insert_with_values(rows, nullptr, -1, 0, each.c_str(), -1);
    // With "b" chosen and new names "b", "c", row 0 becomes active. If "b" is gone no row is
    // active, yet clv_mask_combo_get_name() still answers "b".
    clv_mask_combo_set_name(combo, name.c_str());
    self.busy = false;
}

void clv_mask_combo_set_name(GtkWidget *combo, const char *name)
{
    const std::vector<std::string> &names = self_of(combo).names;
    const auto found = std::ranges::find(names, name ? name : "");
    if (found != names.end())
        gtk_combo_box_set_active(GTK_COMBO_BOX(combo), static_cast<int>(found - names.begin()));
}

std::string clv_mask_combo_get_name(GtkWidget *combo)
{
    clv_mask_combo &self = self_of(combo);
    const int active = gtk_combo_box_get_active(GTK_COMBO_BOX(combo));
    if (active >= 0)
        self.name = self.names[static_cast<size_t>(active)];
    return self.name;
}
