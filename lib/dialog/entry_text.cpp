/*
 * Keeps the original bytes of a text on the entry itself, beside the readable form that it shows.
 */
#include "dialog/entry_text.h"

#include "foundation/clv_str.h"

static constexpr char GIVEN[] = "given-text";

void entry_set_text(GtkWidget *entry, const std::string &text)
{
    g_object_set_data_full(G_OBJECT(entry), GIVEN, g_strdup(text.c_str()),
                           g_free); // who hears "changed" asks
    gtk_entry_set_text(GTK_ENTRY(entry), clv_str_valid(text).c_str());
}

std::string entry_text(GtkWidget *entry)
{
    const std::string shown = gtk_entry_get_text(GTK_ENTRY(entry));
    const auto *const given = static_cast<const char *>(g_object_get_data(G_OBJECT(entry), GIVEN));
    // No handler has to watch for edits: once the user changes something, the comparison fails and
    // the shown text counts.
    return given && clv_str_valid(given) == shown ? given : shown;
}
