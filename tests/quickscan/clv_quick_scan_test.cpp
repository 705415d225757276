/*
 * Drives the quick scan window within the test's own process, by signals and by its hotkey
 * buttons, against a simulated scanner. What counts is the list of pages, what the views show, and
 * the files in the folder pictures. An object of type answers replies to the dialogs and must
 * exist before the command that opens them, as that command goes on only after the reply. Many
 * tests end the window in one of several ways and open it again, to see which pages the session
 * has kept.
 */
#include "../dialog/user.h"
#include "commands/activity.h"
#include "config/global_prop.h"
#include "config/kvn_cfg.h"
#include "foundation/clv_str.h"
#include "hotkeys/hotkey_file.h"
#include "net/clv_inet.h"
#include "quickscan/pad_session.h"
#include "quickscan/quick_scan_program.h"
#include "script-widgets/scr_binding.h"
#include "script/signal_call.h"
#include "start/kvn_start.h"
#include "view/clv_view.h"

#include <gmock/gmock.h>

using namespace testing;
namespace fs = std::filesystem;

namespace
{

// Driven by commands.
class quick_scan : public Test, protected quick_scan_program
{
protected:
    static int send(const char *signal, const char *message = nullptr)
    {
        // The result is 0 when the command was carried out; a user who says No to its question
        // makes it 1.
        return kvn_script_signal_send(signal, message);
    }
    void scan(const char *signal = "signal-pad-single-scan") const
    {
        EXPECT_EQ(send(signal), 0);
        // The signal only starts the scan, so pages may be counted once the activity is over. A
        // test that expects a question has to set up its answer before.
        EXPECT_TRUE(wait_until([] { return !(activities() & ACTIVE_QUICK_SCAN); }));
    }
    size_t pages() const { return clv_quick_scan_get_img_list(window).size(); }
    std::vector<GtkWidget *> views() const { return find_all(window, clv_view_get_type()); }
    // Those that have a page.
    size_t filled() const
    {
        // A view that is still loading would be missing from the count. If the wait runs out, what
        // is there by then is counted.
        wait_until([this] { return std::ranges::none_of(views(), clv_view_busy); });
        return static_cast<size_t>(std::ranges::count_if(views(), clv_view_if_image_present));
    }
    // Answers the next windows in turn, by their buttons, and keeps what they said.
    struct answers {
        answers(
            quick_scan &its_test, std::vector<const char *> its_buttons,
            std::function<void()> its_meanwhile = [] {})
            : test(its_test), buttons(std::move(its_buttons)), meanwhile(std::move(its_meanwhile))
        {
            next();
        }
        // Sets up the reader for the next window. Once the buttons are used up, reader stays
        // empty, so an object that has done its work does not take the windows meant for a later
        // one in the same test.
        void next()
        {
            if (at < buttons.size())
                reader = std::make_unique<user>([this](GtkWidget *dialog) {
                    // Runs while the first window is open and before its button is pressed, so a
                    // test can change the disk behind the user's back.
                    if (at == 0)
                        meanwhile();
                    // The text is added to what earlier windows said; nothing here clears it
                    // between two answers.
                    for (GtkWidget *const each : find_all(dialog, GTK_TYPE_LABEL))
                        test.asked += gtk_label_get_text(GTK_LABEL(each)) + std::string("\n");
                    GtkWidget *const button = find_button(dialog, buttons[at++]);
                    ASSERT_TRUE(button) << test.asked;
                    // the next one opens after this one has gone
                    const auto before = std::move(reader);
                    // Has to come before the click, which can lead to the next window. It assigns
                    // to reader, which owned the user that is running this very lambda; moved into
                    // before, that user lives until the lambda returns.
                    next();
                    gtk_button_clicked(GTK_BUTTON(button));
                });
        }
        quick_scan &test;
        const std::vector<const char *> buttons;
        const std::function<void()> meanwhile; // the first window is open
        size_t at = 0;
        std::unique_ptr<user> reader;
    };
    // What the user reads below the pages.
    std::vector<std::string> shown_names() const
    {
        std::vector<std::string> names;
        // A view has other labels too: a page's name is one that begins with "Image" and ends in a
        // digit, such as "Image05". As that beginning is checked first, back() never meets an
        // empty text.
        for (GtkWidget *const view : views())
            for (GtkWidget *const label : find_all(view, GTK_TYPE_LABEL))
                if (const std::string text = clv_str_trim(gtk_label_get_text(GTK_LABEL(label)));
                    text.starts_with("Image") && g_ascii_isdigit(text.back()))
                    names.push_back(text);
        return names;
    }
    std::vector<std::string> saved() const
    {
        std::vector<std::string> names;
        // The order of the files is unspecified, so tests with several of them compare without
        // order. A missing folder throws, so it must have been made by the test or by saving.
        for (const auto &file : fs::directory_iterator(pictures))
            names.push_back(file.path().filename());
        return names;
    }

