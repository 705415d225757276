/*
 * Compiles the text of a hotkey program into a flat vector of instructions, and turns commands
 * back into indented text. The parser adds one instruction for each statement and puts a TRY of
 * its own in front and a CATCH and an EXIT behind. pair_blocks() then fills in where loops and
 * blocks lead, as indices into that vector. Nothing may be inserted or removed after that, or the
 * indices point elsewhere.
 */
#include "hotkeys/signal_hotkey.h"

#include "foundation/log.h"
#include "foundation/name_table.h"

#include <algorithm>
#include <cstdlib>

namespace
{

using cmd = signal_hotkey_cmd;

constexpr int FIRST = 20000; // keywords are numbered in the order of the codes, from SIGNAL on
constexpr name_id KEYWORDS[] = {
    {"signal", FIRST + cmd::SIGNAL},
    {"pause", FIRST + cmd::PAUSE},
    {"repeat", FIRST + cmd::REPEAT},
    {"until", FIRST + cmd::UNTIL},
    {"try", FIRST + cmd::TRY},
    {"catch", FIRST + cmd::CATCH},
    {"catch_break", FIRST + cmd::CATCH_BREAK},
    {"interuptable", FIRST + cmd::INTERUPTABLE},
};

// The standard lexer has ended a text at its first quote. After an odd number of backslashes it goes on.
int read_token(clv_lex &lex)
{
    const int id = clv_get_token(lex);
    if (id != LEX_STRING)
        return id;
    std::string &text = lex.working.text;
    const auto escapes_quote = [&] {
        // Counts the backslashes at the end. One means that the quote belongs to the text; two
        // stand for a single backslash, and the quote does end the text.
        const size_t before = text.find_last_not_of('\\');
        return (text.size() - (before == std::string::npos ? 0 : before + 1)) % 2 == 1;
    };
    // The next quote may be escaped as well, so the test is repeated after each piece.
    while (escapes_quote()) {
        text += '"';
        for (int c; (c = clv_lex_buf_next_char(*lex.buf)) != '"';) {
            if (c < 0 || c == '\n')
                return LEX_STRING_NOT_CLOSED;
            text += static_cast<char>(c);
        }
    }
    // Unescapes in place; `to` never overtakes `at`, so nothing is overwritten before it is read.
    // C:\temp\"x\" becomes C:\temp"x": the backslash before the t stays.
    size_t to = 0;
    for (size_t at = 0; at < text.size(); ++at) {
        if (text[at] == '\\' && at + 1 < text.size() && (text[at + 1] == '"' || text[at + 1] == '\\'))
            ++at;
        text[to++] = text[at];
    }
    text.resize(to);
    return id;
}

std::string take_text(clv_lex &lex, bool or_word)
{
    // Only looks ahead at first, so that a token which is no argument is left for the next
    // statement.
    const int next = clv_token_look_ahead(lex).id;
    return next == LEX_STRING || (or_word && next == LEX_ID) ? clv_next_token(lex).text : std::string();
}

// Recordings of before have a catch behind each page that was scanned, although nobody had stopped anything:
// whoever ends such a program does not want the rest of it, which may delete a page.
bool is_recorded_end(const cmd &scan)
{
    const auto says = [&scan](const char *word) { return scan.text.find(word) != std::string::npos; };
    // "signal-kvn-single-scan" counts as such an end; a name that also contains "batch" or "stop"
    // does not.
    return scan.cmd == cmd::SIGNAL && says("scan") && !says("batch") && !says("stop");
}

// Loops and protected blocks: who belongs to whom.
bool pair_blocks(std::vector<cmd> &cmds)
{
    // Indices of the loops and blocks still open, the innermost last, so that an end is joined to
    // the nearest start.
    std::vector<int> repeats, tries;
    for (int i = 0; i < static_cast<int>(cmds.size()); ++i) {
        cmd &now = cmds[static_cast<size_t>(i)];
        if (now.cmd == cmd::REPEAT) {
            repeats.push_back(i);
        } else if (now.cmd == cmd::UNTIL) {
            if (repeats.empty()) {
                LogPrint(LOG_TIME, "Hotkey program: ERROR: until without repeat\n");
                return false;
            }
            now.jump = repeats.back();
            repeats.pop_back();
        } else if (now.cmd == cmd::TRY) {
            // The compiler's CATCH and EXIT are the last two instructions: of 7, the CATCH has
            // index 5.
            now.value = static_cast<int>(cmds.size()) - 2; // the last catch, unless it has one of its own
            tries.push_back(i);
        } else if (now.cmd == cmd::CATCH && !tries.empty() &&
                   !(tries.size() == 1 && is_recorded_end(cmds[static_cast<size_t>(i - 1)]))) {
            // Take 0 TRY, 1 a scan, 2 CATCH, 3 a save, 4 CATCH, 5 CATCH, 6 EXIT. The catch at 2
            // follows a scan with one block open and is passed over, so the TRY gets 4. The index
            // i - 1 exists, since the program begins with a TRY.
            cmds[static_cast<size_t>(tries.back())].value = i;
            tries.pop_back();
        }
    }
    // A repeat without an until is accepted, and its body runs once.
    return true;
}

} // namespace

