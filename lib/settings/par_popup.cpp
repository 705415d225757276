#include "settings/par_popup.h"

#include "config/kvn_cfg.h"
#include "settings/clv_parbox_top.h"
#include "settings/parbox_layout.h"

#include <algorithm>

namespace
{

bool has_settings(const drx_par &par, const char *layout)
{
    return std::ranges::any_of(parbox_parse_layout(layout), [&par](const parbox_statement &statement) {
        const drx_par_entry *entry =
            statement.command == PARBOX_CMD_SETTING ? drx_par_get_entry(par, statement.text) : nullptr;
        return entry && entry->visible;
    });
}

// Below the button, or above it where the screen ends.
void place(GtkWidget *window, GtkWidget *button)
{
    if (!gtk_widget_get_window(button))
        return;
    GtkAllocation at;
    gtk_widget_get_allocation(button, &at);
    if (gtk_widget_get_has_window(button))
        at.x = at.y = 0;
    int x, y;
    gdk_window_get_root_coords(gtk_widget_get_window(button), at.x, at.y, &x, &y);

    GtkRequisition size;
    gtk_widget_size_request(window, &size);
    GdkScreen *screen = gtk_widget_get_screen(button);
    GdkRectangle monitor;
    gdk_screen_get_monitor_geometry(
        screen, gdk_screen_get_monitor_at_window(screen, gtk_widget_get_window(button)), &monitor);
    const int below = y + at.height, above = y - size.height;
    gtk_window_move(GTK_WINDOW(window),
                    std::max(monitor.x, std::min(x, monitor.x + monitor.width - size.width)),
                    below + size.height <= monitor.y + monitor.height || above < monitor.y ? below : above);
}

} // namespace

GtkWidget *par_popup_new(GtkWidget *beside, const par_popup &popup, const std::shared_ptr<drx_par> &par)
{
    if (!par || !has_settings(*par, popup.layout))
        return nullptr;
    GtkWidget *window = clv_parbox_top_new(PARBOX_ONLY_LISTED | PARBOX_HIDE_ALL | PARBOX_NO_SCROLL |
                                           PARBOX_FIXED_SIZE | PARBOX_HIDE_SEARCH),
              *top = gtk_widget_get_toplevel(beside);
    clv_parbox_top_set_policy(window, PARBOX_TOP_CLOSE_ON_FOCUS_OUT | PARBOX_TOP_IGNORE_MODES);
    gtk_widget_set_name(window, kvn_cfg_build_name({gtk_widget_get_name(top), popup.name}).c_str());
    gtk_window_set_title(GTK_WINDOW(window), popup.title);
    if (GTK_IS_WINDOW(top)) {
        gtk_window_set_transient_for(GTK_WINDOW(window), GTK_WINDOW(top));
        gtk_window_set_destroy_with_parent(GTK_WINDOW(window), TRUE);
    }
    clv_parbox_set_layout(clv_parbox_top_get_parbox(window), popup.layout);
    clv_parbox_top_set(window, par);
    on_signal(window, "realize", [window, beside = hold_widget(beside)] { place(window, beside.get()); });
    gtk_widget_show(window);
    return window;
}
