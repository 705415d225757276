/*
 * Places a magnifier over a large page and works it with synthetic events, as a user would with
 * the mouse. The class view owns the window and finds the magnifier and the drawing area inside
 * it. A test moves the real pointer, sends events that carry its position, lets GTK settle in
 * run(), and then reads the place of the box and the part of the page it shows. A display is
 * needed for this.
 */
#include "view/tool_magnifier.h"

#include "dialog/user.h"
#include "view/clv_draw.h"
#include "view/clv_tool.h"
#include "view/tool.h"

#include <array>
#include <gtest/gtest.h>

namespace
{

// A page of 4000 x 2000 pixels in a view of 400 x 400, with a magnifier.
class view
{
public:
    // The widgets exist before the body runs, through the initialisers of the members. The window
    // is shown and settled before the magnifier is made, so that the drawing area has its size by
    // then. The callback keeps a pointer to this object, so a view must not be copied or moved.
    view()
    {
        gtk_window_set_decorated(GTK_WINDOW(window), FALSE);
        gtk_widget_set_size_request(draw, 400, 400);
        gtk_fixed_put(GTK_FIXED(layer), draw, 0, 0);
        gtk_container_add(GTK_CONTAINER(window), layer);
        clv_draw_put_image(draw, {view_picture_new(clv_img_new(4000, 2000, CLV_IMG_GRAY))});
        gtk_widget_show_all(window);
        run();
        tool_magnifier_new(layer, draw, 200, 200, [this] { return may_zoom; });
        box = find_widget(layer, [](GtkWidget *one) { return bool(CLV_IS_TOOL(one)); });
        // The search starts at the box, so it finds the drawing area of the magnifier and not the
        // one of the page.
        inner = find_widget(box, [](GtkWidget *one) { return bool(CLV_IS_DRAW(one)); });
        run();
    }
    ~view() { gtk_widget_destroy(window); }

    static void run()
    {
        // Handling events can ask for drawing, and drawing can cause new events. Three rounds let
        // such a chain come to rest.
        for (int i = 0; i < 3; ++i) {
            while (gtk_events_pending())
                gtk_main_iteration();
            gdk_window_process_all_updates();
        }
    }
    void choose(const char *entry)
    {
        button(inner, GDK_BUTTON_PRESS, 3);
        GtkWidget *menu = GTK_WIDGET(gtk_menu_get_for_attach_widget(box)->data);
        // The label is only the child of the menu entry; the entry itself has to be activated.
        GtkWidget *item = gtk_widget_get_parent(find_label(menu, entry));
        gtk_menu_shell_activate_item(GTK_MENU_SHELL(menu), item, TRUE);
        run();
    }
    static void button(GtkWidget *widget, GdkEventType type, guint number)
    {
        GdkEvent *event = gdk_event_new(type);
        // gdk_event_free gives up a reference to the window, so the event needs one of its own.
        event->button.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(widget)));
        // A motion event has no button number and holds other data in that place.
        if (type != GDK_MOTION_NOTIFY)
            event->button.button = number;
        int x, y;
        // The event carries the true position of the pointer, so point() has to come first. Only
        // the root coordinates are filled in.
        gdk_display_get_pointer(gdk_display_get_default(), nullptr, &x, &y, nullptr);
        (type == GDK_MOTION_NOTIFY ? event->motion.x_root : event->button.x_root) = x;
        (type == GDK_MOTION_NOTIFY ? event->motion.y_root : event->button.y_root) = y;
        gtk_main_do_event(event);
        gdk_event_free(event);
    }
    void point(int x, int y) // in the view
    {
        int left, top;
        gdk_window_get_origin(gtk_widget_get_window(draw), &left, &top);
        gdk_display_warp_pointer(gdk_display_get_default(), gdk_screen_get_default(), left + x, top + y);
        run();
    }
    void drag(int from_x, int from_y, int to_x, int to_y)
    {
        point(from_x, from_y);
        button(box, GDK_MOTION_NOTIFY, 0);
        button(box, GDK_BUTTON_PRESS, 1);
        point(to_x, to_y);
        button(box, GDK_MOTION_NOTIFY, 0);
        button(box, GDK_BUTTON_RELEASE, 1);
        run();
    }
    // Refers to the live allocation, so it shows the new place after each run().
    const GdkRectangle &place() { return box->allocation; }
    const view_space &shown() { return clv_draw_get_space(inner); }

    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *layer = gtk_fixed_new(), *draw = clv_draw_new();
    GtkWidget *box, *inner;
    bool may_zoom = true;
};

} // namespace

