/*
 * Asks the user for a widget or for the name of a new view. Each question builds its dialog, runs
 * it until it ends with 0 to accept or something else to cancel, reads the answer from the
 * dialog's widgets and only then destroys it.
 */
#include "hotkeys/name_dialogs.h"

#include "dialog/dialog_rows.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"

#include <algorithm>
#include <filesystem>

namespace
{

std::vector<std::string> names_in(const char *folder)
{
    std::vector<std::string> names;
    // With an error code, a folder that cannot be opened gives no names instead of an exception.
    std::error_code none;
    for (const auto &entry : std::filesystem::directory_iterator(folder, none))
        names.push_back(entry.path().filename());
    return names;
}

// Also what would lead out of the folder, or hide there.
bool is_no_name(const std::string &name)
{
    return name.empty() || name.front() == '.' || name.find('/') != std::string::npos;
}

GtkWidget *dialog_new(const char *type, const char *title)
{
    GtkWidget *dialog = widget_new(widget_subclass(type, clv_dialog_get_type()));
    clv_dialog_set_title(dialog, title);
    gtk_window_set_resizable(GTK_WINDOW(dialog), FALSE);
    return dialog;
}

} // namespace

// The result points into `choices`, so it holds only while the caller keeps that vector alive and
// unchanged.
const widget_choice *clv_widget_select(GtkWidget *parent, const std::vector<widget_choice> &choices)
{
    GtkWidget *dialog = dialog_new("ClvWidgetSelect", lang_get_string("widget-select", "Widget Select")),
              *combo = clv_dialog_add_combo_box(dialog, nullptr, lang_get_string("widget-select", "Widget"));
    // The id is the index in `choices`, by which the chosen row leads back to its entry below.
    for (size_t i = 0; i < choices.size(); ++i)
        clv_dialog_combo_add_entry(
            combo, {.display = choices[i].name, .string = choices[i].script, .id = static_cast<int>(i)});
    clv_dialog_combo_set_active(combo, 0);
    clv_dialog_set_changed(dialog, false);
    clv_dialog_set_default_button(clv_dialog_add_button(dialog, nullptr, lang_get_string("common", "_Select"),
                                                        nullptr, [dialog] { clv_dialog_quit(dialog, 0); }));
    clv_dialog_add_button(dialog, nullptr, lang_get_string("common", "_Cancel"),
                          lang_get_string("common", "Close this window"),
                          [dialog] { clv_dialog_quit(dialog, 1); });
    const clv_combo_row *row =
        clv_dialog_run_with_toplevel(dialog, parent, false) == 0 ? clv_dialog_combo_get(combo) : nullptr;
    const widget_choice *chosen = row ? &choices[static_cast<size_t>(row->id)] : nullptr;
    gtk_widget_destroy(dialog);
    return chosen;
}

std::string clv_view_name(GtkWidget *parent, const char *folder)
{
    GtkWidget *dialog = dialog_new("ClvViewName", lang_get_string("user-view", "User View Name")),
              *entry = clv_dialog_add_entry(dialog, nullptr, lang_get_string("hotkey-editor", "User view"));
    gtk_widget_set_name(dialog, "view_name");
    GtkWidget *ok = clv_dialog_add_button(dialog, nullptr, lang_get_string("common", "_Ok"), nullptr,
                                          [dialog] { clv_dialog_quit(dialog, 0); });
    clv_dialog_set_default_button(ok);
    clv_dialog_add_button(dialog, nullptr, lang_get_string("common", "_Cancel"), nullptr,
                          [dialog] { clv_dialog_quit(dialog, 1); });
    // Keeps its own copy of the names, read once when the dialog is built: a folder that appears
    // while it is open goes unnoticed. Only a taken name gets a message; an empty or unfit one
    // just disables the button.
    const auto check = [=, taken = names_in(folder)] {
        const std::string name = gtk_entry_get_text(GTK_ENTRY(entry));
        const bool exists = std::any_of(taken.begin(), taken.end(),
                                        [&](const std::string &one) { return clv_str_same(one, name); });
        clv_dialog_set_status_line(dialog, exists ? 3 : 0,
                                   exists ? lang_get_string("file-name-select", "File exist!") : "");
        gtk_widget_set_sensitive(ok, !exists && !is_no_name(name));
    };
    on_signal(entry, "changed", check);
    // The entry is still empty and has sent no "changed", so this call is what disables the button
    // at the start.
    check();
    gtk_widget_grab_focus(entry);
    // Stays empty on cancel. That cannot be mistaken for an answer, as check() disables the button
    // for an empty name.
    std::string name;
    // The text belongs to the entry, so it is copied before the dialog is destroyed.
    if (clv_dialog_run_with_toplevel(dialog, parent, false) == 0)
        name = gtk_entry_get_text(GTK_ENTRY(entry));
    gtk_widget_destroy(dialog);
    return name;
}
