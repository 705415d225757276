#include "config/user_talk.h"

#include "foundation/log.h"

#include <cstdio>
#include <utility>

namespace
{

user_talk_hooks windows;
thread_local user_messages_kept *keeper; // null: the user reads them

} // namespace

void user_talk_set(user_talk_hooks hooks) { windows = std::move(hooks); }

void user_message(const char *text)
{
    LogPrint(LOG_TIME, "%s\n", text);
    if (keeper)
        keeper->texts.emplace_back(text);
    else if (windows.message)
        windows.message(text);
    else
        fprintf(stderr, "%s\n", text);
}

user_messages_kept::user_messages_kept() : outer_(std::exchange(keeper, this)) {}
user_messages_kept::~user_messages_kept() { keeper = outer_; }

bool user_ask(const char *text, bool otherwise) { return windows.ask && windows.ask(text, otherwise); }

void user_look_changed()
{
    if (windows.look)
        windows.look();
}
