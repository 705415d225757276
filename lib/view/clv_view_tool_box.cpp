#include "view/clv_view_members.h"

// The tool box beside the page, and magnifiers on it.

void clv_view::build_tool_box() {}
void clv_view::set_tool_box_script(bool, const char *) {}
void clv_view::show_tool_box_states() {}
void clv_view::open_magnifier(screen_point) {}

void clv_view_set_app(GtkWidget *view, int app)
{
    view_of(view).app = app;
    view_of(view).show_side_boxes();
}

void clv_view_set_drx_par(GtkWidget *view, std::shared_ptr<drx_par> par)
{
    tool_root_set_drx_par(clv_view_get_tool_root(view), std::move(par));
}
