/*
 * Watches each entry that a cell opens for editing and emits "edited" itself if the focus leaves
 * before the editing is done.
 */
#include "dialog/typed_cell.h"

#include "dialog/widget_class.h"

#include <string>
#include <utility>

void typed_cell_keep(GtkCellRenderer *cell)
{
    const auto started = +[](GtkCellRenderer *its_cell, GtkCellEditable *entry, const char *path, gpointer) {
        // Shared by both handlers, so that a focus loss after Return or Escape does not emit the
        // text again.
        const auto is_done = std::make_shared<bool>(false);
        on_signal(entry, "editing-done", [is_done] { *is_done = true; });
        // "event" comes before the signal on which the cell drops the text.
        on_event(entry, "event", [=, row = std::string(path)](GdkEvent *event) {
            if (event->type == GDK_FOCUS_CHANGE && !event->focus_change.in &&
                !std::exchange(*is_done, true)) {
                // Copied first, because a handler of "edited" may change or remove the entry.
                const std::string typed = gtk_entry_get_text(GTK_ENTRY(entry));
                g_signal_emit_by_name(its_cell, "edited", row.c_str(), typed.c_str());
            }
            return false;
        });
    };
    g_signal_connect(cell, "editing-started", G_CALLBACK(started), nullptr);
}
