/*
 * Forwards each call to the hook that signal_hook_set has stored in `bus`, and gives a fixed
 * answer where that hook is empty.
 */
#include "commands/signal_hook.h"

#include "foundation/log.h"

namespace
{

signal_hooks bus;

}

void signal_hook_set(signal_hooks hooks) { bus = std::move(hooks); }

int signal_hook_send(const char *signal, const char *message, int origin)
{
    if (bus.send)
        return bus.send(signal, message, origin);
    // A handler may return 0 as well; signal_hook_hears tells the two apart.
    LogPrint(LOG_TIME, "Nobody listens to signal >%s<\n", signal);
    return 0;
}

bool signal_hook_hears(const char *signal) { return bus.hears && bus.hears(signal); }

bool signal_hook_has_to_wait(const char *signal) { return bus.has_to_wait && bus.has_to_wait(signal); }

signal_remote_result signal_hook_script_remote(const char *name, const char *message)
{
    return bus.script_remote ? bus.script_remote(name, message) : REMOTE_NOT_PRESSED;
}
