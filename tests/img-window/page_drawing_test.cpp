/*
 * Checks that what is drawn over a page reaches the picture files of the job, whether the window
 * applies it or page_drawing_apply() does so with the job closed. The first tests do the fills,
 * cuts and turns themselves on a small grey picture and compare that with the files. The usual
 * path is to put or import a page, settle, move to its position, draw with a string of tools,
 * apply, and load the files again. Further tests open the job a second time, as a colleague would,
 * or spoil a file, and check what becomes of the page and what the user is told.
 */
#include "pages/page_drawing.h"

#include "dialog/wait_for.h"
#include "image/clv_img_load.h"
#include "image_manager.h"
#include "imgmng/img_edit.h"

using testing::HasSubstr;
using testing::UnorderedElementsAreArray;

namespace
{

// A grey picture, on which the test does itself what the program shall do.
struct gray {
    int width = 0, height = 0;
    std::string pixels;

    char &at(int x, int y) { return pixels[static_cast<size_t>(y * width + x)]; }
    bool operator==(const gray &) const = default;
    // Prints the size alone; the dots of a 240 x 160 page would fill a failure message with 38400
    // bytes.
    friend std::ostream &operator<<(std::ostream &out, const gray &one)
    {
        return out << one.width << 'x' << one.height;
    }
};

// The area must lie within the picture, for at() checks no bounds. With {37, 21, 90, 30} the dot
// 0, 0 of the part comes from 37, 21 and its last one, 89, 29, from 126, 50.
gray cut(gray from, const view_area &area)
{
    gray part{area.width, area.height, std::string(static_cast<size_t>(area.width * area.height), 0)};
    for (int y = 0; y < part.height; ++y)
        for (int x = 0; x < part.width; ++x)
            part.at(x, y) = from.at(area.x + x, area.y + y);
    return part;
}

// Quarter turns go clockwise and swap width and height: with rot90 the upper left dot of a 240 x
// 160 picture moves to 159, 0 of a 160 x 240 one. A name not listed, such as none or apply, gives
// the picture back unchanged, which the tests use.
gray turn(gray from, const std::string &how)
{
    const bool is_on_side = how == "rot90" || how == "rot270";
    gray now{is_on_side ? from.height : from.width, is_on_side ? from.width : from.height, from.pixels};
    for (int y = 0; y < from.height; ++y)
        for (int x = 0; x < from.width; ++x) {
            const int right = from.width - 1 - x, bottom = from.height - 1 - y;
            (how == "rot90"     ? now.at(bottom, x)
             : how == "rot180"  ? now.at(right, bottom)
             : how == "rot270"  ? now.at(y, right)
             : how == "hmirror" ? now.at(right, y)
             : how == "vmirror" ? now.at(x, bottom)
                                : now.at(x, y)) = from.at(x, y);
        }
    return now;
}

class drawn_pages : public scanned_pages
{
protected:
    // A picture that cannot be loaded becomes one of 0 x 0 dots: the loop then does not run, and
    // image is not touched.
    gray load(int slot) const
    {
        const auto image = clv_load_image(picture_file(slot).c_str()).image;
        gray loaded{image ? image->width : 0, image ? image->height : 0, {}};
        for (int y = 0; y < loaded.height; ++y)
            loaded.pixels.append(reinterpret_cast<const char *>(image->row(y)),
                                 static_cast<size_t>(image->width));
        return loaded;
    }
    void draw(const std::string &tools) const
    {
        clv_view_set_save_str(clv_img_view_get_view(page_of(at_slot())), tools.c_str(), true);
    }
    void listen()
    {
        clv_img_mng_set_status_func(manager, [this](const char *text, uint32_t) {
            told += text ? text : "";
            return 0;
        });
    }
    // Reads the stored drawing, not the one on the screen. A frame counts as well as a bar, and a
    // drawing that cannot be read counts as none.
    bool is_covered(int slot) const
    {
        return img_page_mask_changes(img_page_get_mask(*store(), slot, store()->entry(slot)).value_or(""));
    }
    // The eighth, of 240 x 160 dots.
    void show_new_page()
    {
        // Seven pages are there already, so the new one gets position 8, and the tests also rely
        // on slot 8 for it.
        ASSERT_EQ(put({{240, 160}}), 1u);
        settle();
        clv_img_mng_move_goto(manager, 8);
        settle();
    }
    int at_slot() const { return file_list_nth(*store()->list, at()); }
    void do_tool(const char *tool) const
    {
        // Expects the signal to succeed. A test in which it may be refused sends the signal
        // itself.
        EXPECT_EQ(kvn_script_signal_send("signal-img-mng-set-tool", (std::string("tool=") + tool).c_str()),
                  0);
        settle();
    }
    std::string close() const
    {
        EXPECT_TRUE(clv_img_mng_set_capture_path(manager, nullptr));
        return folder / "job";
    }
    void open(int position) const
    {
        EXPECT_TRUE(clv_img_mng_set_capture_path(manager, (folder / "job").c_str()));
        EXPECT_TRUE(wait_until([this] { return !clv_img_mng_busy(manager) && at() > 0; }));
        clv_img_mng_move_goto(manager, position);
        settle();
    }
    // As finalize does it.
    std::string apply_closed(int slot) const
    {
        // The job stays closed afterwards, so a caller opens it again before it looks at pages.
        // The slot has to be fetched while the job is still open, as at_slot() in the argument
        // does. The result is the error text, empty on success.
        const std::string job = close();
        std::string error;
        wait_for([&](const std::stop_token &stop) {
            error = page_drawing_apply(job, {slot}, nullptr, stop, [](int) {});
        });
        return error;
    }

