/*
 * Runs chains of commands against an open job and checks that each command acts on what the one
 * before has left. The fixture has three ways to run them: a hotkey program, a Lua script, and
 * commands sent from a second thread as another program would send them. Each way waits for the
 * end of its run, after which job() writes the pages as a short text to compare. Tests start
 * either from the prepared pages of open_new() or from the empty Letters job. While another thread
 * sends, the main thread has to stay in wait_until(), and user objects answer the windows that
 * open meanwhile.
 */
#include "main_window.h"

#include "commands/activity.h"
#include "commands/app_running.h"
#include "commands/awaited.h"
#include "embedded/lua_kvn_thread.h"
#include "hotkeys/signal_hotkey_run.h"
#include "image/clv_img_check.h"
#include "img-window/clv_img_view.h"
#include "imgmng/img_edit.h"
#include "imgmng/img_import.h"
#include "job/job_store.h"
#include "scanner/kvn_scanner_cfg.h"
#include "masks/mask_file.h"
#include "script/script_module.h"

#include <fstream>
#include <thread>

// Each step finds what the step before has done, without a pause between them, also right behind a typed
// name.

namespace
{

// Closes whatever opens, a moment later.
class user_who_closes
{
public:
    // The timer holds the address of this object, which is why copies are deleted. look() always
    // asks to be called again, so the source still exists when the destructor removes it.
    user_who_closes() : timer_(g_timeout_add(15, look, this)) {}
    ~user_who_closes() { g_source_remove(timer_); }
    user_who_closes(const user_who_closes &) = delete;
    user_who_closes &operator=(const user_who_closes &) = delete;
    int count() const { return count_; }

private:
    static gboolean look(gpointer data)
    {
        auto &self = *static_cast<user_who_closes *>(data);
        // The window is found through the widget that holds the GTK grab. One that is not mapped
        // yet is left for the next tick, 15 ms later.
        GtkWidget *const asking = gtk_grab_get_current();
        GtkWidget *const window = asking ? gtk_widget_get_toplevel(asking) : nullptr;
        if (window && gtk_widget_get_mapped(window)) {
            ++self.count_;
            gtk_widget_destroy(window);
        }
        return G_SOURCE_CONTINUE;
    }

    int count_ = 0;
    guint timer_;
};

class steps : public main_window
{
protected:
    steps()
    {
        // The resolution decides the width that a later test expects of a whole scan: 620 pixels
        // at 75 dpi are about 8.27 inches.
        send("signal-script-settings-set", "dpi:75+colormode:grayscale");
        EXPECT_FALSE(app_running("ClvKorvane", false));
        app_running_set_raise([] {});
    }

    // A job of five pages, of which the third was deleted and the fourth is marked. Somebody names the
    // second.
    void open_new()
    {
        // The counter gives each call a job name of its own, so its pages start again at slot 1.
        EXPECT_EQ(
            clv_kvn_open_job(kvn, make("default", "Job " + std::to_string(++jobs_)).pointer, KVN_MODE_SCAN),
            0);
        count();
        const auto store = clv_img_mng_get_store(pages);
        // A gray picture of 2 by 2 pixels, imported five times, fills slots 1 to 5. Its width of 2
        // later tells these pages from scanned ones.
        const std::string file = home.file("page.pgm", "P5 2 2 255 aaaa");
        EXPECT_EQ(img_import(store, {.files = {file, file, file, file, file}}).pages, 5);
        // Deleting the third page leaves slots 1, 2, 4 and 5, since the others keep their numbers.
        // The mark goes by slot and not by position: slot 4 is the third page by now.
        clv_img_mng_move_goto(pages, 3);
        EXPECT_TRUE(clv_img_mng_del(pages, false));
        EXPECT_EQ(img_mng_mark(store, 4, true), 0);
        clv_img_mng_move_goto(pages, 2);
        GtkWidget *const page = find_widget(pages, [](GtkWidget *each) {
            return GTK_OBJECT_TYPE(each) == clv_img_view_get_type() &&
                   clv_img_view_get_shown(each).position == 2;
        });
        // The entry of page 2 has the focus and one typed letter, so whatever comes next meets a
        // name that is still being typed.
        gtk_widget_grab_focus(find_all(page, GTK_TYPE_ENTRY).at(0));
        press(top, 'A');
    }

