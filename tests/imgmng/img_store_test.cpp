/*
 * Works through the life of a job: pages are put, replaced, rescanned, deleted, brought back,
 * imported, packed and described, by one program or by several at once. Most tests go through
 * put() of the fixture, which does one whole transaction from begin over new_image and put_data to
 * commit, and then read the pictures back as texts in list order. Opening the same folder again
 * stands for a second program or for a restart. Other tests hold a transaction open to see what
 * others may do meanwhile, damage the list or take the disk away, and check that nothing is lost
 * or mixed up.
 */
#include "bin_path.h"
#include "commands/signal_hook.h"
#include "image/clv_img_check.h"
#include "image/img_files.h"
#include "imgmng/img_check.h"
#include "imgmng/img_edit.h"
#include "imgmng/img_import.h"
#include "imgmng/img_package.h"
#include "imgmng/img_page.h"
#include "imgmng/scan_to_job.h"
#include "job_folder.h"
#include "platform/process.h"
#include "scan/img_msg.h"

#include <gmock/gmock.h>

#include <cstring>
#include <future>
#include <thread>

using testing::ElementsAre;

namespace
{

class img_job : public testing::Test
{
protected:
    // open() already uses the folder, which works because the folder is declared before the store.
    img_job() : store(open()) {}

    // Gives a new store for the same job, independent of the member, and expects that there was
    // nothing to repair.
    std::shared_ptr<img_store> open() const
    {
        const img_store_result opened = img_store_open(folder / "job");
        EXPECT_EQ(opened.error, "");
        return opened.store;
    }
    // Gives the slot of the page, or 0 if the job refused it. The text goes into the image and the
    // preview; the info file gets a text of its own, since it has to be readable as one.
    int put(int mode, const img_seen &current, const std::string &text,
            uint32_t flags = SCANNED_IMAGE_PRESENT, int side = 0)
    {
        const auto page = img_transaction::begin(store, mode, current);
        if (!page || page->new_image(IMG_TYPE_JPEG, flags) != 0)
            return 0;
        // The file "new" is overwritten for each kind, so the info must not be mixed up with the
        // image before it.
        for (const int typ : {PUT_IMAGE, PUT_PREVIEW, PUT_INFO})
            EXPECT_EQ(page->put_data({.typ = typ,
                                      .file = folder.file("new", typ == PUT_INFO ? "version=1\n" : text),
                                      .format = IMG_TYPE_JPEG,
                                      .side = side}),
                      0);
        return page->commit() == 0 ? page->slot() : 0;
    }
    // A page without an image file gives an empty text, which is how place holders show up in
    // images().
    std::string image(int slot) const
    {
        return read_text(store->paths.file(IMAGE_FILE, img_mng_gen_file_id(slot)));
    }
    std::vector<std::string> images() const // in list order
    {
        std::vector<std::string> all;
        for (int slot = file_list_first(*store->list); slot > 0; slot = file_list_next(*store->list, slot))
            all.push_back(image(slot));
        return all;
    }

    const temp_folder folder;
    std::shared_ptr<img_store> store;
};

// The pages are those that came in from the file before it failed, so 0 says that none of it was
// taken.
auto is_left_out(const std::string &file, int pages)
{
    return testing::AllOf(testing::Field(&img_import_failure::file, file),
                          testing::Field(&img_import_failure::pages, pages));
}

} // namespace

TEST_F(img_job, pages_go_where_the_mode_says)
{
    const int first = put(PUT_APPEND, 0, "1");
    put(PUT_APPEND, 0, "3");
    // An insertion goes behind the page that is named, here between "1" and "3".
    put(PUT_INSERT, first, "2");
    EXPECT_THAT(images(), ElementsAre("1", "2", "3"));
    {
        // A sheet of two sides in place of the last two, and one more.
        const auto pages = img_transaction::begin(store, PUT_REPLACE, file_list_next(*store->list, first));
        // "b" takes the place of "2" and "c" that of "3". For "d" there is no page left, so it is
        // added behind them.
        for (const char *text : {"b", "c", "d"}) {
            ASSERT_EQ(pages->new_image(IMG_TYPE_JPEG), 0);
            ASSERT_EQ(pages->put_data({.typ = PUT_IMAGE, .file = folder.file("new", text)}), 0);
        }
        ASSERT_EQ(pages->commit(), 0);
        EXPECT_EQ(pages->commit(), 1) << "it is over";
        EXPECT_EQ(pages->new_image(IMG_TYPE_JPEG), 1);
    }
    EXPECT_THAT(images(), ElementsAre("1", "b", "c", "d"));
    // Six images were made. The three from put() came with SCANNED_IMAGE_PRESENT and are counted,
    // the three of the block are not.
    EXPECT_EQ(store->head().cnt_scan_front, 3);
}

