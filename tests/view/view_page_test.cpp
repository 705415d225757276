/*
 * Loads real files through a view's page and checks which picture ends up in the drawing area. A
 * preview and an image are put separately: the preview is shown first, and the image replaces it
 * on reload or when the fit asks for it. Loading goes on beside the main loop, so a test puts
 * files, lets the loop run and then looks at the width, which tells which file is shown. Tests
 * that skip the waiting check what happens when requests overtake each other.
 */
#include "view/view_page.h"

#include "temp_folder.h"
#include "view/clv_draw.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>

namespace
{

// A view's page without the view, and files for it: "7.pgm" is 7 * 100 pixels wide.
struct shown_page {
    shown_page()
    {
        g_object_ref_sink(draw);
        for (int i = 1; i <= 10; ++i)
            write(std::to_string(i) + ".pgm", i * 100, 900);
        page.emplace(draw);
        // The letters are indexed by the event, so they must keep the order of view_page_event.
        page->changed = [this](view_page_event event) { events += "BES"[event]; };
    }
    ~shown_page()
    {
        // The page works on the drawing area and its handler writes to this object, so it must end
        // before both.
        page.reset();
        gtk_widget_destroy(draw);
        g_object_unref(draw);
    }
    void write(const std::string &name, int width, int height) const
    {
        // A binary PGM has one byte for each pixel after its header. The temporary stream closes
        // at the end of the statement, so the file is complete on return.
        std::ofstream(folder.path() + '/' + name) << "P5 " << width << ' ' << height << " 255\n"
                                                  << std::string(static_cast<size_t>(width * height), 'x');
    }
    view_put_struct file(const std::string &name) const { return {.file = folder.path() + '/' + name}; }
    void settle() const
    {
        // Waits in gtk_main_iteration while a load is busy, then drains what is pending. The size
        // of an image that is not shown may still be unread after this.
        while (page->is_busy() || gtk_events_pending())
            gtk_main_iteration();
    }
    const view_space &space() const { return clv_draw_get_space(draw); }
    int width() const { return clv_draw_get_image(draw) ? clv_draw_get_image(draw)->size.width : 0; }

    const temp_folder folder;
    GtkWidget *draw = clv_draw_new();
    std::optional<view_page> page;
    std::string events; // begins, ends, shows
};

// Notes each page that it hears of, by the width of its full image.
struct reader : tool {
    reader(tool_root &owner, std::string &its_pages) : tool(owner, TOOL_MSPLIT), pages(its_pages) {}
    std::string save_list() const override { return {}; }
    tool_parlist parlist(const tool_parlist_request &) const override { return {}; }
    void turn(tool_root &, const turned_page &) const override {}
    void page_changed() override { pages += std::to_string(root.space.full.width) + ' '; }
    std::string &pages;
};

} // namespace

TEST(view_page, the_last_of_many_pages_stays)
{
    shown_page now;
    // Nothing waits inside the loop, so each put overtakes the loads before it. The images are put
    // but never asked for, so the preview stays.
    for (int i = 1; i <= 10; ++i) {
        now.page->put_preview(now.file(std::to_string(i) + ".pgm"));
        now.page->put_image(now.file("1.pgm"));
    }
    now.settle();
    EXPECT_EQ(now.width(), 1000);
    EXPECT_EQ(now.page->shown, VIEW_PREVIEW);
    EXPECT_EQ(std::ranges::count(now.events, 'B'), std::ranges::count(now.events, 'E'));
}

TEST(view_page, a_damaged_page_says_so_and_the_next_one_shows)
{
    shown_page now;
    std::ofstream(now.folder.path() + "/bad.jpg") << "\xff\xd8\xff\xe0 no more";
    // The second round starts with 3.pgm on show, so a missing file must also take away the old
    // picture.
    for (const auto &[name, error, text] :
         {std::tuple{"bad.jpg", CLV_IMG_LOAD_ERR_CORRUPT_JPEG, "Corrupt jpeg file"},
          {"none.jpg", CLV_IMG_LOAD_ERR_OPEN, "Preview missing"}}) {
        now.page->put_preview(now.file(name));
        now.settle();
        EXPECT_EQ(now.page->error, error);
        EXPECT_STREQ(view_page_get_error_text(now.page->error, VIEW_PREVIEW), text);
        EXPECT_EQ(now.width(), 0);
        now.page->put_preview(now.file("3.pgm"));
        now.settle();
        EXPECT_EQ(now.width(), 300);
    }
}

TEST(view_page, zooming_brings_the_image_and_tools_stay_on_their_place)
{
    shown_page now;
    now.page->put_preview(now.file("1.pgm"));
    now.page->put_image(now.file("8.pgm"));
    now.settle();
    tool_root &root = clv_draw_get_tool_root(now.draw);
    for (int i = 0; i < 100 && root.space.full.width != 800; ++i) // read in the background
        gtk_main_iteration();
    // Set in pixels of the preview, 100 wide; on the image, 800 wide, the same place is 50 * 8 =
    // 400.
    tool_set_save_str(root, "tool vsplit x=50;", true);
    EXPECT_TRUE(now.page->reload(VIEW_IMAGE));
    EXPECT_EQ(now.width(), 100); // until the image is there
    now.settle();
    EXPECT_EQ(now.width(), 800);
    EXPECT_EQ(root.tools.at(0)->save_list(), "tool vsplit x=400;");

    now.page->lock_reload = true;
    EXPECT_FALSE(now.page->reload(VIEW_PREVIEW));
    now.page->put_none();
    EXPECT_EQ(now.width(), 0);
}

