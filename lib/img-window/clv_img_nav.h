#pragma once

#include "dialog/widget_class.h"
#include "imgmng/img_names.h"
#include "imgmng/img_store.h"

#include <memory>

// A strip with the names of the pages around the current one, of which a click shows another, and an entry
// for the position to go to. Further pages of a sheet are indented.

GType clv_img_nav_get_type();
GtkWidget *clv_img_nav_new(GtkWidget *manager);                        // of whose pages
void clv_img_nav_set_adj(GtkWidget *strip, GtkAdjustment *adjustment); // the position that is on show

// Whenever the pages, their names or the current position may have changed. Null: no job.
void clv_img_nav_set_file_list(GtkWidget *strip, std::shared_ptr<img_store> store,
                               std::shared_ptr<img_names> names, int position);
