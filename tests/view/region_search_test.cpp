/*
 * Paints dark scans with light rectangles on them and checks what the search makes of them, first
 * by calling region_search_run directly and then through the split tools that hold its result on a
 * page. The direct tests compare corners with ones worked out from the same numbers that the scan
 * was painted with. The tool tests hand the scan to the page through its picture callback, change
 * settings, view or pointer, and read the regions back as elements, parameters or saved text. One
 * test follows the regions further, into a rescan that writes them out as pages.
 */
#include "view/region_search.h"

#include "image/clv_img_load.h"
#include "imgmng/img_import.h"
#include "imgmng/virtual_rescan.h"
#include "parameters/drx_par_update.h"
#include "temp_folder.h"
#include "tools_on_page.h"

#include <gmock/gmock.h>

#include <cmath>
#include <cstring>

using testing::SizeIs;

namespace
{

// A dark scan with light papers on it, each turned around its middle.
struct paper {
    // x and y are the middle of the paper, not a corner. Positive degrees turn it clockwise on the
    // screen, because y grows downward.
    double x, y, width, height, degrees;
};
// Ground is 40 and paper 230 in every byte of a pixel, so gray and colour scans have the same
// tones. Only pixels of the image are visited, so a paper may reach beyond the edge and is cut off
// there.
std::shared_ptr<clv_img> scan_of(int width, int height, std::initializer_list<paper> papers,
                                 clv_img_pixel type = CLV_IMG_RGB)
{
    auto image = clv_img_new(width, height, type);
    std::memset(image->pixels.get(), 40, image->data_size());
    for (const paper &one : papers) {
        const double angle = one.degrees * M_PI / 180;
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                // The pixel is turned back into the axes of the paper and compared with half its
                // sides, which leaves no holes in a paper that lies askew. The comparison is
                // strict: a paper 200 wide around x = 200 covers 101 to 299. This is one reason
                // why the tests allow a few pixels of tolerance.
                const double dx = x - one.x, dy = y - one.y;
                if (std::fabs(dx * std::cos(angle) + dy * std::sin(angle)) < one.width / 2 &&
                    std::fabs(dy * std::cos(angle) - dx * std::sin(angle)) < one.height / 2)
                    std::memset(image->row(y) + x * image->bytes_per_pixel(), 230,
                                static_cast<size_t>(image->bytes_per_pixel()));
            }
    }
    return image;
}

} // namespace

TEST(region_search, finds_each_paper_once)
{
    for (const clv_img_pixel type : {CLV_IMG_RGB, CLV_IMG_GRAY}) {
        auto image = scan_of(800, 600, {{200, 200, 200, 300, 0}, {600, 300, 200, 250, 12}}, type);
        // The patch of 60 by 100 pixels is darker than the paper but lighter than the ground. It
        // must neither count as a region of its own nor split the paper around it.
        for (int y = 150; y < 250; ++y) // a picture on the first one
            std::memset(image->row(y) + 150 * image->bytes_per_pixel(), 90,
                        static_cast<size_t>(60 * image->bytes_per_pixel()));
        // Only the first byte is set, so in colour the speck is a single bright channel. With a
        // smallest size of 30 it must not become a third region.
        image->row(20)[20 * image->bytes_per_pixel()] = 255; // dust
        const auto found = region_search_run(*image, {.smallest = 30});
        ASSERT_THAT(found, SizeIs(2));
        EXPECT_NEAR(found[0].left, 100, 4);
        EXPECT_NEAR(found[0].right, 300, 4);
        EXPECT_NEAR(found[0].top, 50, 4);
        EXPECT_NEAR(found[0].bottom, 350, 4);
        // Takes the offset of a corner from the middle of the unturned paper and turns it by the
        // same 12 degrees as scan_of. For -100, -125 this gives about x = 528 and y = 157.
        const auto is_corner = [&](region_point at, double x, double y) { // of the one that lies askew
            const double angle = 12 * M_PI / 180;
            EXPECT_NEAR(at.x, 600 + x * std::cos(angle) - y * std::sin(angle), 6);
            EXPECT_NEAR(at.y, 300 + x * std::sin(angle) + y * std::cos(angle), 6);
        };
        is_corner(found[1].top_left, -100, -125);
        is_corner(found[1].top_right, 100, -125);
        is_corner(found[1].bottom_right, 100, 125);
        is_corner(found[1].bottom_left, -100, 125);
    }
}

