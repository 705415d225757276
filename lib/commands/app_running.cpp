#include "commands/app_running.h"

#include "commands/activity.h"
#include "commands/errand.h"
#include "commands/signal_hook.h"
#include "commands/user_talk.h"
#include "foundation/app_signal.h"
#include "foundation/clv_args.h"
#include "foundation/log.h"
#include "platform/one_instance.h"

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <glib.h>
#include <map>
#include <thread>
#include <utility>

namespace
{

// What one program hands another: the first word, or the second one with a command text behind it, or the
// third one with what it was told of the scan that its command has begun.
constexpr std::string_view RAISE = "raise", COMMAND = "command ", SCAN = "scan ";

std::map<std::string, one_instance> held;                  // the names of this program
std::map<std::string, std::function<void()>> raise_window; // "": for names without one of their own

// The answer to a command is its result, and behind that what the user was told.
constexpr int COME_AGAIN = 4, // in a moment: something ends first that nobody has to wait for here
    SCAN_BEGUN = 5;           // ask what comes of it
std::string answer(int result, const std::vector<std::string> &told = {})
{
    std::string text = std::to_string(result) + ' ';
    for (const std::string &each : told)
        text += (&each == told.data() ? "" : "\n") + each;
    if (result != COMMAND_DONE && result != COME_AGAIN && result != SCAN_BEGUN)
        LogPrint(LOG_TIME, "app_command: answer >%s<\n", text.c_str());
    return text;
}

// It was done. Who scans wants to know whether the page comes, or the first sheet of a batch. `scans`: that
// had begun before.
std::string answer_done(unsigned scans)
{
    const unsigned last = activity_scans();
    return last == scans ? answer(COMMAND_DONE) : answer(SCAN_BEGUN, {std::to_string(last)});
}

std::string answer_scan(const std::string &number) // as above
{
    const auto its = static_cast<unsigned>(strtoul(number.c_str(), nullptr, 10));
    if (activity_scans() == its && activities() & ACTIVE_ANY_SCAN)
        return answer(activity_is_single_scan() || activity_scan_begins() ? COME_AGAIN : int{COMMAND_DONE});
    if (activity_scans() == its && !activity_next_step()) // its bar codes are being read
        return answer(COME_AGAIN);
    const auto trouble = activity_scan_failure(its);
    return trouble ? answer(COMMAND_FAILED, {"the page has not come", *trouble}) : answer(COMMAND_DONE);
}

std::string send(const std::string &signal, const char *message)
{
    if (signal_hook_has_to_wait(signal.c_str()))
        return answer(COME_AGAIN);
    LogPrint(LOG_TIME, "app_command: >%s< >%s<\n", signal.c_str(), message ? message : "");
    const bool is_heard = signal_hook_hears(signal.c_str());
    const unsigned scans = activity_scans();
    const user_messages_kept told; // nobody may be here who reads them
    const int result = signal_hook_send(signal.c_str(), message, SIGNAL_FROM_OUTSIDE);
    return !is_heard     ? answer(COMMAND_NOT_HEARD)
           : result == 0 ? answer_done(scans)
                         : answer(COMMAND_FAILED, told.texts);
}

std::string press(const std::string &button, const char *message)
{
    const unsigned scans = activity_scans();
    const user_messages_kept told;
    switch (signal_hook_script_remote(button.c_str(), message)) {
    case REMOTE_PRESSED: return answer_done(scans);
    case REMOTE_FAILED: return answer(COMMAND_FAILED, told.texts);
    default: return answer(signal_hook_has_to_wait(nullptr) ? COME_AGAIN : int{COMMAND_NOT_HEARD});
    }
}

std::string command(const std::string &text)
{
    const std::vector<std::string> words = gen_argv(text);
    if (words.empty())
        return answer(COMMAND_NOT_HEARD);
    if (words.size() < 3)
        return send(words[0], words.size() == 2 ? words[1].c_str() : nullptr);
    // As the address line of a browser has it: http send-signal signal-x&a=1&b=2
    const size_t end = words[2].find('&');
    const std::string name = words[2].substr(0, end);
    const std::string message = end == std::string::npos ? "" : words[2].substr(end + 1);
    if (words[0] == "http" && words[1] == "send-signal")
        return send(name, message.c_str());
    if (words[0] == "http" && words[1] == "script-remote")
        return press(name, message.c_str());
    LogPrint(LOG_TIME, "app_command: ERROR: more words than a signal and its message\n");
    return answer(COMMAND_NOT_HEARD);
}

std::string receive(const std::string &name, const std::string &text, const one_instance::sender &from)
{
    auto window = raise_window.find(name);
    if (window == raise_window.end())
        window = raise_window.find("");
    if (window == raise_window.end()) { // the program still asks something: nobody there would hear a command
        LogPrint(LOG_TIME, "app_running: no window yet for >%s<\n", text.c_str());
        return answer(COMMAND_NO_WINDOW);
    }
    if (text.starts_with(COMMAND)) {
        const auto end = [go_on = from.go_on](const std::string &error) {
            go_on(error.empty() ? answer(COMMAND_DONE) : answer(COMMAND_FAILED, {error}));
        };
        const auto ends_later = std::make_shared<bool>(false);
        const errand_turn turn(std::make_shared<errand>(
            errand{.is_unattended = true, .sender = from.process, .end = end, .ends_later = ends_later}));
        const std::string now = command(text.substr(COMMAND.size()));
        return *ends_later ? "" : now;
    }
    if (text.starts_with(SCAN))
        return answer_scan(text.substr(SCAN.size()));
    if (text == RAISE && window->second)
        window->second();
    return answer(COMMAND_DONE);
}

void end_session()
{
    LogPrint(LOG_TIME, "end session: close kvn\n");
    signal_hook_send("signal-kvn-exit", "quick", SIGNAL_FROM_PROGRAM);
}

} // namespace

