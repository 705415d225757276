#pragma once

#include "dialog/widget_class.h"
#include "scan/image_info.h"

// What is known of a page's scan, a row for each value, with the variable by which naming scripts have it.

GType clv_img_info_get_type();
GtkWidget *clv_img_info_new();
void clv_img_info_set_img_info(GtkWidget *table, const image_info *info); // null: shows nothing
