/*
 * Times the main window at opening a job and at scanning into one. Both benchmarks first build a
 * day, which fills the job and selects the scanner, then give commands and run the main loop in
 * the same thread until the work is done. GTK must be initialised before a day is made, because
 * its members are widgets.
 */
#include "../tests/jobs/jobs_home.h"
#include "commands/activity.h"
#include "config/kvn_cfg.h"
#include "dialog/kvn_gtk.h"
#include "imgmng/img_transaction.h"
#include "mainwin/clv_kvn.h"
#include "mainwin/scanner_cache.h"
#include "scanner_sim.h"
#include "script/signal_call.h"

#include <benchmark/benchmark.h>

// Needs a display: xvfb-run build/bin/bench-mainwin

namespace
{

// The main window, its scanner and a job of that many pages.
class day : public jobs_home
{
public:
    explicit day(int pages)
    {
        kvn_env &env = KVN_ENV;
        std::filesystem::create_directory(env.path_cfg_scanner = home / "scanner");
        env.path_tmp = env.path_drx_tmp;
        env.cfg = kvn_cfg_new((home / "settings").c_str(), LOCK_MODE_WRITE);
        letters = make("default", "Letters");
        const std::string page = home.file("page.pgm", "P5 1 1 255 x");
        // All pages go into one transaction with a single commit at the end. Each is given the
        // same file twice, as image and as preview.
        const auto work = img_transaction::begin(img_store_open(letters.capture).store, PUT_APPEND);
        for (int i = 0; i < pages; ++i) {
            work->new_image(IMG_TYPE_JPEG);
            for (const int typ : {PUT_IMAGE, PUT_PREVIEW})
                work->put_data({.typ = typ, .file = page, .action = ACTION_COPY});
        }
        work->commit();
        gtk_container_add(GTK_CONTAINER(top), kvn);
        gtk_widget_show_all(top);
        kvn_script_signal_send("signal-kvn-scanner-select", ("ScannerAddress=" + scanner.address()).c_str());
    }
    // The scanner is a member and outlives this body, so it is still there while the window goes.
    ~day() override
    {
        gtk_widget_destroy(top);
        kvn_connect_clear_cache();
    }
    // Google Test leaves this body pure virtual, so it has to be filled in before a day can be
    // made as a plain object.
    void TestBody() override {}

    job_place letters;
    scanner_sim scanner;
    // clv_kvn_new takes top, so top has to come first. Both are made before the constructor's body
    // runs.
    GtkWidget *const top = gtk_window_new(GTK_WINDOW_TOPLEVEL), *const kvn = clv_kvn_new(GTK_WINDOW(top));
};

// Until it can be worked with, and closed again. The scanner has answered before.
void open_and_close_a_job(benchmark::State &state)
{
    // The library can call this function several times, and a static runs the initialisation just
    // once.
    static const bool started = kvn_gtk_init(nullptr, nullptr);
    if (!started)
        abort();
    const day its(static_cast<int>(state.range(0)));
    clv_kvn_open_job(its.kvn, its.letters.pointer, KVN_MODE_SCAN);
    for (auto _ : state) {
        clv_kvn_close_job(its.kvn);
        clv_kvn_open_job(its.kvn, its.letters.pointer, KVN_MODE_SCAN);
        while (gtk_events_pending())
            gtk_main_iteration_do(FALSE);
    }
}
BENCHMARK(open_and_close_a_job)->Arg(10)->Arg(100000)->Unit(benchmark::kMillisecond)->UseRealTime();

// From the command until the last page is in the job.
void scan_into_the_job(benchmark::State &state)
{
    static const bool started = kvn_gtk_init(nullptr, nullptr);
    if (!started)
        abort();
    const day its(0);
    clv_kvn_open_job(its.kvn, its.letters.pointer, KVN_MODE_SCAN);
    const std::string message = "count=" + std::to_string(state.range(0));
    for (auto _ : state) {
        if (kvn_script_signal_send("signal-kvn-batch-scan", message.c_str()) != 0)
            return state.SkipWithError("no scan");
        while (activities())
            g_main_context_iteration(nullptr, TRUE);
    }
    const auto store = img_store_open(its.letters.capture).store;
    // The job started empty, so it must hold the pages of all rounds: 100 after one round of 100.
    if (file_list_used(*store->list) != state.range(0) * static_cast<int>(state.iterations()))
        state.SkipWithError("pages are missing");
}
BENCHMARK(scan_into_the_job)
    ->Arg(100)
    ->Arg(1000)
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

} // namespace