    std::string asked;
};

} // namespace

TEST_F(quick_scan, has_room_for_all_its_buttons)
{
    wait_until([this] { return gtk_widget_get_mapped(window) != 0; });
    size_t shown = 0;
    for (GtkWidget *const each : find_all(window, GTK_TYPE_TOOL_ITEM))
        if (GtkWidget *const button = gtk_bin_get_child(GTK_BIN(each));
            button && scr_binding_get(button).signal == "signal-pad-exit")
            shown += gtk_widget_get_mapped(button) != 0;
    EXPECT_EQ(shown, 1u);
}

TEST_F(quick_scan, has_a_view_for_each_side_and_forgets_no_page)
{
    scan();
    EXPECT_EQ(views().size(), 1);
    EXPECT_EQ(filled(), 1);
    // The second view comes at once, but the page already there stays in one of them, so one view
    // is filled and one is empty.
    send("signal-script-settings-set", "duplex:on");
    EXPECT_EQ(views().size(), 2);
    EXPECT_EQ(filled(), 1);
    {
        const answers refuses(*this, {"No"});
        EXPECT_EQ(send("signal-pad-single-scan"), 1);
        EXPECT_THAT(asked, HasSubstr("Images not saved"));
    }
    EXPECT_EQ(pages(), 1);
    // With Yes the unsaved page is given up: afterwards there are 2 pages, front and back of the
    // new sheet, and not 3.
    const answers agrees(*this, {"Yes"});
    scan();
    EXPECT_EQ(pages(), 2);
    EXPECT_EQ(filled(), 2);
}

TEST_F(quick_scan, saves_under_the_names_and_asks_before_it_replaces)
{
    scan();
    const answers agrees(*this, {"Ok"});
    EXPECT_EQ(send("signal-pad-save-image"), 0);
    EXPECT_THAT(saved(), ElementsAre("Image01.jpg"));
    EXPECT_EQ(pages(), 0);
    EXPECT_EQ(filled(), 0);

    // Saving has emptied the window, but the numbers go on: the next page becomes Image02.
    scan();
    const answers agrees_again(*this, {"Ok"});
    send("signal-pad-save-image");
    EXPECT_THAT(saved(), UnorderedElementsAre("Image01.jpg", "Image02.jpg"));

    const std::string file = pictures + "/Image03.jpg";
    scan();
    // The file of that name appears while the user is still looking at the first window. Only
    // after the Ok is it found, which brings the second question; the No keeps both the file and
    // the page.
    const answers refuses(*this, {"Ok", "No"}, [&file] { std::ofstream(file) << "of a colleague"; });
    send("signal-pad-save-image");
    EXPECT_THAT(asked, HasSubstr("overwrite"));
    EXPECT_EQ(read_text(file), "of a colleague");
    EXPECT_EQ(pages(), 1);
    // The name is chosen anew and passes over the taken Image03, so a single Ok is enough.
    const answers takes_the_next(*this, {"Ok"});
    send("signal-pad-save-image");
    EXPECT_EQ(read_text(file), "of a colleague");
    EXPECT_TRUE(fs::exists(pictures + "/Image04.jpg"));
}

