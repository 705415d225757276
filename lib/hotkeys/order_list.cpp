/*
 * Shows a list the user can reorder, in a tree view whose store holds a single number per row: the
 * place the row had when the order was last settled. The cell functions turn that number into text
 * and icons through the callbacks of the columns, so no content is kept in the store. A drag, or
 * Alt with an arrow key, ends in a permutation handed to `reordered`, and show() then brings the
 * row count and the selection in line again. While busy_ is set, changes of the selection are not
 * reported; typed_ can deliver the text of the entry that is open.
 */
#include "hotkeys/order_list.h"

#include "dialog/dialog_rows.h"
#include "dialog/table_menu.h"
#include "foundation/clv_str.h"

#include <algorithm>
#include <gdk/gdkkeysyms.h>
#include <numeric>
#include <utility>

namespace
{

// The number equals the row's index except while a drag has moved rows and read_order() has not
// yet renumbered them.
int number_of(GtkTreeModel *rows, GtkTreeIter *place)
{
    int number = 0;
    gtk_tree_model_get(rows, place, 0, &number, -1);
    return number;
}

void show_text(GtkTreeViewColumn *, GtkCellRenderer *cell, GtkTreeModel *rows, GtkTreeIter *place,
               gpointer column)
{
    const std::string text = static_cast<const order_column *>(column)->text(number_of(rows, place));
    g_object_set(cell, "text", clv_str_valid(text).c_str(), nullptr);
}

void show_icon(GtkTreeViewColumn *, GtkCellRenderer *cell, GtkTreeModel *rows, GtkTreeIter *place,
               gpointer column)
{
    // The renderer takes its own reference and none is dropped here, so the callback has to lend
    // its pixbuf, not hand over a new reference.
    g_object_set(cell, "pixbuf", static_cast<const order_column *>(column)->icon(number_of(rows, place)),
                 nullptr);
}

} // namespace

order_list::order_list(std::function<int()> count, std::vector<order_column> columns)
    : scrolled(gtk_scrolled_window_new(nullptr, nullptr)),
      count_(std::move(count)),
      columns_(std::move(columns))
{
    GtkScrolledWindow *window = GTK_SCROLLED_WINDOW(scrolled);
    gtk_scrolled_window_set_policy(window, GTK_POLICY_AUTOMATIC, GTK_POLICY_AUTOMATIC);
    gtk_scrolled_window_set_shadow_type(window, GTK_SHADOW_IN);
    gtk_container_add(GTK_CONTAINER(scrolled), gtk_tree_view_new_with_model(GTK_TREE_MODEL(rows_)));
    // The view holds a reference by now, and rows_ stays valid as long as the view keeps it as its
    // model.
    g_object_unref(rows_);
    gtk_tree_view_set_reorderable(view(), TRUE);
    gtk_tree_view_set_enable_search(view(), FALSE);
    gtk_tree_view_set_rules_hint(view(), TRUE);
    int width = 24; // of the frame and the scroll bar
    // By reference, since the wrapped callbacks must end up in columns_ itself: the renderers keep
    // the addresses of its elements. The vector must not grow or be replaced afterwards.
    for (order_column &column : columns_) {
        // GTK may draw rows that have just gone, before show() is called.
        column.text = [this, text = std::move(column.text)](int row) {
            return row < count_() ? text(row) : std::string();
        };
        // An absent icon stays empty, because add_column() tests it to decide whether the column
        // gets an icon renderer.
        if (column.icon)
            column.icon = [this, icon = std::move(column.icon)](int row) {
                return row < count_() ? icon(row) : nullptr;
            };
        add_column(column);
        // Columns of 100 and 80 and an extra one of 60 give 24 + 100 + 80 = 204.
        width += column.is_extra ? 0 : column.width;
    }
    widget_at_least(scrolled, width);

    gtk_widget_set_has_tooltip(GTK_WIDGET(view()), TRUE);
    const auto asked =
        +[](GtkWidget *, int x, int y, gboolean by_key, GtkTooltip *tooltip, order_list *self) -> gboolean {
        const std::string text =
            table_cut_text(self->view(), x, y, by_key, [self](GtkTreeIter &place, int column) {
                return self->columns_[static_cast<size_t>(column)].text(
                    number_of(GTK_TREE_MODEL(self->rows_), &place));
            });
        gtk_tooltip_set_text(tooltip, text.c_str());
        // GTK shows a tooltip only if this returns true, so an empty text means none.
        return !text.empty();
    };
    g_signal_connect(view(), "query-tooltip", G_CALLBACK(asked), this);
    // GTK moves a dragged row by inserting a copy and deleting the original, which can disturb the
    // selection. That must not look like a choice of the user.
    on_signal(view(), "drag-begin", [this] { busy_ = true; });
    on_signal(view(), "drag-end", [this] {
        busy_ = false;
        read_order();
    });
    // While busy_ is set, selected_ is left alone too, so read_order() can still find the row that
    // was selected before the drag.
    on_signal(gtk_tree_view_get_selection(view()), "changed", [this] {
        if (!busy_ && std::exchange(selected_, selected()) != selected_ && chosen)
            chosen();
    });
    on_event(view(), "key-press-event", [this](GdkEvent *event) { return press(event->key); });
}

