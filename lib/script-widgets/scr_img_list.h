#pragma once

#include "dialog/widget_class.h"

// The panel that lists the images of the job, and tells which one is on the screen.

GType scr_img_list_get_type();
GtkWidget *scr_img_list_new();