TEST_F(quick_scan, does_what_its_hotkeys_say)
{
    const std::string keys = folder / "keys";
    // The two codes are the key symbols of F5 and F6, and the buttons show them before the text,
    // with two spaces between. They appear only after the setup below has read the file.
    std::ofstream(keys) << "app app_quickscan\n"
                           "hotkey \"Scan\" 0xffc2 0x0 \"ctrl scan single;\"\n"
                           "hotkey \"Save\" 0xffc3 0x0 \"save image;\"\n";
    clv_quick_scan_set_hotkey_file(window, keys);
    clv_quick_scan_setup(window);
    const auto press = [this](const char *text) {
        GtkWidget *const button = find_button(window, text);
        ASSERT_TRUE(button);
        gtk_button_clicked(GTK_BUTTON(button));
    };
    press("F5  Scan");
    // The button starts the scan and does not wait for it. Saving is pressed only when the page is
    // there and nothing is active any more.
    EXPECT_TRUE(wait_until([this] { return pages() == 1 && !activities(); }));
    const answers agrees(*this, {"Ok"});
    press("F6  Save");
    EXPECT_TRUE(wait_until([this] { return pages() == 0; }));
    EXPECT_THAT(saved(), ElementsAre("Image01.jpg"));
}

TEST_F(quick_scan, saves_a_batch_at_once_and_tells_when_it_is_not_saved)
{
    send("signal-pad-batch-scan");
    EXPECT_TRUE(wait_until([this] { return pages() >= 5; }));
    send("signal-stop");
    EXPECT_TRUE(wait_until([] { return !(activities() & ACTIVE_QUICK_SCAN); }));
    // Pages may still arrive after the stop, so the number is taken when the scan is over.
    const size_t all = pages();
    // One view shows the last page only: after 5 pages that is Image05.
    EXPECT_THAT(shown_names(), ElementsAre(clv_strdup_printf("Image%02zu", all)));
    const answers stays(*this, {"No"});
    EXPECT_EQ(send("signal-pad-exit"), 1);
    EXPECT_THAT(asked, HasSubstr("Images not saved"));
    EXPECT_EQ(pages(), all);
    // One Ok saves the whole batch; there is no further question for the other pages.
    const answers agrees(*this, {"Ok"});
    send("signal-pad-save-image");
    EXPECT_EQ(pages(), 0);
    EXPECT_EQ(saved().size(), all);
}

TEST_F(quick_scan, beside_a_job_each_page_becomes_one_file_by_return_alone)
{
    // The user of the choosers: takes what so many of them propose, and cancels the next one.
    struct saver {
        explicit saver(size_t most) : left(most) { next(); }
        void next()
        {
            reader = std::make_unique<user>([this](GtkWidget *chooser) {
                const auto before = std::move(reader);
                // The reader has been moved away and is not set up again, so after the cancel no
                // further chooser is answered.
                if (left == 0)
                    return gtk_dialog_response(GTK_DIALOG(chooser), GTK_RESPONSE_CANCEL);
                --left;
                next();
                choose_file(chooser, "");
            });
        }
        size_t left;
        std::unique_ptr<user> reader;
    };
    fs::create_directories(pictures);
    send("signal-script-settings-set", "duplex:on");
    send("signal-pad-batch-scan");
    EXPECT_TRUE(wait_until([this] { return pages() >= 5; }));
    // Neither asks nor saves, so the pages have to come back from what the session has kept. The
    // batch was cut off in the middle, which is why they are counted only after the window is open
    // again.
    gtk_widget_destroy(top); // a kill
    open(false);
    send("signal-script-settings-set", "duplex:on");
    const size_t all = pages();
    {
        // Two choosers are accepted and the third is cancelled. Of 6 pages 4 are then left, and
        // this is the number that the question on leaving has to name.
        const saver some(2);
        send("signal-pad-save-image");
        EXPECT_EQ(saved().size(), 2);
    }
    const answers stays(*this, {"No"});
    EXPECT_EQ(send("signal-pad-exit"), 1);
    EXPECT_THAT(asked, HasSubstr("not saved: " + std::to_string(all - 2)));
    size_t for_the_job = 0;
    // The comma stores the number of pages and then returns 0. After that they are still in the
    // window, and the next block can save them.
    clv_quick_scan_give_images(window, [&](const pad_list &left) { return for_the_job = left.size(), 0; });
    EXPECT_EQ(for_the_job, all - 2);
    {
        // Would accept more choosers than come: the two pages already saved are not offered again,
        // so the folder ends up with one file for each page.
        const saver others(all);
        send("signal-pad-save-image");
        EXPECT_EQ(saved().size(), all);
    }
    const answers saves_none_twice(*this, {"No"});
    send("signal-pad-save-image");
    EXPECT_THAT(asked, HasSubstr("is saved"));
    scan(); // without a question
    EXPECT_EQ(pages(), 2);
    // Accepts the chooser for the front and cancels the one for the back, so one view is empty and
    // one page is still unsaved when the window closes.
    const saver front(1);
    send("signal-pad-save-image");
    EXPECT_EQ(filled(), 1);
    close(); // the end of the session, which saves the back
    std::vector<std::string> expected;
    // The batch and the two sides of the last sheet, numbered without a gap: a page lost or saved
    // twice would change the list.
    for (size_t i = 1; i <= all + 2; ++i)
        expected.push_back(clv_strdup_printf("Image%02zu.jpg", i));
    EXPECT_THAT(saved(), UnorderedElementsAreArray(expected));
}

