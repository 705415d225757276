/*
 * Checks how values get from the zones of a mask into the index fields of newly scanned pages, and
 * what becomes of them when the job is closed, a page is turned or deleted, or somebody types
 * meanwhile. Most tests go the same way: read_from_new_pages() saves a mask and names it for new
 * pages, scan() appends the pages, and values are then awaited or looked up by page number, the
 * first new page being 8. Where the moment of reading matters, a slow_reader has to exist before
 * scan(), as its script is what runs as tesseract and holds the text back until go_on().
 */
#include "../imgmng/bar_code_page.h"
#include "dialog/wait_for.h"
#include "image_manager.h"
#include "imgmng/img_zones.h"
#include "imgmng/scan_to_job.h"
#include "masks/mask_file.h"
#include "pages/page_zones.h"
#include "script/signal_call.h"
#include "view/clv_view.h"

#include <set>
#include <thread>

using testing::ElementsAre;

namespace
{

class zone_reader_pages : public indexed_pages
{
protected:
    // Each new page has such a zone, "barcode" or "ocr".
    void read_from_new_pages(const std::string &kind) const
    {
        // The kind becomes the tool of the zone, so "ocr" gives "tool ocr variable=..." with the
        // same place. Either kind fills barcode_3, which is why the tests can check both through
        // value_of().
        EXPECT_EQ(tool_misc_save_mask((folder / "job").c_str(), "codes",
                                      ("size fit=2 w=1200 h=120;tool " + kind +
                                       " variable=\"barcode_3\" x=0 y=0 w=1000 h=60;")
                                          .c_str(),
                                      MASK_MAIN),
                  0);
        // Refers by name to the mask saved above, so the saving comes first, and scan() has to
        // come after both.
        EXPECT_EQ(kvn_script_signal_send("signal-img-mng-set-after-scan-mask", "name=codes"), 0);
    }
    // A page for each bar code; an empty one has none.
    void scan(const std::vector<std::string> &codes) const
    {
        std::vector<scanned_page> pages;
        for (const std::string &code : codes) {
            // The count of pages so far keeps the file names of one call apart: the first page
            // gets 0-preview and 0-image, the second 1-preview and 1-image. An empty code becomes
            // an empty list, not a bar code with an empty text.
            const std::string number = std::to_string(pages.size()),
                              text = page_with(code.empty() ? std::vector<std::string>() : std::vector{code});
            pages.push_back({{.typ = PUT_PREVIEW,
                              .file = folder.file(number + "-preview", text),
                              .format = IMG_TYPE_PNM_P5},
                             {.typ = PUT_IMAGE,
                              .file = folder.file(number + "-image", text),
                              .format = IMG_TYPE_PNM_P5}});
        }
        EXPECT_EQ(scan_to_job_put(store(), {}, pages), codes.size());
    }
};

// A text recognition that reads "letter" once it may.
class slow_reader
{
public:
    explicit slow_reader(const std::string &end = "echo letter > \"$2.txt\"")
    {
        // The script sleeps in a loop until a file "go" appears in its own folder, then runs the
        // end. By default that writes "letter" to the second argument plus ".txt", where tesseract
        // puts its text. Another end, such as "exit 1", makes the recognition fail.
        const std::string tool = folder_.file("tesseract", "#!/bin/sh\nwhile [ ! -e " + (folder_ / "go") +
                                                               " ]; do sleep 0.01; done\n" + end + "\n");
        std::filesystem::permissions(tool, std::filesystem::perms::owner_all);
        // Put in front of the old path, so this script is found before an installed tesseract and
        // before that of an earlier reader.
        setenv("PATH", (folder_.path() + ':' + getenv("PATH")).c_str(), 1);
    }
    void go_on() const { folder_.file("go", ""); }

private:
    const temp_folder folder_;
};

} // namespace

