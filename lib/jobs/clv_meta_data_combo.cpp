/*
 * Fills a combo box with metadata sets and writes the user's choice into the finalize settings in
 * memory. The rows and `functions` run in parallel, so the number of the active row is also the
 * index of its function. While the list is refilled, `busy` keeps the program's own selection from
 * being stored as the user's.
 */
#include "jobs/clv_meta_data_combo.h"

#include "foundation/clv_str.h"

namespace
{

struct clv_meta_data_combo {
    explicit clv_meta_data_combo(GtkWidget *self);

    GtkListStore *rows = gtk_list_store_new(1, G_TYPE_STRING);
    std::vector<std::string> functions; // of the rows
    meta_data_combo use;
    std::shared_ptr<kvn_cfg> finalize;
    bool busy = false;
};

clv_meta_data_combo::clv_meta_data_combo(GtkWidget *self)
{
    gtk_combo_box_set_model(GTK_COMBO_BOX(self), GTK_TREE_MODEL(rows));
    // The combo box holds its own reference by now, so the first one is dropped; `rows` lives on
    // through the combo box.
    g_object_unref(rows);
    GtkCellRenderer *const text = gtk_cell_renderer_text_new();
    g_object_set(text, "ellipsize", PANGO_ELLIPSIZE_END, nullptr);
    gtk_cell_layout_pack_start(GTK_CELL_LAYOUT(self), text, TRUE);
    gtk_cell_layout_add_attribute(GTK_CELL_LAYOUT(self), text, "text", 0);
    on_signal(self, "changed", [this, self] {
        const int chosen = gtk_combo_box_get_active(GTK_COMBO_BOX(self));
        // The index is -1 when no row is active, which must not reach the vector.
        if (!busy && finalize && chosen >= 0)
            clv_meta_data_combo_set_entry_by_string(use, *finalize, functions[static_cast<size_t>(chosen)]);
    });
}

clv_meta_data_combo &self_of(GtkWidget *combo) { return members<clv_meta_data_combo>(combo); }

} // namespace

GType clv_meta_data_combo_get_type()
{
    static const GType type = widget_class<clv_meta_data_combo>("ClvMetaDataCombo", GTK_TYPE_COMBO_BOX);
    return type;
}

GtkWidget *clv_meta_data_combo_new(const meta_data_combo &use)
{
    GtkWidget *combo = widget_new(clv_meta_data_combo_get_type());
    self_of(combo).use = use;
    return combo;
}

bool clv_meta_data_combo_set_index_list(GtkWidget *combo, const clv_index_list &sets,
                                        std::shared_ptr<kvn_cfg> finalize)
{
    clv_meta_data_combo &self = self_of(combo);
    self.busy = true;
    self.finalize = std::move(finalize);
    self.functions.clear();
    gtk_list_store_clear(self.rows);
    const clv_index_entry *const chosen = clv_meta_data_combo_get_set(self.use, sets, self.finalize.get());
    for (const clv_index_entry *set : clv_meta_data_combo_get_sets(self.use, sets)) {
        // A set without a prompt is shown by its function.
        const std::string name = clv_str_valid(set->prompt.empty() ? set->func : set->prompt);
        gtk_list_store_insert_with_values(self.rows, nullptr, -1, 0, name.c_str(), -1);
        // Compared by address, so both have to come from the same list. The size before the push
        // is the row's number: 2 for the third set.
        if (set == chosen)
            gtk_combo_box_set_active(GTK_COMBO_BOX(combo), static_cast<int>(self.functions.size()));
        self.functions.push_back(set->func);
    }
    self.busy = false;
    return !self.functions.empty();
}
