/*
 * Drives a page view inside real GTK windows and checks what a user would see: the page on show,
 * its scale and offset, the armed tools and the widgets around it. A test writes small PGM or PPM
 * pages to a temporary folder, hands them to the view, waits until loading has ended and then
 * reads the result back from the view's draw widget. Commands go in as text messages, as key,
 * wheel or button events, or as named signals. The first pixel of a page serves as its identity,
 * so pages of different greys can be told apart. Settings and folder belong to the test's window
 * and outlive its widgets. A test that destroys the toplevel itself has to clear the view pointer,
 * or it would be destroyed twice.
 */
#include "view/clv_view.h"

#include "dialog/settings.h"
#include "dialog/user.h"
#include "script/clv_script.h"
#include "script/clv_var_box.h"
#include "script/script_module.h"
#include "script/script_state.h"
#include "script/signal_command.h"
#include "view/clv_rot_dialog.h"
#include "view/clv_tool.h"
#include "view/clv_tool_box.h"

#include <gmock/gmock.h>

#include <thread>

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

// A view in a window, and pages for it: each of one grey.
class window
{
public:
    // The view is made before its toplevel, because members are set up in the order of their
    // declaration; the body can then put one into the other.
    explicit window(int width = 600, int height = 500) : view(clv_view_new("test"))
    {
        gtk_window_set_default_size(GTK_WINDOW(top), width, height);
        gtk_container_add(GTK_CONTAINER(top), view);
        gtk_widget_show_all(top);
    }
    // A null view says that the test has destroyed the toplevel already. The members go after this
    // body, so the folder with the pages is still there while the widgets are destroyed.
    ~window()
    {
        if (view)
            gtk_widget_destroy(top);
    }

    // Writes a binary PGM, one byte for a pixel: 2000 by 3000 gives 6,000,000 bytes after the
    // header. The file is named by its grey alone, so a second call with the same grey in one
    // window writes to the same path, whatever its size.
    std::string page(int gray, int width = 2000, int height = 3000) const
    {
        return files.file(std::to_string(gray) + ".pgm",
                          "P5\n" + std::to_string(width) + " " + std::to_string(height) + "\n255\n" +
                              std::string(static_cast<size_t>(width * height), static_cast<char>(gray)));
    }
    // For pages that need no preview or options: on return loading has ended, with a picture or
    // with an error.
    void show(const std::string &path)
    {
        clv_view_set_image_file(view, path.c_str());
        settle();
    }
    // First waits for the end of loading, then runs what is still queued in the main loop, such as
    // redraws and new sizes, without blocking once the queue is empty.
    void settle() const
    {
        wait_until([&] { return !clv_view_busy(view); });
        while (g_main_context_iteration(nullptr, FALSE)) {
        }
    }
    // Reads the first byte of the pixels loaded, whether they come from a preview, a reduced image
    // or the whole one. On a colour page this is one channel only.
    int gray() const // of the page on show; -1: none
    {
        const view_picture_ptr &picture = clv_draw_get_image(clv_view_get_draw_widget(view));
        return picture ? *picture->loaded().row(0) : -1;
    }
    const view_space &space() const { return clv_draw_get_space(clv_view_get_draw_widget(view)); }
    int command(const char *message) const { return clv_view_cmd_do_msg(view, message); }

    // Declared before the view, so that the settings are in place when it is created and stay
    // until it has gone.
    settings program;
    temp_folder files;
    GtkWidget *view, *top = gtk_window_new(GTK_WINDOW_TOPLEVEL);
};

// Sends a wheel event straight to the draw widget, with no real pointer needed. The position is in
// pixels of that widget and the modifiers are those held at that moment.
void scroll(GtkWidget *draw, GdkScrollDirection direction, guint modifiers, screen_point at)
{
    GdkEvent *const event = gdk_event_new(GDK_SCROLL);
    // Freeing the event drops a reference to its window, so the event needs one of its own;
    // without it the draw widget would lose its window's reference.
    event->scroll.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(draw)));
    event->scroll.direction = direction;
    event->scroll.state = modifiers;
    event->scroll.x = at.x;
    event->scroll.y = at.y;
    gtk_widget_event(draw, event);
    gdk_event_free(event);
}

// An entry of the scripts around the page.
GtkWidget *find_entry(GtkWidget *view, const char *id)
{
    // The search visits script widgets, but the entry wanted is inside the script of one. It is
    // therefore kept here, and the search's own result is not used.
    GtkWidget *found = nullptr;
    find_widget(view, [&](GtkWidget *one) {
        if (CLV_IS_SCRIPT(one) && clv_script_get_script(one))
            found = kvn_script_search_widget_by_id(*clv_script_get_script(one), id);
        return found != nullptr;
    });
    return found;
}

} // namespace

// The greys run from 20 to 200 in steps of 20, so 200 at the end proves that the tenth page won,
// and that no earlier one that finished late replaced it.
TEST(clv_view, of_pages_that_come_faster_than_they_load_the_last_one_stays)
{
    window window;
    std::vector<std::string> pages;
    for (int i = 1; i <= 10; ++i)
        pages.push_back(window.page(i * 20));
    // Pages are put from a second thread while this one waits in join and runs no main loop. That
    // is why the view has to be busy when the producer asks.
    std::jthread producer([&] {
        for (const std::string &page : pages)
            clv_view_put_image(window.view, {.file = page, .name = page});
        EXPECT_TRUE(clv_view_busy(window.view));
    });
    producer.join();
    window.settle();
    EXPECT_EQ(window.gray(), 200);

    // A page that can't be read must take the last one off the screen and leave an error, not keep
    // showing the old page as if it were the new one. The good page after it shows that the view
    // recovers; pages[2] has the grey 3 * 20 = 60.
    window.show(window.files.file("damaged.jpg", "\xff\xd8\xff\xe0 and nothing else"));
    EXPECT_EQ(window.gray(), -1);
    EXPECT_NE(clv_view_get_page(window.view).error, CLV_IMG_LOAD_OK);
    window.show(pages[2]);
    EXPECT_EQ(window.gray(), 60);
}