TEST_F(zone_reader_pages, zones_of_a_mask_are_read_from_each_scanned_page)
{
    const std::string job = folder / "job", file = folder.file("scan.pgm", page_with({"CHR-0002"}));
    EXPECT_EQ(tool_misc_save_mask(job.c_str(), "codes",
                                  "size fit=2 w=1200 h=120;tool barcode variable=\"barcode_3\" x=0 y=0 "
                                  "w=1000 h=60;",
                                  MASK_MAIN),
              0);
    EXPECT_EQ(kvn_script_signal_send("signal-img-mng-set-after-scan-mask", "name=codes"), 0);
    // The pages come from a second thread while this one waits below. The store is fetched here,
    // before the thread starts, and the thread holds its own reference to it.
    std::jthread scanner([&, job = store()] {
        for (int i = 0; i < 2; ++i) {
            const auto page = img_transaction::begin(job, PUT_APPEND, 0, std::stop_token());
            page->new_image(IMG_TYPE_PNM_P5, SCANNED_IMAGE_PRESENT);
            // The one file is put four times, as preview and image of two pages, hence the
            // copying.
            for (const int typ : {PUT_PREVIEW, PUT_IMAGE})
                page->put_data({.typ = typ, .file = file, .action = ACTION_COPY});
            page->commit();
        }
    });
    EXPECT_TRUE(wait_until([this] { return value_of(8) == "CHR-0002" && value_of(9) == "CHR-0002"; }));
    ASSERT_TRUE(wait_until([this] { return page_of(9) != nullptr; }));
    EXPECT_EQ(value_of(7), "");
    EXPECT_TRUE(wait_until([this] {
        return clv_view_get_save_str(clv_img_view_get_view(page_of(9))).find("barcode") != std::string::npos;
    }));

    // Reading must be over before the value is emptied below, or a late result could fill it and
    // the rescan would prove nothing.
    EXPECT_TRUE(
        wait_until([this] { return !clv_img_mng_busy(manager) && !clv_img_mng_views_busy(manager); }));
    clv_img_mng_move_end(manager);
    // Empties the value, so that finding CHR-0002 again can only come from the rescan.
    EXPECT_EQ(img_page_set_results(*store(), 9, {{"barcode_3", ""}}), 0);
    EXPECT_EQ(kvn_script_signal_send("signal-kvn-virtual-rescan-confirm"), 0);
    EXPECT_TRUE(wait_until([this] { return value_of(9) == "CHR-0002"; })) << "read once more";
    EXPECT_EQ(store()->entry(9).version, 0) << "reading leaves the picture alone";
}

TEST_F(zone_reader_pages, each_page_has_its_own_bar_code_when_the_job_is_left)
{
    read_from_new_pages("barcode");
    scan({"CHR-0001", "CHR-0002", "", "CHR-0004"});
    // The values are compared right after this without waiting, so leaving has to finish the
    // reading first.
    EXPECT_TRUE(clv_img_mng_leave(manager));
    // Page 10 was scanned without a bar code and ends up with CHR-0002, the value of page 9 before
    // it, while page 11 has its own again.
    EXPECT_THAT(values_of({7, 8, 9, 10, 11}),
                ElementsAre("", "CHR-0001", "CHR-0002", "CHR-0002", "CHR-0004"));
}

