#pragma once

#include "dialog/clv_dialog.h"

#include <string>

// The dialog in which the user names a scanner and its address. It is asked before it is saved, and what it
// says of itself goes into its definition; one that does not answer is saved all the same. The run ends with
// 0 when it was saved.

enum clv_scanner_edit_mode {
    SCANNER_EDIT_NEW = 0,    // its definition is named by the id that it tells
    SCANNER_EDIT_FILE = 1,   // the definition of clv_scanner_edit_set_file, whether it is there or not
    SCANNER_EDIT_SELECT = 2, // as a new one, with a button that opens the device finder
};

GType clv_scanner_edit_get_type();

GtkWidget *clv_scanner_edit_new();
void clv_scanner_edit_set_mode(GtkWidget *editor, clv_scanner_edit_mode mode);
void clv_scanner_edit_set_file(GtkWidget *editor, const char *path); // null: all entries are empty
void clv_scanner_edit_set_name(GtkWidget *editor, const char *name);
std::string clv_scanner_edit_get_id(GtkWidget *editor); // of the scanner that was saved
void clv_scanner_edit_set_standalone(bool on); // editors made from now on also take the hardware address
