/*
 * Sends commands to a main window that has a job and a simulated scanner, and checks which are
 * done, which are refused or wait, and what the user is told. send() gives 0 for a command that
 * was done and 1 for one that was refused. Dialogs are answered by user objects, which have to
 * exist before the command that opens the dialog is sent. A running object stands for work in
 * progress as long as its scope lasts, so no real scan is needed to have a command refused.
 */
#include "../window_manager.h"
#include "main_window.h"
#include "script/signal_properties.h"

#include "commands/activity.h"
#include "config/global_prop.h"
#include "imgmng/img_import.h"
#include "scanner/kvn_scanner_cfg.h"
#include "script/script_signal.h"

#include <set>
#include <thread>

namespace
{

// Prints the signal table to a temporary file and takes the second word of each line as a name.
// Lines that end in "nobody listens" are left out, and a name with several listeners counts once,
// since the result is a set.
std::set<std::string> commands_with_a_listener()
{
    const temp_folder folder;
    FILE *const out = fopen((folder / "signals").c_str(), "w");
    kvn_script_print_signals(out);
    // Closing writes out what is still buffered. Without it the file could be read back short or
    // empty.
    fclose(out);
    std::set<std::string> all;
    std::istringstream lines(read_text(folder / "signals"));
    for (std::string line, word, name; std::getline(lines, line);)
        if (!line.ends_with("nobody listens") && std::istringstream(line) >> word >> name)
            all.insert(name);
    return all;
}

// What is offered only while nothing runs, and yet does no harm: it looks, it arranges windows, or it asks
// itself whether its moment has come. Whoever adds a command that this test finds decides where it belongs.
constexpr const char *HARMLESS[] = {"-zomm-",
                                    "-image-left",
                                    "-image-right",
                                    "-image-up",
                                    "-image-down",
                                    "-fullscreen",
                                    "signal-img-mng-display-",
                                    "signal-img-mng-show-view-page",
                                    "signal-workspace-",
                                    "signal-script-record",
                                    "signal-script-settings-record",
                                    "signal-script-print-added-signals",
                                    "signal-state-",
                                    "signal-prg-vr-",
                                    "signal-kvn-virtual-rescan",
                                    "signal-kvn-lua-load",
                                    "signal-kvn-embedded-",
                                    "signal-kvn-login",
                                    "signal-check-permission"};

} // namespace

TEST_F(main_window, refuses_every_command_that_would_disturb_what_runs)
{
    // These two come before the listeners are collected, so that whatever starts to listen because
    // of them is in the set too.
    send("signal-kvn-scantool");
    send("signal-kvn-quickscan");
    const std::set<std::string> commands = commands_with_a_listener();
    // With an empty or misread list the loops below would find nothing and pass, so the size is
    // checked first.
    EXPECT_GT(commands.size(), 150u);
    for (const activity_kind kind : {ACTIVE_SCAN, ACTIVE_QUICK_SCAN, ACTIVE_SCAN_TOOL, ACTIVE_PAGES,
                                     ACTIVE_PUTTING, ACTIVE_HOTKEY, ACTIVE_LUA}) {
        // It lives for one round of the loop, so the kinds of work are tried one after the other
        // and not on top of each other.
        const running work(kind);
        std::vector<std::string> goes_on;
        for (const signal_properties &each : script_signal_get_properties_table()) {
            const std::string name = each.name;
            // The entries of HARMLESS are parts of names and match anywhere: "-image-left" covers
            // any command that contains it, and "signal-state-" a whole group.
            const auto is_part = [&name](const char *part) { return name.find(part) != name.npos; };
            // A command is reported when four things hold: its table entry lacks
            // STATE_SCAN_ACTIVE, somebody listens to it, it is not refused at this moment, and no
            // part of HARMLESS is in its name.
            if (!(each.states & STATE_SCAN_ACTIVE) && commands.contains(name) &&
                kvn_script_signal_refusal(each.name).empty() && std::ranges::none_of(HARMLESS, is_part))
                goes_on.push_back(name);
        }
        using testing::Each, testing::HasSubstr, testing::AnyOf;
        // Each() is also content with an empty list. These branches say what may go on during such
        // work, not that anything has to.
        if (kind == ACTIVE_SCAN) // one scan at a time: the second press is no fault
            EXPECT_THAT(goes_on, Each(AnyOf(HasSubstr("-scan"))));
        else if (kind == ACTIVE_PAGES || kind == ACTIVE_PUTTING)
            EXPECT_THAT(goes_on, Each(HasSubstr("scanner"))) << "which has nothing to do with pages";
        else if (kind == ACTIVE_HOTKEY || kind == ACTIVE_LUA)
            EXPECT_THAT(goes_on, Each(HasSubstr("signal-img-mng-"))) << "their own commands wait for these";
        else
            EXPECT_THAT(goes_on, testing::IsEmpty()) << kind;
    }
}

