/*
 * Takes text apart in two ways: as messages of keys and values, and piece by piece at a cursor. A
 * message becomes a list in its own order with duplicates kept, and the lookups, edits and typed
 * reads work on such a list. The cursor functions keep no state but the caller's pointer, so they
 * must be called in the order of the text. A null message or cursor counts as empty text.
 */
#include "foundation/min_lex.h"

#include "foundation/clv_str.h"
#include "foundation/name_table.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cstdlib>
#include <cstring>
#include <glib.h>

namespace
{

// isspace is undefined for negative values, which a plain char above 0x7F may have; hence the
// cast.
bool is_blank(char c) { return isspace(static_cast<unsigned char>(c)) != 0; }

// Takes the text up to the separator, which goes too.
std::string take_value(std::string_view &text, char separator, bool is_escaped)
{
    std::string value;
    // Each round takes a piece up to a separator. With '&' escaped, "a&&b&c=1" first gives "a",
    // finds a second '&' and keeps one, then adds "b" and stops: the value is "a&b" and "c=1" is
    // left.
    while (true) {
        size_t end = text.find(separator);
        value += text.substr(0, end);
        text.remove_prefix(end == text.npos ? text.size() : end + 1);
        if (!is_escaped || end == text.npos || !text.starts_with(separator))
            return value;
        value += separator;
        text.remove_prefix(1);
    }
}

// A key ends at whichever comes first, `assign` or the separator, so "x&format=2" gives "x"
// without a value and then "format" with "2". An `assign` inside a value is ordinary text. Two
// separators in a row outside an escaped value give an entry with an empty key; one at the very
// end gives none.
msg_list split_msg(const char *message, char separator, char assign, bool is_escaped)
{
    msg_list list;
    std::string_view text = message ? message : "";
    list.reserve(static_cast<size_t>(std::count(text.begin(), text.end(), separator)) + 1);
    while (!text.empty()) {
        size_t end = 0;
        while (end < text.size() && text[end] != assign && text[end] != separator)
            ++end;
        std::string_view key = text.substr(0, end);
        bool is_assigned = end < text.size() && text[end] == assign;
        // `end` may be the size itself, and remove_prefix must not go beyond that.
        text.remove_prefix(std::min(end + 1, text.size()));
        if (!is_assigned)
            list.push_back({std::string(key), std::nullopt});
        else if (!text.empty()) // a message cut after "key=" says nothing about the key
            list.push_back({std::string(key), take_value(text, separator, is_escaped)});
    }
    return list;
}

auto find_entry(const msg_list &list, std::string_view key)
{
    return std::find_if(list.begin(), list.end(),
                        [&](const msg_entry &e) { return clv_str_same(e.key, key); });
}

// The value of the first entry with that key; the entry leaves the list.
std::optional<std::string> take_entry(msg_list &list, std::string_view key)
{
    auto found = find_entry(list, key);
    if (found == list.end())
        return {};
    // Copied before the erase, which destroys the entry. A key that stood alone returns nothing,
    // just like a missing one.
    std::optional<std::string> value = found->value;
    list.erase(found);
    return value;
}

std::string or_empty(const char *text) { return text ? text : ""; }

// GLib gives -1 for a character that is no hex digit; it counts as 0, so "%4G" becomes 4 * 16 + 0
// = 64, an '@'.
int hex_digit(char c) { return std::max(g_ascii_xdigit_value(c), 0); }

// `out` has lost its type, and `type` alone says what it points to; the two must agree, as the
// makers of msg_request see to. Numbers are read as far as they go: "12mm" gives 12, and "abc"
// gives 0. The decimal sign is a point in every locale.
void set_value(const msg_request &request, const std::string &value)
{
    switch (request.type) {
    case msg_request::INT: *static_cast<int *>(request.out) = atoi(value.c_str()); break;
    case msg_request::STR:
        *static_cast<std::string *>(request.out) = min_lex_convert_percent_to_chars(value);
        break;
    case msg_request::DOUBLE:
        *static_cast<double *>(request.out) = g_ascii_strtod(value.c_str(), nullptr);
        break;
    case msg_request::ON: *static_cast<bool *>(request.out) = clv_str_same(value, "on"); break;
    case msg_request::YES: *static_cast<bool *>(request.out) = clv_str_same(value, "yes"); break;
    }
}

template <class Value>
msg_request request(const char *key, msg_request::kind type, Value &out, Value otherwise)
{
    // The default is stored when the request is made, before any message is read. The request
    // keeps only pointers to the key and the output, so both must outlive it.
    out = std::move(otherwise);
    return {key, type, &out};
}

// Moves past white space; false at the end.
bool skip_blanks(const char *&cursor)
{
    while (cursor && is_blank(*cursor))
        ++cursor;
    return cursor && *cursor;
}

// A line end and the carriage returns are left out; nothing when `next` gives the end at once.
template <class Next>
std::optional<std::string> read_line(Next next)
{
    // An int, so that the end, a negative value, differs from every byte. An empty line gives an
    // empty text, not nothing, and a last line without '\n' is still returned.
    int c = next();
    if (c < 0)
        return {};
    std::string line;
    for (; c >= 0 && c != '\n'; c = next())
        if (c != '\r')
            line += static_cast<char>(c);
    return line;
}

} // namespace