    std::string told; // since listen()
};

} // namespace

TEST_F(drawn_pages, the_file_shows_what_the_screen_showed)
{
    constexpr view_area ALL{0, 0, 240, 160}, NAME{37, 21, 90, 30}, HEADING{11, 5, 151, 77};
    struct drawing {
        std::string tools;
        std::vector<std::pair<view_area, int>> filled;
        std::vector<view_area> parts;
        // False lets the tool be paired with itself as well, giving two bars, two frames or two
        // sets of corners on one page.
        bool is_only_one = true; // of its kind on a page
    };
    // The border is filled outside x 11 to 161 and y 5 to 81: the right strip starts at 11 + 151 =
    // 162 and is 240 - 162 = 78 wide, the lower one starts at 5 + 77 = 82. The corners of rectify
    // form an upright rectangle, so its part is a plain cut of 180 x 110.
    const drawing TOOLS[] = {
        {"tool fill x=37 y=21 w=90 h=30 color=#000000;", {{NAME, 0}}, {}, false},
        {"tool fill_border x=11 y=5 w=151 h=77 color=#ffffff;",
         {{{0, 0, 240, 5}, 255}, {{0, 0, 11, 160}, 255}, {{0, 82, 240, 78}, 255}, {{162, 0, 78, 160}, 255}},
         {}},
        {"tool rect x=11 y=5 w=151 h=77;", {}, {HEADING}, false},
        {"tool entire_image;", {}, {ALL}},
        {"tool vsplit x=101;", {}, {{0, 0, 101, 160}, {101, 0, 139, 160}}},
        {"tool hsplit y=33;", {}, {{0, 0, 240, 33}, {0, 33, 240, 127}}},
        {"tool ext_vsplit x=110 x1=3 y1=4 w1=100 h1=150 x2=120 y2=5 w2=110 h2=151;",
         {},
         {{3, 4, 100, 150}, {120, 5, 110, 151}}},
        {"tool rectify x=20 y=140, x=200 y=140, x=200 y=30, x=20 y=30 crop=1;",
         {},
         {{20, 30, 180, 110}},
         false},
    };
    const std::string TURNS[] = {"none", "rot90", "rot180", "rot270", "hmirror", "vmirror"};
    std::vector<drawing> drawings; // each tool alone in all turns, and each pair in one of them
    for (const drawing &one : TOOLS)
        drawings.insert(drawings.end(), std::size(TURNS), one);
    // Adding the bool starts at the tool itself or at the next one. Eight tools in six turns are
    // 48 drawings; 28 pairs of different tools and 3 of a tool with itself make it 79.
    for (const drawing *one = std::begin(TOOLS); one != std::end(TOOLS); ++one)
        for (const drawing *other = one + one->is_only_one; other != std::end(TOOLS); ++other) {
            drawing &both = drawings.emplace_back(*one);
            both.tools += other->tools;
            both.filled.insert(both.filled.end(), other->filled.begin(), other->filled.end());
            both.parts.insert(both.parts.end(), other->parts.begin(), other->parts.end());
        }
    EXPECT_TRUE(clv_img_mng_set_x_y(manager, 1, 1));
    for (size_t number = 0; number < drawings.size(); ++number) {
        const drawing &row = drawings[number];
        const std::string &how = TURNS[number % std::size(TURNS)];
        // Six is even, so number alone would tie each turn to one way of applying. Adding number /
        // 6 shifts that: none goes to the window for the first tool, 0 + 0, and to finalize for
        // the second, 6 + 1.
        const bool by_finalize = (number + number / std::size(TURNS)) % 2 != 0; // or by the window
        const std::string what = row.tools + how;
        ASSERT_EQ(put({{ALL.width, ALL.height}}), 1u);
        settle();
        const int position = file_list_used(*store()->list);
        clv_img_mng_move_goto(manager, position);
        settle();
        const int slot = at_slot();
        const gray scanned = load(slot);
        gray drawn = scanned;
        // Fills come before the cuts, so in a pair the parts of one tool can show the bar of the
        // other.
        for (const auto &[area, color] : row.filled)
            for (int y = area.y; y < area.y + area.height; ++y)
                for (int x = area.x; x < area.x + area.width; ++x)
                    drawn.at(x, y) = static_cast<char>(color);
        std::vector<gray> expected;
        for (const view_area &part : row.parts.empty() ? std::vector{ALL} : row.parts)
            expected.push_back(turn(cut(drawn, part), how));

        draw("size fit=2 w=240 h=160;" + row.tools);
        if (how != "none")
            do_tool(how.c_str());
        EXPECT_EQ(load(slot), turn(scanned, how)) << what << ": a turn applies nothing";
        // Closing and opening makes the drawing come back from the job, so what is applied is what
        // was stored, not what the view still had in memory.
        close();
        open(position);
        if (by_finalize) {
            EXPECT_EQ(apply_closed(slot), "");
            open(position);
        } else {
            do_tool("apply");
        }
        // The page was put last, so whatever stands from its position to the end was made of it.
        const auto pages = [&] {
            std::vector<gray> made;
            for (int page = position; page <= file_list_used(*store()->list); ++page)
                made.push_back(load(file_list_nth(*store()->list, page)));
            return made;
        };
        EXPECT_THAT(pages(), UnorderedElementsAreArray(expected)) << what;
        // 5 and 6 share no factor, so these rounds meet all six turns. Undo has to bring back one
        // page that is still turned, and the drawing with it, or the second apply would have
        // nothing to do.
        if (number % 5 == 0) { // who takes it back can do it again
            clv_img_mng_move_goto(manager, position);
            settle();
            EXPECT_EQ(kvn_script_signal_send("signal-kvn-virtual-rescan-undo"), 0);
            settle();
            EXPECT_THAT(pages(), testing::ElementsAre(turn(scanned, how))) << what;
            do_tool("apply");
            EXPECT_THAT(pages(), UnorderedElementsAreArray(expected)) << what;
        }
        // The slot keeps a page, but its drawing is used up; left there, it could be applied to
        // the result again.
        EXPECT_FALSE(is_covered(slot)) << what << ": it is done";
    }
}

