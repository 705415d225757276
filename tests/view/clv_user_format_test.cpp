/*
 * Checks the window in which an operator scans the whole area and draws a document size on the
 * picture, against a simulated scanner. To show everything, the window changes some of the shared
 * settings for its scan and must put them back on closing, except for what was set with it or
 * chosen elsewhere meanwhile. The fixture joins the scanner, its settings in a bar and a job; a
 * signal opens the window, and the tests press its buttons and compare the settings. Scans run
 * while the main loop turns, so their results have to be waited for.
 */
#include "view/clv_user_format.h"

#include "dialog/settings.h"
#include "dialog/user.h"
#include "masks/mask_job.h"
#include "parameters/drx_par_update.h"
#include "scanner_sim.h"
#include "script-widgets/layout.h"
#include "script/script_module.h"
#include "script/signal_call.h"
#include "settings/clv_settings.h"
#include "settings/drx_get_par.h"
#include "view/clv_view.h"

#include <gmock/gmock.h>

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

// An operator with a scanner, its settings in a bar, and an open job.
struct clv_user_format : testing::Test {
    clv_user_format()
    {
        KVN_ENV.path_drx_tmp = program.folder.path();
        script_module_set_job_capture_path(job.path);
        par = drx_get_par(nullptr, scanner.address().c_str(), nullptr, nullptr);
        gtk_container_add(GTK_CONTAINER(main), bar);
        gtk_widget_show(main);
        clv_user_format_listen(bar, SLOT_MAIN);
        clv_settings_set(bar, par);
    }
    ~clv_user_format() override
    {
        // A test may end with the window still open. It goes first, while the bar and the settings
        // it works on still exist.
        if (GtkWidget *left = window())
            gtk_widget_destroy(left);
        gtk_widget_destroy(main);
    }
    GtkWidget *window()
    {
        g_autoptr(GList) windows = gtk_window_list_toplevels();
        for (GList *each = windows; each; each = each->next)
            if (CLV_IS_USER_FORMAT(each->data))
                return GTK_WIDGET(each->data);
        return nullptr;
    }
    GtkWidget *view()
    {
        return find_widget(window(), [](GtkWidget *one) { return CLV_IS_VIEW(one); });
    }
    GtkWidget *button(const char *text) { return find_button(window(), text); }
    // Close cannot be used during a scan, so its state tells whether one is running.
    bool is_ready() { return gtk_widget_is_sensitive(button("Close")); }
    void open()
    {
        kvn_script_signal_send("signal-kvn-settings-user-format");
        ASSERT_TRUE(window());
    }
    void open_and_scan()
    {
        open();
        ASSERT_TRUE(wait_until([&] { return is_ready() && clv_view_if_image_present(view()); }));
    }
    std::string drawn() { return clv_view_get_save_str(view()); }
    std::string value(const char *name) { return drx_par_get_entry(*par, name)->value; }

    // Built in this order and given up in reverse, so the settings end before the scanner they
    // came from.
    const settings program;
    const mask_job job;
    const scanner_sim scanner;
    std::shared_ptr<drx_par> par;
    GtkWidget *main = gtk_window_new(GTK_WINDOW_TOPLEVEL), *bar = clv_settings_new(0);
};

} // namespace

TEST_F(clv_user_format, a_drawn_size_becomes_the_scanners)
{
    // None of that may keep the whole from being seen.
    drx_par_merge_par_str(*par, "dpi:600+fileformat:pdf+splitting:auto+mirror:horizontal");
    open_and_scan();
    // The largest format measures 23386 by 16535 mil. At 300 dpi that is 23386 * 300 / 1000 = 7016
    // by 4961 pixels, so neither the 600 dpi nor the other settings from above had a part in it.
    EXPECT_THAT(drawn(), HasSubstr("w=7016 h=4961;"));
    EXPECT_EQ(value("splitting"), "auto");
    kvn_script_signal_send("signal-kvn-settings-user-format"); // no second one
    EXPECT_EQ(value("docsize") + " " + value("dpi") + " " + value("rotation"), "maxl 300 0");
    EXPECT_EQ(value("user_unit"), "mil");

    // Given for a page of 1000 by 1000, so the numbers are thousandths of the real one. An x of
    // 100 becomes a tenth of 23386, or 2339. Below the frame 1000 - 200 - 400 = 400 remain, and
    // user_y is 0.4 of 16535, or 6614.
    clv_view_set_save_str(view(), "size fit=2 w=1000 h=1000;user_format x=100 y=200 w=300 h=400;", true);
    click(button("Set"));
    EXPECT_EQ(value("docsize"), "user");
    EXPECT_EQ(value("user_x") + " " + value("user_w"), "2339 7013"); // of 23386 mil
    EXPECT_EQ(value("user_y") + " " + value("user_h"), "6614 6615"); // of 16535, from the bottom edge
    click(button("Close"));
    EXPECT_FALSE(window());
    EXPECT_EQ(value("docsize") + " " + value("user_w") + " " + value("dpi"), "user 7013 600")
        << "as set, and as before";
}

