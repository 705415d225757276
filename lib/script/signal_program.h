#pragma once

#include "commands/user_talk.h"

#include <functional>
#include <memory>
#include <optional>
#include <vector>

// Buttons and keys can run a hotkey program, a text such as `signal "signal-kvn-single-scan"; wait
// scan_ready;`. The interpreter sets this; without one the program is refused with a log line.
struct signal_program_hooks {
    std::function<int(const char *program)> run; // 0: started; one that runs is stopped first
    std::function<void()> stop;
};
void signal_program_set(signal_program_hooks hooks);
int signal_program_run(const char *program);
void signal_program_stop();

// A hotkey program or a script, as long as it runs. What it has begun by signals and never ended would keep
// everybody else waiting, so that ends with it.
class program_life
{
public:
    explicit program_life(bool unattended = false) : is_unattended(unattended) {}
    ~program_life();
    program_life(const program_life &) = delete;
    program_life &operator=(const program_life &) = delete;

    void at_end(std::function<void()> work); // for handlers of its signals; runs on the GUI thread

    const bool is_unattended; // another program has started it: nobody may be there who closes messages

private:
    std::vector<std::function<void()>> left_;
};
// Whose signals and calls this thread sends and carries out. Null: those of a person, or of another process.
std::shared_ptr<program_life> program_now();
// What this thread carries out has been sent by another program, or by a script that one has started.
bool is_unattended();
class program_turn
{
public:
    explicit program_turn(std::shared_ptr<program_life> whose);
    ~program_turn();
    program_turn(const program_turn &) = delete;
    program_turn &operator=(const program_turn &) = delete;

private:
    std::shared_ptr<program_life> before_;
    int depth_before_;
    std::optional<user_messages_kept> told_; // in the status line and the log alone
};

// For the GUI thread: what its commands and messages are there is this thread's program's.
template <class Work>
auto of_this_program(Work work)
{
    return [work = std::move(work), program = program_now()] {
        const program_turn turn(program);
        return work();
    };
}