// A scan takes its time, and so does a question.
TEST_F(img_job, only_the_page_that_somebody_meant_is_replaced_deleted_or_moved)
{
    const struct {
        const char *meanwhile;
        // What somebody else does between the moment the page is seen and the moment it is acted
        // on.
        std::function<void(int slot)> others;
        std::vector<std::string> replaced, inserted, deleted; // what there is then
        std::vector<std::string> moved, moved_there;          // it and the first one, behind the last; others
    } CASES[] = {
        {"nothing",
         [](int) {},
         {"1", "new", "3"},
         {"1", "2", "new", "3"},
         {"1", "3"},
         {"3", "2", "1"},
         {"2", "3", "1"}},
        {"deleted, and scanned another one",
         [this](int slot) {
             // The page that was seen is gone. What was scanned for it goes where it had been, and
             // "4" is neither replaced nor deleted in its stead.
             EXPECT_EQ(img_mng_del(store, slot), 0);
             put(PUT_APPEND, 0, "4");
         },
         {"1", "new", "3", "4"},
         {"1", "new", "3", "4"},
         {"1", "3", "4"},
         {"3", "1", "4"},
         {"3", "1", "4"}},
        {"scanned it anew",
         [this](int slot) { put(PUT_REPLACE, slot, "anew"); },
         {"1", "anew", "new", "3"},
         {"1", "anew", "new", "3"},
         {"1", "anew", "3"},
         {"3", "anew", "1"},
         {"anew", "3", "1"}},
        {"moved",
         [this](int slot) { EXPECT_EQ(img_mng_move(store, {slot}, file_list_last(*store->list), false), 0); },
         {"1", "3", "new"},
         {"1", "3", "2", "new"},
         {"1", "3"},
         {"3", "2", "1"},
         {"2", "3", "1"}},
        {"deleted with those around it",
         [this](int slot) {
             // The list in braces is filled before the first deletion, so first and last are still
             // those of the whole job.
             for (const int each : {slot, file_list_first(*store->list), file_list_last(*store->list)})
                 EXPECT_EQ(img_mng_del(store, each), 0);
         },
         {"new"},
         {"new"},
         {},
         {},
         {}},
    };
    for (const auto &[meanwhile, others, replaced, inserted, deleted, moved, moved_there] : CASES) {
        SCOPED_TRACE(meanwhile);
        // Starts each time from an empty job with "1", "2" and "3", then lets the others do their
        // change, and only then does the act.
        const auto after = [&, change = others](auto act) {
            while (const int slot = file_list_first(*store->list))
                EXPECT_EQ(img_mng_del(store, slot), 0);
            put(PUT_APPEND, 0, "1");
            const int slot = put(PUT_APPEND, 0, "2");
            // The slot alone would not do: a page scanned anew keeps its slot, but brought_by
            // differs. So "anew" is not replaced, the new page goes behind it, and a deletion
            // spares it.
            const img_seen seen(slot, store->entry(slot).brought_by);
            put(PUT_APPEND, 0, "3");
            change(slot);
            act(seen);
            return images();
        };
        EXPECT_EQ(after([this](const img_seen &seen) { put(PUT_REPLACE, seen, "new"); }), replaced);
        EXPECT_EQ(after([this](const img_seen &seen) { put(PUT_INSERT, seen, "new"); }), inserted);
        EXPECT_EQ(after([this](const img_seen &seen) { img_mng_del(store, seen); }), deleted);
        EXPECT_EQ(after([this](const img_seen &seen) {
                      // The three pages were put one after the other and have neighbouring slots,
                      // so slot - 1 is "1" and slot + 1 is "3". The order given here is the one
                      // they get: "3", "2", "1".
                      img_mng_move(store, {seen.slot, seen.slot - 1}, seen.slot + 1, false);
                  }),
                  moved);
        EXPECT_EQ(after([this](const img_seen &seen) {
                      // Here the seen page is the target. If it is gone, the other two still move,
                      // as they do in the second case.
                      img_mng_move(store, {seen.slot + 1, seen.slot - 1}, seen.slot, false);
                  }),
                  moved_there);
    }
}

TEST_F(img_job, pages_that_replace_one_after_the_other_spare_what_comes_between_them)
{
    for (const char *const old : {"1", "2", "3"})
        put(PUT_APPEND, 0, old);
    const std::vector<scanned_page> pages = {{{.typ = PUT_IMAGE, .file = folder.file("a", "a")}},
                                             {{.typ = PUT_IMAGE, .file = folder.file("b", "b")}}};
    // Called after each stored page with its index. It can begin a transaction itself, so none is
    // open between two pages.
    const auto colleague = [this](size_t stored) {
        if (stored == 0)
            put(PUT_INSERT, 1, "new");
    };
    EXPECT_EQ(scan_to_job_put(store, {.mode = PUT_REPLACE, .slot = 1}, pages, colleague), 2u);
    // "b" replaces "2", the page that followed when the scan began, and not "new", which has come
    // between.
    EXPECT_THAT(images(), ElementsAre("a", "new", "b", "3"));
}

TEST_F(img_job, what_is_not_committed_never_happened)
{
    const int slot = put(PUT_APPEND, 0, "old");
    const std::string mine = folder.file("mine", "my only copy");
    // Each turn ends with the transaction destroyed without a commit, in all three modes.
    for (const int mode : {PUT_APPEND, PUT_REPLACE, PUT_VIRTUAL_RESCAN}) {
        const auto page = img_transaction::begin(store, mode, slot);
        ASSERT_EQ(page->new_image(IMG_TYPE_JPEG), 0);
        ASSERT_EQ(page->put_data({.typ = PUT_IMAGE, .file = mine}), 0);
    }
    EXPECT_THAT(images(), ElementsAre("old"));
    // The file of the producer is still there unchanged, since the pages it was meant for did not
    // come about.
    EXPECT_EQ(read_text(mine), "my only copy");
    EXPECT_EQ(store->entry(slot).version, 0);
    // A transaction that is dropped has to let go of the job, or the next one could not begin.
    EXPECT_TRUE(store->idle());
}

