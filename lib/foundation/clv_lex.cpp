#include "foundation/clv_lex.h"

#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/lex_buf.h"
#include "foundation/log.h"
#include "foundation/name_table.h"

#include <algorithm>
#include <charconv>
#include <numeric>

namespace
{

constexpr size_t PIECE_SIZE = 1024; // of a long text written as several quoted ones

struct pair_token {
    char first, second;
    int id;
};
constexpr pair_token PAIRS[] = {
    {'=', '=', LEX_EQ},  {'!', '=', LEX_NE}, {'>', '=', LEX_GE},  {'<', '=', LEX_LE},
    {'&', '&', LEX_AND}, {'|', '|', LEX_OR}, {'+', '+', LEX_INC}, {'-', '-', LEX_DEC},
};

// What follows a backslash, and the character meant. Strings and character literals differ.
struct escape {
    char letter, meaning;
};
constexpr escape STRING_ESCAPES[] = {{'"', '"'},  {'\\', '\\'}, {'n', '\n'}, {'t', '\t'},
                                     {'r', '\r'}, {'0', '\0'},  {'a', '\a'}, {'b', '\b'}};
constexpr escape CHARACTER_ESCAPES[] = {{'n', '\n'}, {'t', '\t'}, {'r', '\r'}, {'0', '\0'},  {'a', '\a'},
                                        {'b', '\b'}, {'f', '\f'}, {'v', '\v'}, {'\'', '\''}, {'"', '"'}};
constexpr std::string_view WRITTEN_ESCAPES = "\\\"\t\n\r";
constexpr std::string_view WRITTEN_LETTERS = "\\\"tnr";

const escape *find_escape(std::span<const escape> table, int letter)
{
    auto row = std::find_if(table.begin(), table.end(), [&](const escape &e) { return e.letter == letter; });
    return row == table.end() ? nullptr : &*row;
}

// Letters of both cases share a place.
size_t letter(std::string_view text) { return text[0] & 31; }

// After "/*". False when the input ends first.
bool skip_comment(clv_lex_buf &in)
{
    for (int last = 0, c = in.next(); c >= 0; last = c, c = in.next())
        if (last == '*' && c == '/')
            return true;
    return false;
}

std::string rest_of_line(clv_lex_buf &in)
{
    std::string line;
    for (int c = in.next(); c >= 0 && c != '\n'; c = in.next())
        line += static_cast<char>(c);
    return line;
}

// After "#": 10 "file" 1. The flag 1 begins an included file, 2 returns to the one below. Any other line
// changes nothing.
void read_line_marker(clv_lex &lex, clv_lex_buf &in)
{
    std::string line = rest_of_line(in);
    const char *end = line.data() + line.size();
    size_t digits = line.find_first_of("0123456789");
    size_t quote = line.find('"', digits);
    size_t closing = quote == line.npos ? quote : line.find('"', quote + 1);
    constexpr int LAST_LINE = 1'000'000'000; // lines are counted on from it
    int number = 0, flag = 0;
    if (closing == line.npos || std::from_chars(line.data() + digits, end, number).ec != std::errc() ||
        number > LAST_LINE)
        return;
    size_t flag_at = line.find_first_of("0123456789", closing);
    if (flag_at != line.npos)
        std::from_chars(line.data() + flag_at, end, flag);

    in.marker_line = number;
    std::string name = line.substr(quote + 1, closing - quote - 1);
    std::vector<int> &open = lex.open_files;
    if (flag == 2 && !open.empty())
        open.pop_back();
    // A preprocessor also repeats the current name, after lines that it left out.
    bool is_repeated = flag == 0 && !open.empty() && lex.files[open.back() - 1] == name;
    if (flag < 2 && !is_repeated) {
        auto known = std::find(lex.files.begin(), lex.files.end(), name);
        open.push_back(static_cast<int>(known - lex.files.begin()) + 1);
        if (known == lex.files.end())
            lex.files.push_back(std::move(name));
    }
    if (flag <= 2)
        in.file_index = open.empty() ? 0 : open.back();
}

int read_number(clv_lex_buf &in, std::string &text)
{
    text += static_cast<char>(in.next());
    if (text[0] != '0' || in.peek() == '.') {
        in.take(text, LEX_DIGIT | LEX_POINT);
        return text.find('.') == text.npos ? LEX_DECIMAL : LEX_FLOAT;
    }
    if (in.peek() == 'x' || in.peek() == 'X') {
        in.next();
        text += 'x';
        in.take(text, LEX_HEX_DIGIT);
        return LEX_HEX;
    }
    in.take(text, LEX_OCTAL_DIGIT);
    return text.size() == 1 ? LEX_DECIMAL : LEX_OCTAL;
}

// After a backslash in a string. 0, or the token that the string has become.
int read_escape(const clv_lex &lex, clv_lex_buf &in, std::string &text)
{
    int c = in.next();
    if (c < 0)
        return LEX_END;
    if (const escape *known = find_escape(STRING_ESCAPES, c)) {
        text += known->meaning;
    } else if (c == 'x' || c == 'X') {
        char digits[2];
        for (char &digit : digits) {
            if (in.peek() < 0)
                return LEX_END;
            digit = static_cast<char>(in.next());
        }
        int byte = 0;
        std::from_chars(digits, digits + 2, byte, 16);
        text += static_cast<char>(byte);
    } else if (c == '\n') {
        if (in.peek() == '\\') // keeps the blanks after it
            in.next();
    } else if (lex.flags & LEX_KEEP_ESCAPES) {
        LogPrint(LOG_TIME, "clv_get_token: WARNING unknown escape %c\n", c);
        text += '\\';
        text += static_cast<char>(c);
    } else {
        return LEX_UNKNOWN_ESCAPE;
    }
    return 0;
}

// After the opening quote.
int read_string(const clv_lex &lex, clv_lex_buf &in, std::string &text)
{
    while (true) {
        in.take(text, LEX_STRING_TEXT);
        int c = in.next();
        if (c == '"')
            return LEX_STRING;
        if (c == '\n')
            return LEX_STRING_NOT_CLOSED;
        if (c < 0)
            return LEX_END;
        if (!(lex.flags & LEX_ESCAPES))
            text += '\\';
        else if (int id = read_escape(lex, in, text))
            return id;
    }
}

// After the opening quote.
int read_character(clv_lex_buf &in, std::string &text)
{
    int c = in.next();
    if (c == '\\') {
        c = in.next();
        const escape *known = find_escape(CHARACTER_ESCAPES, c);
        if (c >= 0)
            c = known ? known->meaning : '\\';
    }
    int closing = in.next();
    if (closing < 0)
        return LEX_END;
    text = std::to_string(c);
    return closing == '\'' ? LEX_CHARACTER : LEX_NUMBER;
}

int read_token(clv_lex &lex, clv_lex_buf &in, clv_token &token)
{
    while (true) {
        in.skip(LEX_BLANK);
        token.at = in.position();
        int c = in.peek();
        if (lex_is(c, LEX_WORD_START)) {
            token.text += static_cast<char>(in.next());
            in.take(token.text, LEX_WORD);
            return lex.keyword(token.text);
        }
        if (lex_is(c, LEX_DIGIT)) {
            int id = read_number(in, token.text);
            return lex.flags & LEX_ONE_NUMBER ? LEX_NUMBER : id;
        }
        in.next();
        if (c == '"')
            return read_string(lex, in, token.text);
        if (c == '\n' && lex.flags & LEX_NEWLINE_BLANK)
            continue;
        if (c == '\'' && lex.flags & LEX_ESCAPES)
            return read_character(in, token.text);
        if (c == '#' && lex.flags & LEX_LINE_MARKERS) {
            read_line_marker(lex, in);
            continue;
        }
        if (c == '/' && !(lex.flags & LEX_NO_COMMENTS)) {
            if (in.peek() == '*') {
                in.next();
                if (!skip_comment(in))
                    return LEX_END;
                continue;
            }
            if (in.peek() == '/') {
                rest_of_line(in);
                continue;
            }
        }
        for (const pair_token &pair : PAIRS)
            if (pair.first == c && pair.second == in.peek()) {
                in.next();
                return pair.id;
            }
        return c; // -1 at the end
    }
}

void scan_into(clv_lex &lex, clv_token &token)
{
    lex.working.text.clear();
    token.id = lex.scanner(lex);
    token.at = lex.working.at;
    token.text.swap(lex.working.text); // both keep their memory for the texts to come
}

std::optional<std::string> syntax_error(clv_lex &lex, const char *expected)
{
    std::string at = clv_lex_linemarker_info(lex, clv_token_look_ahead(lex));
    LogPrint(LOG_TIME, "lex_lang_get: ERROR: %s expected %s\n", at.c_str(), expected);
    return {};
}

} // namespace