    void run_hotkey(const std::string &program) const
    {
        // The 0 only tells that the program was accepted. Its end shows when the ACTIVE_HOTKEY bit
        // is gone from activities().
        EXPECT_EQ(signal_hotkey_execute_str(program.c_str()), 0);
        EXPECT_TRUE(wait_until([] { return !(activities() & ACTIVE_HOTKEY); }));
    }
    void run_lua(const std::string &script) const
    {
        // Has no value until the callback stores the script's final text, and an empty text means
        // that no error came up. The callback refers to this local variable, so the function may
        // not return before the wait is over.
        std::optional<std::string> error;
        const auto runner = lua_kvn_thread_new(script, LUA_TEXT);
        EXPECT_EQ(lua_kvn_thread_exec(*runner, nullptr, [&](const std::string &text) { error = text; }),
                  LUA_STARTED);
        EXPECT_TRUE(wait_until([&] { return error.has_value(); }));
        EXPECT_EQ(error, "");
    }
    void run_outside(const std::vector<std::string> &commands, int result = COMMAND_DONE) const
    {
        // A second thread sends, so that this one is free to work in wait_until(). The commands go
        // one by one, each after the call for the one before has returned. The sender is declared
        // after this flag and joins on leaving the scope, so the flag outlives it.
        awaited<bool> done = false;
        const std::jthread sender([&] {
            for (const std::string &each : commands)
                EXPECT_EQ(app_command_send("ClvKorvane", each), result) << each;
            done = true;
        });
        EXPECT_TRUE(wait_until([&] { return bool{done}; }));
    }

    // The slots of its pages in their order, the current one in brackets: "*" marked, "-" a place holder, "~"
    // made anew.
    std::string job() const
    {
        // Waits for pages that are still on their way. The store is fetched on each call, so the
        // text describes the job that is open now.
        count();
        const auto store = clv_img_mng_get_store(pages);
        const int current = clv_img_mng_get_list_pos(pages);
        std::string all;
        file_list_foreach(*store->list, 0, [&](int slot, const std::string &data) {
            const auto entry = img_list_record<img_list_entry>(data);
            const std::string page = std::to_string(slot) + (entry.mark ? "*" : "") +
                                     (entry.flags & PLACEHOLDER_PRESENT ? "-" : "") +
                                     (entry.version ? "~" : "");
            // The current page has no blank behind it, the others have one: the job of open_new()
            // reads "1 [2]4* 5 ".
            all += slot == current ? '[' + page + ']' : page + ' ';
            return 0;
        });
        return all;
    }

private:
    int jobs_ = 0;
};

} // namespace

