#include "foundation/app_signal.h"

#include "foundation/app_stop.h"

#include <csignal>
#include <thread>

std::stop_token app_stop_on_signal()
{
    static const auto slot = app_stop_new();
    sigset_t signals;
    sigemptyset(&signals);
    for (int signal : {SIGTERM, SIGINT, SIGHUP}) {
        struct sigaction before;
        if (sigaction(signal, nullptr, &before) == 0 && before.sa_handler != SIG_IGN) // as nohup wants it
            sigaddset(&signals, signal);
    }
    pthread_sigmask(SIG_BLOCK, &signals, nullptr);
    std::thread([signals] {
        for (int signal; sigwait(&signals, &signal) == 0;)
            app_stop_set();
    }).detach();
    return slot->get_token();
}