bool app_running(const char *name, bool raise)
{
    if (held.contains(name))
        return false;
    const auto take = [name] { return held[name].take(name, std::bind_front(receive, std::string(name))); };
    one_instance::result result = take();
    // One that has just crashed takes a moment to go, and somebody may start it again within that.
    for (int left = 20; raise && result == one_instance::HELD_BY_ANOTHER && left > 0; --left) {
        LogPrint(LOG_TIME, "app_running: %s is running\n", name);
        if (one_instance_tell(name, std::string(RAISE)))
            break;
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        result = take();
    }
    switch (result) {
    case one_instance::HELD: return false;
    case one_instance::HELD_BY_ANOTHER: held.erase(name); return true;
    default:
        // Better a second one, or one that cannot be commanded, than none.
        clv_error((std::string("app_running: ") + name + " cannot listen: " + strerror(errno)).c_str());
        held.erase(name);
        return false;
    }
}

void app_running_end() { held.clear(); }

void app_running_set_raise(std::function<void()> raise, const char *name)
{
    app_end_on_signal(end_session);
    raise_window[name] = std::move(raise);
}

int app_command_sender()
{
    const errand_ptr now = errand_now();
    return now ? now->sender : 0;
}

std::function<void(const std::string &error)> app_command_end()
{
    const errand_ptr now = errand_now();
    if (!now || !now->end)
        return nullptr;
    *now->ends_later = true;
    return now->end;
}

int app_command_send(const char *name, const std::string &text, std::string *why)
{
    constexpr std::chrono::milliseconds MOMENT{20};
    for (std::string question = std::string(COMMAND) + text;; std::this_thread::sleep_for(MOMENT)) {
        const auto came = one_instance_ask(name, question);
        if (!came)
            return COMMAND_NO_PROGRAM;
        const int result = atoi(came->c_str());
        const std::string told = came->substr(came->find(' ') + 1);
        if (why)
            *why = told;
        if (result == SCAN_BEGUN)
            question = std::string(SCAN) + told;
        else if (result != COME_AGAIN)
            return result;
    }
}
