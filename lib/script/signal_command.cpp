#include "script/signal_command.h"

#include "commands/activity.h"
#include "commands/user_talk.h"
#include "dialog/wait_for.h"
#include "foundation/log.h"
#include "script/script_signal.h"

#include <cstring>

void kvn_script_signal_listen(GtkWidget *widget, std::vector<signal_command> commands,
                              const signal_scope &scope)
{
    if (widget)
        kvn_script_signal_end_with(widget);
    for (const signal_command &command : commands) {
        const auto listen = [&](const std::string &signal) {
            kvn_script_signal_add(scope.owner, widget, scope.group, signal.c_str(), command.handler, nullptr,
                                  {command.beside, scope.refuse});
        };
        if (!command.signal.empty())
            listen(command.signal);
        if (const size_t at = command.signal.find("placeholder"); at != std::string::npos)
            listen(std::string(command.signal).insert(at + strlen("place"), "-"));
    }
}

void kvn_script_signal_follow(GtkWidget *widget, std::vector<signal_command> news, const signal_scope &scope)
{
    for (signal_command &each : news)
        each.beside = BESIDE_ANYTHING;
    kvn_script_signal_listen(widget, std::move(news), scope);
}

int signal_fails(const char *why)
{
    LogPrint(LOG_TIME, "Signal: %s\n", why);
    user_messages_kept::keep(why);
    return 1;
}

std::string signal_wait_for_turn(unsigned beside)
{
    constexpr std::chrono::seconds MOMENT{1}, LAST_PAGE{20};
    const auto is_decided = [beside] { // or something goes on that was stopped
        const unsigned may_be_brief = activities_ending() | ACTIVE_PAGES | ACTIVE_PUTTING | ACTIVE_LOADING;
        return activity_refusal(beside).empty() || !activity_refusal(beside | may_be_brief).empty();
    };
    if (is_decided())
        return activity_refusal(beside);
    const bool is_ending = activity_refusal(beside | activities_ending()).empty();
    wait_for([is_decided, patience = is_ending ? LAST_PAGE : MOMENT](const std::stop_token &stop) {
        activity_wait(is_decided, stop, patience);
    });
    return activity_refusal(beside);
}