TEST_F(drawn_pages, a_page_full_of_names_is_covered_to_the_last_one)
{
    show_new_page();
    std::string bars = "size fit=2 w=240 h=160;";
    // One bar for each of the 160 rows: a limit on the number of tools or on the length of the
    // string would leave rows of the scan visible.
    for (int y = 0; y < 160; ++y)
        bars += "tool fill x=0 y=" + std::to_string(y) + " w=240 h=1 color=#000000;";
    draw(bars);
    close();
    open(8);
    do_tool("apply");
    EXPECT_EQ(std::ranges::count(load(at_slot()).pixels, '\0'), 240 * 160);
}

// A frame cannot follow a slant, but what is covered stays so, whether the page was turned before or with it.
TEST_F(drawn_pages, a_straightened_page_is_one_page_on_which_the_name_stays_covered)
{
    const auto page = [this](const std::string &tools) {
        std::string white(400 * 300, '\xff');
        for (int y = 40; y < 60; ++y) // a name near the edge, where a slant moves it most
            for (int x = 20; x < 120; ++x)
                white[static_cast<size_t>(y * 400 + x)] = '\x40';
        EXPECT_EQ(img_import(store(), {.files = {folder.file("name.pgm", "P5 400 300 255 " + white)}}).pages,
                  1);
        settle();
        clv_img_mng_move_goto(manager, file_list_used(*store()->list));
        settle();
        draw("size fit=2 w=400 h=300;" + tools);
    };
    const auto count_name = [this] {
        const gray now = load(at_slot());
        // Values from 0x39 to 0x47 count, since straightening blends dots. White is 255 or, with a
        // signed char, -1, and falls outside either way.
        return std::ranges::count_if(now.pixels, [](char pixel) { return pixel > '\x38' && pixel < '\x48'; });
    };
    // The bar covers the name exactly. The line drops 20 dots over 380, a slant of about 3
    // degrees.
    const std::string bar = "tool fill x=20 y=40 w=100 h=20 color=#ffffff;",
                      line = "tool degree_line x1=10 y1=100 x2=390 y2=120;",
                      frame = "tool rect x=10 y=30 w=200 h=40;";
    page(bar + line);
    do_tool("apply");
    EXPECT_EQ(count_name(), 0) << "covered, then straightened";

    page(bar);
    clv_view_rotate(clv_img_view_get_view(page_of(at_slot())), 5, 1);
    settle();
    // The turned file still shows the name, so the 0 below is the work of apply.
    EXPECT_GT(count_name(), 0);
    do_tool("apply");
    EXPECT_EQ(count_name(), 0) << "turned, then covered";

    page(line + frame);
    const int pages = file_list_used(*store()->list);
    do_tool("apply");
    EXPECT_EQ(file_list_used(*store()->list), pages);
    // A 200 x 40 frame that leans by 20 / 380 needs an upright box of about 200 + 40 * 0.053 = 202
    // by 40 + 200 * 0.053 = 50.5 dots, which is why the page is higher than the frame.
    EXPECT_NEAR(load(at_slot()).width, 200, 5);
    EXPECT_NEAR(load(at_slot()).height, 50, 5);
    EXPECT_GT(count_name(), 1500) << "all of the name";
}

