/*
 * Loses or damages the list of a job in several ways and checks which pages, in which order, are
 * there after it is opened again. The fixture makes a job whose order differs from that of its
 * slots, so a list rebuilt from the trace can be told from one rebuilt from the page files alone.
 * Each page's image holds its own number as text, and images() or a local files() reads these
 * texts back in list order. Other tests set up what older versions left behind and see it
 * repaired, or find a missing file by name.
 */
#include "imgmng/img_rebuild.h"

#include "imgmng/img_check.h"
#include "imgmng/img_edit.h"
#include "imgmng/img_transaction.h"
#include "job_folder.h"
#include "scan/file_list_files.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace
{

class lost_list : public testing::Test
{
protected:
    // The pages get slots 1 to 4. Without page 2, and with page 1 moved behind page 4, the list is
    // 3, 4, 1.
    lost_list() : store(img_store_open(folder / "job").store)
    {
        for (const char *text : {"1", "2", "3", "4"}) {
            const auto page = img_transaction::begin(store, PUT_APPEND);
            page->new_image(IMG_TYPE_JPEG);
            for (const int typ : {PUT_IMAGE, PUT_PREVIEW})
                page->put_data({.typ = typ, .file = folder.file("new", text)});
            page->commit();
        }
        img_mng_del(store, 2);
        img_mng_move(store, {1}, 4, false);
    }
    // Finds a file by the slot, which fits as long as the file id of a page is made from its slot.
    // The walk ends at slot 0.
    std::vector<std::string> images() const
    {
        std::vector<std::string> all;
        for (int slot = file_list_first(*store->list); slot > 0; slot = file_list_next(*store->list, slot))
            all.push_back(read_text(store->paths.file(IMAGE_FILE, img_mng_gen_file_id(slot))));
        return all;
    }
    // For a list that can be rebuilt: there is a store, but also an error text, so the repair does
    // not pass unnoticed.
    void reopen()
    {
        const img_store_result opened = img_store_open(folder / "job");
        ASSERT_TRUE(opened.store) << opened.error;
        EXPECT_NE(opened.error, "") << "the operator has to know";
        store = opened.store;
    }

    const temp_folder folder;
    std::shared_ptr<img_store> store;
};

} // namespace

TEST_F(lost_list, comes_back_in_its_order_from_the_trace)
{
    std::filesystem::remove(folder / "job/file-list");
    reopen();
    // The trace knows of the move and of the deletion, so the order is the old one and page 2
    // stays away.
    EXPECT_THAT(images(), ElementsAre("3", "4", "1"));
}

TEST_F(lost_list, comes_back_from_the_pages_alone)
{
    std::filesystem::remove(folder / "job/file-list");
    std::filesystem::remove(folder / "job/file-list-trace");
    reopen();
    // Without the trace nothing tells the order, so the pages come by their numbers.
    EXPECT_THAT(images(), ElementsAre("1", "3", "4"));
    const auto page = img_transaction::begin(store, PUT_APPEND);
    ASSERT_EQ(page->new_image(IMG_TYPE_JPEG), 0);
    // Neither the number of the deleted page 2 nor one of a page that is there is handed out; the
    // next behind 4 is 5.
    EXPECT_EQ(page->slot(), 5) << "nobody else's files";
}

TEST_F(lost_list, comes_back_as_often_as_it_is_lost)
{
    // The second round loses a list that was itself rebuilt. The stray files stay in the images
    // folder and must not turn into pages.
    for (const char *more : {"0000/scan", "9999/9999"}) { // no page of ours
        std::filesystem::create_directories(folder / "job/images/9999");
        folder.file(std::string("job/images/") + more, "x");
        std::filesystem::remove(folder / "job/file-list");
        reopen();
        EXPECT_THAT(images(), ElementsAre("3", "4", "1"));
    }
}

