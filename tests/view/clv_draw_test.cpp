/*
 * Checks how the drawing area places a page, zooms, scrolls and lets tools be drawn, using a real
 * window and made-up mouse events. A page_window holds one area of 400 by 300; a test puts a
 * picture in it, drags with the mouse and then looks at the area's view_space, at the saved text
 * of the tools or at single pixels. Events are delivered at once, but painting waits for the main
 * loop, so settle has to run before a pixel is read.
 */
#include "view/clv_draw.h"

#include "dialog/user.h"

#include <gmock/gmock.h>

#include <cstring>

namespace
{

view_picture_ptr picture_of(int width, int height, uint8_t gray = 100)
{
    // A gray of 100 is 0x64 in red, green and blue, so a pixel of 0x646464 in the tests is bare
    // page with nothing drawn over it.
    auto image = clv_img_new(width, height, CLV_IMG_RGB);
    std::memset(image->pixels.get(), gray, image->data_size());
    return view_picture_new(image);
}

// A drawing area on the screen, and a hand at the mouse.
struct page_window {
    explicit page_window(int width = 400, int height = 300)
    {
        // Window managers leave a popup alone, so the area gets the size asked for and the
        // coordinates in the tests hold.
        window = gtk_window_new(GTK_WINDOW_POPUP);
        gtk_widget_set_size_request(draw, width, height);
        gtk_container_add(GTK_CONTAINER(window), draw);
        gtk_widget_show_all(window);
        settle();
    }
    ~page_window() { gtk_widget_destroy(window); }

    void settle() const
    {
        // Handles what is waiting, then has the area repainted at once, as an expose may still be
        // held back by GDK.
        while (gtk_events_pending())
            gtk_main_iteration();
        gdk_window_process_updates(gtk_widget_get_window(draw), TRUE);
    }
    void send(GdkEventType type, double x, double y, guint state, guint button = 1) const
    {
        GdkEvent *event = gdk_event_new(type);
        // The event owns a reference to its window, which gdk_event_free gives back; without one
        // of its own it would take the widget's.
        event->any.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(draw)));
        if (type == GDK_MOTION_NOTIFY) {
            event->motion.x = x;
            event->motion.y = y;
            event->motion.state = state;
        } else {
            event->button.x = x;
            event->button.y = y;
            event->button.state = state;
            event->button.button = button;
        }
        gtk_widget_event(draw, event);
        gdk_event_free(event);
    }
    void drag(screen_point from, screen_point to, guint state = 0) const
    {
        send(GDK_BUTTON_PRESS, from.x, from.y, state);
        // GDK reports the buttons as they were just before the event: the press comes without the
        // mask of button 1, the motion and the release with it.
        send(GDK_MOTION_NOTIFY, to.x, to.y, state | GDK_BUTTON1_MASK);
        send(GDK_BUTTON_RELEASE, to.x, to.y, state | GDK_BUTTON1_MASK);
        settle();
    }
    guint32 pixel(int x, int y) const // 0xRRGGBB
    {
        GdkPixbuf *shot =
            gdk_pixbuf_get_from_drawable(nullptr, gtk_widget_get_window(draw), nullptr, x, y, 0, 0, 1, 1);
        const guchar *const at = gdk_pixbuf_get_pixels(shot);
        const guint32 color = static_cast<guint32>(at[0] << 16 | at[1] << 8 | at[2]);
        g_object_unref(shot);
        return color;
    }

    GtkWidget *const draw = clv_draw_new();
    GtkWidget *window;
};

} // namespace

TEST(clv_draw, a_page_fits_the_window_in_its_middle_and_is_never_enlarged)
{
    // The scale is the number of page pixels per screen pixel, and the larger ratio decides when
    // the whole page must fit. A page of 800 by 300 needs 800 / 400 = 2, is then 150 high and gets
    // (300 - 150) / 2 = 75 above it. One of 100 by 80 would need less than 1 and stays at 1. By
    // height, 3000 / 300 = 10 leaves 80 of width and 160 on the left.
    static constexpr struct {
        view_size page;
        int fit;
        double scale;
        int left, top;
    } CASES[] = {
        {{800, 300}, FIT_WINDOW, 2, 0, 75}, {{100, 80}, FIT_WINDOW, 1, 150, 110},
        {{800, 3000}, FIT_WIDTH, 2, 0, 0},  {{800, 3000}, FIT_HEIGHT, 10, 160, 0},
        {{800, 300}, FIT_ZOOM, 1, 0, 0},
    };
    for (const auto &row : CASES) {
        const page_window now;
        clv_draw_set_fit(now.draw, row.fit);
        clv_draw_put_image(now.draw, {picture_of(row.page.width, row.page.height)});
        const view_space &space = clv_draw_get_space(now.draw);
        EXPECT_EQ(space.scale, row.scale) << row.page.height;
        EXPECT_EQ(space.left, row.left) << row.page.height;
        EXPECT_EQ(space.top, row.top) << row.page.height;
        now.settle();
        EXPECT_EQ(now.pixel(200, 150), 0x646464);
        if (row.left > 0) {
            EXPECT_NE(now.pixel(row.left - 1, 150), 0x646464);
        }
    }
}