TEST_F(quick_scan, the_end_of_the_session_saves_what_is_not_saved_yet)
{
    fs::create_directories(pictures);
    std::ofstream(pictures + "/Image01.jpg") << "of yesterday";
    send("signal-pad-batch-scan");
    EXPECT_TRUE(wait_until([this] { return pages() >= 3; }));
    // The batch is still running, so more pages may come before the end. The 1 added below is the
    // file of yesterday, whose name has to be passed over.
    const size_t least = pages();
    send("signal-kvn-exit", "quick");
    EXPECT_EQ(top, nullptr);
    EXPECT_GE(saved().size(), least + 1);
    EXPECT_EQ(read_text(pictures + "/Image01.jpg"), "of yesterday");
}

TEST_F(quick_scan, the_end_of_the_session_saves_no_page_twice)
{
    // Enough pages that saving is still going on when the second file appears and the timer
    // strikes.
    constexpr size_t MANY = 30;
    send("signal-script-settings-set", "dpi:75");
    send("signal-pad-batch-scan");
    EXPECT_TRUE(wait_until([this] { return pages() >= MANY; }));
    send("signal-stop");
    EXPECT_TRUE(wait_until([] { return !(activities() & ACTIVE_QUICK_SCAN); }));
    const size_t all = pages();
    const auto end_while_it_saves = [](gpointer data) -> gboolean {
        // Runs every millisecond from the main loop, thus in the midst of saving. TRUE keeps the
        // timer until the second picture exists; then the session is ended once, with some pages
        // saved and others not.
        if (!fs::exists(*static_cast<std::string *>(data)))
            return TRUE;
        send("signal-kvn-exit", "quick");
        return FALSE;
    };
    // The timer gets a pointer to this string, so it has to live until the window has gone.
    std::string second = pictures + "/Image02.jpg";
    g_timeout_add(1, end_while_it_saves, &second);
    const answers agrees(*this, {"Ok"});
    send("signal-pad-save-image");
    EXPECT_TRUE(wait_until([this] { return !top; }));
    // Fewer files would mean a lost page, more would mean one that both the saving and the end of
    // the session have written.
    EXPECT_EQ(saved().size(), all);
}

TEST_F(quick_scan, the_next_window_has_the_pages_that_nobody_was_asked_about)
{
    send("signal-script-settings-set", "duplex:on");
    scan();
    // A copy, because the list belongs to the window that is destroyed next. Each page has to
    // return in its order and to its view.
    const pad_list before = clv_quick_scan_get_img_list(window);
    gtk_widget_destroy(top);
    open();
    const pad_list &now = clv_quick_scan_get_img_list(window);
    ASSERT_EQ(now.size(), before.size());
    for (size_t i = 0; i < now.size(); ++i)
        EXPECT_EQ(now[i].view, before[i].view);
    EXPECT_EQ(filled(), 2);
    {
        const answers refuses(*this, {"No"});
        EXPECT_EQ(send("signal-pad-single-scan"), 1);
        EXPECT_THAT(asked, HasSubstr("Images not saved"));
    }
    const answers agrees(*this, {"Ok"});
    send("signal-pad-save-image");
    EXPECT_EQ(saved().size(), before.size());
    close();
    open();
    EXPECT_EQ(pages(), 0);

    scan();
    // Yes gives the pages up, so unlike after the destroy above they must not come back.
    const answers loses(*this, {"Yes"});
    send("signal-pad-exit");
    open();
    EXPECT_EQ(pages(), 0);
}