// Papers that are searched for, corners that are drawn, a slanted double page: the page may be turned first,
// and finalize does it as the window.
TEST_F(drawn_pages, papers_are_cut_out_alike_however_the_page_lies)
{
    std::string ground(400 * 300, '\x10');
    const auto paint = [&ground](const view_area &area, char color) {
        for (int y = area.y; y < area.y + area.height; ++y)
            std::fill_n(ground.begin() + y * 400 + area.x, area.width, color);
    };
    // The mark of the first paper starts at 30 + 20 = 50, 40 + 30 = 70, which is where the bar
    // further down is drawn.
    for (const view_area &paper : {view_area{30, 40, 120, 180}, {220, 50, 130, 190}}) {
        paint(paper, '\xf0');
        paint({paper.x + 20, paper.y + 30, 40, 16}, '\x40');
    }
    const std::string file = folder.file("papers.pgm", "P5 400 300 255 " + ground);
    // Takes one import through drawing, turn and apply, and turns the results back, so that they
    // compare with those of an unturned page. rot90 is undone by rot270, a mirror by itself.
    const auto make = [&](const std::string &tools, const std::string &how, bool is_closed) {
        EXPECT_EQ(img_import(store(), {.files = {file}}).pages, 1);
        settle();
        const int position = file_list_used(*store()->list);
        clv_img_mng_move_goto(manager, position);
        settle();
        draw("size fit=2 w=400 h=300;" + tools);
        settle();
        if (how != "none")
            do_tool(how.c_str());
        if (is_closed) {
            EXPECT_EQ(apply_closed(at_slot()), "");
            open(position);
        } else {
            do_tool("apply");
        }
        std::vector<gray> made;
        for (int page = position; page <= file_list_used(*store()->list); ++page)
            made.push_back(turn(load(file_list_nth(*store()->list, page)), how == "rot90" ? "rot270" : how));
        return made;
    };
    // Sizes and places may differ by a rounding.
    const auto is_alike = [](gray one, gray other) {
        if (std::abs(one.width - other.width) > 4 || std::abs(one.height - other.height) > 4)
            return false;
        // Compared as unsigned: with a signed char the paper, 0xf0, would be -16 and the ground,
        // 0x10, 16. They would be 32 apart and pass for equal.
        int different = 0;
        for (int y = 0; y < std::min(one.height, other.height); ++y)
            for (int x = 0; x < std::min(one.width, other.width); ++x)
                different += std::abs(static_cast<unsigned char>(one.at(x, y)) -
                                      static_cast<unsigned char>(other.at(x, y))) > 60;
        // Fewer than one dot in 15 may differ; for a paper of 120 x 180 = 21600 dots that is 1439
        // at most.
        return different * 15 < one.width * one.height;
    };
    const std::string bar = "tool fill x=50 y=70 w=40 h=16 color=#000000;";
    // The corners of rectify are those of the first paper, 30 + 120 = 150 and 40 + 180 = 220. The
    // split at 185 lies midway between the papers, of which one ends at 150 and the other begins
    // at 220.
    for (const std::string &tools :
         {"tool asplit;" + bar, "tool msplit;" + bar,
          bar + "tool rectify x=30 y=220, x=150 y=220, x=150 y=40, x=30 y=40 crop=1;",
          bar + "tool degree_line x1=10 y1=100 x2=390 y2=120;tool vsplit x=185;"}) {
        // What the window makes of the unturned page is the measure; finalize has to give as many
        // pages, in whatever order.
        const std::vector<gray> expected = make(tools, "none", false);
        for (const char *const how : {"none", "rot90", "hmirror"}) {
            const std::vector<gray> made = make(tools, how, true);
            EXPECT_EQ(made.size(), expected.size()) << tools << how;
            for (const gray &page : made)
                EXPECT_TRUE(std::ranges::any_of(expected, [&](auto &one) { return is_alike(page, one); }))
                    << tools << how << ' ' << testing::PrintToString(page);
        }
    }

    // Who has taken one of them away, and made the other larger, gets this one.
    for (const char *const how : {"none", "rot90"}) {
        EXPECT_EQ(img_import(store(), {.files = {file}}).pages, 1);
        settle();
        const int position = file_list_used(*store()->list);
        clv_img_mng_move_goto(manager, position);
        settle();
        draw("size fit=2 w=400 h=300;tool asplit;");
        tool &papers = *clv_view_get_tool_root(clv_img_view_get_view(page_of(at_slot()))).tools.front();
        ASSERT_EQ(papers.elements.size(), 2u);
        papers.remove(*papers.elements.back());
        // 5 + 211 = 216 stops short of the second paper at 220. Finalize has to use this rectangle
        // as it was left; a new search for papers would give two pages again.
        static_cast<tool_rectangle &>(*papers.elements.front()).rect = {5, 6, 211, 283};
        if (strcmp(how, "none") != 0)
            do_tool(how);
        EXPECT_EQ(apply_closed(at_slot()), "");
        open(position);
        EXPECT_EQ(file_list_used(*store()->list), position) << how;
        EXPECT_EQ(turn(load(at_slot()), how[0] == 'n' ? how : "rot270"),
                  cut({400, 300, ground}, {5, 6, 211, 283}))
            << how;
    }
}