TEST_F(steps, work_on_what_the_one_before_has_brought)
{
    // A new page gets slot 6, never the deleted 3. A single scan puts it at the end, so deleting
    // it makes 5 the current page; an insert scan puts it behind page 2, so deleting it moves on
    // to 4. A second step that ran too early would strike page 2 instead. The same text is
    // expected from all three ways of running a pair.
    static constexpr struct {
        const char *first, *second, *job;
        // Goes with both steps of a pair; only the rows that rotate a page give another one.
        const char *message = "ask=0";
    } PAIRS[] = {
        {"signal-kvn-single-scan", "signal-img-mng-mark-image", "1 2 4* 5 [6*]"},
        {"signal-kvn-single-scan", "signal-img-mng-delete-image", "1 2 4* [5]"},
        {"signal-kvn-single-scan", "signal-img-mng-duplicate-image", "1 2 4* 5 6 [7]"},
        {"signal-kvn-single-scan", "signal-img-mng-replace-with-placeholder", "1 2 4* 5 [6-]"},
        {"signal-kvn-single-scan", "signal-img-mng-image-back", "1 2 4* [5]6 "},
        {"signal-kvn-insert-scan", "signal-kvn-insert-scan", "1 2 6 [7]4* 5 "},
        {"signal-kvn-insert-scan", "signal-img-mng-delete-image", "1 2 [4*]5 "},
        {"signal-kvn-single-scan-with-placeholder", "signal-img-mng-delete-image", "1 2 4* 5 [6]"},
        {"signal-img-mng-insert-placeholder", "signal-img-mng-mark-image", "1 2 [6*-]4* 5 "},
        {"signal-img-mng-insert-placeholder", "signal-kvn-replace-scan", "1 2 [6]4* 5 "},
        {"signal-img-mng-insert-placeholder", "signal-img-mng-duplicate-image", "1 2 6- [7-]4* 5 "},
        {"signal-img-mng-duplicate-image", "signal-img-mng-mark-image", "1 2 [6*]4* 5 "},
        {"signal-img-mng-duplicate-image", "signal-img-mng-image-back", "1 [2]6 4* 5 "},
        {"signal-img-mng-duplicate-image", "signal-img-mng-set-tool", "1 2 [6~]4* 5 ", "tool=rot90"},
        {"signal-img-mng-insert-deleted", "signal-img-mng-mark-image", "1 2 [6*]4* 5 "},
        {"signal-img-mng-delete-image", "signal-img-mng-unmark-image", "1 [4]5 "},
        {"signal-kvn-single-scan", "signal-img-mng-set-tool", "1 2 4* 5 [6~]", "tool=rot90"},
        {"signal-kvn-single-scan", "signal-intern-img-mng-cmd", "1 2 4* 5 [6~]", "rotate=90"},
    };
    for (const auto &[first, second, then, message] : PAIRS) {
        SCOPED_TRACE(std::string(first) + "; " + second);
        const auto quoted = [&](const char *signal) {
            return '"' + std::string(signal) + "\" \"" + message + '"';
        };
        // Each way gets a fresh job, because the run before has changed the pages.
        open_new();
        run_hotkey("signal " + quoted(first) + "; signal " + quoted(second) + ";");
        EXPECT_EQ(job(), then);
        open_new();
        const auto send_by_lua = [&](const char *signal) {
            return "_ScriptSignalSend('', '" + std::string(signal) + "', '" + message + "') ";
        };
        run_lua(send_by_lua(first) + send_by_lua(second));
        EXPECT_EQ(job(), then);
        open_new();
        run_outside({std::string(first) + ' ' + message, std::string(second) + ' ' + message});
        EXPECT_EQ(job(), then);
    }
}

TEST_F(steps, name_cut_and_delete_the_new_page_each_time)
{
    open_new();
    // Each name has to land on the page scanned in its own round. Four pages are there already, so
    // the new ones stand at positions 5 to 8; a name given too early would go to the page before.
    run_lua("for i = 1, 4 do _KvnSingleScan() _ImgMngSetImageInfoStr('user_name', 'Box ' .. i) end");
    const auto store = clv_img_mng_get_store(pages);
    std::string names;
    for (int at = 5; at <= count(); ++at)
        names += img_page_get_texts(*store, file_list_nth(*store->list, at)).user_name + ',';
    EXPECT_EQ(names, "Box 1,Box 2,Box 3,Box 4,");
    run_lua("for i = 1, 2 do _KvnSingleScan() _MaskRectangle('', 10, 10, 200, 100) _VrConfirm() end");
    // Widths tell which pages were cut: positions 1 to 4 are the imported pictures with 2 pixels,
    // 5 to 8 whole scans with 620, and 9 and 10 were cut to the rectangle's width of 200.
    for (int at = 1; at <= count(); ++at) {
        const std::string id = img_mng_gen_file_id(file_list_nth(*store->list, at));
        EXPECT_EQ(clv_img_check_get_wh(store->paths.file(IMAGE_FILE, id).c_str()).width, at <= 4   ? 2
                                                                                         : at <= 8 ? 620
                                                                                                   : 200);
    }
    for (const char *const bring : {"signal-kvn-single-scan", "signal-img-mng-insert-placeholder"}) {
        open_new();
        // Each round deletes the page it has just brought. If one deletion came too early, one of
        // the four old pages would be lost; both accepted texts hold all four and differ only in
        // the current page.
        run_hotkey("repeat signal \"" + std::string(bring) +
                   R"("; signal "signal-img-mng-delete-image" "ask=0"; until 20;)");
        EXPECT_THAT(job(), testing::AnyOf("1 2 4* [5]", "1 2 [4*]5 "));
    }
}

