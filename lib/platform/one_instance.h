#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

// At most one process of a user holds a name, such as that of a program. Other processes of this user, and
// nobody else, can hand it texts. The names are sockets in the user's runtime folder.
class one_instance
{
public:
    enum result { HELD, HELD_BY_ANOTHER, NOT_POSSIBLE }; // errno tells why not

    // A process that has handed over a text, and waits for what comes of it.
    struct sender {
        int process;
        std::function<void(const std::string &answer)> go_on; // for a receiver that gives no answer yet
    };
    // What comes of a text; empty: `go_on` tells it later. Runs on the thread that serves the default GLib
    // main context, also while an earlier text still runs a main loop of its own.
    using receiver = std::function<std::string(const std::string &text, const sender &from)>;

    one_instance() = default;
    ~one_instance() { release(); }
    one_instance(const one_instance &) = delete;
    one_instance &operator=(const one_instance &) = delete;

    // One attempt, never a wait. A killed holder leaves nothing that keeps the next one out.
    result take(const std::string &name, receiver receive);
    void release();

private:
    int fd_ = -1;
    unsigned source_ = 0; // of GLib
    std::string path_;
    std::shared_ptr<receiver> receive_;
};

// Waits for what the holder of the name makes of the text. Nothing: nobody holds it, or the holder ended
// before it answered.
std::optional<std::string> one_instance_ask(const std::string &name, const std::string &text);
// The same, but a holder that is busy for longer than a second is left to it. False: nobody has taken the
// text.
bool one_instance_tell(const std::string &name, const std::string &text);