// Two loads are under way when the widget goes, one asked for by another thread and one by this
// one. Neither may touch the view when it ends.
TEST(clv_view, a_view_may_go_while_a_page_is_on_its_way)
{
    window window;
    const std::string page = window.page(100);
    std::jthread([&] { clv_view_put_image(window.view, {.file = page}); }).join();
    clv_view_set_image_file(window.view, page.c_str());
    gtk_widget_destroy(window.top);
    // Keeps the destructor of the window from destroying the toplevel a second time.
    window.view = nullptr;
    // Late results arrive through the main loop, so it runs for another 200,000 microseconds, a
    // fifth of a second, to give them the chance to do harm. The iterations don't block, so the
    // loop ends on time also when nothing comes.
    for (const gint64 end = g_get_monotonic_time() + G_USEC_PER_SEC / 5; g_get_monotonic_time() < end;)
        g_main_context_iteration(nullptr, FALSE);
}

// Destroying a widget ends its life on the screen, but others may still have a reference. Calls
// made through one have to return without effect and without a crash, and must not leave the view
// busy for good.
TEST(clv_view, a_view_that_has_gone_can_still_be_asked)
{
    window window;
    const std::string page = window.page(100);
    clv_view_set_kvn_classic(window.view, true);
    window.show(page);
    const widget_hold held = hold_widget(window.view); // by a scan that still runs
    // The plain pointer is kept for the calls below while window.view becomes null, which tells
    // the destructor that the toplevel has gone.
    GtkWidget *const view = std::exchange(window.view, nullptr);
    gtk_widget_destroy(window.top);
    clv_view_put_image(view, {.file = page, .name = "late", .force = true});
    clv_view_put_image(view, clv_img_new(10, 10, CLV_IMG_GRAY), VIEW_IMAGE);
    clv_view_set_image_file(view, page.c_str());
    clv_view_set_name(view, "late");
    clv_view_set_n_m(view, 1, 2);
    clv_view_set_active(view, true);
    clv_view_edit_set(view, "late");
    clv_view_zoom_org(view);
    clv_view_fullscreen_open(view);
    clv_view_set_save_str(view, "tool vsplit x=50;", true);
    clv_view_set_x_y(view, 2, 1);
    clv_view_cleanup(view);
    EXPECT_FALSE(clv_view_busy(view));
}

// The scale is the number of page pixels for one pixel of the window: 3000 rows in a window 500
// high give about 6. Steps go to the next power of two, so from 6 plus leads to 4 and minus to 8.
// They end at 1 and at 32, where a further step changes nothing.
TEST(clv_view, each_step_of_the_zoom_shows_more_or_less_than_the_one_before)
{
    window window;
    window.show(window.page(100)); // fitted: about 6 pixels for one of the window
    // The steps build on each other and their order matters: fit_to_window in the middle returns
    // to the fitted scale, from which the way out begins. ZOOM121 in capitals shows that the case
    // of a name does not count.
    const struct {
        const char *tool;
        double scale; // 0: what the window needs
    } steps[] = {{"zoom_plus", 4},     {"zoom_plus", 2},  {"zoom_plus", 1},    {"zoom_plus", 1},
                 {"fit_to_window", 0}, {"zoom_minus", 8}, {"zoom_minus", 16},  {"zoom_minus", 32},
                 {"zoom_minus", 32},   {"ZOOM121", 1},    {"fit_to_height", 0}};
    // Taken before the first step. The page is narrower than the window in proportion, so its
    // height decides, and fit_to_height at the end gives the same scale as fitting the window.
    const double fitted = window.space().scale;
    // The expected steps 4 and 8 hold only for a fitted scale between the two, so the test stops
    // here if the bars around the page leave it too much or too little room.
    ASSERT_GT(fitted, 4.1);
    ASSERT_LT(fitted, 7.9);
    for (const auto &step : steps) {
        EXPECT_EQ(window.command(("tool=" + std::string(step.tool)).c_str()), 0);
        EXPECT_DOUBLE_EQ(window.space().scale, step.scale > 0 ? step.scale : fitted) << step.tool;
    }
}

// Control zooms, Alt without Control turns pages, and the bare wheel moves the page. When zooming,
// the spot of the page below the pointer has to stay there.
TEST(clv_view, the_wheel_zooms_around_the_pointer_and_moves_the_page)
{
    window window;
    GtkWidget *const draw = clv_view_get_draw_widget(window.view);
    window.show(window.page(100));
    window.command("tool=zoom121");
    const screen_point at{100, 50};
    // The spot in pixels of the whole page, which does not depend on the scale and can be compared
    // after it has changed.
    const full_point below = window.space().to_full(at);
    scroll(draw, GDK_SCROLL_DOWN, GDK_CONTROL_MASK | GDK_MOD1_MASK, at); // Control counts
    EXPECT_EQ(window.space().scale, 2);
    // At scale 2 one window pixel covers two page pixels, so the spot can't be kept more exactly
    // than that.
    EXPECT_NEAR(window.space().to_full(at).x, below.x, 2);
    EXPECT_NEAR(window.space().to_full(at).y, below.y, 2);
    scroll(draw, GDK_SCROLL_UP, GDK_CONTROL_MASK, at);
    EXPECT_NEAR(window.space().to_full(at).y, below.y, 2);

    // One step up moves towards the top of the page, which is a smaller offset. The zoom to 1
    // before it left enough of the page above for this.
    const double top = window.space().offset_y;
    scroll(draw, GDK_SCROLL_UP, 0, at);
    EXPECT_LT(window.space().offset_y, top);
    std::vector<std::string> sent;
    kvn_script_signal_listen(draw, {{"signal-img-mng-image-back", [&] { sent.emplace_back("back"); }},
                                    {"signal-img-mng-image-forward", [&] { sent.emplace_back("forward"); }}});
    // Shift held with Alt makes no difference: up still asks for the page before, and down for the
    // next one. The view only sends a signal; turning is up to whoever listens.
    scroll(draw, GDK_SCROLL_UP, GDK_MOD1_MASK | GDK_SHIFT_MASK, at);
    scroll(draw, GDK_SCROLL_DOWN, GDK_MOD1_MASK, at);
    EXPECT_THAT(sent, ElementsAre("back", "forward"));
}

