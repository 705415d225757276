/*
 * Turns commands into text: one as a statement of a hotkey program, or a list as attributes of a
 * layout item. A list with a program is quoted twice, first for the program's statements and then
 * for the script's strings around them.
 */
#include "script/hotkey_cmd_list.h"

#include "foundation/clv_lex.h"

namespace
{

// Texts of programs know two escapes, and end with their line. Messages have another way to write line ends.
std::string quoted(std::string_view text, bool is_message)
{
    std::string out = "\"";
    // In a message, a line feed between a and b gives "a%0Ab"; in other texts it gives "a b".
    for (char c : text)
        if (c == '\n' || c == '\r')
            out += !is_message ? " " : c == '\n' ? "%0A" : "%0D";
        else
            (out += c == '"' || c == '\\' ? "\\" : "") += c;
    return out + '"';
}

// A lone quote mark is front and back at once, hence the size.
bool is_quoted(std::string_view text) { return text.size() > 1 && text.front() == '"' && text.back() == '"'; }

} // namespace

std::string hotkey_cmd_print(const hotkey_cmd &command)
{
    const std::string &argument = command.argument;
    // A pause text that brings its own quotes is not quoted again.
    const bool is_signal = command.typ == CMD_SIGNAL,
               is_text = command.typ == CMD_PAUSE && !is_quoted(argument);
    std::string text = is_signal ? "signal " + quoted(command.command, false) : command.command;
    if (!argument.empty())
        text += " " + (is_signal || is_text ? quoted(argument, is_signal) : argument);
    return text + ";";
}

std::string hotkey_cmd_list_print(const std::vector<hotkey_cmd> &commands)
{
    const std::string indent(18, ' '), below(29, ' ');
    if (commands.empty())
        return {};
    if (commands.size() == 1 && commands[0].typ == CMD_SIGNAL) {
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
    // The strings follow one another without a semicolon and so make up one value; the empty one
    // at the end closes it.
    std::string text =
        indent + "signal     = \"signal-state-job-ready-viewer\";\n" + indent + "signal_prg = \"\"\n";
    for (const hotkey_cmd &command : commands)
        text += below + '"' + lex_esc_str(hotkey_cmd_print(command)) + "\"\n";
    return text + below + "\"\";\n";
}
