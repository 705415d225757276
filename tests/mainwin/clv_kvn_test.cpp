/*
 * Drives the main window through its signals, against a scanner that the fixture can make jam,
 * press its own button or stop, and checks the pages, the status line and the settings that
 * result. Most tests scan some pages, keep their pictures as a vector, act, and compare the two
 * states by index, so position n of the window is element n - 1. Windows that open meanwhile are
 * answered by a `user` object, which has to exist before the action that opens them. Later groups
 * of tests open jobs, change scanners and check which settings, locks and markers stay with which
 * job.
 */
#include "main_window.h"

#include "commands/activity.h"
#include "commands/user_talk.h"
#include "dialog/clv_popup.h"
#include "finalize/finalize_marker.h"
#include "image/clv_img_check.h"
#include "img-window/clv_img_view.h"
#include "img-window/embedded_img_mng.h"
#include "imgmng/img_edit.h"
#include "job/scan_sets.h"
#include "parameters/drx_par_entry.h"
#include "parameters/drx_par_update.h"
#include "scan/image_info.h"
#include "scanner/clv_events.h"
#include "scanner/kvn_scanner_cfg.h"
#include "script/kvn_script.h"
#include "script/script_module.h"
#include "script/script_record.h"
#include "script/script_state.h"
#include "script/signal_widgets.h"
#include "view/clv_view.h"

#include <thread>

