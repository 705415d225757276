/*
 * Checks each key press in the entry before GTK does: returning true swallows the key, so its
 * character never gets into the text.
 */
#include "dialog/entry_file_char.h"

#include "dialog/widget_class.h"

#include <algorithm>
#include <iterator>

void entry_file_char_event(GtkWidget *entry)
{
    on_event(entry, "key-press-event", [](GdkEvent *event) {
        constexpr guint UMLAUTS[] = {0xc4, 0xd6, 0xdc, 0xdf, 0xe4, 0xf6, 0xfc};
        const guint key = event->key.keyval;
        // Keyvals below 0x100 are Latin-1 characters; BackSpace (0xff08) and the arrows lie above.
        const bool typed = key < 0x100 && !(event->key.state & (GDK_CONTROL_MASK | GDK_MOD1_MASK));
        return typed && !(key < 0x80 && g_ascii_isalnum(static_cast<char>(key))) && key != ' ' &&
               key != '#' && key != '-' &&
               std::find(std::begin(UMLAUTS), std::end(UMLAUTS), key) == std::end(UMLAUTS);
    });
}
