/*
 * Checks that the image panel keeps step with a job: the test changes or shows images through
 * image_manager and then compares the rows, the entry fields and the image shown.
 */
#include "dialog/user.h"
#include "image_manager.h"
#include "layout.h"
#include "script/script_module.h"
#include "script/signal_call.h"

TEST(scr_img_list, follows_the_job_and_shows_the_image_chosen)
{
    image_manager job{{{3, "a"}, {1, "b"}, {2, "c"}}};
    layout window("item img_list \"panel\" { }");
    GtkWidget *panel = window.at("panel"),
              *list = find_widget(panel, [](GtkWidget *one) { return GTK_IS_TREE_VIEW(one); });
    const auto shows = [&](const char *text) {
        return find_widget(panel, [text](GtkWidget *one) {
                   return GTK_IS_ENTRY(one) && !strcmp(gtk_entry_get_text(GTK_ENTRY(one)), text);
               }) != nullptr;
    };
    script_module_set_job_capture_path("/job");
    job.open();
    job.open(); // another job, right after the first
    EXPECT_EQ(listed(list), "a 1/3, b 2/1, c 3/2");
    EXPECT_TRUE(shows("1") && shows("a"));

    choose_row(list, 2);
    EXPECT_EQ(job.shown(), "c");
    EXPECT_TRUE(shows("3") && shows("c"));

    kvn_script_signal_send("signal-intern-img-mng-changed", "cmd=2&text=zone"); // not about an image
    // The new image moves all others back by one, but only the rows of images shown afterwards are
    // renewed: "a" goes from 1/3 to 2/3, while "b" keeps 2/1 although it is third now.
    job.images.insert(job.images.begin(), {4, "new"});
    job.show(0);
    job.show(1);
    EXPECT_EQ(listed(list), "a 2/3, b 2/1, c 3/2, new 1/4");
    job.remove(2);
    EXPECT_EQ(listed(list), "a 2/3, c 3/2, new 1/4");

    kvn_script_signal_send("signal-kvn-job-changed");
    EXPECT_TRUE(shows("a"));
    script_module_set_job_capture_path("/new job"); // without images
    kvn_script_signal_send("signal-kvn-job-changed");
    EXPECT_EQ(listed(list), "");
    EXPECT_FALSE(shows("a"));
}
