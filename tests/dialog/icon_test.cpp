/*
 * Loads icons by name and compares them by size and pixels. icon_first and icon_next walk the
 * table with a position kept between calls, so one walk has to end before another starts. The icon
 * size and the user's icon folder are global settings, set before the icons that depend on them
 * are asked for. Window logos and cursor shapes are checked at the end.
 */
#include "dialog/icon.h"

#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "platform/data_path.h"
#include "temp_folder.h"

#include <gtest/gtest.h>

#include <cstring>
#include <set>

namespace
{

std::string pixels(GdkPixbuf *picture)
{
    return {reinterpret_cast<const char *>(gdk_pixbuf_get_pixels(picture)),
            gdk_pixbuf_get_byte_length(picture)};
}

uint32_t middle_pixel(GdkPixbuf *picture)
{
    // Height and width are halved before they are multiplied: in a 24 by 24 picture this is row 12
    // times the rowstride plus column 12 times the channels. Alpha is left out of the result.
    const guchar *pixel = gdk_pixbuf_get_pixels(picture) +
                          gdk_pixbuf_get_height(picture) / 2 * gdk_pixbuf_get_rowstride(picture) +
                          gdk_pixbuf_get_width(picture) / 2 * gdk_pixbuf_get_n_channels(picture);
    return pixel[0] << 16 | pixel[1] << 8 | pixel[2];
}

constexpr char GREEN_SQUARE[] = "<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'><rect "
                                "width='9' height='9' fill='#0f0'/></svg>";

void expect_pictures_of_size(int size)
{
    global_prop.icon_width = global_prop.icon_height = size;
    std::set<std::string> files, pictures;
    for (const icon_row *icon = icon_first(); icon; icon = icon_next(false)) {
        GdkPixbuf *picture = icon_get_pixbuf(icon->name);
        ASSERT_TRUE(picture) << icon->name;
        // Icons named dlg_ are twice the size: 48 for 24, and 74 for 37.
        EXPECT_EQ(gdk_pixbuf_get_width(picture), strncmp(icon->name, "dlg_", 4) ? size : 2 * size)
            << icon->name;
        // Icons may share a file, so pixels are compared once per file; two files with the same
        // picture fail.
        if (files.insert(icon->file_base).second) {
            EXPECT_TRUE(pictures.insert(pixels(picture)).second) << icon->name << " looks like another";
        }
    }
    EXPECT_EQ(files.size(), 111u);
}

} // namespace

TEST(icon, each_has_a_picture_of_its_own) { expect_pictures_of_size(24); }

TEST(icon, any_size_can_be_chosen) { expect_pictures_of_size(37); }

TEST(icon, a_name_without_an_icon_gives_none)
{
    EXPECT_TRUE(GTK_IS_IMAGE(icon_get("exit")));
    // Names are matched with their case, so "Exit" does not find "exit".
    for (const char *name : {"Exit", "", static_cast<const char *>(nullptr)}) {
        EXPECT_FALSE(icon_get(name));
        EXPECT_FALSE(icon_get_pixbuf(name));
    }
}

TEST(icon, the_set_of_the_user_wins_where_it_can_be_read)
{
    const temp_folder folder;
    KVN_ENV.icon.active = folder.path();
    folder.file("ICON_exit.svg", GREEN_SQUARE);
    folder.file("ICON_ok.svg", GREEN_SQUARE);
    std::filesystem::copy(data_path("pixmaps/48/ICON_ok.png"), folder / "ICON_ok.png");
    // save_one_to_file is drawn from ICON_scan, so with this copy it has to look like close.
    std::filesystem::copy(data_path("pixmaps/48/ICON_close.png"), folder / "ICON_scan.png");
    // This is no complete SVG: a file that cannot be parsed has to lead back to the built-in icon.
    folder.file("ICON_delete.svg", "<svg");

    EXPECT_EQ(middle_pixel(icon_get_pixbuf("exit")), 0x00ff00u);
    EXPECT_EQ(gdk_pixbuf_get_width(icon_get_pixbuf("exit")), 24);
    EXPECT_EQ(middle_pixel(icon_get_pixbuf("ok")), 0x00ff00u) << "the SVG comes before the PNG";
    EXPECT_EQ(middle_pixel(icon_get_pixbuf("save_one_to_file")), middle_pixel(icon_get_pixbuf("close")));

    GdkPixbuf *built_in = gdk_pixbuf_new_from_file(data_path("pixmaps/24/ICON_delete.png").c_str(), nullptr);
    EXPECT_EQ(pixels(icon_get_pixbuf("delete_file")), pixels(built_in)) << "the user's is broken";
    g_object_unref(built_in);
}

TEST(icon, the_overview_walks_through_the_listed_ones)
{
    int count = 0;
    for (const icon_row *icon = icon_first(); icon; icon = icon_next(true), count++)
        EXPECT_TRUE(icon->listed) << icon->name;
    EXPECT_EQ(count, 89);
    // Asking again after the end still gives null.
    EXPECT_FALSE(icon_next(true));
}

TEST(icon, windows_have_a_logo_in_all_sizes)
{
    std::vector<int> sizes;
    for (GList *logo = kvn_get_logo_list(); logo; logo = logo->next)
        sizes.push_back(gdk_pixbuf_get_width(GDK_PIXBUF(logo->data)));
    EXPECT_EQ(sizes, std::vector({16, 24, 32, 48, 64, 128}));
}

TEST(cursor, numbers_choose_shapes)
{
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    cursor_set(window, 1); // no window on the screen yet: nothing happens
    cursor_set(nullptr, 1);
    gtk_widget_realize(window);

    // These numbers must also take away a shape set before: 12 comes right after 11, which has
    // one.
    const std::set<int> without_shape = {-1, 0, 12, 13, 23, 24};
    for (int index = -1; index <= 24; index++) {
        cursor_set(window, index);
        GdkCursor *cursor = gdk_window_get_cursor(gtk_widget_get_window(window));
        EXPECT_EQ(!cursor, without_shape.contains(index)) << index;
    }
    cursor_set(window, 22);
    EXPECT_EQ(gdk_cursor_get_cursor_type(gdk_window_get_cursor(gtk_widget_get_window(window))), GDK_WATCH);
    gtk_widget_destroy(window);
}