TEST_F(steps, lead_to_the_place_that_the_ready_line_names)
{
    // Written without the leading "signal-", which do_next adds.
    const std::string insert = "img-mng-set-mode mode=insert", replace = "img-mng-set-mode mode=replace",
                      first = "img-mng-move-pos1", last = "img-mng-move-end", scan = "kvn-single-scan",
                      removes = "img-mng-delete-image ask=0", holds = "img-mng-insert-placeholder";
    // The ready line counts positions, while the last column shows slots. After replace and one
    // scan the line names page 3, which is slot 4; the next scan replaces its picture there, and
    // the mark is gone: "1 2 [4]5 ".
    const struct {
        std::vector<std::string> done;
        const char *named, *job;
    } cases[] = {
        {{insert}, "goes after page 2", "1 2 [6]4* 5 "},
        {{insert, first}, "goes beside page 1", "[6]1 2 4* 5 "},
        {{insert, first, scan, removes}, "goes before page 1", "[7]1 2 4* 5 "},
        {{insert, last}, "goes after page 4", "1 2 4* 5 [6]"},
        {{insert, removes}, "goes after page 2", "1 4* [6]5 "},
        {{insert, scan, removes}, "goes after page 2", "1 2 [7]4* 5 "},
        {{holds, insert}, "goes after page 3", "1 2 6- [7]4* 5 "},
        {{replace}, "replaces page 2", "1 [2]4* 5 "},
        {{replace, scan}, "replaces page 3", "1 2 [4]5 "},
        {{replace, last, scan}, "goes to the end", "1 2 4* 5 [6]"},
        {{replace, removes}, "goes after page 1", "1 [6]4* 5 "},
        {{replace, first, removes}, "goes before page 1", "[6]2 4* 5 "},
        {{replace, holds}, "replaces page 3", "1 2 [6]4* 5 "},
    };
    const auto do_next = [this](const std::string &command) {
        // Beside page 1 the side is still open, so a question comes up, and Before gives "[6]1 2
        // 4* 5 ". This user exists for one command and the wait behind it.
        const user inserts_before(
            [](GtkWidget *question) { gtk_button_clicked(GTK_BUTTON(find_button(question, "Before"))); });
        // Splits at the first blank: "img-mng-delete-image ask=0" gives the signal and " ask=0",
        // whose blank is skipped when it is sent. Without a blank, find() returns npos, and
        // std::min turns that into the length, because substr() throws for a start beyond the end.
        const std::string signal = "signal-" + command.substr(0, command.find(' ')),
                          message = command.substr(std::min(command.find(' '), command.size()));
        EXPECT_EQ(send(signal.c_str(), message.c_str() + !message.empty()), 0) << command;
        count();
    };
    for (const auto &[done, named, then] : cases) {
        SCOPED_TRACE(named);
        open_new();
        std::ranges::for_each(done, do_next);
        const std::string line = std::string("The next scan ") + named;
        // The line may change a little after the command has returned, so it is awaited. It has to
        // match as a whole, before the next scan changes it again.
        EXPECT_TRUE(wait_until([&] {
            return find_widget(kvn, [&line](GtkWidget *each) {
                return GTK_IS_LABEL(each) && gtk_label_get_text(GTK_LABEL(each)) == line;
            });
        }));
        do_next(scan);
        EXPECT_EQ(job(), then);
    }
}

// Whoever names a page keeps it while others come. A key that gives a command names nothing.
TEST_F(steps, of_a_key_behind_a_typed_name_are_for_the_new_page)
{
    // F6 gives a command, so the page that arrives becomes the current one. The letter B goes on
    // with the name, so page 2 stays current while page 6 is added at the end.
    for (const auto &[key, job_then] : {std::pair{GDK_KEY_F6, "1 2 4* 5 [6]"}, {'B', "1 [2]4* 5 6 "}}) {
        open_new();
        // Slows the scanner, so that the key is pressed while the page is still on its way.
        scanner.press("delay:10");
        EXPECT_EQ(send("signal-kvn-single-scan"), 0);
        press(top, static_cast<guint>(key));
        EXPECT_EQ(job(), job_then);
        scanner.press("delay:0");
    }
}