// Tries six commands that would leave the job against four kinds of work, 24 pairs in all. In each
// of them the command has to be refused, the job has to stay open, and the user has to read one of
// two reasons.
TEST_F(main_window, keeps_the_job_open_while_something_works_on_it)
{
    scan("signal-kvn-single-scan");
    // The work is started with the capture folder of the open job, so that it concerns this job
    // and no other.
    const std::string capture = clv_img_mng_get_store(pages)->paths.capture;
    for (const activity_kind kind : {ACTIVE_SCAN, ACTIVE_QUICK_SCAN, ACTIVE_SCAN_TOOL, ACTIVE_PAGES})
        for (const char *const leaves :
             {"signal-kvn-finalize", "signal-kvn-job-create", "signal-kvn-job-load", "signal-kvn-global-vars",
              "signal-scanner-shutdown", "signal-kvn-exit"}) {
            const running work(kind, capture);
            std::string told;
            // The labels are read before Return is pressed, because the message may be gone
            // afterwards. The text is collected in a variable declared before this object, which
            // therefore outlives the callback.
            const user reads([&told](GtkWidget *message) {
                for (GtkWidget *const each : find_all(message, GTK_TYPE_LABEL))
                    told += gtk_label_get_text(GTK_LABEL(each));
                press(message, GDK_KEY_Return);
            });
            EXPECT_EQ(send(leaves), 1) << leaves;
            EXPECT_TRUE(clv_kvn_if_job_open(kvn)) << leaves;
            EXPECT_THAT(told, testing::AnyOf(testing::HasSubstr("Scan active"),
                                             testing::HasSubstr("Image manager busy")))
                << leaves;
        }
}

TEST_F(main_window, asks_for_a_job_by_its_name_before_it_closes_and_deletes_it)
{
    scan("signal-kvn-single-scan");
    // Three ways to the same deletion: two signals of their own, and the ordinary finalize with a
    // "cmd" that asks for it. All of them have to put the question.
    for (const auto &[signal, message] : {std::pair{"signal-kvn-job-delete", ""},
                                          {"signal-kvn-finalize-and-delete", ""},
                                          {"signal-kvn-finalize", "cmd=delete-only"}}) {
        const user refuses([&](GtkWidget *question) {
            EXPECT_TRUE(find_widget(question, [](GtkWidget *one) {
                return GTK_IS_LABEL(one) && strstr(gtk_label_get_text(GTK_LABEL(one)), " job Letters") &&
                       strstr(gtk_label_get_text(GTK_LABEL(one)), " its 1 page?");
            })) << signal;
            EXPECT_TRUE(clv_kvn_if_job_open(kvn)) << signal;
            // Return takes the answer that the dialog offers first, and that one must refuse: the
            // command gives 1, and the job keeps its page. Agreeing takes the key y, as further
            // down.
            press(question, GDK_KEY_Return);
        });
        EXPECT_EQ(send(signal, message), 1) << signal;
        EXPECT_TRUE(clv_kvn_if_job_open(kvn)) << signal;
        EXPECT_EQ(count(), 1) << signal;
    }
    const user agrees([](GtkWidget *question) { press(question, GDK_KEY_y); });
    EXPECT_EQ(send("signal-kvn-job-delete"), 0);
    EXPECT_FALSE(clv_kvn_if_job_open(kvn));
}