TEST_F(drawn_pages, what_finalize_cannot_apply_is_told_by_it_alone)
{
    show_new_page();
    draw("size fit=2 w=240 h=160;tool fill x=37 y=21 w=90 h=30 color=#000000;");
    settle();
    std::ofstream(picture_file(at_slot())) << "a broken picture";
    // Shared, because the handler is added under this and stays until the destructor of the
    // fixture removes it, when the locals of the test are gone.
    const auto said = std::make_shared<std::string>();
    kvn_script_signal_add(nullptr, this, nullptr, "signal-kvn-status-put",
                          [said](const script_signal_call &call) {
                              *said += call.message;
                              return 0;
                          });
    EXPECT_THAT(apply_closed(at_slot()), HasSubstr("8"));
    settle();
    EXPECT_EQ(*said, "");
}

TEST_F(drawn_pages, no_page_leaves_without_what_covers_it_unless_somebody_wants_that)
{
    show_new_page();
    draw("size fit=2 w=240 h=160;tool fill x=37 y=21 w=90 h=30 color=#000000;");
    for (const char *const signal : {"signal-img-mng-save", "signal-img-mng-save-support",
                                     "signal-img-mng-external-viewer", "signal-img-mng-print"}) {
        bool is_asked = false;
        const user cancels([&](GtkWidget *question) {
            is_asked = find_widget(question, [](GtkWidget *one) {
                return GTK_IS_LABEL(one) && strstr(gtk_label_get_text(GTK_LABEL(one)), "cover") != nullptr;
            });
            press(question, GDK_KEY_Escape);
        });
        kvn_script_signal_send(signal);
        EXPECT_TRUE(is_asked) << signal;
    }
}

// Who takes back a change does not uncover what he has covered since.
TEST_F(drawn_pages, what_was_drawn_since_stays_when_a_change_is_taken_back)
{
    const std::string first = "tool fill x=37 y=21 w=90 h=30 color=#000000;";
    for (const std::string how : {"apply", "rot90", "rot180", "rot270", "hmirror", "vmirror"}) {
        ASSERT_EQ(put({{240, 160}}), 1u);
        settle();
        clv_img_mng_move_goto(manager, file_list_used(*store()->list));
        settle();
        gray expected = load(at_slot());
        const auto fill = [](gray &page, const view_area &area) {
            for (int y = area.y; y < area.y + area.height; ++y)
                for (int x = area.x; x < area.x + area.width; ++x)
                    page.at(x, y) = 0;
        };
        fill(expected, {37, 21, 90, 30});
        expected = turn(expected, how);
        fill(expected, {5, 70, 20, 40});
        // The second bar is drawn on the page as it lies after the change and has to follow it
        // back. After rot90, its x 5 to 24 and y 70 to 109 become x 70 to 109 and y 135 to 154 of
        // the scan, as 159 - 5 = 154. rot180 and the mirrors undo themselves.
        expected = turn(expected, how == "rot90" ? "rot270" : how == "rot270" ? "rot90" : how);

        draw("size fit=2 w=240 h=160;" + first);
        do_tool(how.c_str());
        GtkWidget *const view = clv_img_view_get_view(page_of(at_slot()));
        // After a quarter turn the page is 160 x 240, and the coordinates of the bar count on
        // that, so the size is taken from the file.
        const std::string size = "size fit=2 w=" + std::to_string(load(at_slot()).width) +
                                 " h=" + std::to_string(load(at_slot()).height) + ';';
        clv_view_set_save_str(view, (size + "tool fill x=5 y=70 w=20 h=40 color=#000000;").c_str(), false);
        do_tool("undo");
        do_tool("apply");
        EXPECT_EQ(load(at_slot()), expected) << how;
    }
}

