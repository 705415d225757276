#pragma once

#include <memory>

// For whom a thread works just now: another program, a hotkey program or a script. commands/errand.h tells
// what is known of that. What a thread gives to others (gui_call, gui_post, a worker) is done for the same
// one.
struct errand;
using errand_ptr = std::shared_ptr<errand>; // null: the person in front of the screen

// What comes up in a main loop below, while something waits for an answer, is that person's own doing.
errand_ptr errand_now();

// As long as this lives, its thread works for that one.
class errand_turn
{
public:
    explicit errand_turn(errand_ptr whose);
    ~errand_turn();
    errand_turn(const errand_turn &) = delete;
    errand_turn &operator=(const errand_turn &) = delete;

    static const errand_turn *innermost(); // of this thread, also while it waits in a main loop; null: none
    const errand_turn *outer() const { return outer_; }
    const errand_ptr &whose() const { return whose_; }
    bool is_now() const; // no main loop runs below it

private:
    const errand_ptr whose_;
    const int depth_; // of the main loops
    const errand_turn *const outer_;
};
