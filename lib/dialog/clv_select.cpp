/*
 * Puts a browser of entries into a dialog and turns the selected entry into a result of the run or
 * into a line for a hotkey program. Each change of the selection sets the buttons and empties the
 * line, so the line does not go on describing an entry selected before. Callers make the dialog,
 * choose the buttons and the folders, run it, and then read the selection. The getters ask the
 * browser each time and keep no copy.
 */
#include "dialog/clv_select.h"

#include "dialog/clv_browser.h"
#include "dialog/dialog_rows.h"
#include "foundation/lang.h"
#include "scanner/drx_encode.h"

namespace
{

// Stands in the generated line where no signal name was set, so that the line keeps its form.
constexpr char NO_SIGNAL[] = "no-signal-given";

// The browser and the line are made by their initializers and exist before the constructor body
// packs them. The three buttons get their values only in that body.
struct clv_select {
    explicit clv_select(GtkWidget *self);
    GtkWidget *browser = clv_browser_new(), *line = gtk_entry_new();
    GtkWidget *select, *execute, *generate;
    std::string signal = NO_SIGNAL;
};

clv_select &self_of(GtkWidget *dialog) { return members<clv_select>(dialog); }

// Copies whatever the line holds at the moment, also nothing; -1 lets GTK measure the text.
void copy_line(GtkWidget *dialog)
{
    gtk_clipboard_set_text(gtk_widget_get_clipboard(dialog, GDK_SELECTION_CLIPBOARD),
                           gtk_entry_get_text(GTK_ENTRY(self_of(dialog).line)), -1);
}

// Changes only whether the buttons can be pressed. Whether they are visible is up to the policy.
void selection_changed(GtkWidget *dialog)
{
    const clv_select &self = self_of(dialog);
    for (GtkWidget *button : {self.select, self.execute, self.generate})
        gtk_widget_set_sensitive(button, clv_browser_if_sel(self.browser));
    gtk_entry_set_text(GTK_ENTRY(self.line), "");
}

clv_select::clv_select(GtkWidget *self)
{
    gtk_widget_set_name(self, "no-name"); // for the callers, whose entries are of different kinds
    gtk_window_set_resizable(GTK_WINDOW(self), TRUE);
    gtk_window_set_default_size(GTK_WINDOW(self), 760, 640);
    clv_dialog_set_title(self, lang_get_string("common", "Select"));

    GtkWidget *area = clv_dialog_get_user_area(self);
    clv_browser_set_policy(browser, BROWSER_DIRECTORIES);
    gtk_box_pack_start(GTK_BOX(area), browser, TRUE, TRUE, 0);
    GtkWidget *row = gtk_hbox_new(FALSE, 5), *copy = gtk_button_new();
    // For display only: the user cannot type here, while the program can still set the text.
    gtk_widget_set_sensitive(line, FALSE);
    gtk_box_pack_start(GTK_BOX(row), line, TRUE, TRUE, 0);
    gtk_container_add(GTK_CONTAINER(copy),
                      gtk_image_new_from_stock(GTK_STOCK_COPY, GTK_ICON_SIZE_LARGE_TOOLBAR));
    gtk_widget_set_tooltip_text(copy, lang_get_string("common", "Copy to Clipboard"));
    gtk_box_pack_start(GTK_BOX(row), copy, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(area), row, FALSE, FALSE, 0);
    gtk_widget_show_all(area);

    // Quitting hands the number to whoever runs the dialog: 0 here, 4 for Execute and 1 for
    // Cancel.
    select = clv_dialog_add_button(self, nullptr, lang_get_string("common", "_Select"), nullptr,
                                   [self] { clv_dialog_quit(self, SELECT_DONE); });
    execute = clv_dialog_add_button(self, nullptr, lang_get_string("common", "_Execute"), nullptr,
                                    [self] { clv_dialog_quit(self, SELECT_EXECUTE); });
    // The line is filled first because copy_line reads it from there. The dialog stays open, so
    // lines for several entries can be made one after the other.
    generate =
        clv_dialog_add_button(self, nullptr, lang_get_string("common", "_Generate Hotkey"), nullptr, [self] {
            gtk_entry_set_text(GTK_ENTRY(self_of(self).line), clv_select_get_signal_msg(self).c_str());
            copy_line(self);
        });
    clv_dialog_add_button(self, nullptr, lang_get_string("common", "_Cancel"),
                          lang_get_string("common", "Close this window"),
                          [self] { clv_dialog_quit(self, 1); });
    // Nothing is selected yet; selection_changed enables them.
    for (GtkWidget *button : {select, execute, generate})
        gtk_widget_set_sensitive(button, FALSE);
    // Without the no-show-all mark a later gtk_widget_show_all on the dialog would bring the
    // hidden buttons back. An explicit show, as in show_buttons, still works.
    for (GtkWidget *button : {select, execute}) { // until the policy shows them
        gtk_widget_hide(button);
        gtk_widget_set_no_show_all(button, TRUE);
    }
    // Moves the focus to the first widget inside the browser that takes it, each time the dialog
    // is mapped.
    on_signal(self, "map", [self] { gtk_widget_child_focus(self_of(self).browser, GTK_DIR_TAB_FORWARD); });
    on_signal(copy, "clicked", [self] { copy_line(self); });
    on_signal(browser, "browser-changed", [self] { selection_changed(self); });
    // Gives SELECT_EXECUTE even while the Execute button is hidden, so every caller has to handle
    // that result.
    on_signal(browser, "browser-select", [self] { clv_dialog_quit(self, SELECT_EXECUTE); });
}

// Touches only the buttons named in `bits`. Setting the policy to 1 and later to 2 therefore
// leaves both visible, as 3 would at once.
void show_buttons(GtkWidget *dialog, int bits, bool on)
{
    if (bits & SELECT_EXECUTE_BUTTON)
        gtk_widget_set_visible(self_of(dialog).execute, on);
    if (bits & SELECT_SELECT_BUTTON)
        gtk_widget_set_visible(self_of(dialog).select, on);
}

} // namespace

