#include "script/script_signal_send.h"

#include "commands/activity.h"
#include "config/global_prop.h"
#include "script/signal_call.h"

int embedded_send(const std::function<int()> &send, const std::stop_token &stop)
{
    const unsigned before = activity_scans();
    const int result = send();
    const bool has_scanned = activity_scans() != before; // others may, while this one waits
    if (g_main_context_is_owner(nullptr))                // the GUI thread, which must not wait for itself
        return result;
    embedded_wait_for_scan_ready(stop);
    return result ? result : has_scanned && activity_scan_failure(before + 1);
}

std::pair<std::string, int> ScriptSignalSend(const char *group, const char *name, const char *message,
                                             const std::stop_token &stop)
{
    std::string text;
    const int result = embedded_send(
        [&] {
            return kvn_script_signal_send({.name = name,
                                           .message = message,
                                           .group = group,
                                           .result = &text,
                                           .origin = SIGNAL_FROM_SCRIPT});
        },
        stop);
    return {text, result};
}

int embedded_wait_for_scan_ready(const std::stop_token &stop)
{
    return !activity_wait([] { return activity_next_step() || global_prop.exiting; }, stop) ||
           !activity_next_step();
}
