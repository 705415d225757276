#include "script/signal_program.h"

#include "commands/app_running.h"
#include "foundation/log.h"
#include "platform/gui_call.h"

#include <glib.h>
#include <utility>

namespace
{

signal_program_hooks interpreter;
// What comes up in a main loop below, while its signal asks somebody, is not the program's.
struct turn {
    std::shared_ptr<program_life> whose;
    int depth = 0; // of the main loops
};
thread_local turn now;

} // namespace

void signal_program_set(signal_program_hooks hooks) { interpreter = std::move(hooks); }

int signal_program_run(const char *program)
{
    if (interpreter.run)
        return interpreter.run(program);
    LogPrint(LOG_TIME, "No interpreter for the hotkey program >%s<\n", program);
    return 1;
}

void signal_program_stop()
{
    if (interpreter.stop)
        interpreter.stop();
}

// ---- what ends with a program ----

program_life::~program_life()
{
    for (auto &work : left_)
        gui_post(std::move(work));
}

void program_life::at_end(std::function<void()> work) { left_.push_back(std::move(work)); }

std::shared_ptr<program_life> program_now() { return now.depth == g_main_depth() ? now.whose : nullptr; }

bool is_unattended()
{
    const auto program = program_now();
    return program ? program->is_unattended : app_command_sender().has_value();
}

program_turn::program_turn(std::shared_ptr<program_life> whose)
    : before_(std::exchange(now.whose, std::move(whose))),
      depth_before_(std::exchange(now.depth, g_main_depth()))
{
    if (now.whose && now.whose->is_unattended)
        told_.emplace();
}
program_turn::~program_turn() { now = {std::move(before_), depth_before_}; }
