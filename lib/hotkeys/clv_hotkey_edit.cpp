/*
 * Puts together the dialog for one hotkey program around a hotkey_composer, which holds the
 * command list and moves the program to and from text, files and the clipboard. The buttons either
 * act on that composer or end the dialog. A caller creates the dialog, sets the text, runs it, and
 * reads the text back if the run gave 0.
 */
#include "hotkeys/clv_hotkey_edit.h"

#include "config/kvn_env.h"
#include "dialog/dialog_rows.h"
#include "foundation/lang.h"
#include "hotkeys/hotkey_composer.h"

namespace
{

struct clv_hotkey_edit {
    explicit clv_hotkey_edit(GtkWidget *self);
    hotkey_composer composer;
};

clv_hotkey_edit::clv_hotkey_edit(GtkWidget *self) : composer(self)
{
    clv_dialog_set_title(self, lang_get_string("hotkey-editor", "Hotkey Editor"));
    gtk_window_set_resizable(GTK_WINDOW(self), TRUE);
    gtk_window_set_default_size(GTK_WINDOW(self), 900, 640);
    clv_dialog_set_policy(self, DIALOG_ASK_ON_DELETE);
    // A single program has no use for the lists of pages and buttons, so they are hidden. The list
    // still keeps its commands in a page and a button, which it makes when commands are set.
    clv_hotkey_list_show_commands_only(composer.list);
    composer.load_signals((KVN_ENV.path_scripte + "/kvn.kvn-signals").c_str());

    clv_dialog_add_button(self, nullptr, lang_get_string("list_sel", "_Select"),
                          lang_get_string("list_sel", "Select current list"),
                          [self] { clv_dialog_quit(self, 0); });
    clv_dialog_add_button(self, nullptr, lang_get_string("list_sel", "_Cancel"),
                          lang_get_string("list_sel", "Close this window"),
                          [self] { clv_dialog_cancel(self); });
    clv_dialog_add_button(self, nullptr, lang_get_string("common", "_Clear"),
                          lang_get_string("common", "Clear all"), [this] {
                              // The empty list goes in by the same way as any other program, so
                              // clearing counts as a change.
                              if (composer.ask_clear())
                                  clv_hotkey_list_set_commands(composer.list, {});
                          });
    GtkWidget *files = clv_dialog_get_button_area(self, 1);
    clv_dialog_add_button(self, files, lang_get_string("hotkey", "Load hotkey script"), nullptr,
                          [this] { composer.load_file(lang_get_string("hotkey", "Load kvn hotkey file")); });
    clv_dialog_add_button(self, files, lang_get_string("hotkey", "Save hotkey script"), nullptr,
                          [this] { composer.save_file(lang_get_string("hotkey", "Save kvn hotkey file")); });
    clv_dialog_add_button(self, files, lang_get_string("hotkey", "Copy to clipboard"), nullptr,
                          [this] { composer.copy(); });
}

} // namespace

GtkWidget *clv_hotkey_edit_new()
{
    static const GType type = widget_class<clv_hotkey_edit>("ClvHotkeyEdit", clv_dialog_get_type());
    return widget_new(type);
}

bool clv_hotkey_edit_set_hotkey_str(GtkWidget *edit, const std::string &text)
{
    const bool done = members<clv_hotkey_edit>(edit).composer.set_text(text);
    // Loading is not an edit by the user, so the changed mark is taken back after it, even if the
    // text was refused.
    clv_dialog_set_changed(edit, false);
    return done;
}

std::string clv_hotkey_edit_get_hotkey_str(GtkWidget *edit)
{
    return members<clv_hotkey_edit>(edit).composer.get_text();
}