TEST_F(clv_user_format, a_look_changes_nothing)
{
    drx_par_merge_par_str(*par, "docsize:dina5p+dpi:400+rotation:90");
    drx_par_do_update(*par, DRX_PAR_CHECK_CHANGED);
    const std::string before = drx_par_gen_str(*par);
    open_and_scan();
    // Makes sure that the window has really changed the settings; otherwise finding them unchanged
    // after Close would prove nothing.
    EXPECT_NE(drx_par_gen_str(*par), before);
    click(button("Close"));
    EXPECT_EQ(drx_par_gen_str(*par), before);
    // Asks the scanner anew, since settings put back in this program alone would leave it with
    // those of the window.
    const auto scanners = drx_get_par(nullptr, scanner.address().c_str(), nullptr, nullptr);
    EXPECT_EQ(drx_par_get_entry(*scanners, "dpi")->value, "400") << "also for the next program";
    EXPECT_NE(drx_par_get_entry(*scanners, "docsize")->value, "maxl");
}

TEST_F(clv_user_format, what_is_chosen_in_the_bars_meanwhile_stays)
{
    drx_par_change(*par, "docsize:a5p+dpi:600+rotation:90", "test");
    open_and_scan();
    drx_par_change(*par, "dpi:400", "test");
    // A new scan needs 300 dpi again, so the 400 chosen since the first one must be remembered in
    // place of the 600 from before.
    click(button("Scan"));
    EXPECT_EQ(value("dpi"), "300");
    EXPECT_TRUE(wait_until([&] { return is_ready(); }));
    drx_par_change(*par, "rotation:180", "test");
    // The three values come from three moments: a5p from before the window, 400 from between the
    // scans, 180 from after the last one. The 90 and the 600 must not return.
    click(button("Close"));
    EXPECT_EQ(value("docsize") + " " + value("dpi") + " " + value("rotation"), "a5p 400 180");
}

TEST_F(clv_user_format, formats_are_kept_in_the_job_for_each_kind_of_scanner)
{
    open_and_scan();
    const std::string before = drawn();
    // Has to stand ready before the click, because the dialog is answered while the click is still
    // being handled. The name has spaces and a dot, which must survive being stored.
    const user names_it([](GtkWidget *dialog) {
        gtk_entry_set_text(GTK_ENTRY(find_all(dialog, GTK_TYPE_ENTRY).front()), "Index card 3.5");
        press(dialog, GDK_KEY_Return);
    });
    click(button("Save"));
    EXPECT_THAT(named_text_names(clv_user_format_saved(*par)), ElementsAre("Index card 3.5"));
    EXPECT_THAT(*named_text_load(clv_user_format_saved(*par), "Index card 3.5"), HasSubstr("docsize:user+"));

    clv_view_set_save_str(view(), "size fit=2 w=1000 h=1000;user_format x=1 y=2 w=300 h=400;", true);
    EXPECT_NE(drawn(), before);
    const user takes_it([](GtkWidget *dialog) { click(find_button(dialog, "Select")); });
    click(button("Load"));
    // Loading replaces the frame drawn in between by the one that was there at the time of saving.
    EXPECT_EQ(drawn(), before);

    // Another type of device has a list of its own in the same job, and that one is still empty.
    par->scanner.device_type += 1;
    EXPECT_THAT(named_text_names(clv_user_format_saved(*par)), ElementsAre());
    script_module_set_job_capture_path(nullptr);
    // With no job there is nowhere to keep a format, so Save is switched off once the change is
    // announced.
    kvn_script_signal_send("signal-kvn-job-changed");
    EXPECT_FALSE(gtk_widget_is_sensitive(button("Save")));
}

TEST_F(clv_user_format, a_scan_can_be_stopped_and_tells_what_goes_wrong)
{
    // The delay keeps the scan from ending before the test has tried to close the window.
    scanner.press("delay:1000");
    open();
    EXPECT_FALSE(is_ready());
    // Closing during a scan brings up this message and leaves the window open. Escape, sent to the
    // window further down, is what stops the scan.
    const user hears_that_it_is_scanning([](GtkWidget *message) {
        EXPECT_TRUE(find_label(message, "Scan active"));
        press(message, GDK_KEY_Return);
    });
    GdkEvent *closing = gdk_event_new(GDK_DELETE);
    closing->any.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(window())));
    gtk_main_do_event(closing);
    gdk_event_free(closing);
    ASSERT_TRUE(window());
    press(window(), GDK_KEY_Escape);
    EXPECT_TRUE(wait_until([&] { return is_ready(); }));

    // The next scan fails at once. The operator must be told, and the window must be ready for
    // another try.
    scanner.press("delay:0+fault:paperjam");
    bool is_told = false;
    const user reads([&](GtkWidget *message) {
        is_told = true;
        press(message, GDK_KEY_Return);
    });
    click(button("Scan"));
    EXPECT_TRUE(wait_until([&] { return is_told && is_ready(); }));
    click(button("Scan"));
    gtk_widget_destroy(window()); // ends the run
}

TEST_F(clv_user_format, shows_what_the_scanner_sees_that_was_connected_last)
{
    const scanner_sim next;
    // The bar still has the first scanner when the window opens, while the slot has this one
    // already.
    script_module_set_drx_par(drx_get_par(nullptr, next.address().c_str(), nullptr, nullptr), SLOT_MAIN);
    scanner.press("delay:1000");
    open();
    // The window has to leave the slow scan and start again with the new scanner. Its list of
    // requests proves that the picture was asked of it and did not come from the first one.
    kvn_script_signal_send("signal-script-settings-init"); // while the other one is still scanning
    ASSERT_TRUE(wait_until([&] { return is_ready() && clv_view_if_image_present(view()); }));
    EXPECT_THAT(next.requests(), Contains(HasSubstr("/cgi/scan")));
}