// Which one is on show only a person sees, who presses a button.
TEST_F(steps, of_another_program_touch_no_page_in_the_middle_of_a_batch)
{
    scanner.press("delay:20");
    KVN_ENV.path_drx_share = home.path();
    std::filesystem::create_directory(home / "embedded");
    home.file("embedded/mark.lua", "_ScriptSignalSend('', 'signal-img-mng-mark-image', '')");
    const std::string script = "signal-kvn-embedded-execute name=mark.lua&location=user";
    // The script marks the current page, so it has to find the one that the first command brought
    // into the empty job.
    run_outside({"signal-kvn-single-scan", script});
    EXPECT_EQ(job(), "[1*]");

    EXPECT_EQ(send("signal-kvn-batch-scan"), 0);
    // Asks for the number directly, because count() would wait for the end of the batch.
    ASSERT_TRUE(wait_until([this] { return clv_img_mng_images_avail(pages) > 2; }));
    // During the batch, commands from outside that change a page, move to another one or scan are
    // refused, and so is a script that marks. The move sent from inside right after them still
    // works.
    run_outside({"signal-img-mng-mark-image", "signal-img-mng-image-back",
                 "signal-img-mng-set-tool tool=rot90", "signal-intern-img-mng-cmd rotate=90", script,
                 "signal-kvn-single-scan"},
                COMMAND_FAILED);
    EXPECT_EQ(send("signal-img-mng-move-pos1"), 0);
    EXPECT_EQ(clv_img_mng_get_image_pos(pages), 1);
    // These leave the pages and the current place alone, so they are carried out during the batch.
    // The last one ends it.
    run_outside({"signal-img-mng-zomm-plus", "signal-img-mng-intern-get", "signal-kvn-scan-pause 1",
                 "signal-kvn-scan-pause 0", "signal-batch-stop"});
    run_outside({"signal-img-mng-move-end", "signal-img-mng-mark-image"}); // behind its last page
    // How many pages came before the stop is open, so only the two ends are compared. Page 1 has
    // just its earlier mark, page 2 is unchanged, and the new mark is on the last page.
    EXPECT_THAT(job(), testing::AllOf(testing::StartsWith("1* 2 "), testing::EndsWith("*]")));
}

TEST_F(steps, from_outside_wait_for_a_page_and_for_no_person)
{
    const std::string scan = "signal-kvn-single-scan";
    // The three scans run while the message is still open, and Return is pressed only after they
    // have been answered. If a scan waited for the reader, each would wait for the other.
    const user is_away([&](GtkWidget *message) {
        run_outside({scan, scan, scan});
        press(message, GDK_KEY_Return);
    });
    clv_status_put(nullptr, "Read this", CLV_STATUS_TELL_INFO);
    EXPECT_EQ(count(), 3);

    // One failing scan uses up the fault, so it is set again for the batch. None of these commands
    // adds a page, and the plain scan after them works and makes four.
    scanner.press("fault:paperjam+fault_count:1");
    run_outside({scan, "signal-kvn-job-create-with-template template=none&direct=1"}, COMMAND_FAILED);
    scanner.press("fault:paperjam+fault_count:1");
    run_outside({"signal-kvn-batch-scan"}, COMMAND_FAILED);
    run_outside({""}, COMMAND_NOT_HEARD);
    EXPECT_EQ(count(), 3);
    run_outside({scan});
    EXPECT_EQ(count(), 4);

    KVN_ENV.path_drx_share = home.path();
    std::filesystem::create_directory(home / "embedded");
    // Failures inside a script come back to it as results: 1 for the unknown variable and for the
    // signal, not 0 for the jammed scan. The command that started the script still counts as done,
    // and the second scan brings page 5.
    home.file("embedded/errs.lua",
              "assert(_ImgMngSetImageInfoStr('no_such_variable', 'x') == 1)\n"
              "local _, result = _ScriptSignalSend('', 'signal-img-mng-goto-first-message', '')\n"
              "assert(result == 1)\n"
              "assert(_KvnSingleScan() ~= 0 and _KvnSingleScan() == 0)");
    scanner.press("fault:paperjam+fault_count:1");
    run_outside({"signal-kvn-embedded-execute name=errs.lua&location=user"});
    EXPECT_EQ(count(), 5);

    GtkWidget *const button = gtk_button_new();
    kvn_script_remote_id_add("own", button);
    // The program starts from a click, not from the command itself. Its refused scan may neither
    // open a window nor add a page, so the count reaches 6 only through the scan sent afterwards.
    on_signal(button, "clicked", [] { // the scan is refused while somebody puts pages
        signal_hotkey_execute_str(R"(signal "signal-img-mng-begin"; signal "signal-kvn-single-scan";)");
    });
    const user reads([](GtkWidget *message) {
        ADD_FAILURE() << "nobody may be there";
        press(message, GDK_KEY_Return);
    });
    run_outside({"http script-remote own"});
    // The hotkey program may outlast the command that pressed the button, so its end is awaited
    // before the next scan.
    EXPECT_TRUE(wait_until([] { return !activities(); }));
    run_outside({scan});
    EXPECT_EQ(count(), 6);
    gtk_widget_destroy(button);
}

