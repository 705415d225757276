#include "dialog/search_table.h"

#include "foundation/clv_str.h"
#include "foundation/lang.h"

#include <gdk/gdkkeysyms.h>

#include <algorithm>

namespace
{

std::string text_at(GtkTreeModel *model, GtkTreeIter *row, int column)
{
    g_autofree char *text = nullptr;
    gtk_tree_model_get(model, row, column, &text, -1);
    return text ? text : "";
}

GtkWidget *framed(const char *title, GtkWidget *content)
{
    GtkWidget *frame = gtk_frame_new(title), *window = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(window), GTK_POLICY_AUTOMATIC, GTK_POLICY_AUTOMATIC);
    gtk_container_set_border_width(GTK_CONTAINER(window), 4);
    gtk_container_add(GTK_CONTAINER(window), content);
    gtk_container_add(GTK_CONTAINER(frame), window);
    return frame;
}

} // namespace

std::string search_text(const std::string &text)
{
    g_autofree char *small = g_utf8_strdown(clv_str_valid(text).c_str(), -1);
    return small;
}

GtkWidget *search_clear_button_new(GtkWidget *entry)
{
    GtkWidget *clear = gtk_button_new();
    gtk_container_add(GTK_CONTAINER(clear), gtk_image_new_from_stock("gtk-cancel", GTK_ICON_SIZE_MENU));
    gtk_widget_set_tooltip_text(clear, lang_get_string("common", "Clear search string"));
    on_signal(clear, "clicked", [entry] {
        gtk_entry_set_text(GTK_ENTRY(entry), "");
        gtk_widget_grab_focus(entry);
    });
    return clear;
}

search_table::search_table(GtkWidget *box, GtkListStore *rows_, int help_, std::vector<int> searched_,
                           GtkWidget *below)
    : view_(gtk_tree_view_new()),
      search(gtk_entry_new()),
      rows(rows_),
      help(help_),
      searched(std::move(searched_))
{
    gtk_box_set_spacing(GTK_BOX(box), 6);
    GtkWidget *help_frame = add_help(box), *search_row = add_search(box), *table_frame = add_table(box);
    if (below)
        gtk_box_pack_start(GTK_BOX(box), below, FALSE, FALSE, 0);
    // Who opens the panel types what he is looking for; the help comes last.
    GList *order = nullptr;
    for (GtkWidget *part : {help_frame, below, table_frame, search_row})
        if (part)
            order = g_list_prepend(order, part);
    gtk_container_set_focus_chain(GTK_CONTAINER(box), order);
    g_list_free(order);
    gtk_container_foreach(
        GTK_CONTAINER(box), [](GtkWidget *child, gpointer) { gtk_widget_show_all(child); }, nullptr);
}

GtkWidget *search_table::add_help(GtkWidget *box)
{
    GtkWidget *text = gtk_text_view_new(), *frame = framed(lang_get_string("index-list", "Help"), text);
    gtk_text_view_set_wrap_mode(GTK_TEXT_VIEW(text), GTK_WRAP_WORD);
    gtk_text_view_set_editable(GTK_TEXT_VIEW(text), FALSE);
    gtk_text_view_set_cursor_visible(GTK_TEXT_VIEW(text), FALSE);
    gtk_text_view_set_accepts_tab(GTK_TEXT_VIEW(text), FALSE);
    gtk_text_view_set_left_margin(GTK_TEXT_VIEW(text), 4);
    gtk_text_view_set_right_margin(GTK_TEXT_VIEW(text), 4);
    gtk_widget_set_size_request(gtk_widget_get_parent(text), -1, 150);
    gtk_box_pack_start(GTK_BOX(box), frame, FALSE, FALSE, 0);
    on_signal(selection(), "changed", [this, text] {
        GtkTreeIter row;
        gtk_text_buffer_set_text(gtk_text_view_get_buffer(GTK_TEXT_VIEW(text)),
                                 selected(row) ? this->text(row, help).c_str() : "", -1);
    });
    return frame;
}

