/*
 * Wraps a parameter box in a dialog with Ok, Default and Cancel, and uses it to ask for the
 * parameters of a hotkey message. The public functions find the state of their dialog through
 * self_of and hand the work to its box, converting messages to parameter strings on the way in.
 * hotkey_message_ask_parameters shows the order of calls: definition first, then the values, then
 * the run, and the results are read before the dialog is destroyed.
 */
#include "windows/clv_dialog_parbox.h"

#include "dialog/clv_status_line.h"
#include "dialog/dialog_rows.h"
#include "foundation/clv_file.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "hotkeys/hotkey_message.h"
#include "script/signal_call.h"
#include "settings/clv_parbox.h"

#include <gdk/gdkkeysyms.h>

namespace
{

struct clv_dialog_parbox {
    explicit clv_dialog_parbox(GtkWidget *self);
    GtkWidget *parbox, *default_button;
    std::string defaults; // empty: none, and no button
};

clv_dialog_parbox &self_of(GtkWidget *dialog) { return members<clv_dialog_parbox>(dialog); }

clv_dialog_parbox::clv_dialog_parbox(GtkWidget *self)
    : parbox(clv_parbox_new(PARBOX_HIDE_ALL | PARBOX_HIDE_SEARCH | PARBOX_HIDE_CLOSE))
{
    clv_dialog_set_title(self, lang_get_string("dialog-template", "Dialog Template"));
    gtk_window_set_resizable(GTK_WINDOW(self), TRUE);

    clv_parbox_set_undo(parbox, true);
    clv_parbox_set_ignore_modes(parbox, true);
    clv_parbox_set_sizes(parbox, {.label = 250, .setting = 380});
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(self)), parbox, TRUE, TRUE, 0);
    gtk_widget_show(parbox);
    // Runs whenever the dialog is shown, so values filled in before that leave no undo step: they
    // are the state that undo ends at.
    on_signal(self, "show", [this, self] {
        clv_parbox_reset_undo(parbox); // never behind what it opens with
        // What is typed belongs to the first setting, not to the tab of its page.
        if (GTK_IS_NOTEBOOK(gtk_window_get_focus(GTK_WINDOW(self))))
            gtk_widget_child_focus(self, GTK_DIR_TAB_FORWARD);
    });

    // Ok ends the run with 0, the value that hotkey_message_ask_parameters takes as agreement.
    clv_dialog_set_default_button(clv_dialog_add_button(self, nullptr, lang_get_string("common", "_Ok"),
                                                        nullptr, [self] { clv_dialog_quit(self, 0); }));
    // The defaults are looked up at the click, so clv_dialog_parbox_set_def_str can replace them
    // at any time without connecting the button again.
    default_button = clv_dialog_add_button(self, nullptr, lang_get_string("common", "_Default"), nullptr,
                                           [this] { clv_parbox_set_par_str(parbox, defaults.c_str()); });
    // Keeps a gtk_widget_show_all on the dialog from bringing up a button without defaults. Only
    // clv_dialog_parbox_set_def_str decides whether it is visible.
    gtk_widget_set_no_show_all(default_button, TRUE);
    gtk_widget_hide(default_button);
    clv_dialog_add_button(self, nullptr, lang_get_string("common", "_Cancel"),
                          lang_get_string("common", "Close this window"),
                          [self] { clv_dialog_cancel(self); });
}

// The keys belong to the class and not to one dialog. Their handlers therefore capture nothing and
// find the box through the dialog they are given.
void add_keys(GtkWidgetClass *klass)
{
    widget_class_add_key(klass, "undo", GDK_KEY_z, GDK_CONTROL_MASK,
                         [](GtkWidget *dialog) { clv_parbox_undo(self_of(dialog).parbox); });
    widget_class_add_key(klass, "redo", GDK_KEY_y, GDK_CONTROL_MASK,
                         [](GtkWidget *dialog) { clv_parbox_redo(self_of(dialog).parbox); });
}

} // namespace

GType clv_dialog_parbox_get_type()
{
    // A GType name can be registered only once in a process; the static makes later calls return
    // the same type.
    static const GType type =
        widget_class<clv_dialog_parbox>("ClvDialogParbox", clv_dialog_get_type(), add_keys);
    return type;
}

GtkWidget *clv_dialog_parbox_new() { return widget_new(clv_dialog_parbox_get_type()); }

void clv_dialog_parbox_set(GtkWidget *dialog, const char *definition, const char *layout, const char *check,
                           const char *translation)
{
    clv_parbox_set(self_of(dialog).parbox, definition, layout, check, translation);
}