TEST_F(zone_reader_pages, what_is_typed_while_zones_are_read_stays)
{
    gtk_window_resize(GTK_WINDOW(window), 1400, 700); // with room for the form beside each of two pages
    for (const int columns : {2, 3}) {                // with a form at each page, and with one for all
        // Made anew in each round: its folder has no "go" yet, so the second round is held back
        // like the first.
        const slow_reader reader;
        read_from_new_pages("ocr");
        EXPECT_TRUE(clv_img_mng_set_x_y(manager, columns, 1));
        clv_img_mng_expect_page(manager);
        scan({"", ""});
        // Asked in each round, since the pages of the first are still there in the second.
        const int last = clv_img_mng_images_avail(manager);
        ASSERT_TRUE(wait_until([&] { return at() == last && page_of(last); }));
        GtkWidget *const entry = GTK_WIDGET(
            columns == 2 ? find_all(page_of(last), clv_img_cmd_get_type()).at(0)
                         : gtk_widget_get_ancestor(GTK_WIDGET(entries().at(0)), clv_img_cmd_get_type()));
        GtkWidget *const code = find_all(entry, GTK_TYPE_ENTRY).at(0);
        clv_var_box_set_close(gtk_widget_get_ancestor(entry, clv_var_box_get_type()), false);
        // GTK gives a widget a width of 1 until it is laid out, so being mapped is not enough to
        // show that the form has its place.
        ASSERT_TRUE(wait_until([&] { return gtk_widget_get_mapped(code) && code->allocation.width > 1; }))
            << "the form has found its room";
        EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(code)), "");
        type(code, "Hann");
        reader.go_on();
        // The page before the last gets its text and the manager comes to rest, so the result for
        // the last page has arrived too while "Hann" stands in its field.
        EXPECT_TRUE(wait_until([&] { return value_of(last - 1) == "letter" && !clv_img_mng_busy(manager); }));
        for (const char letter : std::string("over Linden")) {
            // The keys go to the window, not to the field, so they arrive only if the field has
            // kept the focus and the cursor its place. The cast works because GDK key values of
            // these letters equal their character codes.
            press(window, static_cast<guint>(letter));
            EXPECT_EQ(kvn_script_signal_send("signal-img-mng-delete-message"), 0); // shows the pages again
        }
        EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(code)), "Hannover Linden");
        EXPECT_TRUE(clv_img_mng_leave(manager));
        EXPECT_THAT(values_of({last - 1, last}), ElementsAre("letter", "Hannover Linden"));
    }
}

TEST_F(zone_reader_pages, zones_that_were_not_read_are_read_when_the_job_is_opened_again)
{
    const slow_reader reader;
    read_from_new_pages("ocr");
    scan({"", ""});
    EXPECT_TRUE(wait_until([this] { return at() == 9; }));
    EXPECT_THAT(values_of({8, 9}), ElementsAre("", ""));
    EXPECT_TRUE(clv_img_mng_set_capture_path(manager, nullptr)); // as a kill leaves it
    // The script may end only now, with the job closed, so the values awaited below come from
    // opening it again.
    reader.go_on();
    EXPECT_TRUE(clv_img_mng_set_capture_path(manager, (folder / "job").c_str()));
    // Asks for the store first, as there may be none while the job is being opened.
    EXPECT_TRUE(wait_until([this] { return store() && value_of(8) == "letter" && value_of(9) == "letter"; }));
}

TEST_F(zone_reader_pages, zones_lie_where_they_were_turned_to_when_their_job_is_opened_again)
{
    const slow_reader reader;
    read_from_new_pages("ocr");
    scan({""});
    EXPECT_TRUE(wait_until([this] { return at() == 8 && !clv_img_mng_views_busy(manager); }));
    EXPECT_EQ(kvn_script_signal_send("signal-img-mng-set-tool", "tool=rot90"), 0);
    // The turned picture has to be in the store before the job is closed, or there would be no
    // turn to find again.
    EXPECT_TRUE(wait_until([this] { return store()->entry(8).version == 1; }));
    EXPECT_TRUE(clv_img_mng_set_capture_path(manager, nullptr)); // as a kill leaves it
    EXPECT_TRUE(clv_img_mng_set_capture_path(manager, (folder / "job").c_str()));
    EXPECT_TRUE(wait_until([this] { return page_of(8) && !clv_img_mng_views_busy(manager); }));
    reader.go_on();
    std::set<std::string> shown;
    EXPECT_TRUE(wait_until([&] {
        // Collects the mask at each poll, before and after the text arrives. As a set keeps equal
        // strings once, a single element at the end means that the zones did not jump in between.
        shown.insert(clv_view_get_save_str(clv_img_view_get_view(page_of(8))));
        return value_of(8) == "letter";
    }));
    EXPECT_THAT(shown, ElementsAre(img_page_get_mask(*store(), 8, 1)));
}