void order_list::add_column(const order_column &column)
{
    GtkTreeViewColumn *added = gtk_tree_view_column_new();
    gtk_tree_view_column_set_title(added, column.title);
    gtk_tree_view_column_set_resizable(added, TRUE);
    gtk_tree_view_column_set_min_width(added, column.width);
    gtk_tree_view_column_set_expand(added, column.expands);
    // GTK passes a plain pointer, so const is dropped here; each callback puts it back.
    gpointer its = const_cast<order_column *>(&column);
    if (column.icon) {
        GtkCellRenderer *icon = gtk_cell_renderer_pixbuf_new();
        gtk_tree_view_column_pack_start(added, icon, FALSE);
        gtk_tree_view_column_set_cell_data_func(added, icon, show_icon, its, nullptr);
    }
    GtkCellRenderer *text = gtk_cell_renderer_text_new();
    g_object_set(text, "ellipsize", PANGO_ELLIPSIZE_END, "editable", column.edited != nullptr, nullptr);
    gtk_tree_view_column_pack_start(added, text, TRUE);
    gtk_tree_view_column_set_cell_data_func(added, text, show_text, its, nullptr);
    // The list is flat, so a path such as "3" is the row number itself. The signal comes only from
    // editable cells, so `edited` is not empty here.
    g_signal_connect(text, "edited",
                     G_CALLBACK(+[](GtkCellRendererText *, const char *path, const char *typed,
                                    const order_column *edited) { edited->edited(atoi(path), typed); }),
                     its);
    // A handler gets one pointer but needs both of these. The pair is deleted by the destroy
    // function given below, together with the handler.
    struct edited_column {
        order_list *list;
        const order_column *column;
    };
    const auto started =
        +[](GtkCellRenderer *, GtkCellEditable *entry, const char *path, edited_column *cell) {
            // The row is read now, as the path need not outlive the signal; the text is read only
            // when typed_ is called, so it is the latest.
            cell->list->typed_ = [entry, row = atoi(path), column = cell->column] {
                column->edited(row, gtk_entry_get_text(GTK_ENTRY(entry)));
            };
            // The entry goes away after this signal, and typed_ would be left with a dangling
            // pointer to it.
            on_signal(entry, "remove-widget", [list = cell->list] { list->typed_ = nullptr; });
            // GTK emits "event" before the handlers for the particular kind of event, so the text
            // is taken over before the entry reacts to losing the focus. Returning false lets it
            // react as usual.
            on_event(entry, "event", [list = cell->list](GdkEvent *event) {
                if (event->type == GDK_FOCUS_CHANGE && !event->focus_change.in)
                    list->keep_typed();
                return false;
            });
        };
    g_signal_connect_data(
        text, "editing-started", G_CALLBACK(started), new edited_column{this, &column},
        [](gpointer data, GClosure *) { delete static_cast<edited_column *>(data); }, GConnectFlags(0));
    gtk_tree_view_append_column(view(), added);
}

void order_list::keep_typed()
{
    // Emptied before the call, so an `edited` callback that leads back here or into show() does
    // not deliver the text twice.
    if (const auto keep = std::exchange(typed_, nullptr))
        keep();
}

