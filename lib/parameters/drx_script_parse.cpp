/*
 * Reads a script into the commands and settings of a drx_script. The lexer gives each word of the
 * table a token of its own; drx_script_parse takes such a token as the start of a command, and
 * read_arguments goes through the letters of that word and finds the function for each in
 * ARGUMENTS. These functions look at the next token before they take it. Settings go straight into
 * the script, other commands to the end of its list. The first error is printed with its line and
 * stops the reading.
 */
#include "parameters/drx_script_cmd.h"

#include "foundation/clv_lex.h"
#include "foundation/name_table.h"

#include <algorithm>
#include <cctype>
#include <climits>

namespace
{

constexpr int FIRST_WORD = 20000; // the tokens of the words, in the order of their table

// drx_script_parse takes the token less FIRST_WORD as an index into the table: the third word is
// 20002 and row 2. So the rows must keep the order of drx_script_words().
const std::vector<name_id> &keywords()
{
    static const std::vector<name_id> all = [] {
        std::vector<name_id> rows;
        for (const drx_script_word &word : drx_script_words())
            rows.push_back({word.name, FIRST_WORD + int(rows.size())});
        return rows;
    }();
    return all;
}

bool is_one_of(const std::string &text, const char *words)
{
    // The blanks around both let "eject" match in "rewind eject", but not "wind". An empty text
    // would otherwise be found in an empty list, as two blanks.
    return !text.empty() && (" " + std::string(words) + " ").find(" " + text + " ") != std::string::npos;
}

std::string text_of(const clv_token &token)
{
    return token.text.empty() && token.id > 0 && token.id < LEX_ID ? std::string(1, char(token.id))
                                                                   : token.text;
}

// Without quotes a text goes on to the next blank: scan01:8080, dpi:300, /tmp/pages
std::string take_unquoted(clv_lex &lex)
{
    const int64_t start = clv_token_look_ahead(lex).at.offset;
    std::string text;
    for (;;) {
        const clv_token &next = clv_token_look_ahead(lex);
        const std::string part = text_of(next);
        // A gap shows in the offsets: when "dpi:300" starts at 0, the colon must lie at 3 and
        // "300" at 4, or the text ends there.
        if (next.id <= 0 || next.id == ';' || next.id == LEX_STRING || next.id == LEX_CHARACTER ||
            part.empty() || next.at.offset != start + int64_t(text.size()))
            return text;
        text += part;
        clv_next_token(lex);
    }
}

// Each takes what comes next only when it can be this argument. Else it is the next command.

std::optional<std::string> take_text(clv_lex &lex, const drx_script_word &word)
{
    const clv_token &next = clv_token_look_ahead(lex);
    if (next.id == LEX_STRING || is_one_of(next.text, word.words))
        return clv_next_token(lex).text;
    if (next.id == LEX_ID || next.id == '/' || next.id == '.')
        return take_unquoted(lex);
    return {};
}

std::optional<std::string> take_word(clv_lex &lex, const drx_script_word &word)
{
    return is_one_of(clv_token_look_ahead(lex).text, word.words) ? take_text(lex, word) : std::nullopt;
}

// An address, or a file that is called by its number or date.
std::optional<std::string> take_name(clv_lex &lex, const drx_script_word &word)
{
    int id = clv_token_look_ahead(lex).id;
    return id >= LEX_DECIMAL && id <= LEX_FLOAT ? take_unquoted(lex) : take_text(lex, word); // 192.168.1.10
}

std::optional<std::string> take_number(clv_lex &lex, const drx_script_word &)
{
    if (clv_token_look_ahead(lex).id != LEX_DECIMAL)
        return {};
    std::optional<unsigned> number = lex_get_int(lex);
    // The limit of INT_MAX lets std::stoi in drx_script_parse read the number back without
    // overflow.
    return number && *number <= INT_MAX ? std::optional(std::to_string(*number)) : std::nullopt;
}

// read_arguments uses the row it finds without a check, so each letter in the table of words needs
// one here, in lower case.
constexpr struct {
    char kind;
    std::optional<std::string> (*take)(clv_lex &lex, const drx_script_word &word);
} ARGUMENTS[] = {{'t', take_text}, {'f', take_name}, {'w', take_word}, {'a', take_name}, {'n', take_number}};

// False when one is missing.
bool read_arguments(clv_lex &lex, drx_script_cmd_rec &command)
{
    // The first letter fills argument and a later one second_argument, so a word can have two at
    // most.
    std::string *argument = &command.argument;
    for (const char *kind = command.word->arguments; *kind; ++kind, argument = &command.second_argument) {
        bool is_needed = isupper(*kind);
        auto row = std::ranges::find(ARGUMENTS, char(tolower(*kind)), [](auto &each) { return each.kind; });
        const clv_token &next = clv_token_look_ahead(lex);
        std::optional<std::string> read;
        // A needed argument may also stand on a later line, an optional one only when it is in
        // quotes.
        if (is_needed || next.id == LEX_STRING || next.at.line == command.line) // else a misspelt command
            read = row->take(lex, *command.word);
        if (!read && is_needed)
            return false;
        *argument = read.value_or("");
    }
    return true;
}

} // namespace

// After false, the script keeps what was read before the error.
bool drx_script_parse(drx_script &script, std::string_view text)
{
    if (text.starts_with("\xef\xbb\xbf")) // as some editors begin UTF-8
        text.remove_prefix(3);
    auto lex = clv_lex_new(keywords(), LEX_ESCAPES | LEX_NEWLINE_BLANK | LEX_LINE_MARKERS);
    clv_lex_set_buf(*lex, clv_lex_buf_mem_new(text));
    // Behind "scan" in "scan.jpg" the rest begins with a dot, so the keyword becomes a plain
    // identifier, which take_text accepts. std::min keeps substr from throwing should the position
    // lie past the end.
    lex->scanner = [text](clv_lex &self) { // "scan.jpg" and "back-1.jpg" are files
        const int id = clv_get_token(self);
        const size_t behind = std::min(text.size(), size_t(clv_lex_buf_position(*self.buf).offset));
        const std::string_view rest = text.substr(behind);
        return id >= FIRST_WORD && (rest.starts_with('.') || rest.starts_with('-')) ? int{LEX_ID} : id;
    };
    for (;;) {
        const clv_token token = clv_next_token(*lex);
        const bool is_cut_off = token.id == LEX_END && size_t(token.at.offset) < text.size();
        if (token.id == LEX_END && !is_cut_off)
            return true;
        if (token.id == ';') // between the commands of one line
            continue;
        if (token.id == LEX_STRING_NOT_CLOSED || is_cut_off) {
            fprintf(stderr, "drx parse: ERROR: line %d: a text without its closing quote\n", token.at.line);
            return false;
        }
        // A surplus argument that is no word of the table ends up here, too.
        if (token.id < FIRST_WORD) {
            fprintf(stderr, "drx parse: ERROR: line %d: unknown command >%s<\n", token.at.line,
                    text_of(token).c_str());
            return false;
        }
        const drx_script_word *word = &drx_script_words()[size_t(token.id - FIRST_WORD)];
        drx_script_cmd_rec command = {word, token.at.line};
        if (!read_arguments(*lex, command)) {
            fprintf(stderr, "drx parse: ERROR: line %d: expected %s %s\n", token.at.line, word->name,
                    word->usage);
            return false;
        }
        if (word->setting)
            script.*word->setting = command.argument.empty() ? 1 : std::stoi(command.argument);
        else
            script.commands.push_back(std::move(command));
    }
}