// An upright box around a paper that lies askew has room for others, which are papers too.
TEST(region_search, a_paper_in_the_corner_beside_another_is_found)
{
    // Turned by 30 degrees, the large paper has an upright box from about 170 to 630 across and
    // 152 to 648 down. The second paper lies mostly inside that box and the third one partly, so a
    // search that dropped whatever the box touches would lose them. The fourth stands clear of it.
    const auto image = scan_of(
        800, 800,
        {{400, 400, 300, 400, 30}, {190, 220, 80, 50, 0}, {640, 560, 60, 60, 10}, {70, 640, 90, 200, 0}});
    for (int x = 360; x < 440; ++x) // what is on a paper belongs to it
        std::memset(image->row(400) + x * 3, 40, 3);
    EXPECT_THAT(region_search_run(*image, {.smallest = 30}), SizeIs(4));
}

// The right edge of the paper looks like the ground.
TEST(region_search, a_paper_that_fades_into_the_ground_stays_one)
{
    const auto image = scan_of(600, 600, {{300, 300, 300, 400, 0}});
    // The brightness falls by one with each column, from 230 at x = 150 to the 40 of the ground at
    // x = 340. The last 110 columns of the paper thus cannot be told from the ground, and no exact
    // right edge is expected, just a single region.
    for (int y = 101; y < 500; ++y)
        for (int x = 150; x < 450; ++x)
            std::memset(image->row(y) + x * 3, std::max(40, 230 - (x - 150)), 3);
    // Five rows darker than the ground cross the part that is still bright. They must not cut the
    // paper into strips, even though a smallest size of 0 lets little pieces through.
    for (int y = 200; y < 400; y += 40)
        for (int x = 200; x < 300; ++x)
            std::memset(image->row(y) + x * 3, 0, 3); // lines of text
    EXPECT_THAT(region_search_run(*image, {.smallest = 0}), SizeIs(1));
}

TEST(region_search, corners_are_those_of_the_paper_however_it_lies)
{
    // The angles stay below 45 degrees, since from there on another side of the paper would be the
    // upper one. Close to it the names of the corners are hardest to get right: at 44 degrees the
    // top left corner lies at about 325, 130, to the right of the middle.
    for (const double degrees : {-44.0, -40.0, -20.0, -3.0, 0.0, 1.0, 30.0, 38.0, 44.0}) {
        const auto found = region_search_run(*scan_of(600, 600, {{300, 300, 200, 280, degrees}}), {});
        ASSERT_THAT(found, SizeIs(1));
        const double angle = degrees * M_PI / 180;
        const auto is_corner = [&](region_point at, double x, double y) {
            EXPECT_NEAR(at.x, 300 + x * std::cos(angle) - y * std::sin(angle), 6) << degrees;
            EXPECT_NEAR(at.y, 300 + x * std::sin(angle) + y * std::cos(angle), 6) << degrees;
        };
        is_corner(found[0].top_left, -100, -140);
        is_corner(found[0].top_right, 100, -140);
        is_corner(found[0].bottom_right, 100, 140);
        is_corner(found[0].bottom_left, -100, 140);
    }
}

// Corners on the fold would cut off a strip along the whole side.
TEST(region_search, a_folded_corner_takes_nothing_else_with_it)
{
    const auto image = scan_of(600, 600, {{300, 300, 200, 280, 0}});
    // Paints a triangle of ground over the top left corner, 40 pixels wide at y = 160 and one
    // pixel wide at y = 199. The corner is still expected at 200, 160, where the two long edges
    // would meet, and not on the slanted fold.
    for (int y = 160; y < 200; ++y)
        std::memset(image->row(y) + 200 * 3, 40, static_cast<size_t>(200 - y) * 3);
    const auto found = region_search_run(*image, {});
    ASSERT_THAT(found, SizeIs(1));
    EXPECT_NEAR(found[0].top_left.x, 200, 4);
    EXPECT_NEAR(found[0].top_left.y, 160, 4);
    EXPECT_NEAR(found[0].bottom_left.x, 200, 4);
    EXPECT_NEAR(found[0].top_right.y, 160, 4);
}

