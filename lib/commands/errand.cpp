/*
 * Makes the errand for a program, and answers from the errand of the moment on whose behalf the
 * code runs.
 */
#include "commands/errand.h"

#include "platform/gui_call.h"

#include <utility>

program_life::~program_life()
{
    for (auto &work : left_)
        gui_post(std::move(work));
}

void program_life::at_end(std::function<void()> work) { left_.push_back(std::move(work)); }

errand_ptr errand_of_program()
{
    return std::make_shared<errand>(
        errand{.program = std::make_shared<program_life>(), .is_unattended = is_unattended()});
}

std::shared_ptr<program_life> program_now()
{
    const errand_ptr now = errand_now();
    return now ? now->program : nullptr;
}

bool is_unattended()
{
    const errand_ptr now = errand_now();
    return now && now->is_unattended;
}

bool program_waits()
{
    // The innermost turn may be a single command without a program, inside one that has it, so all
    // turns outward are looked at.
    for (const errand_turn *turn = errand_turn::innermost(); turn; turn = turn->outer())
        if (turn->whose() && turn->whose()->program)
            return true;
    return false;
}
