/*
 * Exercises a set of tools through the calls a view would make: press, motion and release, loading
 * a mask, removing, undoing and mirroring. Results are mostly compared as mask text, which counts
 * in pixels of the shown picture, while the numbers of a tool count in pixels of the full page.
 * The two differ as soon as a preview is shown, and several tests check that nothing is lost
 * between them. The last test follows the events that listeners receive.
 */
#include "foundation/clv_str.h"
#include "tools_on_page.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace
{

// Moves in a single step, so limits must hold for a jump of any length and not just for small
// motions.
void drag(tool_root &root, screen_point from, screen_point to, int button = 1)
{
    tool_button_press(root, from, button, SELECT_CHANGE);
    tool_motion(root, to, SELECT_CHANGE);
    tool_button_release(root);
}

} // namespace

TEST(tool_root, a_drag_moves_what_it_has_caught)
{
    // The rectangle spans 100 to 400 across and 100 to 200 down. A caught edge goes to the pointer
    // itself: from 408 to 500 gives w = 500 - 100 = 400, not 392. A side that would get too small
    // keeps its old place: at 132 the width would be 32, so 300 stays, and in "each side alone" w
    // becomes 100 while a height of 5 is refused. Button 3 moves the whole tool and keeps its
    // size, so x ends at 1000 - 300 = 700.
    static constexpr struct {
        const char *what;
        screen_point from, to;
        int button;
        const char *tools;
    } CASES[] = {
        {"right edge", {400, 150}, {500, 150}, 1, "tool rect x=100 y=100 w=400 h=100;"},
        {"8 pixels beside it", {408, 150}, {500, 150}, 1, "tool rect x=100 y=100 w=400 h=100;"},
        {"9 are too far", {409, 150}, {500, 150}, 1, "tool rect x=100 y=100 w=300 h=100;"},
        {"the inside", {250, 150}, {300, 150}, 1, "tool rect x=100 y=100 w=300 h=100;"},
        {"a corner", {100, 100}, {50, 60}, 1, "tool rect x=50 y=60 w=350 h=140;"},
        {"not below 33 pixels", {400, 150}, {132, 150}, 1, "tool rect x=100 y=100 w=300 h=100;"},
        {"each side alone", {400, 200}, {200, 105}, 1, "tool rect x=100 y=100 w=100 h=100;"},
        {"beyond the page", {400, 150}, {1500, 150}, 1, "tool rect x=100 y=100 w=900 h=100;"},
        {"all of it", {400, 150}, {350, 170}, 3, "tool rect x=50 y=120 w=300 h=100;"},
        {"all of it, to the edge", {400, 150}, {10, 150}, 3, "tool rect x=0 y=100 w=300 h=100;"},
        {"and to the opposite corner", {100, 100}, {990, 790}, 3, "tool rect x=700 y=700 w=300 h=100;"},
    };
    for (const auto &row : CASES) {
        // Picture and page have the same size here, so screen points and mask numbers can be
        // compared directly.
        tools_on_page page({1000, 800});
        tool_set_save_str(page.root, "tool rect x=100 y=100 w=300 h=100;", true);
        drag(page.root, row.from, row.to, row.button);
        EXPECT_EQ(page.tools(), row.tools) << row.what;
    }
}

TEST(tool_root, tools_are_drawn_from_the_press_on)
{
    // A split takes the last point, not the press. The rectify corners run from the bottom left by
    // way of the right side to the top left. The ext_vsplit keeps 16 pixels free around both
    // pages: w1 = 400 - 2 * 16 = 368, x2 = 400 + 16 and w2 = 1000 - 416 - 16 = 568. A degree_line
    // of 63 pixels leaves no tool behind.
    static constexpr struct {
        tool_kind kind;
        screen_point from, to;
        const char *tools;
    } CASES[] = {
        {TOOL_RECT, {100, 100}, {300, 400}, "tool rect x=100 y=100 w=200 h=300;"},
        {TOOL_FILL, {100, 100}, {300, 400}, "tool fill x=100 y=100 w=200 h=300 color=#000000;"},
        {TOOL_BARCODE,
         {100, 100},
         {300, 400},
         "tool barcode after_scan variable=barcode_1 x=100 y=100 w=200 h=300;"},
        {TOOL_VSPLIT, {100, 100}, {300, 400}, "tool vsplit x=300;"},
        {TOOL_RECTIFY,
         {100, 100},
         {300, 400},
         "tool rectify x=100 y=400, x=300 y=400, x=300 y=100, x=100 y=100 crop=1;"},
        {TOOL_DEGREE_LINE, {100, 100}, {300, 110}, "tool degree_line x1=100 y1=100 x2=300 y2=110;"},
        {TOOL_DEGREE_LINE, {100, 100}, {163, 100}, ""}, // too short for an angle
        {TOOL_EXT_VSPLIT,
         {500, 100},
         {400, 100},
         "tool ext_vsplit x=400 x1=16 y1=16 w1=368 h1=768 x2=416 y2=16 w2=568 h2=768;"},
        {TOOL_RECT, {1001, 100}, {300, 400}, ""}, // outside of the page
    };
    for (const auto &row : CASES) {
        tools_on_page page({1000, 800});
        tool_draw_new(page.root, row.kind, row.from);
        tool_motion(page.root, row.to, SELECT_RECT);
        tool_button_release(page.root);
        EXPECT_EQ(page.tools(), row.tools) << tool_get_active_tool_str(row.kind);
    }
}

