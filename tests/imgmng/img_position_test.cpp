/*
 * Checks how positions fall into the blocks of a view, how pages are marked, moved and searched,
 * and what img_show tells about one page. The fixture appends seven pages to a job in a temporary
 * folder, the fifth of them a place holder, so in a job just made the slot and the position of a
 * page are the same number. Some tests then take files away behind the store's back, or while an
 * img_work holds them, and compare what img_show and file_list_check_files_presence say.
 */
#include "imgmng/img_position.h"

#include "imgmng/img_check.h"
#include "imgmng/img_edit.h"
#include "imgmng/img_shown.h"
#include "imgmng/img_transaction.h"
#include "scan/img_msg.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

#include <future>

namespace
{

class pages : public testing::Test
{
protected:
    pages() : store(img_store_open(folder / "job").store)
    {
        for (int i = 0; i < 7; ++i)
            put(i != 4); // the fifth is a place holder
    }
    // A function of its own, because the ASSERT macros return from a void function and cannot
    // stand in a constructor.
    void put(bool picture)
    {
        const auto page = img_transaction::begin(store, PUT_APPEND);
        ASSERT_TRUE(page && page->new_image(picture ? IMG_TYPE_JPEG : IMG_TYPE_PLACEHOLDER) == 0);
        page->put_data(picture ? img_put{.typ = PUT_IMAGE, .file = folder.file("new", "picture")}
                               : img_put{.typ = PUT_PLACEHOLDER});
        ASSERT_EQ(page->commit(), 0);
    }
    // One character for each position, a star where the lowest bit of the mark is set: with pages
    // 2 and 3 marked it is ".**....".
    std::string marks() const
    {
        std::string all;
        for (int position = 1; position <= 7; ++position)
            all += store->entry(file_list_nth(*store->list, position)).mark & 1 ? '*' : '.';
        return all;
    }

    // The store works in this folder, so the folder has to be made first and destroyed last.
    const temp_folder folder;
    const std::shared_ptr<img_store> store;
};

} // namespace

TEST(img_position, pages_change_in_blocks)
{
    const struct {
        // With 4 views the blocks begin at 1, 5 and 9. Position 6 is in the block from 5, and as
        // current counts from 0 it is 1 there.
        int position, views, first, current;
    } cases[] = {{1, 4, 1, 0}, {6, 4, 5, 1}, {8, 4, 5, 3}, {9, 4, 9, 0}, {7, 1, 7, 0}};
    for (const auto &each : cases) {
        const img_block block = img_block_of(each.position, each.views);
        EXPECT_EQ(block.first, each.first) << each.position;
        EXPECT_EQ(block.current, each.current) << each.position;
    }
    // Held within 1 to the number of pages; without pages it is still 1, not 0.
    EXPECT_EQ(img_position_near(-3, 7), 1);
    EXPECT_EQ(img_position_near(100, 7), 7);
    EXPECT_EQ(img_position_near(5, 0), 1);
}

TEST_F(pages, are_found_by_what_they_are)
{
    EXPECT_EQ(img_mng_mark_pages(store, 2, 3, true), 0);
    EXPECT_EQ(marks(), ".**....");
    EXPECT_EQ(img_mng_mark_pages(store, 3, 7, true), 0);
    EXPECT_EQ(img_mng_mark_pages(store, 1, 6, false), 0);
    EXPECT_EQ(marks(), "......*");
    img_msg_create(store->paths.capture, "0000/0002", "Check", 3, "check", "empty");

    const struct {
        img_search_kind kind;
        // A search begins beside this position, not at it, so 0 and 8 are the starts for all seven
        // pages. A result of 0 means that there is none.
        int from;
        bool back;
        int found;
    } cases[] = {
        {SEARCH_MARKED, 0, false, 7},      {SEARCH_MARKED, 7, false, 0}, {SEARCH_PLACE_HOLDER, 0, false, 5},
        {SEARCH_PLACE_HOLDER, 8, true, 5}, {SEARCH_IMAGE, 4, false, 6},  {SEARCH_IMAGE, 6, true, 4},
        {SEARCH_MESSAGE, 8, true, 2},      {SEARCH_MESSAGE, 2, true, 0}, {SEARCH_MESSAGE, 2, false, 0}};
    for (const auto &each : cases)
        EXPECT_EQ(img_search(*store, each.kind, each.from, each.back), each.found)
            << each.kind << ' ' << each.from << ' ' << each.back;

    // With true the page goes before slot 1. Slot 8 is not in the list, which gives position 0.
    ASSERT_EQ(img_mng_move(store, {7}, 1, true), 0);
    EXPECT_EQ(file_list_position(*store->list, 7), 1);
    EXPECT_EQ(file_list_position(*store->list, 8), 0);
}

TEST_F(pages, tell_all_that_they_show)
{
    img_names names;
    const img_shown second = img_show(*store, names, 2);
    EXPECT_EQ(second.slot, 2);
    EXPECT_EQ(second.pages, 7);
    EXPECT_EQ(second.error, "");
    EXPECT_EQ(second, img_show(*store, names, 2));
    EXPECT_EQ(img_show(*store, names, 8), img_shown()) << "behind the last one there is none";
    img_page_set_texts(*store, 2, {"Anna", "", ""});
    EXPECT_EQ(img_show(*store, names, 2).texts.user_name, "Anna");
    std::filesystem::remove(second.image.path);
    EXPECT_EQ(img_show(*store, names, 2).error, "ERROR: image missing");
    EXPECT_EQ(img_show(*store, names, 5).name.name, "Place holder");

    const auto added = img_transaction::begin(store, PUT_APPEND);
    EXPECT_EQ(added->new_image(IMG_TYPE_PNM_P5), 0);
    EXPECT_EQ(added->put_data({.typ = PUT_SPECIAL, .file = folder.file("special", "x")}), 0);
    EXPECT_EQ(added->commit(), 0);
    const std::string special = img_show(*store, names, 8).file_for_others();
    // remove() is true only for a file that existed, so the path was a real one.
    EXPECT_TRUE(std::filesystem::remove(special));
    EXPECT_EQ(img_show(*store, names, 8).error, "ERROR: image missing");
}

// A page that is made anew has no files for a moment.
TEST_F(pages, that_are_being_changed_are_not_missing)
{
    img_names names;
    const std::string file = img_show(*store, names, 2).image.path;
    const auto search = [this] { return file_list_check_files_presence(*store, IMAGE_PRESENT).size(); };
    auto work = img_work::begin(store);
    ASSERT_TRUE(work->files.save({file}) && work->files.remove(file));
    EXPECT_EQ(img_show(*store, names, 2).error, "");
    std::future<size_t> missing = std::async(std::launch::async, search);
    // The search has to wait as long as work holds the job. Ending work without a commit puts the
    // file back, so nothing is missing then; get() before reset() would not return.
    EXPECT_EQ(missing.wait_for(std::chrono::milliseconds(100)), std::future_status::timeout);
    work.reset();
    EXPECT_EQ(missing.get(), 0u);
    std::filesystem::remove(file);
    EXPECT_EQ(img_show(*store, names, 2).error, "ERROR: image missing");
    EXPECT_EQ(search(), 1u);
}
