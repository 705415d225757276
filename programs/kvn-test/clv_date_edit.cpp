#include "clv_date_edit.h"

#include "dialog/dialog_rows.h"
#include "foundation/lang.h"
#include "naming/clv_index_list.h"

#include <algorithm>

namespace
{

// What is typed becomes the name of a variable. The cursor stays behind it.
void make_name(GtkEntry *entry, const gchar *, gint, gint *position)
{
    const std::string typed = gtk_entry_get_text(entry), name = clv_index_trim_var(typed);
    if (name == typed)
        return;
    gtk_entry_set_text(entry, name.c_str());
    *position = std::max(0, *position + static_cast<int>(name.size()) - static_cast<int>(typed.size()));
}

} // namespace

GType clv_date_edit_get_type() { return widget_subclass("ClvDateEdit", clv_dialog_get_type()); }

GtkWidget *clv_date_edit_new()
{
    GtkWidget *dialog = widget_new(clv_date_edit_get_type());
    clv_dialog_set_title(dialog, lang_get_string("date-edit", "Date String Edit"));
    clv_dialog_add_entry(dialog, nullptr, lang_get_string("date-edit", "Function Name"));
    clv_dialog_add_entry(dialog, nullptr, lang_get_string("date-edit", "Help"));
    GtkWidget *variable = clv_dialog_add_entry(dialog, nullptr, lang_get_string("date-edit", "Variable"));
    clv_dialog_add_entry(dialog, nullptr, lang_get_string("date-edit", "Date string"));
    g_signal_connect_after(variable, "insert-text", G_CALLBACK(make_name), nullptr);
    clv_dialog_add_button(dialog, nullptr, lang_get_string("common", "_Save"),
                          lang_get_string("common", "Save"),
                          [dialog] { clv_dialog_set_changed(dialog, false); });
    clv_dialog_add_button(dialog, nullptr, lang_get_string("common", "_Close"),
                          lang_get_string("common", "Close this window"),
                          [dialog] { clv_dialog_cancel(dialog); });
    return dialog;
}
