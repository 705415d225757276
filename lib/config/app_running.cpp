#include "config/app_running.h"

#include "config/global_prop.h"
#include "config/signal_hook.h"
#include "foundation/app_signal.h"
#include "foundation/clv_args.h"
#include "foundation/log.h"
#include "platform/one_instance.h"

#include <cstring>
#include <map>

namespace
{

// What one program hands another: this word, or the other one with a command text behind it.
constexpr std::string_view RAISE = "raise", COMMAND = "command ";

std::map<std::string, std::function<void()>> raise_window; // "": for names without one of their own

int receive(const std::string &name, const std::string &text)
{
    auto window = raise_window.find(name);
    if (window == raise_window.end())
        window = raise_window.find("");
    if (window == raise_window.end()) { // the program still asks something: nobody there would hear a command
        LogPrint(LOG_TIME, "app_running: no window yet for >%s<\n", text.c_str());
        return 1;
    }
    if (text.starts_with(COMMAND))
        return app_command(text.substr(COMMAND.size())) ? 0 : 2;
    if (text == RAISE && window->second)
        window->second();
    return 0;
}

void end_session()
{
    LogPrint(LOG_TIME, "end session: close kvn\n");
    signal_hook_send("signal-kvn-exit", "quick", SIGNAL_FROM_PROGRAM);
}

} // namespace

bool app_running(const char *name, bool raise)
{
    static std::map<std::string, one_instance> held; // until this program ends
    if (global_prop.test_scan || held.contains(name))
        return false;
    switch (held[name].take(name, std::bind_front(receive, std::string(name)))) {
    case one_instance::HELD: return false;
    case one_instance::HELD_BY_ANOTHER:
        LogPrint(LOG_TIME, "app_running: %s is running\n", name);
        held.erase(name);
        if (raise)
            one_instance_tell(name, std::string(RAISE));
        return true;
    default:
        // Better a second one, or one that cannot be commanded, than none.
        clv_error((std::string("app_running: ") + name + " cannot listen: " + strerror(errno)).c_str());
        held.erase(name);
        return false;
    }
}

void app_running_set_raise(std::function<void()> raise, const char *name)
{
    app_end_on_signal(end_session);
    raise_window[name] = std::move(raise);
}

int app_command_send(const char *name, const std::string &text)
{
    return one_instance_ask(name, std::string(COMMAND) + text).value_or(-1);
}

bool app_command(const std::string &text)
{
    LogPrint(LOG_TIME, "app_command: >%s<\n", text.c_str());
    const std::vector<std::string> words = gen_argv(text);
    if (words.empty())
        return true;
    const auto send = [](const std::string &signal, const char *its_message) {
        const bool is_heard = signal_hook_hears(signal.c_str());
        signal_hook_send(signal.c_str(), its_message, SIGNAL_FROM_OUTSIDE);
        return is_heard;
    };
    if (words.size() < 3)
        return send(words[0], words.size() == 2 ? words[1].c_str() : nullptr);
    // As the address line of a browser has it: http send-signal signal-x&a=1&b=2
    const size_t end = words[2].find('&');
    const std::string name = words[2].substr(0, end);
    const std::string message = end == std::string::npos ? "" : words[2].substr(end + 1);
    if (words[0] == "http" && words[1] == "send-signal")
        return send(name, message.c_str());
    if (words[0] == "http" && words[1] == "script-remote")
        return signal_hook_script_remote(name.c_str(), message.c_str()) != 0;
    LogPrint(LOG_TIME, "app_command: ERROR: more words than a signal and its message\n");
    return false;
}
