#pragma once

#include "script/signal_call.h"

#include <optional>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

// What a window does for others, as a table: the signal, what may run beside it (activity_kind), and the
// function, which takes the call or nothing, and gives a result or nothing, which is 0. Who names nothing
// that may run beside it is refused while anything does, and the user is told: nobody changes a job in the
// middle of a scan because a row was forgotten. A command of a hotkey program or a script runs beside its
// own. One that another program gives runs beside a scan into the job only with BESIDE_ANYTHING.
//
//     kvn_script_signal_listen(self, {{"signal-kvn-job-load", [this](const script_signal_call &call) {
//                                          return load(call.message);
//                                      }},
//                                     {"signal-kvn-about", BESIDE_ANYTHING, [this] { about(); }}});

inline constexpr unsigned BESIDE_ANYTHING = ~0u;
// A command that looks for the right moment itself. Unlike news it has to wait for a login.
inline constexpr unsigned FINDS_ITS_MOMENT = BESIDE_ANYTHING >> 1;

using signal_guard = std::function<std::optional<int>(const script_signal_call &call)>;

struct signal_command {
    template <class Act>
    signal_command(std::string name, Act act) : signal_command(std::move(name), 0, std::move(act))
    {
    }
    template <class Act>
    signal_command(std::string name, unsigned may_run, Act act)
        : signal(std::move(name)), beside(may_run), handler(to_handler(std::move(act)))
    {
    }

    // With a condition of its own: nothing, or the result in place of the command's.
    template <class Act>
    signal_command(std::string name, signal_guard guard, Act act)
        : signal_command(std::move(name), [guard = std::move(guard),
                                           run = to_handler(std::move(act))](const script_signal_call &call) {
              const std::optional<int> refused = guard(call);
              return refused ? *refused : run(call);
          })
    {
    }

    std::string signal; // empty: a layout that leaves it out
    unsigned beside;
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

// Why a command cannot run now; empty: it can. What ends by itself soon, such as a page that is being
// turned or a scan that was stopped, is waited for, while the windows live on: look again whether yours is
// still there.
std::string signal_wait_for_turn(unsigned beside);

// For a command that its sender has sent wrongly, such as without its message: the reason for who writes
// scripts, in the log and with `kvn-remote`. No window bothers the user with it. Gives 1.
int signal_fails(const char *why);

struct signal_scope {
    const void *owner = nullptr; // the layout script whose own sends are meant
    const char *group = nullptr;
    std::function<void(const char *why)> refuse = {}; // tells the user; else the newest status line does
};
// The commands go with the widget. Without one they stay as long as the program. Those for a "placeholder"
// can also be sent as "place-holder".
void kvn_script_signal_listen(GtkWidget *widget, std::vector<signal_command> commands,
                              const signal_scope &scope = {});
// The same for news, such as "signal-kvn-job-changed": they are heard whatever runs.
void kvn_script_signal_follow(GtkWidget *widget, std::vector<signal_command> news,
                              const signal_scope &scope = {});