// A preview stands in for an image four times as wide, 500 against 2000 pixels. The view works in
// coordinates of the image from the start, so a zoom keeps its place when the pixels are
// exchanged.
TEST(clv_view, a_preview_gives_way_to_its_image_in_place)
{
    window window;
    clv_view_set_display_preview(window.view, true);
    const std::string preview = window.page(50, 500, 750), image = window.page(100);
    clv_view_put_preview(window.view, {.file = preview});
    clv_view_put_image(window.view, {.file = image});
    window.settle();
    // Size and pixels come from different files at this moment: the space has the width of the
    // image while the grey is still that of the preview.
    ASSERT_TRUE(wait_until([&] { return window.space().full.width == 2000; })); // as the image's header says
    EXPECT_EQ(window.gray(), 50);

    const screen_point at{200, 150};
    const full_point below = window.space().to_full(at);
    // From the fitted scale of about 6 this leads to 4, and 2000 / 4 = 500 columns are fewer than
    // the window has. The page can't be moved sideways then, so only the height of the spot is
    // compared.
    scroll(clv_view_get_draw_widget(window.view), GDK_SCROLL_UP, GDK_CONTROL_MASK, at);
    EXPECT_EQ(window.gray(), 50); // until the image is there
    window.settle();
    EXPECT_EQ(window.gray(), 100);
    EXPECT_NEAR(window.space().to_full(at).y, below.y, 4); // all of its width fits into the window
    // The way back: the command takes the view to the preview again although the image has been
    // loaded.
    window.command("tool=preview_image");
    window.settle();
    EXPECT_EQ(window.gray(), 50);
}

// The zoom comes between putting a page and its arrival. It must count for the page on its way as
// well, or that page would stop at its preview with the grey 50.
TEST(clv_view, a_page_zoomed_before_it_has_come_shows_its_image)
{
    window window;
    window.show(window.page(100));
    clv_view_set_display_preview(window.view, true);
    const std::string preview = window.page(50, 500, 750), image = window.page(150);
    clv_view_put_preview(window.view, {.file = preview});
    clv_view_put_image(window.view, {.file = image});
    window.command("tool=zoom121"); // on the last page, which still shows
    window.settle();
    EXPECT_EQ(window.gray(), 150);
}

// The images named here don't exist, only their previews do. A zoom asks for the image and fails,
// and this failure must not stick: the next pages have to show their previews again.
TEST(clv_view, previews_are_back_after_a_zoom_to_images_that_are_away)
{
    window window;
    clv_view_set_display_preview(window.view, true);
    const auto turn_to = [&](int page) {
        clv_view_put_preview(window.view, {.file = window.page(page, 500, 750)});
        clv_view_put_image(window.view, {.file = window.files / (std::to_string(page) + "-image.jpg")});
        window.settle();
    };
    turn_to(50);
    window.command("tool=zoom121");
    window.settle();
    EXPECT_EQ(clv_view_get_page(window.view).error, CLV_IMG_LOAD_ERR_OPEN); // which the page says
    turn_to(60);
    EXPECT_EQ(window.gray(), 60);
    // Back to the page whose image failed before, to see that the error is not remembered for it
    // either.
    turn_to(50);
    EXPECT_EQ(window.gray(), 50);
}

// Here pages are put into a view that is not yet shown, so the choice between preview and image
// has to hold when the window appears later. With the settings as they start, the image is wanted,
// whether there is a preview or not.
TEST(clv_view, the_settings_say_what_shows_also_for_a_page_that_came_before_the_window)
{
    const settings program;
    const temp_folder files;
    for (const bool has_preview : {true, false}) {
        GtkWidget *const top = gtk_window_new(GTK_WINDOW_TOPLEVEL), *const view = clv_view_new();
        gtk_container_add(GTK_CONTAINER(top), view);
        // One pixel for the preview and two for the image are enough, since the test asks which of
        // them is shown and not for its grey.
        if (has_preview)
            clv_view_put_preview(view, {.file = files.file("preview.pgm", "P5 1 1 255\n2")});
        clv_view_put_image(view, {.file = files.file("image.pgm", "P5 2 1 255\n22")});
        gtk_widget_show_all(top);
        EXPECT_TRUE(wait_until([&] { return clv_view_get_page(view).shown == VIEW_IMAGE; }));
        gtk_widget_destroy(top);
    }
}

// The loader finds the file though its ending is cut off. Later loads of the same page, for the
// zoom and for a rectangle, have to find it as well, and not only the first one.
TEST(clv_view, a_page_named_without_its_ending_has_all_its_pixels_when_zoomed)
{
    window window;
    const std::string path = window.page(100);
    window.show(path.substr(0, path.rfind('.')));
    EXPECT_EQ(window.gray(), 100);
    window.command("tool=zoom121");
    EXPECT_TRUE(
        wait_until([&] { return clv_draw_get_image(clv_view_get_draw_widget(window.view))->is_whole(); }));
    window.command("tool=fit_to_window");
    EXPECT_TRUE(clv_view_get_rectangle(window.view, {0, 0, 10, 10}, false));
}

// The caller puts in a picture it has loaded itself, asked for at 90 by 90, and names the file
// afterwards. With the name the view can fetch the pixels its window needs.
TEST(clv_view, a_small_picture_that_its_window_has_loaded_becomes_sharp)
{
    window window;
    const std::string path = window.page(100);
    window.show(window.page(50));
    clv_view_put_image(window.view, clv_load_image(path.c_str(), {.fit_width = 90, .fit_height = 90}).image,
                       VIEW_IMAGE);
    clv_view_set_image_name(window.view, path.c_str());
    EXPECT_TRUE(wait_until(
        [&] { return clv_draw_get_image(clv_view_get_draw_widget(window.view))->loaded().height > 300; }));
    EXPECT_EQ(window.gray(), 100);
}

