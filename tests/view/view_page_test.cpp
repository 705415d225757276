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
        page->changed = [this](view_page_event event) { events += "BES"[event]; };
    }
    ~shown_page()
    {
        page.reset();
        gtk_widget_destroy(draw);
        g_object_unref(draw);
    }
    void write(const std::string &name, int width, int height) const
    {
        std::ofstream(folder.path() + '/' + name) << "P5 " << width << ' ' << height << " 255\n"
                                                  << std::string(static_cast<size_t>(width * height), 'x');
    }
    view_put_struct file(const std::string &name) const { return {.file = folder.path() + '/' + name}; }
    void settle() const
    {
        while (page->is_busy() || gtk_events_pending())
            gtk_main_iteration();
    }
    int width() const { return clv_draw_get_image(draw) ? clv_draw_get_image(draw)->size.width : 0; }

    const temp_folder folder;
    GtkWidget *draw = clv_draw_new();
    std::optional<view_page> page;
    std::string events; // begins, ends, shows
};

} // namespace

TEST(view_page, the_last_of_many_pages_stays)
{
    shown_page now;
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
    now.page->put_preview(now.file("1.pgm"));
    now.settle();
    EXPECT_EQ(now.width(), 100);
    view_put_struct again = now.file("1.pgm");
    again.force = true;
    now.page->put_preview(again);
    now.settle();
    EXPECT_EQ(now.width(), 150);
}
