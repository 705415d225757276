/*
 * Runs scans through classic_scan against a simulated scanner and checks the files, the status
 * line and the pages on show. The scanning_window base brings the scan, the job, the scanner and
 * the widgets that the tests share. A test tells the scanner by press() how to behave, then calls
 * start(), which just sets the scan going; the pages come while wait_until() waits, so a test has
 * to wait before it looks. A user object, made before the scan, answers the messages.
 */
#include "scanning_window.h"

#include "dialog/user.h"
#include "parameters/drx_par_entry.h"

#include <gmock/gmock.h>

#include <set>

using namespace std::chrono_literals;

namespace
{

class classic_scan_test : public testing::Test, protected scanning_window
{
protected:
    void set(const char *setting, const char *value)
    {
        ASSERT_EQ(drx_par_set_par_enum(*clv_settings_get(settings), setting, value), 0);
    }
    bool end()
    {
        return wait_until([this] { return !scan->is_running(); });
    }
    // Here again is the index of the page to be scanned anew, and -1 asks for a new page.
    void one(int again = -1)
    {
        EXPECT_TRUE(scan->start(classic_scan::SINGLE, again));
        EXPECT_TRUE(end());
    }
    // Leaves out folders, so previews is not counted among the images, and gives an empty set for
    // a folder that does not exist. The file of an image still on its way is listed, too.
    std::set<std::string> files(const std::string &below = "") const
    {
        std::set<std::string> names;
        if (std::filesystem::exists(job.scan_dir + below))
            for (auto &entry : std::filesystem::directory_iterator(job.scan_dir + below))
                if (!entry.is_directory())
                    names.insert(entry.path().filename());
        return names;
    }
    std::string text(int page) const { return read_text(job_page_image(job_page(job, page))); }
    std::string all_pages() const // changes with each page that has come
    {
        std::string all;
        for (int page = 0; page <= job.scan_file_nr; ++page)
            all += text(page);
        return all;
    }
    std::string shown() const
    {
        std::string names;
        for (GtkWidget *label : find_all(disp, GTK_TYPE_LABEL))
            if (const std::string name = gtk_label_get_text(GTK_LABEL(label));
                name.find("books") != name.npos)
                names += name;
        return names;
    }
};
using names = std::set<std::string>;

} // namespace

TEST_F(classic_scan_test, each_scan_makes_the_next_page_and_shows_it)
{
    one();
    EXPECT_EQ(files(), names{"books00001.jpg"});
    EXPECT_EQ(files("/previews"), names{"preview00001.dat"});
    EXPECT_EQ(read_text(folder / "jobs/books.last"), "00000");
    one();
    EXPECT_EQ(files(), (names{"books00001.jpg", "books00002.jpg"}));
    EXPECT_NE(shown().find(" books00002.jpg"), std::string::npos) << shown();
    EXPECT_FALSE(job.settings.empty());

    set("duplex", "on");
    one();
    // Two pages were there and one sheet adds two more. Indexes 2 and 3 are its sides, and equal
    // contents would mean that one side was stored twice.
    EXPECT_EQ(files().size(), 4u) << "the back of the sheet is a page, too";
    EXPECT_NE(text(2), text(3));
}

TEST_F(classic_scan_test, after_a_paper_jam_the_next_page_has_the_next_number)
{
    one();
    const std::string before = text(0);
    // Fails once as a new page and twice as a rescan of the first. A fault lasts for one scan, so
    // it is set again in each pass, and none of them may change the image or add a preview.
    for (int again : {-1, 0, 0}) { // the same error is shown each time
        scanner.press("fault:paperjam+fault_count:1");
        bool was_told = false;
        user reader([&](GtkWidget *message) {
            was_told = find_label(message, "Scanner Error 00018: Paper jam");
            // Asked before Return closes the message: the job has to be free for changes while the
            // user still reads.
            EXPECT_TRUE(scan->may_change());
            press(message, GDK_KEY_Return);
        });
        one(again);
        EXPECT_TRUE(was_told);
        EXPECT_EQ(text(0), before);
        EXPECT_EQ(files("/previews"), names{"preview00001.dat"});
    }
    // The failed scans have used up no number. The rescan replaces page 1, and the new page after
    // it is 2.
    one(0);
    EXPECT_NE(text(0), before);
    one();
    EXPECT_EQ(files(), (names{"books00001.jpg", "books00002.jpg"}));
}

