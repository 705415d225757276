/*
 * Checks how bar codes read from scanned pages reach the values file of each page and carry on to
 * the pages behind it. put() adds or replaces a picture, found() plays the reading that comes
 * later, and type() plays a person entering a value. Both call values() before they touch a page,
 * because that brings the files up to date, and a test then compares the texts it returns in list
 * order. A picture not yet read shows an empty value, whereas a page read without a code can take
 * over the value before it.
 */
#include "imgmng/img_zones.h"

#include "config/kvn_cfg.h"
#include "config/kvn_cfg_job_dir.h"
#include "imgmng/img_edit.h"
#include "imgmng/img_import.h"
#include "imgmng/img_names.h"
#include "imgmng/img_page.h"
#include "job_folder.h"
#include "naming/name_sym_cfg.h"

#include <gmock/gmock.h>

#include <fstream>

using testing::ElementsAre;

namespace
{

// A job that reads a bar code from each scanned page.
class unread_pages : public testing::Test
{
protected:
    unread_pages()
    {
        // The temporary stream closes at the end of this statement, so the script is complete on
        // disk before names.load() reads it.
        std::ofstream(store->job_files + "/num-script") << "function __func_user_page_indexe__ { }";
        EXPECT_EQ(names.load(store, "17"), "");
        store->new_page_mask = [] {
            return "size fit=2 w=10 h=10;tool barcode variable=\"barcode_3\" x=0 y=0 w=9 h=9;";
        };
    }
    // Static because it runs from the initializer of store, while the object is only partly built.
    static std::shared_ptr<img_store> open(const std::string &job)
    {
        std::filesystem::create_directories(job + "/job");
        kvn_cfg_set_active_template(job.c_str(), "default");
        return img_store_open(job).store;
    }
    int put(int mode, int slot = 0) const
    {
        const auto page = img_transaction::begin(store, mode, slot);
        EXPECT_EQ(page->new_image(IMG_TYPE_PNM_P5, SCANNED_IMAGE_PRESENT), 0);
        for (const int typ : {PUT_PREVIEW, PUT_IMAGE})
            EXPECT_EQ(page->put_data({.typ = typ, .file = folder.file("new", "P5 1 1 255 x")}), 0);
        EXPECT_EQ(page->commit(), 0);
        return page->slot();
    }
    std::string values_file(int slot) const
    {
        // The path depends on the slot and not on the position, so a page keeps its file when it
        // moves in the list.
        return img_put_place(store->paths, PUT_CMD, img_mng_gen_file_id(slot));
    }
    std::vector<std::string> values() const // in list order
    {
        std::vector<std::string> all;
        // Going to the last page first is what gives new pages their files; type() and found()
        // call values() for this effect and drop the result.
        file_list_nth(*store->list, file_list_used(*store->list));
        for (int slot = file_list_first(*store->list); slot > 0; slot = file_list_next(*store->list, slot)) {
            const auto cfg = kvn_cfg_read(values_file(slot).c_str());
            // "none" tells a file that cannot be read from one that merely holds no value.
            all.push_back(cfg ? kvn_cfg_id_get_str(cfg->root, "default.persistent.barcode_3", "") : "none");
        }
        return all;
    }
    void type(int slot, const char *text) const
    {
        values();
        const auto cfg = kvn_cfg_open(values_file(slot).c_str(), LOCK_MODE_NONE);
        kvn_cfg_id_set_str(cfg->root, "default.persistent.barcode_3", text);
        EXPECT_EQ(kvn_cfg_write(*cfg), 0);
        file_list_set_nth_by_pos(*store->list, slot); // as the window does
    }
    int since(int slot) const { return img_zones_unread(*store, slot).since; }
    // With picture 0 the result counts for the picture now waiting; a test passes an older number
    // to play a reading that comes too late.
    void found(int slot, const char *code, int picture = 0) const // empty: nothing
    {
        std::vector<std::pair<std::string, std::string>> all;
        values(); // from now on the page has a file for them
        if (*code)
            all.emplace_back("barcode_3", code);
        EXPECT_EQ(img_zones_store(*store, slot, picture ? picture : since(slot), all), 0);
        file_list_set_nth_by_pos(*store->list, slot);
    }