// A script that finalizes with "cmd" goes on by itself, and may have made the next job meanwhile.
TEST_F(main_window, opens_after_finalize_what_the_user_wants_but_not_for_a_script)
{
    // With no_ask set, none of the five rounds stops at a question, and the one window to be
    // closed is the job browser.
    global_prop.no_ask = true;
    kvn_env_cfg_set_int("KvnProperties.AfterFinalizeDialog", 5); // the job browser
    // Where nobody is asked, a job never takes the names that another one's files have.
    for (const auto &[job, signal, message, wanted] :
         {std::tuple{"Maps", "signal-kvn-finalize", "", true},
          {"Deeds", "signal-kvn-finalize", "cmd=normal", true},
          {"Letters", "signal-kvn-finalize-and-delete", "", true},
          {"Plans", "signal-kvn-finalize", "cmd=finalize-and-delete-job", false},
          {"Registers", "signal-kvn-finalize", "cmd=merge", false}}) {
        EXPECT_EQ(clv_kvn_open_job(kvn, make("default", job).pointer, KVN_MODE_SCAN), 0);
        scan("signal-kvn-single-scan");
        // It stays false if the browser does not come, which is what the last two rows expect.
        // "cmd=normal" is wanted like an empty message, so a "cmd" alone does not make the
        // difference.
        bool is_open = false;
        const user closes([&is_open](GtkWidget *browser) {
            is_open = true;
            // Escape leaves the browser without choosing a job, so none may be open at the end of
            // the round.
            press(browser, GDK_KEY_Escape);
        });
        EXPECT_EQ(send(signal, message), 0) << signal << message;
        EXPECT_EQ(is_open, wanted) << signal << message;
        EXPECT_FALSE(clv_kvn_if_job_open(kvn)) << signal << message;
    }
}

TEST_F(main_window, asks_and_tells_above_a_page_on_the_whole_screen)
{
    const window_manager manager;
    scan("signal-kvn-single-scan");
    EXPECT_EQ(send("signal-img-mng-view-fullscreen"), 0);
    for (const char *const signal : {"signal-img-mng-delete-image", "signal-kvn-single-scan"}) {
        // One paper jam gives the scan something to tell. Deleting asks its question in any case,
        // and Return declines it, so both rounds end with the one page that was there.
        scanner.press("fault:paperjam+fault_count:1");
        bool is_seen = false;
        const user answers([&](GtkWidget *question) {
            is_seen = manager.comes_to_front(question);
            press(question, GDK_KEY_Return);
        });
        send(signal);
        // The message of a scan may come after send() has returned, so the test waits for it while
        // the answering object is still alive.
        EXPECT_TRUE(wait_until([&] { return is_seen; })) << signal;
        EXPECT_EQ(count(), 1);
    }
}

// Whoever is faster than the program gets a whole document, or is told why not.
TEST_F(main_window, an_import_is_not_cut_off_by_finalize)
{
    std::vector<std::string> files;
    // Each file is a complete grey picture of 2 by 2 pixels, with four bytes for the pixels. Two
    // hundred of them keep the import busy long enough for finalize to arrive in the middle.
    for (int i = 0; i < 200; ++i)
        files.push_back(home.file("page-" + std::to_string(i) + ".pgm", "P5 2 2 255 aaaa"));
    const auto store = clv_img_mng_get_store(pages);
    // The thread uses the list and the store by reference. Both are declared before it, and it is
    // joined when the test is left, also by a failed ASSERT, so they outlive it.
    std::jthread script([&] { img_import(store, {.files = files}); });
    // Finalize has to meet an import that has begun. Sent before the first page, it would find
    // nothing to cut off.
    ASSERT_TRUE(wait_until([&store] { return file_list_used(*store->list) > 0; }));
    {
        const user reads([](GtkWidget *message) { press(message, GDK_KEY_Return); });
        send("signal-kvn-finalize");
    }
    // Two outcomes are right: finalize was refused and the job is still open, or it went ahead
    // when all 200 pages were in. A closed job with 120 pages would be the failure.
    EXPECT_TRUE(clv_kvn_if_job_open(kvn) || file_list_used(*store->list) == 200);
    EXPECT_TRUE(wait_until([] { return !(activities() & ACTIVE_PAGES); }));
    EXPECT_EQ(file_list_used(*store->list), 200);
}