TEST_F(img_job, a_rescan_can_be_taken_back)
{
    const int slot = put(PUT_APPEND, 0, "as scanned");
    {
        const auto page = img_transaction::begin(store, PUT_VIRTUAL_RESCAN, slot);
        ASSERT_EQ(page->new_image(IMG_TYPE_JPEG), 0);
        // This version has a special file and no image, preview or info, so the undo has to bring
        // back three kinds and take one away.
        ASSERT_EQ(page->put_data({.typ = PUT_SPECIAL, .file = folder.file("new", "only one file")}), 0);
        ASSERT_EQ(page->commit(), 0);
    }
    EXPECT_EQ(img_mng_undo_version_files(store, slot), 0);
    constexpr uint32_t FILES = IMAGE_PRESENT | PREVIEW_PRESENT | INFO_PRESENT | SPECIAL_PRESENT;
    // The flags must follow the files: all of the four are set but SPECIAL_PRESENT.
    EXPECT_EQ(store->entry(slot).flags & FILES, FILES & ~SPECIAL_PRESENT) << "what there is";
    put(PUT_VIRTUAL_RESCAN, slot, "turned");
    put(PUT_VIRTUAL_RESCAN, slot, "cut");
    EXPECT_EQ(store->entry(slot).version, 2);
    // One undo takes back one version: from 2, "cut", to 1, "turned".
    EXPECT_EQ(img_mng_undo_version_files(store, slot), 0);
    EXPECT_EQ(image(slot), "turned");
    put(PUT_VIRTUAL_RESCAN, slot, "cut");
    // Purging drops what lies between the scan and the newest version. "turned" is gone, so the
    // next undo goes from "cut" straight to "as scanned".
    EXPECT_EQ(img_mng_purge_version_files(store, slot), 0);
    EXPECT_EQ(image(slot), "cut");
    EXPECT_EQ(img_mng_undo_version_files(store, slot), 0);
    EXPECT_EQ(image(slot), "as scanned");
    EXPECT_EQ(store->entry(slot).flags & VIRTUAL_RESCAN_PRESENT, 0u);
}

TEST_F(img_job, a_deleted_page_comes_back_whole_also_after_a_restart)
{
    const int slot = put(PUT_APPEND, 0, "as scanned", SCANNED_IMAGE_PRESENT, 1);
    put(PUT_VIRTUAL_RESCAN, slot, "turned", 0, 1);
    // A file kind made up on the spot, for a note in the info folder that has the id of the page
    // in its name.
    const std::string note =
        store->paths.file({FOLDER_INFO, ".img-msg", 0, false}, img_mng_gen_file_id(slot));
    std::ofstream(note) << "look at this";
    EXPECT_EQ(img_mng_mark(store, slot, true), 0);
    EXPECT_EQ(img_mng_del(store, slot), 0);
    // The page is gone, so a second deletion changes nothing and says so with 1.
    EXPECT_EQ(img_mng_del(store, slot), 1);
    EXPECT_THAT(images(), ElementsAre());

    put(PUT_APPEND, 0, "another"); // takes the slot
    // The new page has the same file id, so a note left in place would seem to belong to it.
    EXPECT_FALSE(std::filesystem::exists(note));
    store = open();
    int back = 0;
    // With true it goes before the page that now has the slot. As that slot is taken, the page
    // gets another one, which comes back in back.
    ASSERT_EQ(img_mng_insert_deleted(store, slot, true, &back), 0);
    EXPECT_THAT(images(), ElementsAre("turned", "another"));
    EXPECT_EQ(store->entry(back).mark, 1);
    EXPECT_EQ(store->entry(back).version, 1);
    EXPECT_EQ(store->head().cnt_insert_deleted_back, 1);
    // A deleted page can come back once; after that nothing is kept of it.
    EXPECT_FALSE(img_mng_has_deleted(*store));
    img_mng_undo_version_files(store, back);
    // The older version was deleted and brought back along with the page, so its rescan can still
    // be undone.
    EXPECT_EQ(image(back), "as scanned");
}

TEST_F(img_job, two_programs_take_turns)
{
    constexpr int PAGES = 30;
    const auto work = [this](const char *name, std::shared_ptr<img_store> own) {
        const std::string file = folder / name;
        for (int i = 0; i < PAGES; ++i) {
            std::ofstream(file) << name << i;
            // With a stop token begin() waits for its turn; without one, as at the end of this
            // test, it gives up at once.
            const auto page = img_transaction::begin(own, PUT_APPEND, 0, std::stop_token());
            ASSERT_TRUE(page);
            ASSERT_EQ(page->new_image(IMG_TYPE_JPEG), 0);
            ASSERT_EQ(page->put_data({.typ = PUT_IMAGE, .file = file}), 0);
            ASSERT_EQ(page->commit(), 0);
        }
    };
    {
        // Each thread has a store of its own, as two programs would. The end of the block joins
        // both before anything is counted.
        std::jthread one(work, "one", open()), other(work, "other", open());
    }
    const std::vector<std::string> all = images();
    // The texts are "one0" to "one29" and "other0" to "other29". Two pages that shared a slot or a
    // file would make the set smaller than 60.
    EXPECT_EQ(std::set(all.begin(), all.end()).size(), 2u * PAGES) << "each page has its own bytes";

    const auto page = img_transaction::begin(store, PUT_APPEND);
    EXPECT_FALSE(img_transaction::begin(store, PUT_APPEND)) << "busy";
    EXPECT_FALSE(img_transaction::begin(open(), PUT_APPEND)) << "another program";
    // While a transaction is open a deletion is refused too, not done behind its back.
    EXPECT_EQ(img_mng_del(store, 1), 1);
}

TEST_F(img_job, is_made_once_however_many_programs_open_it)
{
    constexpr int PROGRAMS = 4;
    // Several rounds, each with a new folder, since two openings meet in the same moment only by
    // chance.
    for (int round = 0; round < 10; ++round) {
        const std::string path = folder / std::to_string(round);
        std::vector<std::jthread> programs;
        for (int i = 0; i < PROGRAMS; ++i)
            programs.emplace_back([&path] {
                const img_store_result opened = img_store_open(path);
                ASSERT_EQ(opened.error, "");
                const auto page = img_transaction::begin(opened.store, PUT_APPEND, 0, std::stop_token());
                ASSERT_TRUE(page);
                ASSERT_EQ(page->new_image(IMG_TYPE_JPEG), 0);
                // A page needs no file to be committed, and it counts in the list.
                ASSERT_EQ(page->commit(), 0);
            });
        // Destroying the threads joins them, so all pages are in before the list is counted.
        programs.clear();
        EXPECT_EQ(file_list_used(*img_store_open(path).store->list), PROGRAMS);
    }
}

