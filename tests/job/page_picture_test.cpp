/*
 * Checks when a JPEG can go to the text recognition as it is and when it needs a copy. A plain
 * reader takes an sRGB picture directly; one with another profile has to be written anew without
 * it.
 */
#include "job/page_picture.h"

#include "image/clv_img_load.h"
#include "image/icc_profile.h"
#include "image/img_files.h"
#include "temp_folder.h"

#include <gtest/gtest.h>

// It embeds pictures in searchable documents, but leaves their profiles out.
TEST(page_picture, the_text_recognition_gets_the_colours_of_screens)
{
    const temp_folder folder;
    const std::string image = folder / "camera.jpg", copy = folder / "copy", profile = swapping_profile();
    write_jpeg(image, {}, {.profile = icc_srgb()});
    EXPECT_TRUE(page_picture_suits(image, "", READS_PLAIN));
    write_jpeg(image, {}, {.profile = profile});
    EXPECT_TRUE(page_picture_suits(image, "", READS_PICTURES));
    EXPECT_FALSE(page_picture_suits(image, "", READS_PLAIN));
    ASSERT_TRUE(page_picture_write(image, "", READS_PLAIN, copy));
    EXPECT_TRUE(icc_profile_of(copy).empty());
    const auto seen = clv_load_image(image.c_str()).image, given = clv_load_image(copy.c_str()).image;
    ASSERT_TRUE(seen && given);
    // Compares 100 pixels of three bytes in row 20: both files must look alike once loaded.
    EXPECT_EQ(memcmp(seen->row(20), given->row(20), 3 * 100), 0);
}
