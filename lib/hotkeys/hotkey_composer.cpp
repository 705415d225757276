/*
 * Joins two lists in a dialog: the hotkeys being edited on the left, and what they can do on the
 * right. Buttons between them, and the signals of the right list, copy the selected command to the
 * left one. The same commands also travel as program text, which set_text parses into the list and
 * get_text makes from it; clipboard and files are built on these two. Failures are shown as a
 * status message in the dialog.
 */
#include "hotkeys/hotkey_composer.h"

#include "dialog/clv_ask.h"
#include "dialog/dialog_rows.h"
#include "dialog/icon.h"
#include "foundation/clv_file.h"
#include "foundation/lang.h"
#include "hotkeys/clv_signal_list.h"
#include "hotkeys/hotkey_misc.h"
#include "hotkeys/signal_hotkey.h"
#include "platform/replace_file.h"

hotkey_composer::hotkey_composer(GtkWidget *its_dialog)
    : dialog(its_dialog), list(clv_hotkey_list_new()), signals(clv_signal_list_new())
{
    GtkWidget *row = gtk_hbox_new(FALSE, 4), *between = gtk_vbox_new(FALSE, 6);
    const auto add = [between](const char *label, std::function<void()> clicked) {
        GtkWidget *button = gtk_button_new_with_mnemonic(label);
        on_signal(button, "clicked", std::move(clicked));
        gtk_box_pack_start(GTK_BOX(between), button, FALSE, FALSE, 0);
    };
    // Makes a handler from the function that inserts or appends. The selection is read at the
    // click and not when the handler is made; with nothing selected, the click does nothing.
    const auto take = [this](void (*how)(GtkWidget * list, hotkey_cmd command)) {
        return [this, how] {
            if (const auto command = clv_signal_list_get(signals))
                how(list, *command);
        };
    };
    add(lang_get_string("hotkey-editor", "_Insert"), take(clv_hotkey_list_insert));
    add(lang_get_string("hotkey-editor", "_Append"), take(clv_hotkey_list_append));
    add(lang_get_string("hotkey-editor", "_Remove"), [this] { clv_hotkey_list_remove_main(list); });
    widget_at_least(between, 100);
    widget_at_least(signals, 360);

    gtk_box_pack_start(GTK_BOX(row), list, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(row), between, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(row), signals, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(dialog)), row, TRUE, TRUE, 0);
    gtk_widget_show_all(row);

    // A double click or the menu in the right list thus ends in the same handlers as the buttons.
    on_signal(signals, "signal-insert", take(clv_hotkey_list_insert));
    on_signal(signals, "signal-append", take(clv_hotkey_list_append));
    on_signal(list, "changed", [this] { clv_dialog_set_changed(dialog, true); });
    // Puts the policy for users in place of the initial one of the list.
    show_all_signals(false);
}

bool hotkey_composer::load_signals(const char *path)
{
    const auto all = signal_descriptions_read(path);
    if (!all)
        return false;
    // Both lists are fed from one reading, so that they know the same signals.
    clv_hotkey_list_set_signals(list, *all);
    clv_signal_list_load(signals, *all);
    return true;
}

void hotkey_composer::show_all_signals(bool all)
{
    // With all bits set, a signal passes if it has any flag; one whose flags are 0 stays hidden
    // even then.
    clv_signal_list_set_policy(signals, all ? ~0u : SIGNAL_FOR_USERS | SIGNAL_IS_COMMAND);
}

bool hotkey_composer::set_text(const std::string &text)
{
    // Parsed before the list is touched: a text that fails leaves the commands as they were.
    const signal_hotkey_ptr program = signal_hotkey_parse_str("HotkeyEdit", text);
    if (program)
        clv_hotkey_list_set_commands(list, signal_hotkey_get_cmds(*program));
    else
        clv_status_msg(
            dialog, icon_get("dlg_error"),
            lang_get_string("hotkey", "The hotkey program has an \"until\" without a \"repeat\"."));
    return program != nullptr;
}

std::string hotkey_composer::get_text() const
{
    return signal_hotkey_gen_str(clv_hotkey_list_get_commands(list));
}

void hotkey_composer::copy() const
{
    const std::string text = get_text();
    // An empty program leaves the clipboard alone, so what was copied before is not lost. The -1
    // lets GTK find the end of the text itself.
    if (!text.empty())
        gtk_clipboard_set_text(gtk_widget_get_clipboard(dialog, GDK_SELECTION_CLIPBOARD), text.c_str(), -1);
}

void hotkey_composer::load_file(const char *title)
{
    const std::string path = hotkey_get_read_file_name(dialog, HOTKEY_FILE_SCRIPT, title);
    if (path.empty())
        return;
    // Two failures are told apart: a file that cannot be read is reported here, and a text that
    // cannot be parsed by set_text.
    if (const auto text = clv_read_file(path.c_str()))
        set_text(*text);
    else
        tell_failure(path);
}

void hotkey_composer::save_file(const char *title) const
{
    const std::string path = hotkey_get_write_file_name(dialog, HOTKEY_FILE_SCRIPT, title);
    // Without a file name nothing is generated or written, and no failure is told.
    if (!path.empty() && replace_file(path.c_str(), get_text()) != REPLACE_OK)
        tell_failure(path);
}

bool hotkey_composer::ask_clear() const
{
    // Only asks; removing the commands is up to the caller.
    return clv_yes_no(dialog, lang_get_string("img_mng", "Clear all? Y/N"));
}

void hotkey_composer::tell_failure(const std::string &file) const
{
    const std::string text =
        std::string(lang_get_string("signal-edit", "The file cannot be read or written:")) + "\n" + file;
    clv_status_msg(dialog, icon_get("dlg_error"), text.c_str());
}