// Two views in separate windows follow each other once the synchron mode is on. A zoom in the
// first has to bring the second from its preview to the image, with the same scale and the same
// buttons lit.
TEST(clv_view, views_in_step_show_all_pixels_of_their_pages)
{
    window first, second;
    // Both views read from the folder of the first window, which is declared first and so
    // destroyed last.
    std::string pages[] = {first.page(50, 500, 750), first.page(100)};
    for (window *const one : {&first, &second}) {
        clv_view_set_policy(one->view, VIEW_SYNCHRON);
        clv_view_set_kvn_script_common(one->view);
        clv_view_set_display_preview(one->view, true);
        clv_view_put_preview(one->view, {.file = pages[0]});
        clv_view_put_image(one->view, {.file = pages[1]});
        one->settle();
    }
    // Until the header of the image has been read, the second view doesn't know the full size that
    // a common scale refers to.
    ASSERT_TRUE(wait_until([&] { return second.space().full.width == 2000; }));
    kvn_script_signal_send("signal-draw-cmd", "synchron=on");
    first.command("tool=zoom121");
    EXPECT_TRUE(wait_until([&] { return first.gray() == 100 && second.gray() == 100; }));
    EXPECT_EQ(second.space().scale, 1);
    // Looks at the second window only, where no command was given: its buttons have to follow the
    // zoom of the first.
    const auto is_lit = [&](const char *button) {
        return gtk_toggle_tool_button_get_active(GTK_TOGGLE_TOOL_BUTTON(find_entry(second.view, button))) !=
               0;
    };
    EXPECT_TRUE(is_lit("zoom121"));
    first.command("tool=fit_to_width");
    EXPECT_TRUE(is_lit("fit_to_width"));
}

// During a scan a command that needs other pixels is refused with a result other than 0 and a
// message to the user, and the scale stays as it was.
TEST(clv_view, while_a_scan_runs_the_zoom_stays_and_the_user_hears_why)
{
    window window;
    clv_view_set_kvn_script_common(window.view);
    window.show(window.page(100));
    clv_view_set_scan_active(window.view, true);
    const double before = window.space().scale;
    std::string told;
    // Has to exist before the command: the message appears while the command runs, and the Return
    // pressed here closes it. Without an answer the command could not come back.
    const user reader([&](GtkWidget *message) {
        told = find_label(message, "Scan in progress") ? "told" : "";
        press(message, GDK_KEY_Return);
    });
    EXPECT_NE(window.command("tool=zoom_plus"), 0);
    EXPECT_EQ(told, "told");
    EXPECT_EQ(window.space().scale, before);
    EXPECT_EQ(window.command("tool=fit_to_width"), 0); // needs no other pixels
}

// No menu script is set for this window, so the right button is free for the magnifier, but it
// opens only after the tools of the view include it.
TEST(clv_view, the_right_button_opens_a_magnifier_where_there_is_no_menu)
{
    window window;
    window.show(window.page(100));
    GtkWidget *const draw = clv_view_get_draw_widget(window.view);
    // Presses the button and looks for a tool widget afterwards, so each call is a new attempt,
    // not just a question.
    const auto has_magnifier = [&] {
        GdkEvent *const event = gdk_event_new(GDK_BUTTON_PRESS);
        event->button.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(draw)));
        event->button.button = 3;
        event->button.x = event->button.y = 200;
        gtk_widget_event(draw, event);
        gdk_event_free(event);
        return find_widget(window.view, [](GtkWidget *one) { return CLV_IS_TOOL(one) != 0; }) != nullptr;
    };
    EXPECT_FALSE(has_magnifier()); // it is not permitted
    clv_view_set_tools(window.view, SELECT_MAGNIFIER);
    EXPECT_TRUE(has_magnifier());
}

// A magnifier needs the full 2000 columns, whatever the page shows at the time: first a preview
// has to give way to its image, later an image loaded at a reduced size has to be loaded again.
TEST(clv_view, a_magnifier_shows_all_pixels_of_the_page)
{
    window window;
    clv_view_set_tools(window.view, SELECT_MAGNIFIER);
    clv_view_set_display_preview(window.view, true);
    const std::string preview = window.page(50, 500, 750), image = window.page(100);
    clv_view_put_preview(window.view, {.file = preview});
    clv_view_put_image(window.view, {.file = image});
    window.settle();
    // Returns whether the whole width has been loaded after the press. The grey is compared
    // separately, to tell that these pixels are the image's and not the preview's.
    const auto open_magnifier = [&] {
        GtkWidget *const draw = clv_view_get_draw_widget(window.view);
        GdkEvent *const event = gdk_event_new(GDK_BUTTON_PRESS);
        event->button.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(draw)));
        event->button.button = 3;
        event->button.x = event->button.y = 200;
        gtk_widget_event(draw, event);
        gdk_event_free(event);
        return wait_until([&] {
            const view_picture_ptr &picture = clv_draw_get_image(draw);
            return picture && picture->loaded().width == 2000;
        });
    };
    EXPECT_TRUE(open_magnifier());
    EXPECT_EQ(window.gray(), 100);
    GtkWidget *const box = find_all(window.view, clv_tool_get_type()).at(0);
    // The magnifier takes a third of the width of the widget it lies in.
    EXPECT_EQ(box->allocation.width, gtk_widget_get_parent(box)->allocation.width / 3);
    window.show(window.page(150)); // loaded as small as the window needs; the magnifier is still there
    EXPECT_TRUE(wait_until(
        [&] { return clv_draw_get_image(clv_view_get_draw_widget(window.view))->loaded().width == 2000; }));
}

// A tool chosen plainly serves for one press and leaves the active one as it is. With OnTool=off
// it becomes the active tool and stays so until another replaces it.
TEST(clv_view, tools_are_armed_for_one_press_or_for_all)
{
    window window;
    // Without a page there is nothing to use a tool on: the command returns 1 and the tool for
    // moving stays active.
    EXPECT_EQ(window.command("tool=rectify&OnTool=off"), 1);
    const auto active = [&] { return clv_draw_get_active_tool(clv_view_get_draw_widget(window.view)); };
    EXPECT_EQ(active(), SELECT_MOVE); // there is no page
    window.show(window.page(100));
    // The cases share one view, and the tool left by one is the starting point of the next. So
    // horizontalsplit is expected to leave SELECT_VSPLIT from the line before, and an unknown name
    // to leave SELECT_MOVE. The Barcode line also shows that names and keys are read without
    // regard to case.
    const struct {
        const char *message;
        unsigned active;
    } cases[] = {{"tool=verticalsplit", SELECT_MOVE},
                 {"tool=verticalsplit&OnTool=off", SELECT_VSPLIT},
                 {"tool=horizontalsplit&OnTool=off", SELECT_VSPLIT}, // always for one press
                 {"tool=Barcode&ontool=off", SELECT_BARCODE},
                 {"", SELECT_CHANGE},
                 {"tool=moveimage", SELECT_MOVE},
                 {"tool=nonsense", SELECT_MOVE}};
    for (const auto &[message, wanted] : cases) {
        window.command(message);
        EXPECT_EQ(active(), wanted) << message;
    }
    // This one is no tool for the pointer but an object in the tool tree, there from the command
    // on until OnOff=off removes it.
    window.command("tool=msplit");
    EXPECT_TRUE(tool_search_by_type(clv_view_get_tool_root(window.view), TOOL_MSPLIT));
    window.command("tool=msplit&OnOff=off");
    EXPECT_FALSE(tool_search_by_type(clv_view_get_tool_root(window.view), TOOL_MSPLIT));
}