// Where that cannot follow, nothing is uncovered without a word.
TEST_F(drawn_pages, who_takes_a_change_back_is_asked_before_what_he_has_covered_since_goes)
{
    const std::pair<const char *, std::function<void()>> CHANGES[] = {
        {"cut",
         [this] {
             draw("size fit=2 w=240 h=160;tool rect x=11 y=5 w=151 h=77;");
             do_tool("apply");
         }},
        {"straightened",
         [this] {
             clv_view_rotate(clv_img_view_get_view(page_of(at_slot())), 5, 1);
             settle();
         }},
        {"several at once",
         [this] {
             do_tool("rot90");
             do_tool("rot180");
             // After this one undo has to take back both turns, for the answer Yes must lead
             // straight to the scan.
             EXPECT_EQ(kvn_script_signal_send("signal-img-mng-purge-version-files"), 0);
         }},
    };
    for (const auto &[what, change] : CHANGES) {
        ASSERT_EQ(put({{240, 160}}), 1u);
        settle();
        clv_img_mng_move_goto(manager, file_list_used(*store()->list));
        settle();
        const gray scanned = load(at_slot());
        change();
        draw("tool fill x=5 y=10 w=20 h=40 color=#000000;");
        const gray changed = load(at_slot());
        // No comes first and must change nothing, so that the same undo can be asked for again.
        // Exactly one question is expected each time; Yes returns the scan.
        for (const char *const answer : {"No", "Yes"}) {
            int asked = 0;
            const user answers([&](GtkWidget *question) {
                ++asked;
                gtk_button_clicked(GTK_BUTTON(find_button(question, answer)));
            });
            kvn_script_signal_send("signal-kvn-virtual-rescan-undo");
            settle();
            EXPECT_EQ(asked, 1) << what;
            EXPECT_EQ(load(at_slot()), *answer == 'N' ? changed : scanned) << what;
        }
    }
}

TEST_F(drawn_pages, who_saves_a_page_that_becomes_two_hears_that_each_is_saved_by_itself)
{
    show_new_page();
    draw("size fit=2 w=240 h=160;tool vsplit x=101;");
    listen();
    const user applies([](GtkWidget *question) {
        // Should a dialog without that button come, such as one that asks for a file name, Escape
        // answers it, so that the test fails and does not hang.
        GtkWidget *const apply = find_button(question, "Apply changes");
        EXPECT_TRUE(apply) << "a name is asked for";
        apply ? gtk_button_clicked(GTK_BUTTON(apply)) : press(question, GDK_KEY_Escape);
    });
    EXPECT_EQ(kvn_script_signal_send("signal-img-mng-save"), SIGNAL_GIVEN_UP);
    EXPECT_EQ(file_list_used(*store()->list), 9);
    EXPECT_THAT(told, HasSubstr("each of them"));
}

// Also when the program is killed, or somebody else finalizes the job.
TEST_F(drawn_pages, what_is_drawn_is_in_the_job_before_its_page_is_left)
{
    show_new_page();
    for (const char *const tools : {"tool fill x=37 y=21 w=90 h=30 color=#000000;", ""}) {
        // Nothing here leaves the page: the drawing must get into the job by itself, and an empty
        // one must take the stored bar away again.
        draw(tools);
        EXPECT_TRUE(wait_until([&] { return is_covered(8) == (*tools != 0); }));
    }
}

// Or finalize would find nothing that covers the name.
TEST_F(drawn_pages, a_page_is_not_left_whose_drawing_cannot_be_stored)
{
    show_new_page();
    const std::string drawings =
        img_put_place(store()->paths, PUT_VIRTUAL_RESCAN_FILE, img_mng_gen_file_id(8));
    // A file cannot be written where a directory stands, so storing the drawing fails.
    std::filesystem::create_directory(drawings); // a disk that takes nothing any more
    draw("tool fill x=37 y=21 w=90 h=30 color=#000000;");
    {
        // The block ends this user before the second attempt, which has to succeed with nobody
        // there to answer a question.
        const user stays([](GtkWidget *question) { press(question, GDK_KEY_Return); });
        EXPECT_FALSE(clv_img_mng_set_capture_path(manager, nullptr));
    }
    std::filesystem::remove(drawings);
    EXPECT_TRUE(clv_img_mng_leave(manager));
    EXPECT_TRUE(is_covered(8));
}

