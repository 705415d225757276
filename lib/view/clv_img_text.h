#pragma once

#include "dialog/widget_class.h"

#include <string>

// The page for the text that a user writes to an image.

GType clv_img_text_get_type();

GtkWidget *clv_img_text_new();
void clv_img_text_set_text(GtkWidget *page, const char *text); // null: empty
std::string clv_img_text_get_text(GtkWidget *page);
bool clv_img_text_changed(GtkWidget *page); // by the user, since it was set
