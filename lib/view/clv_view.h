#pragma once

#include "dialog/clv_status.h"
#include "view/clv_draw.h"
#include "view/view_page.h"
#include "view/view_scripts.h"

// The view in which every window shows a page: the page with its tools, and around it what the window asks
// for: tool bars, a pop-up menu, a tool box, a line with the page's name, and the whole screen for it.
//
//     GtkWidget *view = clv_view_new("MyWindow");
//     clv_view_set_kvn_script_common(view);
//     clv_view_put_image(view, {.file = path, .name = "Page 3"});
//
// Buttons, keys and other programs drive it by commands such as "tool=zoom_plus" (clv_view_command.cpp).
// What it knows of its page is in clv_view_get_page, and its tools in clv_view_get_tool_root.
//
// Signal: "edit_name_changed", when the user edits the name entry.

GType clv_view_get_type();
#define CLV_IS_VIEW(widget) G_TYPE_CHECK_INSTANCE_TYPE((widget), clv_view_get_type())

// Under that name the settings remember which side boxes are open. `tools`: permitted, tool_select_bits.
GtkWidget *clv_view_new(const char *cfg_name = nullptr, unsigned tools = 0);

// ---- the page ----

// From any thread. On others than the GUI's they return at once, and the page shows a moment later. A page
// that comes while another one is being loaded takes its place.
void clv_view_put_preview(GtkWidget *view, view_put_struct put);
void clv_view_put_image(GtkWidget *view, view_put_struct put);
void clv_view_put_place_holder(GtkWidget *view, view_put_struct put); // of a page that has no image yet
void clv_view_put_none(GtkWidget *view);
bool clv_view_busy(GtkWidget *view); // one of them is not on the screen yet. From any thread
// Tools that search the page for papers may not have seen it yet: waits for that, while the windows live on.
// False: it was stopped, or the view has gone.
bool clv_view_wait_for_tools(GtkWidget *view);

// A picture that its window has loaded; null: none. Its files, by which it is zoomed and reloaded, are set
// with each one, before the main loop goes on; null: none.
void clv_view_put_image(GtkWidget *view, std::shared_ptr<clv_img> image, view_kind kind);
void clv_view_set_preview_name(GtkWidget *view, const char *file);
void clv_view_set_image_name(GtkWidget *view, const char *file);

void clv_view_set_image_file(GtkWidget *view, const char *path); // chosen by the user; null changes nothing
bool clv_view_reload(GtkWidget *view, view_kind kind);           // false: it may not, or has no such file
void clv_view_set_logo(GtkWidget *view, view_picture_ptr logo);  // shown while there is no page
void clv_view_cleanup(GtkWidget *view);                          // no page, no name

view_page &clv_view_get_page(GtkWidget *view); // what it shows, and from which files
// A part of the page with all its pixels, in those of the full image, to read codes and text from. Where it
// is not in memory it comes from the file: for threads. Null: there is none.
std::shared_ptr<clv_img> clv_view_get_rectangle(GtkWidget *view, const view_area &area, bool gray);

// ---- its window ----

enum clv_view_policy {
    VIEW_SAYS_IMAGE = 0x1, // loading a preview is called loading the image
    VIEW_SYNCHRON = 0x2,   // moves and zooms with others (clv_draw_set_synchron)
    VIEW_OF_JOB = 0x4,     // has the user's own buttons around it, which work on the current page of the job
};
void clv_view_set_policy(GtkWidget *view, unsigned bits);
void clv_view_set_app(GtkWidget *view, int app); // signal_app: the program that it is a part of
void clv_view_set_cfg_name(GtkWidget *view, const char *name);
// Its window has a row with room for the bar at the top, and shows itself which view is active.
void clv_view_set_place(GtkWidget *view, GtkWidget *top_row);
void clv_view_set_x_y(GtkWidget *view, int columns, int rows); // of its grid: small pages have no side boxes
GdkRectangle clv_view_get_place_on_screen(GtkWidget *view);    // of its page
void clv_view_set_display_preview(GtkWidget *view, bool on);   // in place of the image, while all of it shows
void clv_view_set_lock_reload(GtkWidget *view, bool on);       // zooming may not load the image
void clv_view_set_scan_active(GtkWidget *view, bool on);       // nor while a scan runs; the user is told
void clv_view_set_status_func(GtkWidget *view, clv_status_func status);   // hears "Working" and "Ready"
void clv_view_set_drx_par(GtkWidget *view, std::shared_ptr<drx_par> par); // of the scanner; null: none

// One view of a window is the active one. `focus` hears the position that the user turns to.
void clv_view_set_active(GtkWidget *view, bool active);
void clv_view_set_focus_cb(GtkWidget *view, std::function<void(int image_pos)> focus);
void clv_view_set_focus(GtkWidget *view);                   // as if the user had clicked it
void clv_view_set_image_pos(GtkWidget *view, int position); // of the page shown; -1: none

// ---- around the page ----

constexpr int VIEW_SCRIPT_FILE = 10;
// Shows a tool bar or menu: a view_script, whose item `script` holds. With VIEW_SCRIPT_FILE it is a path.
void clv_view_set_kvn_script(GtkWidget *view, int type, const char *script);
void clv_view_set_kvn_script_common(GtkWidget *view); // the built-in bar for looking at pages
// In which the view hears its commands, and its scripts send them. Set before the scripts; null: none.
void clv_view_set_signal_group(GtkWidget *view, const char *group);
const char *clv_view_get_signal_group(GtkWidget *view);
void clv_view_var_box_set_open(GtkWidget *view, int boxes, bool open); // 1 tools, 2 tool box, 3 both
void clv_view_var_box_keep(GtkWidget *view); // open or not: so they come back with a view of this name
// Whether the tools have something to work on. The view knows; for pages that are not there yet.
void clv_view_set_vr_buttons_sensitive(GtkWidget *view, bool on);
void clv_view_set_image_version(GtkWidget *view, int version); // above 0: there are changes to undo

