#include "scan/image_info.h"

#include "temp_folder.h"

#include <gtest/gtest.h>

TEST(image_infos, have_a_default_for_all_that_is_missing)
{
    temp_folder folder;
    for (const std::string &path : {folder / "0000/0012", folder.file("damaged", "group {{")}) {
        auto info = image_info_read(path.c_str());
        ASSERT_TRUE(info);
        EXPECT_EQ(info->capture_user, "unknown-capture-user");
        EXPECT_EQ(info->local_host, "localhost");
        EXPECT_EQ(info->fileformat, "format");
        EXPECT_EQ(info->dpi, "");
        EXPECT_EQ(info->image_width, 0);
    }
    EXPECT_EQ(image_info_read((folder / "0000/0012").c_str())->file_id, "0000/0012");
    EXPECT_FALSE(std::filesystem::exists(folder / "0000"));
    EXPECT_FALSE(image_info_read(nullptr));
    EXPECT_FALSE(image_info_read("0012"));
}

TEST(image_infos, tell_how_an_image_was_scanned)
{
    temp_folder folder;
    std::string path = folder.file("info-0012", "version=2\n string settings \"dpi:300+tiff_compr:g4\"\n"
                                                " string format \"tif\"\n int image_width 2480\n"
                                                " int scan_time 1798728756\n string user_name \"A 7\"\n");
    auto info = image_info_read(path.c_str());
    EXPECT_EQ(info->dpi, "300");
    EXPECT_EQ(info->tiff_compr, "g4");
    EXPECT_EQ(info->fileformat, "tif");
    EXPECT_EQ(info->image_width, 2480);
    EXPECT_EQ(info->scan_time, 1798728756);
    EXPECT_EQ(info->user_name, "A 7");
}
