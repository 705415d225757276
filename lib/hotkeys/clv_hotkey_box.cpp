/*
 * Fills a bar with buttons that trigger the hotkeys of a table by mouse. It is built whole each
 * time, the old bar being destroyed first, so nothing has to be kept in step.
 */
#include "hotkeys/clv_hotkey_box.h"

#include "dialog/scrolled.h"
#include "dialog/widget_class.h"
#include "hotkeys/hotkey_keys.h"

#include <algorithm>

GtkWidget *init_hotkey_box(GtkWidget *container, GtkWidget *old, hotkey_table &table)
{
    // More buttons begin another row, and many rows scroll: the pages above them stay in sight.
    constexpr guint COLUMNS = 6;
    constexpr int MOST_HEIGHT = 112;
    if (old)
        gtk_widget_destroy(old);
    GtkWidget *bar = widget_new(widget_subclass("ClvHotkeyBox", GTK_TYPE_HBOX)),
              *buttons = gtk_table_new(1, 1, TRUE);
    guint count = 0;
    for (const hotkey_key &key : table.file().keys) {
        // Skipped before counting, so it leaves no gap in the grid.
        if (key.button_text.empty())
            continue;
        const std::string text = hotkey_gen_text(key.state, key.key_value) + "  " + key.button_text;
        GtkWidget *button = gtk_button_new(), *label = gtk_label_new(text.c_str());
        gtk_label_set_ellipsize(GTK_LABEL(label), PANGO_ELLIPSIZE_END);
        // Short texts get narrow buttons; beyond 14 characters the text is cut with dots and the
        // tooltip has it whole.
        gtk_label_set_width_chars(GTK_LABEL(label),
                                  std::min(14, static_cast<int>(g_utf8_strlen(text.c_str(), -1))));
        gtk_widget_set_tooltip_text(button, text.c_str());
        gtk_container_add(GTK_CONTAINER(button), label);
        // The key is copied, as the table may get other keys while the button exists.
        on_signal(button, "clicked", [&table, key] { table.press(key); });
        // With six columns, the eighth button (count 7) lands in column 1, row 1.
        const guint column = count % COLUMNS, row = count / COLUMNS;
        gtk_table_attach_defaults(GTK_TABLE(buttons), button, column, column + 1, row, row + 1);
        ++count;
    }
    gtk_box_pack_start(GTK_BOX(bar), scrolled_new(buttons, MOST_HEIGHT), TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(container), bar, TRUE, FALSE, 0);
    gtk_widget_show_all(bar);
    return bar;
}
