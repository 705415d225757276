#include "mainwin/clv_kvn.h"

#include "../dialog/user.h"
#include "../jobs/jobs_home.h"
#include "config/global_prop.h"
#include "config/kvn_cfg.h"
#include "config/user_talk.h"
#include "img-window/clv_img_mng.h"
#include "imgmng/img_import.h"
#include "imgmng/img_page.h"
#include "imgmng/img_position.h"
#include "mainwin/scanner_cache.h"
#include "quickscan/clv_quick_scan.h"
#include "scanner/clv_events.h"
#include "scanner/drx_par_entry.h"
#include "scanner/drx_par_update.h"
#include "scanner_sim.h"
#include "script/kvn_script.h"
#include "script/script_module.h"
#include "script/script_signal.h"

namespace
{

// The main window with an open job and a scanner.
class main_window : public jobs_home
{
protected:
    main_window()
    {
        kvn_env &env = *KVN_ENV;
        std::filesystem::create_directory(env.path_cfg_scanner = home / "scanner");
        env.path_tmp = env.path_drx_tmp;
        env.cfg = kvn_cfg_new((home / "settings").c_str(), LOCK_MODE_WRITE);
        gtk_window_set_default_size(GTK_WINDOW(top), 1000, 700);
        gtk_container_add(GTK_CONTAINER(top), kvn);
        gtk_widget_show(kvn);
        gtk_widget_show(top);
        send("signal-kvn-scanner-select", ("ScannerAddress=" + scanner.address()).c_str());
        EXPECT_EQ(clv_kvn_open_job(kvn, letters, KVN_MODE_SCAN), 0);
        EXPECT_TRUE(wait_until([this] { return !clv_img_mng_busy(pages); }));
    }
    ~main_window() override
    {
        gtk_widget_destroy(top);
        kvn_connect_clear_cache();
    }

    static int send(const char *signal, const char *message = nullptr)
    {
        return kvn_script_signal_send(signal, message);
    }
    // Once the scan is over.
    int count() const
    {
        EXPECT_TRUE(wait_until([this] { return !clv_img_mng_busy(pages); }));
        return clv_img_mng_images_avail(pages);
    }
    void scan(const char *signal, const char *message = nullptr) const
    {
        EXPECT_EQ(send(signal, message), 0);
        count();
    }

    scanner_sim scanner;
    const std::string letters = make("default", "Letters").pointer; // the job's
    GtkWidget *const top = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    GtkWidget *const kvn = clv_kvn_new(GTK_WINDOW(top));
    GtkWidget *const pages = find_all(kvn, clv_img_mng_get_type()).at(0);
};

} // namespace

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

TEST_F(main_window, takes_the_pages_of_quick_scan)
{
    KVN_ENV->path_drx_pad_sessions = home / "sessions";
    scan("signal-kvn-single-scan");
    send("signal-kvn-quickscan");
    EXPECT_EQ(send("signal-kvn-single-scan"), 1); // scans are for that window now
    GtkWidget *quick_scan = nullptr;
    g_autoptr(GList) windows = gtk_window_list_toplevels();
    for (GList *window = windows; window && !quick_scan; window = window->next)
        quick_scan =
            find_widget(GTK_WIDGET(window->data), [](GtkWidget *one) { return CLV_IS_QUICK_SCAN(one); });
    ASSERT_TRUE(quick_scan);

    const auto scanned = [quick_scan] { return clv_quick_scan_get_img_list(quick_scan).size(); };
    send("signal-pad-batch-scan");
    EXPECT_TRUE(wait_until([&] { return scanned() >= 3; }));
    send("signal-stop");
    EXPECT_TRUE(wait_until([] { return (global_flags & ACTIVE_QUICK_SCAN) == 0; }));
    const int all = static_cast<int>(scanned());
    EXPECT_EQ(send("signal-pad-save-images-to-kvn"), 0);
    EXPECT_EQ(count(), 1 + all);
    EXPECT_EQ(scanned(), 0);

    // Its settings come along, if the user wants them.
    drx_par_merge_par_str(*script_module_get_drx_par(SLOT_QUICK_SCAN), "dpi:400");
    bool is_asked = false;
    const user agrees([&is_asked](GtkWidget *question) {
        gtk_button_clicked(GTK_BUTTON(find_button(question, "Yes")));
        is_asked = true;
    });
    clv_quick_scan_exit(quick_scan, false);
    EXPECT_TRUE(wait_until([&is_asked] { return is_asked; }));
    EXPECT_TRUE(drx_par_is_set(*script_module_get_drx_par(SLOT_MAIN), "dpi", "400"));
    scan("signal-kvn-single-scan");
    EXPECT_EQ(count(), 2 + all);
}