// The window is 300 pixels high for 2000 rows, nearly 7 rows for one pixel. The paper's corner
// must still be found to within 10 page pixels, so the search can't be content with what the small
// window shows.
TEST(clv_view, papers_are_found_as_exactly_on_a_small_page)
{
    window window(300, 300);
    constexpr int WIDTH = 1600, HEIGHT = 2000, LEFT = 403, TOP = 501;
    std::string pixels(static_cast<size_t>(WIDTH * HEIGHT), '\x20');
    // Draws a light paper of 700 by 900 on a dark ground. Its first pixel is at 501 * 1600 + 403 =
    // 802,003 in the string.
    for (int y = TOP; y < TOP + 900; ++y)
        std::fill_n(pixels.begin() + y * WIDTH + LEFT, 700, '\xf0');
    window.show(window.files.file("scan.pgm", "P5 1600 2000 255\n" + pixels));
    window.command("tool=msplit");
    const tool_root &root = clv_view_get_tool_root(window.view);
    // Gives the origin unless exactly one region is there. That is more than 10 away from 403 and
    // 501, so the wait goes on until the search has found the one paper.
    const auto top_left = [&] {
        const auto &regions = root.tools.front()->elements;
        return regions.size() == 1 ? regions.front()->outline(root.space).back() : full_point{};
    };
    EXPECT_TRUE(wait_until([&] {
        return std::abs(top_left().x - LEFT) < 10 && std::abs(top_left().y - TOP) < 10;
    })) << top_left().x
        << ' ' << top_left().y;
}

// The listener takes the turn while the signal is being sent, and taking it also clears it.
// Otherwise the mirror that follows would still contain the rotation before it.
TEST(clv_view, a_turn_is_handed_over_once)
{
    window window;
    const std::string page = window.files.file("page.ppm", "P6 100 100 255\n" + std::string(30000, 'a'));
    window.show(page);
    std::string taken;
    kvn_script_signal_listen(window.view, {{"signal-kvn-virtual-rescan-confirm",
                                            [&] { taken = clv_view_take_turn(window.view).parameters(); }}});
    window.command("tool=rot90");
    EXPECT_EQ(taken, "rotation_mult:100+rotation:9000");
    window.command("tool=vmirror");
    EXPECT_EQ(taken, "mirror:vertical");
    // Angles are hundredths of a degree, as rotation_mult:100 says, and are brought into one full
    // turn: 36000 - 9000 = 27000.
    clv_view_rot_dialog_rotate(window.view, -9000);
    EXPECT_EQ(taken, "rotation_mult:100+rotation:27000");
    window.command("tool=apply");
    // The text was not empty before, so this also proves that apply sent its signal and that no
    // turn was left to take.
    EXPECT_EQ(taken, "");
}

// The dialog works on a view in another window, through the same signals as the view's own
// commands, and has to cope with a scan as well as with the end of that view.
TEST(clv_rot_dialog, it_turns_the_page_but_not_during_a_scan)
{
    window window;
    window.show(window.page(100));
    GtkWidget *const dialog = clv_rot_dialog_new();
    clv_rot_dialog_set_view(dialog, window.view);
    gtk_widget_show(dialog);
    std::vector<std::string> asked;
    kvn_script_signal_listen(window.view,
                             {{"signal-kvn-virtual-rescan-confirm",
                               [&] { asked.push_back(clv_view_take_turn(window.view).parameters()); }},
                              {"signal-kvn-virtual-rescan-undo", [&] { asked.emplace_back("undo"); }}});
    GtkWidget *const angle = find_widget(dialog, [](GtkWidget *one) { return GTK_IS_SPIN_BUTTON(one) != 0; });
    // Only Apply uses the angle typed in: 36000 - 1250 = 34750. The two buttons for 90 degrees
    // give the same result as without it.
    gtk_entry_set_text(GTK_ENTRY(angle), "-12.5");
    for (const char *const label :
         {"Rotate -90 degree.", "Rotate 90 degree.", "Apply changes", "Undo changes"})
        gtk_button_clicked(GTK_BUTTON(find_button(dialog, label)));
    EXPECT_THAT(asked, ElementsAre("rotation_mult:100+rotation:27000", "rotation_mult:100+rotation:9000",
                                   "rotation_mult:100+rotation:34750", "undo"));
    const auto is_usable = [&] { return gtk_widget_is_sensitive(find_button(dialog, "Apply changes")) != 0; };
    // Ready comes last on purpose, so the dialog is usable again when its button is clicked below.
    // The dialog looks at the state when the signal tells it of a change, so both calls are
    // needed.
    for (const unsigned state : {STATE_SCAN_ACTIVE, STATE_SCAN_READY}) {
        kvn_script_change_state_by_id(nullptr, state);
        kvn_script_signal_send("signal-script-state-changed");
        EXPECT_EQ(is_usable(), state == STATE_SCAN_READY);
    }
    // The dialog is a toplevel of its own and stays when the window of the view goes. It must have
    // noticed that its view no longer exists.
    gtk_widget_destroy(window.top);
    window.view = nullptr;
    gtk_button_clicked(GTK_BUTTON(find_button(dialog, "Apply changes"))); // nothing is left to turn
    gtk_widget_destroy(dialog);
}

