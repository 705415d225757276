/*
 * Builds a window of content, hint, status line and button rows, and runs it on a modal loop that
 * lives on the stack of run(). While a run lasts, `loop` points to it; Escape, the close button
 * and the callers' buttons end it through clv_dialog_quit(), which stores the result and stops the
 * loop. Without a run, `loop` is null, and closing destroys the window instead. The `changed` flag
 * is looked at before the ways out that may lose something, and a question can then keep the
 * dialog open.
 */
#include "dialog/clv_dialog.h"

#include "dialog/clv_ask.h"
#include "dialog/clv_status_line.h"
#include "dialog/icon.h"
#include "dialog/modal_loop.h"
#include "dialog/window_place.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"

#include <gdk/gdkkeysyms.h>

#include <optional>
#include <string>
#include <utility>

namespace
{

struct clv_dialog {
    explicit clv_dialog(GtkWidget *self);

    int policy = DIALOG_NO_RETURN;
    GtkWidget *user_area, *hint, *status_line, *button_rows[4];
    // Points into the stack frame of run(), so it must not be kept elsewhere.
    modal_loop *loop = nullptr; // of the run in progress
    int result = 0;
    bool changed = false;
    bool is_placed = false; // on the screen
    std::optional<GdkRectangle> seen;
};

clv_dialog &self_of(GtkWidget *dialog) { return members<clv_dialog>(dialog); }

// Ends the run, or the dialog when none is in progress.
void end(GtkWidget *dialog, int result)
{
    clv_dialog &self = self_of(dialog);
    if (!self.loop)
        return gtk_widget_destroy(dialog);
    // True at once when nothing has changed; otherwise it asks, and with No the run goes on.
    if (clv_dialog_check_discard(dialog))
        clv_dialog_quit(dialog, result);
}

// Passes on the result as it stands, which run() has set to 1, so that Escape does not count as
// OK.
void on_close(GtkWidget *dialog)
{
    if (!(self_of(dialog).policy & DIALOG_NO_ESCAPE))
        end(dialog, self_of(dialog).result);
}

void on_return(GtkWidget *dialog)
{
    if (!(self_of(dialog).policy & DIALOG_NO_RETURN))
        return end(dialog, 0);
    gtk_window_activate_default(GTK_WINDOW(dialog)); // or the button that has the focus
}

// Return in an entry presses the default button, unless the entry has a use for it.
void on_focus(GtkWindow *, GtkWidget *focus)
{
    // Looked at whenever the focus moves, so a handler for "activate" that was connected after the
    // entry was made still counts. `focus` is null when no widget has the focus.
    if (focus && GTK_IS_ENTRY(focus) &&
        !g_signal_has_handler_pending(focus, g_signal_lookup("activate", GTK_TYPE_ENTRY), 0, FALSE))
        gtk_entry_set_activates_default(GTK_ENTRY(focus), TRUE);
}

// So it does in a list of choices, which the space bar opens.
bool confirms_choice(GtkWidget *dialog, const GdkEventKey &key)
{
    GtkWidget *focus = gtk_window_get_focus(GTK_WINDOW(dialog));
    GtkWidget *button = gtk_window_get_default_widget(GTK_WINDOW(dialog));
    // The focus of such a list is on a button inside it, which Return would press. The default
    // button is activated last, after all other conditions hold; without one that is sensitive the
    // key takes its usual way.
    return (key.keyval == GDK_KEY_Return || key.keyval == GDK_KEY_KP_Enter) && GTK_IS_BUTTON(focus) &&
           gtk_widget_get_ancestor(focus, GTK_TYPE_COMBO_BOX) && button && gtk_widget_is_sensitive(button) &&
           gtk_widget_activate(button);
}

// GTK gives -1 for a size that has not been set. Width and height fall back separately: 1000 and
// -1 become 1000 x 600.
GtkRequisition first_size(GtkWidget *dialog)
{
    GtkRequisition size;
    gtk_window_get_default_size(GTK_WINDOW(dialog), &size.width, &size.height);
    return {size.width > 0 ? size.width : 800, size.height > 0 ? size.height : 600};
}

clv_dialog::clv_dialog(GtkWidget *self)
{
    GtkWidget *frame = gtk_frame_new(nullptr);
    gtk_container_set_border_width(GTK_CONTAINER(frame), 4);
    // The only child of the window; clv_dialog_run_with_toplevel() relies on that to show the
    // content without the window.
    gtk_container_add(GTK_CONTAINER(self), frame);
    GtkWidget *column = gtk_vbox_new(FALSE, 5);
    gtk_container_add(GTK_CONTAINER(frame), column);

    user_area = gtk_vbox_new(FALSE, 5);
    gtk_container_set_border_width(GTK_CONTAINER(user_area), 10);
    gtk_box_pack_start(GTK_BOX(column), user_area, TRUE, TRUE, 0);
    hint = gtk_label_new(nullptr);
    gtk_label_set_line_wrap(GTK_LABEL(hint), TRUE);
    gtk_misc_set_alignment(GTK_MISC(hint), 0, 0.5);
    gtk_misc_set_padding(GTK_MISC(hint), 12, 4);
    gtk_widget_set_size_request(hint, 460, -1);
    gtk_widget_set_no_show_all(hint, TRUE); // until it has a text
    gtk_box_pack_start(GTK_BOX(column), hint, FALSE, TRUE, 0);
    status_line = clv_status_line_new();
    gtk_frame_set_shadow_type(GTK_FRAME(status_line), GTK_SHADOW_NONE); // mostly it is empty
    gtk_box_pack_start(GTK_BOX(column), status_line, FALSE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(column), gtk_hseparator_new(), FALSE, FALSE, 0);
    // Aligned to 1 with scale 0: the rows keep their natural width at the right edge instead of
    // filling the line.
    GtkWidget *on_the_right = gtk_alignment_new(1, 0, 0, 0);
    gtk_box_pack_start(GTK_BOX(column), on_the_right, FALSE, TRUE, 0);
    GtkWidget *rows = gtk_vbox_new(FALSE, 5);
    gtk_container_set_border_width(GTK_CONTAINER(rows), 5);
    gtk_container_add(GTK_CONTAINER(on_the_right), rows);
    for (GtkWidget *&buttons : button_rows) {
        // Homogeneous, so the buttons of a row are equally wide.
        buttons = gtk_hbox_new(TRUE, 5);
        gtk_box_pack_start(GTK_BOX(rows), buttons, FALSE, TRUE, 0);
    }
    // The frame, not the window, which stays hidden until it runs.
    gtk_widget_show_all(frame);
    // Empty rows would still take up spacing. They are also kept out of a later
    // gtk_widget_show_all(), until clv_dialog_get_button_area() asks for them.
    for (GtkWidget *empty : {button_rows[1], button_rows[2], button_rows[3]}) {
        gtk_widget_hide(empty);
        gtk_widget_set_no_show_all(empty, TRUE);
    }

    GtkWindow *window = GTK_WINDOW(self);
    gtk_window_set_type_hint(window, GDK_WINDOW_TYPE_HINT_NORMAL);
    gtk_window_set_resizable(window, FALSE);
    gtk_window_set_title(window, g_get_application_name());

    g_signal_connect(self, "set-focus", G_CALLBACK(on_focus), nullptr);
    on_event(self, "key-press-event", [self](GdkEvent *event) { return confirms_choice(self, event->key); });
    // Comes with moves and changes of size. False lets GTK's own handler have the event too, which
    // it needs for the layout.
    on_event(self, "configure-event", [self](GdkEvent *) {
        window_place_keep(self, "size");
        return false;
    });
    on_event(self, "delete-event", [self](GdkEvent *) {
        const clv_dialog &dialog = self_of(self);
        // Nobody waits for a result, and false lets GTK destroy the window.
        if (!dialog.loop)
            return false;
        // Unlike Escape, this asks only with DIALOG_ASK_ON_DELETE.
        if (!(dialog.policy & DIALOG_ASK_ON_DELETE) || clv_dialog_check_discard(self))
            clv_dialog_quit(self, dialog.result);
        // Keeps GTK from destroying the window: the caller of the run still reads its widgets.
        return true;
    });
}

void place(GtkWidget *dialog)
{
    if (self_of(dialog).policy & DIALOG_CENTER)
        gtk_window_set_position(GTK_WINDOW(dialog), GTK_WIN_POS_CENTER);
    else
        window_place_restore(dialog, "size", GtkRequisition{0, 0}, first_size(dialog));
    // Comes last, so it overrules both the centre and the remembered place.
    if (const auto &seen = self_of(dialog).seen)
        window_place_beside(dialog, *seen);
}

void set_up_class(GtkWidgetClass *klass)
{
    // Must be fetched before the next statement replaces it, or the new function would call
    // itself.
    static const auto parent_show = klass->show;
    klass->show = [](GtkWidget *dialog) {
        // Placed at the first show only; when shown again the window stays where the user left it.
        if (std::exchange(self_of(dialog).is_placed, true))
            return parent_show(dialog);
        place(dialog);
        int x, y;
        // Read before the show, which may move the window, and put back after it.
        gtk_window_get_position(GTK_WINDOW(dialog), &x, &y);
        parent_show(dialog);
        // Where a table needs another size than it was made with, it is in the corner of the screen by now.
        gtk_window_move(GTK_WINDOW(dialog), x, y);
    };
    g_signal_new("dialog-changed", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST, 0, nullptr, nullptr,
                 g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
    widget_class_add_key(klass, "close", GDK_KEY_Escape, 0, on_close);
    widget_class_add_key(klass, "close-on-return", GDK_KEY_Return, 0, on_return);
}

} // namespace

GType clv_dialog_get_type()
{
    static const GType type = widget_class<clv_dialog>("ClvDialog", GTK_TYPE_WINDOW, set_up_class);
    return type;
}

GtkWidget *clv_dialog_new() { return widget_new(clv_dialog_get_type()); }

namespace
{

// Above the window of `parent`; with null where it stands.
int run(GtkWidget *dialog, GtkWidget *parent)
{
    clv_dialog &self = self_of(dialog);
    // A dialog can be run again from inside its own run. The inner loop then takes the calls to
    // quit, and the outer one gets them back afterwards.
    modal_loop *outer = self.loop;
    // Holds unless clv_dialog_quit() says otherwise.
    self.result = 1;
    {
        modal_loop loop(dialog, parent);
        self.loop = &loop;
        gtk_widget_show(dialog);
        // Replaces even a 0 that was stored before the window went.
        if (!loop.run() || loop.window_gone())
            self.result = 1; // there is nothing left to read, or nobody who would
    }
    self.loop = outer;
    return self.result;
}

} // namespace

int clv_dialog_run(GtkWidget *dialog) { return run(dialog, nullptr); }

int clv_dialog_run_with_toplevel(GtkWidget *dialog, GtkWidget *widget, bool destroy)
{
    // Shows what the caller has added. The window itself follows in run(), once the loop exists.
    gtk_widget_show_all(gtk_bin_get_child(GTK_BIN(dialog)));
    const int result = run(dialog, widget);
    if (destroy)
        gtk_widget_destroy(dialog);
    return result;
}

// Does not ask about changes; who needs that calls clv_dialog_check_discard() first. In nested
// runs it ends the innermost. Without a run the result is merely stored, and the next run sets it
// back to 1.
void clv_dialog_quit(GtkWidget *dialog, int result)
{
    clv_dialog &self = self_of(dialog);
    self.result = result;
    if (self.loop)
        self.loop->quit();
}

void clv_dialog_cancel(GtkWidget *dialog, int result) { end(dialog, result); }

void clv_dialog_set_beside(GtkWidget *dialog, const GdkRectangle &seen) { self_of(dialog).seen = seen; }

void clv_dialog_set_changed(GtkWidget *dialog, bool changed) { self_of(dialog).changed = changed; }

bool clv_dialog_get_changed(GtkWidget *dialog) { return self_of(dialog).changed; }

// The question opens only when something has changed, and closing it counts as No. Yes does not
// clear the flag: a dialog that is run again stays changed until clv_dialog_set_changed() resets
// it.
bool clv_dialog_check_discard(GtkWidget *dialog)
{
    return !self_of(dialog).changed || clv_yes_no(dialog, lang_get_string("common", "Discard changes Y/N ?"),
                                                  {.icon = icon_get("dlg_warning")});
}

void clv_dialog_set_policy(GtkWidget *dialog, int bits) { self_of(dialog).policy |= bits; }

void clv_dialog_clr_policy(GtkWidget *dialog, int bits) { self_of(dialog).policy &= ~bits; }

void clv_dialog_set_title(GtkWidget *dialog, const char *title)
{
    gtk_window_set_title(GTK_WINDOW(dialog), clv_str_valid(title).c_str());
}

void clv_dialog_set_hint(GtkWidget *dialog, const char *text)
{
    GtkWidget *const hint = self_of(dialog).hint;
    gtk_label_set_text(GTK_LABEL(hint), text ? text : "");
    // Null hides the label; an empty text leaves it visible, with its padding.
    gtk_widget_set_visible(hint, text != nullptr);
}

void clv_dialog_set_status_line(GtkWidget *dialog, int type, const char *text)
{
    clv_status_line_set_text(self_of(dialog).status_line, type, text);
}

void clv_dialog_set_transient_parent(GtkWidget *dialog, GtkWidget *parent, bool modal)
{
    // `parent` may be any widget inside the window that is meant.
    GtkWidget *above = gtk_widget_get_toplevel(parent);
    gtk_window_set_transient_for(GTK_WINDOW(dialog), GTK_WINDOW(above));
    gtk_window_set_destroy_with_parent(GTK_WINDOW(dialog), TRUE);
    gtk_window_set_modal(GTK_WINDOW(dialog), modal);
}

GtkWidget *clv_dialog_get_user_area(GtkWidget *dialog) { return self_of(dialog).user_area; }

// `row` runs from 0 to 3. Asking for a row makes it visible, even before it has a button.
GtkWidget *clv_dialog_get_button_area(GtkWidget *dialog, int row)
{
    GtkWidget *buttons = self_of(dialog).button_rows[row];
    // gtk_widget_show_all() passes over a widget with this flag and all it contains, so buttons
    // added to the row would stay hidden.
    gtk_widget_set_no_show_all(buttons, FALSE);
    gtk_widget_show(buttons);
    return buttons;
}

GtkWidget *clv_dialog_get_status_line_widget(GtkWidget *dialog) { return self_of(dialog).status_line; }
