#include "script/signal_program.h"

#include "foundation/log.h"

#include <utility>

namespace
{

signal_program_hooks interpreter;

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