TEST(region_search, small_pictures_and_wide_bands_have_no_papers)
{
    // The paper around 20, 20 only falls within the last size. The others are bare ground, down to
    // a single pixel, and check that the search copes with images smaller than its own steps.
    for (const auto &[width, height] : {std::pair{1, 1}, {2, 500}, {5, 5}, {40, 40}}) {
        const auto image = scan_of(width, height, {{20, 20, 10, 10, 0}});
        // The bands leave nothing to search: 30 on the left and 30 on the right exceed a width of
        // 40, and the top one is far higher than any of these images. Such a value must give an
        // empty result rather than run past the image.
        EXPECT_THAT(region_search_run(*image, {.left = 30, .top = 1e9, .right = 30, .bottom = 30}),
                    SizeIs(0));
        // The result is left open here. The call only has to return for sizes this small when no
        // band shortens the search.
        region_search_run(*image, {});
    }
}

// What the operator has corrected stays until another page comes.
TEST(region_search, corrections_stay_while_the_page_does)
{
    tools_on_page page({1600, 1200}, {800, 600});
    const auto image = scan_of(800, 600, {{200, 200, 200, 300, 0}, {600, 300, 200, 250, 0}});
    // The callback has to be in place before the tool is made, because the tool gets its regions
    // from this picture.
    page.root.picture = [&] { return image; };
    tool_asplit_new(page.root);
    ASSERT_EQ(tool_gen_parlist(page.root, {.flags = 16}).size(), 2);
    // The outline is in coordinates of the page while a press arrives in those of the screen,
    // hence the conversion. Pressing on a point of the first region with SELECT_REMOVE takes that
    // region away.
    tool_button_press(
        page.root,
        {page.root.space.to_screen(
            static_cast<tool_rectangle &>(*page.root.tools[0]->elements[0]).outline(page.root.space)[0])},
        1, SELECT_REMOVE);
    EXPECT_EQ(tool_gen_parlist(page.root, {.flags = 16}).size(), 1);

    view_space zoomed = page.root.space; // the image in place of the preview
    zoomed.shown = zoomed.full;
    // The last argument tells whether another page has come. With false the same page is merely
    // shown at another size, so the removed region stays away. With true the search runs afresh
    // and finds both papers again.
    tool_root_set_space(page.root, zoomed, false);
    EXPECT_EQ(tool_gen_parlist(page.root, {.flags = 16}).size(), 1);
    tool_root_set_space(page.root, zoomed, true);
    EXPECT_EQ(tool_gen_parlist(page.root, {.flags = 16}).size(), 2);
}

// Other settings find other papers. The same ones again leave the operator's corrections alone.
TEST(region_search, another_scanner_brings_its_own_settings)
{
    tools_on_page page({800, 600});
    const auto image = scan_of(800, 600, {{200, 200, 200, 300, 0}, {600, 300, 40, 40, 0}});
    page.root.picture = [&] { return image; };
    tool_asplit_new(page.root);
    const auto regions = [&] { return page.root.tools[0]->elements.size(); };
    EXPECT_EQ(regions(), 1); // the small one is too small
    // Each call parses a new object with equal values. The second use below therefore shows that
    // the values decide about a new search, not the identity of the object.
    const auto settings = [] {
        return drx_par_parse_mem("kvn_asplit_min_size: 0 [range] 0 10000\n", false, DRX_PAR_SCAN);
    };
    tool_root_set_drx_par(page.root, settings());
    EXPECT_EQ(regions(), 2);
    tool_button_press(page.root, {679, 300}, 1, SELECT_REMOVE);
    EXPECT_EQ(regions(), 1);
    tool_root_set_drx_par(page.root, settings());
    EXPECT_EQ(regions(), 1);
}

