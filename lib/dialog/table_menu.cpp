/*
 * Opens context menus on tree views and finds the texts that their columns cut off. Mouse and
 * keyboard share one function that builds a new menu each time, fills it through the caller and
 * destroys it when it is done. Button number 0 stands for the keyboard and decides where the menu
 * appears.
 */
#include "dialog/table_menu.h"

#include "dialog/dialog_rows.h"
#include "dialog/widget_class.h"
#include "foundation/clv_str.h"

namespace
{

// Setting the cursor leaves just the clicked row selected, also where several were. A click below
// the last row finds no path and changes nothing; freeing a null path is allowed.
void select_clicked(GtkTreeView *table, const GdkEventButton &click)
{
    GtkTreePath *path = nullptr;
    if (gtk_tree_view_get_path_at_pos(table, static_cast<int>(click.x), static_cast<int>(click.y), &path,
                                      nullptr, nullptr, nullptr))
        gtk_tree_view_set_cursor(table, path, nullptr, FALSE);
    gtk_tree_path_free(path);
}

// Below the row that the keys are at.
void place_at_cursor(GtkMenu *, gint *x, gint *y, gboolean *push_in, gpointer data)
{
    GtkTreeView *table = GTK_TREE_VIEW(data);
    GtkTreePath *path = nullptr;
    GdkRectangle row;
    gtk_tree_view_get_cursor(table, &path, nullptr);
    // Without a cursor the path is null, and GTK then gives 0 for y and height, so the menu opens
    // at the top of the rows.
    gtk_tree_view_get_cell_area(table, path, gtk_tree_view_get_column(table, 0), &row);
    gtk_tree_path_free(path);
    // Cell areas do not count the column titles. A row at 40 that is 20 high gives 60 here, to
    // which this call adds the height of the titles and the next the window's place on the screen.
    gtk_tree_view_convert_bin_window_to_widget_coords(table, row.x, row.y + row.height, &row.x, &row.y);
    gdk_window_get_origin(gtk_widget_get_window(GTK_WIDGET(table)), x, y);
    *x += row.x;
    *y += row.y;
    *push_in = TRUE;
}

} // namespace

void on_table_menu(GtkTreeView *table, std::function<void(GtkMenuShell *menu)> fill)
{
    // Each of the two handlers below gets its own copy of this function and of `fill`, so what
    // `fill` holds by value is not shared between mouse and keyboard.
    const auto pop_up = [table, fill = std::move(fill)](guint button, guint32 time) {
        GtkWidget *menu = gtk_menu_new();
        gtk_menu_attach_to_widget(GTK_MENU(menu), GTK_WIDGET(table), nullptr);
        fill(GTK_MENU_SHELL(menu));
        // Frees the list alone; the entries belong to the menu.
        g_autoptr(GList) entries = gtk_container_get_children(GTK_CONTAINER(menu));
        if (!entries)
            return gtk_widget_destroy(menu);
        gtk_widget_show_all(menu);
        // The chosen entry acts after the menu has closed.
        on_signal(menu, "selection-done", [menu] { gtk_widget_destroy(menu); });
        // If the table goes while the menu is open, the menu is cancelled. The connection ends
        // with the menu, so it is never called for one that has gone.
        g_signal_connect_object(table, "destroy", G_CALLBACK(gtk_menu_shell_cancel), menu, G_CONNECT_SWAPPED);
        gtk_menu_popup(GTK_MENU(menu), nullptr, nullptr, button == 0 ? place_at_cursor : nullptr, table,
                       button, time);
        if (button == 0)
            gtk_menu_shell_select_first(GTK_MENU_SHELL(menu), FALSE);
    };
    on_event(table, "popup-menu",
             [pop_up](GdkEvent *) { return pop_up(0, gtk_get_current_event_time()), true; });
    on_event(table, "button-press-event", [table, pop_up](GdkEvent *event) {
        // The second press of a double click also arrives as GDK_2BUTTON_PRESS, which is left to
        // the table, as are the other buttons.
        if (event->type != GDK_BUTTON_PRESS || event->button.button != 3)
            return false;
        // Returning true below keeps the table's own handler from running, so the row has to be
        // selected here.
        select_clicked(table, event->button);
        pop_up(event->button.button, event->button.time);
        return true;
    });
}

std::string table_cut_text(GtkTreeView *table, int x, int y, bool by_key,
                           const std::function<std::string(GtkTreeIter &place, int column)> &text)
{
    GtkTreePath *path;
    GtkTreeIter place;
    // This also converts x and y to the coordinates that gtk_tree_view_get_path_at_pos expects. On
    // false there is no path to free.
    if (!gtk_tree_view_get_tooltip_context(table, &x, &y, by_key, nullptr, &path, &place))
        return {};
    GtkTreeViewColumn *at = nullptr;
    if (by_key)
        gtk_tree_view_get_cursor(table, nullptr, &at);
    else
        gtk_tree_view_get_path_at_pos(table, x, y, nullptr, &at, nullptr, nullptr);
    GdkRectangle area;
    gtk_tree_view_get_cell_area(table, path, at, &area);
    gtk_tree_path_free(path);
    g_autoptr(GList) columns = gtk_tree_view_get_columns(table);
    // The index is -1 if no column was found, and the result is then empty.
    const int number = g_list_index(columns, at);
    const std::string whole = number < 0 ? "" : clv_str_valid(text(place, number));
    // A text 180 pixels wide in a cell of 120 is returned whole; one of exactly 120 fits and gives
    // "".
    return text_width(GTK_WIDGET(table), whole.c_str()) > area.width ? whole : "";
}
