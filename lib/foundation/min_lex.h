#pragma once

#include <cstdio>
#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct name_id;

// Key=value messages, the suite's small records in text form: "file=a.tif&format=2". Signals and
// commands use '&' and '=', scanner parameters '+' and ':'. Keys are compared without regard to case
// unless a function says otherwise.

struct msg_entry {
    std::string key;
    std::optional<std::string> value; // absent: the key stood alone; "a=&" gives an empty value
};
using msg_list = std::vector<msg_entry>;

// The values as they are written: "a%20b" stays that. min_lex_split_msg_get_ext reads what a message says.
msg_list min_lex_split_msg(const char *text, char separator, char assign);
// Two separators in a row stand for one inside a value.
msg_list min_lex_split_msg_esc_val(const char *text, char separator, char assign);

const msg_entry *min_lex_split_msg_find(const msg_list &list, std::string_view key); // null: none
int min_lex_split_msg_get_int(const msg_list &list, std::string_view key, int otherwise);
std::string min_lex_split_msg_get_str(const msg_list &list, std::string_view key, const char *otherwise);

// One request of min_lex_split_msg_get_ext: a key, where its value goes, and what an absent one gives.
struct msg_request {
    enum kind { INT, STR, DOUBLE, ON, YES };

    static msg_request integer(const char *key, int &out, int otherwise = 0);
    static msg_request str(const char *key, std::string &out, const char *otherwise = nullptr); // %XX decoded
    static msg_request number(const char *key, double &out, double otherwise = 0);
    static msg_request on(const char *key, bool &out, bool otherwise = false);  // true for "on"
    static msg_request yes(const char *key, bool &out, bool otherwise = false); // true for "yes"

    const char *key;
    kind type;
    void *out;
};
// Reads a whole message at once, every output first set to its default. False when it holds no entry.
bool min_lex_split_msg_get_ext(const char *text, char separator, char assign,
                               std::initializer_list<msg_request> requests);

// "%XX" as the byte it stands for. A cut escape ends the text.
std::string min_lex_convert_percent_to_chars(std::string_view text);

// Editing. Keys are compared exactly by the first two.
bool min_lex_split_msg_list_replace_val(msg_list &list, std::string_view key, const char *value);
msg_list min_lex_split_msg_collect_entrys(const msg_list &list, std::initializer_list<std::string_view> keys);
int min_lex_split_msg_list_replace_id_list(msg_list &list, const msg_list &replacements); // how many
void min_lex_split_msg_list_remove_set(msg_list &list, std::string_view key);             // the first one
void min_lex_split_msg_list_remove_set_list(msg_list &list, const msg_list &keys);
// ">key< >value:other value<" for every key whose values differ.
std::vector<std::string> min_lex_split_msg_cmp_list(const msg_list &first, const msg_list &second);

// For debugging: the message on one line, or a line for each key and value without the two characters.
void min_lex_split_msg_print(FILE *file, const msg_list &list, char separator = 0, char assign = 0);

std::vector<std::string> min_lex_split_str_by_sep(const char *text, char separator); // "a;" gives "a" and ""

// ---- the minimal scanner: each function reads at the cursor and moves it past what it took ----

enum min_lex_result {
    MIN_LEX_WORD = 4,
    MIN_LEX_END = 2,
    MIN_LEX_EMPTY = -1,   // only blanks were left
    MIN_LEX_UNKNOWN = -4, // not in the table, not found
};

// The next word, or a text in double quotes where a backslash keeps the character after it.
min_lex_result clv_min_lex_get_str(const char *&cursor, std::string &word);
// The next word's number in the table, else MIN_LEX_UNKNOWN; 0 without a word. It ends the word like
// clv_min_lex_get_str_until2.
int clv_min_lex_get_id_delimiter(const char *&cursor, std::span<const name_id> table, char delimiter);
// The text before the delimiter, which is taken. A blank or the end of the text ends it too.
min_lex_result clv_min_lex_get_str_until2(const char *&cursor, std::string &word, char delimiter);
std::optional<int> clv_min_lex_get_int(const char *&cursor);        // no sign
std::optional<std::string> clv_min_lex_get_ip(const char *&cursor); // if none, the cursor is at the fault

// The next line without its line end; nothing at the end.
std::optional<std::string> clv_min_lex_fget_line(FILE *file);
std::optional<std::string> clv_min_lex_mget_line(const char *&cursor);
