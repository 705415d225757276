/*
 * Times the way from a key to its effect in two parts: a hotkey program that repeats a signal up
 * to 1,000 times, and a dispatch that looks up the last of 1,000 bindings and clicks its button.
 * Both call start() first, which sets up GTK, the log and the signal's handler once for the whole
 * process.
 */
#include "commands/activity.h"
#include "dialog/kvn_gtk.h"
#include "foundation/log.h"
#include "hotkeys/hotkey_db.h"
#include "hotkeys/hotkey_dispatch.h"
#include "hotkeys/signal_hotkey_run.h"
#include "platform/gui_call.h"
#include "script/script_module.h"
#include "script/script_signal.h"
#include "temp_folder.h"

#include <benchmark/benchmark.h>

// From a key to what it does.

namespace
{

void start()
{
    // The library may call a benchmark several times, hence the statics. The folder is made before
    // the log is opened in it and lasts until the process ends.
    static const temp_folder folder;
    static const bool once = [] {
        kvn_gtk_init(nullptr, nullptr);
        gui_call_begin();
        LogOpen((folder / "bench.log").c_str(), 0, "bench"); // every send leaves a line
        hotkey_start();
        kvn_script_signal_add(nullptr, nullptr, nullptr, "signal-img-mng-image-forward",
                              [](const script_signal_call &) { return 0; });
        return true;
    }();
    benchmark::DoNotOptimize(once);
}

} // namespace

static void run_program(benchmark::State &state)
{
    start();
    const auto program =
        signal_hotkey_parse_str("bench", "repeat signal \"signal-img-mng-image-forward\" until 1000");
    for (auto _ : state) {
        signal_hotkey_thread_start(program);
        // Counts on the flag being up by the time signal_hotkey_thread_start() returns.
        while (activities() & ACTIVE_HOTKEY)
            g_main_context_iteration(nullptr, TRUE);
    }
}
BENCHMARK(run_program)->Name("a program of 1,000 signals")->Unit(benchmark::kMillisecond)->UseRealTime();

static void press(benchmark::State &state)
{
    start();
    hotkey_db db;
    for (int key = 0; key < 1000; ++key)
        db.push_back({hotkey_db_key_name(key, 0), "button", "", ""});
    GtkWidget *button = gtk_button_new();
    // The button has no parent, so the benchmark owns it itself until the unref below.
    g_object_ref_sink(button);
    int pressed = 0;
    g_signal_connect_swapped(button, "clicked", G_CALLBACK(+[](int *count) { ++*count; }), &pressed);
    kvn_script_remote_id_add("button", button);
    const std::string last = hotkey_db_key_name(999, 0);
    for (auto _ : state)
        hotkey_dispatch(nullptr, [&]() -> hotkey_action {
            // Points into `db`, which therefore must not change while the loop runs.
            const hotkey_db_entry *found = hotkey_db_find(db, last);
            return {[found] { kvn_script_remote_id_call(found->id.c_str()); }};
        });
    if (pressed == 0)
        state.SkipWithError("nothing was pressed");
    gtk_widget_destroy(button);
    g_object_unref(button);
}
BENCHMARK(press)->Name("from a key to its button, with 1,000 bindings")->Unit(benchmark::kMicrosecond);