TEST(clv_draw, zooming_keeps_the_point_under_the_pointer)
{
    const page_window now;
    clv_draw_put_image(now.draw, {picture_of(4000, 3000)});
    const screen_point pointer{120, 210};
    const full_point before = clv_draw_get_space(now.draw).to_full(pointer);
    for (const double scale : {4.0, 1.0, 2.0}) {
        clv_draw_set_scale(now.draw, scale, &pointer);
        const full_point after = clv_draw_get_space(now.draw).to_full(pointer);
        EXPECT_NEAR(after.x, before.x, 1e-6);
        EXPECT_NEAR(after.y, before.y, 1e-6);
    }
    clv_draw_move_right_button(now.draw);
    // At scale 2 the window covers 800 by 600 of the page, so the corner at the lower right begins
    // at 3200 and 2400.
    EXPECT_EQ(clv_draw_get_space(now.draw).offset_x, 4000 - 2 * 400);
    EXPECT_EQ(clv_draw_get_space(now.draw).offset_y, 3000 - 2 * 300);
}

TEST(clv_draw, modifiers_say_what_a_drag_does)
{
    const page_window now;
    clv_draw_put_image(now.draw, {picture_of(400, 300)});
    tool_root &root = clv_draw_get_tool_root(now.draw);
    clv_draw_set_active_tool(now.draw, SELECT_RECT);
    now.drag({100, 100}, {200, 180});
    EXPECT_EQ(root.tools.at(0)->save_list(), "tool rect x=100 y=100 w=100 h=80;");
    EXPECT_NE(now.pixel(100, 140), 0x646464); // its line is there
    // Alt takes hold of the right edge at x = 200 and moves it by 100, while the left edge stays:
    // the width goes from 100 to 200.
    now.drag({200, 150}, {300, 150}, GDK_MOD1_MASK);
    EXPECT_EQ(root.tools.at(0)->save_list(), "tool rect x=100 y=100 w=200 h=80;");
    EXPECT_EQ(now.pixel(200, 140), 0x646464); // and no longer where it was
    // With Shift added, the press on the edge removes the tool, and the motion after it must not
    // bring it back.
    now.drag({300, 150}, {310, 150}, GDK_MOD1_MASK | GDK_SHIFT_MASK);
    EXPECT_TRUE(root.tools.empty());

    clv_draw_set_scale(now.draw, 0.5);
    clv_draw_set_offset(now.draw, 100, 80);
    // The page follows the hand, so the offset runs against it, scaled by 0.5: 40 to the left adds
    // 20 to 100, and 20 down takes 10 from 80.
    now.drag({100, 100}, {60, 120}, GDK_CONTROL_MASK);
    EXPECT_EQ(clv_draw_get_space(now.draw).offset_x, 120);
    EXPECT_EQ(clv_draw_get_space(now.draw).offset_y, 70);
}

TEST(clv_draw, all_that_will_be_filled_looks_so)
{
    const page_window now;
    clv_draw_put_image(now.draw, {picture_of(400, 300)});
    clv_draw_set_active_tool(now.draw, SELECT_FILL_BORDER);
    // The first frame will fill what lies outside it, shown in white, and the second its own
    // inside, shown in black. The last point lies within the first but not in the second and keeps
    // the gray of the page.
    now.drag({100, 80}, {300, 200});
    clv_draw_set_active_tool(now.draw, SELECT_FILL);
    now.drag({120, 100}, {180, 140});
    for (const auto &[x, y, color] : {std::tuple(50, 150, 0xffffffu),
                                      {200, 20, 0xffffffu},
                                      {390, 290, 0xffffffu},
                                      {150, 120, 0u},
                                      {250, 170, 0x646464u}})
        EXPECT_EQ(now.pixel(x, y), color) << x << ' ' << y;
}

