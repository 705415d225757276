/*
 * Tests the scan tool, which shows a preview of a document and brings only the drawn regions of it
 * into the job. The usual course is preview(), draw(), then the signal that saves the regions,
 * after which the pages are counted and the requests to the scanner are read. Those requests tell
 * whether the paper was scanned anew or more was fetched from the same document. Other tests close
 * and open the tool, its job or a settings file and check that the regions survive.
 */
#include "config/kvn_cfg_job_dir.h"
#include "hotkeys/signal_hotkey_run.h"
#include "image/clv_img_check.h"
#include "main_window.h"
#include "scan-tool/clv_scan_tool.h"
#include "script/script_module.h"
#include "view/clv_view.h"

using testing::HasSubstr;

namespace
{

// The scan tool with a preview of the document that lies on the scanner.
class scan_tool : public main_window
{
protected:
    // Each test therefore starts with the tool open, but without a document in it. preview() has
    // to come before anything that needs one.
    scan_tool() { open(); }

    void open()
    {
        EXPECT_EQ(send("signal-kvn-scantool"), 0);
        find();
    }
    // Looks through all toplevel windows, as the tool has one of its own. It is separate from
    // open() because a job can open the tool itself. ASSERT_TRUE needs a function that returns
    // void, so it could not stand in the constructor.
    void find()
    {
        // The caller owns the list but not the windows in it, so only the list is freed.
        g_autoptr(GList) windows = gtk_window_list_toplevels();
        for (GList *window = windows; window; window = window->next)
            for (GtkWidget *const found : find_all(GTK_WIDGET(window->data), clv_scan_tool_get_type()))
                tool = found;
        ASSERT_TRUE(tool);
    }
    // The member is emptied before the window is destroyed, so that no pointer to a dead widget is
    // left behind.
    void close() { gtk_widget_destroy(gtk_widget_get_toplevel(std::exchange(tool, nullptr))); }
    void preview() const
    {
        // Opening the tool may still keep the view busy. After the signal, being free is not
        // enough either, as that could also hold before the picture has come.
        EXPECT_TRUE(wait_until([this] { return is_free(); }));
        EXPECT_EQ(send("signal-tool-single-scan"), 0);
        EXPECT_TRUE(wait_until([this] { return clv_scan_tool_if_image_present(tool) && is_free(); }));
    }
    bool is_free() const { return !(activities() & ACTIVE_ANY_SCAN) && !clv_view_busy(view()); }
    GtkWidget *view(int side = DRX_FRONT) const
    {
        // The back is the second view and exists only in duplex view. at() throws if it is asked
        // for without one.
        return find_all(tool, clv_view_get_type()).at(side == DRX_BACK ? 1 : 0);
    }
    void draw(const full_rect &region, int side = DRX_FRONT) const
    {
        clv_view_tool_rect_new(view(side), {region});
    }
    bool shows(const char *text) const
    {
        return std::ranges::any_of(find_all(tool, GTK_TYPE_LABEL), [text](GtkWidget *label) {
            return strstr(gtk_label_get_text(GTK_LABEL(label)), text);
        });
    }
    // What the scanner was asked for since the last time.
    std::string asked()
    {
        std::string all;
        const std::vector<std::string> requests = scanner.requests();
        // The scanner lists its requests from the beginning, and `heard` remembers how many were
        // read. With 5 read and 8 listed, entries 5 to 7 are returned. Each call uses them up for
        // the next.
        for (; heard < requests.size(); ++heard)
            all += requests[heard] + '\n';
        return all;
    }
    static void set_duplex(bool on) { send("signal-script-settings-set", on ? "duplex:on" : "duplex:off"); }

    GtkWidget *tool = nullptr;
    size_t heard = 0;
};

} // namespace

TEST_F(scan_tool, brings_what_was_drawn_of_a_document_that_is_scanned_once)
{
    preview();
    // Reading the requests here also clears the way: what is read after the saving can no longer
    // contain the scan of the preview.
    EXPECT_THAT(asked(), HasSubstr("/cgi/scan?"));
    EXPECT_TRUE(shows("width="));
    draw({100, 200, 300, 400});
    draw({500, 600, 700, 800});
    scan("signal-tool-save-images-to-kvn");
    EXPECT_EQ(count(), 2);
    // The main window may be hidden; and who takes more of the same document sees that it has come.
    EXPECT_TRUE(wait_until([this] { return shows("New pages in the job: 2 of 2"); }));
    const std::string of_the_same = asked();
    EXPECT_THAT(of_the_same, HasSubstr("image_x:100+image_y:200+image_w:300+image_h:400"));
    EXPECT_THAT(of_the_same, HasSubstr("image_x:500+image_y:600+image_w:700+image_h:800"));
    EXPECT_THAT(of_the_same, Not(HasSubstr("/cgi/scan?")));

    scan("signal-kvn-single-scan"); // the next document, with the same regions
    // Two regions make two more pages. Without the scan tool, the scan below brings the whole page
    // as a single one.
    EXPECT_EQ(count(), 4);
    EXPECT_THAT(asked(), HasSubstr("/cgi/scan?"));
    scan("signal-kvn-single-scan", "with_scantool=no");
    EXPECT_EQ(count(), 5);
}

