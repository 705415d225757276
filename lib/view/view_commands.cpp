/*
 * Turns a constant table of names and view functions into signal commands, each of which asks for
 * the current view when it runs and fails when there is none or the function returns false.
 */
#include "view/view_commands.h"

#include "script/signal_command.h"
#include "view/clv_view.h"

namespace
{

constexpr struct {
    const char *name;
    bool (*act)(GtkWidget *view);
} COMMANDS[] = {
    {"-zomm-minus", clv_view_zoom_minus},
    {"-zomm-org", clv_view_zoom_org},
    {"-zomm-plus", clv_view_zoom_plus},
    {"-zomm-x-fit", clv_view_zoom_x_fit},
    {"-zomm-y-fit", clv_view_zoom_y_fit},
    {"-zomm-full-fit", clv_view_zoom_full_fit},
    {"-image-left", [](GtkWidget *view) { return clv_view_move_left(view), true; }},
    {"-image-right", [](GtkWidget *view) { return clv_view_move_right(view), true; }},
    {"-image-up", [](GtkWidget *view) { return clv_view_move_up(view), true; }},
    {"-image-down", [](GtkWidget *view) { return clv_view_move_down(view), true; }},
};

} // namespace

std::vector<signal_command> view_commands(const std::string &prefix, std::function<GtkWidget *()> view)
{
    std::vector<signal_command> all;
    // `row` lies in the constant table, so the stored function may refer to it after the loop;
    // `view` is copied, because the commands outlive this call.
    for (const auto &row : COMMANDS)
        all.emplace_back(prefix + row.name, BESIDE_ANYTHING, [view, &row] {
            GtkWidget *const now = view();
            return now && row.act(now) ? 0 : signal_fails("there is no picture that can be shown so");
        });
    return all;
}
