/*
 * Times a command from its start to its exit, while a second thread runs the default main context
 * to answer it. kvn-remote and the program true take the same path, so the difference between them
 * is what kvn-remote and its answer cost.
 */
#include "bin_path.h"
#include "commands/app_running.h"
#include "platform/process.h"
#include "temp_folder.h"

#include <atomic>
#include <benchmark/benchmark.h>
#include <glib.h>
#include <thread>

// From the start of kvn-remote to the main program's answer, beside a program that does nothing.

namespace
{

void send_command(benchmark::State &state, const std::vector<std::string> &command)
{
    const temp_folder folder;
    setenv("XDG_RUNTIME_DIR", folder.path().c_str(), 1);
    app_running("ClvKorvane", false);
    std::atomic<bool> over = false;
    std::jthread main_program([&] {
        while (!over)
            g_main_context_iteration(nullptr, TRUE);
    });
    for (auto _ : state)
        if (!process_run(command, {"", "/dev/null"}).ok())
            state.SkipWithError("the command did not arrive");
    // The flag is set before the wake-up: the other way round, the thread could go back to sleep
    // and its join would never end.
    over = true;
    g_main_context_wakeup(nullptr);
}

BENCHMARK_CAPTURE(send_command, kvn_remote,
                  std::vector<std::string>{bin_path("kvn-remote"), "send-to-kvn", "signal-test"})
    ->Iterations(200)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(send_command, nothing, std::vector<std::string>{"true"})
    ->Iterations(200)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

} // namespace
