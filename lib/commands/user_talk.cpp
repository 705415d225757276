#include "commands/user_talk.h"

#include "foundation/log.h"

#include <cstdio>
#include <glib.h>
#include <utility>

namespace
{

user_talk_hooks windows;
thread_local user_messages_kept *keeper; // null: the user reads them

} // namespace

void user_talk_set(user_talk_hooks hooks) { windows = std::move(hooks); }

void user_wait(const std::function<void(const std::stop_token &stop)> &work)
{
    windows.wait ? windows.wait(work) : work({});
}

void user_message(const char *text)
{
    LogPrint(LOG_TIME, "%s\n", text);
    if (user_messages_kept::keep(text))
        return;
    if (windows.message)
        windows.message(text);
    else
        fprintf(stderr, "%s\n", text);
}

user_messages_kept::user_messages_kept() : outer_(std::exchange(keeper, this)), depth_(g_main_depth()) {}
user_messages_kept::~user_messages_kept() { keeper = outer_; }

bool user_messages_kept::keep(const char *text)
{
    if (!keeper || keeper->depth_ != g_main_depth())
        return false;
    if (keeper->texts.empty() || keeper->texts.back() != text) // a line and a window have the same
        keeper->texts.emplace_back(text);
    return true;
}

bool user_ask(const char *text, bool otherwise) { return windows.ask && windows.ask(text, otherwise); }

void user_look_changed()
{
    if (windows.look)
        windows.look();
}
