#include "editors/clv_index_test.h"

#include "dialog/user.h"
#include "editors/source_view.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

namespace
{

std::vector<GtkWidget *> pages(GtkWidget *window)
{
    std::vector<GtkWidget *> found;
    find_widget(window, [&found](GtkWidget *one) {
        if (CLV_IS_SOURCE_VIEW(one))
            found.push_back(one);
        return false;
    });
    return found;
}

constexpr char SCRIPT[] = R"(
function __func_image_path__ { strcpy(image_path, "/deeds"); }
function __func_generate_display_names__ { __append_display_list__("same.tif"); }
)";

} // namespace

TEST(clv_index_test, warns_of_double_names_once_it_is_there)
{
    const temp_folder folder;
    GtkWidget *window = clv_index_test_new();
    clv_index_test_set_path(window, folder.path());
    ASSERT_EQ(pages(window).size(), 3u);
    EXPECT_EQ(clv_source_view_get_text(pages(window)[0]), "ERROR: init num script\n");

    folder.file("num-script", SCRIPT);
    clv_index_test_set_path(window, folder.path());
    EXPECT_TRUE(find_label(window, "/deeds"));
    EXPECT_TRUE(find_label(window, "ERROR double filenames: /deeds/same.tif"));
    EXPECT_EQ(clv_source_view_get_text(pages(window)[0]).substr(0, 32), "/deeds/same.tif\n/deeds/same.tif\n");
    EXPECT_TRUE(gtk_widget_is_sensitive(pages(window)[0]));
    EXPECT_FALSE(gtk_widget_is_sensitive(pages(window)[1]));

    gtk_widget_show(window);
    bool told = false;
    const user reads([&told](GtkWidget *message) {
        told = find_label(message, "ERROR double filenames");
        gtk_widget_destroy(message);
    });
    EXPECT_TRUE(wait_until([&told] { return told; }));
    gtk_widget_destroy(window);
}