TEST_F(classic_scan_test, no_page_is_scanned_with_other_settings_than_those_on_show)
{
    // The fault strikes while the settings are sent, and once. The first scan must therefore end
    // without a page, and the second goes through.
    scanner.press("fault:cover+fault_at:set+fault_count:1");
    bool was_told = false;
    user reader([&](GtkWidget *message) {
        was_told = true;
        press(message, GDK_KEY_Return);
    });
    one();
    EXPECT_TRUE(was_told);
    EXPECT_EQ(files(), names{});
    one();
    EXPECT_EQ(files(), names{"books00001.jpg"});
}

TEST_F(classic_scan_test, a_stopped_batch_leaves_whole_pages_and_nothing_else)
{
    // The numbers are totals: the second batch goes on in the same folder and stops at ten
    // previews, those of the first included.
    for (size_t pages : {5u, 10u}) {
        ASSERT_TRUE(scan->start(classic_scan::BATCH));
        // While a batch runs, another start is refused and the job may not be changed.
        EXPECT_FALSE(scan->start(classic_scan::SINGLE));
        EXPECT_FALSE(scan->may_change());
        ASSERT_TRUE(wait_until([&] { return files("/previews").size() >= pages; }));
        scan->stop();
        ASSERT_TRUE(end());
        names images, previews;
        // The names wanted are built from the job's own count, from index 0 to scan_file_nr.
        // Comparing whole sets shows a gap, an image without its preview and a leftover of the
        // broken transfer alike.
        for (int page = 0; page <= job.scan_file_nr; ++page) {
            const scan_files one = job_page(job, page);
            images.insert(one.name + ".jpg");
            previews.insert(std::filesystem::path(one.preview).filename());
        }
        EXPECT_EQ(files(), images);
        EXPECT_EQ(files("/previews"), previews);
    }
}

TEST_F(classic_scan_test, a_stop_costs_no_page_that_has_come_and_tells_of_one_that_has_not)
{
    set("dpi", "75");
    // Gives the path of the image being transferred, or an empty text if there is none. It has to
    // be asked anew each time, because the file is gone once the page is stored or dropped.
    const auto arriving = [this] {
        for (const std::string &name : files())
            if (name.ends_with(".image"))
                return job.scan_dir + "/" + name;
        return std::string();
    };
    const auto transfers = [&] { return wait_until([&] { return !arriving().empty(); }); };
    // A new page first, then a rescan of it, so the folder holds the same single name after both
    // passes.
    for (const int again : {-1, 0}) {
        const std::string before = text(0);
        scanner.press("rate:400");
        ASSERT_TRUE(scan->start(classic_scan::SINGLE, again));
        ASSERT_TRUE(transfers());
        // A JPEG ends with the bytes FF D9, so this waits until the whole image is on disk.
        // Sleeping does not run the main loop, so the window cannot deal with the page before
        // stop() is called.
        while (!read_text(arriving()).ends_with("\xff\xd9")) // the window is busy, and the image comes
            std::this_thread::sleep_for(1ms);
        std::this_thread::sleep_for(100ms);
        scan->stop();
        ASSERT_TRUE(end());
        EXPECT_EQ(files(), names{"books00001.jpg"});
        EXPECT_NE(text(0), before);
    }
    // A tenth of the rate above, so that the stop comes in the middle of the image. Its file must
    // go, and the status line must tell the user.
    scanner.press("rate:40");
    ASSERT_TRUE(scan->start(classic_scan::SINGLE));
    ASSERT_TRUE(transfers());
    scan->stop();
    ASSERT_TRUE(end());
    EXPECT_EQ(files(), names{"books00001.jpg"});
    EXPECT_TRUE(find_label(status, "The last sheet did not come whole. Scan it again."));
    // The delay leaves time to see the text of the start. The hint has to stand beside it and goes
    // when the scan has ended well.
    scanner.press("rate:0+delay:100");
    ASSERT_TRUE(scan->start(classic_scan::SINGLE));
    EXPECT_TRUE(wait_until([this] {
        return find_label(status, "Start scan  ·  The last sheet did not come whole. Scan it again.");
    })) << "he may be in haste";
    ASSERT_TRUE(end());
    EXPECT_TRUE(find_label(status, "Ready"));
}

