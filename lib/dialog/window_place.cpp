#include "dialog/window_place.h"

#include "config/kvn_env.h"

#include <algorithm>
#include <string>
#include <utility>

namespace
{

constexpr int FRAME = 30; // above a window, by the window manager

std::string key(GtkWidget *window, const std::string &name)
{
    return std::string(gtk_widget_get_name(window)) + "." + name;
}

} // namespace

void window_place_restore(GtkWidget *window, const char *position, GtkRequisition first,
                          GtkRequisition otherwise)
{
    const auto get = [&](const std::string &name, int value) {
        return kvn_env_cfg_get_int(key(window, name).c_str(), value);
    };
    GdkScreen *screen = gtk_widget_get_screen(window); // another than last time, perhaps
    const int most_x = gdk_screen_get_width(screen), most_y = gdk_screen_get_height(screen);
    const int maximized = get("maximized", 0),
              x = get(std::string(position) + "_x", (most_x - first.width) / 2),
              y = get(std::string(position) + "_y", (most_y - first.height) / 2),
              width = get("width", first.width), height = get("height", first.height);
    GtkWindow *top = GTK_WINDOW(window);
    if (!KVN_ENV.cfg || width < 1 || height < 1) {
        gtk_window_set_position(top, GTK_WIN_POS_CENTER);
        gtk_window_resize(top, otherwise.width, otherwise.height);
        return;
    }
    GtkRequisition needed; // perhaps more than the last time
    gtk_widget_size_request(window, &needed);
    const int shown_width = std::min(std::max(width, needed.width), most_x),
              shown_height = std::min(std::max(height, needed.height), most_y);
    gtk_window_move(top, std::clamp(x, 0, most_x - shown_width),
                    std::clamp(y, 0, std::max(most_y - shown_height - FRAME, 0)));
    gtk_window_resize(top, shown_width, shown_height);
    if (maximized)
        gtk_window_maximize(top);
}

void window_place_keep(GtkWidget *window, const char *position)
{
    if (!gtk_widget_get_visible(window) || !gtk_widget_get_window(window))
        return;
    const auto set = [&](const std::string &name, int value) {
        kvn_env_cfg_set_int(key(window, name).c_str(), value);
    };
    const bool maximized = gdk_window_get_state(gtk_widget_get_window(window)) & GDK_WINDOW_STATE_MAXIMIZED;
    set("maximized", maximized);
    if (maximized)
        return;
    int x, y, width, height;
    gtk_window_get_position(GTK_WINDOW(window), &x, &y);
    gtk_window_get_size(GTK_WINDOW(window), &width, &height);
    set(std::string(position) + "_x", x);
    set(std::string(position) + "_y", y);
    set("width", width);
    set("height", height);
}

void window_place_at_user(GtkWidget *window)
{
    GdkEvent *event = gtk_get_current_event();
    const bool by_key = event && (event->type == GDK_KEY_PRESS || event->type == GDK_KEY_RELEASE);
    if (event)
        gdk_event_free(event);
    gtk_window_set_position(GTK_WINDOW(window), by_key ? GTK_WIN_POS_CENTER_ON_PARENT : GTK_WIN_POS_MOUSE);
}

void window_place_beside(GtkWidget *window, const GdkRectangle &seen)
{
    GdkScreen *const screen = gtk_widget_get_screen(window);
    GdkRectangle room, best = {};
    gdk_screen_get_monitor_geometry(
        screen, gdk_screen_get_monitor_at_point(screen, seen.x + seen.width / 2, seen.y + seen.height / 2),
        &room);
    GtkRequisition size;
    gtk_widget_size_request(window, &size);
    if (int width, height; gtk_window_get_resizable(GTK_WINDOW(window))) {
        gtk_window_get_size(GTK_WINDOW(window), &width, &height);
        size = {std::max(size.width, width), std::max(size.height, height)};
    }
    gtk_window_get_position(GTK_WINDOW(window), &best.x, &best.y);
    const auto covers = [&](const GdkRectangle &at) {
        GdkRectangle both;
        return gdk_rectangle_intersect(&at, &seen, &both) ? both.width * both.height : 0;
    };
    best.width = size.width;
    best.height = size.height + FRAME;
    const int x = seen.x + (seen.width - best.width) / 2, y = seen.y + (seen.height - best.height) / 2;
    for (const auto &[left, top] : {std::pair(seen.x + seen.width, y), std::pair(seen.x - best.width, y),
                                    std::pair(x, seen.y + seen.height), std::pair(x, seen.y - best.height)}) {
        const GdkRectangle there = {std::clamp(left, room.x, room.x + std::max(room.width - best.width, 0)),
                                    std::clamp(top, room.y, room.y + std::max(room.height - best.height, 0)),
                                    best.width, best.height};
        if (covers(there) < covers(best))
            best = there;
    }
    gtk_window_move(GTK_WINDOW(window), best.x, best.y);
}
