#include "script/hotkey_cmd_list.h"

#include "foundation/clv_lex.h"

namespace
{

std::string statement(const hotkey_cmd &command)
{
    std::string text;
    if (command.is_signal) {
        text = "signal";
        lex_write_strh(text, command.command);
        if (!command.argument.empty())
            lex_write_strh(text, command.argument);
    } else {
        text = command.command;
        if (!command.argument.empty())
            text += " " + command.argument;
    }
    return text + ";";
}

} // namespace

std::string hotkey_cmd_list_print(const std::vector<hotkey_cmd> &commands)
{
    const std::string indent(18, ' '), below(29, ' ');
    if (commands.empty())
        return {};
    if (commands.size() == 1 && commands[0].is_signal) {
        std::string text = indent + "signal      =";
        lex_write_strh(text, commands[0].command);
        text += ";\n";
        if (!commands[0].argument.empty()) {
            text += indent + "msg         =";
            lex_write_strh(text, commands[0].argument);
            text += ";\n";
        }
        return text;
    }
    std::string text =
        indent + "signal     = \"signal-state-job-ready-viewer\";\n" + indent + "signal_prg = \"\"\n";
    for (const hotkey_cmd &command : commands)
        text += below + '"' + lex_esc_str(statement(command)) + "\"\n";
    return text + below + "\"\";\n";
}
