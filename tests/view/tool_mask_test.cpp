/*
 * Loads masks from text into the tools of a page and checks what comes out again, either as saved
 * text or as parameters for a scan. A mask may name the page size it was drawn on, and its
 * coordinates are then scaled to the page on show. Parameters go the other way, from the view to
 * pixels of the full image or to the units of the scanner. Both ways run through tool_set_save_str
 * first; tool_gen_save_str or tool_gen_parlist then reads the result.
 */
#include "tools_on_page.h"
#include "view/tool.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

// Builds the text that a region gives in the parameter list, down to its spaces. The side is
// "front" or "back", the place is the list of settings, and the name is empty unless the tool has
// one.
const std::string region(const char *side, const char *place, const char *name = "")
{
    // The name stands in quotes inside a text that is quoted itself, so it must arrive here
    // escaped twice: a quote in a name is passed as three backslashes and a quote.
    return std::string("parameter; ") + side + "; settings \"" + place +
           "\";info_file \"string masking_name \\\"" + name + "\\\"\";  ";
}

} // namespace

TEST(tool_mask, a_mask_comes_back_on_a_page_of_another_size)
{
    // An empty shown size means there is no smaller preview, and no tools means that the mask
    // comes back unchanged. Coordinates are scaled by the shown size over the size in the mask: on
    // a preview 400 wide of a page of 2400, x = 600 becomes 100. In the bar code case 5 / 12 would
    // vanish, so a height of 1 is kept. Without a size, or with one of zero, the numbers stand as
    // they are. Of two hsplit lines the first one stays.
    static constexpr struct {
        const char *what;
        view_size full, shown;
        const char *mask, *tools;
    } CASES[] = {
        {"half as large",
         {500, 1000},
         {},
         R"(size fit=1 w=1000 h=2000;tool rect masking_name="a b" x=100 y=200 w=300 h=400;)",
         R"(tool rect masking_name="a b" x=50 y=100 w=150 h=200;)"},
        {"a preview on show",
         {2400, 3000},
         {400, 500},
         "size fit=2 w=2400 h=3000;tool vsplit x=600;tool hsplit y=1500;",
         "tool vsplit x=100;tool hsplit y=250;"},
        {"a zone smaller than a pixel of the preview",
         {4800, 6000},
         {400, 500},
         "size fit=2 w=4800 h=6000;tool barcode variable=barcode_3 x=1200 y=2400 w=60 h=5;",
         "tool barcode after_scan variable=barcode_3 x=100 y=200 w=5 h=1;"},
        {"without a size", {2400, 3000}, {400, 500}, "tool vsplit x=100;", "tool vsplit x=100;"},
        {"a size of nothing", {400, 500}, {}, "size fit=1 w=0 h=0;tool vsplit x=100;", "tool vsplit x=100;"},
        {"names and colours",
         {900, 900},
         {},
         R"(tool rect masking_name="a \"b\" \\ c" x=1 y=2 w=33 h=44;tool fill x=1 y=2 w=3 h=4 color=#00ff00;)"
         "tool fill x=1 y=2 w=3 h=4 color=#000011112222;",
         R"(tool rect masking_name="a \"b\" \\ c" x=1 y=2 w=33 h=44;tool fill x=1 y=2 w=3 h=4 color=#00ff00;)"
         "tool fill x=1 y=2 w=3 h=4 color=#000011112222;"},
        {"every other kind",
         {900, 900},
         {},
         "tool ext_vsplit x=400 x1=10 y1=10 w1=380 h1=800 x2=410 y2=10 w2=400 h2=800;"
         "tool fill_border x=1 y=2 w=3 h=4 color=#ffffff;tool barcode after_scan variable=barcode_3 x=1 y=2 "
         "w=3 h=4;"
         "tool ocr after_scan variable=ocr_9 x=1 y=2 w=3 h=4;tool embedded after_scan function=Clean x=1 y=2 "
         "w=3 h=4;"
         "tool degree_line x1=1 y1=2 x2=3 y2=4;tool entire_image masking_name=\"all\" ;"
         "tool rectify x=-5 y=40, x=30 y=40, x=30 y=1, x=-5 y=1 crop=0;user_format x=1 y=2 w=3 h=4;"
         "tool msplit after_scan (x=1 y=9, x=9 y=9, x=9 y=1, x=1 y=1), (x=11 y=19, x=19 y=19, x=19 y=11, "
         "x=11 y=11);",
         nullptr},
        {"only corners lie beside the page",
         {900, 900},
         {},
         "tool vsplit x=-5;tool rect x=-6 y=7 w=100 h=100;tool rectify x=-5 y=40, x=30 y=40, x=30 y=1, x=-5 "
         "y=1 "
         "crop=0;",
         "tool vsplit x=5;tool rect x=6 y=7 w=100 h=100;tool rectify x=-5 y=40, x=30 y=40, x=30 y=1, x=-5 "
         "y=1 "
         "crop=0;"},
        {"faults are passed over",
         {900, 900},
         {},
         "nonsense;tool vsplit x=1 y=2;tool barcode x=1 y=2 w=3 h=4;tool rect x=1;!;tool rectify x=1 y=2;"
         "tool hsplit y=7;tool hsplit y=8;tool rect x=1 y=2 w=",
         "tool hsplit y=7;"},
    };
    for (const auto &row : CASES) {
        tools_on_page page(row.full, row.shown);
        tool_set_save_str(page.root, row.mask, true);
        // Compares the tools as they lie in the view, without the size that a saved mask starts
        // with.
        EXPECT_EQ(page.tools(), row.tools ? row.tools : row.mask) << row.what;

        // The expected text above is about reading. This second pass checks that what is written
        // can be read again without drifting: saving, loading and saving must give the same text,
        // also where a preview has rounded the coordinates.
        const std::string written = tool_gen_save_str(page.root);
        tool_set_save_str(page.root, written.c_str(), true);
        EXPECT_EQ(tool_gen_save_str(page.root), written) << row.what;
    }
}

