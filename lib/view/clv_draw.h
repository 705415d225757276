#pragma once

#include "dialog/widget_class.h"
#include "view/tool.h"
#include "view/view_picture.h"

#include <functional>

// The surface on which every window shows a page: the picture, scaled to the window, and the tools over it.
// Mouse events go to the tools; what is left of them moves the page.

enum clv_fit { FIT_ZOOM = 1, FIT_WINDOW = 2, FIT_WIDTH = 3, FIT_HEIGHT = 4 };

GType clv_draw_get_type();
#define CLV_IS_DRAW(widget) G_TYPE_CHECK_INSTANCE_TYPE((widget), clv_draw_get_type())

GtkWidget *clv_draw_new(unsigned tools = 0); // permitted ones: tool_select_bits
// Shows the picture that the other one shows, at a zoom of its own, without tools: a magnifier.
GtkWidget *clv_draw_new_sharing(GtkWidget *draw);

// ---- the picture ----

struct clv_draw_page {
    view_picture_ptr picture; // null: none
    view_size full = {};      // of the page's full image; 0: as large as the picture
    int dpi = 0;              // of that image; 0: as the picture's file says
    bool is_new = true;       // another page, or another version of it: tools that find things look again
};
void clv_draw_put_image(GtkWidget *draw, const clv_draw_page &page);
// Another page is on its way, of this size and resolution; `shown` is the size of its picture. Whatever is
// drawn from now on lies on that page, though the last one stays on the screen until the picture has come.
void clv_draw_expect_page(GtkWidget *draw, view_size full, view_size shown, int dpi = 0);
void clv_draw_set_logo(GtkWidget *draw, view_picture_ptr logo); // shown while there is no page
void clv_draw_set_message(GtkWidget *draw, const char *text);   // in place of the page; null: none
const view_picture_ptr &clv_draw_get_image(GtkWidget *draw);    // null: none
constexpr int DRAW_DETAILS = 1200;                              // pixels of the longer side
// What the zoom and the tools ask of the picture.
enum clv_draw_need {
    DRAW_NEEDS_MORE,    // pixels, as the window could show more of the page than there are
    DRAW_NEEDS_ALL,     // of them: for a magnifier
    DRAW_NEEDS_LESS,    // the page was fitted to the window
    DRAW_NEEDS_DETAILS, // for tools that look at it: DRAW_DETAILS, however small the window is
};
void clv_draw_set_need_func(GtkWidget *draw, std::function<void(clv_draw_need need)> ask);

// ---- the part on show ----

void clv_draw_set_fit(GtkWidget *draw, int fit); // others than 2 to 4 stand for the zoom of 1
int clv_draw_get_fit(GtkWidget *draw);
// Pixels of the full image for one of the window. The point keeps its place; without one, the middle does.
void clv_draw_set_scale(GtkWidget *draw, double scale, const screen_point *around = nullptr);
void clv_draw_set_offset(GtkWidget *draw, double x, double y); // of the full image; negative ones stay
const view_space &clv_draw_get_space(GtkWidget *draw);
void clv_draw_set_direction(GtkWidget *draw, int direction);

// Half a window further; and to a corner.
void clv_draw_move_left(GtkWidget *draw);
void clv_draw_move_right(GtkWidget *draw);
void clv_draw_move_up(GtkWidget *draw);
void clv_draw_move_down(GtkWidget *draw);
void clv_draw_move_left_top(GtkWidget *draw);
void clv_draw_move_right_top(GtkWidget *draw);
void clv_draw_move_left_button(GtkWidget *draw); // the bottom
void clv_draw_move_right_button(GtkWidget *draw);

// Moves and zooms together with all others that do, while the user has that switched on ("signal-draw-cmd").
void clv_draw_set_synchron(GtkWidget *draw, bool takes_part);
// Told when it shows another part, or another zoom, because one of them does.
void clv_draw_set_followed_func(GtkWidget *draw, std::function<void()> tell);

// ---- tools ----

tool_root &clv_draw_get_tool_root(GtkWidget *draw);
void clv_draw_set_tools(GtkWidget *draw, unsigned tools); // permits more
unsigned clv_draw_get_tools(GtkWidget *draw);
// What a press does from now on. The automatic splits and the entire image are there, or not, at once.
void clv_draw_set_active_tool(GtkWidget *draw, unsigned tool, bool on = true);
unsigned clv_draw_get_active_tool(GtkWidget *draw);
void clv_draw_set_one_tool(GtkWidget *draw, unsigned tool); // for the next press only; 0: none
void clv_draw_set_busy(GtkWidget *draw, bool busy);         // another page is on its way: presses do nothing
// Told what a press does now, a tool_select_bits, and whenever that changes. Null: nobody.
void clv_draw_set_mode_func(GtkWidget *draw, std::function<void(unsigned mode)> tell);
// Opens a magnifier where the user has pressed for one.
void clv_draw_set_magnifier_func(GtkWidget *draw, std::function<void(screen_point at)> open);
// With what the rescan of such a file needs besides.
tool_parlist clv_draw_get_parlist(GtkWidget *draw, unsigned flags);
