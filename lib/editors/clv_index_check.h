#pragma once

#include "dialog/widget_class.h"
#include "script/kvn_script.h"

// The page for check marks in the editor of index fields. It is empty: they have no settings of their own.

GType clv_index_check_get_type();
#define CLV_IS_INDEX_CHECK(widget) G_TYPE_CHECK_INSTANCE_TYPE((widget), clv_index_check_get_type())

GtkWidget *clv_index_check_new();
void clv_index_check_get_script_item(GtkWidget *page, kvn_script_item &item); // makes the item a check mark