TEST_F(img_job, programs_of_one_user_fill_a_job_together)
{
    constexpr int PAGES = 10;
    // Set before the programs start, since they inherit the environment as it is then.
    setenv("KVN_HOME", (folder / "home").c_str(), 1);
    const std::string page = folder.file("page", "P5 2 2 255 aaaa");
    std::vector<std::string> command = {bin_path("kvn-test"), "img-store", folder / "new"};
    // One call with ten appends, so each program stays in the job for a while and the two get in
    // each other's way.
    for (int i = 0; i < PAGES; ++i)
        command.insert(command.end(), {"append", page});
    {
        const auto run = [&] { EXPECT_TRUE(process_run(command, {"", folder / "said"}).ok()); };
        std::jthread one(run), other(run);
    }
    // What the programs said is printed only if the number is wrong.
    EXPECT_EQ(file_list_used(*img_store_open(folder / "new").store->list), 2 * PAGES)
        << read_text(folder / "said");
}

// Scanners go on while a page is committed, and some give every page the same file name.
TEST_F(img_job, leaves_the_next_page_of_a_producer_alone)
{
    // For the second folder, which may then be on another disk than the job. There a file cannot
    // simply be renamed into the job but has to be copied.
    setenv("TMPDIR", "/var/tmp", 1);
    const temp_folder other_disk;
    for (const temp_folder *producer : {&folder, &other_disk}) {
        const auto page = img_transaction::begin(store, PUT_APPEND);
        ASSERT_EQ(page->new_image(IMG_TYPE_JPEG), 0);
        ASSERT_EQ(page->put_data({.typ = PUT_IMAGE, .file = producer->file("scan", "this page")}), 0);
        // The same name is written again between put_data and commit. The page must have its bytes
        // by then, and the commit must neither take nor remove the new file.
        producer->file("scan", "the next page");
        ASSERT_EQ(page->commit(), 0);
        EXPECT_EQ(image(page->slot()), "this page");
        EXPECT_EQ(read_text(*producer / "scan"), "the next page");
    }
}

TEST_F(img_job, a_damaged_list_leads_nowhere_else)
{
    const std::string other = folder.file("other", "not of this job");
    const int slot = put(PUT_APPEND, 0, "1");
    img_list_entry entry = store->entry(slot);
    // From the images folder of the job this leads two levels up, to the file "other" beside the
    // job.
    img_list_set_id(entry, "../../other");
    // The largest version there can be: counting on from it would overflow, and a walk through all
    // versions would take very long.
    entry.version = INT32_MAX;
    file_list_set_data(*store->list, slot, img_list_data(entry));
    img_list_head head = store->head();
    // Taken as it is, this would make a folder beside the job when the job is opened.
    strcpy(head.preview_dir, "../elsewhere");
    file_list_set_head_data(*store->list, img_list_data(head));

    store = open();
    EXPECT_FALSE(std::filesystem::exists(folder / "elsewhere"));
    // Purging and deleting still succeed, so the user can get rid of such a page, but they touch
    // nothing outside the job.
    EXPECT_EQ(img_mng_purge_version_files(store, slot), 0);
    EXPECT_EQ(img_mng_del(store, slot), 0);
    EXPECT_EQ(read_text(other), "not of this job");
}

TEST_F(img_job, a_moved_file_goes_only_when_all_of_it_has_arrived)
{
    const std::string text = folder.file("text.txt", "no picture"), scan = folder / "scan.tif";
    uintmax_t size = 0;
    for (const char *mode : {"w", "a", "a"}) {
        // Taken before each page is written, so after the loop it is the size of the file with two
        // of its three pages.
        size = std::string(mode) == "w" ? 0 : std::filesystem::file_size(scan);
        write_tiff(scan, {.width = 8, .height = 8}, {.mode = mode});
    }
    const std::string whole = read_text(scan);
    // The second page still points to a third, so the reader can tell that the file is cut short.
    std::filesystem::resize_file(scan, size); // the last page is missing
    const img_import_result result = img_import(store, {.files = {text, scan}, .move = true});
    EXPECT_EQ(result.pages, 2);
    // The two good pages stay in the job although their file failed. Because it failed, the file
    // is not removed, even with move.
    EXPECT_THAT(result.failed, ElementsAre(is_left_out(text, 0), is_left_out(scan, 2)));
    EXPECT_TRUE(std::filesystem::exists(text));
    EXPECT_TRUE(std::filesystem::exists(scan));

    std::ofstream(scan) << whole;
    const std::string other = folder.file("other.pgm", "P5 2 2 255 aaaa");
    // One page from the first file and three from the second. They start at slot 1, replace the
    // two pages that are there and add two.
    EXPECT_EQ(
        img_import(store, {.files = {other, scan}, .place = {.mode = PUT_REPLACE, .slot = 1}, .move = true})
            .pages,
        4);
    EXPECT_FALSE(std::filesystem::exists(scan));
    EXPECT_EQ(file_list_used(*store->list), 4) << "two replaced, two behind them";
    EXPECT_EQ(images()[0], "P5 2 2 255 aaaa");
}

