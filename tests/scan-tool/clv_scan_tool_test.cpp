/*
 * Opens the scan tool's window at a simulated scanner and checks which regions it saves, when it
 * refuses to, and what it asks of the scanner. The tests send script signals for settings, scan
 * and save, then wait until no activity is left. Saved regions are read back as files and reduced
 * to a coarse grid of brightness, so pictures of different resolution and rotation can be
 * compared. A counter of files has to agree with what lies in the folder.
 */
#include "scan-tool/clv_scan_tool.h"

#include "../dialog/settings.h"
#include "../dialog/user.h"
#include "image/clv_img_load.h"
#include "scan-tool/clv_scan_tool_top.h"
#include "scanner_sim.h"
#include "script/script_module.h"
#include "script/signal_call.h"
#include "settings/clv_settings.h"
#include "settings/drx_get_par.h"
#include "view/clv_view.h"

#include <gmock/gmock.h>

using namespace testing;

namespace
{

constexpr int CELLS = 6; // a side

// How bright a picture is in each part of it, line by line.
using brightness = std::vector<double>;

// Averages the samples in each cell of the grid, which gives 36 values row by row. A file that
// can't be loaded gives an empty list, as the loop tests image first; a picture needs at least six
// pixels each way, or a cell has nothing to average.
brightness look_at(const std::string &file)
{
    const std::shared_ptr<clv_img> image = clv_load_image(file.c_str()).image;
    brightness cells;
    for (int cell = 0; image && cell < CELLS * CELLS; ++cell) {
        // The end of a cell is the beginning of the next, so rounding neither drops a pixel nor
        // counts one twice. A width of 100 is cut at 0, 16, 33, 50, 66, 83 and 100.
        const auto begin = [](int at, int side) { return at * side / CELLS; };
        const int row = cell / CELLS, column = cell % CELLS, left = begin(column, image->width),
                  right = begin(column + 1, image->width), top = begin(row, image->height),
                  bottom = begin(row + 1, image->height), samples = image->bytes_per_pixel();
        double sum = 0;
        for (int y = top; y < bottom; ++y)
            for (int x = left * samples; x < right * samples; ++x)
                sum += image->row(y)[x];
        cells.push_back(sum / ((right - left) * samples * (bottom - top)));
    }
    return cells;
}

brightness turn(const brightness &from, int quarter_turns)
{
    brightness turned = from;
    for (; quarter_turns > 0; --quarter_turns) {
        const brightness before = turned;
        // A quarter turn clockwise: the top row becomes the right column. Cell 0 moves to 5, and
        // cell 5 to 35. It reads from a copy, because each step writes over cells that may still
        // have to be read.
        for (int row = 0; row < CELLS; ++row)
            for (int column = 0; column < CELLS; ++column)
                turned[column * CELLS + CELLS - 1 - row] = before[row * CELLS + column];
    }
    return turned;
}

// The scan tool without a main window: its regions become files.
class clv_scan_tool : public Test
{
protected:
    clv_scan_tool()
    {
        KVN_ENV.path_scripte = data_path("scripte");
        KVN_ENV.path_drx_tmp = program.folder.path();
        script_module_set_drx_par(drx_get_par(nullptr, scanner.address().c_str(), nullptr), SLOT_MAIN);
        top = clv_scan_tool_top_new();
        tool = clv_scan_tool_top_get_scan_tool_win(top);
        clv_scan_tool_set_host(tool, scanner.address().c_str(), "");
        gtk_widget_show(top);
    }
    ~clv_scan_tool() override { gtk_widget_destroy(top); }

    static int set(const char *settings)
    {
        return kvn_script_signal_send("signal-script-settings-set", settings);
    }
    void scan() const
    {
        EXPECT_EQ(kvn_script_signal_send("signal-tool-single-scan"), 0);
        EXPECT_TRUE(wait_until([] { return !activities(); }) && clv_scan_tool_if_image_present(tool));
    }
    // The regions that are drawn now.
    std::vector<brightness> save()
    {
        EXPECT_EQ(kvn_script_signal_send("signal-tool-save-images-to-kvn"), 0);
        EXPECT_TRUE(wait_until([] { return !activities(); }));
        std::vector<brightness> all;
        // The counter goes on from one call to the next, so a save returns only the files that are
        // new. Four zeros and one digit make the five of the name, which holds up to number 9; two
        // saves of four regions end at 7.
        for (std::string file; std::filesystem::exists(
                 file = program.folder / ("scan-tool-region-0000" + std::to_string(files) + ".image"));
             ++files)
            all.push_back(look_at(file));
        return all;
    }
    // What the user is told instead.
    static std::string refusal()
    {
        std::string told;
        // Has to be there before the signal: nothing waits after it, so the message must be read
        // and answered while that call is under way.
        const user reads([&](GtkWidget *message) {
            for (GtkWidget *const each : find_all(message, GTK_TYPE_LABEL))
                told += gtk_label_get_text(GTK_LABEL(each));
            press(message, GDK_KEY_Return);
        });
        EXPECT_EQ(kvn_script_signal_send("signal-tool-save-images-to-kvn"), 1);
        return told;
    }

    // Declared ahead of the rest, as the constructor takes the folder and the address from them;
    // they also outlive the window, which the destructor's body takes down first.
    const settings program;
    const scanner_sim scanner;
    GtkWidget *top, *tool;
    int files = 0;
};

} // namespace

// Between the look at the document and its scan the operator may still change his mind.
TEST_F(clv_scan_tool, switches_nothing_when_return_is_pressed_at_once)
{
    // Return would press a button that has the focus.
    EXPECT_FALSE(GTK_IS_BUTTON(gtk_window_get_focus(GTK_WINDOW(top))));
}