TEST(tool_mask, a_mask_waits_for_its_page)
{
    // There is no page and no picture yet, so the coordinates cannot be scaled. The mask is kept
    // and given back with its own size until a space is set.
    tool_root root;
    tool_set_save_str(root, "size fit=3 w=1000 h=2000;tool rect x=100 y=200 w=300 h=400;", true);
    EXPECT_EQ(tool_gen_save_str(root), "size fit=3 w=1000 h=2000;tool rect x=100 y=200 w=300 h=400;");
    view_space space;
    space.full = {500, 500};
    space.shown = {250, 250};
    // The picture is announced before the space is set, since that call is where the waiting mask
    // gets its page.
    root.has_picture = true;
    tool_root_set_space(root, space, true);
    // Width and height are scaled separately, because the mask was drawn on a page of other
    // proportions. Across, 250 / 1000 turns 100 into 25 and 300 into 75; down, 250 / 2000 turns
    // 200 into 25 and 400 into 50.
    EXPECT_EQ(root.tools[0]->save_list(), "tool rect x=25 y=25 w=75 h=50;");

    // With false the tools on the page stay unless the text itself says destroy. With true they
    // are replaced, so a text without tools leaves none, as the last step shows.
    tool_set_save_str(root, "nop;", false);
    EXPECT_EQ(root.tools.size(), 1);
    tool_set_save_str(root, "destroy;tool vsplit x=5;", false);
    // One tool, not two: destroy has taken the rectangle away before the line was added.
    EXPECT_EQ(root.tools.size(), 1);
    tool_set_save_str(root, "nop;", true);
    EXPECT_TRUE(root.tools.empty());
}

// Whether they become the scanner's is for the user to say, not for a page that comes along with tools.
TEST(tool_mask, names_the_settings_that_it_was_drawn_with)
{
    tools_on_page page({100, 100});
    const auto par =
        drx_par_parse_mem("dpi: 300 [range] 50 600\ndocsize: A4 [string]\n", false, DRX_PAR_SCAN);
    tool_root_set_drx_par(page.root, par);
    // The settings in the mask are handed back to the caller and not applied, which is why dpi is
    // still 300 in the parameters below. A mask without settings gives an empty text.
    EXPECT_EQ(tool_set_save_str(page.root, R"(settings "dpi:200";tool vsplit x=5;)", true), "dpi:200");
    EXPECT_EQ(tool_set_save_str(page.root, "tool hsplit y=5;", false), "");
    EXPECT_EQ(drx_par_get_entry(*par, "dpi")->value, "300");
    // Saving writes the values of the scanner, not the 200 that came with the mask. They appear as
    // docsize before dpi, though they were parsed the other way round.
    EXPECT_THAT(tool_gen_save_str(page.root), HasSubstr(R"(settings "docsize:A4+dpi:300";size fit=)"));

    // These values hold the very characters that the text is built with: the plus between
    // settings, the colon between name and value, and the quote around the whole. Each must
    // survive the way out and back.
    for (const char *size : {"A4+", "10\" x 12\"", "a:b"}) { // as scanners call their papers
        drx_par_entry &docsize = *drx_par_get_entry(*par, "docsize");
        docsize.value = size;
        const std::string mask = tool_gen_save_str(page.root),
                          settings = tool_set_save_str(page.root, mask.c_str(), true);
        EXPECT_EQ(drx_par_str_get_par(settings.c_str(), "docsize"), size) << mask;
        // A value that was not escaped would swallow the setting behind it, so the one that
        // follows docsize is checked too.
        EXPECT_EQ(drx_par_str_get_par(settings.c_str(), "dpi"), "300");
    }
}