TEST_F(img_job, what_finalize_had_to_say_goes_with_the_old_picture)
{
    const int slot = put(PUT_APPEND, 0, "1");
    const std::string id = img_mng_gen_file_id(slot), message = img_put_place(store->paths, PUT_MESSAGE, id);
    std::string shown; // by who hears of it at once
    // Reads the message at the moment the change is announced, not after the commit has returned.
    store->changed = [&](int, int, int) { shown = read_text(message); };
    for (const int mode : {PUT_REPLACE, PUT_VIRTUAL_RESCAN}) {
        img_msg_create(store->paths.capture, id, "FinalizeExec", 6, "finalize_exec_call", "failed");
        img_msg_create(store->paths.capture, id, "Check", 1, "test", "torn");
        ASSERT_EQ(put(mode, slot, "2"), slot);
        // The message of FinalizeExec was about the old picture and goes with it, that of Check
        // stays. Both modes have to do this.
        EXPECT_THAT(read_text(message), testing::AllOf(testing::HasSubstr("Check"),
                                                       testing::Not(testing::HasSubstr("FinalizeExec"))));
        // The file has to be cleaned before the change is announced, or whoever listens would show
        // the old text.
        EXPECT_EQ(shown, read_text(message));
    }
}

TEST_F(img_job, keeps_what_is_written_at_a_page)
{
    const int first = put(PUT_APPEND, 0, "1"), last = put(PUT_APPEND, 0, "2");
    // Quotes in a text have to come back unchanged from a file in which strings stand in quotes.
    EXPECT_EQ(img_page_set_texts(*store, first, {"Deeds \"A\"", "torn", ""}), 0);
    EXPECT_EQ(img_page_get_texts(*store, first).user_name, "Deeds \"A\"");
    EXPECT_EQ(img_page_set_texts(*store, 99, {"nobody", "", ""}), 1);
    // An insertion takes the name of the page it goes behind, an append that of the last page,
    // whatever slot is given.
    EXPECT_EQ(img_page_next_user_name(*store, PUT_INSERT, first), "Deeds \"A\"");
    EXPECT_EQ(img_page_next_user_name(*store, PUT_APPEND, first), "") << "the last page has none";

    EXPECT_EQ(img_page_set_mask(*store, last, 0, "tool crop;"), 0);
    // The number is the version. Each has its own mask, so writing one for version 1 leaves that
    // of version 0 as it was.
    EXPECT_EQ(img_page_set_mask(*store, last, 1, "tool fill;"), 0);
    EXPECT_EQ(img_page_get_mask(*store, last, 0), "tool crop;");
    EXPECT_EQ(img_job_set_after_scan_mask(*store, "letter"), 0);
    EXPECT_EQ(img_job_get_after_scan_mask(*store), "letter");

    EXPECT_EQ(img_page_set_results(*store, last, {{"code", "4711"}}), 1) << "no index values yet";
    // The file of the page in slot 2, made by hand in the form that the results are written into.
    const std::string values = store->paths.folder(FOLDER_CMD) + "/0000/0002";
    std::filesystem::create_directories(std::filesystem::path(values).parent_path());
    std::ofstream(values)
        << "version=1\ngroup \"default\" { group \"local\" { string code \"\" int box 1 } }\n";
    // A result without a name finds no field and is passed over, and the others are still written.
    EXPECT_EQ(img_page_set_results(*store, last, {{"code", "4711"}, {"box", "12"}, {"", "x"}}), 0);
    // The box is an int, so its value stands there without quotes.
    EXPECT_THAT(read_text(values),
                testing::AllOf(testing::HasSubstr("\"4711\""), testing::ContainsRegex("int +box +12")));
    // The last of them has only digits but is far larger than an int can hold, 2147483647. Such a
    // value must be kept as it was read, and must not keep the code beside it from being written.
    for (const char *const other :
         {"A 13", "1893/12", "4006381333931"}) { // no number: the form shows it as it is
        EXPECT_EQ(img_page_set_results(*store, last, {{"box", other}, {"code", "4712"}}), 0);
        EXPECT_THAT(read_text(values),
                    testing::AllOf(testing::HasSubstr("\"4712\""), testing::HasSubstr(other)));
    }

    const std::string message = img_put_place(store->paths, PUT_MESSAGE, img_mng_gen_file_id(last));
    std::ofstream(message) << "version=1\n";
    img_job_delete_messages(*store);
    EXPECT_FALSE(std::filesystem::exists(message));
}

TEST_F(img_job, a_page_keeps_its_texts_whatever_becomes_of_its_picture)
{
    // The name of the user comes first and the masking name last.
    const img_page_texts typed = {"Anna", "torn", "left"};
    const struct {
        const char *name;
        std::function<void(int slot)> change;
        const char *picture;
    } CASES[] = {
        {"taken back", [this](int slot) { img_mng_undo_version_files(store, slot); }, "turned"},
        {"all taken back",
         [this](int slot) {
             // Purging leaves "scanned" and "cut", so the one undo after it ends at "scanned" and
             // not at "turned".
             img_mng_purge_version_files(store, slot);
             img_mng_undo_version_files(store, slot);
         },
         "scanned"},
        {"scanned again", [this](int slot) { put(PUT_REPLACE, slot, "new"); }, "new"},
        {"replaced by a place holder",
         [this](int slot) {
             img_mng_put_place_holder(store, {PUT_REPLACE, slot}, "");
         },
         ""},
        {"scanned into that place holder",
         [this](int slot) {
             img_mng_put_place_holder(store, {PUT_REPLACE, slot}, "");
             put(PUT_REPLACE, slot, "new");
         },
         "new"},
    };
    for (const auto &each : CASES) {
        SCOPED_TRACE(each.name);
        const int slot = put(PUT_APPEND, 0, "scanned");
        put(PUT_VIRTUAL_RESCAN, slot, "turned");
        put(PUT_VIRTUAL_RESCAN, slot, "cut");
        // Typed at the newest version. An undo brings back older files that do not have these
        // texts, so they must be carried over.
        EXPECT_EQ(img_page_set_texts(*store, slot, typed), 0);
        each.change(slot);
        EXPECT_EQ(image(slot), each.picture);
        EXPECT_EQ(img_page_get_texts(*store, slot), typed);
    }
    const int slot = put(PUT_APPEND, 0, "scanned");
    // This mask gives the part of version 0 the name "left". After the undo the page is the whole
    // sheet again, so that name goes, while in the cases above, without such a mask, it stays.
    img_page_set_mask(*store, slot, 0, "tool rect masking_name=\"left\" x=0 y=0 w=9 h=9;");
    put(PUT_VIRTUAL_RESCAN, slot, "cut");
    img_page_set_texts(*store, slot, typed);
    img_mng_undo_version_files(store, slot);
    EXPECT_EQ(img_page_get_texts(*store, slot).masking_name, "") << "it was the name of the part";
}

