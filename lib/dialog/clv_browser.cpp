#include "dialog/clv_browser.h"

#include "config/kvn_cfg.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"

#include <optional>

namespace
{

enum { KIND_LABEL, LABEL, INFO, HELP, NAME, PATH, KIND, COLUMNS };

struct clv_browser {
    explicit clv_browser(GtkWidget *self);
    void add_list();
    void fill();
    void selection_changed();

    GtkWidget *self, *help, *search, *view;
    GtkListStore *rows; // the view's, through a filter and a sorted model
    GtkTreeModelFilter *filter;
    std::string wanted; // in small letters; empty: every row
    std::optional<std::string> folders[3];
    std::optional<std::string> pattern;
    int policy = 0;
};

std::string text_at(GtkTreeModel *model, GtkTreeIter *row, int column)
{
    char *text = nullptr;
    gtk_tree_model_get(model, row, column, &text, -1);
    const std::string result = text ? text : "";
    g_free(text);
    return result;
}

std::string small_letters(const std::string &text)
{
    char *small = g_utf8_strdown(text.c_str(), -1);
    const std::string result = small;
    g_free(small);
    return result;
}

gboolean is_shown(GtkTreeModel *model, GtkTreeIter *row, gpointer data)
{
    const std::string &wanted = static_cast<clv_browser *>(data)->wanted;
    for (const int column : {LABEL, INFO})
        if (small_letters(text_at(model, row, column)).find(wanted) != std::string::npos)
            return TRUE;
    return FALSE;
}

gint compare(GtkTreeModel *model, GtkTreeIter *first, GtkTreeIter *second, gpointer column)
{
    const int at = GPOINTER_TO_INT(column);
    return g_utf8_collate(text_at(model, first, at).c_str(), text_at(model, second, at).c_str());
}

GtkWidget *scrolled(GtkWidget *content)
{
    GtkWidget *window = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(window), GTK_POLICY_AUTOMATIC, GTK_POLICY_AUTOMATIC);
    gtk_container_set_border_width(GTK_CONTAINER(window), 4);
    gtk_container_add(GTK_CONTAINER(window), content);
    return window;
}

clv_browser::clv_browser(GtkWidget *self_)
    : self(self_), help(gtk_text_view_new()), search(gtk_entry_new()), view(gtk_tree_view_new())
{
    gtk_box_set_spacing(GTK_BOX(self), 6);
    gtk_text_view_set_wrap_mode(GTK_TEXT_VIEW(help), GTK_WRAP_WORD);
    gtk_text_view_set_editable(GTK_TEXT_VIEW(help), FALSE);
    gtk_text_view_set_cursor_visible(GTK_TEXT_VIEW(help), FALSE);
    gtk_text_view_set_accepts_tab(GTK_TEXT_VIEW(help), FALSE);
    GtkWidget *frame = gtk_frame_new(lang_get_string("index-list", "Help")), *text = scrolled(help);
    gtk_widget_set_size_request(text, -1, 150);
    gtk_container_add(GTK_CONTAINER(frame), text);
    gtk_box_pack_start(GTK_BOX(self), frame, FALSE, FALSE, 2);

    GtkWidget *row = gtk_hbox_new(FALSE, 6), *clear = gtk_button_new(),
              *caption = gtk_label_new(lang_get_string("common", "Search"));
    gtk_widget_set_size_request(search, 160, -1);
    gtk_container_add(GTK_CONTAINER(clear), gtk_image_new_from_stock("gtk-cancel", GTK_ICON_SIZE_MENU));
    gtk_widget_set_tooltip_text(clear, lang_get_string("common", "Clear search string"));
    for (GtkWidget *one : {caption, search, clear})
        gtk_box_pack_start(GTK_BOX(row), one, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(self), row, FALSE, FALSE, 0);
    on_signal(search, "changed", [this] {
        wanted = small_letters(gtk_entry_get_text(GTK_ENTRY(search)));
        gtk_tree_model_filter_refilter(filter);
    });
    on_signal(clear, "clicked", [this] {
        gtk_entry_set_text(GTK_ENTRY(search), "");
        gtk_widget_grab_focus(search);
    });

    add_list();
    gtk_container_foreach(
        GTK_CONTAINER(self), [](GtkWidget *child, gpointer) { gtk_widget_show_all(child); }, nullptr);
    on_signal(self, "show", [this] { fill(); });
}