msg_list min_lex_split_msg(const char *text, char separator, char assign)
{
    return split_msg(text, separator, assign, false);
}

msg_list min_lex_split_msg_esc_val(const char *text, char separator, char assign)
{
    return split_msg(text, separator, assign, true);
}

const msg_entry *min_lex_split_msg_find(const msg_list &list, std::string_view key)
{
    auto found = find_entry(list, key);
    // The pointer leads into the list and holds only until the list changes.
    return found == list.end() ? nullptr : &*found;
}

int min_lex_split_msg_get_int(const msg_list &list, std::string_view key, int otherwise)
{
    const msg_entry *entry = min_lex_split_msg_find(list, key);
    // A key that stands alone gives `otherwise`, but an empty value, as in "n=&", is read by atoi
    // and gives 0.
    return entry && entry->value ? atoi(entry->value->c_str()) : otherwise;
}

std::string min_lex_split_msg_get_str(const msg_list &list, std::string_view key, const char *otherwise)
{
    const msg_entry *entry = min_lex_split_msg_find(list, key);
    return entry && entry->value ? *entry->value : or_empty(otherwise);
}

msg_request msg_request::integer(const char *key, int &out, int otherwise)
{
    return request(key, INT, out, otherwise);
}
msg_request msg_request::str(const char *key, std::string &out, const char *otherwise)
{
    return request(key, STR, out, or_empty(otherwise));
}
msg_request msg_request::number(const char *key, double &out, double otherwise)
{
    return request(key, DOUBLE, out, otherwise);
}
msg_request msg_request::on(const char *key, bool &out, bool otherwise)
{
    return request(key, ON, out, otherwise);
}
msg_request msg_request::yes(const char *key, bool &out, bool otherwise)
{
    return request(key, YES, out, otherwise);
}

bool min_lex_split_msg_get_ext(const char *text, char separator, char assign,
                               std::initializer_list<msg_request> requests)
{
    msg_list list = min_lex_split_msg(text, separator, assign);
    // The outputs already hold their defaults at this point.
    if (list.empty())
        return false;
    // Each request uses up its entry, so two requests for one key read "a=1&a=2" as 1 and 2. A key
    // that stands alone leaves the default in place.
    for (const msg_request &wanted : requests)
        if (auto value = take_entry(list, wanted.key))
            set_value(wanted, *value);
    return true;
}

std::string min_lex_convert_percent_to_chars(std::string_view text)
{
    std::string out;
    for (size_t i = 0; i < text.size(); ++i) {
        char c = text[i];
        if (c == '%') {
            // An escape needs three characters from the '%' on. "%20" gives 2 * 16 + 0 = 32, a
            // blank, while "a%2" ends after "a".
            if (text.size() - i < 3)
                break;
            c = static_cast<char>(hex_digit(text[i + 1]) * 16 + hex_digit(text[i + 2]));
            // "%00" ends the text, as a zero byte ends a C string.
            if (!c)
                break;
            i += 2;
        }
        out += c;
    }
    return out;
}

bool min_lex_split_msg_list_replace_val(msg_list &list, std::string_view key, const char *value)
{
    for (msg_entry &entry : list)
        if (entry.key == key) {
            // Null turns the entry into a key that stands alone. Only the first match is changed.
            entry.value = value ? std::optional<std::string>(value) : std::nullopt;
            return true;
        }
    return false;
}

msg_list min_lex_split_msg_collect_entrys(const msg_list &list, std::initializer_list<std::string_view> keys)
{
    msg_list found;
    // The result follows the order of `keys`, and within one key that of the list. A key named
    // twice brings its entries twice.
    for (std::string_view key : keys)
        std::copy_if(list.begin(), list.end(), std::back_inserter(found),
                     [&](const msg_entry &entry) { return entry.key == key; });
    return found;
}

int min_lex_split_msg_list_replace_id_list(msg_list &list, const msg_list &replacements)
{
    int count = 0;
    for (msg_entry &entry : list)
        for (const msg_entry &other : replacements)
            if (entry.value && other.value && clv_str_same(entry.key, other.key)) {
                // The search goes on after a match: with several replacements for one key the last
                // one wins, and each of them is counted. The entry keeps its own spelling of the
                // key.
                entry.value = other.value;
                ++count;
            }
    return count;
}

void min_lex_split_msg_list_remove_set(msg_list &list, std::string_view key) { take_entry(list, key); }

void min_lex_split_msg_list_remove_set_list(msg_list &list, const msg_list &keys)
{
    // One entry goes for each one in `keys`; to remove both entries of a doubled key it must be
    // listed twice.
    for (const msg_entry &entry : keys)
        take_entry(list, entry.key);
}