TEST_F(img_job, who_types_at_a_page_loses_nothing_to_its_new_picture)
{
    for (const int mode : {PUT_VIRTUAL_RESCAN, PUT_REPLACE}) {
        const int slot = put(PUT_APPEND, 0, "scanned");
        img_page_set_texts(*store, slot, {"An", "", ""});
        const auto page = img_transaction::begin(store, mode, slot);
        ASSERT_EQ(page->new_image(IMG_TYPE_JPEG), 0);
        // The transaction is open, but others still read the page as it was.
        EXPECT_EQ(img_page_get_texts(*store, slot).user_name, "An") << "the rest goes behind it";
        const img_page_texts typed = {"Anna", "torn", ""};
        // Texts can be written while a transaction is open, so the commit has to take them as they
        // are then, not as they were at its beginning. The new info file has none of them.
        EXPECT_EQ(img_page_set_texts(*store, slot, typed), 0);
        EXPECT_EQ(page->put_data({.typ = PUT_INFO, .file = folder.file("new", "version=1\n")}), 0);
        EXPECT_EQ(page->commit(), 0);
        EXPECT_EQ(img_page_get_texts(*store, slot), typed);
    }
}

// Behind a job of an older version there is much to do.
TEST_F(img_job, is_brought_up_to_date_while_people_work_in_it)
{
    // So many that the check is likely to be still at work while the names are typed.
    constexpr int PAGES = 200;
    {
        const auto pages = img_transaction::begin(store, PUT_APPEND);
        for (int i = 0; i < PAGES; ++i) {
            ASSERT_EQ(pages->new_image(IMG_TYPE_JPEG), 0);
            ASSERT_EQ(pages->put_data({.typ = PUT_INFO, .file = folder.file("new", "version=1\n")}), 0);
        }
        ASSERT_EQ(pages->commit(), 0);
    }
    // It works on the same store as the typing below, at the same time, and rewrites the same info
    // files.
    const std::future<void> search = std::async(std::launch::async, [this] { img_list_check(store); });
    int refused = 0, lost = 0;
    for (const char *const name : {"A", "An", "Ann", "Anna"})
        for (int slot = 1; slot <= PAGES; ++slot) {
            img_page_set_texts(*store, slot, {name, "", ""});
            // Marked at "A" and "Ann", unmarked at "An" and "Anna". A mark has to wait for its
            // turn; one that was refused would add to the sum.
            if (slot % 10 == 0)
                refused += img_mng_mark(store, slot, strlen(name) % 2);
        }
    // Only after both are through can a late rewrite of an info file show as a lost name.
    search.wait();
    for (int slot = 1; slot <= PAGES; ++slot) {
        lost += img_page_get_texts(*store, slot).user_name != "Anna";
        const std::string info = store->paths.file(INFO_FILE, img_mng_gen_file_id(slot));
        // The pages were given info files with nothing but a version, so this line shows that the
        // check has been at each of them.
        EXPECT_THAT(read_text(info), testing::HasSubstr("format_id"));
    }
    EXPECT_EQ(refused, 0);
    EXPECT_EQ(lost, 0);
    EXPECT_EQ(store->head().version, 600);
}

TEST_F(img_job, what_is_drawn_stays_on_the_page_through_all_its_versions)
{
    int slot = put(PUT_APPEND, 0, "scanned");
    const auto version = [&] { return store->entry(slot).version; };
    // Both lambdas follow the slot, which changes when the page is brought back at the end.
    const auto mask = [&] { return img_page_get_mask(*store, slot, version()); };
    const auto draw = [&](const std::string &tools) {
        EXPECT_EQ(img_page_set_mask(*store, slot, version(), tools), 0);
    };
    std::string before;
    for (const char *const tools : {"a", "b", "c"}) {
        // Nothing is drawn on the first version. After that a new version starts with what was
        // drawn on the one before it, so the mask is "", then "a", then "b".
        EXPECT_EQ(mask(), std::exchange(before, tools));
        draw(tools);
        put(PUT_VIRTUAL_RESCAN, slot, tools);
    }
    // From version 3 down to 0, each with what was drawn on it.
    for (const char *const tools : {"c", "b", "a"}) {
        EXPECT_EQ(img_mng_undo_version_files(store, slot), 0);
        EXPECT_EQ(mask(), tools);
    }
    // The page is back at version 0 with "a". The next rescan makes version 1 anew and has to
    // start with "a", not with the "b" that lay on the former version 1.
    before = "a";
    for (const char *const tools : {"d", "e", "f"}) {
        put(PUT_VIRTUAL_RESCAN, slot, tools);
        EXPECT_EQ(mask(), std::exchange(before, tools)) << "not what lay on a version that was taken back";
        draw(tools);
    }
    EXPECT_EQ(img_mng_purge_version_files(store, slot), 0);
    // Version 3 becomes 1, next to the scan, and its mask has to move to the new number with it.
    EXPECT_EQ(version(), 1);
    EXPECT_EQ(mask(), "f");
    put(PUT_VIRTUAL_RESCAN, slot, "g");
    EXPECT_EQ(mask(), "f");
    draw("g");

    EXPECT_EQ(img_mng_del(store, slot), 0);
    ASSERT_EQ(img_mng_insert_deleted(store, 0, false, &slot), 0);
    // It was version 2 when it was deleted. What comes back is the scan and the newest version,
    // with the mask "g" of that one.
    EXPECT_EQ(version(), 1);
    EXPECT_EQ(mask(), "g");
    put(PUT_VIRTUAL_RESCAN, slot, "h");
    EXPECT_EQ(mask(), "g");
}

