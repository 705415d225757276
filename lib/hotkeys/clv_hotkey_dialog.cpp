/*
 * Edits a hotkey file in a window and keeps the hotkey table in use in step with it. Edits reach
 * the table when the dialog loses the focus, so they can be tried before they are saved; closing
 * without saving reads the file again to undo that. Changes that were still unsaved when the
 * program ended are kept in a second file and offered at the next opening. Each parent window has
 * at most one such dialog, found through a pointer stored at the window.
 */
#include "hotkeys/clv_hotkey_dialog.h"

#include "dialog/clv_ask.h"
#include "dialog/clv_status_line.h"
#include "dialog/dialog_rows.h"
#include "dialog/icon.h"
#include "dialog/unsaved.h"
#include "dialog/window_front.h"
#include "foundation/clv_file.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "hotkeys/clv_hotkey.h"
#include "platform/name_beside.h"
#include "platform/replace_file.h"

#include <cerrno>
#include <cstring>
#include <utility>

namespace
{

constexpr char OPEN[] = "clv-hotkey-dialog"; // the window's, while there is one

// The constructor only builds the window; clv_hotkey_dialog_open fills in table, file, kept,
// changed and editor before it is shown.
struct clv_hotkey_dialog {
    explicit clv_hotkey_dialog(GtkWidget *self);

    GtkWidget *const self;
    GtkWidget *editor = nullptr;
    hotkey_table *table = nullptr;
    std::string file, kept; // what was unsaved when the program ended
    std::function<void()> changed;
    bool differs = false; // the table is no longer that of the file

    // The table is set before the callback runs, so the callback finds the new keys there.
    void use(hotkey_file keys)
    {
        table->set(std::move(keys));
        changed();
    }
    void save();
    void close();
};

clv_hotkey_dialog::clv_hotkey_dialog(GtkWidget *widget) : self(widget)
{
    gtk_window_set_resizable(GTK_WINDOW(self), TRUE);
    gtk_window_set_default_size(GTK_WINDOW(self), 900, 560);
    clv_dialog_set_title(self, lang_get_string("hotkey-editor", "Hotkeys"));
    clv_dialog_set_policy(self, DIALOG_NO_ESCAPE);
    clv_dialog_add_button(self, nullptr, lang_get_string("common", "_Save"),
                          lang_get_string("hotkey", "Save hotkeys"), [this] { save(); });
    clv_dialog_add_button(self, nullptr, lang_get_string("hotkex-dialog", "_Close"),
                          lang_get_string("hotkex-dialog", "Close this window"), [this] { close(); });
    // True keeps GTK from destroying the window by itself, since close() may decide to leave it
    // open.
    on_event(self, "delete-event", [this](GdkEvent *) { return close(), true; });
    // The table gets the unsaved keys here, and differs remembers that close() has to take them
    // back. False lets the other handlers of the event run.
    on_event(self, "focus-out-event", [this](GdkEvent *) {
        if (clv_dialog_get_changed(self)) {
            differs = true;
            use(clv_hotkey_get(editor));
        }
        return false;
    });
}

void clv_hotkey_dialog::save()
{
    if (clv_hotkey_write_file(editor, file.c_str()) != REPLACE_OK) {
        const std::string text =
            std::string(lang_get_string("signal-edit", "The file cannot be read or written:")) + "\n" + file +
            "\n" + strerror(errno);
        clv_status_msg(self, icon_get("dlg_error"), text.c_str());
        return;
    }
    // The kept copy is removed only after the file has been written; until then it may be the only
    // place that holds the changes.
    clv_unlink(kept.c_str());
    clv_dialog_set_changed(self, false);
    differs = false;
    use(clv_hotkey_get(editor));
    clv_dialog_set_status_line(self, LINE_READY, lang_get_string("hotkey-editor", "Saved"));
}

// Does nothing if the user wants to go on editing.
void clv_hotkey_dialog::close()
{
    if (!clv_dialog_check_discard(self) || !table)
        return;
    // Also after discarding, or the dropped changes would be offered at the next opening.
    clv_unlink(kept.c_str());
    // Only if unsaved keys went into the table does it return to what the file holds; a file that
    // gives no keys empties it.
    if (std::exchange(differs, false))
        use(hotkey_read_file(file.c_str()).value_or(hotkey_file()));
    gtk_widget_destroy(self);
}

} // namespace

