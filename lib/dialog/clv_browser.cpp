#include "dialog/clv_browser.h"

#include "config/kvn_cfg.h"
#include "dialog/search_table.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"

#include <optional>

namespace
{

enum { KIND_LABEL, LABEL, INFO, HELP, NAME, PATH, KIND, COLUMNS };

struct clv_browser {
    explicit clv_browser(GtkWidget *self);
    void fill();

    GtkWidget *self;
    GtkListStore *rows; // the table's
    search_table table;
    std::optional<std::string> folders[3];
    std::optional<std::string> pattern;
    int policy = 0;
};

clv_browser::clv_browser(GtkWidget *self_)
    : self(self_),
      rows(gtk_list_store_new(COLUMNS, G_TYPE_STRING, G_TYPE_STRING, G_TYPE_STRING, G_TYPE_STRING,
                              G_TYPE_STRING, G_TYPE_STRING, G_TYPE_INT)),
      table(self, rows, HELP, {LABEL, INFO})
{
    table.add_column(lang_get_string("index-list", "Typ"), KIND_LABEL, 70);
    table.add_column(lang_get_string("index-list", "Label"), LABEL, 200);
    table.add_column(lang_get_string("index-list", "Info"), INFO, 70);
    table.sort_by(LABEL);
    on_signal(table.selection(), "changed", [this] { g_signal_emit_by_name(self, "browser-changed"); });
    on_signal(table.view(), "row-activated", [this] { g_signal_emit_by_name(self, "browser-select"); });
    on_signal(self, "show", [this] { fill(); });
}

void clv_browser::fill()
{
    gtk_list_store_clear(rows);
    const char *const labels[] = {lang_get_string("common", "Builtin"), lang_get_string("common", "User"),
                                  lang_get_string("common", "Job")};
    for (size_t i = 0; i < std::size(folders); ++i) {
        if (!folders[i])
            continue;
        for (const std::string &name : dir_list(folders[i]->c_str(), pattern ? pattern->c_str() : nullptr)) {
            const std::string path = *folders[i] + "/" + name;
            const auto described =
                kvn_cfg_read((path + (policy & BROWSER_DIRECTORIES ? "/info.kvn-cfg" : ".info")).c_str());
            const auto info = [&](const char *id, const std::string &otherwise) {
                return clv_str_valid(described ? kvn_cfg_id_get_str(described->root, id, otherwise.c_str())
                                               : otherwise);
            };
            gtk_list_store_insert_with_values(
                rows, nullptr, -1, KIND_LABEL, labels[i], LABEL, info("Info.Name", name).c_str(), INFO,
                info("Info.ShortInfo", "").c_str(), HELP, info("Info.Help", "").c_str(), NAME, name.c_str(),
                PATH, path.c_str(), KIND, static_cast<int>(i) + BROWSER_BUILT_IN, -1);
        }
    }
}

void add_signals(GtkWidgetClass *klass)
{
    for (const char *name : {"browser-select", "browser-changed"})
        g_signal_new(name, G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_FIRST, 0, nullptr, nullptr,
                     g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
}

clv_browser &self_of(GtkWidget *browser) { return members<clv_browser>(browser); }

} // namespace

GType clv_browser_get_type()
{
    static const GType type = widget_class<clv_browser>("ClvBrowser", GTK_TYPE_VBOX, add_signals);
    return type;
}

GtkWidget *clv_browser_new() { return widget_new(clv_browser_get_type()); }

void clv_browser_set_path(GtkWidget *browser, const char *built_in, const char *user, const char *job,
                          const char *pattern)
{
    const auto held = [](const char *text) { return text ? std::optional<std::string>(text) : std::nullopt; };
    clv_browser &self = self_of(browser);
    self.folders[0] = held(built_in);
    self.folders[1] = held(user);
    self.folders[2] = held(job);
    self.pattern = held(pattern);
}

void clv_browser_set_policy(GtkWidget *browser, int bits) { self_of(browser).policy |= bits; }

void clv_browser_clr_policy(GtkWidget *browser, int bits) { self_of(browser).policy &= ~bits; }

bool clv_browser_if_sel(GtkWidget *browser) { return clv_browser_get(browser).kind != 0; }

browser_entry clv_browser_get(GtkWidget *browser)
{
    const clv_browser &self = self_of(browser);
    GtkTreeIter row;
    if (!self.table.selected(row))
        return {};
    browser_entry entry{self.table.text(row, NAME), self.table.text(row, PATH)};
    gtk_tree_model_get(GTK_TREE_MODEL(self.rows), &row, KIND, &entry.kind, -1);
    return entry;
}