std::vector<std::string> min_lex_split_msg_cmp_list(const msg_list &first, const msg_list &second)
{
    std::vector<std::string> differences;
    // Every pair of entries is compared, so doubled keys may give several lines. A key that only
    // one list has, or that lacks a value in either, is not reported.
    for (const msg_entry &a : first)
        for (const msg_entry &b : second)
            if (a.value && b.value && clv_str_same(a.key, b.key) && !clv_str_same(*a.value, *b.value))
                differences.push_back('>' + a.key + "< >" + *a.value + ':' + *b.value + '<');
    return differences;
}

void min_lex_split_msg_print(FILE *file, const msg_list &list, char separator, char assign)
{
    constexpr char RULE[] = "---------------------\n";
    std::string out = separator && assign ? " min_lex_split_msg_print: >"
                                          : std::string(" min_lex_split_msg_print\n") + RULE;
    for (const msg_entry &entry : list) {
        if (separator && assign) {
            // Comparing addresses finds the first entry even if a later one has the same content,
            // so separators stand only between entries.
            if (&entry != &list.front())
                out += separator;
            out += entry.key + assign + entry.value.value_or("");
        } else {
            out += "ID:  " + entry.key + '\n';
            if (entry.value)
                out += "VAL: " + *entry.value + '\n';
            out += RULE;
        }
    }
    fputs((out + (separator && assign ? "<\n" : "")).c_str(), file);
}

std::vector<std::string> min_lex_split_str_by_sep(const char *text, char separator)
{
    std::vector<std::string> pieces;
    if (!text)
        return pieces;
    std::string_view rest = text;
    for (size_t end; (end = rest.find(separator)) != rest.npos; rest.remove_prefix(end + 1))
        pieces.emplace_back(rest.substr(0, end));
    // What follows the last separator is a piece even when empty, so an empty text gives one empty
    // piece and null gives none.
    pieces.emplace_back(rest);
    return pieces;
}

min_lex_result clv_min_lex_get_str(const char *&cursor, std::string &word)
{
    word.clear();
    if (!cursor || !*cursor)
        return MIN_LEX_END;
    // Trailing blanks are reported once as MIN_LEX_EMPTY; the cursor is then at the end, and the
    // next call gives MIN_LEX_END.
    if (!skip_blanks(cursor))
        return MIN_LEX_EMPTY;
    if (*cursor != '"') {
        while (*cursor && !is_blank(*cursor))
            word += *cursor++;
        return MIN_LEX_WORD;
    }
    for (++cursor; *cursor && *cursor != '"'; ++cursor) {
        // A backslash that is the last character stays as it is, since skipping it would carry the
        // loop past the closing zero.
        if (*cursor == '\\' && cursor[1])
            ++cursor;
        word += *cursor;
    }
    // Without a closing quote the text ends at the zero, which must not be passed. A quoted empty
    // text still counts as a word.
    if (*cursor)
        ++cursor;
    return MIN_LEX_WORD;
}

int clv_min_lex_get_id_delimiter(const char *&cursor, std::span<const name_id> table, char delimiter)
{
    std::string word;
    // Because 0 means that no word was there, a row numbered 0 could not be told from that.
    if (clv_min_lex_get_str_until2(cursor, word, delimiter) != MIN_LEX_WORD)
        return 0;
    return trans_str_id(table, word.c_str(), MIN_LEX_UNKNOWN);
}

min_lex_result clv_min_lex_get_str_until2(const char *&cursor, std::string &word, char delimiter)
{
    word.clear();
    if (!skip_blanks(cursor))
        return MIN_LEX_END;
    while (*cursor && *cursor != delimiter && !is_blank(*cursor))
        word += *cursor++;
    // A delimiter after a blank is left for the next call: with '=', "key =5" gives "key", then
    // MIN_LEX_EMPTY for the '=', then "5". The second test keeps the cursor from passing the end
    // when the delimiter is zero.
    if (*cursor == delimiter && *cursor)
        ++cursor;
    return word.empty() ? MIN_LEX_EMPTY : MIN_LEX_WORD;
}

std::optional<int> clv_min_lex_get_int(const char *&cursor)
{
    // std::from_chars would accept a minus, so a digit is demanded first.
    if (!skip_blanks(cursor) || !isdigit(static_cast<unsigned char>(*cursor)))
        return {};
    int value = 0;
    auto end = std::from_chars(cursor, cursor + strlen(cursor), value);
    // A number too large for an int gives nothing and leaves the cursor at its first digit.
    if (end.ec != std::errc())
        return {};
    cursor = end.ptr;
    return value;
}

std::optional<std::string> clv_min_lex_get_ip(const char *&cursor)
{
    std::string address;
    while (auto number = clv_min_lex_get_int(cursor)) {
        address += std::to_string(*number);
        if (std::count(address.begin(), address.end(), '.') == 3)
            return address;
        if (*cursor != '.')
            return {};
        ++cursor;
        address += '.';
    }
    return {};
}

std::optional<std::string> clv_min_lex_fget_line(FILE *file)
{
    return read_line([&] { return getc(file); });
}

std::optional<std::string> clv_min_lex_mget_line(const char *&cursor)
{
    // Without the cast a byte above 0x7F could be negative and pass for the end.
    return read_line([&] { return cursor && *cursor ? static_cast<unsigned char>(*cursor++) : -1; });
}