// A preview gives way to the image, and back, as often as the operator zooms.
TEST(tool_root, tools_do_not_creep_while_the_picture_changes)
{
    tools_on_page page({4961, 7016});
    tool_set_save_str(page.root, "tool rect x=101 y=203 w=1307 h=1409;", true);
    const std::string before = page.tools();
    // 4961 / 620 is about 8.002, so x = 101 falls at 12.6 on the preview. Rounded there to 13, it
    // would come back as 104.
    for (int i = 0; i < 20; ++i) {
        page.show({4961, 7016}, {620, 877});
        page.show({4961, 7016});
    }
    EXPECT_EQ(page.tools(), before);
}

TEST(tool_root, removed_tools_come_back_in_place)
{
    tools_on_page page({1000, 800});
    tool_set_save_str(page.root, "tool rect x=100 y=100 w=300 h=100;tool vsplit x=700;", true);
    tool_button_press(page.root, {100, 150}, 1, SELECT_REMOVE);
    EXPECT_EQ(page.tools(), "tool vsplit x=700;");
    clv_tool_remove_all(page.root);
    EXPECT_EQ(page.root.selected, nullptr);
    page.show({1000, 800}, {500, 400});
    // The last one removed comes back first. The picture is now half as large, so x = 700 is
    // written as 350.
    EXPECT_TRUE(clv_tool_undo(page.root));
    EXPECT_TRUE(clv_tool_undo(page.root));
    EXPECT_FALSE(clv_tool_undo(page.root));
    EXPECT_EQ(page.tools(), "tool vsplit x=350;tool rect x=50 y=50 w=150 h=50;");
}

// A preview has fewer pixels than the page: what the operator has set to the pixel comes back so.
TEST(tool_root, removed_tools_come_back_to_the_pixel)
{
    tools_on_page page({4961, 7016}, {620, 877});
    tool_rect_new(page.root, TOOL_RECT, {{101, 203, 1307, 1409}, "Plate"});
    clv_tool_remove_selected(page.root);
    clv_tool_undo(page.root);
    const auto numbers = page.root.tools.at(0)->numbers();
    EXPECT_EQ(numbers[0].value, 101);
    EXPECT_EQ(numbers[3].value, 1409);

    // Loading a mask replaces the rectangle but leaves it to undo, which appends it behind the
    // split.
    tool_set_save_str(page.root, "tool vsplit x=300;", true); // a mask that was chosen by mistake
    clv_tool_undo(page.root);
    EXPECT_EQ(page.root.tools.size(), 2);
    EXPECT_EQ(page.root.tools.back()->name, "Plate");
}

// Its right page ends where the image does, also when a mask was made on a small preview.
TEST(tool_root, the_line_between_two_pages_can_be_moved_after_a_mask)
{
    // Tries many lines because the scale of 1654 / 620 rounds each differently. The right page
    // starts at x and is 620 - x wide, so it must end at 1654 exactly for the line to move freely.
    for (int x = 310; x < 400; ++x) {
        tools_on_page page({1654, 2339}, {620, 877});
        const std::string mask = clv_strdup_printf(
            "tool ext_vsplit x=%d x1=0 y1=0 w1=%d h1=877 x2=%d y2=0 w2=%d h2=877;", x, x, x, 620 - x);
        tool_set_save_str(page.root, mask.c_str(), true);
        page.root.tools.at(0)->set_number(0, 850);
        EXPECT_EQ(page.root.tools[0]->numbers()[0].value, 850) << x;
    }
}

TEST(tool_root, a_rectangle_is_mirrored_to_the_other_half)
{
    tools_on_page page({1000, 800});
    tool_set_save_str(page.root, "tool rect x=10 y=20 w=100 h=50;", true);
    clv_tool_dup_horizontal(page.root);
    // The copy is now the selected tool, so this mirrors it and not the first: y = 800 - 20 - 50 =
    // 730.
    clv_tool_dup_vertical(page.root);
    EXPECT_EQ(page.tools(), "tool rect x=10 y=20 w=100 h=50;tool rect x=890 y=20 w=100 h=50;"
                            "tool rect x=890 y=730 w=100 h=50;");
}

// Windows keep lists of tools: they hear of each before it has gone.
TEST(tool_root, whoever_listens_can_follow)
{
    tools_on_page page({1000, 800});
    std::vector<std::string> heard;
    tool_root_listen(page.root, &heard, [&](tool_event event, tool *which) {
        // Indexed by the event, so the order must match tool_event.
        static constexpr const char *NAMES[] = {"added ",    "removed ", "changed ",
                                                "selected ", "order ",   "undo "};
        heard.push_back(NAMES[event] + std::string(which ? which->info.word : "-"));
    });
    tool_set_save_str(page.root, "tool vsplit x=7;", true);
    clv_tool_remove_selected(page.root);
    // The selection is cleared before the removal is told, and the tool is still alive then: its
    // word can be read.
    EXPECT_THAT(heard,
                ElementsAre("added vsplit", "selected vsplit", "undo -", "selected -", "removed vsplit"));
    tool_root_unlisten(page.root, &heard);
    tool_set_save_str(page.root, "tool vsplit x=7;", true);
    EXPECT_EQ(heard.size(), 5);

    // The first one ends the second, which must not be called any more.
    tool_root_listen(page.root, &page, [&](tool_event, tool *) { tool_root_unlisten(page.root, &heard); });
    tool_root_listen(page.root, &heard, [&](tool_event, tool *) { heard.clear(); });
    // The listener under &page is called first and ends the other in the middle of the event. Had
    // that one still run, it would have emptied the list.
    clv_tool_remove_all(page.root);
    EXPECT_EQ(heard.size(), 5);
}
