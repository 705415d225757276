#pragma once

#include <array>
#include <cstdint>
#include <cstdio>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct name_id;

// The one tokenizer behind every text format of the suite: settings, symbol and language files, naming
// and layout scripts, scanner parameters and replies. A parser makes a lexer with its keyword table and
// flags, attaches an input buffer, and takes tokens with one of look-ahead. A scanner with rules of its
// own replaces the token function and keeps all the rest. One thread at a time.

enum clv_lex_flags : unsigned {
    LEX_ONE_NUMBER = 0x01,    // every number is LEX_NUMBER, whatever its form
    LEX_NO_CASE = 0x02,       // keywords match without regard to case
    LEX_ESCAPES = 0x04,       // backslash escapes in strings; character literals in single quotes
    LEX_NEWLINE_BLANK = 0x10, // else a newline is a token
    LEX_LINE_MARKERS = 0x20,  // # 10 "file" 1, as a preprocessor writes it, sets the position
    LEX_KEEP_ESCAPES = 0x40,  // an unknown escape stays as it is written, with a warning
    LEX_NO_COMMENTS = 0x80,   // '/' is only ever a character
};

// Token ids. Single characters are their own code; keywords have the numbers of their table, from 20000.
enum clv_token_id : int {
    LEX_STRING_NOT_CLOSED = -4, // the line ended first
    LEX_NO_INPUT = -3,          // no buffer attached
    LEX_END = -1,
    LEX_UNKNOWN_ESCAPE = 1,
    LEX_NEWLINE = 10,
    LEX_ID = 256,
    LEX_STRING = 257, // text without its quotes
    LEX_DECIMAL = 258,
    LEX_OCTAL = 259,
    LEX_HEX = 260,
    LEX_FLOAT = 261,
    LEX_NUMBER = 262,
    LEX_CHARACTER = 263, // text: its value in decimal
    LEX_EQ = 264,        // ==
    LEX_NE,              // !=
    LEX_GE,              // >=
    LEX_LE,              // <=
    LEX_AND,             // &&
    LEX_OR,              // ||
    LEX_INC,             // ++
    LEX_DEC,             // --
};

struct lex_position {
    int64_t offset = 0;     // bytes read before it
    int64_t line_start = 0; // offset of the line's first byte
    int line = 1;
    int column = 0;
    int file_index = 0;  // of the lexer's file names, counted from 1; 0: no line marker yet
    int marker_line = 1; // counted from the last line marker
};

struct clv_token {
    int id = 0;
    std::string text;
    lex_position at;
};

// ---- input ----

class clv_lex_buf; // characters with their position, from a file, a text or a function

std::shared_ptr<clv_lex_buf> clv_lex_buf_file_new(const char *path); // null, logged: cannot be opened
// Reads a stream that stays the caller's; ferror tells whether its end was a failure. `follow`: at its end,
// wait for it to grow.
std::shared_ptr<clv_lex_buf> clv_lex_buf_file_set_fp(FILE *stream, const char *name, bool follow = false);
// Reads the text in place: it must outlive the buffer.
std::shared_ptr<clv_lex_buf> clv_lex_buf_mem_new(std::string_view text, const char *name = "memory");
// Reads what `read` gives: a byte (0 to 255), or -1 at the end.
std::shared_ptr<clv_lex_buf> clv_lex_buf_set_read_char(std::function<int()> read, const char *name);

int clv_lex_buf_next_char(clv_lex_buf &buf);               // 0 to 255, or -1; carriage returns are dropped
lex_position clv_lex_buf_position(const clv_lex_buf &buf); // of the next character

// ---- the lexer ----

class clv_lex
{
public:
    clv_lex(std::span<const name_id> keywords, unsigned flags);

    const unsigned flags;
    int state = 0; // free for a replacement token function
    std::function<int(clv_lex &)>
        scanner; // fills the empty `working`, returns its id; clv_get_token at first
    std::shared_ptr<clv_lex_buf> buf;
    clv_token working, current, ahead; // being scanned; taken last; look-ahead (id 0: none)
    std::vector<std::string> files;    // names from line markers
    std::vector<int> open_files;       // those being read, by their numbers; the innermost last

    int keyword(std::string_view text) const; // its number, or LEX_ID

private:
    struct word {
        std::string_view name;
        int id;
    };
    std::vector<word> keywords_;              // in the order of their first letters
    std::array<uint16_t, 33> by_letter_ = {}; // where the keywords of each letter begin
};

// The table must outlive the lexer; it usually is constexpr.
std::unique_ptr<clv_lex> clv_lex_new(std::span<const name_id> keywords, unsigned flags);
void clv_lex_set_buf(clv_lex &lex, std::shared_ptr<clv_lex_buf> buf); // forgets the look-ahead

const clv_token &clv_next_token(clv_lex &lex);       // taken
const clv_token &clv_token_look_ahead(clv_lex &lex); // not yet taken
int clv_get_token(clv_lex &lex);                     // the standard token function
// Takes tokens up to and including the wanted one, a newline or the end.
const clv_token &clv_lex_read_until_token(clv_lex &lex, int id);

// "file:line:column" after a line marker, else "line:column"; and the name of what is read.
std::string clv_lex_linemarker_info(const clv_lex &lex, const clv_token &token);
std::string clv_lex_get_file_name(const clv_lex &lex);

// ---- readers: each takes its tokens only when they fit ----

bool lex_take(clv_lex &lex, int id); // the next token, if it is this one
std::optional<std::string> lex_get_str(clv_lex &lex);
std::optional<std::string> lex_get_concat_str(clv_lex &lex); // "one" "two" ... as one text
std::optional<unsigned> lex_get_int(clv_lex &lex);
// ("group", "English text") after the word that introduces it: the translated text.
std::optional<std::string> clv_lex_lang_get_string(clv_lex &lex);

bool lex_id_char_valid(int character, bool not_first);

// ---- writers: what they write, the lexer reads back the same ----

void lex_write_char(std::string &out, char character);
std::string lex_esc_str(std::string_view text);               // a tab as \t, a quote as \" and so on
void lex_write_strh(std::string &out, std::string_view text); // a blank and the text, escaped, in quotes
// A long text as one quoted piece a line, cut after each `separator` and after 1024 characters; every
// piece but the first of a line already `started` is indented.
void lex_write_split_str_by_sep(std::string &out, int indent, std::string_view text, char separator,
                                bool started);