// From the scan to the pages of the job: each paper becomes an upright page without the ground around it.
TEST(region_search, a_rescan_makes_a_page_of_each_paper)
{
    const auto scan = scan_of(600, 400, {{150, 180, 200, 250, -12}, {430, 200, 180, 240, 9}}, CLV_IMG_GRAY);
    const temp_folder folder;
    // The scan is written as a binary gray image: a text header, then 600 bytes for each row. Rows
    // are copied one by one so that padding at their ends, if the image has it, stays out of the
    // file.
    std::string file = "P5 600 400 255\n";
    for (int y = 0; y < scan->height; ++y)
        file.append(reinterpret_cast<const char *>(scan->row(y)), 600);
    const auto store = img_store_open(folder / "job").store;
    virtual_rescan rescan{.slot = img_import(store, {.files = {folder.file("scan.pgm", file)}}).last};

    tools_on_page page({600, 400});
    page.root.picture = [&] { return scan; };
    // The tool is named without regions, so they come from the search in the picture.
    tool_set_save_str(page.root, "tool msplit;", true);
    // Each region is one text of parameters, appended to those of the scanned image. The rescan
    // reads them from there and makes a page for each.
    for (const std::string &text : tool_gen_parlist(page.root, {.flags = TOOL_PARLIST_FLAG_IMAGE}))
        drx_scan_par_add_par_str(rescan.image, text.c_str(), 0);
    ASSERT_EQ(virtual_rescan_run(store, rescan).pages, 2);
    for (int slot = rescan.slot; slot < rescan.slot + 2; ++slot) {
        const auto paper =
            clv_load_image(store->paths.file(IMAGE_FILE, img_mng_gen_file_id(slot)).c_str()).image;
        ASSERT_TRUE(paper);
        // The order of the slots follows the papers from left to right. The upright box around the
        // first paper would be about 248 wide instead of 200, so the tolerance of 5 tells the two
        // apart.
        EXPECT_NEAR(paper->width, slot == rescan.slot ? 200 : 180, 5) << "its own sides, not those around it";
        EXPECT_NEAR(paper->height, slot == rescan.slot ? 250 : 240, 5);
        // Looks near all four corners, for instance at 10 and 190 of a width of 200. A remainder
        // of the tilt would bring the 40 of the ground in there.
        for (const double x : {0.05, 0.95})
            for (const double y : {0.05, 0.95})
                EXPECT_EQ(paper->row(int(y * paper->height))[int(x * paper->width)], 230) << slot;
    }
}

// Any setting of the scanner may change meanwhile.
TEST(region_search, regions_of_a_mask_stay_until_their_own_settings_change)
{
    tools_on_page page({800, 600});
    const auto image = scan_of(800, 600, {{200, 200, 200, 300, 0}});
    page.root.picture = [&] { return image; };
    // The region is far from the paper and much smaller, so any new search would show as a
    // different text.
    const char *const mask = "tool msplit after_scan (x=1 y=9, x=9 y=9, x=9 y=1, x=1 y=1);";
    tool_set_save_str(page.root, mask, true);
    const auto par = drx_par_parse_mem("kvn_msplit_density: 128 [range] 20 200\n"
                                       "kvn_msplit_edge_top: 900 [range] 0 2000000000\n",
                                       false, DRX_PAR_SCAN);
    tool_root_set_drx_par(page.root, par); // the band is more than half the page, and becomes less
    drx_par_do_update(*par, DRX_PAR_CHECK_ALL, DRX_PAR_DIRTY_VALUE);
    EXPECT_EQ(page.tools(), mask);
    // These are settings of the search itself, and now the regions of the mask give way to what it
    // finds.
    drx_par_merge_par_str(*par, "kvn_msplit_density:100+kvn_msplit_edge_top:0");
    drx_par_do_update(*par, DRX_PAR_CHECK_ALL);
    EXPECT_NE(page.tools(), mask);
}

TEST(region_search, overlapping_papers_are_marked_until_they_are_moved_apart)
{
    tools_on_page page({1000, 600});
    // The regions share the strip from x = 280 to 300.
    tool_set_save_str(page.root,
                      "tool msplit (x=10 y=200, x=300 y=200, x=300 y=10, x=10 y=10), (x=280 y=200, x=600 "
                      "y=200, x=600 y=10, x=280 y=10);",
                      true);
    tool &split = *page.root.tools.at(0);
    // Grabs the second region at its corner. With this button the whole region follows the
    // pointer: at 700 its left edge has gone from 280 to 380, clear of the first one, which ends
    // at 300.
    tool_button_press(page.root, {600, 10}, 3, SELECT_CHANGE);
    tool_motion(page.root, {601, 10}, SELECT_CHANGE);
    EXPECT_TRUE(split.elements[0]->overlaps && split.elements[1]->overlaps);
    tool_motion(page.root, {700, 10}, SELECT_CHANGE);
    EXPECT_FALSE(split.elements[0]->overlaps || split.elements[1]->overlaps);
    // The marks have to follow every motion in both directions, not just the release.
    tool_motion(page.root, {601, 10}, SELECT_CHANGE);
    tool_button_release(page.root);
    EXPECT_TRUE(split.elements[0]->overlaps);
    // The corner is read from the outline because the region now ends at 601 and not at 600.
    // Removing it must also clear the mark of the region that stays, though that one was not
    // touched.
    tool_button_press(page.root, {split.elements[1]->outline(page.root.space).at(1).x, 200}, 1,
                      SELECT_REMOVE);
    ASSERT_EQ(split.elements.size(), 1u);
    EXPECT_FALSE(split.elements[0]->overlaps) << "it is alone";
}