std::unique_ptr<clv_lex> hotkey_lex_new(std::span<const name_id> keywords, std::string_view text)
{
    auto lex = clv_lex_new(keywords, LEX_ONE_NUMBER | LEX_NEWLINE_BLANK);
    lex->scanner = read_token;
    clv_lex_set_buf(*lex, clv_lex_buf_mem_new(text));
    return lex;
}

signal_hotkey_ptr signal_hotkey_parse_str(const char *name, std::string_view text)
{
    const auto lex = hotkey_lex_new(KEYWORDS, text);
    const auto program = std::make_shared<signal_hotkey>();
    program->name = name ? name : "";
    std::vector<cmd> &cmds = program->cmds;
    // Encloses the whole program. It also keeps index 0 from being a catch, so the code that runs
    // the program can use 0 for "no handler".
    cmds.push_back({cmd::TRY, false});
    while (true) {
        const clv_token token = clv_next_token(*lex);
        if (token.id == LEX_END)
            break;
        if (token.id == ';')
            continue;
        // SIGNAL is 1, so keywords begin at FIRST + 1. Only this one token is dropped; the one
        // after it may start a statement again.
        if (token.id <= FIRST) {
            LogPrint(LOG_TIME, "Hotkey program, line %d: unknown >%s<\n", token.at.line, token.text.c_str());
            continue;
        }
        // An id of 20004 gives 4, which is UNTIL.
        cmd added = {.cmd = static_cast<cmd::code>(token.id - FIRST), .text = token.text};
        if (added.cmd == cmd::SIGNAL) {
            const clv_token signal = clv_next_token(*lex);
            // The wrong token is used up as well: "signal catch;" loses both words.
            if (signal.id != LEX_STRING) {
                LogPrint(LOG_TIME, "Hotkey program, line %d: ERROR: signal string expected >%s<\n",
                         signal.at.line, signal.text.c_str());
                continue;
            }
            added.text = signal.text;
            added.argument = take_text(*lex, true);
        } else if (added.cmd == cmd::UNTIL && clv_token_look_ahead(*lex).id == LEX_NUMBER) {
            // Without a number value stays 0, and the loop ends after its first round.
            added.argument = clv_next_token(*lex).text;
            added.value = atoi(added.argument.c_str());
        } else if (added.cmd == cmd::PAUSE) {
            added.argument = take_text(*lex, false);
        } else if (added.cmd == cmd::INTERUPTABLE) {
            added.argument = take_text(*lex, true);
            // Each other word, or none at all, means off.
            added.value = added.argument == "on";
        }
        cmds.push_back(std::move(added));
    }
    // These two must stay last and in this order: pair_blocks() and the code that runs the program
    // find the last catch at size() - 2.
    cmds.push_back({cmd::CATCH, false});
    cmds.push_back({cmd::EXIT, false});
    return pair_blocks(cmds) ? program : nullptr;
}

hotkey_cmd signal_hotkey_get_cmd(const signal_hotkey_cmd &step)
{
    return {step.cmd, step.text, step.argument}; // one numbering for both
}

std::vector<hotkey_cmd> signal_hotkey_get_cmds(const signal_hotkey &program)
{
    std::vector<hotkey_cmd> cmds;
    for (const cmd &now : program.cmds)
        if (now.user)
            cmds.push_back(signal_hotkey_get_cmd(now));
    return cmds;
}

// An end lowers the level before its own is noted, a start raises it afterwards, so both stand at
// the same depth: repeat, signal, until give 0, 1, 0.
std::vector<int> signal_hotkey_get_levels(const std::vector<hotkey_cmd> &cmds)
{
    std::vector<int> levels;
    int level = 0;
    for (const hotkey_cmd &now : cmds) {
        if (now.typ == CMD_UNTIL || now.typ == CMD_CATCH)
            level = std::max(level - 1, 0);
        levels.push_back(level);
        if (now.typ == CMD_REPEAT || now.typ == CMD_TRY)
            ++level;
    }
    return levels;
}

std::string signal_hotkey_gen_str(const std::vector<hotkey_cmd> &cmds)
{
    const std::vector<int> levels = signal_hotkey_get_levels(cmds);
    std::string text;
    for (size_t i = 0; i < cmds.size(); ++i)
        text += std::string(static_cast<size_t>(levels[i]) * 4, ' ') + hotkey_cmd_print(cmds[i]) + "\n";
    return text;
}
