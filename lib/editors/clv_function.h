#pragma once

#include "dialog/widget_class.h"
#include "naming/clv_index_list.h"

#include <memory>
#include <string>

// The panel with the name functions of a job: finds, writes, removes, imports and exports them. The job's
// files change only when the owner has it write them. Signal: "function-index-test", when the user wants to
// see what names they give.

GType clv_function_get_type();

GtkWidget *clv_function_new();
void clv_function_set_dialog(GtkWidget *panel, GtkWidget *dialog); // marked changed with the panel
// What the functions may use, and the names that are taken. The panel keeps its functions in it, too, so that
// whoever shares the list can use them. Null: nothing but these.
void clv_function_set_index_list(GtkWidget *panel, std::shared_ptr<clv_index_list> variables);

// Shows the functions of a job's directory; or adds those of a file. False: there are none, or the user has
// been told why not.
bool clv_function_read_file(GtkWidget *panel, const std::string &path, bool is_file);
// False, and the user has been told: the old file is as it was.
bool clv_function_write_file(GtkWidget *panel, const std::string &directory);
void clv_function_renew_use(GtkWidget *panel, const std::string &directory); // its names use others now
bool clv_function_is_changed(GtkWidget *panel);
void clv_function_clr(GtkWidget *panel);
