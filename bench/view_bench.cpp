/*
 * Measures a large page on its way from a JPEG file to the window, and then moving and zooming it
 * there. The screen type holds a window with one drawing widget and offers two ways to wait:
 * settle runs the main loop dry, paint forces a redraw and times it. Further cases run an external
 * thumbnail program, load fifteen pages side by side and search a synthetic preview for regions.
 * The page file is made at its first use and shared by the cases that need it.
 */
#include "dialog/kvn_gtk.h"
#include "image/clv_img_load.h"
#include "temp_folder.h"
#include "view/clv_draw.h"
#include "view/region_search.h"
#include "view/view_page.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <string>
#include <sys/resource.h>

// A page of A3 in colour at 600 dpi, from its file to the screen and moved about there. Needs a display as
// large as an operator's:
//     xvfb-run -s "-screen 0 1920x1080x24" build/bin/bench-view

namespace
{

// The steady clock does not jump when the system time is set; its values are only good for
// differences.
double now_ms()
{
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now().time_since_epoch())
        .count();
}

// Made once: paper with text-like marks, as large a file as a scanner's.
const std::string &page_file()
{
    // Static like the path, so the folder and the page in it stay until the program ends.
    static const temp_folder folder;
    static const std::string path = [] {
        const std::string file = folder.path() + "/a3.jpg";
        // A3 is 420 by 297 mm, which at 600 dpi gives 9921 by 7016 pixels. The exclamation mark
        // forces that size regardless of the proportions. A quarter-size picture is made first and
        // then enlarged.
        const std::string command =
            "convert -size 2480x1754 plasma:ivory-gray -attenuate 0.4 +noise Gaussian "
            "-resize 9921x7016! -density 600 -quality 85 " +
            file;
        if (std::system(command.c_str()) != 0)
            abort();
        return file;
    }();
    return path;
}

struct screen {
    screen()
    {
        // Several cases make a screen, but GTK is started once. There is no error to return from a
        // constructor, so a missing display ends the program.
        static const bool started = kvn_gtk_init(nullptr, nullptr);
        if (!started)
            abort();
        window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
        gtk_window_set_default_size(GTK_WINDOW(window), 1920, 1080);
        draw = clv_draw_new();
        gtk_container_add(GTK_CONTAINER(window), draw);
        gtk_widget_show_all(window);
        // The widget has its own GDK window only once it is realized, and paint depends on that
        // window.
        settle();
    }
    ~screen() { gtk_widget_destroy(window); }
    void settle() const
    {
        while (gtk_events_pending())
            gtk_main_iteration();
        gdk_display_sync(gdk_display_get_default());
    }
    // Redraws the drawing widget's invalid area at once, children included, without running the
    // main loop. The sync waits until the server has drawn it.
    double paint() const // what a change costs until it is seen
    {
        const double start = now_ms();
        gdk_window_process_updates(gtk_widget_get_window(draw), TRUE);
        gdk_display_sync(gdk_display_get_default());
        return now_ms() - start;
    }
    GtkWidget *window, *draw;
};

void put_to_screen(benchmark::State &state)
{
    const screen now;
    const std::string file = page_file();
    for (auto _ : state) {
        view_page page(now.draw);
        page.display_preview = false;
        page.put_image({.file = file});
        // gtk_main_iteration blocks until there is something to do, so this waits for the load
        // without spinning.
        while (page.is_busy())
            gtk_main_iteration();
        now.paint();
        page.put_none();
    }
}
BENCHMARK(put_to_screen)->Unit(benchmark::kMillisecond)->UseRealTime();

void put_to_screen_vipsthumbnail(benchmark::State &state)
{
    const std::string command =
        "vipsthumbnail --size 1920x1080 -o /dev/null.jpg " + page_file() + " 2>/dev/null";
    // Checked before the page is made and the loop starts; a missing tool skips this case rather
    // than failing the run.
    if (std::system("vipsthumbnail --version >/dev/null 2>&1") != 0) {
        state.SkipWithError("vipsthumbnail is not installed");
        return;
    }
    const temp_folder out;
    const std::string thumbnail = "vipsthumbnail --size 1920x1080 -o " + out.path() + "/t.ppm " + page_file();
    // Each round is a whole process run through the shell, start included.
    for (auto _ : state)
        benchmark::DoNotOptimize(std::system(thumbnail.c_str()));
}
BENCHMARK(put_to_screen_vipsthumbnail)->Unit(benchmark::kMillisecond)->UseRealTime();