// The same letters are shortcuts on the page and text in the name being edited. Which of the two
// they are depends on whether the edit is active.
TEST(clv_view, keys_work_but_take_no_letter_from_a_name)
{
    window window;
    GtkAccelGroup *const keys = gtk_accel_group_new();
    gtk_window_add_accel_group(GTK_WINDOW(window.top), keys);
    // The window has taken its own reference, which keeps the group alive for the rest of the
    // test.
    g_object_unref(keys);
    clv_view_set_accel_keys(window.view, keys);
    window.show(window.page(100));
    gtk_widget_grab_focus(clv_view_get_draw_widget(window.view));
    press(window.top, GDK_KEY_w);
    EXPECT_EQ(clv_view_get_fit(window.view), FIT_WIDTH);
    press(window.top, GDK_KEY_h, GDK_CONTROL_MASK | GDK_MOD1_MASK);
    EXPECT_EQ(clv_view_get_fit(window.view), FIT_HEIGHT);
    EXPECT_FALSE(gtk_accel_groups_activate(G_OBJECT(window.top), GDK_KEY_Escape, GdkModifierType(0)))
        << "without a whole screen to leave, Escape is for the window";

    clv_view_set_active(window.view, true);
    clv_view_edit_active(window.view, true);
    // Both letters would be shortcuts for the page if the edit didn't get them first. The fit
    // stays at the height and the name has them in order.
    press(window.top, GDK_KEY_w);
    press(window.top, GDK_KEY_f);
    EXPECT_EQ(clv_view_get_fit(window.view), FIT_HEIGHT);
    EXPECT_EQ(clv_view_edit_get(window.view), "wf");
}

// On the whole screen the draw widget moves into another toplevel, and it has to come back with
// its fit and tool box as they were, however the screen is closed.
TEST(clv_view, the_whole_screen_and_back)
{
    window window(800, 600); // with room for a tool box
    clv_view_set_kvn_script_common(window.view);
    clv_view_set_kvn_script(window.view, VIEW_SCRIPT_TOOL_BOX,
                            view_script_text(VIEW_SCRIPT_TOOL_BOX).c_str());
    window.show(window.page(100));
    GtkWidget *const draw = clv_view_get_draw_widget(window.view);
    // Found while the page is still in its own window; the pointers are used through all three
    // rounds to see whether the same boxes come back.
    GtkWidget *const side = find_all(window.view, clv_var_box_get_type()).back(),
                     *const tool_box = find_all(side, clv_tool_box_get_type()).at(0);
    const auto has_tool_box = [tool_box] { return gtk_widget_get_mapped(tool_box) != 0; };
    EXPECT_FALSE(has_tool_box());
    gtk_button_clicked(GTK_BUTTON(find_button(side, "<")));
    EXPECT_TRUE(has_tool_box());
    // Each round leaves in another way: by a signal, by the destruction of the screen's window,
    // and by command after the page has been taken away.
    for (int i = 0; i < 3; ++i) {
        window.command("tool=fullscreen_open");
        // Asking twice must not open a second screen, from which one close would lead back to the
        // first instead of to the window.
        window.command("tool=fullscreen_open");
        GtkWidget *const screen = gtk_widget_get_toplevel(draw);
        EXPECT_NE(screen, window.top);
        window.settle();
        EXPECT_FALSE(has_tool_box()) << "it begins with the page alone";
        window.command("tool=zoom121"); // to look closely
        if (i == 0)
            kvn_script_signal_send("signal-view-destroy-fullscreen");
        else if (i == 1)
            gtk_widget_destroy(screen); // by the window manager
        else
            clv_view_put_none(window.view), window.command("tool=fullscreen_close");
        EXPECT_EQ(gtk_widget_get_toplevel(draw), window.top);
        EXPECT_EQ(clv_view_get_fit(window.view), FIT_WINDOW); // as before
        EXPECT_TRUE(wait_until(has_tool_box));
    }
    // At last the view's own window goes while the page is on the whole screen, so that both have
    // to be cleared away together.
    clv_view_fullscreen_open(window.view);
    gtk_widget_destroy(window.top);
    window.view = nullptr;
}

// Scripts describe the bars. First their text has to load without errors and contain the item the
// view looks for, then their entries have to follow the page: none, a first version, a later one,
// and none again.
TEST(clv_view, its_bars_offer_what_the_page_allows)
{
    window window;
    // The value of the script is the index here, so the order of the names has to be that of the
    // view_script values.
    const char *const items[] = {"view-tool-left", "view-tool-top", "view-tool-menu", "view-tool-box-menu"};
    for (const view_script script :
         {VIEW_SCRIPT_LEFT, VIEW_SCRIPT_TOP, VIEW_SCRIPT_MENU, VIEW_SCRIPT_TOOL_BOX}) {
        std::vector<std::string> errors;
        const kvn_script_ptr read = kvn_script_load_from_mem(view_script_text(script), "test", {}, &errors);
        ASSERT_TRUE(read) << testing::PrintToString(errors);
        EXPECT_TRUE(kvn_script_search_item(read->root, items[script]));
        clv_view_set_kvn_script(window.view, script, view_script_text(script).c_str());
    }
    // Several scripts surround the page. The bar wanted is recognised by having both entries,
    // since the tests below ask for them in one place.
    GtkWidget *const bar = find_widget(window.view, [](GtkWidget *one) {
        return CLV_IS_SCRIPT(one) && clv_script_get_script(one) &&
               kvn_script_search_widget_by_id(*clv_script_get_script(one), "undo") &&
               kvn_script_search_widget_by_id(*clv_script_get_script(one), "zoom_plus");
    });
    ASSERT_TRUE(bar);
    // An entry that is missing, hidden or greyed out counts as not on offer; the view is free to
    // choose how it withholds one.
    const auto can = [&](const char *entry) {
        GtkWidget *const widget = kvn_script_search_widget_by_id(*clv_script_get_script(bar), entry);
        return widget && gtk_widget_get_visible(widget) && gtk_widget_is_sensitive(widget);
    };
    EXPECT_FALSE(can("zoom_plus"));
    clv_view_put_image(window.view, {.file = window.page(100), .version = 0});
    window.settle();
    EXPECT_TRUE(can("zoom_plus") && can("rot90") && can("fullscreen_open") && !can("fullscreen_close"));
    EXPECT_FALSE(can("undo"));
    // A version above 0 means that there is an earlier state to return to, so undo appears with 1
    // but not with 0.
    clv_view_put_image(window.view, {.file = window.page(101), .version = 1});
    window.settle();
    EXPECT_TRUE(can("undo"));
    clv_view_put_none(window.view);
    EXPECT_FALSE(can("zoom_plus") || can("undo"));
}