void clv_browser::add_list()
{
    rows = gtk_list_store_new(COLUMNS, G_TYPE_STRING, G_TYPE_STRING, G_TYPE_STRING, G_TYPE_STRING,
                              G_TYPE_STRING, G_TYPE_STRING, G_TYPE_INT);
    GtkTreeModel *filtered = gtk_tree_model_filter_new(GTK_TREE_MODEL(rows), nullptr);
    filter = GTK_TREE_MODEL_FILTER(filtered);
    gtk_tree_model_filter_set_visible_func(filter, is_shown, this, nullptr);
    GtkTreeModel *sorted = gtk_tree_model_sort_new_with_model(filtered);
    gtk_tree_view_set_model(GTK_TREE_VIEW(view), sorted);
    g_object_unref(rows); // each model holds the one below it, and the view the last
    g_object_unref(filtered);
    g_object_unref(sorted);

    const char *const titles[] = {lang_get_string("index-list", "Typ"),
                                  lang_get_string("index-list", "Label"),
                                  lang_get_string("index-list", "Info")};
    for (const int column : {KIND_LABEL, LABEL, INFO}) {
        gtk_tree_sortable_set_sort_func(GTK_TREE_SORTABLE(sorted), column, compare, GINT_TO_POINTER(column),
                                        nullptr);
        gtk_tree_view_insert_column_with_attributes(GTK_TREE_VIEW(view), -1, titles[column],
                                                    gtk_cell_renderer_text_new(), "text", column, nullptr);
        GtkTreeViewColumn *shown = gtk_tree_view_get_column(GTK_TREE_VIEW(view), column);
        gtk_tree_view_column_set_sort_column_id(shown, column);
        gtk_tree_view_column_set_resizable(shown, TRUE);
        gtk_tree_view_column_set_min_width(shown, column == LABEL ? 200 : 70);
    }
    gtk_tree_sortable_set_sort_column_id(GTK_TREE_SORTABLE(sorted), LABEL, GTK_SORT_ASCENDING);
    gtk_tree_view_set_grid_lines(GTK_TREE_VIEW(view), GTK_TREE_VIEW_GRID_LINES_BOTH);
    gtk_tree_view_set_search_column(GTK_TREE_VIEW(view), LABEL);
    on_signal(gtk_tree_view_get_selection(GTK_TREE_VIEW(view)), "changed", [this] { selection_changed(); });
    on_signal(view, "row-activated", [this] { g_signal_emit_by_name(self, "browser-select"); });

    GtkWidget *frame = gtk_frame_new(lang_get_string("index-list", "Index list"));
    gtk_container_add(GTK_CONTAINER(frame), scrolled(view));
    gtk_box_pack_start(GTK_BOX(self), frame, TRUE, TRUE, 0);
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

void clv_browser::selection_changed()
{
    GtkTreeModel *model;
    GtkTreeIter row;
    if (!gtk_tree_selection_get_selected(gtk_tree_view_get_selection(GTK_TREE_VIEW(view)), &model, &row))
        return;
    gtk_text_buffer_set_text(gtk_text_view_get_buffer(GTK_TEXT_VIEW(help)),
                             text_at(model, &row, HELP).c_str(), -1);
    g_signal_emit_by_name(self, "browser-changed");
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
    GtkTreeModel *model;
    GtkTreeIter row;
    if (!gtk_tree_selection_get_selected(gtk_tree_view_get_selection(GTK_TREE_VIEW(self_of(browser).view)),
                                         &model, &row))
        return {};
    browser_entry entry{text_at(model, &row, NAME), text_at(model, &row, PATH)};
    gtk_tree_model_get(model, &row, KIND, &entry.kind, -1);
    return entry;
}