GtkWidget *search_table::add_search(GtkWidget *box)
{
    GtkWidget *row = gtk_hbox_new(FALSE, 6), *clear = search_clear_button_new(search),
              *caption = gtk_label_new(lang_get_string("common", "Search"));
    gtk_widget_set_size_request(search, 160, -1);
    for (GtkWidget *one : {caption, search, clear})
        gtk_box_pack_start(GTK_BOX(row), one, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(box), row, FALSE, FALSE, 0);

    on_signal(search, "changed", [this] {
        wanted = search_text(gtk_entry_get_text(GTK_ENTRY(search)));
        gtk_tree_model_filter_refilter(filter);
    });
    on_signal(search, "activate", [this] { enter_table(); });
    on_event(search, "key-press-event",
             [this](GdkEvent *event) { return event->key.keyval == GDK_KEY_Down && (enter_table(), true); });
    return row;
}

GtkWidget *search_table::add_table(GtkWidget *box)
{
    GtkTreeModel *filtered = gtk_tree_model_filter_new(GTK_TREE_MODEL(rows), nullptr);
    filter = GTK_TREE_MODEL_FILTER(filtered);
    gtk_tree_model_filter_set_visible_func(filter, is_shown, this, nullptr);
    GtkTreeModel *sorted = gtk_tree_model_sort_new_with_model(filtered);
    gtk_tree_view_set_model(view(), sorted);
    g_object_unref(rows); // each model holds the one below it, and the view the last
    g_object_unref(filtered);
    g_object_unref(sorted);
    gtk_tree_view_set_grid_lines(view(), GTK_TREE_VIEW_GRID_LINES_BOTH);

    GtkWidget *frame = framed(lang_get_string("index-list", "Index list"), view_);
    gtk_box_pack_start(GTK_BOX(box), frame, TRUE, TRUE, 0);
    return frame;
}

GtkTreeViewColumn *search_table::add_column(const char *title, int column, int min_width)
{
    GtkTreeViewColumn *shown = gtk_tree_view_column_new_with_attributes(title, gtk_cell_renderer_text_new(),
                                                                        "text", column, nullptr);
    gtk_tree_view_column_set_sort_column_id(shown, column);
    gtk_tree_view_column_set_resizable(shown, TRUE);
    gtk_tree_view_column_set_min_width(shown, min_width);
    gtk_tree_view_append_column(view(), shown);
    return shown;
}

void search_table::sort_by(int column) const
{
    gtk_tree_sortable_set_sort_column_id(GTK_TREE_SORTABLE(gtk_tree_view_get_model(view())), column,
                                         GTK_SORT_ASCENDING);
    gtk_tree_view_set_search_column(view(), column);
}

bool search_table::selected(GtkTreeIter &row) const
{
    GtkTreeModel *sorted;
    GtkTreeIter shown, found;
    if (!gtk_tree_selection_get_selected(selection(), &sorted, &shown))
        return false;
    gtk_tree_model_sort_convert_iter_to_child_iter(GTK_TREE_MODEL_SORT(sorted), &found, &shown);
    gtk_tree_model_filter_convert_iter_to_child_iter(filter, &row, &found);
    return true;
}

std::string search_table::text(GtkTreeIter &row, int column) const
{
    return text_at(GTK_TREE_MODEL(rows), &row, column);
}

gboolean search_table::is_shown(GtkTreeModel *model, GtkTreeIter *row, gpointer self)
{
    const auto &table = *static_cast<const search_table *>(self);
    return std::ranges::any_of(table.searched, [&](int column) {
        return search_text(text_at(model, row, column)).find(table.wanted) != std::string::npos;
    });
}

// From the search to the first row found.
void search_table::enter_table() const
{
    GtkTreeIter row;
    if (!gtk_tree_model_get_iter_first(gtk_tree_view_get_model(view()), &row))
        return;
    GtkTreePath *first = gtk_tree_path_new_first();
    gtk_tree_view_set_cursor(view(), first, nullptr, FALSE);
    gtk_tree_path_free(first);
    gtk_widget_grab_focus(view_);
}