GtkWidget *clv_select_new()
{
    static const GType type = widget_class<clv_select>("ClvSelect", clv_dialog_get_type());
    return widget_new(type);
}

void clv_select_set_policy(GtkWidget *dialog, int bits) { show_buttons(dialog, bits, true); }

void clv_select_set_path(GtkWidget *dialog, const char *built_in, const char *user, const char *job,
                         const char *pattern)
{
    GtkWidget *browser = self_of(dialog).browser;
    clv_browser_set_path(browser, built_in, user, job, pattern);
    // The constructor has already shown the browser, and showing a visible widget does nothing;
    // hiding it first makes the show below count.
    gtk_widget_hide(browser); // it reads the folders when it is shown
    gtk_widget_show(browser);
}

void clv_select_set_files(GtkWidget *dialog)
{
    // Takes back the policy set in the constructor. No function here sets it again, so a dialog
    // for files stays one.
    clv_browser_clr_policy(self_of(dialog).browser, BROWSER_DIRECTORIES);
}

void clv_select_set_signal(GtkWidget *dialog, const char *signal)
{
    // The name is copied, so the caller's string need not outlive the call.
    self_of(dialog).signal = signal ? signal : NO_SIGNAL;
}

std::string clv_select_get_file(GtkWidget *dialog) { return clv_browser_get(self_of(dialog).browser).path; }

std::string clv_select_get_msg(GtkWidget *dialog)
{
    // An empty name is the sign that nothing is selected.
    const browser_entry entry = clv_browser_get(self_of(dialog).browser);
    if (entry.name.empty())
        return {};
    // Any kind other than user and job counts as built in.
    const char *location = entry.kind == BROWSER_USER  ? "user"
                           : entry.kind == BROWSER_JOB ? "job"
                                                       : "builtin";
    return drx_encode_querry_fmt_strdup('&', {{"name", entry.name}, {"location", location}});
}

// With the signal "view" and the entry "A 3" of the user this gives: signal "view"
// "name=A%203&location=user"; An empty message stays empty, so no line without an entry is ever
// made.
std::string clv_select_get_signal_msg(GtkWidget *dialog)
{
    const std::string message = clv_select_get_msg(dialog);
    return message.empty() ? "" : "signal \"" + self_of(dialog).signal + "\" \"" + message + "\";";
}
