#include "config/user_talk.h"
#include "imgmng/img_import.h"
#include "imgmng/img_page.h"
#include "imgmng/img_position.h"
#include "main_window.h"
#include "scanner/clv_events.h"
#include "script/kvn_script.h"

TEST_F(main_window, goes_on_after_a_paper_jam)
{
    scanner.press("fault:paperjam+fault_at:scan+fault_after:2+fault_count:1");
    std::string told;
    const user reads([&](GtkWidget *window) {
        for (GtkWidget *const each : find_all(window, GTK_TYPE_LABEL))
            told += gtk_label_get_text(GTK_LABEL(each)) + std::string("\n");
        press(window, GDK_Return);
    });
    scan("signal-kvn-batch-scan", "count=5");
    EXPECT_THAT(told, testing::HasSubstr("jam"));
    EXPECT_EQ(count(), 2);
    scan("signal-kvn-single-scan");
    EXPECT_EQ(count(), 3);
}

TEST_F(main_window, is_an_element_of_layouts_but_only_once)
{
    const kvn_script_ptr script = kvn_script_load_from_mem(R"(item top "window" { item kvn { } })", "test");
    user_talk_set({});
    EXPECT_FALSE(kvn_script_exec(*script, "window", nullptr));
    gtk_widget_destroy(kvn);
    GtkWidget *const another = kvn_script_exec(*script, "window", nullptr);
    ASSERT_TRUE(another);
    gtk_widget_show(another);
    gtk_widget_destroy(another);
}

TEST_F(main_window, scans_when_the_scanners_own_button_is_pressed)
{
    clv_kvn_close_job(kvn);
    KVN_EVENTS = std::make_unique<clv_events>();
    EXPECT_EQ(clv_kvn_open_job(kvn, letters, KVN_MODE_SCAN), 0);
    for (int wanted = 1; wanted <= 3; ++wanted) {
        if (wanted == 2)
            scan("signal-kvn-single-scan"); // the session that listens is no hindrance
        else
            scanner.press("start");
        EXPECT_TRUE(wait_until([&] { return clv_img_mng_images_avail(pages) == wanted; }));
        count(); // until the scan is over
    }
    clv_kvn_close_job(kvn);
    KVN_EVENTS = nullptr;
}

TEST_F(main_window, opens_a_job_for_viewing_when_the_scanner_is_off)
{
    scan("signal-kvn-single-scan");
    clv_kvn_close_job(kvn);
    kvn_connect_clear_cache();
    scanner.stop();
    std::optional<user> reads;
    const user closes([&reads](GtkWidget *dialog) {
        GtkWidget *const button = find_button(dialog, "Close");
        EXPECT_TRUE(wait_until([button] { return gtk_widget_get_mapped(button) != 0; }));
        reads.emplace([](GtkWidget *message) { press(message, GDK_KEY_Return); });
        gtk_button_clicked(GTK_BUTTON(button));
    });
    EXPECT_EQ(clv_kvn_open_job(kvn, letters, KVN_MODE_SCAN), 0);
    EXPECT_EQ(count(), 1);
    EXPECT_TRUE(find_label(kvn, "Ready, viewer mode"));
}
