/*
 * Offers buttons for quarter and half turns and a spin button for a free angle, and passes the
 * choice to the view it was given. These turns go through rotate(), which scales the degrees; undo
 * goes to the view directly. The view is held by a weak pointer, so the dialog may outlive it, and
 * its buttons then turn nothing. The script state decides whether the dialog can be used.
 */
#include "view/clv_rot_dialog.h"

#include "config/global_prop.h"
#include "dialog/dialog_rows.h"
#include "foundation/lang.h"
#include "script/script_state.h"
#include "script/signal_command.h"
#include "view/clv_view.h"

#include <cmath>

namespace
{

struct clv_rot_dialog {
    explicit clv_rot_dialog(GtkWidget *its_self);

    void rotate(double degrees);
    void follow_state();

    GtkWidget *const self;
    GtkWidget *view = nullptr; // null: none, or it has gone
    GtkWidget *angle;
};

void clv_rot_dialog::rotate(double degrees)
{
    if (view)
        clv_view_rot_dialog_rotate(view, static_cast<int>(std::lround(degrees * global_prop.rotation_scale)));
}

void clv_rot_dialog::follow_state()
{
    const bool is_ready = kvn_script_signal_get_current_state() & (STATE_SCAN_READY | STATE_VIEWER);
    gtk_widget_set_sensitive(clv_dialog_get_user_area(self), is_ready);
    gtk_widget_set_sensitive(clv_dialog_get_button_area(self), is_ready);
}

clv_rot_dialog::clv_rot_dialog(GtkWidget *its_self) : self(its_self)
{
    clv_dialog_set_title(self, lang_get_string("rot-dialog", "Rotate Dialog"));
    gtk_window_set_resizable(GTK_WINDOW(self), FALSE);
    GtkWidget *const area = clv_dialog_get_user_area(self);

    // To the left and to the right in a column each: the window has to stand beside the page.
    GtkWidget *const quarters = gtk_hbox_new(TRUE, 4), *const columns[] = {gtk_vbox_new(TRUE, 4),
                                                                           gtk_vbox_new(TRUE, 4)};
    gtk_box_pack_start(GTK_BOX(area), quarters, FALSE, TRUE, 4);
    for (GtkWidget *const column : columns)
        gtk_box_pack_start(GTK_BOX(quarters), column, TRUE, TRUE, 0);
    // The degrees are the same turn written as a positive one: -90 + 360 = 270, and -270 + 360 =
    // 90. So two buttons, one in each column, share a value.
    const struct {
        const char *label, *tooltip;
        int degrees;
    } turns[] = {
        {lang_get_string("kvn-menu", "Rotate -90 degree."),
         lang_get_string("view", "Rotate displayed image by -90 degree."), 270},
        {lang_get_string("kvn-menu", "Rotate -180 degree."),
         lang_get_string("view", "Rotate displayed image by -180 degree."), 180},
        {lang_get_string("kvn-menu", "Rotate -270 degree."),
         lang_get_string("view", "Rotate displayed image by -270 degree."), 90},
        {lang_get_string("kvn-menu", "Rotate 90 degree."),
         lang_get_string("view", "Rotate displayed image by 90 degree."), 90},
        {lang_get_string("kvn-menu", "Rotate 180 degree."),
         lang_get_string("view", "Rotate displayed image by 180 degree."), 180},
        {lang_get_string("kvn-menu", "Rotate 270 degree."),
         lang_get_string("view", "Rotate displayed image by 270 degree."), 270},
    };
    // The place in the array picks the column: 0 to 2 go to the first, 3 to 5 to the second. The
    // degrees are copied into the handler, as turns ends with the constructor.
    for (const auto &turn : turns)
        clv_dialog_add_button(self, columns[&turn - turns >= 3], turn.label, turn.tooltip,
                              [this, degrees = turn.degrees] { rotate(degrees); });

    GtkWidget *const any = gtk_vbox_new(FALSE, 4);
    gtk_box_pack_start(GTK_BOX(area), any, FALSE, TRUE, 4);
    angle =
        clv_dialog_add_spin_button(self, any, lang_get_string("kvn-menu", "Rotate degree."), 0, -360, 360, 2);
    const int scale = global_prop.rotation_scale;
    // With these three scales one step is the smallest angle that rotate() can tell apart, 0.1 for
    // a scale of 10. With another scale it is a whole degree.
    gtk_spin_button_set_increments(GTK_SPIN_BUTTON(angle),
                                   scale == 10 || scale == 100 || scale == 1000 ? 1.0 / scale : 1, 1);
    clv_dialog_add_button(self, any, lang_get_string("view", "Apply changes"), nullptr, [this] {
        // Text that is still being typed becomes the value first; else the angle before it would
        // be read.
        gtk_spin_button_update(GTK_SPIN_BUTTON(angle));
        clv_dialog_set_changed(self, false);
        rotate(gtk_spin_button_get_value(GTK_SPIN_BUTTON(angle)));
    });
    gtk_widget_show_all(area);

    // VIEW_ROTATION_UNDO is a mark and not an angle, so it must not go through rotate(), which
    // would multiply it.
    clv_dialog_add_button(self, nullptr, lang_get_string("view", "Undo changes"), nullptr, [this] {
        if (view)
            clv_view_rot_dialog_rotate(view, VIEW_ROTATION_UNDO);
    });
    clv_dialog_add_button(self, nullptr, lang_get_string("common", "_Close"),
                          lang_get_string("common", "Close this window"),
                          [this] { clv_dialog_cancel(self); });

    // With no scan active the areas stay as they were built, until the signal below calls
    // follow_state().
    if (kvn_script_signal_get_current_state() & STATE_SCAN_ACTIVE)
        follow_state();
    kvn_script_signal_follow(self, {{"signal-script-state-changed", [this] { follow_state(); }}});
    // The view may live longer than the dialog. Its weak pointer leads into this object and has to
    // be taken off before that is freed.
    on_signal(self, "destroy", [this] { clv_rot_dialog_set_view(self, nullptr); });
}

} // namespace

GType clv_rot_dialog_get_type()
{
    static const GType type = widget_class<clv_rot_dialog>("ClvRotDialog", clv_dialog_get_type());
    return type;
}

GtkWidget *clv_rot_dialog_new() { return widget_new(clv_rot_dialog_get_type()); }

// The weak pointer is taken off the old view before the new one is stored, as GLib needs the
// object and the same address to find it. The same view may be set twice; null just lets go of the
// old one.
void clv_rot_dialog_set_view(GtkWidget *dialog, GtkWidget *view)
{
    gpointer *const place = reinterpret_cast<gpointer *>(&members<clv_rot_dialog>(dialog).view);
    if (*place)
        g_object_remove_weak_pointer(G_OBJECT(*place), place);
    *place = view;
    if (!view)
        return;
    g_object_add_weak_pointer(G_OBJECT(view), place);
    clv_dialog_set_beside(dialog, clv_view_get_place_on_screen(view));
}