TEST_F(img_job, imports_what_it_can_and_names_the_rest)
{
    const test_page page{.width = 8, .height = 8};
    const std::string picture = folder.file("letter.pgm", "P5 2 2 255 aaaa"), inks = folder / "inks.jpg",
                      photo = folder / "photo.jpg", deep = folder / "deep.png", scan = folder / "scan.tif",
                      bitmap = folder / "bitmap.bmp";
    // Four channels, as for printing, instead of the usual three.
    write_jpeg(inks, page, {.channels = 4});
    write_jpeg(photo, page);
    // 16 bits for each channel instead of 8.
    write_png(deep, page, {PNG_COLOR_TYPE_RGB, 16});
    write_tiff(scan, page);
    write_bmp(bitmap, page);
    std::vector<std::string> files = {inks, photo, deep, scan, bitmap},
                             damaged = {folder.file("text.txt", "no picture"), folder.file("empty.tif", ""),
                                        folder.file("document.pdf", "%PDF-1.7\n%%EOF\n"),
                                        folder / "missing.png"};
    // Made before the extra bytes are added below; otherwise the 100 bytes cut off would come from
    // those and not from the picture.
    for (const std::string &whole : files) {
        const std::string data = read_text(whole);
        damaged.push_back(folder.file("torn " + std::filesystem::path(whole).filename().string(),
                                      data.substr(0, data.size() - 100)));
    }
    std::ofstream(photo, std::ios::app) << std::string(3'000'000, 'x'); // the film that a telephone adds
    std::ofstream(deep, std::ios::app) << std::string(100'000, 'x');
    // The damaged ones come first, so one that stopped the import would leave no page at all.
    files.insert(files.begin(), damaged.begin(), damaged.end());
    files.push_back(picture);

    const img_import_result result = img_import(store, {.files = files});
    // The five formats and the small picture at the end.
    EXPECT_EQ(result.pages, 6);
    std::vector<std::string> named;
    for (const img_import_failure &failure : result.failed)
        named.push_back(failure.file);
    // Each is named once, in the order in which the files were given.
    EXPECT_EQ(named, damaged);
    const std::string info = store->paths.file(INFO_FILE, img_mng_gen_file_id(result.last));
    EXPECT_THAT(read_text(info),
                testing::AllOf(testing::HasSubstr("\"letter\""),
                               testing::HasSubstr("colormode:grayscale+tiff_compr:none+dpi:300")));
    EXPECT_EQ(img_import(store, {.files = {picture}, .move = true}).pages, 1);
    EXPECT_FALSE(std::filesystem::exists(picture));
    // Six from the first call and the one that was moved in by the second.
    EXPECT_EQ(store->head().cnt_image_imported, 7);
}

// Libraries keep their pictures with smaller ones for a quick look.
TEST_F(img_job, smaller_copies_in_a_tiff_file_are_no_pages)
{
    const std::string scan = folder / "scan.tif";
    // The sides below 8 are marked as reduced. That leaves 8 and 16 as pages, though the file
    // begins with a small copy and has others in between.
    for (const int side : {3, 8, 4, 2, 16, 4}) {
        const int kind = side < 8 ? FILETYPE_REDUCEDIMAGE : 0;
        write_tiff(scan, {.width = side, .height = side}, {.mode = side == 3 ? "w" : "a", .subfile = kind});
    }
    const img_import_result result = img_import(store, {.files = {scan}, .move = true});
    EXPECT_EQ(result.pages, 2);
    // Copies that are left out are no failure, so the file counts as whole and may be moved.
    EXPECT_TRUE(result.failed.empty());
    EXPECT_EQ(
        clv_img_check_get_wh(store->paths.file(IMAGE_FILE, img_mng_gen_file_id(result.last)).c_str()).width,
        16);
}

// One file may hold thousands of pages.
TEST_F(img_job, an_import_tells_how_far_it_is)
{
    const std::string scan = folder / "scan.tif", photo = folder / "photo.jpg";
    for (const char *mode : {"w", "a"})
        write_tiff(scan, {.width = 8, .height = 8}, {.mode = mode});
    write_jpeg(photo, {.width = 8, .height = 8});
    std::vector<std::string> told;
    signal_hook_set({.send =
                         [&](const char *, const char *message, int) {
                             std::this_thread::sleep_for(
                                 std::chrono::milliseconds(100)); // what comes too soon is left out
                             // Keeps only messages with a percentage: the number in front of the
                             // sign, then the rest from the first ": " or "&". A search that finds
                             // nothing gives the largest value, so the smaller of the two is the
                             // one that is there.
                             if (const std::string text = message ? message : ""; text.find('%') != text.npos)
                                 told.push_back(text.substr(4, text.find('%') - 4) +
                                                text.substr(std::min(text.find(": "), text.find("&"))));
                             return 0;
                         },
                     .script_remote = {}});
    EXPECT_EQ(img_import(store, {.files = {scan, photo}}).pages, 3);
    // The hook writes into told, which ends with this test, so it has to go before that.
    signal_hook_set({});
    EXPECT_THAT(told,
                ElementsAre("  50&flags=65", "   0: 0/2&flags=65", "  50: 2/2&flags=65", " 100&flags=65"));
}

TEST_F(img_job, a_package_brings_a_page_as_it_was_scanned_into_another_job)
{
    const int slot = put(PUT_APPEND, 0, "scanned");
    put(PUT_VIRTUAL_RESCAN, slot, "turned");
    const std::string package = folder.file("0001.img.zip", "an older one");
    // The folder does not exist, so the package cannot be written and the call gives 1.
    EXPECT_EQ(img_package_write(*store, slot, folder / "missing/0001.img.zip"), 1);
    // The file that is already there is replaced, or the import below would meet the text "an
    // older one".
    EXPECT_EQ(img_package_write(*store, slot, package), 0);
    // From here on images() reads the other job.
    store = img_store_open(folder / "other").store;
    EXPECT_EQ(img_import(store, {.files = {package}}).pages, 1);
    // The package was written while the page showed "turned", but it is the scan that arrives,
    // without its rescan.
    EXPECT_THAT(images(), ElementsAre("scanned"));
}

// A few kilobytes of a package can unpack to a full disk. That costs those beside it nothing.
TEST_F(img_job, a_package_brings_no_picture_larger_than_its_pixels)
{
    // The header tells 4 by 4 pixels of one byte, which are the 16 characters behind it. What is
    // added below goes beyond the pixels.
    const std::string picture = "P5 4 4 255 0123456789abcdef";
    const struct {
        size_t more;
        // One megabyte more than the pixels is still taken, 40 are not. Zeros pack so well that
        // both packages are small.
        int pages;
    } CASES[] = {{1 << 20, 1}, {40 << 20, 0}};
    for (const auto &[more, pages] : CASES) {
        const int slot = put(PUT_APPEND, 0, picture + std::string(more, '\0'));
        const std::string package = folder / "page.img.zip";
        ASSERT_EQ(img_package_write(*store, slot, package), 0);
        const std::string before = folder.file("before.pgm", picture),
                          behind = folder.file("behind.pgm", picture);
        const img_import_result result =
            img_import(store, {.files = {before, package, behind}, .move = true});
        // The files before and behind the package come in either way.
        EXPECT_EQ(result.pages, 2 + pages);
        EXPECT_EQ(result.failed.size(), pages ? 0u : 1u);
        // With move a package that was taken is removed; one that was refused stays where it was.
        EXPECT_EQ(std::filesystem::exists(package), !pages);
        EXPECT_FALSE(std::filesystem::exists(before) || std::filesystem::exists(behind));
    }
}

TEST_F(img_job, place_holders_keep_the_place_of_a_page)
{
    const int slot = put(PUT_APPEND, 0, "a");
    put(PUT_APPEND, 0, "b");
    // The place holder for "Anna" goes behind "a", and then "a" itself becomes one, so two empty
    // texts stand before "b".
    EXPECT_EQ(img_mng_put_place_holder(store, {PUT_INSERT, slot}, "Anna"), 0);
    EXPECT_EQ(img_mng_put_place_holder(store, {PUT_REPLACE, slot}, ""), 0);
    EXPECT_THAT(images(), ElementsAre("", "", "b"));
    const int inserted = file_list_nth(*store->list, 2);
    EXPECT_EQ(img_page_get_texts(*store, inserted).user_name, "Anna");
    // The scan takes the place of the place holder, and the pages around it stay where they are.
    put(PUT_REPLACE, inserted, "c");
    EXPECT_THAT(images(), ElementsAre("", "c", "b"));
}

// The job lies in "disk", which is mounted at "mount".
TEST_F(img_job, whose_disk_is_away_for_a_moment_is_not_given_up)
{
    namespace fs = std::filesystem;
    // Renaming the folder away and back looks to the open store like a disk that is unmounted and
    // mounted.
    const fs::path disk = folder / "disk", mount = folder / "mount";
    fs::create_directories(mount / "jobs");
    store = img_store_open(mount / "jobs/1").store;
    ASSERT_TRUE(store);
    const int slot = put(PUT_APPEND, 0, "page");
    EXPECT_FALSE(store->is_away() || store->is_given_up());

    fs::rename(mount, disk);
    // First the whole path is missing, then there is an empty folder in its place, as a mount
    // point is without its disk. Both mean away and not given up.
    for (const bool has_mount_point : {false, true}) {
        if (has_mount_point)
            fs::create_directory(mount);
        EXPECT_TRUE(store->is_away());
        EXPECT_FALSE(store->is_given_up());
        EXPECT_NE(img_page_set_texts(*store, slot, {"", "typed", ""}), 0);
        EXPECT_EQ(put(PUT_APPEND, 0, "next"), 0);
        // Files written now into the empty folder would be covered as soon as the disk is back.
        EXPECT_FALSE(has_mount_point && !fs::is_empty(mount)) << "it would hide below the disk";
    }
    const std::string picture = folder.file("letter.pgm", "P5 2 2 255 aaaa");
    // remove() fails on a folder with something in it, so the disk can come back only if nothing
    // was written there.
    std::jthread user([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
        fs::remove(mount);
        fs::rename(disk, mount);
    });
    // Starts while the disk is away and has to wait for it, rather than name the picture as
    // failed.
    const img_import_result imported = img_import(store, {.files = {picture}});
    EXPECT_EQ(imported.pages, 1);
    EXPECT_TRUE(imported.failed.empty());
    // "page" and the imported picture. "next" was refused while the disk was away and has left no
    // page.
    EXPECT_EQ(images().size(), 2u);

    // Now the folder that held the job is there and only the job is missing, so somebody has
    // deleted it and waiting would be in vain.
    fs::remove_all(mount / "jobs/1");
    EXPECT_TRUE(store->is_given_up());
    EXPECT_FALSE(store->is_away());
}