// Two programs have the job open.
TEST_F(drawn_pages, what_a_colleague_has_changed_is_not_changed_once_more)
{
    show_new_page();
    const gray scanned = load(8);
    draw("size fit=2 w=240 h=160;tool rect x=100 y=5 w=120 h=77;");
    // The colleague applies what is in the job, so the frame has to be stored first.
    EXPECT_TRUE(wait_until([&] { return is_covered(8); }));
    EXPECT_EQ(page_drawing_apply(folder / "job", {8}, nullptr, {}, [](int) {}), "");
    const gray cropped = cut(scanned, {100, 5, 120, 77});
    EXPECT_EQ(load(8), cropped);
    listen();
    kvn_script_signal_send("signal-img-mng-set-tool", "tool=apply");
    settle();
    // A second cut would show: the frame starts at 100 and the page is now 120 wide, so just 20
    // columns would be left.
    EXPECT_EQ(load(8), cropped);
    EXPECT_THAT(told, HasSubstr("Somebody else"));
}

TEST_F(drawn_pages, what_is_drawn_while_a_colleague_turns_the_page_is_not_lost)
{
    show_new_page();
    const auto other = img_store_open(folder / "job").store;
    virtual_rescan turns{.slot = 8};
    drx_scan_par_add_par_str(turns.list, "rotation_mult:1+rotation:90", 0);
    // The colleague turns the page through a second store. The bar drawn next is measured on the
    // page as it lay before, so it no longer fits the picture in the job.
    EXPECT_EQ(virtual_rescan_make(other, turns).error, VIRTUAL_RESCAN_OK);
    draw("size fit=2 w=240 h=160;tool fill x=37 y=21 w=90 h=30 color=#000000;");
    bool is_asked = false;
    const user stays([&](GtkWidget *question) {
        is_asked = true;
        press(question, GDK_KEY_Return);
    });
    listen();
    EXPECT_FALSE(clv_img_mng_leave(manager));
    EXPECT_TRUE(is_asked);
    settle();
    EXPECT_THAT(told, HasSubstr("draw it again"));
}

TEST_F(drawn_pages, what_two_draw_on_one_page_covers_it_or_they_are_told)
{
    show_new_page();
    const std::string his = "size fit=2 w=240 h=160;tool fill x=5 y=10 w=20 h=40 color=#000000;";
    const auto other = img_store_open(folder / "job").store;
    // Stored for version 0, the one the window shows, but through another store: the bar of the
    // window then meets a drawing it does not know, and his must stay.
    EXPECT_EQ(img_page_set_mask(*other, 8, 0, his), 0);
    listen();
    draw("tool fill x=37 y=21 w=90 h=30 color=#000000;");
    EXPECT_TRUE(wait_until([this] { return told.find("draw it again") != told.npos; }));
    EXPECT_EQ(img_page_get_mask(*store(), 8, 0), his);

    EXPECT_EQ(img_page_set_mask(*other, 8, 0, his + "tool fill x=100 y=100 w=9 h=9 color=#000000;"), 0);
    kvn_script_signal_send("signal-img-mng-set-tool", "tool=apply"); // without the last bar
    settle();
    // Version 0 means that nothing was applied, since the window had not yet shown his last bar.
    // The next apply goes through, with both bars.
    EXPECT_EQ(store()->entry(8).version, 0);
    do_tool("apply");
    const gray now = load(8);
    // First and last dots of the two bars: 5 + 20 - 1 = 24, 10 + 40 - 1 = 49, 100 + 9 - 1 = 108.
    // The scan has other values than 0 there, so a 0 comes from a bar.
    for (const auto &[x, y] : {std::pair(5, 10), {24, 49}, {100, 100}, {108, 108}})
        EXPECT_EQ(now.pixels[static_cast<size_t>(y * 240 + x)], '\0') << x << ' ' << y;
}

TEST_F(drawn_pages, who_moves_a_bar_while_a_colleague_draws_is_told_that_it_is_back)
{
    show_new_page();
    const std::string bar = "size fit=2 w=240 h=160;tool fill x=5 y=10 w=20 h=40 color=#000000;";
    draw(bar);
    // The bar of the window is in the job before the colleague adds his own, so moving it
    // afterwards starts from a state that has been replaced.
    EXPECT_TRUE(wait_until([&] { return is_covered(8); }));
    listen();
    EXPECT_EQ(img_page_set_mask(*img_store_open(folder / "job").store, 8, 0,
                                bar + "tool fill x=100 y=100 w=9 h=9 color=#000000;"),
              0);
    draw("size fit=2 w=240 h=160;tool fill x=37 y=21 w=90 h=30 color=#000000;");
    EXPECT_TRUE(wait_until([this] { return told.find("draw it again") != told.npos; }));
}