TEST_F(zone_reader_pages, zones_that_were_not_read_are_read_without_a_window_too)
{
    const slow_reader reader;
    read_from_new_pages("ocr");
    scan({"", "", "", "", "", ""});
    const std::string job = folder / "job";
    const std::shared_ptr<img_store> pages = store();
    EXPECT_TRUE(clv_img_mng_set_capture_path(manager, nullptr)); // as a kill leaves it
    // Copies of a stop_source share one state, so the stop requested in the callback reaches the
    // token given to page_zones_finish(). Each call with {} starts with a fresh state.
    const auto finish = [&job](std::stop_source stopped, bool stops) {
        std::string error;
        wait_for([&](const std::stop_token &) {
            error = page_zones_finish(job, stopped.get_token(), [&](int) {
                if (stops)
                    stopped.request_stop();
            });
        });
        return error;
    };
    // The script still waits for "go", so no text can come and the stop has to end this call. It
    // returns an error, and the six pages stay waiting for the next call.
    EXPECT_NE(finish({}, true), "");
    EXPECT_EQ(img_zones_waiting(job).size(), 6u);
    reader.go_on();
    EXPECT_EQ(finish({}, false), "");
    EXPECT_THAT(img_zones_waiting(job), ElementsAre());
    EXPECT_TRUE(clv_img_mng_set_capture_path(manager, job.c_str()));
    EXPECT_THAT(values_of({7, 8, 13}), ElementsAre("", "letter", "letter"));
}

TEST_F(zone_reader_pages, a_text_that_cannot_be_read_is_awaited_until_somebody_types_it)
{
    const slow_reader reader("exit 1");
    // Let go before the scan, because this test is about the failure and not about its moment.
    reader.go_on();
    read_from_new_pages("ocr");
    scan({"", ""});
    EXPECT_TRUE(clv_img_mng_leave(manager));
    const std::string job = folder / "job";
    const auto finish = [&job] {
        std::string error;
        wait_for([&](const std::stop_token &stop) { error = page_zones_finish(job, stop, [](int) {}); });
        return error;
    };
    // Leaving succeeded although both readings failed, and the pages are still listed as waiting.
    EXPECT_THAT(img_zones_waiting(job), ElementsAre(8, 9));
    EXPECT_THAT(finish(), testing::HasSubstr("tesseract"));
    // A value set by hand settles the zone: the pages are no longer waiting, and finishing returns
    // no error although the script would still fail.
    for (const int page : {8, 9})
        EXPECT_EQ(img_page_set_results(*store(), page, {{"barcode_3", "typed"}}), 0);
    EXPECT_EQ(finish(), "");
    EXPECT_THAT(img_zones_waiting(job), ElementsAre());
    EXPECT_THAT(values_of({7, 8, 9}), ElementsAre("", "typed", "typed"));
}

TEST_F(zone_reader_pages, a_page_that_was_deleted_before_it_was_read_is_read_once_it_is_back)
{
    // Six pages are added per round, 8 to 13 and then 14 to 19, so 8 is the first of its round and
    // 19 the last.
    for (const int page : {8, 19}) { // that is being read, and whose turn has not come
        const slow_reader reader;
        read_from_new_pages("ocr");
        scan({"", "", "", "", "", ""}); // more than are read at a time
        const int last = clv_img_mng_images_avail(manager);
        ASSERT_TRUE(wait_until([&] { return at() == last; }));
        clv_img_mng_move_goto(manager, page);
        EXPECT_TRUE(clv_img_mng_del(manager, false));
        reader.go_on();
        // Leaves once while the page is deleted and once more when it is back. The second time has
        // to wait for its text, as the value is compared directly afterwards.
        EXPECT_TRUE(clv_img_mng_leave(manager));
        EXPECT_EQ(kvn_script_signal_send("signal-img-mng-insert-deleted", "pos=1"), 0);
        EXPECT_TRUE(clv_img_mng_leave(manager));
        // Looks the page up by its place in the list instead of taking the place for its number,
        // since it was taken out and put in again.
        EXPECT_EQ(value_of(file_list_nth(*store()->list, page)), "letter");
    }
}