TEST(tool_magnifier, every_corner_of_the_page_can_be_reached)
{
    view view;
    // 400 / 3 gives 133, so the box starts at 200 - 66 = 134.
    constexpr int SIDE = 400 / 3; // of the magnifier
    EXPECT_EQ(view.place().x, 200 - SIDE / 2);
    EXPECT_NEAR(view.shown().offset_x, 1950, 10); // the middle, pixel for pixel
    view.drag(200, 200, -50, 200);                // it stops at the edge
    EXPECT_EQ(view.place().x, 0);
    EXPECT_EQ(view.shown().offset_x, 0);
    view.drag(50, 200, 399, 399);
    EXPECT_EQ(view.place().x, 400 - SIDE);
    // The picture inside is 8 pixels narrower than the box, 125 in all. At the right edge it
    // starts at 3875 and thus ends exactly with the page at 4000.
    EXPECT_EQ(view.shown().offset_x, 4000 - SIDE + 8);
    EXPECT_EQ(view.shown().offset_y, 2000 - SIDE + 8);
    GtkAllocation smaller{0, 0, 300, 300}; // the window: it must stay in reach
    gtk_widget_size_allocate(view.layer, &smaller);
    gtk_widget_queue_draw(view.draw);
    view.run();
    EXPECT_EQ(view.place().x, 300 - SIDE);
    view.drag(250, 250, 399, 399);
    // Presses one pixel inside the left border, at 268, and pulls it to 192. The right side stays
    // at 400, so the width becomes about 208.
    view.drag(400 - SIDE + 1, 350, 192, 350); // its left border
    EXPECT_NEAR(view.place().width, 208, 2);
    EXPECT_EQ(view.place().x + view.place().width, 400);
}

TEST(tool_magnifier, it_zooms_within_bounds_and_not_while_scanning)
{
    view view;
    // The scale counts page pixels for each pixel shown. Five halvings from 1 would give 1/32, but
    // it stops at 1/16.
    for (int i = 0; i < 5; ++i)
        view.choose("Zoom in");
    EXPECT_EQ(view.shown().scale, 1.0 / 16);
    view.may_zoom = false;
    view.choose("Zoom 100%");
    EXPECT_EQ(view.shown().scale, 1.0 / 16);
    view.may_zoom = true;
    view.choose("Zoom 100%");
    view.choose("Zoom out");
    EXPECT_EQ(view.shown().scale, 2);
    view.choose("Close");
    EXPECT_FALSE(find_widget(view.layer, [](GtkWidget *one) { return bool(CLV_IS_TOOL(one)); }));
    // The box and what it held are gone now, so only the layer and the page may still be used.
    clv_draw_set_fit(view.draw, FIT_WIDTH); // nothing follows it any more
    view::run();
}

TEST(tool_magnifier, what_covers_the_page_covers_it_there_too)
{
    view now;
    // Reads back one pixel near the middle of the magnifier. The colour is copied before the
    // pixbuf that holds it is released.
    const auto pixel = [&now] {
        GdkPixbuf *const shot = gdk_pixbuf_get_from_drawable(nullptr, gtk_widget_get_window(now.inner),
                                                             nullptr, 60, 60, 0, 0, 1, 1);
        const guchar *const at = gdk_pixbuf_get_pixels(shot);
        const std::array<int, 3> color{at[0], at[1], at[2]};
        g_object_unref(shot);
        return color;
    };
    // On a gray page red and green are equal, whatever the brightness.
    EXPECT_EQ(pixel()[1], pixel()[0]);
    tool_set_save_str(clv_draw_get_tool_root(now.draw),
                      "size fit=2 w=4000 h=2000;tool fill x=0 y=0 w=4000 h=2000 color=#ff0000;", true);
    view::run();
    EXPECT_EQ(pixel(), (std::array{255, 0, 0}));
}