clv_lex::clv_lex(std::span<const name_id> keywords, unsigned its_flags)
    : flags(its_flags), scanner(clv_get_token)
{
    for (const name_id &row : keywords)
        keywords_.push_back({row.name, row.id});
    auto before = [](const word &a, const word &b) { return letter(a.name) < letter(b.name); };
    std::stable_sort(keywords_.begin(), keywords_.end(), before);
    for (const word &row : keywords_)
        ++by_letter_[letter(row.name) + 1];
    std::partial_sum(by_letter_.begin(), by_letter_.end(), by_letter_.begin());
}

int clv_lex::keyword(std::string_view text) const
{
    if (text.empty())
        return LEX_ID;
    for (size_t i = by_letter_[letter(text)]; i < by_letter_[letter(text) + 1]; ++i)
        if (flags & LEX_NO_CASE ? clv_str_same(keywords_[i].name, text) : keywords_[i].name == text)
            return keywords_[i].id;
    return LEX_ID;
}

std::unique_ptr<clv_lex> clv_lex_new(std::span<const name_id> keywords, unsigned flags)
{
    return std::make_unique<clv_lex>(keywords, flags);
}

void clv_lex_set_buf(clv_lex &lex, std::shared_ptr<clv_lex_buf> buf)
{
    lex.buf = std::move(buf);
    lex.current.id = lex.ahead.id = 0;
}

