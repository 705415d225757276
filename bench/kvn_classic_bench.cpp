/*
 * Drives the classic scanning window and its page display from inside the process, running the GTK
 * main loop by hand until a condition holds, and times the drx-script program on a script of as
 * many pages. The display is timed on jobs of 10 and of 60000 pages, so that a cost that grows
 * with the job shows.
 */
#include "dialog/kvn_gtk.h"
#include "kvn-classic/scanning_window.h"
#include "platform/process.h"

#include <benchmark/benchmark.h>
#include <gdk/gdkkeysyms.h>

#include <cstdlib>

// The classic program beside what a user would run instead, drx-script; and how it gets along with large
// jobs. Needs a display: xvfb-run build/bin/bench-kvn-classic

namespace
{

constexpr int PAGES = 100;

void begin()
{
    int argc = 0;
    char **argv = nullptr;
    if (!kvn_gtk_init(&argc, &argv))
        exit(1);
}

// Sleeps in the main loop between two looks at the condition, so the condition has to be one that
// an event handled there can make true.
void wait_until(const std::function<bool()> &condition)
{
    while (!condition())
        g_main_context_iteration(nullptr, TRUE);
}

// Each is seen in the window.
void batch(benchmark::State &state)
{
    begin();
    scanning_window window;
    for (auto _ : state) {
        // The file number runs on from one round to the next, so the target is counted from where
        // it stands now.
        const int last = window.job.scan_file_nr + PAGES;
        window.scan->start(classic_scan::BATCH);
        wait_until([&] { return window.job.scan_file_nr > last; });
        window.scan->stop();
        // The next round must not start while this scan is still running.
        wait_until([&] { return !window.scan->is_running(); });
    }
    state.SetItemsProcessed(state.iterations() * PAGES);
}

void drx_script(benchmark::State &state)
{
    scanner_sim scanner;
    const temp_folder folder;
    std::string script = "open\n";
    for (int page = 0; page < PAGES; ++page) {
        const std::string number = std::to_string(page);
        script += "scan preview \"" + folder / (number + ".dat") + "\" image \"" +
                  folder / (number + ".jpg") + "\"\n";
    }
    const std::string file = folder.file("script", script + "close\n");
    for (auto _ : state)
        if (process_run({bin_path("drx-script"), "-ip", scanner.address(), "-drx-script", file},
                        {"", folder / "log"})
                .status != 0)
            state.SkipWithError("drx-script failed");
    state.SetItemsProcessed(state.iterations() * PAGES);
}

// A job of that many pages, whose files take no room.
struct large_job {
    explicit large_job(int pages)
    {
        misc_gen_default_dirs(job);
        std::filesystem::create_directories(job.scan_dir);
        for (int page = 0; page < pages; ++page)
            fclose(fopen((job_page(job, page).image + ".jpg").c_str(), "w"));
    }
    temp_folder folder;
    // Takes its home from folder, which therefore has to be declared before it.
    classic_job job = {.home = folder.path(), .job = "books"};
};

void open_job(benchmark::State &state)
{
    begin();
    large_job large(int(state.range(0)));
    GtkWidget *disp = clv_disp_new(large.job, {2, 1});
    // Without a parent to own it, the widget is kept by this reference until gtk_widget_destroy
    // has run.
    g_object_ref_sink(disp);
    for (auto _ : state) {
        cfg_read_last(large.job);
        clv_disp_set_job(disp);
    }
    gtk_widget_destroy(disp);
    g_object_unref(disp);
}

void turn_page(benchmark::State &state)
{
    begin();
    large_job large(int(state.range(0)));
    cfg_read_last(large.job);
    GtkWidget *disp = clv_disp_new(large.job, {2, 1});
    g_object_ref_sink(disp);
    // The flag flips on each pass, Home first and then End, so each key goes to the other end of
    // the job.
    for (bool is_first = false; auto _ : state)
        clv_disp_key(disp, (is_first = !is_first) ? GDK_KEY_Home : GDK_KEY_End);
    gtk_widget_destroy(disp);
    g_object_unref(disp);
}

} // namespace

BENCHMARK(batch)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(2);
BENCHMARK(drx_script)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(2);
BENCHMARK(open_job)->Unit(benchmark::kMillisecond)->Arg(10)->Arg(60000);
BENCHMARK(turn_page)->Unit(benchmark::kMicrosecond)->Arg(10)->Arg(60000);
