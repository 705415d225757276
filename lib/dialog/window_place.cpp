#include "dialog/window_place.h"

#include "config/kvn_env.h"

#include <algorithm>
#include <string>

namespace
{

std::string key(GtkWidget *window, const std::string &name)
{
    return std::string(gtk_widget_get_name(window)) + "." + name;
}

} // namespace

void window_place_restore(GtkWidget *window, const char *position, int width, int height)
{
    const auto get = [&](const std::string &name, int otherwise = 0) {
        return kvn_env_cfg_get_int(key(window, name).c_str(), otherwise);
    };
    GtkWindow *top = GTK_WINDOW(window);
    const int kept_width = get("width"), kept_height = get("height");
    if (kept_width < 1 || kept_height < 1) {
        gtk_window_set_position(top, GTK_WIN_POS_CENTER);
        if (width > 0 && height > 0)
            gtk_window_resize(top, width, height);
        return;
    }
    const GdkScreen *screen = gtk_widget_get_screen(window);
    const int screen_width = gdk_screen_get_width(const_cast<GdkScreen *>(screen)),
              screen_height = gdk_screen_get_height(const_cast<GdkScreen *>(screen));
    const int shown_width = std::min(kept_width, screen_width),
              shown_height = std::min(kept_height, screen_height);
    // A screen may have gone since.
    gtk_window_move(top, std::clamp(get(std::string(position) + "_x"), 0, screen_width - shown_width),
                    std::clamp(get(std::string(position) + "_y"), 0, screen_height - shown_height));
    if (gtk_window_get_resizable(top))
        gtk_window_resize(top, shown_width, shown_height);
    if (get("maximized"))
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