void clv_dialog_parbox_set_files(GtkWidget *dialog, const char *definition, const char *layout,
                                 const char *check, const char *translation)
{
    // Both arrays follow the parameter order of clv_dialog_parbox_set, since texts[i] is handed
    // over by position. Entries without a path stay null.
    const char *paths[] = {definition, layout, check, translation}, *texts[std::size(paths)] = {};
    // Owns the contents that `texts` points into, so it has to live until the call after the loop.
    std::optional<std::string> files[std::size(paths)];
    for (size_t i = 0; i < std::size(paths); ++i) {
        if (!paths[i])
            continue;
        files[i] = clv_read_file(paths[i]);
        // An unreadable file leaves its text null, like a path that was not given, and the loop
        // goes on with the others. Each failure sets the status line anew, so with two of them the
        // later one is set last.
        if (files[i])
            texts[i] = files[i]->c_str();
        else
            clv_dialog_set_status_line(
                dialog, LINE_ERROR,
                clv_strdup_printf(lang_get_string_fmt("common", "%s cannot be read"), paths[i]).c_str());
    }
    clv_dialog_parbox_set(dialog, texts[0], texts[1], texts[2], texts[3]);
}

void clv_dialog_parbox_set_msg_par_str(GtkWidget *dialog, const char *message)
{
    // The box takes parameter strings, so a message such as "dpi=300&duplex=on" is first turned
    // into "dpi:300+duplex:on".
    clv_parbox_set_par_str(self_of(dialog).parbox, signal_msg_to_drx_par_str(message).c_str());
}

void clv_dialog_parbox_set_def_str(GtkWidget *dialog, const char *values)
{
    clv_dialog_parbox &self = self_of(dialog);
    // Keeps a copy, so the caller's text may go away after the call;
    // clv_dialog_parbox_set_msg_def_str relies on that with its temporary string. Null and "" both
    // take the button away.
    self.defaults = values ? values : "";
    gtk_widget_set_visible(self.default_button, !self.defaults.empty());
}

void clv_dialog_parbox_set_msg_def_str(GtkWidget *dialog, const char *message)
{
    clv_dialog_parbox_set_def_str(dialog, signal_msg_to_drx_par_str(message).c_str());
}

std::string clv_dialog_parbox_get_par_str(GtkWidget *dialog)
{
    return clv_parbox_get_par_str_trim(self_of(dialog).parbox);
}

std::string clv_dialog_parbox_get_msg_str(GtkWidget *dialog)
{
    // The same values as in clv_dialog_parbox_get_par_str, but with '&' between the settings and
    // '=' before a value, which makes the result a message.
    return clv_parbox_get_par_str_trim(self_of(dialog).parbox, '&', '=');
}

std::string clv_dialog_parbox_get_par_str_translated(GtkWidget *dialog, const char *separator)
{
    return clv_parbox_get_par_str_translated(self_of(dialog).parbox, separator);
}

msg_list clv_dialog_parbox_get_split_msg_list(GtkWidget *dialog)
{
    return clv_parbox_get_split_msg_list(self_of(dialog).parbox);
}

std::optional<hotkey_message> hotkey_message_ask_parameters(const hotkey_question &question)
{
    const signal_description &signal = *question.signal;
    // A signal without settings has nothing to ask, so no dialog opens. The caller gets the same
    // empty result as after a cancel.
    if (signal.settings.empty())
        return {};
    // Turns an empty text into the null that stands for "not given". It takes its argument by
    // reference because the returned pointer leads into that string, which must outlive the call
    // that uses it.
    const auto text = [](const std::string &one) { return one.empty() ? nullptr : one.c_str(); };
    // The inner brackets build a std::string first; without them two plain character pointers
    // would be added, which does not compile.
    const std::string title = lang_get_string("hotkey", "Edit Message") + (" " + signal_button_text(signal));
    GtkWidget *dialog = clv_dialog_parbox_new();
    gtk_widget_set_name(dialog, signal.name.c_str());
    clv_dialog_set_title(dialog, title.c_str());
    clv_dialog_parbox_set(dialog, signal.settings.c_str(), text(signal.layout), text(signal.check),
                          text(signal.translate));
    // Comes after the definition, which brings the settings that these values belong to, and
    // before the run, so that undo does not go behind the present argument.
    clv_dialog_parbox_set_msg_par_str(dialog, question.command.argument.c_str());
    std::optional<hotkey_message> result;
    // Anything but 0 leaves the result empty, so the caller keeps its old message. Both strings
    // are copied out here, while the dialog still exists.
    if (clv_dialog_run_with_toplevel(dialog, question.parent, false) == 0)
        result = {clv_dialog_parbox_get_msg_str(dialog),
                  clv_dialog_parbox_get_par_str_translated(dialog, " + ")};
    gtk_widget_destroy(dialog);
    return result;
}