// The scanner no longer has the document that the user sees.
TEST_F(scan_tool, brings_nothing_of_a_document_that_the_main_window_has_scanned_since)
{
    const auto is_offered = [this](bool on) {
        return wait_until([&] {
            return gtk_widget_is_sensitive(find_button(tool, "Into the job")) == (on ? TRUE : FALSE);
        });
    };
    preview();
    draw({100, 200, 300, 400});
    EXPECT_TRUE(is_offered(true));
    scan("signal-kvn-single-scan");
    EXPECT_EQ(count(), 1);
    EXPECT_TRUE(is_offered(false));
    {
        const user reads([](GtkWidget *message) { press(message, GDK_KEY_Return); });
        // The signal can be sent although the button is off, for example by a hotkey, so it has to
        // refuse by itself and add no page.
        EXPECT_EQ(send("signal-tool-save-images-to-kvn"), 1);
    }
    EXPECT_EQ(count(), 1);
    preview();
    EXPECT_TRUE(is_offered(true));
    scan("signal-tool-save-images-to-kvn");
    EXPECT_EQ(count(), 2);
    EXPECT_TRUE(is_offered(true));
}

TEST_F(scan_tool, mirrors_the_regions_for_a_back_that_is_not_on_show)
{
    set_duplex(true);
    preview();
    draw({100, 200, 300, 400});
    scan("signal-tool-save-images-to-kvn");
    EXPECT_EQ(count(), 2);
    // The region reaches from 100 to 100 + 300 = 400. Seen from behind, its right edge becomes the
    // left one, so it starts at the full width minus 400, at the same height.
    const int width = clv_view_get_tool_root(view()).space.full.width;
    EXPECT_THAT(asked(), HasSubstr("image_x:" + std::to_string(width - 400) + "+image_y:200"));

    EXPECT_EQ(send("signal-tool-set-duplex-view", "1"), 0);
    preview();
    draw({50, 60, 70, 80}, DRX_BACK);
    scan("signal-tool-save-images-to-kvn");
    EXPECT_EQ(count(), 4);
    const std::string both = asked();
    EXPECT_THAT(both, HasSubstr("set-back?"));
    // Only what follows the change to the back counts. There the region drawn on the back is used
    // as it is, without mirroring.
    EXPECT_THAT(both.substr(both.find("set-back?")),
                HasSubstr("image_x:50+image_y:60+image_w:70+image_h:80"));

    set_duplex(false);
    preview();
    set_duplex(true); // the document on show has no back
    EXPECT_FALSE(clv_scan_tool_if_image_present(tool));
    preview();
    EXPECT_EQ(clv_view_get_tool_root(view(DRX_BACK)).tools.size(), 1);
}

TEST_F(scan_tool, has_the_same_regions_when_it_or_its_job_is_opened_again)
{
    preview();
    draw({100, 200, 300, 400});
    const std::string drawn = clv_scan_tool_get_save_str(tool, DRX_FRONT);
    close();
    open();
    preview();
    EXPECT_EQ(clv_scan_tool_get_save_str(tool, DRX_FRONT), drawn);

    clv_kvn_close_job(kvn); // which closes the tool
    const std::string file =
        kvn_cfg_gen_job_files_path(job_place_of(letters).capture.c_str(), "job-properties");
    // Makes the job open the tool by itself, which is why find() is enough further down.
    const auto properties = kvn_cfg_new(file.c_str(), LOCK_MODE_WRITE);
    kvn_cfg_id_set_int(properties->root, "JobProperties.ScantoolOpenMode", 1);
    EXPECT_EQ(kvn_cfg_write(*properties), 0);
    // The tool went with its job, so the pointer is only dropped here; close() would use a dead
    // widget.
    tool = nullptr;
    for (int time = 0; time < 2; ++time) // also without a document in between
        EXPECT_EQ(clv_kvn_open_job(kvn, letters, KVN_MODE_SCAN), 0);
    find();
    preview();
    EXPECT_EQ(clv_scan_tool_get_save_str(tool, DRX_FRONT), drawn);

    // Having no regions has to be kept as well, and must not bring back those saved earlier.
    send("signal-tool-remove-all");
    EXPECT_EQ(clv_kvn_open_job(kvn, letters, KVN_MODE_SCAN), 0);
    find();
    preview();
    EXPECT_TRUE(clv_view_get_tool_root(view()).tools.empty());
}

TEST_F(scan_tool, brings_removed_regions_back_one_after_the_other)
{
    preview();
    draw({100, 200, 300, 400});
    draw({500, 600, 700, 800});
    const std::string drawn = clv_scan_tool_get_save_str(tool, DRX_FRONT);
    // A reference to the live list, so its size follows each undo.
    const auto &regions = clv_view_get_tool_root(view()).tools;
    send("signal-tool-remove-all");
    for (const size_t back : {1, 2, 2}) { // at last nothing is left
        send("signal-tool-undo");
        EXPECT_EQ(regions.size(), back);
    }
    EXPECT_EQ(clv_scan_tool_get_save_str(tool, DRX_FRONT), drawn);
}

