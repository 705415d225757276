/*
 * Posts the destruction, with a hold on the widget until it runs.
 */
#include "dialog/destroy_from_thread.h"

#include "dialog/widget_class.h"
#include "platform/gui_call.h"

void destroy_from_thread(GtkWidget *widget)
{
    gui_post([held = hold_widget(widget)] { gtk_widget_destroy(held.get()); });
}
