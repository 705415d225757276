#include "foundation/clv_str.h"
#include "settings/set_editors.h"

#include <functional>

namespace
{

enum { LABEL, VALUE };

struct clv_par_combo {
    explicit clv_par_combo(GtkWidget *self);
    // The number of the first row for which it holds; -1: none.
    int find(const std::function<bool(const char *label, const char *value)> &wanted) const;

    GtkListStore *rows; // the combo's
};

clv_par_combo::clv_par_combo(GtkWidget *self) : rows(gtk_list_store_new(2, G_TYPE_STRING, G_TYPE_STRING))
{
    gtk_combo_box_set_model(GTK_COMBO_BOX(self), GTK_TREE_MODEL(rows));
    g_object_unref(rows);
    GtkCellRenderer *text = gtk_cell_renderer_text_new();
    gtk_cell_layout_pack_start(GTK_CELL_LAYOUT(self), text, TRUE);
    gtk_cell_layout_set_attributes(GTK_CELL_LAYOUT(self), text, "text", LABEL, nullptr);
    on_signal(self, "changed", [self] { g_signal_emit_by_name(self, "par-changed"); });
}

int clv_par_combo::find(const std::function<bool(const char *label, const char *value)> &wanted) const
{
    GtkTreeModel *model = GTK_TREE_MODEL(rows);
    GtkTreeIter row;
    bool more = gtk_tree_model_get_iter_first(model, &row);
    for (int at = 0; more; ++at, more = gtk_tree_model_iter_next(model, &row)) {
        char *label, *value;
        gtk_tree_model_get(model, &row, LABEL, &label, VALUE, &value, -1);
        const bool found = wanted(label, value);
        g_free(label);
        g_free(value);
        if (found)
            return at;
    }
    return -1;
}

void add_signal(GtkWidgetClass *klass)
{
    g_signal_new("par-changed", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST, 0, nullptr, nullptr,
                 g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
}

bool holds(const char *text, const char *small)
{
    gchar *lowered = g_utf8_strdown(text, -1);
    const bool found = strstr(lowered, small);
    g_free(lowered);
    return found;
}

clv_par_combo &self_of(GtkWidget *combo) { return members<clv_par_combo>(combo); }

} // namespace

GtkWidget *clv_par_combo_new()
{
    static const GType type = widget_class<clv_par_combo>("ClvParCombo", GTK_TYPE_COMBO_BOX, add_signal);
    return widget_new(type);
}

void clv_par_combo_add(GtkWidget *combo, const char *label, const char *value)
{
    gtk_list_store_insert_with_values(self_of(combo).rows, nullptr, -1, LABEL, label, VALUE, value, -1);
}

void clv_par_combo_clear(GtkWidget *combo) { gtk_list_store_clear(self_of(combo).rows); }

void clv_par_combo_set_active_par(GtkWidget *combo, const char *value)
{
    if (!value)
        return;
    const int row =
        self_of(combo).find([value](const char *, const char *one) { return clv_str_same(one, value); });
    gtk_combo_box_set_active(GTK_COMBO_BOX(combo), std::max(row, 0));
}

std::string clv_par_combo_get_active_par(GtkWidget *combo)
{
    GtkTreeIter row;
    if (!gtk_combo_box_get_active_iter(GTK_COMBO_BOX(combo), &row))
        return "";
    char *value;
    gtk_tree_model_get(GTK_TREE_MODEL(self_of(combo).rows), &row, VALUE, &value, -1);
    const std::string result = value;
    g_free(value);
    return result;
}

bool clv_par_combo_search(GtkWidget *combo, const char *text)
{
    return self_of(combo).find([text](const char *label, const char *value) {
        return holds(label, text) || holds(value, text);
    }) >= 0;
}