// It would delete the page before.
TEST_F(steps, know_that_a_scan_has_brought_no_page)
{
    int read = 0;
    const auto reads = [&read](GtkWidget *message) {
        press(message, GDK_KEY_Return);
        ++read;
    };
    open_new();
    {
        scanner.press("fault:paperjam+fault_count:1");
        const user reads_it(reads);
        // The script itself looks at the result and deletes only after a 0. The jam gives another
        // value, so page 2 stays.
        run_lua("if _KvnSingleScan() == 0 then _ImgMngDeleteImage(0) end");
    }
    EXPECT_EQ(job(), "1 [2]4* 5 ");
    const std::filesystem::path place = clv_img_mng_get_store(pages)->paths.capture + "/tmp";
    std::filesystem::rename(place, place.string() + "-gone"); // no page can be stored
    // A plain file takes the folder's name, so the folder can't simply be created again. The
    // temporary stream is closed at the end of this statement, before the scan starts.
    std::ofstream(place) << "no folder";
    {
        const user reads_it(reads);
        // Nothing in this program asks for the result of the scan: it has to stop by itself at the
        // failed step, or page 2 would be deleted. The jam above has brought read to 1, and the
        // message about this failure makes it 2.
        run_hotkey(R"(signal "signal-kvn-single-scan"; signal "signal-img-mng-delete-image" "ask=0";)");
        EXPECT_TRUE(wait_until([&read] { return read == 2; }));
    }
    EXPECT_EQ(job(), "1 [2]4* 5 ");
    run_outside({"signal-kvn-quickscan"});
    scanner.press("fault:paperjam+fault_count:1");
    const user reads_it(reads);
    // The fault covers one scan, so the first round of the loop has to report 1 and the second 0.
    // A failed assert would reach run_lua() as an error text.
    run_lua("for _, expected in ipairs { 1, 0 } do "
            "local _, result = _ScriptSignalSend('', 'signal-pad-single-scan', '') "
            "assert(result == expected) end");
}

// The window of the first step ends while that of the next one opens.
TEST_F(steps, open_a_window_each_and_somebody_closes_them)
{
    const user_who_closes closes;
    for (const char *const first : {"signal-kvn-scanner-select", "signal-kvn-job-select",
                                    "signal-kvn-job-create", "signal-kvn-setup-scanner"})
        for (int round = 0; round < 4; ++round) {
            // The same window is asked for before and after the pause, so its second opening
            // follows right behind another window that was closed.
            const std::string signal = "signal \"" + std::string(first) + '"';
            run_hotkey(signal + "; pause \"Put the paper in\"; " + signal + ';');
            run_lua("_ScriptSignalSend('', '" + std::string(first) + "', '') _KvnMsgBox('Put the paper in')");
        }
    // Each round asks for five windows, three by hotkey and two by Lua, which makes 4 x 4 x 5 =
    // 80. More than half of them must have been closed here, so the test doesn't depend on the
    // timer catching each one.
    EXPECT_GT(closes.count(), 40);
}

