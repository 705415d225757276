#include "dialog/kvn_gtk.h"

#include <gtest/gtest.h>

TEST(kvn_gtk, buttons_show_their_images)
{
    gboolean images = FALSE;
    g_object_get(gtk_settings_get_default(), "gtk-button-images", &images, nullptr);
    EXPECT_TRUE(images);
}
