#include "script/signal_command.h"

void kvn_script_signal_listen(GtkWidget *widget, std::vector<signal_command> commands,
                              const signal_scope &scope)
{
    if (widget)
        kvn_script_signal_end_with(widget);
    for (signal_command &command : commands)
        if (!command.signal.empty())
            kvn_script_signal_add(scope.owner, widget, scope.group, command.signal.c_str(),
                                  std::move(command.handler));
}