TEST_F(classic_scan_test, new_pages_come_while_old_ones_are_looked_at)
{
    for (int page = 0; page < 5; ++page)
        one();
    EXPECT_NE(shown().find(" books00005.jpg "), std::string::npos) << shown();
    ASSERT_TRUE(scan->start(classic_scan::BATCH));
    ASSERT_TRUE(wait_until([&] { return files().size() > 6; }));
    // Home leaves the newest page. More pages come after that, and the first one must still be on
    // show.
    clv_disp_key(disp, GDK_KEY_Home);
    ASSERT_TRUE(wait_until([&] { return files().size() > 9; }));
    EXPECT_NE(shown().find(" books00001.jpg "), std::string::npos) << shown();
    // End goes back to the newest page. The view must then get more than two pages beyond the last
    // index of this moment, which shows that it follows again.
    clv_disp_key(disp, GDK_KEY_End);
    const int page = job.scan_file_nr;
    ASSERT_TRUE(wait_until([&] { return clv_disp_get_current(disp) > page + 2; }));
    scan->stop();
    ASSERT_TRUE(end());
}

TEST_F(classic_scan_test, a_batch_waits_between_its_scans_and_lets_warnings_pass)
{
    job.batch_wait_time = 1;
    // Nobody is here to answer a message, so a warning that opened one would hold the batch.
    scanner.press("fault:whitebalance+fault_count:1");
    const auto start = std::chrono::steady_clock::now();
    ASSERT_TRUE(scan->start(classic_scan::BATCH));
    ASSERT_TRUE(wait_until([&] { return find_label(status, "Waiting batch wait time"); }));
    ASSERT_TRUE(wait_until([&] { return files("/previews").size() == 2; }));
    // The wait lies between the two pages, so the second cannot be there sooner than one second
    // after the start.
    EXPECT_GE(std::chrono::steady_clock::now() - start, 1s);
    // Stopping in the second wait, when no image is on its way, makes the count exactly two.
    ASSERT_TRUE(wait_until([&] { return find_label(status, "Waiting batch wait time"); }));
    scan->stop();
    ASSERT_TRUE(end());
    EXPECT_EQ(files().size(), 2u);
}

TEST_F(classic_scan_test, a_scan_asked_for_while_the_last_one_ends_follows_it)
{
    ASSERT_TRUE(scan->start(classic_scan::BATCH));
    ASSERT_TRUE(wait_until([&] { return !files("/previews").empty(); }));
    scan->stop();
    const size_t before = files("/previews").size();
    // The batch is still ending here. Unlike in the middle of a batch, start() must accept the
    // scan and run it afterwards, which adds exactly one preview.
    EXPECT_TRUE(scan->start(classic_scan::SINGLE));
    ASSERT_TRUE(end());
    EXPECT_EQ(files("/previews").size(), before + 1);
}

TEST_F(classic_scan_test, a_scan_by_the_start_button_waits_for_the_answer_to_a_question)
{
    one();
    set("scanmode", "wait");
    ASSERT_TRUE(scan->start(classic_scan::SINGLE));
    ASSERT_TRUE(wait_until([&] { return find_label(status, "Press START button or insert document"); }));
    EXPECT_TRUE(scan->may_change());
    // As long as this object lives, a press of the start button brings no page, just the request
    // to wait. The reset below lets the scan go on.
    auto question = scan->question();
    scanner.press("start");
    ASSERT_TRUE(
        wait_until([&] { return find_label(status, "Wait for rescan or delete. Press START button!"); }));
    // Page 1 is deleted while the scan is held back, so its number is free again and the new page
    // takes it.
    ASSERT_TRUE(job_delete_page(job, job_page(job, 0)));
    question.reset();
    ASSERT_TRUE(end());
    EXPECT_EQ(files(), names{"books00001.jpg"});
}

