#include "script-widgets/scr_button.h"

#include "dialog/icon.h"
#include "dialog/toggle.h"
#include "dialog/widget_class.h"

GtkWidget *scr_button_new()
{
    GtkWidget *button = widget_new(widget_subclass("ScrButton", GTK_TYPE_BUTTON));
    gtk_button_set_use_underline(GTK_BUTTON(button), TRUE);
    on_signal(button, "clicked", [button] { scr_binding_pressed(button); });
    return button;
}

GtkWidget *scr_toggle_button_new()
{
    GtkWidget *toggle = widget_new(widget_subclass("ScrToggleButton", GTK_TYPE_TOGGLE_BUTTON));
    gtk_button_set_use_underline(GTK_BUTTON(toggle), TRUE);
    toggle_shows_pressed(toggle);
    on_signal(toggle, "toggled", [toggle] { scr_binding_switched(toggle); });
    return toggle;
}

void scr_button_set_icon(GtkWidget *button, const char *icon)
{
    gtk_button_set_image(GTK_BUTTON(button), icon ? icon_get(icon) : nullptr);
    gtk_button_set_image_position(GTK_BUTTON(button), GTK_POS_TOP);
}
