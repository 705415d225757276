#pragma once

#include "script/script_signal.h"

#include <optional>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

// What a window does for others, as a table: the signal, a guard where not every moment is right, and the
// function. It takes the call or nothing, and gives a result or nothing, which is 0.
//
//     const signal_guard idle = [this](const script_signal_call &call) -> std::optional<int> {
//         if (refuses(call.origin)) // and tells the user
//             return 0;
//         return {};
//     };
//     kvn_script_signal_listen(self, {{"signal-kvn-about", [this] { about(); }},
//                                     {"signal-kvn-help", idle, [this] { help(); }},
//                                     {"signal-kvn-job-load", idle, [this](const script_signal_call &call) {
//                                          return load(call.message);
//                                      }}});

// Empty: go on. Else the command does not run, and that is its result.
using signal_guard = std::function<std::optional<int>(const script_signal_call &call)>;

// For commands that nothing may run beside: a hotkey program, or a scan. `tell` says why not.
signal_guard signal_when_free(std::function<bool()> scans, std::function<void(const char *why)> tell);

struct signal_command {
    template <class Act>
    signal_command(std::string name, Act act) : signal(std::move(name)), handler(to_handler(std::move(act)))
    {
    }
    template <class Act>
    signal_command(std::string name, signal_guard guard, Act act)
        : signal(std::move(name)),
          handler(
              [guard = std::move(guard), run = to_handler(std::move(act))](const script_signal_call &call) {
                  const std::optional<int> refused = guard(call);
                  return refused ? *refused : run(call);
              })
    {
    }

    std::string signal; // empty: a layout that leaves it out
    kvn_script_signal_func handler;

private:
    template <class Act>
    static kvn_script_signal_func to_handler(Act act)
    {
        return [act = std::move(act)](const script_signal_call &call) {
            const auto run = [&] {
                if constexpr (std::is_invocable_v<const Act &, const script_signal_call &>)
                    return act(call);
                else
                    return act();
            };
            if constexpr (std::is_void_v<decltype(run())>)
                return run(), 0;
            else
                return run();
        };
    }
};

struct signal_scope {
    const void *owner = nullptr; // the layout script whose own sends are meant
    const char *group = nullptr;
};
// The commands go with the widget. Without one they stay as long as the program. Those for a "placeholder"
// can also be sent as "place-holder".
void kvn_script_signal_listen(GtkWidget *widget, std::vector<signal_command> commands,
                              const signal_scope &scope = {});
