#pragma once

#include "dialog/widget_class.h"

#include <string>
#include <vector>

// The footer of a page: its place in the job, a sign for what was said about it, and what the operator gives
// it, which are a mark and two names. The name that the page gets from the job stands in the field for the
// first one as long as there is room for it. It emits "user-name-changed" with each edit. What the
// functions here set is no edit, and a text that is there already is left alone: whoever types in it goes on.

GType clv_img_status_get_type();
GtkWidget *clv_img_status_new();

void clv_img_status_set_narrow(GtkWidget *footer, bool on);              // has room for one name only
void clv_img_status_set_n_m(GtkWidget *footer, int position, int count); // one is 0: shows none
void clv_img_status_set_page_numbers(GtkWidget *footer, bool show, int number, int reverse);
void clv_img_status_set_name(GtkWidget *footer, const std::string &name);
int clv_img_status_get_whole_width(GtkWidget *footer); // with which it shows that whole name
void clv_img_status_set_display_list(GtkWidget *footer,
                                     const std::vector<std::string> &lines); // below the pointer
void clv_img_status_set_sign(GtkWidget *footer,
                             int sign); // 0 none, 1 question, 2 info, 3 warning, else error

void clv_img_status_set_user_name(GtkWidget *footer, const std::string &name);
std::string clv_img_status_get_user_name(GtkWidget *footer);
void clv_img_status_set_masks(GtkWidget *footer, bool in_use); // else nobody needs the masking name
void clv_img_status_set_masking_name(GtkWidget *footer, const std::string &name);
std::string clv_img_status_get_masking_name(GtkWidget *footer);
void clv_img_status_set_mark(GtkWidget *footer, bool on);
bool clv_img_status_get_mark(GtkWidget *footer);

enum img_status_change {
    IMG_STATUS_USER_NAME = 1,
    IMG_STATUS_MASKING_NAME = 2,
    IMG_STATUS_MARK = 4,
    IMG_STATUS_MARK_RUN = 8, // with Shift: for all pages back to the next one that is marked so already
};
// What the operator has edited since it was set. IMG_STATUS_MARK_RUN is told once.
unsigned clv_img_status_get_changed_mask(GtkWidget *footer);
