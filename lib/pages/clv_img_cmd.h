#pragma once

#include "pages/index_form.h"

#include <string>

// The index values of a page: the form of the job's page-index script, with the values of whichever page is
// on show. It emits "img-cmd-changed" with the page's position (0: it is no page's) when the user edits one,
// and "img-cmd-refresh" when the form wants to be shown anew.

GType clv_img_cmd_get_type();
GtkWidget *clv_img_cmd_new();

// `group`: of the files, in which the values lie; the name of the job's active template. False: see
// index_form.
bool clv_img_cmd_set_script(GtkWidget *form, const char *path, const char *group,
                            const index_form_look &look = {});

std::string clv_img_cmd_get_error(GtkWidget *form); // what is wrong with it, for the user

// Goes to another page, whose values lie in that file; with an empty one, or a position below 1, to none.
// Edited values are stored first. False: they could not be, which was told; the form stays with them and
// their page, until they can be stored or clv_img_cmd_set_changed gives them up. With the page that it shows
// already, values that others have stored meanwhile appear, but in the field that the user is typing in.
bool clv_img_cmd_set_index_file(GtkWidget *form, const std::string &file, int position);
bool clv_img_cmd_write(GtkWidget *form); // stores edited values now; false: as above
bool clv_img_cmd_read(
    GtkWidget *form); // shows the file's again, in place of what was typed; false: it cannot be read

bool clv_img_cmd_is_changed(GtkWidget *form);
void clv_img_cmd_set_changed(GtkWidget *form, bool on); // on: the next write stores all, edited or not

// Any other settings file, such as the values with which the pages of a job begin.
void clv_img_cmd_get_cfg(GtkWidget *form, std::shared_ptr<kvn_cfg> cfg); // shows its values; null: none
bool clv_img_cmd_set_cfg(GtkWidget *form, std::shared_ptr<kvn_cfg> cfg); // stores them there
