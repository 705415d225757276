#include "foundation/app_signal.h"

#include "foundation/app_stop.h"

#include <csignal>
#include <thread>

std::stop_token app_stop_on_signal()
{
    static const auto slot = app_stop_new();
    sigset_t signals;
    sigemptyset(&signals);
    for (int signal : {SIGTERM, SIGINT, SIGHUP})
        sigaddset(&signals, signal);
    pthread_sigmask(SIG_BLOCK, &signals, nullptr);
    std::thread([signals] {
        for (int signal; sigwait(&signals, &signal) == 0;)
            app_stop_set();
    }).detach();
    return slot->get_token();
}