TEST_F(classic_scan_test, a_scanner_that_hangs_does_not_hold_the_program)
{
    scanner.press("fault:silent+fault_at:scan");
    ASSERT_TRUE(scan->start(classic_scan::SINGLE));
    ASSERT_TRUE(wait_until([&] { return find_label(status, "Start scan"); }));
    const auto start = std::chrono::steady_clock::now();
    // The scanner will not answer, so end() has to come back on its own. The limit of 20 s leaves
    // room above the 3 s passed in.
    scan->end(3s);
    EXPECT_LT(std::chrono::steady_clock::now() - start, 20s);
    EXPECT_EQ(files(), names{});
}

TEST_F(classic_scan_test, a_window_may_go_while_pages_come)
{
    ASSERT_TRUE(scan->start(classic_scan::BATCH));
    ASSERT_TRUE(wait_until([&] { return files("/previews").size() > 1; }));
    // The scan is destroyed in the middle of a batch, without a stop() before. It has to clear
    // away the file of a transfer under way, which has .scan- in its name.
    scan.reset();
    for (const std::string &file : files())
        EXPECT_EQ(file.find(".scan-"), file.npos) << file;
}

TEST_F(classic_scan_test, a_page_deleted_while_its_rescan_waits_for_the_start_button_comes_back)
{
    one(), one();
    set("scanmode", "wait");
    ASSERT_TRUE(scan->start(classic_scan::SINGLE, 1));
    ASSERT_TRUE(wait_until([&] { return find_label(status, "Press START button or insert document"); }));
    // Index 1 is the last page, so the job's count goes down while the rescan for that index
    // waits. The page must then be added and the count be 1 again.
    ASSERT_TRUE(job_delete_page(job, job_page(job, 1)));
    scanner.press("start");
    ASSERT_TRUE(end());
    EXPECT_EQ(job.scan_file_nr, 1);
    EXPECT_NE(shown().find(" books00002.jpg "), std::string::npos) << shown();
}

TEST_F(classic_scan_test, a_scanner_worked_at_its_own_panel_keeps_its_settings_and_ends_the_program)
{
    bool was_pressed = false;
    scan->is_remote = true;
    scan->stop_pressed = [&] { was_pressed = true; };
    // These settings are made at the scanner and not on the window's bar. If the scan sent the
    // bar's own, the wait for the start button would not come.
    ask([](drx_req &req) { drx_par_set(req, "scanmode:wait+dpi:150"); });
    // Compares contents and not the number of files, because a rescan changes a page without
    // adding one.
    const auto scan_at_panel = [this] {
        const std::string before = all_pages();
        ASSERT_TRUE(wait_until([&] { return find_label(status, "Press START button or insert document"); }));
        scanner.press("start");
        ASSERT_TRUE(wait_until([&] { return all_pages() != before; }));
    };
    // The first round adds two pages. The second scans index 0 again, and the next press must add
    // a page instead of repeating the rescan, which makes three in the end.
    for (int again : {-1, 0}) { // a page scanned again is not the last one: no button here starts the next
        ASSERT_TRUE(scan->start(classic_scan::SINGLE, again));
        scan_at_panel();
        scan_at_panel();
        // The second round is left running, for the scanner's stop button to end it below.
        if (again < 0) {
            scan->stop();
            ASSERT_TRUE(end());
        }
    }
    EXPECT_EQ(files("/previews").size(), 3u);
    ASSERT_TRUE(wait_until([&] {
        scanner.press("stop"); // it hears that only while it waits
        return !scan->is_running();
    }));
    EXPECT_TRUE(was_pressed);
}

TEST_F(classic_scan_test, two_programs_fill_one_folder)
{
    scanning_window other;
    // Only the folder is made common, so the two can settle their numbers by nothing but the files
    // in it.
    other.job.scan_dir = job.scan_dir;
    constexpr size_t EACH = 15;
    ASSERT_TRUE(scan->start(classic_scan::BATCH));
    ASSERT_TRUE(other.scan->start(classic_scan::BATCH));
    // 30 previews in all, whatever the share of each program.
    EXPECT_TRUE(wait_until([&] { return files("/previews").size() >= 2 * EACH; }));
    EXPECT_TRUE(scan->is_running() && other.scan->is_running()) << "none was refused";
    scan->stop();
    other.scan->stop();
    EXPECT_TRUE(end() && wait_until([&] { return !other.scan->is_running(); }));
    // A page stored by halves at either stop would make the counts differ.
    EXPECT_EQ(files().size(), files("/previews").size());
}
