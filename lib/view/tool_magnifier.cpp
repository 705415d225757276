#include "view/tool_magnifier.h"

#include "dialog/icon.h"
#include "foundation/lang.h"
#include "view/clv_draw.h"
#include "view/clv_tool.h"

#include <algorithm>
#include <utility>

namespace
{

constexpr int SIDE = 108;                                     // of a new one
constexpr double LARGEST_ZOOM = 1.0 / 16, SMALLEST_ZOOM = 16; // pixels of the image for one of the window

struct magnifier {
    magnifier(GtkWidget *layer, GtkWidget *below, std::function<bool()> its_may_zoom);
    void follow();
    void zoom(double to);
    void pop_up(const GdkEventButton &event);

    const widget_hold below; // the view's own drawing area
    GtkWidget *const box = clv_tool_new(), *const draw = clv_draw_new_sharing(below.get());
    const std::function<bool()> may_zoom;
    double scale = 1;
    gulong handler; // of `below`
};

magnifier::magnifier(GtkWidget *layer, GtkWidget *its_below, std::function<bool()> its_may_zoom)
    : below(hold_widget(its_below)), may_zoom(std::move(its_may_zoom))
{
    clv_tool_put(box, draw);
    gtk_fixed_put(GTK_FIXED(layer), box, 0, 0);
    clv_draw_set_scale(draw, scale);
    // The part that it shows changes with its place, and with that of the page.
    handler = on_event(below.get(), "expose-event", [this](GdkEvent *) { return follow(), false; });
    on_signal(draw, "size-allocate", [this] { follow(); });
    on_event(draw, "button-press-event", [this](GdkEvent *event) {
        if (event->type != GDK_BUTTON_PRESS || event->button.button != 3)
            return false;
        pop_up(event->button);
        return true;
    });
    on_signal(box, "destroy", [this] {
        if (const gulong connected = std::exchange(handler, 0))
            g_signal_handler_disconnect(below.get(), connected);
    });
    gtk_widget_show(draw);
}

// A point of the page that lies below the box is shown where it is. It is the box's left edge at the left end
// of the page, its right edge at the right end, and between them what lies between: so every corner can be
// reached.
void magnifier::follow()
{
    const view_space &space = clv_draw_get_space(below.get());
    const auto part = [](double at, double length, double page) {
        return page > length ? std::clamp(at / (page - length), 0.0, 1.0) * length : length / 2;
    };
    const GdkRectangle &at = box->allocation, &view = below->allocation;
    const double left = at.x - view.x, top = at.y - view.y;
    const double page_width = std::min<double>(view.width, space.full.width / space.scale);
    const double page_height = std::min<double>(view.height, space.full.height / space.scale);
    const double x = part(left - space.left, at.width, page_width);
    const double y = part(top - space.top, at.height, page_height);
    const full_point there = space.to_full(screen_point{left + x, top + y});
    clv_draw_set_offset(draw, std::max(there.x - x * scale, 0.0), std::max(there.y - y * scale, 0.0));
}

void magnifier::zoom(double to)
{
    const widget_hold held = hold_widget(box);
    if ((may_zoom && !may_zoom()) || !gtk_widget_get_parent(box))
        return;
    scale = std::clamp(to, LARGEST_ZOOM, SMALLEST_ZOOM);
    clv_draw_set_scale(draw, scale);
    follow();
}

void magnifier::pop_up(const GdkEventButton &event)
{
    GtkWidget *const menu = gtk_menu_new();
    gtk_menu_attach_to_widget(GTK_MENU(menu), box, nullptr);
    const auto add = [&](const char *label, const char *icon, std::function<void()> chosen) {
        GtkWidget *const item = gtk_image_menu_item_new_with_label(label);
        gtk_image_menu_item_set_image(GTK_IMAGE_MENU_ITEM(item), icon_get(icon));
        gtk_menu_shell_append(GTK_MENU_SHELL(menu), item);
        on_signal(item, "activate", std::move(chosen));
    };
    add(lang_get_string("kvn-menu", "Zoom out"), "zoom_minus", [this] { zoom(scale * 2); });
    add(lang_get_string("kvn-menu", "Zoom 100%"), "zoom121", [this] { zoom(1); });
    add(lang_get_string("kvn-menu", "Zoom in"), "zoom_plus", [this] { zoom(scale / 2); });
    gtk_menu_shell_append(GTK_MENU_SHELL(menu), gtk_separator_menu_item_new());
    add(lang_get_string("common", "Close"), "stop", [this] { gtk_widget_destroy(box); });
    gtk_widget_show_all(menu);
    gtk_menu_popup(GTK_MENU(menu), nullptr, nullptr, nullptr, nullptr, event.button, event.time);
}

} // namespace

void tool_magnifier_new(GtkWidget *layer, GtkWidget *draw, int x, int y, std::function<bool()> may_zoom)
{
    auto *const opened = new magnifier(layer, draw, std::move(may_zoom));
    g_object_set_data_full(G_OBJECT(opened->box), "magnifier", opened,
                           [](gpointer data) { delete static_cast<magnifier *>(data); });
    clv_tool_place(opened->box, {x - SIDE / 2, y - SIDE / 2, SIDE, SIDE});
}
