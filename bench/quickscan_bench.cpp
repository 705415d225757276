/*
 * Times how long a page takes to appear on the screen, scanned by the quick scan window in this
 * process or shown by a viewer started as a child. Scans are started by signals and followed in
 * the main loop until the activities, the view or the page list show the result; a viewer is
 * watched from outside, by a pixel of the screen. Other programs are timed beside them, and
 * long_batch looks at whether time and memory grow with the number of pages.
 */
#include "../tests/dialog/user.h"
#include "../tests/quickscan/quick_scan_program.h"
#include "commands/activity.h"
#include "dialog/kvn_gtk.h"
#include "platform/process.h"
#include "script/signal_call.h"
#include "view/clv_view.h"

#include <benchmark/benchmark.h>

#include <ctime>
#include <fstream>

// Needs a display without a window manager, and a home in which the programs were started before:
// xvfb-run build/bin/bench-quickscan

namespace
{

bool is_idle() { return !(activities() & ACTIVE_QUICK_SCAN); }

// From the command until the page is on the screen.
void scan_a_page(benchmark::State &state)
{
    kvn_gtk_init(nullptr, nullptr);
    const quick_scan_program program;
    GtkWidget *const view = find_all(program.window, clv_view_get_type()).at(0);
    for (auto _ : state) {
        kvn_script_signal_send("signal-pad-single-scan");
        // The end of the scan is not enough: the view must also have stopped working and hold an
        // image.
        wait_until([view] { return is_idle() && !clv_view_busy(view) && clv_view_if_image_present(view); });
        state.PauseTiming();
        // The page is handed on while the clock stands still, so that the next round does not find
        // it there already.
        clv_quick_scan_give_images(program.window, [](const pad_list &pages) { return pages.size(); });
        wait_until([] { return !gtk_events_pending(); });
        state.ResumeTiming();
    }
}
BENCHMARK(scan_a_page)->Unit(benchmark::kMillisecond)->UseRealTime();

void drx_script_fetches_it(benchmark::State &state)
{
    const scanner_sim scanner;
    const temp_folder folder;
    const std::string file = folder.file("script", "open\nscan preview \"" + folder / "preview" +
                                                       "\" image \"" + folder / "image" + "\"\nclose\n");
    for (auto _ : state)
        process_run({bin_path("drx-script"), "-ip", scanner.address(), "-drx-script", file},
                    {"", folder / "log"});
}
BENCHMARK(drx_script_fetches_it)->Unit(benchmark::kMillisecond)->UseRealTime();

long memory() // KiB
{
    // The first two numbers are the total and the resident size in memory pages; with pages of
    // 4096 bytes, 500 resident ones make 500 * 4 = 2000 KiB.
    std::ifstream file("/proc/self/statm");
    long all = 0, resident = 0;
    file >> all >> resident;
    return resident * (sysconf(_SC_PAGESIZE) / 1024);
}

// The first thousand pages beside the last one: "slower" is 1 when they take the same processor time. Each
// page takes 0.8 MB on the disk.
void long_batch(benchmark::State &state)
{
    kvn_gtk_init(nullptr, nullptr);
    const quick_scan_program program;
    // Returns the processor time of this process, not the time of day, so sleeping until the
    // scanner delivers adds nothing.
    const auto wait_for_page = [&program](size_t number) {
        while (clv_quick_scan_get_img_list(program.window).size() < number)
            g_main_context_iteration(nullptr, TRUE);
        return static_cast<double>(clock());
    };
    for (auto _ : state) {
        constexpr size_t PART = 1000;
        // Must be at least PART, or last - PART wraps round and the wait never ends. With 10000
        // the last part runs from page 9000 to 10000; with 2000 it follows straight on the first.
        const size_t last = static_cast<size_t>(state.range(0));
        const double start = static_cast<double>(clock());
        kvn_script_signal_send("signal-pad-batch-scan");
        const double first = wait_for_page(PART) - start;
        // Taken after the first part, so that what is set up once at the start does not count as
        // growth.
        const long before = memory();
        const double almost = wait_for_page(last - PART);
        // 1.5 would mean that the last thousand pages took half as much time again as the first.
        state.counters["slower"] = (wait_for_page(last) - almost) / first;
        state.counters["more_KiB"] = static_cast<double>(memory() - before);
        kvn_script_signal_send("signal-stop");
        wait_until(is_idle);
    }
}
BENCHMARK(long_batch)->Arg(2000)->Arg(10000)->Iterations(1)->Unit(benchmark::kSecond)->UseRealTime();

// From the start of a program until a page is in the middle of the screen: A4 at 300 dpi, or A3 at 600 dpi as
// JPEG. The page is red.
void show_a_page(benchmark::State &state, const std::vector<std::string> &program, bool is_large = false)
{
    kvn_gtk_init(nullptr, nullptr);
    const temp_folder folder;
    const std::string file = folder / (is_large ? "page.jpg" : "page.ppm");
    if (!process_run({"convert", "-size", is_large ? "7016x9933" : "2480x3508", "xc:#ff1010", file}).ok())
        return state.SkipWithError("no page");
    // Looks at the middle pixel of the whole screen. The page's 0xff and 0x10 pass with room for
    // small changes by JPEG; white fails on its green, 0xff.
    const auto is_red = [] {
        g_autoptr(GdkPixbuf) middle =
            gdk_pixbuf_get_from_drawable(nullptr, gdk_get_default_root_window(), nullptr,
                                         gdk_screen_width() / 2, gdk_screen_height() / 2, 0, 0, 1, 1);
        const guchar *const pixel = gdk_pixbuf_get_pixels(middle);
        return pixel[0] > 0xf0 && pixel[1] < 0x40;
    };
    for (auto _ : state) {
        const pid_t child = fork();
        if (child == 0) {
            std::vector<char *> arguments;
            for (const std::string &each : program)
                arguments.push_back(const_cast<char *>(each.c_str()));
            arguments.insert(arguments.end(), {const_cast<char *>(file.c_str()), nullptr});
            execvp(arguments[0], arguments.data());
            // _exit leaves out the exit handlers and unwritten buffers that the child has copied
            // from the benchmark.
            _exit(127);
        }
        while (!is_red())
            g_usleep(1000);
        state.PauseTiming();
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        // The next round must start from a screen without red, or it would end at once.
        while (is_red())
            g_usleep(1000);
        state.ResumeTiming();
    }
}
BENCHMARK_CAPTURE(show_a_page, KvnView, {bin_path("KvnView")})->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(show_a_page, KvnView_large, {bin_path("KvnView")}, true)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
// What the large one is measured by: a picture of the same size, without a window.
void thumbnail_of_a_page(benchmark::State &state)
{
    const temp_folder folder;
    const std::string file = folder / "page.jpg", small = folder / "small.jpg";
    if (!process_run({"convert", "-size", "7016x9933", "xc:#ff1010", file}).ok())
        return state.SkipWithError("no page");
    for (auto _ : state)
        if (!process_run({"vipsthumbnail", "-s", "1920x1080", "-o", small, file}).ok())
            return state.SkipWithError("no vipsthumbnail");
}
BENCHMARK(thumbnail_of_a_page)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(show_a_page, display, {"display", "-geometry", "+0+0"})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

} // namespace