TEST_F(quick_scan, pages_that_the_end_of_the_session_cannot_save_wait_for_the_next_one)
{
    scan();
    // A plain file takes the place of the folder, so nothing can be saved there, and the end of
    // the session has nobody to ask. The page has to wait instead of getting lost.
    std::ofstream(pictures) << "no folder";
    send("signal-kvn-exit", "quick");
    fs::remove(pictures);
    open();
    EXPECT_EQ(pages(), 1);
    gtk_widget_destroy(top);
    // Written while no window is open, so the next one reads it when it starts and saves the
    // waiting page without a command.
    const auto file = kvn_cfg_new(pad_session_file(pad_session_directory("default")).c_str(), LOCK_MODE_NONE);
    kvn_cfg_id_set_int(file->root, "pad.auto_save", 1);
    kvn_cfg_write(*file);
    open();
    EXPECT_THAT(saved(), ElementsAre("Image01.jpg"));
}

TEST_F(quick_scan, goes_to_another_scanner_only_between_scans)
{
    const scanner_sim second;
    kvn_scanner_cfg other;
    other.host = second.address();
    const std::string message = clv_quick_scan_message_of(other);
    send("signal-pad-batch-scan");
    EXPECT_TRUE(wait_until([this] { return pages() >= 1; }));
    {
        const answers reads(*this, {"Ok"});
        // Refused with a message while the batch runs, and the batch goes on, as the check below
        // shows.
        EXPECT_NE(send("signal-pad-setup-scanner", message.c_str()), 0);
        EXPECT_THAT(asked, HasSubstr("Scan active"));
    }
    EXPECT_TRUE(activities() & ACTIVE_QUICK_SCAN);
    send("signal-stop");
    EXPECT_TRUE(wait_until([] { return !(activities() & ACTIVE_QUICK_SCAN); }));
    const size_t before = pages();
    // Now the same message is accepted. The pages of the first scanner stay.
    EXPECT_EQ(send("signal-pad-setup-scanner", message.c_str()), 0);
    EXPECT_THAT(gtk_window_get_title(GTK_WINDOW(top)), HasSubstr(second.address()));
    EXPECT_EQ(pages(), before);
}

TEST_F(quick_scan, keeps_its_session_and_saves_by_itself_when_that_says_so)
{
    send("signal-script-settings-set", "duplex:on+dpi:400+fileformat:pdf");
    send("signal-kvn-exit", "now");
    const std::string session = pad_session_file(pad_session_directory("default"));
    // The session file is edited between two windows, so each round opens one with the other way
    // of capturing. Removing the pictures lets the count start at 0 again.
    for (const bool captures_there : {false, true}) {
        const auto file = kvn_cfg_new(session.c_str(), LOCK_MODE_NONE);
        kvn_cfg_id_set_int(file->root, "pad.auto_save", 1);
        kvn_cfg_id_set_int(file->root, "pad.capture_to_image_path", captures_there);
        kvn_cfg_write(*file);
        fs::remove_all(pictures);
        open();
        EXPECT_EQ(views().size(), 2);
        EXPECT_THAT(pad_session_get_settings(pad_session_directory("default")), HasSubstr("dpi:400"));
        // Two sides for each scan make 2 files and then 4. The first pages are already saved when
        // the second scan starts, so it has nothing to ask about.
        for (const size_t all : {2, 4}) { // neither asks
            scan();
            EXPECT_EQ(filled(), 2);
            EXPECT_EQ(saved().size(), all);
            for (const std::string &name : shown_names())
                EXPECT_THAT(saved(), Contains(name + ".pdf"));
            // Nothing is left to save, so the command only says so and writes no file again.
            const answers reads(*this, {"Ok"});
            send("signal-pad-save-image");
            EXPECT_THAT(asked, HasSubstr("All images are saved"));
            EXPECT_EQ(saved().size(), all);
        }
        close();
    }
}

