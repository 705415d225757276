#include "dialog/toggle.h"

#include <initializer_list>

void toggle_paint_pressed(GtkWidget *button)
{
    const bool on = gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(button));
    gtk_widget_ensure_style(button);
    const GdkColor pressed = gtk_widget_get_style(button)->bg[GTK_STATE_ACTIVE];
    for (const GtkStateType state : {GTK_STATE_PRELIGHT, GTK_STATE_INSENSITIVE})
        gtk_widget_modify_bg(button, state, on ? &pressed : nullptr);
}