// Neither a box nor a question may keep it waiting for a night.
TEST_F(steps, of_another_program_ask_nobody)
{
    open_new();
    const std::string scanner_before = kvn_scanner_cfg_get_chosen();
    // Any window counts as a failure, and it is destroyed so that the test can go on.
    const user nobody([](GtkWidget *window) {
        ADD_FAILURE() << gtk_window_get_title(GTK_WINDOW(window));
        gtk_widget_destroy(window);
    });
    job_store_forget_last(); // as behind finalize
    // The deletion comes without "ask=0", so it would have to ask. Each of these has to fail at
    // once, with the chosen scanner and the pages left as they were.
    run_outside({"signal-kvn-scanner-select ScannerId=nobody&connect=yes", "signal-img-mng-delete-image",
                 "signal-kvn-job-delete", "signal-kvn-exit", "signal-kvn-login-temp",
                 "signal-kvn-job-load-last"},
                COMMAND_FAILED);
    EXPECT_EQ(kvn_scanner_cfg_get_chosen(), scanner_before);
    EXPECT_EQ(job(), "1 [2]4* 5 ");
}

// The next sheet would be scanned before it lies there.
TEST_F(steps, of_another_program_wait_for_what_a_script_tells_somebody)
{
    KVN_ENV.path_drx_share = home.path();
    std::filesystem::create_directory(home / "embedded");
    home.file("embedded/asks.lua", "assert(_KvnMsgBox('Put the paper in') == 0)");
    int read = 0;
    const user reads([&read](GtkWidget *message) {
        press(message, GDK_KEY_Return);
        ++read;
    });
    run_outside({"signal-kvn-embedded-execute name=asks.lua&location=user"});
    // Checked without a further wait: the command may not be answered before the box was read.
    EXPECT_EQ(read, 1);
}

// Each message comes in its turn, also when the second script begins while somebody reads the first.
TEST_F(steps, of_two_programs_tell_one_after_the_other)
{
    KVN_ENV.path_drx_share = home.path();
    std::filesystem::create_directory(home / "embedded");
    home.file("embedded/tells.lua", "assert(_KvnMsgBox('Put the paper in') == 0)");
    const std::string script = "signal-kvn-embedded-execute name=tells.lua&location=user";
    awaited<bool> has_ended[2] = {false, false};
    const auto run = [&](int which) {
        EXPECT_EQ(app_command_send("ClvKorvane", script), COMMAND_DONE);
        has_ended[which] = true;
    };
    // Filled by the handler below, but declared out here so that the thread outlives the handler
    // and joins at the end of the test.
    std::jthread second;
    std::optional<user> reads_next;
    // Runs while the first box is open. It starts the second script and waits until
    // activity_program() shows that this one has begun; only then does it set up a reader for the
    // next box and close its own. Closing earlier would let the scripts run one after the other
    // without ever overlapping.
    const user reads([&](GtkWidget *message) {
        const unsigned its = activity_program();
        second = std::jthread(run, 1);
        EXPECT_TRUE(wait_until([its] { return activity_program() != its; }));
        reads_next.emplace([](GtkWidget *next) { press(next, GDK_KEY_Return); });
        press(message, GDK_KEY_Return);
    });
    const std::jthread first(run, 0);
    EXPECT_TRUE(wait_until([&] { return has_ended[0] && has_ended[1]; }));
}

TEST_F(steps, go_on_in_the_next_job)
{
    // The first scan belongs to the old job. The other two must wait for the new one, where slots
    // start at 1 again, so the result is "1 [2]" and holds no third page.
    run_hotkey(R"(signal "signal-kvn-single-scan";
                  signal "signal-kvn-job-create-with-template" "template=default&direct=1";
                  signal "signal-kvn-single-scan"; signal "signal-kvn-single-scan";)");
    EXPECT_EQ(job(), "1 [2]");
}