TEST(clv_draw, a_drag_reaches_as_far_as_the_hand)
{
    const page_window now;
    clv_draw_put_image(now.draw, {picture_of(4000, 3000)});
    clv_draw_set_scale(now.draw, 1);
    const double left = clv_draw_get_space(now.draw).offset_x;
    now.send(GDK_BUTTON_PRESS, 100, 100, GDK_CONTROL_MASK);
    now.send(GDK_MOTION_NOTIFY, 90, 100, GDK_BUTTON1_MASK | GDK_CONTROL_MASK);
    // No motion comes between 90 and 30, so the position of the release has to count too: 100 - 30
    // = 70 at scale 1, not 10.
    now.send(GDK_BUTTON_RELEASE, 30, 100, GDK_BUTTON1_MASK | GDK_CONTROL_MASK); // a quick one
    EXPECT_EQ(clv_draw_get_space(now.draw).offset_x, left + 70);
}

TEST(clv_draw, a_drag_ends_also_when_its_release_went_elsewhere)
{
    const page_window now;
    clv_draw_put_image(now.draw, {picture_of(4000, 3000)});
    clv_draw_set_scale(now.draw, 1);
    now.send(GDK_BUTTON_PRESS, 100, 100, GDK_CONTROL_MASK);
    now.send(GDK_MOTION_NOTIFY, 90, 90, GDK_BUTTON1_MASK | GDK_CONTROL_MASK);
    const full_point corner{clv_draw_get_space(now.draw).offset_x, clv_draw_get_space(now.draw).offset_y};
    // The state has no button in it, so it was let go where this area could not see it. The drag
    // ends here and the page must not jump to the pointer.
    now.send(GDK_MOTION_NOTIFY, 10, 10, 0); // to a menu, or to a message that came up
    EXPECT_EQ(clv_draw_get_space(now.draw).offset_x, corner.x);
    EXPECT_EQ(clv_draw_get_space(now.draw).offset_y, corner.y);

    tool_root &root = clv_draw_get_tool_root(now.draw);
    clv_draw_set_one_tool(now.draw, SELECT_RECT);
    now.send(GDK_BUTTON_PRESS, 100, 100, 0);
    now.send(GDK_MOTION_NOTIFY, 200, 200, GDK_BUTTON1_MASK);
    ASSERT_EQ(root.tools.size(), 1);
    const std::string drawn = root.tools[0]->save_list();
    // The same for a tool that is half drawn: it keeps the size it had at the last motion with the
    // button down.
    now.send(GDK_MOTION_NOTIFY, 300, 250, 0);
    EXPECT_EQ(root.tools[0]->save_list(), drawn);
}

TEST(clv_draw, a_permitted_user_format_comes_with_the_page)
{
    const page_window now;
    clv_draw_set_tools(now.draw, SELECT_USER_FORMAT);
    clv_draw_put_image(now.draw, {picture_of(800, 600)});
    // The frame starts with an eighth of the page free on each side: 800 / 8 = 100 and 600 / 8 =
    // 75, which leaves 600 by 450. A second page keeps this frame and gets no other.
    EXPECT_EQ(clv_draw_get_tool_root(now.draw).tools.at(0)->save_list(),
              "user_format x=100 y=75 w=600 h=450;");
    clv_draw_put_image(now.draw, {picture_of(800, 600)});
    EXPECT_EQ(clv_draw_get_tool_root(now.draw).tools.size(), 1);
}

TEST(clv_draw, a_magnifier_follows_the_page_of_its_view)
{
    const page_window now;
    clv_draw_put_image(now.draw, {picture_of(800, 600)});
    GtkWidget *magnifier = clv_draw_new_sharing(now.draw);
    // The magnifier is in no container that would own it, so the test takes over the floating
    // reference and gives it back at the end.
    g_object_ref_sink(magnifier);
    const view_picture_ptr next = picture_of(100, 100);
    clv_draw_put_image(now.draw, {next});
    EXPECT_EQ(clv_draw_get_image(magnifier), next);
    gtk_widget_destroy(magnifier);
    g_object_unref(magnifier);
    clv_draw_put_image(now.draw, {nullptr});
    // Once the magnifier is gone and the view is empty, the test's own pointer must be the last
    // one to the picture. Others may let go a little later, hence the wait.
    EXPECT_TRUE(wait_until([&next] { return next.use_count() == 1; }));
}
