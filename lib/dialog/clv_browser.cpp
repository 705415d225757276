/*
 * Shows what lies in the built-in, user and job folders as rows of one searchable table. The
 * setters just store folders, pattern and policy; fill() turns them into rows when the panel is
 * shown, so a change made while it is visible appears at the next show. Selection and activation
 * in the table are passed on as the panel's own signals, and callers then fetch the entry with
 * clv_browser_get().
 */
#include "dialog/clv_browser.h"

#include "config/kvn_cfg.h"
#include "dialog/search_table.h"
#include "foundation/clv_dir.h"
#include "foundation/lang.h"

#include <optional>

namespace
{

struct entry_row {
    std::string kind_label, label, info, help;
    browser_entry its;
};

struct clv_browser {
    explicit clv_browser(GtkWidget *self);
    void fill();

    GtkWidget *self;
    record_table<entry_row> table{{{lang_get_string("index-list", "Typ"), 70, &entry_row::kind_label},
                                   {lang_get_string("index-list", "Label"), 200, &entry_row::label},
                                   {lang_get_string("index-list", "Info"), 70, &entry_row::info}},
                                  [](const entry_row &row) { return row.its.path; },
                                  [](const entry_row &row) { return row.label + "\n" + row.info; }};
    // Built-in, user, job: the index plus BROWSER_BUILT_IN is the kind. Without a value the folder
    // is skipped.
    std::optional<std::string> folders[3];
    std::optional<std::string> pattern;
    int policy = 0;
};

clv_browser::clv_browser(GtkWidget *self_) : self(self_)
{
    search_table_fill(self, table, lang_get_string("common", "Scripts"),
                      [this] { return table.selected() ? table.selected()->help : ""; });
    table.sort_by(1);
    on_signal(table.selection(), "changed", [this] { g_signal_emit_by_name(self, "browser-changed"); });
    on_signal(table.view(), "row-activated", [this] { g_signal_emit_by_name(self, "browser-select"); });
    // Not read in the constructor, since the folders are set after it.
    on_signal(self, "show", [this] { fill(); });
}

void clv_browser::fill()
{
    std::vector<entry_row> rows;
    const char *const labels[] = {lang_get_string("common", "Builtin"), lang_get_string("common", "User"),
                                  lang_get_string("common", "Job")};
    for (size_t i = 0; i < std::size(folders); ++i) {
        if (!folders[i])
            continue;
        for (const std::string &name : dir_list(folders[i]->c_str(), pattern ? pattern->c_str() : nullptr)) {
            const std::string path = *folders[i] + "/" + name;
            // For "x" in "/a" this is "/a/x/info.kvn-cfg" with BROWSER_DIRECTORIES, else
            // "/a/x.info".
            const auto described =
                kvn_cfg_read((path + (policy & BROWSER_DIRECTORIES ? "/info.kvn-cfg" : ".info")).c_str());
            // Without an info file the entry is still listed, under its file name and with no info
            // or help.
            const auto info = [&](const char *id, const std::string &otherwise) {
                return described ? kvn_cfg_id_get_str(described->root, id, otherwise.c_str()) : otherwise;
            };
            // In the order of the fields of entry_row. The job folder has i = 2, and 2 + 1 gives
            // BROWSER_JOB.
            rows.push_back({labels[i],
                            info("Info.Name", name),
                            info("Info.ShortInfo", ""),
                            info("Info.Help", ""),
                            {name, path, static_cast<int>(i) + BROWSER_BUILT_IN}});
        }
    }
    table.set(std::move(rows));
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
    // Copies the text, so the caller may free it; null must be caught, as std::string cannot be
    // made from it.
    const auto held = [](const char *text) { return text ? std::optional<std::string>(text) : std::nullopt; };
    clv_browser &self = self_of(browser);
    self.folders[0] = held(built_in);
    self.folders[1] = held(user);
    self.folders[2] = held(job);
    self.pattern = held(pattern);
}

void clv_browser_set_policy(GtkWidget *browser, int bits) { self_of(browser).policy |= bits; }

void clv_browser_clr_policy(GtkWidget *browser, int bits) { self_of(browser).policy &= ~bits; }

// The kinds start at 1, so 0 can stand for no selection.
bool clv_browser_if_sel(GtkWidget *browser) { return clv_browser_get(browser).kind != 0; }

// A copy, which outlives the next fill().
browser_entry clv_browser_get(GtkWidget *browser)
{
    const entry_row *row = self_of(browser).table.selected();
    return row ? row->its : browser_entry{};
}