// If the dialog is already open for this window, it is just brought to the front, and table, file,
// app and changed are ignored. The message is heeded in both cases.
GtkWidget *clv_hotkey_dialog_open(GtkWidget *window, hotkey_table &table, const std::string &file,
                                  hotkey_app app, std::function<void()> changed, const char *message)
{
    static const GType type = widget_class<clv_hotkey_dialog>("ClvHotkeyDialog", clv_dialog_get_type());
    GtkWidget *dialog = static_cast<GtkWidget *>(g_object_get_data(G_OBJECT(window), OPEN));
    if (!dialog) {
        dialog = widget_new(type);
        clv_hotkey_dialog &self = members<clv_hotkey_dialog>(dialog);
        self.table = &table;
        self.file = file;
        self.kept = name_beside(file, ".", ".unsaved"); // no part of the job, nor of a template
        self.changed = std::move(changed);
        self.editor = clv_hotkey_new(app);
        gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(dialog)), self.editor, TRUE, TRUE, 0);
        gtk_widget_show(self.editor);
        if (!clv_hotkey_load_file(self.editor, file.c_str())) {
            clv_dialog_set_status_line(dialog, LINE_ERROR,
                                       lang_get_string("hotkey", "The hotkeys cannot be read"));
        } else if (clv_exists(self.kept.c_str()) && !clv_is_newer(file.c_str(), self.kept.c_str()) &&
                   clv_hotkey_load_file(self.editor, self.kept.c_str())) {
            clv_dialog_set_changed(dialog, true);
            clv_dialog_set_status_line(
                dialog, LINE_INFO, lang_get_string("hotkey-editor", "Not saved yet when the program ended"));
        }
        unsaved_keep_with(dialog, [dialog, &self] {
            if (clv_dialog_get_changed(dialog) &&
                clv_hotkey_write_file(self.editor, self.kept.c_str()) != REPLACE_OK)
                LogPrint(LOG_TIME, "hotkeys: ERROR the changes of >%s< are lost\n", self.file.c_str());
        });
        on_signal(self.editor, "hotkey_changed", [dialog] { clv_dialog_set_changed(dialog, true); });
        clv_dialog_set_transient_parent(dialog, window, false);
        g_object_set_data(G_OBJECT(window), OPEN, dialog);
        const auto forget = +[](GtkWidget *, GtkWidget *its_window) {
            g_object_set_data(G_OBJECT(its_window), OPEN, nullptr);
        };
        // The window is passed on as the handler's data, and the handler is dropped if the window
        // goes first.
        g_signal_connect_object(dialog, "destroy", G_CALLBACK(forget), window, GConnectFlags(0));
        gtk_widget_show(dialog);
    }
    // A leading space marks a command for a new row: " move end;" adds one with "move end;".
    if (message && *message == ' ')
        clv_hotkey_set_hotkey_str(members<clv_hotkey_dialog>(dialog).editor, message + 1);
    window_present(dialog);
    return dialog;
}

// Tells whether the window may be left. Without unsaved changes the dialog may stay open;
// otherwise the user is asked through close().
bool clv_hotkey_dialog_leave(GtkWidget *window)
{
    // Looked up anew each time, because close() may destroy the dialog; its "destroy" handler
    // clears the pointer, so null afterwards means that it closed.
    const auto dialog = [window] {
        return window ? static_cast<GtkWidget *>(g_object_get_data(G_OBJECT(window), OPEN)) : nullptr;
    };
    if (!dialog() || !clv_dialog_get_changed(dialog()))
        return true;
    members<clv_hotkey_dialog>(dialog()).close();
    return !dialog();
}