// The next document would go into the old one.
TEST_F(main_window, is_done_with_its_job_when_another_one_was_deleted)
{
    make("default", "Old ones"); // the newest, which is selected
    // Waits until the button is there and can be pressed, since a click on an insensitive one
    // would do nothing and the test would go on as if it had.
    const auto press_button = [](GtkWidget *window, const char *label) {
        GtkWidget *button = nullptr;
        EXPECT_TRUE(wait_until([&] {
            button = find_button(window, label);
            return button && gtk_widget_is_sensitive(button);
        })) << label;
        gtk_button_clicked(GTK_BUTTON(button));
    };
    // The first round just closes the browser, and the open job stays. The second deletes the
    // selected job, which is not the open one, and still the open one is closed and "LastJob"
    // emptied.
    for (const bool deletes : {false, true}) {
        const user looks([&](GtkWidget *browser) {
            const user agrees([](GtkWidget *question) { press(question, GDK_KEY_y); });
            if (deletes)
                press_button(browser, "Delete");
            press_button(browser, "Close");
        });
        send("signal-kvn-job-select");
        EXPECT_EQ(clv_kvn_if_job_open(kvn), !deletes);
        EXPECT_EQ(kvn_env_cfg_get_str("LastJob", ""), deletes ? "" : letters);
    }
}

// The scans that it sends next are for that one.
TEST_F(main_window, keeps_the_job_that_another_program_opens_beside_a_dialog)
{
    const std::string other = make("default", "Maps").pointer;
    for (const char *const dialog :
         {"signal-kvn-job-select", "signal-kvn-global-vars", "signal-kvn-job-edit"}) {
        // The round before has ended with the other job open, so the first one is opened again.
        // Otherwise the second and third dialog would prove nothing.
        EXPECT_EQ(clv_kvn_open_job(kvn, letters, KVN_MODE_SCAN), 0);
        const user closes([&other](GtkWidget *window) {
            // The other job is loaded while the dialog is still up. Closing the dialog afterwards
            // must not bring back the job that was open when it began.
            send("signal-kvn-job-load", other.c_str());
            press(window, GDK_KEY_Escape);
        });
        send(dialog);
        EXPECT_TRUE(clv_kvn_if_job_open(kvn));
        EXPECT_EQ(kvn_env_cfg_get_str("LastJob", ""), other) << dialog;
    }
}

TEST_F(main_window, a_command_behind_a_stop_waits_for_the_last_page)
{
    scanner.press("delay:20");
    EXPECT_EQ(send("signal-kvn-batch-scan"), 0);
    // With more than one page in, the batch is surely under way when the stop arrives.
    ASSERT_TRUE(wait_until([this] { return clv_img_mng_images_avail(pages) > 1; }));
    send("signal-batch-stop");
    const user uses_no_variables([](GtkWidget *window) { press(window, GDK_KEY_Escape); });
    // Sent right behind the stop, while a page may still be coming. It has to wait for that page
    // and then succeed, so the scan is over when it returns.
    EXPECT_EQ(send("signal-kvn-global-vars"), 0);
    EXPECT_FALSE(activities() & ACTIVE_SCAN);
    EXPECT_TRUE(clv_kvn_if_job_open(kvn)) << "it has come back";
}