TEST(clv_view, what_is_drawn_and_not_yet_applied_marks_the_button_for_it)
{
    window window;
    clv_view_set_kvn_script(window.view, VIEW_SCRIPT_TOP, view_script_text(VIEW_SCRIPT_TOP).c_str());
    const auto is_marked = [&] {
        return find_widget(window.view, [](GtkWidget *one) {
                   // The mark is the widget's name, by which a theme can style it. GTK returns the
                   // type name for a widget without one, so the text is never null.
                   return std::string_view(gtk_widget_get_name(one)) == "tool-waiting";
               }) != nullptr;
    };
    window.show(window.page(100));
    EXPECT_FALSE(is_marked());
    window.command("tool=msplit");
    EXPECT_TRUE(is_marked());
    window.command("tool=msplit&OnOff=off");
    EXPECT_FALSE(is_marked());
}

// The menu is run from its script without a view, and its natural height is measured without
// opening it.
TEST(clv_view, its_menu_fits_on_a_small_screen_and_zooms)
{
    const kvn_script_ptr script = kvn_script_load_from_mem(view_script_text(VIEW_SCRIPT_MENU), "test");
    GtkWidget *const menu = kvn_script_exec(*script, "view-tool-menu", nullptr);
    GtkRequisition size;
    gtk_widget_size_request(menu, &size);
    EXPECT_LT(size.height, 768);
    EXPECT_TRUE(GTK_IS_MENU_ITEM(kvn_script_search_widget_by_id(*script, "zoom_plus")));
    gtk_widget_destroy(menu);
}

// A grid of 3 by 1 or 2 by 2 leaves too little room for side boxes, while 2 by 1 still has them.
// The zoom buttons stay in each case.
TEST(clv_view, small_pages_of_a_grid_have_no_side_boxes)
{
    window window;
    for (const view_script script : {VIEW_SCRIPT_LEFT, VIEW_SCRIPT_TOP})
        clv_view_set_kvn_script(window.view, script, view_script_text(script).c_str());
    clv_view_var_box_set_open(window.view, 1, true);
    // Whether the entry is mapped counts, not whether it exists: a closed or hidden box keeps its
    // widgets.
    const auto has_tools = [&] { return gtk_widget_get_mapped(find_entry(window.view, "rot180")) != 0; };
    EXPECT_TRUE(has_tools());
    for (const auto &[columns, rows] : {std::pair{3, 1}, {2, 2}}) {
        clv_view_set_x_y(window.view, columns, rows);
        EXPECT_FALSE(has_tools());
        EXPECT_TRUE(gtk_widget_get_mapped(find_entry(window.view, "zoom_plus")));
    }
    clv_view_set_x_y(window.view, 2, 1);
    EXPECT_TRUE(has_tools());
    // The setting limits the tools to the active view. It is read again on the signal, and this
    // view isn't active until the call below.
    kvn_env_cfg_set_int("KvnProperties.DisplayToolsInActiveViewer", 1);
    kvn_script_signal_send("signal-kvn-properties-changed");
    EXPECT_FALSE(has_tools());
    clv_view_set_active(window.view, true);
    EXPECT_TRUE(has_tools());
}

// Buttons written by users come from a script in the folder of the active view, and a view takes
// them in only with the policy VIEW_OF_JOB.
TEST(clv_view, users_have_buttons_of_their_own_around_pages)
{
    window window;
    clv_view_set_policy(window.view, VIEW_OF_JOB);
    std::filesystem::create_directory(window.files / "scripte");
    window.files.file(
        "scripte/view.kvn-scr",
        "item hbox \"script-view-hotkey\" { item button { label = \"Stamp\"; remote_id = \"stamp\"; } }");
    KVN_ENV.view.active = window.files.path();
    for (int i = 0; i < 2; ++i) // again when the user takes another view of the program
        kvn_script_signal_send("signal-kvn-load-user-view");
    GtkWidget *const button = find_button(window.view, "Stamp");
    ASSERT_TRUE(button);
    EXPECT_TRUE(gtk_widget_get_mapped(button));

    // A view that comes later has them, too, and the key of one works as long as there is any.
    GtkWidget *const top = gtk_window_new(GTK_WINDOW_TOPLEVEL), *const later = clv_view_new("later");
    gtk_container_add(GTK_CONTAINER(top), later);
    kvn_script_signal_send("signal-kvn-load-user-view");
    EXPECT_FALSE(find_button(later, "Stamp")) << "they would work on a page that this window hides";
    clv_view_set_policy(later, VIEW_OF_JOB);
    gtk_widget_show_all(top);
    int stamps = 0;
    for (GtkWidget *const view : {window.view, later})
        on_signal(find_button(view, "Stamp"), "clicked", [&] { ++stamps; });
    // Both views have the button, but two calls of the key give two clicks in sum, so a call
    // presses one button and not that of each view. The second call has to find the later view
    // after the first has gone.
    EXPECT_TRUE(kvn_script_remote_id_call("stamp"));
    gtk_widget_destroy(window.top);
    window.view = nullptr;
    EXPECT_TRUE(kvn_script_remote_id_call("stamp"));
    EXPECT_EQ(stamps, 2);
    gtk_widget_destroy(top);
}