    // The order of these members matters: store opens a job inside folder, so folder must be built
    // first, and it is also destroyed last.
    const temp_folder folder;
    const std::shared_ptr<img_store> store = open(folder / "job");
    img_names names;
};

} // namespace

TEST_F(unread_pages, show_no_value_of_another_one)
{
    found(put(PUT_APPEND), "first");
    EXPECT_THAT(values(), ElementsAre("first"));
    const int second = put(PUT_APPEND);
    EXPECT_EQ(img_mng_put_place_holder(store, {PUT_APPEND, 0}, ""), 0);
    const int fourth = put(PUT_APPEND), typed = put(PUT_APPEND);
    EXPECT_THAT(values(), ElementsAre("first", "", "", "", ""));
    type(typed, "by hand");
    // Page 1 is still listed although its code is stored: a page leaves this list through
    // img_zones_clear(), not through the reading itself.
    EXPECT_THAT(img_zones_pages(*img_store_open(folder / "job").store), ElementsAre(1, 2, 3, 4, 5));

    found(second, "second");
    found(second + 1, "");
    found(fourth, "");
    // A value typed before the reading arrives wins over the code that is read.
    found(typed, "by machine");
    EXPECT_THAT(values(), ElementsAre("first", "second", "second", "second", "by hand"));
    EXPECT_TRUE(img_zones_clear(store, {1, 2, 3, 4, 5}));
    EXPECT_THAT(img_zones_pages(*store), ElementsAre());
    put(PUT_INSERT, 1);
    EXPECT_THAT(values(), ElementsAre("first", "", "second", "second", "second", "by hand"));
}

// Cover sheets say whose pages follow.
TEST_F(unread_pages, follow_the_cover_sheet_when_it_is_corrected)
{
    int last = 0;
    // The spoilt cover sheet is stored as a page without a code, so pages 3 and 4 go on with Anna
    // until somebody types Bert.
    for (const char *const code : {"Anna", "", "spoilt", "", "Carl", "", "", "Emil", "", "Emil", ""})
        found(last = put(PUT_APPEND), *code == 's' ? "" : code);
    EXPECT_THAT(values(), ElementsAre("Anna", "Anna", "Anna", "Anna", "Carl", "Carl", "Carl", "Emil", "Emil",
                                      "Emil", "Emil"));
    type(3, "Bert");
    // The new page goes behind slot 6 to position 7, which moves slot 7 to position 8 and slot 8
    // to position 9. So type(8) below changes the ninth value.
    const int missing = put(PUT_INSERT, 6);
    EXPECT_THAT(values(), ElementsAre("Anna", "Anna", "Bert", "Bert", "Carl", "Carl", "", "Carl", "Emil",
                                      "Emil", "Emil", "Emil"));
    found(missing, "Dora");
    type(8, "Emma"); // the second cover sheet has its own name, also where it was the same
    EXPECT_THAT(values(), ElementsAre("Anna", "Anna", "Bert", "Bert", "Carl", "Carl", "Dora", "Dora", "Emma",
                                      "Emma", "Emil", "Emil"));

    // Pages stay whose they are when others go, or stand elsewhere.
    EXPECT_EQ(img_mng_del(store, 3), 0);
    // Slot 11 goes right behind slot 1 and keeps Emil, although Anna now stands before it. Slot 4
    // likewise keeps Bert after slot 3, where it came from, is gone.
    EXPECT_EQ(file_list_move(*store->list, last, 1, false), 0);
    EXPECT_THAT(values(), ElementsAre("Anna", "Emil", "Anna", "Bert", "Carl", "Carl", "Dora", "Dora", "Emma",
                                      "Emma", "Emil"));
    type(4, "Berta");
    put(PUT_REPLACE, 5);
    found(5, "Carla");
    EXPECT_THAT(values(), ElementsAre("Anna", "Emil", "Anna", "Berta", "Carla", "Carla", "Dora", "Dora",
                                      "Emma", "Emma", "Emil"));
}

