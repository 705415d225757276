#pragma once

#include "dialog/widget_class.h"

// The panel that lists the images of the job, and tells which one is on the screen.

GType scr_img_list_get_type();
#define SCR_IS_IMG_LIST(widget) G_TYPE_CHECK_INSTANCE_TYPE((widget), scr_img_list_get_type())
GtkWidget *scr_img_list_new();
