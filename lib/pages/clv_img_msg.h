#pragma once

#include "dialog/widget_class.h"

#include <string>

// What was said about a page: the messages of programs, and below them the notes of operators, each to do or
// done, which are written here. It emits "todo_changed" when there are others to do or done than before.

GType clv_img_msg_get_type();
GtkWidget *clv_img_msg_new();

// Goes to another page of a job, by its file id; empty: none. Edited notes are stored first, also the one
// that nobody has added yet. False: they could not be, which was told; then they stay here with their page.
bool clv_img_msg_set_file(GtkWidget *page, const std::string &capture_path, const std::string &id);
// The same page again: somebody else may have said or deleted something. Who writes a note goes on with it.
void clv_img_msg_load(GtkWidget *page);
