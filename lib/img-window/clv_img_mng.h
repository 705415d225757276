#pragma once

#include "dialog/clv_status.h"
#include "dialog/widget_class.h"
#include "imgmng/img_names.h"
#include "imgmng/img_place.h"
#include "imgmng/img_position.h"
#include "imgmng/img_store.h"

#include <memory>
#include <string>

// The image manager: the pages of the open job, up to 15 at a time, of which one is the current page. What
// enters the job through lib/imgmng appears here by itself. Buttons, keys and scripts drive it by signals
// (clv_img_mng_signals.cpp); the functions are for the window around it.

GType clv_img_mng_get_type();
GtkWidget *clv_img_mng_new(int columns, int rows); // of the first start; the settings keep what is chosen

// Opens the job of that capture directory, at its last page; null: none. False: it cannot be opened, which
// was told, or the user stays with the one before.
bool clv_img_mng_set_capture_path(GtkWidget *manager, const char *path);
// Before its window or its job closes: what was typed is stored, and the pages get all that they still get,
// such as their bar codes. False: the user stays, since that cannot be done, or he has stopped it.
bool clv_img_mng_leave(GtkWidget *manager);
void clv_img_mng_remind(GtkWidget *manager); // the user of what is wrong with the job, once it is open
void clv_img_mng_stop(GtkWidget *manager);   // what works on its pages, and waits for its end
std::shared_ptr<img_store> clv_img_mng_get_store(GtkWidget *manager); // null: no job is open
std::shared_ptr<img_names> clv_img_mng_get_names(GtkWidget *manager); // the same; for any thread
// That the next page goes on from, for an img_mng_put_mode; empty: none.
std::string clv_img_mng_get_next_user_name(GtkWidget *manager, const img_place &place);

// Who asks for a page has done with the one before: the next one is shown, whatever was typed a moment ago.
void clv_img_mng_expect_page(GtkWidget *manager);
bool clv_img_mng_busy(GtkWidget *manager);       // something works on the pages of its job
bool clv_img_mng_views_busy(GtkWidget *manager); // a picture is not on the screen yet
void clv_img_mng_set_status_func(GtkWidget *manager, clv_status_func status); // else the status widget

int clv_img_mng_get_image_pos(GtkWidget *manager); // of the current page, from 1; 0: there is none
int clv_img_mng_get_list_pos(GtkWidget *manager);  // its slot in the page list; 0: there is none
int clv_img_mng_images_avail(GtkWidget *manager);

// Where the next pages go, whoever brings them: at the current page. But none that has just come is replaced
// by the next ones, unless the user turns to it. `mode` 0: as the manager is set.
img_place clv_img_mng_get_place(GtkWidget *manager, int mode = 0);
// For who brings them now: on which side of the first page they are inserted, the user is asked. False: he
// has changed his mind.
bool clv_img_mng_ask_place(GtkWidget *manager, img_place &place);
// What the status line says of it, which pages on the whole screen hide. Empty: nothing.
void clv_img_mng_tell_next(GtkWidget *manager, const std::string &text);

// These tell the user that the manager is busy, and then return false. 0: as many pages as are on show.
bool clv_img_mng_move_forward(GtkWidget *manager, int pages);
bool clv_img_mng_move_back(GtkWidget *manager, int pages);
bool clv_img_mng_move_pos1(GtkWidget *manager);
bool clv_img_mng_move_end(GtkWidget *manager);
bool clv_img_mng_move_goto(GtkWidget *manager, int position);        // the nearest there is
bool clv_img_mng_set_x_y(GtkWidget *manager, int columns, int rows); // below 1: changes nothing
bool clv_img_mng_change_windows(GtkWidget *manager);                 // asks for them
void clv_img_mng_set_display_preview(GtkWidget *manager, bool on);   // in place of full images; kept

int clv_img_mng_get_mode(GtkWidget *manager);       // where the next pages go: an img_mng_put_mode
bool clv_img_mng_del(GtkWidget *manager, bool ask); // the current page
