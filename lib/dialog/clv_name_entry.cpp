/*
 * Makes a plain GTK entry that swallows the keys which end a line.
 */
#include "dialog/clv_name_entry.h"

#include "dialog/widget_class.h"

#include <algorithm>
#include <gdk/gdkkeysyms.h>
#include <iterator>

GtkWidget *clv_name_entry_new()
{
    GtkWidget *entry = widget_new(widget_subclass("ClvnameEntry", GTK_TYPE_ENTRY));
    on_event(entry, "key-press-event", [](GdkEvent *event) {
        constexpr guint LINE_ENDS[] = {GDK_KEY_Linefeed,  GDK_KEY_Return, GDK_KEY_KP_Enter,
                                       GDK_KEY_ISO_Enter, GDK_KEY_cr,     GDK_KEY_lf};
        // True means handled, so the key goes no further; for other keys find() gives the end, and
        // the entry gets them.
        return std::ranges::find(LINE_ENDS, event->key.keyval) != std::end(LINE_ENDS);
    });
    return entry;
}
