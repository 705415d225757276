#pragma once

#include "platform/errand.h"

#include <functional>
#include <stop_token>
#include <string>
#include <vector>

// How code without windows speaks to the user and waits for the answer. Programs with windows put theirs in
// place once GTK runs. Until then, and in console programs, a message goes to standard error, and a question
// is answered with no.
struct user_talk_hooks {
    std::function<void(const char *text)> message;             // returns when it has been read
    std::function<bool(const char *text, bool otherwise)> ask; // yes or no; `otherwise` is the default button
    std::function<void()> look = {}; // the environment names its theme and icons, perhaps others than before
    std::function<bool(const std::function<void(const std::stop_token &stop)> &work)> wait = {};
};
void user_talk_set(user_talk_hooks hooks);

void user_message(const char *text);
// Work that may take long: the windows are drawn meanwhile, and Escape asks it to stop. False: it was
// stopped.
bool user_wait(const std::function<void(const std::stop_token &stop)> &work);

// Collects the messages that its thread has for the user, instead of showing them, for as long as it lives:
// its owner shows them where the user looks.
class user_messages_kept
{
public:
    user_messages_kept();
    ~user_messages_kept();
    user_messages_kept(const user_messages_kept &) = delete;
    user_messages_kept &operator=(const user_messages_kept &) = delete;

    // For who shows messages himself: true when nobody has to read this one, or nobody may be here who does.
    static bool keep(const char *text);

    std::vector<std::string> texts;

private:
    const errand_ptr its_;
    const errand_turn turn_;
};

bool user_ask(const char *text, bool otherwise);
void user_look_changed();
