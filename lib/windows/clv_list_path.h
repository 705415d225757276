#pragma once

#include "dialog/clv_dialog.h"
#include "foundation/clv_dir.h"

#include <string>
#include <vector>

// Dialogs that list paths, each with a button that opens its folder.

// What is to be done with targets that exist already. The run's result tells the button pressed.
enum clv_list_path_policy { // the buttons offered
    LIST_PATH_DELETE = 0x1,
    LIST_PATH_OVERWRITE = 0x2,
    LIST_PATH_MERGE = 0x4,
    LIST_PATH_EDIT = 0x8,
    LIST_PATH_CANCEL = 0x10,
    LIST_PATH_CLOSE = 0x20,
};
enum clv_list_path_result {
    CLV_STATUS_DEL = 5,
    CLV_STATUS_CANCEL = 6,
    CLV_STATUS_OVERWRITE = 8,
    CLV_STATUS_EDIT = 9,
    CLV_STATUS_MERGE = 12,
    CLV_STATUS_CLOSE = 17,
};
GtkWidget *clv_list_path_file_new();
void clv_list_path_file_set_policy(GtkWidget *dialog, int bits); // beside those set before
void clv_list_path_file_set_msg(GtkWidget *dialog, const char *text);
void clv_list_path_file_set_list(GtkWidget *dialog, const std::vector<std::string> &paths);

// Whether files and folders are there, and whether they can be read and written. `inverted`: the entries tell
// the rights that are missing, as those of dir_check_neg do. The run ends with CLV_STATUS_CLOSE.
GtkWidget *clv_list_perm_new();
void clv_list_perm_set_list(GtkWidget *dialog, const std::vector<dir_check_entry> &list, bool inverted);
