/*
 * Applies virtual rescans to pages of a job on disk and reads the results back as pixels, list
 * entries and info files. Each test starts with one small imported page; run() turns parameter
 * texts into the parts of one virtual_rescan, and its first part becomes the page itself while
 * further parts become pages behind it. The pictures are so small that a whole result fits in a
 * string. Undoing is tested along with it, as it must bring back the old picture and remove the
 * parts that came from it.
 */
#include "imgmng/virtual_rescan.h"

#include "image/clv_img_load.h"
#include "image/clv_tiff.h"
#include "imgmng/img_edit.h"
#include "imgmng/img_import.h"
#include "imgmng/img_page.h"
#include "imgmng/img_transaction.h"
#include "job_folder.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace
{

// Three by two grey pixels, one letter each, so that every turn, mirror or cut can be read off the
// result.
constexpr char PAGE[] = "abc"
                        "def";

// Writes a picture of a single row with a colour profile of seven bytes. The row is taken by value
// because libtiff wants a buffer it may write to.
void write_tiff(const std::string &path, int width, int bits, int samples, int photometric, std::string row)
{
    const clv_tiff out = clv_TIFFOpen(path.c_str(), "w8");
    TIFFSetField(out.get(), TIFFTAG_IMAGEWIDTH, width);
    TIFFSetField(out.get(), TIFFTAG_IMAGELENGTH, 1);
    TIFFSetField(out.get(), TIFFTAG_BITSPERSAMPLE, bits);
    TIFFSetField(out.get(), TIFFTAG_SAMPLESPERPIXEL, samples);
    TIFFSetField(out.get(), TIFFTAG_PHOTOMETRIC, photometric);
    TIFFSetField(out.get(), TIFFTAG_ICCPROFILE, uint32_t{7}, "profile");
    TIFFWriteScanline(out.get(), row.data(), 0);
}

// The folder is declared before the store that opens inside it, and the constructor's import runs
// once all members exist. The methods work on the page in slot, which import() moves to the page
// it has just added, so a test that imports a second page sets slot back to 1.
class rescan : public testing::Test
{
protected:
    rescan() : store(img_store_open(folder / "job").store) { import("P5 3 2 255 " + std::string(PAGE)); }

    void import(const std::string &picture)
    {
        slot = img_import(store, {.files = {folder.file("page.pnm", picture)}}).last;
    }
    virtual_rescan_result run(const std::vector<std::string> &parameters)
    {
        // Each text adds one part, so the number of texts is the number of pages the rescan makes.
        virtual_rescan all{.slot = slot};
        for (const std::string &text : parameters)
            drx_scan_par_add_par_str(all.image, text.c_str(), 0);
        return virtual_rescan_run(store, all);
    }
    std::string file(int of_slot, int version = -1) const
    {
        return store->paths.file(IMAGE_FILE, img_mng_gen_file_id(of_slot), version);
    }
    // Its rows, with a line between them.
    std::string picture(int of_slot) const
    {
        const auto image = clv_load_image(file(of_slot).c_str()).image;
        std::string rows;
        // A picture that cannot be loaded gives an empty string, which no expected result here
        // equals.
        for (int y = 0; image && y < image->height; ++y)
            rows += (y ? "\n" : "") + std::string(reinterpret_cast<const char *>(image->row(y)),
                                                  size_t(image->width * image->bytes_per_pixel()));
        return rows;
    }

    const temp_folder folder;
    const std::shared_ptr<img_store> store;
    int slot = 0;
};

} // namespace

TEST_F(rescan, does_what_the_tools_ask_for)
{
    // Angles are divided by the multiplier, so 9000 with 100 is 90 degrees clockwise, and a
    // multiplier of 0 counts as 1. A fill or a cut that reaches beyond the page ends at its edge.
    // A fill without fill_next is not carried out. With a turn of 90 degrees, image_y counts on
    // the turned page: "da", "eb", "fc" from row 1 on is "eb", "fc". The last case maps the four
    // corners to themselves and so changes nothing. The texts with \xff are split because a
    // following c or f would be read as part of the number.
    const std::pair<const char *, const char *> CASES[] = {
        {"rotation_mult:100+rotation:9000", "da\neb\nfc"},
        {"rotation:180", "fed\ncba"},
        {"rotation:270+rotation_mult:0", "cf\nbe\nad"},
        {"mirror:Horizontal", "cba\nfed"},
        {"mirror:vertical", "def\nabc"},
        {"FILL_X:1+fill_y:0+fill_w:1+fill_h:9+fill_color:#ffffff+fill_next:1", "a\xff"
                                                                               "c\nd\xff"
                                                                               "f"},
        {"fill_x:1+fill_y:0+fill_w:1+fill_h:9", "abc\ndef"},
        {"image_x:1+image_y:1+image_w:9+image_h:1+dpi:300", "ef"},
        {"rotation:90+image_y:1", "eb\nfc"},
        {"image_w:3+image_h:2+rectify_x2:0+rectify_next:1+rectify_x1:3+rectify_x2:3+rectify_next:1+rectify_"
         "x1:3+"
         "rectify_y1:2+rectify_x2:3+rectify_y2:2+rectify_next:1+rectify_y1:2+rectify_y2:2",
         "abc\ndef"},
    };
    const std::string before = read_text(file(slot));
    for (const auto &[parameters, expected] : CASES) {
        ASSERT_EQ(run({parameters}).error, VIRTUAL_RESCAN_OK) << parameters;
        EXPECT_EQ(picture(slot), expected) << parameters;
        // Taking the rescan back after each case lets the next one start from the imported page,
        // and the file must be the same to the byte.
        EXPECT_EQ(img_mng_undo_version_files(store, slot), 0);
        EXPECT_EQ(read_text(file(slot)), before) << "byte for byte";
    }
}