const clv_token &clv_next_token(clv_lex &lex)
{
    if (lex.ahead.id) {
        std::swap(lex.current, lex.ahead);
        lex.ahead.id = 0;
    } else {
        scan_into(lex, lex.current);
    }
    return lex.current;
}

const clv_token &clv_token_look_ahead(clv_lex &lex)
{
    if (!lex.ahead.id)
        scan_into(lex, lex.ahead);
    return lex.ahead;
}

int clv_get_token(clv_lex &lex)
{
    lex.working.text.clear();
    return lex.working.id = lex.buf ? read_token(lex, *lex.buf, lex.working) : LEX_NO_INPUT;
}

const clv_token &clv_lex_read_until_token(clv_lex &lex, int id)
{
    while (true) {
        int next = clv_next_token(lex).id;
        if (next == id || next == LEX_NEWLINE || (next >= LEX_NO_INPUT && next <= LEX_END))
            return lex.current;
    }
}

std::string clv_lex_linemarker_info(const clv_lex &lex, const clv_token &token)
{
    const lex_position &at = token.at;
    // A buffer that another lexer has begun names files that this one has not seen.
    if (at.file_index == 0 || at.file_index > static_cast<int>(lex.files.size()))
        return clv_strdup_printf("%d:%d", at.line, at.column);
    return clv_strdup_printf("%s:%d:%d", lex.files[at.file_index - 1].c_str(), at.marker_line, at.column);
}

