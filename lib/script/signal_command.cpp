#include "script/signal_command.h"

#include <cstring>

void kvn_script_signal_listen(GtkWidget *widget, std::vector<signal_command> commands,
                              const signal_scope &scope)
{
    if (widget)
        kvn_script_signal_end_with(widget);
    const auto listen = [&](const std::string &signal, const kvn_script_signal_func &handler) {
        kvn_script_signal_add(scope.owner, widget, scope.group, signal.c_str(), handler);
    };
    for (const signal_command &command : commands) {
        if (!command.signal.empty())
            listen(command.signal, command.handler);
        if (const size_t at = command.signal.find("placeholder"); at != std::string::npos)
            listen(std::string(command.signal).insert(at + strlen("place"), "-"), command.handler);
    }
}