TEST_F(rescan, each_region_becomes_a_page_behind_the_one_before)
{
    import("P5 1 1 255 z");
    slot = 1;
    // The first part is the single pixel "a", the second "b", and the third has no size and so
    // reaches to the edges, "c" above "f". The page "z" stays behind all of them.
    const virtual_rescan_result result =
        run({"parameter; settings \"image_w:1+image_h:1\";info_file \"string masking_name \\\"left\\\"\";",
             "parameter; settings \"image_x:1+image_w:1+image_h:1\";", "parameter; settings \"image_x:2\";"});
    EXPECT_EQ(result.pages, 3);
    std::string all;
    for (int at = file_list_first(*store->list); at > 0; at = file_list_next(*store->list, at))
        all += picture(at) + ' ';
    EXPECT_EQ(all, "a b c\nf z ");
    EXPECT_EQ(img_page_get_texts(*store, slot).masking_name, "left");
    // An empty name in the new parameters does not remove the one the page already has.
    EXPECT_EQ(run({"parameter; settings \"image_w:1\";info_file \"string masking_name \\\"\\\"\";"}).pages,
              1);
    EXPECT_EQ(img_page_get_texts(*store, slot).masking_name, "left") << "the new part has no name";
    // The last part says in its info file that it is the third one, and its height is that of the
    // cut, two rows.
    EXPECT_THAT(read_text(store->paths.file(INFO_FILE, img_mng_gen_file_id(result.last))),
                testing::AllOf(HasSubstr("image_height 2"), HasSubstr("masking_counter 3")));
}

// Who corrects the line and splits again has two pages, not three.
TEST_F(rescan, taken_back_takes_the_parts_with_it_but_none_that_somebody_has_worked_on)
{
    const std::vector<std::string> parts = {"image_w:1", "image_x:1+image_w:1", "image_x:2+image_w:1"};
    import("P5 1 1 255 z"); // behind it
    slot = 1;
    const auto count = [this] { return file_list_used(*store->list); };
    std::vector<int> stay;
    // Doing it several times shows that no parts are left over: one page becomes three, which
    // makes four with the page behind, and undoing leads back to two each time.
    for (const int times : {1, 2, 3}) {
        ASSERT_EQ(run(parts).pages, 3);
        ASSERT_EQ(count(), 4) << times;
        EXPECT_EQ(img_mng_undo_version_files(store, slot, &stay), 0);
        EXPECT_EQ(count(), 2) << times;
        EXPECT_EQ(picture(slot), "abc\ndef");
    }
    ASSERT_EQ(run(parts).pages, 3);
    // The turn is a rescan of its own on the first part. Undoing takes back that turn alone, so
    // the parts of the split before it have to stay.
    ASSERT_EQ(run({"rotation:180"}).pages, 1);
    EXPECT_EQ(img_mng_undo_version_files(store, slot, &stay), 0);
    EXPECT_EQ(count(), 4) << "they belong to the rescan before";
    // A second split on top of the first brings the job to five pages. Once the versions in
    // between are purged, a single undo leads back to the imported page, and the parts of both
    // splits have to go.
    ASSERT_EQ(run({"image_h:1", "image_y:1"}).pages, 2);
    EXPECT_EQ(img_mng_purge_version_files(store, slot), 0);
    EXPECT_EQ(img_mng_undo_version_files(store, slot, &stay), 0);
    EXPECT_EQ(count(), 2) << "all that was ever cut out";
    EXPECT_THAT(stay, testing::IsEmpty());

    // Each kind of work is done on the last part of a new split. If somebody has worked on that
    // part, the undo leaves it in the job and reports its slot in stay; merely moving it does not
    // count as work.
    const struct {
        const char *what;
        std::function<void(int part)> work;
    } CASES[] = {
        {"named", [this](int part) { img_page_set_texts(*store, part, {.user_name = "Zoe"}); }},
        {"named anew", [this](int part) { img_page_set_texts(*store, part, {.masking_name = "map"}); }},
        {"marked", [this](int part) { img_mng_mark(store, part, true); }},
        {"drawn on", [this](int part) { img_page_set_mask(*store, part, 0, "tool rect x=1 y=1 w=1 h=1;"); }},
        {"turned", [this](int part) { slot = part, run({"rotation:180"}), slot = 1; }},
        {"moved", nullptr},
    };
    for (const auto &[what, work] : CASES) {
        // Counted anew for each case, since a part that was kept remains in the job for the
        // following ones.
        const int before = count();
        const int last = run(parts).last;
        stay.clear();
        if (work)
            work(last);
        else
            EXPECT_EQ(img_mng_move(store, {last}, slot, true), 0);
        EXPECT_EQ(img_mng_undo_version_files(store, slot, &stay), 0);
        EXPECT_EQ(stay, work ? std::vector{last} : std::vector<int>()) << what;
        EXPECT_EQ(count(), before + (work ? 1 : 0)) << what;
    }
}

