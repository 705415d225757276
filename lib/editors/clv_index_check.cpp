/*
 * Supplies an empty box as a page, whose one contribution is the element name of the item.
 */
#include "editors/clv_index_check.h"

GType clv_index_check_get_type() { return widget_subclass("ClvIndexCheck", GTK_TYPE_VBOX); }

GtkWidget *clv_index_check_new() { return widget_new(clv_index_check_get_type()); }

void clv_index_check_get_script_item(GtkWidget *, kvn_script_item &item) { item.element = "cfg_check"; }
