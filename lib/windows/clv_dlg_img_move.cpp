/*
 * Gives the image selection panel a window of its own and asks before collected changes are
 * dropped. The close button, the "close" signal and the window's delete-event all go through
 * may_close, which hands the panel's state to the dialog and lets that put the question. A new way
 * of closing has to take the same path.
 */
#include "windows/clv_dlg_img_move.h"

#include "dialog/dialog_rows.h"
#include "foundation/lang.h"
#include "script-widgets/scr_img_select.h"

namespace
{

struct clv_dlg_img_move {
    explicit clv_dlg_img_move(GtkWidget *self);
    bool may_close();

    GtkWidget *self, *panel = scr_img_select_new();
};

// Dozens of images may have been collected: they don't go with one wrong key.
bool clv_dlg_img_move::may_close()
{
    // The dialog is not told of changes while the user works in the panel, so its flag has to be
    // brought up to date before the question that depends on it.
    clv_dialog_set_changed(self, scr_img_select_get_changed(panel));
    if (!clv_dialog_check_discard(self))
        return false;
    clv_dialog_set_changed(self, false); // asked once is enough
    return true;
}

clv_dlg_img_move::clv_dlg_img_move(GtkWidget *self_) : self(self_)
{
    gtk_widget_set_name(self, "dlg_img_move");
    clv_dialog_set_title(self, lang_get_string("dlg-img-move", "Move Images"));
    gtk_window_set_resizable(GTK_WINDOW(self), TRUE);
    gtk_window_set_default_size(GTK_WINDOW(self), 360, 720);
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(self)), panel, TRUE, TRUE, 0);
    gtk_widget_show(panel);
    GtkWidget *unused = clv_dialog_get_status_line_widget(self); // the panel has its own
    // Hiding alone would not last: a later gtk_widget_show_all on the dialog would show the line
    // again.
    gtk_widget_set_no_show_all(unused, TRUE);
    gtk_widget_hide(unused);

    const auto close = [this] {
        if (may_close())
            clv_dialog_cancel(self, 2);
    };
    clv_dialog_add_button(self, nullptr, lang_get_string("common", "_Close"),
                          lang_get_string("common", "Close this window"), close);
    clv_dialog_set_policy(self, DIALOG_NO_ESCAPE); // which would close without asking
    on_signal(self, "close", close);
    // True stops the event, and the window stays; that is why the answer is turned round. After a
    // yes, false lets GTK go on with its usual closing.
    on_event(self, "delete-event", [this](GdkEvent *) { return !may_close(); });
    gtk_widget_grab_focus(panel);
}

} // namespace

GType clv_dlg_img_move_get_type()
{
    // Registered at the first call and kept, as a type name can be used only once.
    static const GType type = widget_class<clv_dlg_img_move>("ClvDlgImgMove", clv_dialog_get_type());
    return type;
}

GtkWidget *clv_dlg_img_move_new() { return widget_new(clv_dlg_img_move_get_type()); }
