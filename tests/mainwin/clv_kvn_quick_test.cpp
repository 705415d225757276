/*
 * Follows one session from the main window to the quick scan window and back: a batch is scanned
 * there, its pages are saved into the main window, and its settings are taken over on closing. It
 * is a single test because each stage needs the pages and settings of the one before. Scanning
 * goes on by itself, so the steps wait for a page count or an activity flag to change.
 */
#include "commands/activity.h"
#include "main_window.h"
#include "parameters/drx_par_entry.h"
#include "parameters/drx_par_update.h"
#include "quickscan/clv_quick_scan.h"
#include "script/script_module.h"

TEST_F(main_window, takes_the_pages_of_quick_scan)
{
    scan("signal-kvn-single-scan");
    send("signal-kvn-quickscan");
    EXPECT_EQ(send("signal-kvn-single-scan"), 1); // scans are for that window now
    GtkWidget *quick_scan = nullptr;
    g_autoptr(GList) windows = gtk_window_list_toplevels();
    // Looks through the top-level windows and stops at the first quick scan view. The list is
    // freed at the end of the test, the windows in it are not.
    for (GList *window = windows; window && !quick_scan; window = window->next)
        quick_scan =
            find_widget(GTK_WIDGET(window->data), [](GtkWidget *one) { return CLV_IS_QUICK_SCAN(one); });
    ASSERT_TRUE(quick_scan);

    const auto scanned = [quick_scan] { return clv_quick_scan_get_img_list(quick_scan).size(); };
    send("signal-pad-batch-scan");
    EXPECT_TRUE(wait_until([&] { return scanned() >= 3; }));
    send("signal-stop");
    EXPECT_TRUE(wait_until([] { return !(activities() & ACTIVE_QUICK_SCAN); }));
    // Counted after the activity has ended, since pages may still come in after the stop signal.
    const int all = static_cast<int>(scanned());
    EXPECT_EQ(send("signal-pad-save-images-to-kvn"), 0);
    // The one page scanned at the start plus the whole batch. The pages are moved, not copied, so
    // the quick scan window is empty afterwards.
    EXPECT_EQ(count(), 1 + all);
    EXPECT_EQ(scanned(), 0);

    // A size that is drawn there is its own.
    const auto docsize = [](int slot) {
        return drx_par_get_entry(*script_module_get_drx_par(slot), "docsize")->value;
    };
    // Remembered to show that neither drawing a size there nor taking over the settings later
    // changes the size of the main job.
    const std::string of_the_job = docsize(SLOT_MAIN);
    send("signal-kvn-settings-user-format");
    EXPECT_EQ(docsize(SLOT_QUICK_SCAN), "maxl");
    EXPECT_EQ(docsize(SLOT_MAIN), of_the_job);
    EXPECT_TRUE(wait_until([] { return !activities(); }));

    // Its settings come along, if the user wants them.
    drx_par_merge_par_str(*script_module_get_drx_par(SLOT_QUICK_SCAN), "dpi:400");
    bool is_asked = false;
    // Has to be there before the window is closed, as closing brings up the question. The flag
    // tells the wait below that it has been answered.
    const user agrees([&is_asked](GtkWidget *question) {
        gtk_button_clicked(GTK_BUTTON(find_button(question, "Yes")));
        is_asked = true;
    });
    clv_quick_scan_exit(quick_scan, false);
    EXPECT_TRUE(wait_until([&is_asked] { return is_asked; }));
    EXPECT_TRUE(drx_par_is_set(*script_module_get_drx_par(SLOT_MAIN), "dpi", "400"));
    EXPECT_EQ(docsize(SLOT_MAIN), of_the_job);
    // With the other window closed, scans go to the main window again, which adds one page.
    scan("signal-kvn-single-scan");
    EXPECT_EQ(count(), 2 + all);
}