TEST_F(unread_pages, get_back_what_stood_there_when_a_new_picture_has_no_code)
{
    const int page = put(PUT_APPEND);
    found(page, "old");
    put(PUT_REPLACE, page);
    EXPECT_THAT(values(), ElementsAre(""));
    const int picture = since(page);
    put(PUT_REPLACE, page);
    // Storing still returns 0, but the number belongs to the picture just replaced, so the value
    // stays empty and the page goes on waiting for its own reading.
    found(page, "of a picture that is gone", picture);
    EXPECT_THAT(values(), ElementsAre(""));
    found(page, "");
    EXPECT_THAT(values(), ElementsAre("old"));
    put(PUT_REPLACE, page);
    found(page, "new");
    EXPECT_THAT(values(), ElementsAre("new"));
    EXPECT_EQ(since(page), 0);

    std::ofstream(values_file(page)) << "group {"; // damaged: its picture can still be replaced
    put(PUT_REPLACE, page);
}

// Whoever finalizes the job is told, and no file has 0 in its place.
TEST_F(unread_pages, keep_a_code_that_their_field_for_numbers_cannot_take)
{
    std::ofstream(store->job_files + "/num-script")
        << "init { persistent int box = 0; } function __func_user_page_indexe__ { }";
    ASSERT_EQ(names.load(store, "17"), "");
    store->new_page_mask = [] { return "tool barcode variable=\"box\" x=0 y=0 w=9 h=9;"; };
    // 13 fits the int field, A-13 is no number, and 4006381333931 is above 2147483647, the largest
    // signed 32-bit value. Each must come back as the same text.
    for (const auto &[code, kept] :
         {std::pair("13", "13"), {"A-13", "A-13"}, {"4006381333931", "4006381333931"}}) {
        const int page = put(PUT_APPEND);
        values();
        EXPECT_EQ(img_zones_store(*store, page, since(page), {{"box", code}}), 0);
        file_list_set_nth_by_pos(*store->list, page);
        values();
        const auto cfg = kvn_cfg_read(values_file(page).c_str());
        EXPECT_EQ(name_cfg_text(*kvn_cfg_search_item(cfg->root, "default.persistent.box")), kept);
    }
}

TEST_F(unread_pages, stay_so_wherever_they_go)
{
    const int page = put(PUT_APPEND);
    found(page, "read");
    // Once cleared, the page is no longer waiting, and its copy must not be read again either.
    EXPECT_TRUE(img_zones_clear(store, {page}));
    const int copy = img_duplicate(store, page);
    EXPECT_EQ(since(copy), 0);
    EXPECT_THAT(values(), ElementsAre("read", "read"));

    const int unread = put(PUT_APPEND);
    EXPECT_EQ(img_mng_del(store, unread), 0);
    int back = 0;
    // The deleted page comes back behind the copy and still waits for its reading, as it did
    // before it was deleted.
    EXPECT_EQ(img_mng_insert_deleted(store, copy, false, &back), 0);
    EXPECT_GT(since(back), 0);
    const int imported = img_import(store, {.files = {folder.file("in.pgm", "P5 1 1 255 x")}}).last;
    EXPECT_GT(since(imported), 0);
    EXPECT_NE(img_page_get_mask(*store, imported, 0), "") << "its tools lie on it";

    // Without the list files, the reopened job has to find from the rest of its files which pages
    // are unread: the restored and the imported one, but not the first page or its copy.
    for (const auto &left : std::filesystem::directory_iterator(folder / "job"))
        if (left.path().filename().string().starts_with("file-list"))
            std::filesystem::remove(left);
    EXPECT_THAT(img_zones_pages(*img_store_open(folder / "job").store), ElementsAre(back, imported))
        << "the list was lost";
}
