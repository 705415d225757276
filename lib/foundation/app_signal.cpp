/*
 * Offers several ways to react to the signals that ask a program to end, leaving out those that
 * were ignored at the time of the call. Programs without a main loop get a thread that waits for
 * the signals; app_end_on_signal() handles them on the GLib main loop instead.
 */
#include "foundation/app_signal.h"

#include "foundation/app_stop.h"
#include "platform/replace_file.h"

#include <csignal>
#include <glib-unix.h>
#include <thread>
#include <utility>
#include <vector>

namespace
{

std::vector<int> end_signals()
{
    std::vector<int> signals;
    for (int signal : {SIGTERM, SIGINT, SIGHUP}) {
        struct sigaction before;
        if (sigaction(signal, nullptr, &before) == 0 && before.sa_handler != SIG_IGN) // as nohup wants it
            signals.push_back(signal);
    }
    return signals;
}

// Calls `end` on a thread of its own, which is the only one that these signals reach.
void wait_for_signals(std::function<void(int signal)> end)
{
    sigset_t signals;
    sigemptyset(&signals);
    for (int signal : end_signals())
        sigaddset(&signals, signal);
    // Blocked before the thread starts, because new threads inherit the mask and sigwait() needs
    // the signals blocked. Threads that already run keep their own mask, so this belongs before
    // they are started.
    pthread_sigmask(SIG_BLOCK, &signals, nullptr);
    std::thread([signals, end = std::move(end)] {
        for (int signal; sigwait(&signals, &signal) == 0;)
            end(signal);
    }).detach();
}

} // namespace

std::stop_token app_stop_on_signal()
{
    static const auto slot = app_stop_new();
    wait_for_signals([](int) { app_stop_set(); });
    return slot->get_token();
}

void app_next_signal_ends()
{
    sigset_t signals;
    sigemptyset(&signals);
    for (int signal : end_signals())
        sigaddset(&signals, signal);
    // Affects the calling thread alone; a signal that is already pending takes effect here at
    // once.
    pthread_sigmask(SIG_UNBLOCK, &signals, nullptr);
}

void app_clean_on_signal(std::function<void()> clean)
{
    wait_for_signals([clean = std::move(clean)](int signal) {
        if (clean)
            clean();
        replace_file_abandon();
        // The signal is raised again so that the program ends by it and its parent can see that.
        // While still blocked, it would merely stay pending, and the loop in wait_for_signals()
        // would take it and clean up again.
        sigset_t only;
        sigemptyset(&only);
        sigaddset(&only, signal);
        pthread_sigmask(SIG_UNBLOCK, &only, nullptr);
        raise(signal);
    });
}

void app_end_on_signal(std::function<void()> end)
{
    static std::function<void()> at_end;
    static bool ending = false;
    // A later call just replaces the function, as the sources from the first one are still
    // installed.
    if (std::exchange(at_end, std::move(end)))
        return;
    for (int signal : end_signals())
        g_unix_signal_add(
            signal,
            [](gpointer) -> gboolean {
                // The end of a session sends two different ones, and the first may still run a main loop.
                if (!std::exchange(ending, true)) {
                    at_end();
                    ending = false;
                }
                return G_SOURCE_CONTINUE;
            },
            nullptr);
}