// Brings the store to count_() rows and selects one without calling `chosen`. Rows are added or
// removed only at the end, which relies on the others being numbered 0, 1, 2 and so on already.
void order_list::show(int selected)
{
    // The row number it holds may now mean another row. Whoever wants the text calls keep_typed()
    // before changing the rows.
    typed_ = nullptr;
    const int count = count_();
    const bool was_busy = std::exchange(busy_, true);
    int shown = gtk_tree_model_iter_n_children(GTK_TREE_MODEL(rows_), nullptr);
    GtkTreeIter place;
    for (; shown < count; ++shown)
        gtk_list_store_insert_with_values(rows_, &place, -1, 0, shown, -1);
    // shown is lowered before the lookup: with 5 rows and a count of 3, rows 4 and 3 are removed,
    // in this order.
    while (shown > count && gtk_tree_model_iter_nth_child(GTK_TREE_MODEL(rows_), &place, nullptr, --shown))
        gtk_list_store_remove(rows_, &place);
    if (selected < 0 || selected >= count) {
        selected = -1;
        gtk_tree_selection_unselect_all(gtk_tree_view_get_selection(view()));
    } else {
        GtkTreePath *path = gtk_tree_path_new_from_indices(selected, -1);
        gtk_tree_view_set_cursor(view(), path, nullptr, FALSE);
        gtk_tree_path_free(path);
    }
    // Set by hand, since the "changed" handler has ignored the selection made above.
    selected_ = selected;
    // The store does not know the content, so GTK cannot notice by itself that a text or an icon
    // has changed.
    gtk_widget_queue_draw(GTK_WIDGET(view()));
    busy_ = was_busy;
}

int order_list::selected() const
{
    GtkTreeModel *rows;
    GtkTreeIter place;
    if (!gtk_tree_selection_get_selected(gtk_tree_view_get_selection(view()), &rows, &place))
        return -1;
    return number_of(rows, &place);
}

void order_list::edit(int row)
{
    const auto column = std::find_if(columns_.begin(), columns_.end(),
                                     [](const order_column &one) { return one.edited != nullptr; });
    // GTK can start editing only in a realized view.
    if (column == columns_.end() || !gtk_widget_get_realized(GTK_WIDGET(view())))
        return;
    GtkTreePath *path = gtk_tree_path_new_from_indices(row, -1);
    gtk_widget_grab_focus(GTK_WIDGET(view()));
    // The view's columns were appended in the order of columns_, so the offset found is also the
    // index in the view. TRUE opens the entry at once.
    gtk_tree_view_set_cursor(
        view(), path, gtk_tree_view_get_column(view(), static_cast<int>(column - columns_.begin())), TRUE);
    gtk_tree_path_free(path);
}

bool order_list::press(const GdkEventKey &key)
{
    const int row = selected();
    const bool up = key.keyval == GDK_KEY_Up || key.keyval == GDK_KEY_KP_Up,
               down = key.keyval == GDK_KEY_Down || key.keyval == GDK_KEY_KP_Down;
    if ((key.state & GDK_MOD1_MASK) && (up || down)) {
        // With nothing selected row is -1, which move() refuses. The key counts as handled even if
        // nothing moves, at either end of the list too.
        move(row, row + (up ? -1 : 1));
        return true;
    }
    if (key.keyval != GDK_KEY_Delete || !remove)
        return false;
    remove();
    return true;
}

void order_list::move(int from, int to)
{
    const int count = gtk_tree_model_iter_n_children(GTK_TREE_MODEL(rows_), nullptr);
    // Only `to` can run past the end, as `from` comes from the selection.
    if (from < 0 || to < 0 || to >= count)
        return;
    std::vector<int> order(static_cast<size_t>(count));
    std::iota(order.begin(), order.end(), 0);
    // With 4 rows, moving row 2 up gives 0 2 1 3: each entry says where the row now standing there
    // was before.
    std::swap(order[static_cast<size_t>(from)], order[static_cast<size_t>(to)]);
    reordered(order);
    show(to);
}

// Reads the new order from the numbers the rows still carry, and renumbers them on the way. If the
// first of four rows was dropped behind the third, the store holds 1 2 0 3; that is reported, the
// numbers become 0 1 2 3, and the selected row, formerly 0, is shown at 2.
void order_list::read_order()
{
    std::vector<int> order;
    int dragged = -1;
    GtkTreeModel *rows = GTK_TREE_MODEL(rows_);
    GtkTreeIter place;
    busy_ = true;
    for (bool more = gtk_tree_model_get_iter_first(rows, &place); more;
         more = gtk_tree_model_iter_next(rows, &place)) {
        const int number = static_cast<int>(order.size());
        order.push_back(number_of(rows, &place));
        if (order.back() == selected_)
            dragged = number;
        gtk_list_store_set(rows_, &place, 0, number, -1);
    }
    busy_ = false;
    // Sorted numbers mean the row was dropped where it had been, and there is nothing to report.
    if (!std::ranges::is_sorted(order))
        reordered(order);
    show(dragged);
}
