#include "script/signal_command.h"

#include "config/misc_check_scan_hotkey_active.h"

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

signal_guard signal_when_free(std::function<bool()> scans, std::function<void(const char *why)> tell)
{
    return [scans = std::move(scans),
            tell = std::move(tell)](const script_signal_call &call) -> std::optional<int> {
        const std::string why = misc_check_scan_hotkey_active(scans(), static_cast<unsigned>(call.origin));
        if (why.empty())
            return {};
        tell(why.c_str());
        return 0;
    };
}
