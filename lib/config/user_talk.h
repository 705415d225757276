#pragma once

#include <functional>

// How code without windows speaks to the user and waits for the answer. Programs with windows put theirs in
// place once GTK runs. Until then, and in console programs, a message goes to standard error, and a question
// is answered with no.
struct user_talk_hooks {
    std::function<void(const char *text)> message;             // returns when it has been read
    std::function<bool(const char *text, bool otherwise)> ask; // yes or no; `otherwise` is the default button
    std::function<void()> look = {}; // the environment names its theme and icons, perhaps others than before
};
void user_talk_set(user_talk_hooks hooks);

void user_message(const char *text);
bool user_ask(const char *text, bool otherwise);
void user_look_changed();
