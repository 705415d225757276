#pragma once

#include "platform/errand.h"

#include <functional>
#include <string>
#include <thread>
#include <vector>

// What is done for somebody else than the person in front of the screen: a command that another program
// sends, or all that a hotkey program or a script does.
//
//     const errand_turn turn(errand_of_program());
//
// It goes along to other threads and back. Whoever wants to ask or tell something need not look here:
// messages and questions do (dialog/clv_ask.h).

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

struct errand {
    std::shared_ptr<program_life> program = {}; // null: a single command
    bool is_unattended = false; // another program has begun it: nobody may be here who reads or answers
    int sender = 0;             // the process that has sent the command, and waits for it
    std::function<void(const std::string &error)> end = {}; // lets that go on, where
    std::shared_ptr<bool> ends_later = {};                  // this says that no answer comes before
    std::vector<std::string> *kept = nullptr;               // its messages; null: nobody collects them
    std::thread::id keeper = {};                            // the thread that does
};

errand_ptr errand_of_program();              // begun by what runs now
std::shared_ptr<program_life> program_now(); // null: none of its commands is carried out
bool is_unattended();
// Some program waits for what the person does in the window that is open.
bool program_waits();