TEST_F(scan_tool, takes_the_regions_of_the_next_document_with_one_hotkey)
{
    preview();
    draw({100, 200, 300, 400});
    // The second signal follows the first without a wait in the hotkey, so the saving has to cope
    // with a preview that has only just been started.
    ASSERT_EQ(signal_hotkey_execute_str(
                  "signal \"signal-tool-single-scan\"; signal \"signal-tool-save-images-to-kvn\";"),
              0);
    EXPECT_TRUE(wait_until([this] { return clv_img_mng_images_avail(pages) == 1; }));
    count(); // until the scan is over
}

TEST_F(scan_tool, leaves_its_regions_as_files_without_a_main_window)
{
    clv_scan_tool_set_save_func(tool, {});
    preview();
    draw({100, 200, 300, 400});
    EXPECT_EQ(send("signal-tool-save-images-to-kvn"), 0);
    EXPECT_TRUE(wait_until([this] { return is_free(); }));
    // The width is that of the region, so the file holds the cut-out and not the whole page.
    EXPECT_EQ(clv_img_check_get_wh((home / "tmp/scan-tool-region-00000.image").c_str()).width, 300);
    EXPECT_EQ(count(), 0);
}

TEST_F(scan_tool, can_be_closed_at_any_moment_of_a_scan)
{
    for (int wait = 0; wait < 300; wait += 20) {
        EXPECT_EQ(send("signal-tool-single-scan"), 0);
        // The clock counts microseconds, the loop milliseconds. Its 15 rounds close the tool
        // between 0 and 280 ms after the start, to meet the scan in different stages.
        const gint64 end = g_get_monotonic_time() + wait * 1000;
        EXPECT_TRUE(wait_until([end] { return g_get_monotonic_time() > end; }));
        close();
        EXPECT_FALSE(activities() & ACTIVE_ANY_SCAN);
        open();
    }
}

TEST_F(scan_tool, is_part_of_the_settings_that_are_saved_in_a_file)
{
    const auto press_and_choose = [this](GtkWidget *window, const std::string &tooltip) {
        const user chooses([this](GtkWidget *chooser) { choose_file(chooser, home / "mine.drx-set-templ"); });
        GtkWidget *const button = find_widget(window, [&](GtkWidget *one) {
            // The tooltip is a new string that has to be freed, or null if there is none.
            // Comparing it with the std::string compares the text.
            g_autofree char *text = GTK_IS_BUTTON(one) ? gtk_widget_get_tooltip_text(one) : nullptr;
            return text && tooltip == text;
        });
        ASSERT_TRUE(button);
        gtk_button_clicked(GTK_BUTTON(button));
    };
    preview();
    draw({100, 200, 300, 400});
    const std::string drawn = clv_scan_tool_get_save_str(tool, DRX_FRONT);
    press_and_choose(tool, "Save settings as ...");
    send("signal-tool-remove-all");
    press_and_choose(tool, "Load settings file");
    EXPECT_EQ(clv_scan_tool_get_save_str(tool, DRX_FRONT), drawn);

    send("signal-tool-remove-all");
    close();
    // This time the main window loads the file while no tool is open. The regions have to wait in
    // the settings until one is.
    press_and_choose(kvn, "Load settings file");
    open();
    preview();
    EXPECT_EQ(clv_scan_tool_get_save_str(tool, DRX_FRONT), drawn);
}

TEST_F(scan_tool, splits_no_pages_but_leaves_the_setting_as_it_was)
{
    const auto splitting = [] {
        return drx_par_get_entry(*script_module_get_drx_par(SLOT_MAIN), "splitting")->value;
    };
    close();
    send("signal-script-settings-set", "splitting:auto");
    open();
    EXPECT_EQ(splitting(), "off");
    // The value is noted but not applied while the tool is open. That it was noted shows at the
    // end, when the pop brings "left".
    send("signal-script-settings-set", "dpi:150+splitting:left"); // as settings files have all of them
    EXPECT_EQ(splitting(), "off");
    send("signal-script-settings-push");
    send("signal-script-settings-set", "splitting:auto");
    scan("signal-kvn-single-scan", "with_scantool=0"); // which keeps the settings in the job
    std::string kept;
    // Reads all files of the job together, so the test does not depend on which of them holds the
    // settings.
    for (const auto &file :
         std::filesystem::recursive_directory_iterator(clv_img_mng_get_store(pages)->job_files))
        if (file.is_regular_file())
            kept += read_text(file.path());
    EXPECT_THAT(kept, HasSubstr("splitting:auto"));
    EXPECT_THAT(kept, Not(HasSubstr("splitting:off")));
    close();
    // Closing the tool ends its "off" and gives the value set last. The pushed settings, too, must
    // hold the real "left" and not the "off" that was in force when they were pushed.
    EXPECT_EQ(splitting(), "auto");
    send("signal-script-settings-pop");
    EXPECT_EQ(splitting(), "left");
}
