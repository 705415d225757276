/*
 * Prepares texts for comparison and builds the panel around a record table: help on top, then the
 * search, the table and an optional part of the caller's. The table supplies both the search row
 * and the selection whose changes refresh the help.
 */
#include "dialog/search_table.h"

#include "dialog/dialog_rows.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"

// Composing comes before the change to small letters, so "A" followed by a combining diaeresis
// ends as the single character "ä" and matches one typed that way. g_utf8_normalize gives null for
// invalid UTF-8, hence clv_str_valid first.
std::string search_text(const std::string &text)
{
    // Names from other systems may have their umlauts in two parts.
    g_autofree char *whole = g_utf8_normalize(clv_str_valid(text).c_str(), -1, G_NORMALIZE_ALL_COMPOSE),
                    *small = g_utf8_strdown(whole, -1);
    return small;
}

GtkWidget *search_clear_button_new(GtkWidget *entry)
{
    GtkWidget *clear = gtk_button_new();
    gtk_container_add(GTK_CONTAINER(clear), gtk_image_new_from_stock("gtk-cancel", GTK_ICON_SIZE_MENU));
    gtk_widget_set_tooltip_text(clear, lang_get_string("common", "Clear search string"));
    // The entry is held as a bare pointer, so it must live as long as the button can be clicked.
    on_signal(clear, "clicked", [entry] {
        gtk_entry_set_text(GTK_ENTRY(entry), "");
        gtk_widget_grab_focus(entry);
    });
    return clear;
}

void search_table_fill(GtkWidget *box, any_record_table &table, const char *title,
                       std::function<std::string()> help, GtkWidget *below)
{
    GtkWidget *text = gtk_text_view_new(), *scrolled = gtk_scrolled_window_new(nullptr, nullptr),
              *search = table.search_new();
    gtk_text_view_set_wrap_mode(GTK_TEXT_VIEW(text), GTK_WRAP_WORD);
    gtk_text_view_set_editable(GTK_TEXT_VIEW(text), FALSE);
    gtk_text_view_set_cursor_visible(GTK_TEXT_VIEW(text), FALSE);
    gtk_text_view_set_accepts_tab(GTK_TEXT_VIEW(text), FALSE);
    gtk_text_view_set_left_margin(GTK_TEXT_VIEW(text), 4);
    gtk_text_view_set_right_margin(GTK_TEXT_VIEW(text), 4);
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scrolled), GTK_POLICY_AUTOMATIC, GTK_POLICY_AUTOMATIC);
    gtk_container_add(GTK_CONTAINER(scrolled), text);
    gtk_widget_set_size_request(scrolled, -1, 150);
    // `help` gets no record and has to find the selected one itself. GTK may emit "changed" with
    // nothing selected or nothing new, so it must cope with both.
    on_signal(table.selection(), "changed", [text, help = std::move(help)] {
        gtk_text_buffer_set_text(gtk_text_view_get_buffer(GTK_TEXT_VIEW(text)), clv_str_valid(help()).c_str(),
                                 -1);
    });

    GtkWidget *help_frame = clv_frame_new(lang_get_string("index-list", "Help"), scrolled),
              *table_frame = clv_frame_new(title, table.scrolled);
    gtk_box_set_spacing(GTK_BOX(box), 6);
    gtk_box_pack_start(GTK_BOX(box), help_frame, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(box), search, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(box), table_frame, TRUE, TRUE, 0);
    if (below)
        gtk_box_pack_start(GTK_BOX(box), below, FALSE, FALSE, 0);
    // Who opens the panel types what he is looking for; the help comes last.
    GList *order = nullptr;
    // Prepending turns the order round: the focus goes to the search, the table, `below` if there
    // is one, and then the help.
    for (GtkWidget *part : {help_frame, below, table_frame, search})
        if (part)
            order = g_list_prepend(order, part);
    // GTK makes its own copy of the list, so ours is freed right after.
    gtk_container_set_focus_chain(GTK_CONTAINER(box), order);
    g_list_free(order);
    // Only the children are shown; whether the box itself is visible stays with the caller.
    gtk_container_foreach(
        GTK_CONTAINER(box), [](GtkWidget *child, gpointer) { gtk_widget_show_all(child); }, nullptr);
}