TEST_F(main_window, tells_behind_a_stop_where_the_last_sheet_is)
{
    // Looks through the labels of the main window until one contains the text. A part is enough,
    // so words before or after it do not matter.
    const auto tells = [this](const char *text) {
        return wait_until([&] {
            return find_widget(kvn, [text](GtkWidget *one) {
                       return GTK_IS_LABEL(one) && strstr(gtk_label_get_text(GTK_LABEL(one)), text);
                   }) != nullptr;
        });
    };
    // The long delay holds the batch between two sheets, so the stop falls where one sheet is
    // complete and the next has not begun.
    send("signal-set-variable", "batch_delay=60");
    EXPECT_EQ(send("signal-kvn-batch-scan"), 0);
    ASSERT_TRUE(tells("Batch delay")) << "a whole sheet has come";
    send("signal-stop");
    EXPECT_TRUE(tells("Stopped. The last sheet is in the job: page 1"));

    scanner.press("rate:5"); // for minutes
    const auto tests = [this] {
        return std::ranges::count_if(
            scanner.requests(), [](const std::string &each) { return each.starts_with("GET /cgi/check"); });
    };
    // The requests of the batch above are still in the list, so a new one shows in a higher count
    // and not in the first find.
    const auto before = tests();
    EXPECT_EQ(send("signal-kvn-single-scan"), 0);
    ASSERT_TRUE(wait_until([&] { return tests() > before; })) << "the sheet is in the scanner";
    send("signal-stop");
    EXPECT_TRUE(tells("The last sheet broke off"));
    EXPECT_EQ(count(), 1);
    EXPECT_EQ(send("signal-kvn-single-scan"), 0);
    EXPECT_TRUE(tells("Scanning  ·  The last sheet broke off")) << "he has not read it, in his haste";
    send("signal-stop");
    count();

    // The scanner refuses as busy, so this scan brings no sheet. The note on the broken one has to
    // outlast both this and the reopening of the job, until a whole sheet has come.
    scanner.press("rate:0+fault:busy");
    const user reads([](GtkWidget *message) { press(message, GDK_KEY_Return); });
    scan("signal-kvn-single-scan");
    EXPECT_TRUE(tells("The last sheet broke off")) << "nor has another one come";
    scanner.press("fault:none");
    EXPECT_EQ(clv_kvn_open_job(kvn, letters, KVN_MODE_SCAN), 0);
    EXPECT_TRUE(tells("The last sheet broke off")) << "a look at the settings of the job brings none either";
    scan("signal-kvn-single-scan");
    EXPECT_TRUE(tells("Ready"));
}

// Which ends the scan that the scanner is at, but not the batch.
TEST_F(main_window, a_command_behind_the_end_of_a_document_does_not_wait_for_the_batch)
{
    scanner.press("delay:100");
    EXPECT_EQ(send("signal-kvn-batch-scan"), 0);
    ASSERT_TRUE(wait_until([this] { return clv_img_mng_images_avail(pages) > 1; }));
    send("signal-kvn-scan-stop");
    // Taken right behind the command that ends the document. With 2 pages here, at most 4 may be
    // there once both commands have been refused, which shows that neither waited for the batch to
    // end.
    const int before = clv_img_mng_images_avail(pages);
    const user reads([](GtkWidget *message) { press(message, GDK_KEY_Return); });
    EXPECT_EQ(send("signal-kvn-global-vars"), 1);
    EXPECT_EQ(send("signal-kvn-single-scan"), 1);
    EXPECT_TRUE(find_widget(kvn, [](GtkWidget *one) {
        return GTK_IS_LABEL(one) &&
               strstr(gtk_label_get_text(GTK_LABEL(one)), "A second scan was not started");
    }));
    EXPECT_LE(clv_img_mng_images_avail(pages), before + 2) << "it has not waited for many";
    EXPECT_TRUE(activities() & ACTIVE_SCAN);
    send("signal-stop");
}

TEST_F(main_window, comes_back_to_the_scanner_before_once_a_scan_is_over)
{
    const std::string ours = kvn_scanner_cfg_get_chosen();
    const scanner_sim other;
    // The push comes before the other scanner is chosen, so that there is one to come back to.
    EXPECT_EQ(send("signal-kvn-cmd", "push-scanner"), 0);
    EXPECT_EQ(send("signal-kvn-scanner-select", ("connect=yes&ScannerAddress=" + other.address()).c_str()),
              0);
    const std::string theirs = kvn_scanner_cfg_get_chosen();
    ASSERT_NE(theirs, ours);
    {
        const running work(ACTIVE_SCAN);
        const user reads([](GtkWidget *message) { press(message, GDK_KEY_Return); });
        // A refused pop must not use up what was pushed: the same command has to succeed below,
        // once the work is over, and find the first scanner.
        EXPECT_EQ(send("signal-kvn-cmd", "pop-scanner"), 1);
        EXPECT_EQ(kvn_scanner_cfg_get_chosen(), theirs) << "which is the one that scans";
    }
    EXPECT_EQ(send("signal-kvn-cmd", "pop-scanner"), 0);
    EXPECT_EQ(kvn_scanner_cfg_get_chosen(), ours);
}
