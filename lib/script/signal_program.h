#pragma once

#include <functional>
#include <memory>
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
    program_life() = default;
    ~program_life();
    program_life(const program_life &) = delete;
    program_life &operator=(const program_life &) = delete;

    void at_end(std::function<void()> work); // for handlers of its signals; runs on the GUI thread

private:
    std::vector<std::function<void()>> left_;
};
// Whose signals this thread sends and carries out. Null: those of a person, or of another process.
std::shared_ptr<program_life> program_now();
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
};
