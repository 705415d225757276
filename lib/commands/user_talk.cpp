/*
 * Passes messages, questions and waits to the hooks of the windows. Without them a text goes to
 * stderr, a question is answered with no, and work runs at once on the calling thread. A
 * user_messages_kept puts a changed copy of the current errand in its place, through which
 * user_message finds where to collect.
 */
#include "commands/user_talk.h"

#include "commands/errand.h"
#include "foundation/log.h"

#include <cstdio>
#include <utility>

namespace
{

user_talk_hooks windows;

errand_ptr kept_in(std::vector<std::string> &texts)
{
    const errand_ptr now = errand_now();
    // A copy, so the errand outside keeps its own `kept` and `keeper`.
    const auto its = now ? std::make_shared<errand>(*now) : std::make_shared<errand>();
    its->kept = &texts;
    its->keeper = std::this_thread::get_id();
    return its;
}

} // namespace

void user_talk_set(user_talk_hooks hooks) { windows = std::move(hooks); }

bool user_wait(const std::function<void(const std::stop_token &stop)> &work)
{
    if (windows.wait)
        return windows.wait(work);
    work({});
    return true;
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

user_messages_kept::user_messages_kept() : its_(kept_in(texts)), turn_(its_) {}
user_messages_kept::~user_messages_kept() { its_->kept = nullptr; } // what it has left to others goes on

bool user_messages_kept::keep(const char *text)
{
    const errand_ptr now = errand_now();
    const std::thread::id nobody, here = std::this_thread::get_id();
    if (!now || (now->keeper != nobody && now->keeper != here)) // the windows come back here on that thread
        return false;
    // Only neighbours are compared: a, a, b, a is kept as a, b, a.
    if (now->kept && (now->kept->empty() || now->kept->back() != text)) // a line and a window have the same
        now->kept->emplace_back(text);
    return now->kept || now->is_unattended;
}

bool user_ask(const char *text, bool otherwise) { return windows.ask && windows.ask(text, otherwise); }

void user_look_changed()
{
    if (windows.look)
        windows.look();
}