// The side bar belongs to the screen as the user sees it: once opened, it has to be open for the
// next view too that takes over the screen.
TEST(clv_view, on_the_whole_screen_the_users_side_bar_stays_open_from_page_to_page)
{
    window window;
    std::filesystem::create_directory(window.files / "scripte");
    window.files.file("scripte/kvn-view-sidebar.kvn-scr",
                      "item hbox \"script-view-sidebar\" { item button { label = \"Stamp\"; } }");
    KVN_ENV.view.active = window.files.path();
    GtkWidget *const top = gtk_window_new(GTK_WINDOW_TOPLEVEL), *const next = clv_view_new("next");
    gtk_container_add(GTK_CONTAINER(top), next);
    gtk_widget_show_all(top);
    for (GtkWidget *const view : {window.view, next})
        clv_view_set_policy(view, VIEW_OF_JOB);

    // Asks the draw widget and not the view, because it is the one that moves to the whole screen.
    const auto screen = [](GtkWidget *view) {
        return gtk_widget_get_toplevel(clv_view_get_draw_widget(view));
    };
    const auto has_stamp = [&](GtkWidget *view) {
        window.settle(); // the boxes get their room
        return gtk_widget_get_mapped(find_button(screen(view), "Stamp")) != 0;
    };
    clv_view_fullscreen_open(window.view);
    EXPECT_FALSE(has_stamp(window.view));
    gtk_button_clicked(
        GTK_BUTTON(find_button(find_all(screen(window.view), clv_var_box_get_type()).front(), ">")));
    EXPECT_TRUE(has_stamp(window.view));
    GtkWidget *const whole = screen(window.view);
    // The screen passes from one view to the other without closing. Escape afterwards leads to the
    // window of the second view, not to that of the first, from which the screen was opened.
    clv_view_fullscreen_move(window.view, next); // with the current page
    EXPECT_TRUE(has_stamp(next));
    EXPECT_EQ(screen(next), whole) << "a key pressed just then has one window to go to";
    press(whole, GDK_KEY_Escape);
    EXPECT_EQ(screen(next), top);
    gtk_widget_destroy(top);
}

// A view hears only the signals of its present group: setting a new one has to end the connection
// with the old, or a page meant for others would show here as well.
TEST(clv_view, other_windows_speak_to_it_in_its_group)
{
    window window;
    clv_view_set_signal_group(window.view, "old");
    clv_view_set_signal_group(window.view, "mine");
    const std::string message = "cmd=image&file=" + window.page(100);
    for (const char *const group : {"old", "other"})
        kvn_script_signal_send({.name = "signal-view-cmd", .message = message.c_str(), .group = group});
    EXPECT_FALSE(clv_view_busy(window.view));
    kvn_script_signal_send({.name = "signal-view-cmd", .message = message.c_str(), .group = "mine"});
    window.settle();
    EXPECT_EQ(window.gray(), 100);
    kvn_script_signal_send({.name = "signal-view-set-tool", .message = "tool=zoom121", .group = "mine"});
    EXPECT_EQ(window.space().scale, 1);
}

// The window shows a reduced page, but a rectangle is given in pixels of the whole page and has to
// be cut from them. A single red pixel at column 1500, row 1234 shows whether it is exact.
TEST(clv_view, a_part_of_the_page_has_all_its_pixels)
{
    window window;
    std::string pixels(1600 * 2000 * 3, '\0');
    pixels[(1234 * 1600 + 1500) * 3] = static_cast<char>(255); // red
    window.show(window.files.file("page.ppm", "P6 1600 2000 255\n" + pixels));
    ASSERT_FALSE(clv_draw_get_image(clv_view_get_draw_widget(window.view))->is_whole());
    std::shared_ptr<clv_img> part, gray;
    std::atomic<bool> is_done = false;
    // Another thread asks for the rectangles while this one waits. The flag is set after both
    // results are written, so they can be read here once it is seen.
    const std::jthread reader([&] {
        part = clv_view_get_rectangle(window.view, {1499, 1233, 500, 3}, false);
        gray = clv_view_get_rectangle(window.view, {1499, 1233, 3, 3}, true);
        is_done = true;
    });
    ASSERT_TRUE(wait_until([&] { return is_done.load(); }));
    ASSERT_TRUE(part && gray);
    // 500 columns are asked for from 1499 on, but the page ends at 1600, so 1600 - 1499 = 101
    // remain.
    EXPECT_EQ(part->width, 101); // to the edge
    // Row 1 is row 1234 of the page, and byte 3 begins the second pixel, column 1500, as a pixel
    // has three bytes. In the grey part the same pixel is byte 1.
    EXPECT_EQ(part->row(1)[3], 255);
    EXPECT_EQ(gray->pixel_type, CLV_IMG_GRAY);
    EXPECT_GT(gray->row(1)[1], 0);
    EXPECT_EQ(gray->row(0)[0], 0);
    // Column 1600 is the first one beyond the page, so nothing is left to cut and the result is
    // null.
    EXPECT_FALSE(clv_view_get_rectangle(window.view, {1600, 0, 10, 10}, false));

    // The last page still shows while the next one loads.
    window.command("tool=zoom121");
    ASSERT_TRUE(
        wait_until([&] { return clv_draw_get_image(clv_view_get_draw_widget(window.view))->is_whole(); }));
    clv_view_put_image(window.view, {.file = window.page(77)});
    // No waiting before this call: the rectangle has to come from the page just put, not from the
    // black one still on the screen.
    part = clv_view_get_rectangle(window.view, {0, 0, 10, 10}, false);
    ASSERT_TRUE(part);
    EXPECT_EQ(part->row(0)[0], 77);
}

// The line below the page exists in classic mode, and the calls that write to it have to be
// harmless before it is there and after it has been removed.
TEST(clv_view, in_classic_mode_the_line_below_tells_of_the_page)
{
    window window;
    clv_view_set_name(window.view, "ignored");
    clv_view_set_kvn_classic(window.view, true);
    clv_view_put_image(window.view, {.file = window.page(100), .name = "<Page> & 1"});
    window.settle();
    // The name contains characters that mean something in Pango markup and must appear as they
    // were given. An active view puts a space on either side of it.
    EXPECT_TRUE(find_label(window.view, "<Page> & 1"));
    clv_view_set_active(window.view, true);
    EXPECT_TRUE(find_label(window.view, " <Page> & 1 "));
    clv_view_put_image(window.view, {.file = window.page(101), .name = "Caf\xe9"}); // from an old disk
    window.settle();
    // The byte given is not valid UTF-8, which GTK labels need, so it is replaced by U+FFFD and
    // the rest of the name stays readable.
    EXPECT_TRUE(find_label(window.view, " Caf\uFFFD "));
    clv_view_put_image(window.view, {.file = window.files / "missing.jpg", .name = "Page 2"});
    window.settle();
    EXPECT_TRUE(find_label(window.view, "Page 2 Image missing"));
    clv_view_set_n_m(window.view, 2, 7);
    EXPECT_TRUE(find_label(window.view, "2/7"));
    clv_view_status_del(window.view);
    clv_view_set_name(window.view, "nobody reads this");
}
