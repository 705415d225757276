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
    std::vector<std::string> images() const
    {
        std::vector<std::string> all;
        for (int slot = file_list_first(*store->list); slot > 0; slot = file_list_next(*store->list, slot))
            all.push_back(read_text(store->paths.file(IMAGE_FILE, img_mng_gen_file_id(slot))));
        return all;
    }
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
    EXPECT_THAT(images(), ElementsAre("3", "4", "1"));
}

TEST_F(lost_list, comes_back_from_the_pages_alone)
{
    std::filesystem::remove(folder / "job/file-list");
    std::filesystem::remove(folder / "job/file-list-trace");
    reopen();
    EXPECT_THAT(images(), ElementsAre("1", "3", "4"));
    const auto page = img_transaction::begin(store, PUT_APPEND);
    ASSERT_EQ(page->new_image(IMG_TYPE_JPEG), 0);
    EXPECT_EQ(page->slot(), 2) << "nobody else's files";
}

TEST_F(lost_list, a_damaged_one_is_never_taken_for_a_new_job)
{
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
    img_list_head head = store->head();
    head.flags |= VIRTUAL_RESCAN_RUNNING;
    file_list_set_head_data(*store->list, img_list_data(head));

    EXPECT_TRUE(img_list_check(store).empty());
    EXPECT_THAT(images(), ElementsAre("3", "4", "1"));
    EXPECT_EQ(store->head().flags & VIRTUAL_RESCAN_RUNNING, 0u);
    EXPECT_EQ(store->head().version, 600);
}

TEST_F(lost_list, names_what_is_missing)
{
    const std::string file = store->paths.file(IMAGE_FILE, img_mng_gen_file_id(4));
    std::filesystem::remove(file);
    const auto missing =
        file_list_check_files_presence(*store->list, folder / "job", IMAGE_PRESENT | PREVIEW_PRESENT);
    ASSERT_EQ(missing.size(), 1u);
    EXPECT_EQ(missing[0].path, file);
    EXPECT_EQ(missing[0].action.message, "pos=2");
}