// 300 steps of a drag at each zoom, and all changes between them; "slow" are those above 16 ms of a hundred.
void move_and_zoom(benchmark::State &state)
{
    const screen now;
    const view_picture_ptr picture = view_picture_new(clv_load_image(page_file().c_str()).image);
    clv_draw_put_image(now.draw, {picture});
    now.settle();
    std::vector<double> times;
    // Records the time of the action plus that of the repaint it causes.
    const auto change = [&](auto act) {
        const double start = now_ms();
        act();
        const double made = now_ms() - start;
        times.push_back(made + now.paint());
    };
    for (auto _ : state) {
        for (const double from : {1.0, 2.0, 4.0, 8.0, 16.0, 32.0})
            for (const double to : {1.0, 2.0, 4.0, 8.0, 16.0, 32.0}) {
                // Setting and painting the starting zoom is not recorded, so a sample holds just
                // the step to the new one. The 36 pairs include those where both zooms are equal.
                clv_draw_set_scale(now.draw, from);
                now.paint();
                change([&] { clv_draw_set_scale(now.draw, to); });
            }
        for (const int fit : {FIT_WINDOW, FIT_WIDTH, FIT_HEIGHT})
            change([&] { clv_draw_set_fit(now.draw, fit); });
        // Zero stands for fitting the width, the others are fixed scales. Each gets 300 steps from
        // the top left corner.
        for (const double scale : {0.0, 1.0, 2.0, 4.0, 8.0}) {
            if (scale > 0)
                clv_draw_set_scale(now.draw, scale);
            else
                clv_draw_set_fit(now.draw, FIT_WIDTH);
            clv_draw_set_offset(now.draw, 0, 0);
            now.paint();
            for (int i = 1; i <= 300; ++i)
                change([&] { // by whole pixels of the window, as a hand does
                    // Offsets count in picture pixels, so window pixels are multiplied by the
                    // scale: at scale 2, step 10 moves 40 by 30 on the screen and sets the offset
                    // to 80, 60.
                    const double step = clv_draw_get_space(now.draw).scale;
                    clv_draw_set_offset(now.draw, i * 4 * step, i * 3 * step);
                });
        }
    }
    // The percentiles are picked by index, which needs ascending order. One round gives 36 + 3 +
    // 1500 = 1539 samples, so the median is index 769 and the 99th percentile index 1523.
    std::ranges::sort(times);
    state.counters["ms_median"] = times[times.size() / 2];
    state.counters["ms_99_of_100"] = times[times.size() * 99 / 100];
    state.counters["ms_longest"] = times.back();
}
BENCHMARK(move_and_zoom)->Unit(benchmark::kMillisecond)->Iterations(1);

void fifteen_pages(benchmark::State &state)
{
    const std::string file = page_file();
    for (auto _ : state) {
        GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
        gtk_window_set_default_size(GTK_WINDOW(window), 1920, 1080);
        GtkWidget *table = gtk_table_new(3, 5, TRUE);
        gtk_container_add(GTK_CONTAINER(window), table);
        std::vector<GtkWidget *> draws;
        for (unsigned i = 0; i < 15; ++i) {
            draws.push_back(clv_draw_new());
            // Five to a row: number 7 goes to column 2 of row 1, counted from 0.
            gtk_table_attach_defaults(GTK_TABLE(table), draws.back(), i % 5, i % 5 + 1, i / 5, i / 5 + 1);
        }
        gtk_widget_show_all(window);
        while (gtk_events_pending())
            gtk_main_iteration();
        std::vector<std::unique_ptr<view_page>> pages;
        // All loads are started before the wait begins, so they can overlap.
        for (GtkWidget *draw : draws) {
            pages.push_back(std::make_unique<view_page>(draw));
            pages.back()->display_preview = false;
            pages.back()->put_image({.file = file});
        }
        while (std::ranges::any_of(pages, [](const auto &page) { return page->is_busy(); }))
            gtk_main_iteration();
        // Read while all pages are still held. VmRSS is given in kB, hence the division; atof
        // skips the blanks after the colon.
        std::ifstream status("/proc/self/status");
        for (std::string line; std::getline(status, line);)
            if (line.starts_with("VmRSS:"))
                state.counters["MB"] = std::atof(line.c_str() + 6) / 1024;
        // The pages work on the drawing widgets, so they go before the window takes those widgets
        // away.
        pages.clear();
        gtk_widget_destroy(window);
    }
}
BENCHMARK(fifteen_pages)->Unit(benchmark::kMillisecond)->Iterations(1)->UseRealTime();

void split_a_preview(benchmark::State &state)
{
    // A dark sheet with one bright rectangle, 900 pixels wide and 1300 high, whose corner is at
    // 300, 200. Three bytes make a pixel, so the offset and the length in a row are multiplied by
    // 3.
    auto image = clv_img_new(2480, 1754, CLV_IMG_RGB);
    std::memset(image->pixels.get(), 30, image->data_size());
    for (int y = 200; y < 1500; ++y)
        std::memset(image->row(y) + 300 * 3, 240, 900 * 3);
    const view_picture_ptr picture = view_picture_new(image);
    for (auto _ : state)
        benchmark::DoNotOptimize(region_search_run(*view_picture_small(*picture, 1200), {.smallest = 50}));
}
BENCHMARK(split_a_preview)->Unit(benchmark::kMillisecond);

} // namespace