TEST_F(zone_reader_pages, who_does_not_wait_for_zones_is_told_their_pages)
{
    const slow_reader reader;
    read_from_new_pages("ocr");
    scan({"", "", ""});
    std::string told;
    clv_img_mng_set_status_func(manager, [&](const char *text, uint32_t flags) {
        // Keeps the texts of popups and drops other status messages.
        told += flags & CLV_STATUS_POPUP_OK ? text : "";
        return 0;
    });
    // Leaving blocks in a dialog, so a timer has to answer it. It looks every 10 ms for a GTK
    // grab, presses Escape once there is one, and then ends itself by returning false. The lambda
    // captures nothing, as GLib takes a plain function pointer, and gets the window as its data.
    g_timeout_add(
        10,
        [](gpointer focus) -> gboolean {
            const bool waits = gtk_grab_get_current() != nullptr;
            if (waits)
                press(GTK_WIDGET(focus), GDK_KEY_Escape);
            return !waits;
        },
        window);
    EXPECT_FALSE(clv_img_mng_leave(manager));
    // Pages 8, 9 and 10 are told as one range.
    EXPECT_THAT(told, testing::EndsWith("\n8-10"));
    EXPECT_TRUE(wait_until([this] { return page_of(9) != nullptr; }));
    EXPECT_THAT(clv_view_get_save_str(clv_img_view_get_view(page_of(9))), testing::HasSubstr("ocr"));
    EXPECT_TRUE(clv_img_mng_leave(manager)) << "the second time he means it";
    EXPECT_THAT(values_of({8, 9, 10}), ElementsAre("", "", ""));

    // The text could be read from here on, but just page 9 is asked for: it gets its value, and
    // page 8 stays empty as it was left.
    reader.go_on();
    EXPECT_TRUE(clv_img_mng_move_goto(manager, 9));
    EXPECT_TRUE(wait_until([this] { return !clv_img_mng_views_busy(manager); }));
    EXPECT_EQ(kvn_script_signal_send("signal-kvn-virtual-rescan-confirm"), 0);
    EXPECT_TRUE(wait_until([this] { return value_of(9) == "letter"; }));
    EXPECT_EQ(value_of(8), "");
}

TEST_F(image_manager, a_job_without_index_values_says_what_it_has_read)
{
    std::string told;
    clv_img_mng_set_status_func(manager, [&told](const char *text, uint32_t flags) {
        // What was read is to be told in passing, so a message that wants an OK fails the test.
        EXPECT_FALSE(flags & CLV_STATUS_POPUP_OK) << text;
        told += text;
        return 0;
    });
    EXPECT_EQ(img_import(store(), {.files = {folder.file("scan.pgm", page_with({"CHR-0002"}))}}).pages, 1);
    EXPECT_TRUE(wait_until([this] { return at() == 8 && !clv_img_mng_views_busy(manager); }));
    // No index field belongs to the variable a, so the value has nowhere to go, and the status
    // text has to name both the value and the variable.
    clv_view_set_save_str(clv_img_view_get_view(page_of(8)),
                          "size fit=2 w=1200 h=120;tool barcode variable=a x=0 y=0 w=1000 h=60;", true);
    EXPECT_EQ(kvn_script_signal_send("signal-kvn-virtual-rescan-confirm"), 0);
    EXPECT_TRUE(wait_until([&told] { return told.find("CHR-0002") != told.npos; }));
    EXPECT_NE(told.find("No index field has the variable a"), told.npos) << told;
}
