#include "config/user_talk.h"

#include "foundation/log.h"

#include <cstdio>

namespace
{

user_talk_hooks windows;

}

void user_talk_set(user_talk_hooks hooks) { windows = std::move(hooks); }

void user_message(const char *text)
{
    LogPrint(LOG_TIME, "%s\n", text);
    if (windows.message)
        windows.message(text);
    else
        fprintf(stderr, "%s\n", text);
}

bool user_ask(const char *text, bool otherwise) { return windows.ask && windows.ask(text, otherwise); }

void user_look_changed()
{
    if (windows.look)
        windows.look();
}