TEST(view_page, a_new_version_of_a_file_is_loaded_when_forced)
{
    shown_page now;
    now.page->put_preview(now.file("1.pgm"));
    now.settle();
    now.write("1.pgm", 150, 50);
    // The same name again is not read anew, so the old width of 100 stays until force is set.
    now.page->put_preview(now.file("1.pgm"));
    now.settle();
    EXPECT_EQ(now.width(), 100);
    view_put_struct again = now.file("1.pgm");
    again.force = true;
    now.page->put_preview(again);
    now.settle();
    EXPECT_EQ(now.width(), 150);
}

TEST(view_page, a_page_without_a_file_keeps_no_error_of_the_last_one)
{
    shown_page now;
    now.page->put_preview(now.file("none.jpg"));
    now.settle();
    now.page->put_preview({});
    EXPECT_EQ(now.page->error, CLV_IMG_LOAD_OK);
    now.page->put_preview(now.file("1.pgm"));
    // Must drop the running load at once: the checks below do not wait.
    now.page->put_preview({}); // while it loads
    EXPECT_EQ(now.page->error, CLV_IMG_LOAD_OK);
    EXPECT_EQ(now.width(), 0);
}

TEST(view_page, a_file_that_could_not_be_read_is_tried_again_when_it_is_put_again)
{
    shown_page now;
    now.page->put_preview(now.file("late.pgm"));
    now.settle();
    ASSERT_EQ(now.width(), 0);
    now.write("late.pgm", 120, 90); // the network is back
    // No force is needed here, unlike for a file that was loaded well.
    now.page->put_preview(now.file("late.pgm"));
    now.settle();
    EXPECT_EQ(now.width(), 120);
}

TEST(view_page, a_preview_after_its_image_still_stands_for_all_of_it)
{
    shown_page now;
    // With this fit the image comes by itself, without a call of reload.
    clv_draw_set_fit(now.draw, FIT_ZOOM);
    now.page->put_preview(now.file("1.pgm"));
    now.page->put_image(now.file("8.pgm"));
    now.settle();
    ASSERT_EQ(now.width(), 800);
    now.page->reload(VIEW_PREVIEW);
    now.settle();
    EXPECT_EQ(now.width(), 100);
    // The shown picture shrinks to 100, but the known size of the page must not, or tools would be
    // scaled wrongly.
    EXPECT_EQ(now.space().full.width, 800);
}

TEST(view_page, tools_that_look_at_a_page_know_its_full_size)
{
    shown_page now;
    std::string pages;
    tool_root &root = clv_draw_get_tool_root(now.draw);
    tool_add(root, std::make_unique<reader>(root, pages));
    now.page->put_preview(now.file("1.pgm"));
    now.settle(); // its image is put a moment later
    now.page->put_image(now.file("8.pgm"));
    // The size is read in the background, which settle does not wait for; this gives it about a
    // minute at most.
    for (int i = 0; i < 60000 && !pages.ends_with(" 800 "); ++i) {
        gtk_main_iteration_do(FALSE);
        g_usleep(1000);
    }
    EXPECT_EQ(pages, "100 800 ");

    // Zoomed before it has come, it is another page all the same.
    pages.clear();
    now.page->put_preview(now.file("2.pgm"));
    now.page->put_image(now.file("9.pgm"));
    // Asks for the image before its size may be known. The preview may be told first, so only the
    // end of the list is checked.
    now.page->reload(VIEW_IMAGE);
    now.settle();
    EXPECT_EQ(now.width(), 900);
    EXPECT_TRUE(pages.ends_with("900 "));
}

TEST(view_page, zooming_on_while_the_image_loads_does_not_begin_anew)
{
    shown_page now;
    now.write("large.pgm", 9000, 9000);
    now.page->put_preview(now.file("1.pgm"));
    now.page->put_image(now.file("large.pgm"));
    now.settle();
    clv_draw_set_fit(now.draw, FIT_ZOOM);
    // Asks again about every millisecond. If each call restarted the load, so large a file would
    // never be finished.
    for (int i = 0; i < 60000 && now.width() != 9000; ++i) { // a wheel that turns on and on
        now.page->reload(VIEW_IMAGE);
        gtk_main_iteration_do(FALSE);
        g_usleep(1000);
    }
    EXPECT_EQ(now.width(), 9000);
}

TEST(view_page, a_picture_without_a_file_keeps_all_its_pixels)
{
    shown_page now;
    now.page->put_picture(clv_img_new(9000, 9000, CLV_IMG_GRAY), VIEW_IMAGE);
    // Going from full scale to the window's size invites a smaller copy, but with no file to read
    // again, lost pixels could not come back.
    clv_draw_set_scale(now.draw, 1);
    clv_draw_set_fit(now.draw, FIT_WINDOW);
    EXPECT_TRUE(clv_draw_get_image(now.draw)->is_whole());
}
