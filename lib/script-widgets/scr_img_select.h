#pragma once

#include "dialog/widget_class.h"

#include <vector>

// The panel in which the user collects images of the job and moves them together before or after another one.
// The image manager shows them and moves them; the panel talks to it by signals only.

GType scr_img_select_get_type();
GtkWidget *scr_img_select_new();                   // given the focus, it is ready to collect
bool scr_img_select_get_changed(GtkWidget *panel); // images were collected that have not been moved yet

struct img_select_entry {
    int image_pos = 0; // from 1, as the user counts; as it was when the panel last heard of the image
    int list_pos = 0;  // in the job's page list; it stays when images are moved
};
// The record that "signal-img-mng-intern-exec-move-list" carries: first where to, then what. Who moves the
// images takes the list out of it.
using scr_img_select_list = std::vector<img_select_entry>;