// The line below the page. In classic mode the view writes it: name, loading, errors.
void clv_view_set_kvn_classic(GtkWidget *view, bool on);
void clv_view_set_name(GtkWidget *view, const char *name);                     // in classic mode; null: none
void clv_view_set_selected(GtkWidget *view, const char *text, bool highlight); // in others; null: none
void clv_view_set_n_m(GtkWidget *view, int n, int m);                          // "3/7"; 0: nothing
void clv_view_status_del(GtkWidget *view);                                     // for good
// The entry for the user's own name of the page.
void clv_view_edit_del(GtkWidget *view); // for good
void clv_view_edit_set(GtkWidget *view, const char *text);
std::string clv_view_edit_get(GtkWidget *view); // from now on it has not changed
void clv_view_edit_active(GtkWidget *view, bool on);

// ---- commands ----

int clv_view_cmd_do_msg(GtkWidget *view, const char *message); // "tool=rectangle&OnOff=on". 0, or 1: refused
void clv_view_set_accel_keys(GtkWidget *view, GtkAccelGroup *keys); // the view's keys work in that window
bool clv_view_fullscreen_open(GtkWidget *view);
void clv_view_fullscreen_move(GtkWidget *from,
                              GtkWidget *to); // if the one has the whole screen, the other gets it

// False: it may not now. The part in the middle stays there.
bool clv_view_zoom_plus(GtkWidget *view);
bool clv_view_zoom_org(GtkWidget *view);
bool clv_view_zoom_minus(GtkWidget *view);
bool clv_view_zoom_x_fit(GtkWidget *view);
bool clv_view_zoom_y_fit(GtkWidget *view);
bool clv_view_zoom_full_fit(GtkWidget *view);
void clv_view_set_fit(GtkWidget *view, int fit); // clv_fit

// Each asks the image manager to make the page anew ("signal-kvn-virtual-rescan-confirm"), which takes the
// turn from here, once. What is drawn on the page is turned with it, and not applied. 0: it has begun.
int clv_view_rotate(GtkWidget *view, int angle, int scale); // angle / scale degrees, clockwise
int clv_view_mirror(GtkWidget *view, int direction);        // 1 horizontally, 2 vertically
void clv_view_rotate_dialog(GtkWidget *view);
constexpr int VIEW_ROTATION_UNDO = -1000000;
void clv_view_rot_dialog_rotate(GtkWidget *view, int angle); // in 1/global_prop.rotation_scale degrees
page_turn clv_view_take_turn(GtkWidget *view);
// Of the tools, for tool_parlist_flag bits.
tool_parlist clv_view_get_parlist(GtkWidget *view, unsigned flags);
int clv_view_tools_present(GtkWidget *view, unsigned flags); // how many have something to say to that

// ---- its drawing area and tools ----

GtkWidget *clv_view_get_draw_widget(GtkWidget *view); // the ClvDraw
tool_root &clv_view_get_tool_root(GtkWidget *view);
void clv_view_remove_all_tools(GtkWidget *view); // as the user does, who turns to this view
// One that lies there, in pixels of the full image. Sides below 1 become 4.
void clv_view_tool_rect_new(GtkWidget *view, tool_place place);
void clv_view_tool_fill_rect_new(GtkWidget *view, tool_place place);
void clv_view_tool_fill_border_new(GtkWidget *view, tool_place place);

// What many windows ask of them.
inline void clv_view_set_tools(GtkWidget *view, unsigned tools)
{
    clv_draw_set_tools(clv_view_get_draw_widget(view), tools);
}
inline void clv_view_set_active_tool(GtkWidget *view, unsigned tool, bool on = true)
{
    clv_draw_set_active_tool(clv_view_get_draw_widget(view), tool, on);
}
inline int clv_view_get_fit(GtkWidget *view) { return clv_draw_get_fit(clv_view_get_draw_widget(view)); }
inline bool clv_view_if_image_present(GtkWidget *view)
{
    return clv_draw_get_image(clv_view_get_draw_widget(view)) != nullptr;
}
inline std::string clv_view_get_save_str(GtkWidget *view)
{
    return tool_gen_save_str(clv_view_get_tool_root(view));
}
// The tools that a page brings along.
inline void clv_view_set_save_str(GtkWidget *view, const char *mask, bool replace)
{
    tool_set_save_str(clv_view_get_tool_root(view), mask, replace);
}
// Those of a mask that the user has chosen, with the scanner's settings that belong to it.
void clv_view_choose_mask(GtkWidget *view, const char *mask, bool replace);
inline void clv_view_move_left(GtkWidget *view) { clv_draw_move_left(clv_view_get_draw_widget(view)); }
inline void clv_view_move_right(GtkWidget *view) { clv_draw_move_right(clv_view_get_draw_widget(view)); }
inline void clv_view_move_up(GtkWidget *view) { clv_draw_move_up(clv_view_get_draw_widget(view)); }
inline void clv_view_move_down(GtkWidget *view) { clv_draw_move_down(clv_view_get_draw_widget(view)); }