// Older versions numbered the pages anew, whatever files they had.
TEST_F(lost_list, pages_keep_their_files_in_a_list_that_an_older_version_made)
{
    const std::string path = folder / "job/file-list";
    const std::string head = file_list_get_head_data(*store->list);
    {
        // Slot 1 gets the files of 0000/0003 and slot 2 those of 0000/0004, so here slot and file
        // id differ. The old head goes along, and the block lets go of the list before the store
        // opens it.
        const auto list = file_list_create(path.c_str(), sizeof(img_list_head), sizeof(img_list_entry));
        file_list_begin(*list);
        file_list_set_head_data(*list, head);
        for (const char *id : {"0000/0003", "0000/0004"}) {
            img_list_entry entry = {};
            img_list_set_id(entry, id);
            file_list_append(*list, img_list_data(entry));
        }
        file_list_commit(*list);
    }
    store = img_store_open(folder / "job").store;
    // Takes the file name from the entry and not from the slot, as images() would read the wrong
    // files in this list.
    const auto files = [this] {
        std::vector<std::string> all;
        file_list_foreach(*store->list, 0, [&](int, const std::string &data) {
            const auto entry = img_list_record<img_list_entry>(data);
            all.push_back(read_text(folder / "job/images/" + img_list_text(entry.image)));
            return 0;
        });
        return all;
    };
    {
        // The new page must not write over 0000/0003 or 0000/0004, which the others use. The block
        // ends the transaction before the deletion, as img_mng_del refuses to work beside an open
        // one.
        const auto page = img_transaction::begin(store, PUT_APPEND);
        ASSERT_EQ(page->new_image(IMG_TYPE_JPEG), 0);
        ASSERT_EQ(page->put_data({.typ = PUT_IMAGE, .file = folder.file("new", "5")}), 0);
        ASSERT_EQ(page->commit(), 0);
    }
    EXPECT_THAT(files(), ElementsAre("3", "4", "5"));
    EXPECT_EQ(img_mng_del(store, 1), 0);
    EXPECT_THAT(files(), ElementsAre("4", "5"));

    folder.file("job/images/0000/0002", "2"); // its slot is that of page 4
    std::filesystem::remove(path);
    reopen();
    // "1" was not in the older list, but its file was still there, so it comes back with the
    // others. "3" was deleted and stays away. The order is left open.
    EXPECT_THAT(files(), testing::UnorderedElementsAre("1", "2", "4", "5"));
}

TEST_F(lost_list, a_damaged_one_is_never_taken_for_a_new_job)
{
    // A list that is there but cut short gives an error and no store. A new empty list in its
    // place would hide the pages.
    std::filesystem::resize_file(folder / "job/file-list", 20);
    const img_store_result opened = img_store_open(folder / "job");
    EXPECT_FALSE(opened.store);
    EXPECT_NE(opened.error, "");
}

// As versions without the folder of old files left it: the page's files had become its version 0.
TEST_F(lost_list, a_half_rescan_of_an_older_version_is_undone)
{
    const std::string id = img_mng_gen_file_id(3);
    for (const img_file_kind &kind : {PREVIEW_FILE, IMAGE_FILE})
        std::filesystem::rename(store->paths.file(kind, id), store->paths.file(kind, id, 0));
    std::ofstream(store->paths.file(IMAGE_FILE, id)) << "half a result";
    const std::string info = store->paths.file(INFO_FILE, id);
    std::filesystem::create_directories(folder / "job/info/0000");
    std::ofstream(info) << "version=2\nstring user_name \"a\"\n";
    // This is a copy, so the flag counts only after file_list_set_head_data has written it back.
    img_list_head head = store->head();
    head.flags |= VIRTUAL_RESCAN_RUNNING;
    file_list_set_head_data(*store->list, img_list_data(head));

    EXPECT_TRUE(img_list_check(store).empty());
    // Page 3 reads "3" again, which was in version 0. The half result is not thrown away but kept
    // beside it.
    EXPECT_THAT(images(), ElementsAre("3", "4", "1"));
    EXPECT_EQ(store->head().flags & VIRTUAL_RESCAN_RUNNING, 0u);
    EXPECT_EQ(store->head().version, 600);
    EXPECT_EQ(read_text(store->paths.file(IMAGE_FILE, id, 0) + ".before-repair"), "half a result");
    EXPECT_THAT(read_text(info), testing::HasSubstr("format_id"));
}

TEST_F(lost_list, names_what_is_missing)
{
    const std::string file = store->paths.file(IMAGE_FILE, img_mng_gen_file_id(4));
    std::filesystem::remove(file);
    const auto missing = file_list_check_files_presence(*store, IMAGE_PRESENT | PREVIEW_PRESENT);
    ASSERT_EQ(missing.size(), 1u);
    EXPECT_EQ(missing[0].path, file);
    // Slot 4 is second in the order 3, 4, 1. Its preview is still there, so one file is named.
    EXPECT_EQ(missing[0].action.message, "pos=2");
}