std::string clv_lex_get_file_name(const clv_lex &lex) { return lex.buf ? lex.buf->name : ">lex buf nil<"; }

bool lex_take(clv_lex &lex, int id)
{
    bool fits = clv_token_look_ahead(lex).id == id;
    if (fits)
        clv_next_token(lex);
    return fits;
}

std::optional<std::string> lex_get_str(clv_lex &lex)
{
    if (!lex_take(lex, LEX_STRING))
        return {};
    return lex.current.text;
}

std::optional<std::string> lex_get_concat_str(clv_lex &lex)
{
    auto text = lex_get_str(lex);
    while (text && lex_take(lex, LEX_STRING))
        *text += lex.current.text;
    return text;
}

std::optional<unsigned> lex_get_int(clv_lex &lex)
{
    const clv_token &token = clv_token_look_ahead(lex);
    if (token.id != LEX_NUMBER && (token.id < LEX_DECIMAL || token.id > LEX_HEX))
        return {};
    const char *text = token.text.data(), *end = text + token.text.size();
    bool hex = token.text.starts_with("0x");
    unsigned value = 0;
    if (std::from_chars(text + (hex ? 2 : 0), end, value,
                        hex                     ? 16
                        : token.id == LEX_OCTAL ? 8
                                                : 10)
            .ec != std::errc())
        return {};
    clv_next_token(lex);
    return value;
}

std::optional<std::string> clv_lex_lang_get_string(clv_lex &lex)
{
    if (!lex_take(lex, '('))
        return syntax_error(lex, "'('");
    std::vector<std::string> texts; // the group and the English text, at times after one that is not used
    do {
        auto text = lex_get_str(lex);
        if (!text)
            return syntax_error(lex, "string");
        texts.push_back(std::move(*text));
    } while (texts.size() < 3 && lex_take(lex, ','));
    if (texts.size() < 2)
        return syntax_error(lex, "','");
    if (!lex_take(lex, ')'))
        return syntax_error(lex, "')'");
    return lang_get_string(texts[texts.size() - 2].c_str(), texts.back().c_str());
}

bool lex_id_char_valid(int character, bool not_first)
{
    constexpr std::string_view NEVER = " \t\n\v\f\r!\"$%&()-/=?\\|";
    if (character >= '0' && character <= '9')
        return not_first;
    return character >= 0 && NEVER.find(static_cast<char>(character)) == NEVER.npos;
}

void lex_write_char(std::string &out, char character)
{
    size_t escaped = WRITTEN_ESCAPES.find(character);
    if (escaped != WRITTEN_ESCAPES.npos)
        (out += '\\') += WRITTEN_LETTERS[escaped];
    else if (character)
        out += character;
}

// Runs of ordinary characters are written at once.
static void write_escaped(std::string &out, std::string_view text)
{
    auto is_special = [](char c) { return c == '"' || c == '\\' || (c >= 0 && c < ' '); };
    for (size_t at = 0; at < text.size(); ++at) {
        size_t end = std::find_if(text.begin() + at, text.end(), is_special) - text.begin();
        out.append(text, at, end - at);
        if ((at = end) < text.size())
            lex_write_char(out, text[at]);
    }
}

std::string lex_esc_str(std::string_view text)
{
    std::string out;
    write_escaped(out, text);
    return out;
}

void lex_write_strh(std::string &out, std::string_view text)
{
    out += " \"";
    write_escaped(out, text);
    out += '"';
}

void lex_write_split_str_by_sep(std::string &out, int indent, std::string_view text, char separator,
                                bool started)
{
    if (text.empty())
        out += "\"\"\n";
    while (!text.empty()) {
        size_t size = std::min(PIECE_SIZE, text.size());
        if (size_t end = text.substr(0, size).find(separator); separator && end != text.npos)
            size = end + 1;
        if (!started)
            out.append(indent, ' ');
        started = false;
        lex_write_strh(out, text.substr(0, size));
        out += '\n';
        text.remove_prefix(size);
    }
}
