/*
 * Builds a popup from a layout text, provided that the set has something to show in it. The window
 * gets its name, parent and layout first and then the set, and is placed when it is realized, as
 * its size and the button's place on the screen are needed for that. It ends through the script
 * signal or through a hook that sees every button press in the program.
 */
#include "settings/par_popup.h"

#include "config/kvn_cfg.h"
#include "platform/gui_call.h"
#include "script/signal_command.h"
#include "settings/clv_parbox_top.h"
#include "settings/parbox_layout.h"

#include <algorithm>

namespace
{

// One visible setting is enough. Separators, pages and names that the set does not have count for
// nothing.
bool has_settings(const drx_par &par, const char *layout)
{
    return std::ranges::any_of(parbox_parse_layout(layout), [&par](const parbox_statement &statement) {
        const drx_par_entry *entry =
            statement.command == PARBOX_CMD_SETTING ? drx_par_get_entry(par, statement.text) : nullptr;
        return entry && entry->visible;
    });
}

GdkRectangle place_on_screen(GtkWidget *widget)
{
    GtkAllocation at;
    gtk_widget_get_allocation(widget, &at);
    // A widget with a GDK window of its own starts at that window's origin. One without is drawn
    // in its parent's window, and its allocation is the offset there.
    if (gtk_widget_get_has_window(widget))
        at.x = at.y = 0;
    if (GdkWindow *window = gtk_widget_get_window(widget))
        gdk_window_get_root_coords(window, at.x, at.y, &at.x, &at.y);
    return at;
}

// Below the button, or above it where there is more room. What is higher than that gets a scroll bar.
void place(GtkWidget *window, GtkWidget *button, const std::shared_ptr<drx_par> &par)
{
    constexpr int FRAME = 32; // of the window manager
    const GdkRectangle at = place_on_screen(button);
    GdkScreen *screen = gtk_widget_get_screen(button);
    GdkRectangle monitor;
    gdk_screen_get_monitor_geometry(screen, gdk_screen_get_monitor_at_point(screen, at.x, at.y), &monitor);
    // With a monitor of 1080 lines from 0 and a button of 30 at 900, there is room for 868 above
    // and 118 below. A popup of 300 then goes above, to 900 - 300 - 32 = 568.
    const int above = at.y - monitor.y - FRAME, below = monitor.y + monitor.height - at.y - at.height - FRAME;

    GtkRequisition size;
    gtk_widget_size_request(window, &size);
    const bool is_below = size.height <= below || below >= above;
    if (const int room = is_below ? below : above; size.height > room) {
        // The flag has to go before the set is handed over again, because rows decide about their
        // scroll bar when they are built.
        clv_parbox_clr_flags(clv_parbox_top_get_parbox(window), PARBOX_NO_SCROLL);
        clv_parbox_top_set(window, par);
        // The height is also stored in `size`, for the move below reckons with it.
        gtk_widget_set_size_request(window, -1, size.height = room);
    }
    // The inner max keeps the upper bound from falling below the lower one, which std::clamp
    // forbids. A popup wider than the monitor starts at its left edge.
    gtk_window_move(GTK_WINDOW(window),
                    std::clamp(at.x, monitor.x, std::max(monitor.x, monitor.x + monitor.width - size.width)),
                    is_below ? at.y + at.height : at.y - size.height - FRAME);
}

// It has not got the keyboard yet, and so cannot lose it.
void go_with_click_elsewhere(GtkWidget *window)
{
    const guint clicked = g_signal_lookup("button-press-event", GTK_TYPE_WIDGET);
    const gulong hook = g_signal_add_emission_hook(
        clicked, 0,
        [](GSignalInvocationHint *, guint, const GValue *values, gpointer popup) -> gboolean {
            // The first value of an emission is the widget that receives it.
            GtkWidget *const at = gtk_widget_get_toplevel(GTK_WIDGET(g_value_get_object(values)));
            if (at != popup && GTK_IS_WINDOW(at) && // neither a menu nor a dialog of its own
                gtk_window_get_window_type(GTK_WINDOW(at)) == GTK_WINDOW_TOPLEVEL &&
                gtk_window_get_transient_for(GTK_WINDOW(at)) != popup)
                gui_post(unless_gone(GTK_WIDGET(popup), [popup] { gtk_widget_destroy(GTK_WIDGET(popup)); }));
            // TRUE keeps the hook for the next click.
            return TRUE;
        },
        window, nullptr);
    // The hook belongs to the signal and not to the window. Left in place, it would go on
    // comparing with a pointer to a widget that is gone.
    on_signal(window, "destroy", [clicked, hook] { g_signal_remove_emission_hook(clicked, hook); });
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
    gtk_window_set_focus_on_map(GTK_WINDOW(window), FALSE); // the keys stay with the pages
    go_with_click_elsewhere(window);
    kvn_script_signal_follow(window,
                             {{"signal-stop", [window] { gtk_widget_destroy(window); }}}); // Escape there
    // After the window itself has looked up where it was last time.
    on_signal(window, "realize", unless_gone(beside, [=] { place(window, beside, par); }));
    gtk_widget_show(window);
    return window;
}