TEST_F(quick_scan, scans_at_the_panel_at_the_port_of_its_session)
{
    send("signal-kvn-exit", "now");
    global_prop.edip_user_script = true;
    kvn_make_remote_ctrl();
    const std::string session = pad_session_directory("default");
    // The panel names a hotkey by its last field: "page" here is what the command sent below has
    // to contain.
    hotkey_write_file(
        {HOTKEY_APP_QUICKSCAN, {{GDK_KEY_F5, 0, "signal \"signal-pad-single-scan\";", "Scan", "page"}}},
        (session + "/pad-hotkeys").c_str());
    open();
    for (int i = 0; i < 2; ++i) {
        clv_inet panel("", 0);
        // Port 0 lets the system choose a free one. It is closed again at once, so that the
        // program can listen at that number, which goes into the session file.
        clv_inet_listen(panel, 0);
        clv_inet_close(panel);
        const auto file = kvn_cfg_new(pad_session_file(session).c_str(), LOCK_MODE_NONE);
        kvn_cfg_id_set_int(file->root, "pad.edip_remote_port", panel.port);
        kvn_cfg_write(*file);
        // Reads the session again in the open window. The second round does the same with a newly
        // chosen port, so a change has to work without a restart.
        clv_quick_scan_setup(window);
        clv_inet key("127.0.0.1", panel.port);
        ASSERT_TRUE(wait_until([&] { return clv_inet_connect(key) == CLV_INET_OK; }));
        clv_inet_snd(key, "set button \"page\";");
        EXPECT_TRUE(wait_until([this] { return pages() == 1 && !(activities() & ACTIVE_QUICK_SCAN); }));
        // Returning the full number takes the pages out of the window, so the next round starts
        // from 0 and can wait for exactly 1.
        clv_quick_scan_give_images(window, [](const pad_list &all) { return all.size(); });
    }
    close();
    kvn_env_deinit();
}

TEST_F(quick_scan, brings_the_last_page_again_only_once)
{
    scan();
    send("signal-pad-toggle-rescan", "1");
    const answers agrees(*this, {"Yes"});
    // No stop is sent: with the rescan switched on, even a batch ends after one page, and that
    // page replaces the last one instead of following it.
    scan("signal-pad-batch-scan");
    EXPECT_EQ(pages(), 1);
}

TEST_F(quick_scan, scans_again_after_a_paper_jam)
{
    // The fault comes once only, so the second scan finds the scanner in order. The start itself
    // succeeds even with the jam, which is reported later in a window.
    scanner.press("fault:paperjam+fault_at:scan+fault_count:1");
    const answers reads(*this, {"Ok"});
    scan();
    EXPECT_THAT(asked, HasSubstr("jam"));
    EXPECT_EQ(pages(), 0);
    scan();
    EXPECT_EQ(pages(), 1);
}

TEST_F(quick_scan, a_stop_keeps_the_front_and_tells_that_the_back_has_not_come)
{
    send("signal-script-settings-set", "duplex:on+dpi:75");
    scanner.press("fault:silent+fault_at:image+fault_after:1"); // it sends no second one
    EXPECT_EQ(send("signal-pad-single-scan"), 0);
    // Waits until the back has been asked for. A stop before that could fall into the transfer of
    // the front, and the test would see a different case.
    ASSERT_TRUE(wait_until([this] {
        return std::ranges::any_of(scanner.requests(), [](const std::string &each) {
            return each.starts_with("GET /cgi/image-back?");
        });
    }));
    send("signal-stop");
    // The message is a label in the window itself, so no answer is needed for it.
    EXPECT_TRUE(
        wait_until([this] { return find_label(top, "The last sheet did not come whole. Scan it again."); }));
    EXPECT_EQ(pages(), 1);
}

TEST_F(quick_scan, can_be_closed_at_any_moment_of_a_scan)
{
    send("signal-script-settings-set", "duplex:on");
    for (const int wait : {0, 30, 80, 150, 250}) { // milliseconds
        EXPECT_EQ(send("signal-pad-batch-scan"), 0);
        const gint64 end = g_get_monotonic_time() + wait * 1000;
        // Waits with wait_until() and not by sleeping, so the scan goes on meanwhile and the
        // window is closed at a different stage each time, from the very start to a quarter of a
        // second later.
        EXPECT_TRUE(wait_until([end] { return g_get_monotonic_time() > end; }));
        close();
        EXPECT_EQ(top, nullptr);
        // Closing has to end the scan as well: one that went on would deliver its pages to a
        // window that no longer exists.
        EXPECT_FALSE(activities() & ACTIVE_ANY_SCAN);
        open();
        clv_quick_scan_lose_pages(window); // that came in time: the next scan would ask
    }
}