// The parameters that a rescan gets, in pixels of the full image.
TEST(tool_mask, regions_become_parameters)
{
    // One line of the table: the page, the mask drawn on it, what is asked for and the texts
    // expected in return. The direction is 0 unless a case gives it as the last value.
    struct row {
        const char *what;
        view_size full, shown;
        const char *mask;
        tool_parlist_request request;
        tool_parlist list;
        int direction = 0;
    };
    // A line sets the rotation in hundredths of a degree, counted counterclockwise from 0 to
    // 35999. A fall of 17 over 1000 is 0.97 degrees, so it gives 36000 - 97 = 35903, and the same
    // rise gives 97. Which end was drawn first makes no difference. A rise of 577 over 1000 gives
    // 2998. The upright line yields no rotation at all.
    constexpr unsigned IMAGE = TOOL_PARLIST_FLAG_IMAGE, LIST = TOOL_PARLIST_FLAG_LIST;
    // With mirror the place is counted from the opposite edge: on a page 2000 wide, x = 10 and w =
    // 300 become 2000 - 10 - 300 = 1690. If the page lies on its side, the flip is vertical
    // instead, and y = 0 with h = 200 on a height of 900 becomes 700. Mirroring does not change
    // the order of two pages, while direction 1 does. A border becomes four fills that overlap in
    // the corners. A bar code only appears when after-scan parameters are asked for.
    const row CASES[] = {
        {"a rectangle on a preview",
         {800, 400},
         {400, 200},
         R"(tool rect masking_name="a\"b" x=10 y=20 w=100 h=50;)",
         {.flags = IMAGE},
         {region("front", "image_x:20+image_y:40+image_w:200+image_h:100", R"(a\\\"b)")}},
        {"the back of a sheet",
         {2000, 900},
         {},
         "tool rect x=10 y=0 w=300 h=200;",
         {.flags = IMAGE, .mirror = true, .side = 1},
         {region("back", "image_x:1690+image_y:0+image_w:300+image_h:200")}},
        {"the same on a page that was turned",
         {2000, 900},
         {},
         "tool rect x=10 y=0 w=300 h=200;",
         {.flags = IMAGE, .mirror = true, .side = 1, .scan = {.is_on_side = true}},
         {region("back", "image_x:10+image_y:700+image_w:300+image_h:200")}},
        {"a back to be straightened",
         {500, 500},
         {},
         "tool msplit (x=10 y=110, x=90 y=110, x=90 y=10, x=10 y=10);",
         {.flags = IMAGE, .mirror = true, .side = 1},
         {region("back", "image_x:410+image_y:10+image_w:80+image_h:100+rectify_reset:0+"
                         "rectify_x1:410+rectify_y1:110+rectify_x2:410+rectify_y2:110+rectify_next:1+"
                         "rectify_x1:490+rectify_y1:110+rectify_x2:490+rectify_y2:110+rectify_next:1+"
                         "rectify_x1:490+rectify_y1:10+rectify_x2:490+rectify_y2:10+rectify_next:1+"
                         "rectify_x1:410+rectify_y1:10+rectify_x2:410+rectify_y2:10")}},
        {"two pages",
         {2400, 90},
         {400, 15},
         "tool vsplit x=100;",
         {.flags = IMAGE},
         {region("front", "image_x:0+image_y:0+image_w:600+image_h:90"),
          region("front", "image_x:600+image_y:0+image_w:1800+image_h:90")}},
        {"two pages of a back",
         {2400, 90},
         {},
         "tool vsplit x=600;",
         {.flags = IMAGE, .mirror = true},
         {region("front", "image_x:1800+image_y:0+image_w:600+image_h:90"),
          region("front", "image_x:0+image_y:0+image_w:1800+image_h:90")}},
        {"two papers side by side",
         {1000, 90},
         {},
         "tool ext_vsplit x=500 x1=10 y1=0 w1=400 h1=80 x2=600 y2=0 w2=300 h2=80;",
         {.flags = IMAGE},
         {region("front", "image_x:10+image_y:0+image_w:400+image_h:80"),
          region("front", "image_x:600+image_y:0+image_w:300+image_h:80")}},
        {"what is behind them, in the same order",
         {1000, 90},
         {},
         "tool ext_vsplit x=500 x1=10 y1=0 w1=400 h1=80 x2=600 y2=0 w2=300 h2=80;",
         {.flags = IMAGE, .mirror = true, .side = 1},
         {region("back", "image_x:590+image_y:0+image_w:400+image_h:80"),
          region("back", "image_x:100+image_y:0+image_w:300+image_h:80")}},
        {"read from right to left",
         {2400, 90},
         {},
         "tool vsplit x=600;",
         {.flags = IMAGE},
         {region("front", "image_x:600+image_y:0+image_w:1800+image_h:90"),
          region("front", "image_x:0+image_y:0+image_w:600+image_h:90")},
         1},
        {"one above the other",
         {100, 90},
         {},
         "tool hsplit y=30;",
         {.flags = IMAGE},
         {region("front", "image_x:0+image_y:0+image_w:100+image_h:30"),
          region("front", "image_x:0+image_y:30+image_w:100+image_h:60")}},
        {"a line at the edge leaves one page",
         {100, 90},
         {},
         "tool vsplit x=100;tool hsplit y=0;",
         {.flags = IMAGE},
         {region("front", "image_x:0+image_y:0+image_w:100+image_h:90"),
          region("front", "image_x:0+image_y:0+image_w:100+image_h:90")}},
        {"a line beyond it too",
         {100, 90},
         {},
         "tool vsplit x=101;",
         {.flags = IMAGE},
         {region("front", "image_x:0+image_y:0+image_w:100+image_h:90")}},
        {"painted over",
         {100, 90},
         {},
         "tool fill x=1 y=2 w=3 h=4 color=#123456;",
         {.flags = LIST},
         {R"(parameter; settings "fill_x:1+fill_y:2+fill_w:3+fill_h:4+fill_color:#123456+fill_next:1";)"}},
        {"a border",
         {100, 90},
         {},
         "tool fill_border x=10 y=20 w=30 h=40 color=#ffffff;",
         {.flags = LIST},
         {R"(parameter; settings "fill_x:0+fill_y:0+fill_w:100+fill_h:20+fill_color:#ffffff+fill_next:1+)"
          R"(fill_x:0+fill_y:0+fill_w:10+fill_h:90+fill_color:#ffffff+fill_next:1+)"
          R"(fill_x:0+fill_y:60+fill_w:100+fill_h:30+fill_color:#ffffff+fill_next:1+)"
          R"(fill_x:40+fill_y:0+fill_w:60+fill_h:90+fill_color:#ffffff+fill_next:1";)"}},
        {"a bar code",
         {100, 90},
         {},
         "tool barcode variable=barcode_3 x=10 y=20 w=30 h=40;",
         {.flags = TOOL_PARLIST_FLAG_AFTER_SCAN},
         {"barcode:default+x:10+y:20+w:30+h:40+variable:barcode_3"}},
        {"not asked for",
         {100, 90},
         {},
         "tool barcode variable=barcode_3 x=10 y=20 w=30 h=40;",
         {.flags = IMAGE},
         {}},
        {"almost level",
         {2000, 2000},
         {},
         "tool degree_line x1=100 y1=100 x2=1100 y2=117;",
         {.flags = LIST},
         {"rotation_mult:100+rotation:35903"}},
        {"the same from the right",
         {2000, 2000},
         {},
         "tool degree_line x1=1100 y1=117 x2=100 y2=100;",
         {.flags = LIST},
         {"rotation_mult:100+rotation:35903"}},
        {"rising",
         {2000, 2000},
         {},
         "tool degree_line x1=100 y1=200 x2=1100 y2=183;",
         {.flags = LIST},
         {"rotation_mult:100+rotation:97"}},
        {"30 degrees",
         {2000, 2000},
         {},
         "tool degree_line x1=0 y1=577 x2=1000 y2=0;",
         {.flags = LIST},
         {"rotation_mult:100+rotation:2998"}},
        {"level",
         {2000, 2000},
         {},
         "tool degree_line x1=1000 y1=5 x2=0 y2=5;",
         {.flags = LIST},
         {"rotation_mult:100+rotation:0"}},
        {"upright", {2000, 2000}, {}, "tool degree_line x1=10 y1=5 x2=10 y2=500;", {.flags = LIST}, {}},
    };
    for (const row &one : CASES) {
        tools_on_page page(one.full, one.shown);
        // The direction belongs to the page and not to the mask, so it is set on the root before
        // the list is made.
        page.root.direction = one.direction;
        tool_set_save_str(page.root, one.mask, true);
        // Compares whole lists, so the order of the texts counts as well as their number. An empty
        // list means that the tool has nothing to say to this request.
        EXPECT_EQ(tool_gen_parlist(page.root, one.request), one.list) << one.what;
    }
}

TEST(tool_mask, a_straightened_region_keeps_its_place_and_its_sides)
{
    tools_on_page page({500, 500});
    // The four corners run from the lower left one to the lower right, upper right and upper left,
    // and no two sides are parallel.
    tool_set_save_str(page.root, "tool rectify x=10 y=110, x=100 y=100, x=90 y=5, x=20 y=10 crop=1;", true);
    const std::string text = tool_gen_parlist(page.root, {.flags = TOOL_PARLIST_FLAG_IMAGE}).at(0);
    // Each step pairs a drawn corner with the place it moves to. The left side goes to 15, halfway
    // between 10 and 20, and the right one to 95, halfway between 100 and 90, which makes a width
    // of 80. The top goes from 7.5 to 8, and with a height of 98 the bottom is at 106. The corners
    // of the upright region and the targets of the steps must agree, or the cut would miss the
    // straightened part.
    EXPECT_THAT(text, HasSubstr(R"("image_x:15+image_y:8+image_w:80+image_h:98+rectify_reset:0+)"
                                "rectify_x1:10+rectify_y1:110+rectify_x2:15+rectify_y2:106+rectify_next:1+"
                                "rectify_x1:100+rectify_y1:100+rectify_x2:95+rectify_y2:106+rectify_next:1+"
                                "rectify_x1:90+rectify_y1:5+rectify_x2:95+rectify_y2:8+rectify_next:1+"
                                "rectify_x1:20+rectify_y1:10+rectify_x2:15+rectify_y2:8\""));
}

// The scanner measures its paper in mil, from the bottom edge upward.
TEST(tool_mask, a_user_format_is_where_it_was_drawn)
{
    // The preview is half the page, but the mask states the full size, so its numbers are pixels
    // of the full image. The scanner can take 8500 by 11700 mil, which makes 10 mil for each
    // pixel.
    tools_on_page page({850, 1170}, {425, 585});
    tool_set_save_str(page.root, "size fit=2 w=850 h=1170;user_format x=85 y=117 w=425 h=585;", true);
    EXPECT_TRUE(tool_gen_parlist(page.root, {.flags = TOOL_PARLIST_FLAG_USER_FORMAT}).empty()); // no scanner
    // The ranges are needed, not the values: they tell how far the scanner reaches and where its
    // zero lies. Without them the list above is empty.
    tool_root_set_drx_par(page.root,
                          drx_par_parse_mem("user_x: 0 [range] -4250 4250\nuser_y: 0 [range] 0 11700\n"
                                            "user_w: 0 [range] 0 8500\nuser_h: 0 [range] 0 11700\n",
                                            false, DRX_PAR_SCAN));
    EXPECT_THAT(tool_gen_parlist(page.root, {.flags = TOOL_PARLIST_FLAG_USER_FORMAT}),
                ElementsAre("docsize:user+user_unit:mil+user_x:-3400+user_y:4680+user_w:4250+user_h:5850"));
    tool_set_save_str(page.root, "user_format x=0 y=0 w=99999999 h=99999999;", true); // more than it can scan
    // Each value is held within its range, so the result is the whole area of the scanner.
    EXPECT_THAT(tool_gen_parlist(page.root, {.flags = TOOL_PARLIST_FLAG_USER_FORMAT}),
                ElementsAre("docsize:user+user_unit:mil+user_x:-4250+user_y:0+user_w:8500+user_h:11700"));
}
