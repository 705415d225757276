/*
 * Gives a toggle button that is on its pressed colour in the states where GTK would paint it
 * otherwise.
 */
#include "dialog/toggle.h"

#include "dialog/widget_class.h"

#include <initializer_list>

namespace
{

void paint(GtkWidget *button)
{
    const bool on = gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(button));
    gtk_widget_ensure_style(button);
    // A copy, since gtk_widget_modify_bg may replace the style it comes from. Null takes the
    // colour back when the button is off.
    const GdkColor pressed = gtk_widget_get_style(button)->bg[GTK_STATE_ACTIVE];
    for (const GtkStateType state : {GTK_STATE_PRELIGHT, GTK_STATE_INSENSITIVE})
        gtk_widget_modify_bg(button, state, on ? &pressed : nullptr);
}

} // namespace

void toggle_shows_pressed(GtkWidget *button)
{
    on_signal(button, "toggled", [button] { paint(button); });
    on_signal(button, "realize", [button] { paint(button); }); // before that it has no theme
}