TEST_F(rescan, what_is_drawn_stays_on_the_page_until_it_is_applied)
{
    const std::string bar = "size fit=2 w=3 h=2;tool fill x=0 y=0 w=1 h=1 color=#000000;";
    EXPECT_EQ(img_page_set_mask(*store, slot, 0, bar), 0);
    const std::string made = folder.file("by-a-script.pnm", "P5 3 2 255 uvwxyz");
    // A finished picture is stored as the new version here, without any parameters that would
    // apply the drawing. So the drawing goes along to version 1.
    EXPECT_EQ(virtual_rescan_run(store, {.slot = slot, .picture = made}).error, VIRTUAL_RESCAN_OK);
    EXPECT_EQ(picture(slot), "uvw\nxyz");
    EXPECT_EQ(img_page_get_mask(*store, slot, 1), bar);
    // This time the parameters fill an area, which applies what was drawn. Version 2 already shows
    // it in its pixels, and the drawing must not be kept as well.
    EXPECT_EQ(run({"fill_w:1+fill_h:1+fill_next:1"}).error, VIRTUAL_RESCAN_OK);
    EXPECT_EQ(img_page_get_mask(*store, slot, 2), "");
}

// Names and counts go by them.
TEST_F(rescan, a_back_side_stays_one)
{
    const std::string file = folder.file("back.pgm", "P5 2 1 255 ab");
    {
        // The block destroys the transaction before run() begins to work on the same store.
        const auto page = img_transaction::begin(store, PUT_APPEND);
        ASSERT_EQ(page->new_image(IMG_TYPE_PNM_P5), 0);
        // Preview and image come from the same file, so it is copied; the first of the two must
        // not use it up.
        for (const int typ : {PUT_PREVIEW, PUT_IMAGE})
            ASSERT_EQ(page->put_data({.typ = typ,
                                      .file = file,
                                      .action = ACTION_COPY,
                                      .format = IMG_TYPE_PNM_P5,
                                      .side = 1,
                                      .split_page = 2,
                                      .split_count = 3,
                                      .scan_time = 0}),
                      0);
        slot = page->slot();
        ASSERT_EQ(page->commit(), 0);
    }
    const virtual_rescan_result result = run({"image_w:1", "image_x:1"});
    ASSERT_EQ(result.pages, 2);
    // The page keeps its side and its place among the split pages, and the part cut from it has
    // the same side.
    EXPECT_EQ(store->entry(slot).side, 1);
    EXPECT_EQ(store->entry(slot).split_page, 2);
    EXPECT_EQ(store->entry(slot).split_count, 3);
    EXPECT_EQ(store->entry(result.last).side, 1);
}