// A colleague may have locked the file, or the disk has spoilt it.
TEST_F(drawn_pages, a_page_whose_drawing_cannot_be_loaded_stays_as_it_is_and_in_the_job)
{
    show_new_page();
    draw("size fit=2 w=240 h=160;tool fill x=37 y=21 w=90 h=30 color=#000000;");
    // Two turns, so that undo, undo-all and purge would have something to do if they were not
    // refused.
    do_tool("rot90");
    do_tool("rot90");
    // close() runs before the file is read and gives the same folder for the front of the path.
    // Half of the text is then written back, which cannot be loaded.
    const std::string drawings =
                          img_put_place(store()->paths, PUT_VIRTUAL_RESCAN_FILE, img_mng_gen_file_id(8)),
                      whole = read_text(close() + drawings.substr((folder / "job").size()));
    std::ofstream(drawings) << whole.substr(0, whole.size() / 2);
    listen();
    open(8);
    EXPECT_THAT(told, HasSubstr("8: What is drawn on this page is locked or damaged"));
    const auto before = pages_of(*store());
    // Each of these must be refused with the message, ask nothing and leave the pages as they
    // were. The bar drawn in each round is something that could get lost.
    for (const auto &[signal, message] : {std::pair("signal-kvn-virtual-rescan-undo", ""),
                                          {"signal-kvn-virtual-rescan-undo-all", ""},
                                          {"signal-img-mng-purge-version-files", ""},
                                          {"signal-img-mng-duplicate-image", ""},
                                          {"signal-img-mng-set-tool", "tool=rot90"},
                                          {"signal-img-mng-set-tool", "tool=apply"},
                                          {"signal-img-mng-save", ""},
                                          {"signal-img-mng-save-support", ""},
                                          {"signal-img-mng-external-viewer", ""},
                                          {"signal-img-mng-print", ""}}) {
        told.clear();
        draw("tool fill x=5 y=10 w=20 h=40 color=#000000;");
        const user cancels([&, name = signal](GtkWidget *question) {
            ADD_FAILURE() << name << " goes on";
            press(question, GDK_KEY_Escape);
        });
        kvn_script_signal_send(signal, message);
        settle();
        EXPECT_THAT(told, HasSubstr("locked or damaged")) << signal;
        EXPECT_EQ(pages_of(*store()), before) << signal;
        draw("");
    }
    EXPECT_THAT(apply_closed(8), HasSubstr("locked or damaged"));

    open(8);
    EXPECT_EQ(kvn_script_signal_send("signal-img-mng-delete-image", "ask=0"), 0);
    EXPECT_EQ(kvn_script_signal_send("signal-img-mng-insert-deleted"), 0);
    settle();
    const int back = file_list_last(*store()->list);
    // False because the drawing cannot be read, not because it is gone: with the whole text in its
    // file the page counts as covered again.
    EXPECT_FALSE(is_covered(back));
    std::ofstream(img_put_place(store()->paths, PUT_VIRTUAL_RESCAN_FILE, img_mng_gen_file_id(back))) << whole;
    EXPECT_TRUE(is_covered(back)) << "once it is mended";
}

TEST_F(drawn_pages, a_page_that_is_uncovered_while_its_file_gets_a_name_is_not_saved)
{
    show_new_page();
    draw("size fit=2 w=240 h=160;tool fill x=37 y=21 w=90 h=30 color=#000000;");
    do_tool("apply");
    listen();
    const std::string file = folder / "saved.tif";
    const user saves([&](GtkWidget *chooser) {
        // Runs while the chooser is open: the bar was in the picture when saving began, and is out
        // of it before the file gets its name.
        EXPECT_EQ(img_mng_undo_version_files(img_store_open(folder / "job").store, 8), 0);
        choose_file(chooser, file);
    });
    EXPECT_NE(kvn_script_signal_send("signal-img-mng-save"), 0);
    EXPECT_FALSE(std::filesystem::exists(file));
}

TEST_F(drawn_pages, a_picture_that_came_during_the_question_does_not_leave_for_the_one_before)
{
    show_new_page();
    draw("size fit=2 w=240 h=160;tool fill x=37 y=21 w=90 h=30 color=#000000;");
    listen();
    bool names_a_file = false;
    std::optional<user> goes_on;
    const user answers([&](GtkWidget *question) {
        EXPECT_EQ(put({{240, 160}}, {.mode = PUT_REPLACE, .slot = 8}), 1u);
        // This second user has to be there before the click, since the click may lead to the
        // chooser at once. It is kept outside the lambda, so it still exists when the chooser
        // comes, and would close it with Escape.
        goes_on.emplace([&](GtkWidget *chooser) {
            names_a_file = true;
            press(chooser, GDK_KEY_Escape);
        });
        gtk_button_clicked(GTK_BUTTON(find_button(question, "Without it")));
    });
    EXPECT_EQ(kvn_script_signal_send("signal-img-mng-save"), SIGNAL_GIVEN_UP);
    EXPECT_FALSE(names_a_file);
    EXPECT_THAT(told, HasSubstr("Somebody else"));
}
