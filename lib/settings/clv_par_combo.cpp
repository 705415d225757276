#include "dialog/search_table.h"
#include "foundation/clv_str.h"
#include "settings/set_editors.h"

#include <algorithm>
#include <vector>

namespace
{

struct clv_par_combo {
    explicit clv_par_combo(GtkWidget *self)
    {
        on_signal(self, "changed", [self] { g_signal_emit_by_name(self, "par-changed"); });
    }
    struct row {
        std::string label, value;
    };
    std::vector<row> rows;
};

void add_signal(GtkWidgetClass *klass)
{
    g_signal_new("par-changed", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST, 0, nullptr, nullptr,
                 g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
}

clv_par_combo &self_of(GtkWidget *combo) { return members<clv_par_combo>(combo); }

} // namespace

GtkWidget *clv_par_combo_new()
{
    static const GType type = widget_class<clv_par_combo>("ClvParCombo", GTK_TYPE_COMBO_BOX_TEXT, add_signal);
    return widget_new(type);
}

void clv_par_combo_add(GtkWidget *combo, const char *label, const char *value)
{
    self_of(combo).rows.push_back({label, value});
    gtk_combo_box_text_append_text(GTK_COMBO_BOX_TEXT(combo), clv_str_valid(label).c_str());
}

void clv_par_combo_clear(GtkWidget *combo)
{
    gtk_list_store_clear(GTK_LIST_STORE(gtk_combo_box_get_model(GTK_COMBO_BOX(combo))));
    self_of(combo).rows.clear();
}

void clv_par_combo_set_active_par(GtkWidget *combo, const char *value)
{
    const auto &rows = self_of(combo).rows;
    if (!value || rows.empty())
        return;
    const auto found = std::ranges::find_if(
        rows, [value](const std::string &one) { return clv_str_same(one, value); },
        &clv_par_combo::row::value);
    gtk_combo_box_set_active(GTK_COMBO_BOX(combo),
                             found == rows.end() ? 0 : static_cast<int>(found - rows.begin()));
}

std::string clv_par_combo_get_active_par(GtkWidget *combo)
{
    const int active = gtk_combo_box_get_active(GTK_COMBO_BOX(combo));
    return active < 0 ? "" : self_of(combo).rows[static_cast<size_t>(active)].value;
}

bool clv_par_combo_search(GtkWidget *combo, const char *text)
{
    return std::ranges::any_of(self_of(combo).rows, [text](const clv_par_combo::row &row) {
        return search_text(row.label + '\n' + row.value).find(text) != std::string::npos;
    });
}