TEST_F(rescan, what_fails_changes_nothing_and_holds_up_nobody)
{
    const auto before = pages_of(*store);
    // The first part alone would succeed, but the second begins at column 99 of a page turned to a
    // width of 2. One bad part makes the whole rescan fail, so the good one is not stored either.
    EXPECT_EQ(run({"rotation:90", "image_x:99+image_w:5"}).error, VIRTUAL_RESCAN_ERR_IMAGE);
    EXPECT_EQ(run({"rectify_next:1"}).error, VIRTUAL_RESCAN_ERR_IMAGE);
    EXPECT_EQ(run({"rotation:inf"}).error, VIRTUAL_RESCAN_ERR_IMAGE);
    // No view tool has been put in by this test so far, so a function that asks for one ends with
    // an error of its own kind.
    EXPECT_EQ(run({"embedded_w:1+function:Blur"}).error, VIRTUAL_RESCAN_ERR_EMBEDDED);
    EXPECT_EQ(pages_of(*store), before);
    EXPECT_TRUE(store->idle());

    std::string asked, error;
    // This stands in for the view tool and keeps what it was called with. It reads the page while
    // it runs, which shows that the job still has the old picture until the tool is done.
    embedded_exec_view_tool = [&](const std::string &, const std::string &function, const drx_area &area,
                                  const std::string &source, const std::string &result,
                                  const std::stop_token &) {
        asked = function + std::to_string(area.w) + picture(slot);
        // libtiff cannot open a PGM file; the last run has to succeed in spite of that.
        const clv_tiff from = clv_TIFFOpen(source.c_str(), "r"); // a PGM file
        // The result is one pixel with the first byte of the source, the "P" of its header. It is
        // written even when an error is returned, and must not become a page then.
        write_tiff(result, 1, 8, 1, PHOTOMETRIC_MINISBLACK, read_text(source).substr(0, 1));
        return error;
    };
    error = "blur.lua:3: failed";
    EXPECT_EQ(run({"embedded_w:7+function:Blur"}).error, VIRTUAL_RESCAN_ERR_EMBEDDED) << "half a picture";
    EXPECT_EQ(pages_of(*store), before);
    error.clear();
    EXPECT_EQ(run({"embedded_w:7+function:Blur"}).error, VIRTUAL_RESCAN_OK);
    EXPECT_EQ(asked, "Blur7abc\ndef");
    EXPECT_EQ(picture(slot), "P");
}

TEST_F(rescan, pages_stay_of_their_kind)
{
    // One row each of black and white with one bit a pixel, RGB with 16 bits and CMYK. In the
    // first, 0xa0 is 1010 for the four pixels, followed by four bits of padding.
    const struct {
        int width, bits, samples, photometric;
        std::string row;
    } CASES[] = {
        {4, 1, 1, PHOTOMETRIC_MINISWHITE, "\xa0"},
        {1, 16, 3, PHOTOMETRIC_RGB, "123456"},
        {2, 8, 4, PHOTOMETRIC_SEPARATED, "cmykCMYK"},
    };
    for (const auto &kind : CASES) {
        write_tiff(folder / "page.tif", kind.width, kind.bits, kind.samples, kind.photometric, kind.row);
        slot = img_import(store, {.files = {folder / "page.tif"}}).last;
        // The two turns add up to 360 degrees, so the row must come back byte for byte. A
        // conversion to eight bits or to RGB on the way would show in it.
        for (const char *turn : {"rotation:90", "rotation:270"})
            ASSERT_EQ(run({turn}).error, VIRTUAL_RESCAN_OK);
        const clv_tiff page = clv_TIFFOpen(file(slot).c_str(), "r");
        ASSERT_TRUE(page);
        EXPECT_EQ(tiff_tag(page.get(), TIFFTAG_BITSPERSAMPLE, uint16_t{1}), kind.bits);
        EXPECT_EQ(tiff_tag(page.get(), TIFFTAG_PHOTOMETRIC, uint16_t{1}), kind.photometric);
        std::string row(static_cast<size_t>(TIFFScanlineSize(page.get())), 0);
        TIFFReadScanline(page.get(), row.data(), 0);
        EXPECT_EQ(row, kind.row);
        uint32_t size = 0;
        const char *profile = nullptr;
        ASSERT_TRUE(TIFFGetField(page.get(), TIFFTAG_ICCPROFILE, &size, &profile));
        EXPECT_EQ(std::string(profile, size), "profile");
    }
}

TEST_F(rescan, a_slanted_page_keeps_its_middle_and_gets_white_corners)
{
    import("P5 9 9 255 " + std::string(40, 'a') + '\0' + std::string(40, 'a'));
    ASSERT_EQ(run({"rotation_mult:10+rotation:3350"}).error, VIRTUAL_RESCAN_OK);
    const auto turned = clv_load_image(file(slot).c_str()).image;
    // 3350 divided by 10 is 335 degrees, a slant of 25. Nine pixels then need 9 * (0.906 + 0.423),
    // about 12, and with a width of 13 the middle lies at 6, 6. The corner is outside the old page
    // and has to be white, not the grey of the page.
    ASSERT_EQ(turned->width, 13);
    EXPECT_EQ(turned->row(0)[0], 255);
    EXPECT_LT(turned->row(6)[6], 20);
    // A part of it lies where it was drawn on the page.
    EXPECT_EQ(img_mng_undo_version_files(store, slot), 0);
    // The cut is given as 4, 4, where the black pixel was before the turn, and not as 6, 6, where
    // it lies on the larger turned page.
    ASSERT_EQ(run({"rotation_mult:10+rotation:3350+image_x:4+image_y:4+image_w:1+image_h:1"}).error,
              VIRTUAL_RESCAN_OK);
    EXPECT_LT(picture(slot)[0], 20);
}
