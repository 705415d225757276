#pragma once

#include "dialog/clv_dialog.h"
#include "foundation/min_lex.h"

// A dialog around a parameter box (settings/clv_parbox.h), with undo and redo. Values are given and taken as
// a parameter string, "dpi:300+duplex:on", or as a message, "dpi=300&duplex=on".

GType clv_dialog_parbox_get_type();

GtkWidget *clv_dialog_parbox_new();
// As clv_parbox_set, from texts or from files; all but the definition may be null.
void clv_dialog_parbox_set(GtkWidget *dialog, const char *definition, const char *layout, const char *check,
                           const char *translation);
void clv_dialog_parbox_set_files(GtkWidget *dialog, const char *definition, const char *layout,
                                 const char *check, const char *translation);

void clv_dialog_parbox_set_msg_par_str(GtkWidget *dialog, const char *message);
void clv_dialog_parbox_set_def_str(GtkWidget *dialog, const char *values); // for "Default"; null: no button
void clv_dialog_parbox_set_msg_def_str(GtkWidget *dialog, const char *message);

std::string clv_dialog_parbox_get_par_str(GtkWidget *dialog);
std::string clv_dialog_parbox_get_msg_str(GtkWidget *dialog);
std::string clv_dialog_parbox_get_par_str_translated(GtkWidget *dialog, const char *separator);
msg_list clv_dialog_parbox_get_split_msg_list(GtkWidget *dialog);