TEST_F(steps, of_two_scripts_at_once_each_ends_by_itself)
{
    KVN_ENV.path_drx_share = home.path();
    std::filesystem::create_directory(home / "embedded");
    const auto script_until = [this](const std::string &name) {
        // The script creates a "-runs" file to show that it has begun, then loops until the
        // "-ends" file can be opened; io.open gives nil while that is missing.
        home.file("embedded/" + name + ".lua", "io.open('" + home / name +
                                                   "-runs', 'w'):close() repeat until io.open('" +
                                                   home / name + "-ends')");
        return "signal-kvn-embedded-execute location=user&name=" + name + ".lua";
    };
    const auto wait_for = [this](const char *file) {
        while (!std::filesystem::exists(home / file))
            std::this_thread::yield();
    };
    awaited<int> ended = 0;
    // The chain is first runs, second runs, first may end, first has ended, second may end. If the
    // first script had to wait for the second, the chain would stop and ended would never reach 2.
    // The capture calls script_until() on the main thread, so the script file is written before
    // the sender starts.
    const std::jthread one([&, script = script_until("first")] {
        EXPECT_EQ(app_command_send("ClvKorvane", script), COMMAND_DONE);
        EXPECT_EQ(ended, 0);
        // Set before "second-ends" is written, because the other thread expects to find 1 as soon
        // as its script is over.
        ended = 1;
        home.file("second-ends", "");
    });
    const std::jthread other([&, script = script_until("second")] {
        wait_for("first-runs");
        EXPECT_EQ(app_command_send("ClvKorvane", script), COMMAND_DONE);
        EXPECT_EQ(ended, 1);
        ended = 2;
    });
    const std::jthread ends_first([&] {
        wait_for("second-runs");
        home.file("first-ends", "");
    });
    EXPECT_TRUE(wait_until([&] { return ended == 2; }));
}

// A script that goes on would scan a thousand pages in another way than it was told.
TEST_F(steps, of_another_program_tell_what_was_not_done)
{
    open_new();
    // The later of two values for dpi holds, so 150 is what the refused 77777 below has to leave
    // in place.
    run_outside({"signal-script-settings-set dpi:300+dpi:150+duplex:off", "signal-script-set-templ default"});
    const std::string job = script_module_get_job_capture_path();
    // This mask has to exist, so that removing it gets as far as the question; the commands that
    // name "nobody" fail because there is no such mask.
    EXPECT_EQ(tool_misc_save_mask(job.c_str(), "kept", "tool asplit;", MASK_MAIN), 0);
    // Each command has to fail and to give a reason that contains the text beside it, such as the
    // unknown setting, the missing path or the step that should have come first.
    const std::pair<const char *, const char *> cases[] = {
        {"signal-script-settings-set dpi:77777", "dpi is 150"},
        {"signal-kvn-scanner-select ScannerAddress=&connect=yes", "which scanner"},
        {"signal-script-settings-set dpi:150+no_such:1", "no_such"},
        {"signal-script-settings-file /no/such/file", "/no/such/file"},
        {"signal-script-set-templ Nobody", "Nobody"},
        {"signal-script-record", "\"on\""},
        {"signal-img-mng-set-tool tool=rot99", "rot99"},
        {"signal-img-mng-restore-mask name=nobody", "no mask"},
        {"signal-img-mng-mask-changed name=nobody", "no mask"},
        {"signal-img-mng-set-after-scan-mask name=nobody", "no mask"},
        {"signal-img-mng-remove-mask name=kept", "Remove the mask"}, // which nobody answers
        {"signal-img-mng-commit", "signal-img-mng-begin"},
        {"signal-kvn-finalize cmd=nothing", "cmd"},
    };
    awaited<bool> done = false;
    // Sends by itself instead of through run_outside(), because the reason for each failure is
    // needed too.
    const std::jthread sender([&] {
        for (const auto &[command, expected] : cases) {
            std::string why;
            EXPECT_EQ(app_command_send("ClvKorvane", command, &why), COMMAND_FAILED) << command;
            EXPECT_THAT(why, testing::HasSubstr(expected)) << command;
        }
        done = true;
    });
    EXPECT_TRUE(wait_until([&] { return bool{done}; }));
}