TEST_F(main_window, goes_on_after_a_paper_jam)
{
    // The fault comes once, after two sheets. Of the five pages asked for, two arrive, and since
    // the fault is used up by then, the single scan further down works without any repair and
    // makes it three.
    scanner.press("fault:paperjam+fault_at:scan+fault_after:2+fault_count:1");
    std::string told;
    // Gathers the text of the labels in the window before it is answered, because the key press
    // closes it. The text is checked only after the scan, outside the handler.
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

TEST_F(main_window, says_once_that_a_sheet_is_missing_when_the_disk_went_and_goes_on_when_it_is_back)
{
    // Both paths lie in the same folder, so that moving the one to the other is a plain rename:
    // the pages vanish at one stroke and come back unchanged.
    const std::string disk = home / "capture", away = home / "away";
    std::string told;
    const user puts_it_back([&](GtkWidget *window) {
        for (GtkWidget *const each : find_all(window, GTK_TYPE_LABEL))
            told += gtk_label_get_text(GTK_LABEL(each)) + std::string("\n");
        // The folder has to be back before the message is answered, since the key press lets the
        // program go on and it needs the folder from then on.
        std::filesystem::rename(away, disk);
        press(window, GDK_Return);
    });
    // The folder is taken away from a second thread, as the scan is running in the meantime. The
    // store is fetched here, on the main thread, and handed over as a capture. The paths are
    // captured by reference, which holds because they are declared earlier: the jthread is
    // destroyed, and so joined, before them.
    std::jthread takes_it([&, store = clv_img_mng_get_store(pages)] {
        // Waiting for two used entries makes sure that the folder goes in the middle of the batch
        // and not before its first page.
        while (file_list_used(*store->list) < 2)
            std::this_thread::yield();
        std::filesystem::rename(disk, away);
    });
    EXPECT_EQ(send("signal-kvn-batch-scan"), 0);
    // Both conditions are needed. The message alone could be seen while the scan still runs, and a
    // scan that is not active could also be one whose message has not been shown yet.
    ASSERT_TRUE(wait_until([&] { return !told.empty() && !(activities() & ACTIVE_SCAN); }));
    EXPECT_THAT(told, testing::AllOf(testing::HasSubstr("The folder " + disk + " cannot be reached"),
                                     testing::HasSubstr("scan it again")));
    // How many pages got through before the rename depends on timing. The exact number is
    // therefore not checked, only that there is one at least and that the next scan adds exactly
    // one to it.
    const int before = count();
    EXPECT_GE(before, 1);
    scan("signal-kvn-single-scan");
    EXPECT_EQ(count(), before + 1);
}

// Whoever scans faster than pages are shown, as a hotkey does, loses none, and has them in their order.
TEST_F(main_window, replaces_and_inserts_one_page_after_the_other)
{
    scan("signal-kvn-batch-scan", "count=4");
    const std::vector<std::string> old = pictures();
    EXPECT_TRUE(clv_img_mng_move_goto(pages, 2));
    EXPECT_EQ(send("signal-img-mng-set-replace-mode", "on"), 0);
    // The two scans follow each other with no move in between. The first takes page 2, the second
    // has to go on to page 3, and pages 1 and 4 keep their pictures.
    scan("signal-kvn-single-scan");
    scan("signal-kvn-single-scan");
    const std::vector<std::string> now = pictures();
    ASSERT_EQ(now.size(), 4u);
    EXPECT_TRUE(now[0] == old[0] && now[3] == old[3]);
    EXPECT_TRUE(now[1] != old[1] && now[2] != old[2]);

    scan("signal-kvn-insert-scan"); // behind the third, which has just come
    scan("signal-kvn-insert-scan");
    EXPECT_TRUE(clv_img_mng_move_goto(pages, 1));
    // Inserting at page 1 raises a question, and its default answer puts the new page in front of
    // the first one. The handler is set up only now, as the two insertions before it are to get by
    // without a question.
    const user puts_it_before([](GtkWidget *question) { press(question, GDK_KEY_Return); });
    scan("signal-kvn-insert-scan");
    const auto store = clv_img_mng_get_store(pages);
    std::string slots;
    for (int at = 1; at <= count(); ++at)
        slots += std::to_string(file_list_nth(*store->list, at));
    // Slots are numbered in the order of arrival, and a replaced page keeps its slot. After the
    // replacing the order is 1234. Two insertions behind the third page give 123564, and the last
    // one, put in front, gives 7123564.
    EXPECT_EQ(slots, "7123564");
}

TEST_F(main_window, replaces_no_page_that_has_just_come_with_the_rest_of_its_old_sheet)
{
    // Two sheets in duplex give four pages: front and back of the first, front and back of the
    // second. Duplex is off for the next scan, so only page 1 is replaced and page 2 is still the
    // old back of that sheet.
    send("signal-script-settings-set", "duplex:on");
    scan("signal-kvn-batch-scan", "count=2");
    clv_img_mng_move_pos1(pages);
    EXPECT_EQ(send("signal-img-mng-set-replace-mode", "on"), 0);
    send("signal-script-settings-set", "duplex:off");
    scan("signal-kvn-single-scan");
    const std::vector<std::string> before = pictures();
    send("signal-script-settings-set", "duplex:on");
    // Now a whole sheet comes while only the old back is left to replace. The new front takes page
    // 2, the new back is put in behind it, and the second sheet moves from indexes 2 and 3 to 3
    // and 4.
    scan("signal-kvn-single-scan");
    const std::vector<std::string> now = pictures();
    ASSERT_EQ(now.size(), 5u); // the back has no old page to replace
    EXPECT_TRUE(now[0] == before[0] && now[1] != before[1] && now[3] == before[2] && now[4] == before[3]);
}

// Who scans a page again, and once more since it is still crooked, keeps the good ones behind it.
TEST_F(main_window, replaces_by_a_single_scan_the_page_that_is_seen)
{
    scan("signal-kvn-batch-scan", "count=4");
    const std::vector<std::string> old = pictures();
    EXPECT_TRUE(clv_img_mng_move_goto(pages, 2));
    // The second round is the one that matters. If the place moved on to page 3 after the first
    // scan, as it does in replace mode, the second scan would overwrite a good page.
    for (int i = 0; i < 2; ++i) {
        scan("signal-kvn-replace-scan");
        // The place of the next replacement is settled some time after the scan has ended, hence
        // the wait. Only then does the position tell something.
        EXPECT_TRUE(wait_until([this] { return clv_img_mng_get_place(pages, PUT_REPLACE).slot == 2; }));
        EXPECT_EQ(clv_img_mng_get_image_pos(pages), 2);
    }
    const std::vector<std::string> now = pictures();
    ASSERT_EQ(now.size(), 4u);
    EXPECT_TRUE(now[0] == old[0] && now[1] != old[1] && now[2] == old[2] && now[3] == old[3]);
}

TEST_F(main_window, replaces_no_good_page_in_place_of_a_deleted_one)
{
    scan("signal-kvn-batch-scan", "count=4");
    const std::vector<std::string> old = pictures();
    // A page in the middle, the first one and the last one. Behind page 4 there is no page that
    // could be hit by mistake, but the new one must still fill the gap and not change the order.
    for (const size_t deleted : {2, 1, 4}) {
        clv_img_mng_move_goto(pages, static_cast<int>(deleted));
        EXPECT_EQ(send("signal-img-mng-set-replace-mode", "on"), 0);
        // Taken anew in each round, because the rounds before have already exchanged pictures. The
        // comparison with the first state is therefore limited to the number of pages.
        const std::vector<std::string> before = pictures();
        EXPECT_TRUE(clv_img_mng_del(pages, false));
        scan("signal-kvn-single-scan"); // asks for no side: it has its place
        std::vector<std::string> now = pictures();
        ASSERT_EQ(now.size(), old.size());
        EXPECT_NE(now[deleted - 1], before[deleted - 1]);
        // The one page that was meant to change is set back in the copy, so that a single
        // comparison covers all the others and their order.
        now[deleted - 1] = before[deleted - 1];
        EXPECT_EQ(now, before);
        EXPECT_EQ(send("signal-img-mng-set-replace-mode", "off"), 0);
    }
}

TEST_F(main_window, says_which_page_the_next_scan_replaces)
{
    const std::vector<GtkWidget *> lines = find_all(kvn, clv_status_line_get_type());
    // The first status line is the one for fullscreen. It is hidden until fullscreen is entered,
    // and it shows the sentence about the next scan without the leading "Ready".
    ASSERT_EQ(lines.size(), 3u);
    scan("signal-kvn-batch-scan", "count=4");
    EXPECT_TRUE(clv_img_mng_move_goto(pages, 2));
    EXPECT_EQ(says(), "Ready");
    send("signal-img-mng-toggle-replace-mode");
    EXPECT_EQ(says(), "Ready  ·  The next scan replaces page 2");
    EXPECT_TRUE(clv_img_mng_move_goto(pages, 3));
    EXPECT_EQ(says(), "Ready  ·  The next scan replaces page 3");
    scan("signal-kvn-single-scan");
    // Page on show and page to be replaced part here: the view stays on page 3, which has just
    // been scanned, while the next scan goes to page 4. The text follows the latter.
    EXPECT_TRUE(wait_until([&] { return says() == "Ready  ·  The next scan replaces page 4"; })) << says();
    EXPECT_EQ(clv_img_mng_get_image_pos(pages), 3) << "what was just scanned is looked at";
    EXPECT_FALSE(gtk_widget_get_visible(lines[0]));
    send("signal-img-mng-fullscreen");
    EXPECT_TRUE(gtk_widget_get_visible(lines[0]));
    EXPECT_EQ(text_of(lines[0]), "The next scan replaces page 4");
    send("signal-img-mng-destroy-fullscreen");
    // This replaces page 4, the last one. Nothing is left behind it, so the status line changes
    // from a page number to the end of the job.
    scan("signal-kvn-single-scan");
    EXPECT_TRUE(wait_until([&] { return says() == "Ready  ·  The next scan goes to the end"; })) << says();
    EXPECT_TRUE(clv_img_mng_move_goto(pages, 3));
    send("signal-img-mng-toggle-insert-mode");
    EXPECT_EQ(says(), "Ready  ·  The next scan goes after page 3");
    // Switching insert mode off leads back to plain "Ready" and not to replacing, so switching it
    // on has ended replace mode as well.
    send("signal-img-mng-toggle-insert-mode");
    EXPECT_EQ(says(), "Ready");
    send("signal-script-settings-set", "duplex:on");
    scan("signal-kvn-single-scan");
    send("signal-img-mng-toggle-replace-mode");
    // The number is read from the view, since the duplex scan has just added pages and moved the
    // position. In duplex, the sentence also has to warn that more than the named page is
    // replaced.
    const std::string now = std::to_string(clv_img_mng_get_image_pos(pages));
    EXPECT_EQ(says(), "Ready  ·  The next scan replaces page " + now + ", in duplex its whole sheet");
}

// With Replace on, whoever brings them: scans, imports, scripts.
TEST_F(main_window, replaces_no_page_that_has_just_come)
{
    int imported = 0;
    const auto import = [&] {
        // A tiny PGM of 2 by 2 pixels with one byte for each. The four digits behind the header
        // are the pixels, so counting them up from 1001 gives each picture a content of its own.
        // The same file is written again by the next call, so the lambda ends with count(), called
        // for its waiting and not for its number.
        const std::string file = home.file("page.pgm", "P5 2 2 255 " + std::to_string(1000 + ++imported));
        ImgMngImportAddImage(file.c_str());
        EXPECT_EQ(ImgMngImportImages(0), 0);
        count();
    };
    const auto put = [&] {
        const std::string file = home.file("page.pgm", "P5 2 2 255 " + std::to_string(1000 + ++imported));
        // The way that scripts take: begin, a new image, its data from a file, commit. Each step
        // has to succeed before the next one makes sense. The counter is shared with the import,
        // so no picture of one way equals one of the other.
        EXPECT_EQ(send("signal-img-mng-begin"), 0);
        EXPECT_EQ(send("signal-img-mng-new-image", "format=2"), 0);
        EXPECT_EQ(send("signal-img-mng-put-data", ("typ=3&action=2&file=" + file).c_str()), 0);
        EXPECT_EQ(send("signal-img-mng-commit"), 0);
        count();
    };
    const std::function<void()> WAYS[] = {[this] { scan("signal-kvn-single-scan"); },
                                          [this] { scan("signal-kvn-batch-scan", "count=1"); }, import, put};
    scan("signal-kvn-batch-scan", "count=5");
    for (const auto &bring : WAYS) {
        const std::vector<std::string> old = pictures();
        const int last = count();
        // Starting at the last page but one leaves two pages to replace. Of the four that are
        // brought, two replace those and two are added, so the job grows by two: 5, 7, 9, 11 and
        // finally 13 pages.
        clv_img_mng_move_goto(pages, last - 1);
        EXPECT_EQ(send("signal-img-mng-set-replace-mode", "on"), 0);
        for (int i = 0; i < 4; ++i)
            bring();
        const std::vector<std::string> now = pictures();
        ASSERT_EQ(now.size(), old.size() + 2) << "behind the last one they are added";
        // The last two old pages are left out of the comparison, as they are the ones that were
        // replaced.
        EXPECT_TRUE(std::equal(old.begin(), old.end() - 2, now.begin()));
        // A set drops equal pictures. If one of the new pages had overwritten another, or had come
        // twice, the sizes would differ.
        EXPECT_EQ(std::set(now.begin(), now.end()).size(), now.size()) << "each of them is there";
        EXPECT_EQ(send("signal-img-mng-set-replace-mode", "off"), 0);
    }
}

TEST_F(main_window, who_names_a_page_that_has_just_come_keeps_its_sheet)
{
    const auto scan_sheets = [this](const char *count) {
        // Parameters added in this way hold for one scan only, so duplex is asked for again before
        // each one.
        EXPECT_EQ(send("signal-drx-scan-add-par-list", "duplex:on"), 0);
        scan("signal-kvn-batch-scan", count);
        return pictures();
    };
    const auto comes_to = [this](int position) {
        return wait_until([this, position] { return clv_img_mng_get_image_pos(pages) == position; });
    };
    const std::vector<std::string> old = scan_sheets("count=2");
    ASSERT_EQ(old.size(), 4u);
    // Shows two by two pages, so that the entries of pages 1 and 2 are both on the screen to be
    // focused below.
    EXPECT_TRUE(clv_img_mng_set_x_y(pages, 2, 2));
    clv_img_mng_move_pos1(pages);
    EXPECT_EQ(send("signal-img-mng-set-replace-mode", "on"), 0);
    const std::vector<std::string> first = scan_sheets("count=1");
    EXPECT_TRUE(comes_to(2));
    // Focusing the entry of a page moves the position to it, just as a click would. Going back to
    // page 1 is the hard case: a scan that simply used the position would replace the new sheet
    // again.
    for (const int position : {2, 1}) {
        GtkWidget *const page = find_widget(pages, [position](GtkWidget *each) {
            return GTK_OBJECT_TYPE(each) == clv_img_view_get_type() &&
                   clv_img_view_get_shown(each).position == position;
        });
        gtk_widget_grab_focus(find_all(page, GTK_TYPE_ENTRY).at(0));
        EXPECT_TRUE(comes_to(position));
    }
    const std::vector<std::string> second = scan_sheets("count=1");
    // The second sheet has gone to pages 3 and 4, although the position was at page 1. Entering a
    // name does not count as choosing a page to replace.
    EXPECT_TRUE(second[0] == first[0] && second[1] == first[1]);
    EXPECT_TRUE(second[2] != old[2] && second[3] != old[3]);

    EXPECT_TRUE(comes_to(4));
    // A move asked for by the user does count, even to a page that has been replaced already. This
    // is the counterpart to the focus above.
    clv_img_mng_move_pos1(pages); // it is to come once more
    EXPECT_TRUE(scan_sheets("count=1")[0] != first[0]);
}

TEST_F(main_window, scans_the_marked_pages_again_one_after_the_other)
{
    scan("signal-kvn-batch-scan", "count=5");
    const std::vector<std::string> old = pictures();
    // Marks go by slot, while the loop below expects positions. Both are the same here, because
    // the pages come from one batch in an empty job.
    for (const int slot : {2, 3, 5})
        EXPECT_EQ(img_mng_mark(clv_img_mng_get_store(pages), slot, true), 0);
    clv_img_mng_move_pos1(pages);
    EXPECT_EQ(send("signal-img-mng-set-replace-mode", "on"), 0);
    for (const int there : {2, 3, 5}) {
        EXPECT_EQ(send("signal-img-mng-goto-next-marked-image"), 0);
        EXPECT_EQ(clv_img_mng_get_image_pos(pages), there);
        scan("signal-kvn-single-scan");
        // After the scan the view has to stay on the page. The search for the next mark starts
        // from the position, so if it had moved on to page 3 after scanning page 2, the mark on
        // page 3 would be passed over.
        EXPECT_TRUE(wait_until([&] { return clv_img_mng_get_image_pos(pages) == there; }));
    }
    const std::vector<std::string> now = pictures();
    ASSERT_EQ(now.size(), 5u);
    // Indexes 0 and 3 are pages 1 and 4, which carry no mark. They must be equal to the old ones,
    // the other three must not.
    for (size_t page = 0; page < 5; ++page)
        EXPECT_EQ(now[page] == old[page], page == 0 || page == 3) << page;
}

// A name belongs to its page, not to the batch that brings a new picture of it.
TEST_F(main_window, rescanned_pages_keep_their_own_names)
{
    scan("signal-kvn-batch-scan", "count=3");
    const auto store = clv_img_mng_get_store(pages);
    // The names are 'a' plus the slot, so slots 1 to 3 are called b, c and d, each with the text
    // "torn".
    for (int slot = 1; slot <= 3; ++slot)
        EXPECT_EQ(img_page_set_texts(*store, slot, {std::string(1, char('a' + slot)), "torn", ""}), 0);
    clv_img_mng_move_pos1(pages);
    EXPECT_EQ(send("signal-img-mng-set-replace-mode", "on"), 0);
    // One page more than there are to replace. The fourth is added and has neither name nor text,
    // so it leaves only its separating blank, which is the second one at the end of the expected
    // string.
    scan("signal-kvn-batch-scan", "count=4");
    std::string names;
    for (int slot = 1; slot <= 4; ++slot)
        names +=
            img_page_get_texts(*store, slot).user_name + img_page_get_texts(*store, slot).user_text + ' ';
    EXPECT_EQ(names, "btorn ctorn dtorn  ");
}

TEST_F(main_window, scans_once_with_what_scripts_have_prepared)
{
    EXPECT_EQ(send("signal-drx-scan-add-par-list", "dpi:75"), 0);
    // Two scans with nothing sent in between: the prepared resolution must reach the first one and
    // be gone for the second. What was really used is read from the info files of the two pages.
    scan("signal-kvn-single-scan");
    scan("signal-kvn-single-scan");
    const auto store = clv_img_mng_get_store(pages);
    const auto dpi = [&store](const char *id) {
        return image_info_read(store->paths.file(INFO_FILE, id).c_str())->dpi;
    };
    EXPECT_EQ(dpi("0000/0001"), "75");
    EXPECT_NE(dpi("0000/0002"), "75");
}

TEST_F(main_window, fetches_the_last_scan_again_only_in_its_own_job)
{
    GtkWidget *const scan_many = gtk_button_new();
    // The button is in no container, so the test takes the floating reference itself. It is
    // released at the end, after the button has been destroyed.
    g_object_ref_sink(scan_many);
    kvn_script_signal_add_widget(nullptr, scan_many, nullptr, "signal-kvn-batch-scan", UPDATE_ON);
    scan("signal-kvn-single-scan");
    send("signal-kvn-toggle-rescan", "1");
    // Fetching again concerns one picture, so the button for many is switched off. A hotkey does
    // not go through the button and still gets its signal out, which is why the batch below has to
    // end by itself after one page.
    EXPECT_FALSE(gtk_widget_get_sensitive(scan_many));
    EXPECT_THAT(says(), testing::HasSubstr("The next scan brings the last one again"));
    scan("signal-kvn-batch-scan"); // by a hotkey
    EXPECT_EQ(count(), 2) << "it comes once, not for ever";
    // Opening the job anew ends the mode, even though it is the same job: the button works again
    // and the status line has lost its sentence.
    EXPECT_EQ(clv_kvn_open_job(kvn, letters, KVN_MODE_SCAN), 0);
    EXPECT_TRUE(gtk_widget_get_sensitive(scan_many));
    EXPECT_EQ(says(), "Ready");
    gtk_widget_destroy(scan_many);
    g_object_unref(scan_many);
}

// A page carries the settings that it was scanned with. They describe it: nobody has asked for them again.
TEST_F(main_window, scans_the_next_page_as_the_bars_say_whatever_was_looked_at)
{
    const auto settings = script_module_get_drx_par(SLOT_MAIN);
    const auto show = [this](int page) { EXPECT_TRUE(clv_img_mng_move_goto(pages, page)); };
    // Joins the two settings into one string, so that a single comparison shows both, for example
    // "a5p 150".
    const auto is_set = [&] {
        return drx_par_get_entry(*settings, "docsize")->value + " " +
               drx_par_get_entry(*settings, "dpi")->value;
    };
    send("signal-script-settings-set", "dpi:150+docsize:a5p");
    scan("signal-kvn-single-scan");
    EXPECT_TRUE(clv_img_mng_set_x_y(pages, 1, 1));
    GtkWidget *const view = find_all(pages, clv_view_get_type()).at(0);
    // The region can only be drawn on a picture that is there, and it is loaded after the scan has
    // ended.
    EXPECT_TRUE(wait_until([&] { return clv_view_if_image_present(view); }));
    clv_view_tool_rect_new(view, {{10, 20, 100, 200}});
    EXPECT_EQ(send("signal-img-mng-save-mask", "name=cards"), 0);
    scan("signal-kvn-single-scan");
    show(2);

    // From here on the bars differ from what pages 1 and 2 were scanned with. Paging to and fro
    // then gives the pages three chances to bring their old settings back.
    send("signal-script-settings-set", "dpi:300+docsize:a4p");
    show(1);
    show(2);
    show(1);
    EXPECT_EQ(clv_view_get_tool_root(view).tools.size(), 1u);
    // Regions are measured in the resolution of their page, so the view has to work with 150 here
    // while the bars stay at 300.
    EXPECT_TRUE(wait_until([&] { return tool_root_get_dpi(clv_view_get_tool_root(view)) == 150; }))
        << "lengths on this page";
    // Clearing and undoing also touch the mask, which was saved with page settings. Neither of
    // them may carry these into the bars.
    send("signal-img-mng-clear-mask");
    send("signal-tool-undo");
    EXPECT_EQ(is_set(), "a4p 300");
    scan("signal-kvn-single-scan");
    const auto store = clv_img_mng_get_store(pages);
    // A4 is 210 mm wide, which makes 210 / 25.4 * 300 = 2480 pixels. With the settings of the page
    // on show, A5 at 150 dpi, it would be about 874.
    EXPECT_EQ(clv_img_check_get_wh(store->paths.file(IMAGE_FILE, "0000/0003").c_str()).width, 2480);

    // Who chooses a mask wants its settings, too, and the bars show them.
    bool is_shown = false;
    // The address of the flag serves as the key under which the function is registered and removed
    // again. It has to be removed before the test ends, since it writes to a local variable.
    drx_par_set_update_func(*settings, &is_shown, [&](drx_par &) { is_shown = true; });
    EXPECT_EQ(send("signal-img-mng-restore-mask", "name=cards"), 0);
    drx_par_clr_update_func(*settings, &is_shown);
    EXPECT_TRUE(is_shown);
    EXPECT_EQ(is_set(), "a5p 150");
}

TEST_F(main_window, tells_what_the_scanner_answers_to_its_reset_and_to_its_end)
{
    std::string told;
    // Returns a new `user` for each part, so that its lifetime can be limited to the action whose
    // message it answers.
    const auto reader = [&told] {
        return std::make_unique<user>([&told](GtkWidget *message) {
            for (GtkWidget *const each : find_all(message, GTK_TYPE_LABEL))
                told += gtk_label_get_text(GTK_LABEL(each));
            press(message, GDK_KEY_Return);
        });
    };
    EXPECT_THAT(scanner.get("/cgi/drxopen").body, testing::HasSubstr("OK")); // somebody else works with it
    EXPECT_EQ(send("signal-drx-scan-reset"), 0);
    EXPECT_TRUE(find_label(kvn, "The scanner was reset."));
    {
        const auto reads = reader();
        // The reset before it is carried out although somebody else has a session, but shutting
        // down is refused with 1 and a message that says why.
        EXPECT_EQ(send("signal-scanner-shutdown"), 1);
    }
    EXPECT_THAT(told, testing::HasSubstr("Scanner in use"));
    scanner.stop();
    const auto reads = reader();
    EXPECT_EQ(send("signal-drx-scan-reset"), 1);
    EXPECT_THAT(told, testing::HasSubstr("connection failed"));
}

TEST_F(main_window, scans_with_no_scanner_that_is_still_asked_about)
{
    // Without the cached answer the program has to ask the scanner again, and as that one is in
    // use, the question comes up that this test needs.
    kvn_connect_clear_cache();
    EXPECT_THAT(scanner.get("/cgi/drxopen").body, testing::HasSubstr("OK")); // somebody else works with it
    std::vector<std::string> told;
    // Tries three ways to scan while a window is open, each of which has to be refused at once.
    // What they say is kept instead of shown. Escape closes the window only after all three.
    const auto scan = [&told](GtkWidget *message) {
        for (const char *const each :
             {"signal-kvn-single-scan", "signal-kvn-quickscan", "signal-kvn-scantool"}) {
            const user_messages_kept kept;
            EXPECT_EQ(send(each), 1);
            told.insert(told.end(), kept.texts.begin(), kept.texts.end());
        }
        press(message, GDK_KEY_Escape);
    };
    std::optional<user> is_told;
    const user is_asked([&](GtkWidget *question) {
        // Has to be in place before the question is closed, because the Escape at the end of
        // scan() already leads to the next message.
        is_told.emplace(scan); // that there is none
        scan(question);
    });
    send("signal-script-scanner-changed", "connect=yes");
    // Three refusals while the question is open, then three after it was answered with no.
    // resize() fills up from 3 to 6 entries with the second sentence.
    std::vector<std::string> expected(3, "The scanner is not connected yet.");
    expected.resize(6, "There is no scanner to scan with.");
    EXPECT_EQ(told, expected);
}

// Other colors bring along the format that was last used with them, but not here.
TEST_F(main_window, goes_back_to_the_default_settings_in_whatever_order_they_are)
{
    const auto settings = script_module_get_drx_par(SLOT_MAIN);
    send("signal-script-settings-set", "colormode:lineart");
    // The format stands before the colors on purpose. Applied one by one, the change from lineart
    // to truecolor would come last and could replace png by the format last used with colors.
    EXPECT_EQ(
        scan_sets_set_default(clv_img_mng_get_store(pages)->job_files, "fileformat:png+colormode:truecolor"),
        0);
    EXPECT_EQ(send("signal-kvn-default-settings"), 0);
    EXPECT_EQ(drx_par_get_entry(*settings, "colormode")->value, "truecolor");
    EXPECT_EQ(drx_par_get_entry(*settings, "fileformat")->value, "png");
}

TEST_F(main_window, takes_the_whole_stack_of_a_scanner_that_feeds_itself)
{
    scanner.press("sheets:3");
    send("signal-script-settings-set", "scanmode:continuous");
    // No count is given, so the feeder decides: the batch has to end after its three sheets, and
    // the status line has to come back to "Ready".
    scan("signal-kvn-batch-scan");
    EXPECT_EQ(count(), 3);
    EXPECT_TRUE(wait_until([&] { return says().starts_with("Ready"); })) << says();
}

TEST_F(main_window, says_what_a_new_job_has_of_the_last_one)
{
    const std::string kept = "Ready  ·  As in the last job: Document format A3 landscape";
    EXPECT_EQ(says(), "Ready");
    send("signal-script-settings-set", "docsize:a3l");
    EXPECT_EQ(clv_kvn_open_job(kvn, make("default", "New").pointer, KVN_MODE_SCAN), 0);
    EXPECT_TRUE(wait_until([&] { return says() == kept; })) << says();
    // The sentence depends on the value and not on whether something was touched: it goes with
    // another format and comes back with the old one.
    send("signal-script-settings-set", "docsize:a4p");
    EXPECT_EQ(says(), "Ready");
    send("signal-script-settings-set", "docsize:a3l");
    EXPECT_EQ(says(), kept);
    // Scanning counts as having accepted the setting. That is why the next job, which still has A3
    // landscape, no longer mentions it.
    scan("signal-kvn-single-scan");
    EXPECT_TRUE(wait_until([&] { return says() == "Ready"; })) << says();
    EXPECT_EQ(clv_kvn_open_job(kvn, make("default", "Newer").pointer, KVN_MODE_SCAN), 0);
    EXPECT_TRUE(wait_until([&] { return says() == "Ready"; })) << says() << ": it is known by now";

    // One that was only looked at leaves its settings, too.
    send("signal-script-settings-set", "duplex:on");
    EXPECT_EQ(clv_kvn_open_job(kvn, make("default", "Newest").pointer, KVN_MODE_SCAN), 0);
    EXPECT_TRUE(wait_until([&] { return says() == "Ready  ·  As in the last job: Duplex scan On"; }))
        << says();
}

TEST_F(main_window, says_in_the_first_job_how_a_colleague_has_left_the_scanner)
{
    // Removes what is remembered of earlier settings, as the job that the fixture has opened may
    // already have left some. The next job then counts as the first one.
    for (const char *known : {"SettingsBegun", "SettingsScanned"})
        kvn_cfg_get_handle(KVN_ENV.cfg->root, known)->unlink();
    send("signal-script-settings-set", "duplex:on");
    EXPECT_EQ(clv_kvn_open_job(kvn, make("default", "First").pointer, KVN_MODE_SCAN), 0);
    EXPECT_TRUE(wait_until([&] { return says().ends_with(": Duplex scan On"); })) << says();
}

TEST_F(main_window, locks_settings_only_in_the_job_where_the_user_did)
{
    const std::string other = make("default", "Other").pointer;
    // Looks the entry up on each call, so that no reference is kept while jobs are opened in
    // between.
    const auto dpi = []() -> drx_par_entry & {
        return *drx_par_get_entry(*script_module_get_drx_par(SLOT_MAIN), "dpi");
    };
    EXPECT_EQ(clv_kvn_open_job(kvn, other, KVN_MODE_SCAN), 0);
    send("signal-script-settings-set", "dpi:200");
    EXPECT_EQ(clv_kvn_open_job(kvn, letters, KVN_MODE_SCAN), 0);
    // Sets the value and locks it, as the user does. The lock belongs to the job open at this
    // moment; the other job has to come back with its 200 and must still be free to change to 300.
    drx_par_merge_par_str(*script_module_get_drx_par(SLOT_MAIN), "dpi:600", DRX_PAR_FIX_2);

    EXPECT_EQ(clv_kvn_open_job(kvn, other, KVN_MODE_SCAN), 0);
    EXPECT_EQ(dpi().value, "200");
    send("signal-script-settings-set", "dpi:300");
    EXPECT_EQ(dpi().value, "300");
    EXPECT_EQ(clv_kvn_open_job(kvn, letters, KVN_MODE_SCAN), 0);
    EXPECT_EQ(dpi().value, "600");
    EXPECT_TRUE(dpi().fixed);

    // Unlocking has to last as well: opening the job again must not bring the lock back from what
    // was saved before.
    dpi().fixed = 0;
    EXPECT_EQ(clv_kvn_open_job(kvn, letters, KVN_MODE_SCAN), 0);
    EXPECT_FALSE(dpi().fixed);
}

TEST_F(main_window, another_job_waits_for_hotkeys_that_are_not_saved)
{
    const std::string other = make("default", "Other").pointer;
    // Makes a handler that clicks the button with the given label. Only the pointer is captured,
    // which is enough for the string literals passed here.
    const auto answer = [](const char *button) {
        return
            [button](GtkWidget *question) { gtk_button_clicked(GTK_BUTTON(find_button(question, button))); };
    };
    const auto before = clv_img_mng_get_store(pages);
    send("signal-hotkey-edit", " signal \"signal-x\";"); // as after a recording
    {
        const user keeps(answer("No"));
        // With "No" the recording is kept, so opening has to fail and the old job stays. That its
        // store is still the same shows that it was not closed and opened again.
        EXPECT_NE(clv_kvn_open_job(kvn, other, KVN_MODE_SCAN), 0);
    }
    EXPECT_EQ(clv_img_mng_get_store(pages), before);
    const user discards(answer("Yes"));
    EXPECT_EQ(clv_kvn_open_job(kvn, other, KVN_MODE_SCAN), 0);
    EXPECT_NE(clv_img_mng_get_store(pages), before);
}

// Writes a further scanner to the configuration without choosing it. The tests pass the address of
// the one running scanner, so both entries reach the same device and only the id tells their
// settings apart.
static void add_scanner(const char *id, const std::string &address)
{
    kvn_scanner_cfg scanner;
    scanner.id = scanner.name = id;
    scanner.host = address;
    kvn_scanner_cfg_write_file(scanner, KVN_ENV.path_cfg_scanner.c_str());
}

// Also those that it had from the other one, and that nobody has changed since.
TEST_F(main_window, a_job_has_settings_of_its_own_for_each_scanner)
{
    const std::string first = kvn_scanner_cfg_get_chosen();
    add_scanner("second", scanner.address());
    const auto choose = [](const std::string &id) {
        kvn_scanner_cfg_choose(id);
        send("signal-script-scanner-changed", "connect=yes");
        return drx_par_get_entry(*script_module_get_drx_par(SLOT_MAIN), "dpi")->value;
    };
    // The second scanner starts with the 200 of the first. When the first is changed to 400 later,
    // the second must stay at 200, although that value was only taken over and not set there.
    send("signal-script-settings-set", "dpi:200");
    EXPECT_EQ(choose("second"), "200");
    EXPECT_EQ(choose(first), "200");
    send("signal-script-settings-set", "dpi:400");
    EXPECT_EQ(choose("second"), "200");
    EXPECT_EQ(choose(first), "400");
}

TEST_F(main_window, locks_settings_only_for_the_scanner_where_the_user_did)
{
    const std::string first = kvn_scanner_cfg_get_chosen();
    add_scanner("second", scanner.address());
    send("signal-script-scanner-changed", "second");
    send("signal-script-settings-set", "dpi:200");
    send("signal-script-scanner-changed", first.c_str());
    drx_par_merge_par_str(*script_module_get_drx_par(SLOT_MAIN), "dpi:600", DRX_PAR_FIX_2);
    send("signal-script-scanner-changed", "second");
    // The reference is used across the change of scanner below, so the last two checks rely on the
    // entry being updated in place.
    const drx_par_entry &dpi = *drx_par_get_entry(*script_module_get_drx_par(SLOT_MAIN), "dpi");
    // Neither the locked 600 nor the lock itself may reach the second scanner. Both have to be
    // there again once the first is chosen.
    EXPECT_EQ(dpi.value, "200");
    EXPECT_FALSE(dpi.fixed);
    send("signal-script-scanner-changed", first.c_str());
    EXPECT_EQ(dpi.value, "600");
    EXPECT_TRUE(dpi.fixed);
}

TEST_F(main_window, ends_a_file_of_signals_that_goes_on_for_ever)
{
    // The last line starts the file over, so it ends only when it is stopped. Both stop signals
    // have to manage that.
    const std::string endless = home.file("endless", "signal-kvn-show-kvn\nagain\n");
    for (const char *const stop : {"signal-stop", "signal-batch-stop"}) {
        EXPECT_EQ(kvn_script_signal_file_test(endless.c_str()), 0);
        // The start returns while the file goes on running. Stopping before it is active would
        // have nothing to stop, so the test waits for that first.
        EXPECT_TRUE(wait_until(kvn_script_signal_get_hotkey_active));
        send(stop);
        EXPECT_TRUE(wait_until([] { return !kvn_script_signal_get_hotkey_active(); })) << stop;
    }
}

TEST_F(main_window, connects_the_scanner_that_a_recording_has_chosen)
{
    kvn_scanner_cfg other;
    other.id = other.name = "other";
    other.host = scanner.address();
    kvn_scanner_cfg_write_file(other, KVN_ENV.path_cfg_scanner.c_str());
    send("signal-script-scanner-changed", "other");
    EXPECT_EQ(kvn_scanner_cfg_get_chosen(), "other");
    // The signal alone has to be enough to connect: nothing else is done before this scan, and it
    // brings its page.
    scan("signal-kvn-single-scan");
    EXPECT_EQ(count(), 1);
}

TEST_F(main_window, makes_a_template_of_the_open_job)
{
    send("signal-script-settings-set", "dpi:600");
    // Makes the job store 600. The 200 set afterwards exists only in the bars, so the template
    // shows which of the two was taken: it has to be the current one.
    EXPECT_EQ(clv_kvn_open_job(kvn, letters, KVN_MODE_SCAN), 0); // the job has settings by now
    send("signal-script-settings-set", "dpi:200");
    const user names_it([](GtkWidget *dialog) {
        gtk_entry_set_text(GTK_ENTRY(find_widget(dialog, [](GtkWidget *one) { return GTK_IS_ENTRY(one); })),
                           "Like this one");
        gtk_button_clicked(GTK_BUTTON(find_button(dialog, "Save")));
    });
    EXPECT_EQ(send("signal-kvn-job-create-template"), 0);
    EXPECT_EQ(clv_kvn_open_job(kvn, make("Like this one", "Next").pointer, KVN_MODE_SCAN), 0);
    EXPECT_EQ(drx_par_get_entry(*script_module_get_drx_par(SLOT_MAIN), "dpi")->value, "200");
}

TEST_F(main_window, is_an_element_of_layouts_but_only_once)
{
    const kvn_script_ptr script = kvn_script_load_from_mem(R"(item top "window" { item kvn { } })", "test");
    user_talk_set({});
    // The window of the fixture still exists, so a second one is refused. Once the first is
    // destroyed, the same script has to succeed.
    EXPECT_FALSE(kvn_script_exec(*script, "window", nullptr));
    gtk_widget_destroy(kvn);
    GtkWidget *const another = kvn_script_exec(*script, "window", nullptr);
    ASSERT_TRUE(another);
    gtk_widget_show(another);
    gtk_widget_destroy(another);
}

TEST_F(main_window, scans_when_the_scanners_own_button_is_pressed)
{
    // The job is closed first, because the events object has to exist when a job is opened in
    // order to be listened to from the start.
    clv_kvn_close_job(kvn);
    KVN_EVENTS = std::make_unique<clv_events>();
    EXPECT_EQ(clv_kvn_open_job(kvn, letters, KVN_MODE_SCAN), 0);
    // The scan from the program comes second, between two presses of the button. The third page
    // proves that listening goes on after such a scan.
    for (int wanted = 1; wanted <= 3; ++wanted) {
        if (wanted == 2)
            scan("signal-kvn-single-scan"); // the session that listens is no hindrance
        else
            scanner.press("start");
        EXPECT_TRUE(wait_until([&] { return clv_img_mng_images_avail(pages) == wanted; }));
        count(); // until the scan is over
    }
    EXPECT_EQ(send("signal-kvn-batch-scan"), 0);
    // Closes the job while a batch may still be running. The stop has to be requested by then, and
    // the thread is asked before the global is reset, as its stop token goes with it.
    clv_kvn_close_job(kvn);
    EXPECT_TRUE(KVN_EVENTS->thread.get_stop_token().stop_requested()) << "no job takes its pages any more";
    KVN_EVENTS = nullptr;
}

// Its pages would go with it.
TEST_F(main_window, opens_no_job_that_is_being_finalized)
{
    const job_place other = make("default", "Deeds");
    const std::string marker = finalize_marker_file(other.id, MARKER_JOB);
    std::filesystem::create_directories(std::filesystem::path(marker).parent_path());
    // The marker file alone says that the job is being finalized, so writing and removing it is
    // all that is needed to switch between the two cases.
    std::ofstream(marker) << "version=1\n";
    const user reads([](GtkWidget *message) { press(message, GDK_KEY_Return); });
    EXPECT_EQ(send("signal-kvn-job-load", other.pointer.c_str()), 1);
    EXPECT_FALSE(clv_kvn_if_job_open(kvn));
    std::filesystem::remove(marker);
    EXPECT_EQ(send("signal-kvn-job-load", other.pointer.c_str()), 0);
    EXPECT_TRUE(clv_kvn_if_job_open(kvn));
}

// It would look like a job without pages, and the list of jobs would say so from then on.
TEST_F(main_window, opens_no_job_whose_pages_cannot_be_listed)
{
    scan("signal-kvn-single-scan");
    // Copied before the job is closed, as the path comes from the store of the open job.
    const std::string capture = clv_img_mng_get_store(pages)->paths.capture;
    clv_kvn_close_job(kvn);
    for (const char *const list : {"/file-list", "/file-list-trace"})
        std::ofstream(capture + list) << "damaged";
    const user reads([](GtkWidget *message) { press(message, GDK_KEY_Return); });
    EXPECT_EQ(clv_kvn_open_job(kvn, letters, KVN_MODE_SCAN), 1);
    EXPECT_FALSE(clv_kvn_if_job_open(kvn));
    const auto record = kvn_cfg_read((capture + "/job/job").c_str());
    ASSERT_TRUE(record);
    // The count on record must still be the one from before. The default of 0 would show up both
    // if the entry were gone and if it had been overwritten with an empty job.
    EXPECT_EQ(kvn_cfg_id_get_int(record->root, "Job.ImageCount", 0), 1);
}

TEST_F(main_window, a_finished_job_is_modified_once_its_pages_have_changed)
{
    const job_place other = make("default", "Deeds");
    ASSERT_EQ(clv_kvn_open_job(kvn, other.pointer, KVN_MODE_SCAN), 0);
    scan("signal-kvn-single-scan");
    clv_kvn_close_job(kvn);
    const std::string marker = finalize_marker_file(other.id, MARKER_READY);
    std::filesystem::create_directories(std::filesystem::path(marker).parent_path());
    std::ofstream(marker) << "version=1\n";
    // Opened and closed twice without a change, the job must be ready each time, so the first
    // closing has to put the state back completely. Only the round with a scan may leave it
    // modified.
    for (const bool scans : {false, false, true}) {
        ASSERT_EQ(clv_kvn_open_job(kvn, other.pointer, KVN_MODE_SCAN), 0);
        EXPECT_EQ(finalize_get_status(other.id), FINALIZE_STATUS_MODIFIED) << "the power may fail";
        if (scans)
            scan("signal-kvn-single-scan");
        clv_kvn_close_job(kvn);
        EXPECT_EQ(finalize_get_status(other.id), scans ? FINALIZE_STATUS_MODIFIED : FINALIZE_STATUS_READY);
    }
}

TEST_F(main_window, opens_a_job_for_viewing_when_the_scanner_is_off)
{
    scan("signal-kvn-single-scan");
    clv_kvn_close_job(kvn);
    // Without this, an earlier answer of the scanner could hide that it is off by now.
    kvn_connect_clear_cache();
    scanner.stop();
    std::optional<user> reads;
    // Expects the one message and closes it. If another window shows first, the handler below
    // leaves that one alone and sets up a second `user` for the message that follows.
    const auto read = [](GtkWidget *message) {
        EXPECT_TRUE(CLV_IS_POPUP(message));
        press(message, GDK_KEY_Return);
    };
    // One message says all. Before it, a window may show for a moment that the scanner is being asked.
    const user waits(
        [&](GtkWidget *window) { CLV_IS_POPUP(window) ? read(window) : (void)reads.emplace(read); });
    EXPECT_EQ(clv_kvn_open_job(kvn, letters, KVN_MODE_SCAN), 0);
    EXPECT_EQ(count(), 1);
    EXPECT_TRUE(find_label(kvn, "Ready, viewer mode"));
}