TEST_F(clv_scan_tool, regions_show_the_same_part_of_the_sheet_whatever_is_set_later)
{
    constexpr char REGIONS[] = "size fit=2 w=1000 h=1000;tool rect x=80 y=60 w=500 h=300;tool vsplit x=400;"
                               "tool msplit (x=100 y=900, x=700 y=900, x=700 y=500, x=100 y=500);";
    // The turns are clockwise from shown to scanned: from 270 to 90 degrees is 180, thus 2, and
    // from 90 to 0 is 270, thus 3.
    const struct {
        const char *shown, *scanned;
        int quarter_turns;
    } CASES[] = {{"dpi:150+rotation:0", "dpi:75", 0},
                 {"dpi:75+rotation:0", "dpi:300+rotation:90", 1},
                 {"dpi:150+rotation:270", "dpi:150+rotation:90", 2},
                 {"dpi:100+rotation:90", "dpi:150+rotation:0", 3}};
    for (const auto &row : CASES) {
        // The end of the loop removes the region files, so the numbers begin at 0 again.
        files = 0;
        set(row.shown);
        scan();
        clv_scan_tool_set_save_str(tool, REGIONS, DRX_FRONT);
        const std::vector<brightness> as_drawn = save();
        ASSERT_EQ(as_drawn.size(), 4u);
        set(row.scanned);
        const std::vector<brightness> now = save();
        ASSERT_EQ(now.size(), 4u) << row.scanned;
        for (size_t region = 0; region < now.size(); ++region) {
            const auto [darkest, brightest] = std::ranges::minmax(as_drawn[region]);
            EXPECT_GT(brightest - darkest, 15) << "else it proves nothing";
            EXPECT_THAT(now[region], Pointwise(DoubleNear(4), turn(as_drawn[region], row.quarter_turns)))
                << row.shown << " " << row.scanned << ", region " << region;
        }
        for (const auto &file : std::filesystem::directory_iterator(program.folder.path()))
            if (file.path().filename().string().starts_with("scan-tool-region-"))
                std::filesystem::remove(file);
    }
}

// The scanner keeps what was stopped: a region would be that of a sheet that nobody has seen.
TEST_F(clv_scan_tool, asks_for_another_look_when_that_was_stopped)
{
    scan();
    clv_view_tool_rect_new(find_all(tool, clv_view_get_type()).at(0), {{10, 20, 300, 400}});
    scanner.press("document:no");
    {
        const user reads([](GtkWidget *message) { press(message, GDK_KEY_Return); });
        scan();
    }
    EXPECT_EQ(save().size(), 1u) << "it still has the last one";

    scanner.press("document:yes+delay:1000");
    const auto scans = [this] { // each begins behind a look at the settings
        return std::ranges::count_if(
            scanner.requests(), [](const std::string &each) { return each.find("+settings") != each.npos; });
    };
    const auto before = scans();
    EXPECT_EQ(kvn_script_signal_send("signal-tool-single-scan"), 0);
    EXPECT_TRUE(wait_until([&] { return scans() > before; }));
    // In microseconds, so 0.3 s after the scanner was asked: the stop is to meet a scan that has
    // begun.
    const gint64 at_work = g_get_monotonic_time() + 300'000;
    EXPECT_TRUE(wait_until([&] { return g_get_monotonic_time() > at_work; }));
    kvn_script_signal_send("signal-stop");
    EXPECT_TRUE(wait_until([] { return !activities(); }));
    EXPECT_THAT(refusal(), HasSubstr("another document"));
    // Saving is refused because of the sheet, while the regions still fit the settings.
    EXPECT_EQ(clv_scan_tool_get_refusal(tool), "") << "the next sheet can have the same regions";
    scanner.press("delay:0");
    scan();
    EXPECT_EQ(save().size(), 1u);
}

// It is turned with the front, whose left and right edges may then lie above and below.
TEST_F(clv_scan_tool, the_back_gets_what_lies_behind_the_regions)
{
    // The back is mirrored across the sheet's width of 827 pixels: 827 - 10 - 300 = 517. Turned by
    // 90 degrees that width runs downwards, so y changes instead: 827 - 20 - 400 = 407.
    const struct {
        const char *rotation, *front, *back;
    } CASES[] = {{"0", "image_x:10+image_y:20+", "image_x:517+image_y:20+"},
                 {"90", "image_x:10+image_y:20+", "image_x:10+image_y:407+"}};
    for (const auto &row : CASES) {
        set((std::string("dpi:100+duplex:on+rotation:") + row.rotation).c_str());
        scan();
        clv_scan_tool_set_save_str(tool, "", DRX_FRONT);
        clv_view_tool_rect_new(find_all(tool, clv_view_get_type()).at(0), {{10, 20, 300, 400}});
        scan_request request{.settings = clv_settings_get_par_str(clv_scan_tool_get_settings(tool))};
        clv_scan_tool_add_regions(tool, request);
        EXPECT_THAT(request.front, ElementsAre(HasSubstr(row.front))) << row.rotation;
        EXPECT_THAT(request.back, ElementsAre(HasSubstr(row.back))) << row.rotation;
    }
}

TEST_F(clv_scan_tool, asks_for_another_look_when_another_part_of_the_glass_is_scanned)
{
    scan();
    clv_view_tool_rect_new(find_all(tool, clv_view_get_type()).at(0), {{10, 20, 300, 400}});
    set("user_w:1000"); // which does not count with a paper size
    EXPECT_EQ(clv_scan_tool_get_refusal(tool), "");
    set("docsize:a5p");
    EXPECT_THAT(refusal(), HasSubstr("Scan it again"));
    // A new scan is enough; the region drawn before it stays.
    scan();
    EXPECT_EQ(save().size(), 1u);
}
