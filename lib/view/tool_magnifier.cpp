#include "view/tool_magnifier.h"

#include "dialog/icon.h"
#include "foundation/lang.h"
#include "view/clv_draw.h"
#include "view/clv_tool.h"

#include <algorithm>
#include <utility>

namespace
{

constexpr int LEAST = 108;                                    // a side of a new one
constexpr double LARGEST_ZOOM = 1.0 / 16, SMALLEST_ZOOM = 16; // pixels of the image for one of the window

struct magnifier {
    magnifier(GtkWidget *layer, GtkWidget *below, std::function<bool()> its_may_zoom);
    void follow();
    void zoom(double to);
    void make_menu();

    const widget_hold below; // the view's own drawing area
    GtkWidget *const box = clv_tool_new(), *const draw = clv_draw_new_sharing(below.get());
    GtkWidget *menu = nullptr; // null: not needed yet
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
        if (!menu)
            make_menu();
        gtk_menu_popup(GTK_MENU(menu), nullptr, nullptr, nullptr, nullptr, 3, event->button.time);
        return true;
    });
    on_signal(box, "destroy", [this] {
        if (g_signal_handler_is_connected(below.get(), handler))
            g_signal_handler_disconnect(below.get(), handler);
    });
    gtk_widget_show(draw);
}

// One point of the page that lies below the box is shown where it is: at the left end of the page that at the
// box's left edge, at the right end that at its right edge, and between them one in proportion. So every
// corner can be reached.
void magnifier::follow()
{
    const view_space &space = clv_draw_get_space(below.get());
    const GdkRectangle &at = box->allocation, &view = below->allocation;
    const auto share = [](double begin, double length, double page) {
        return page > length ? std::clamp(begin / (page - length), 0.0, 1.0) : 0.5;
    };
    const int left = at.x - view.x, top = at.y - view.y;
    const GdkRectangle &layer = gtk_widget_get_parent(box)->allocation; // which may have become smaller
    if ((left > 0 && left + at.width > layer.width) || (top > 0 && top + at.height > layer.height))
        clv_tool_place(box, {left, top, at.width, at.height});
    const double x =
        share(left - space.left, at.width, std::min<double>(view.width, space.full.width / space.scale));
    const double y =
        share(top - space.top, at.height, std::min<double>(view.height, space.full.height / space.scale));
    const full_point there = space.to_full(screen_point{left + x * at.width, top + y * at.height});
    clv_draw_set_offset(draw, std::max(there.x - x * draw->allocation.width * scale, 0.0),
                        std::max(there.y - y * draw->allocation.height * scale, 0.0));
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

void magnifier::make_menu()
{
    menu = gtk_menu_new();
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
}

} // namespace

void tool_magnifier_new(GtkWidget *layer, GtkWidget *draw, int x, int y, std::function<bool()> may_zoom)
{
    auto *const opened = new magnifier(layer, draw, std::move(may_zoom));
    g_object_set_data_full(G_OBJECT(opened->box), "magnifier", opened,
                           [](gpointer data) { delete static_cast<magnifier *>(data); });
    const int width = std::max(layer->allocation.width / 3, LEAST),
              height = std::max(layer->allocation.height / 3, LEAST);
    clv_tool_place(opened->box, {x - width / 2, y - height / 2, width, height});
}
