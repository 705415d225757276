/*
 * Keeps typed symbols in a table and carries them to and from a text file with lines such as "path
 * HOME = ...". Reading splits the file into tokens, takes the type from the keyword that begins an
 * entry and applies each entry through clv_sym_file_update, so it adds to a filled table or
 * changes it and does not clear it first. Writing builds the whole text in memory before the file
 * is replaced. Both directions use the same keywords and lexer flags, which have to stay in step.
 */
#include "foundation/clv_sym_file.h"

#include "foundation/clv_file.h"
#include "foundation/clv_info.h"
#include "foundation/clv_lex.h"
#include "foundation/clv_str.h"
#include "foundation/lex_name.h"
#include "foundation/log.h"
#include "foundation/name_table.h"
#include "platform/replace_file.h"

#include <algorithm>
#include <cerrno>
#include <cstring>

namespace
{

constexpr size_t PIECE_SIZE = 520; // of a long value written as several quoted ones
// Indexed by clv_sym_type, so the order has to be that of the enum.
constexpr const char *TYPE_WORDS[] = {"void", "path", "ip", "string", "bool", "int"};

// A type's keyword is TYPE and its code; the last two have no rule of their own.
constexpr int TYPE = 20000;
// VERSION has to stay above the code of every type: the reader takes what lies between TYPE and
// VERSION for a type. The reserved words lie beyond it and are reported as unexpected.
enum { VERSION = 20100, TRUE_WORD, FALSE_WORD, RESERVED };
constexpr name_id KEYWORDS[] = {
    {"path", TYPE + SYM_PATH}, {"ip", TYPE + SYM_IP},   {"string", TYPE + SYM_STRING},
    {"bool", TYPE + SYM_BOOL}, {"int", TYPE + SYM_INT}, {"version", VERSION},
    {"true", TRUE_WORD},       {"false", FALSE_WORD},   {"call", RESERVED},
    {"array", RESERVED},
};
constexpr unsigned LEX_FLAGS = LEX_ESCAPES | LEX_NEWLINE_BLANK;

// The entry of that name, or null; as constant as its table.
auto *find(auto &table, std::string_view name)
{
    auto found = std::ranges::find_if(
        table.entries, [name](const clv_sym &symbol) { return clv_str_same(symbol.name, name); });
    // Points into the vector, so it holds only until an entry is added.
    return found == table.entries.end() ? nullptr : &*found;
}

int insert(clv_sym_file &table, clv_sym symbol)
{
    if (find(table, symbol.name))
        return 1;
    // An entry without a name is not kept, though the answer is 0 as well.
    if (!symbol.name.empty())
        table.entries.push_back(std::move(symbol));
    return 0;
}

std::string text(const char *given) { return given ? given : ""; }

// Empty when none follows. The next entry is never taken for a value.
std::string read_value(clv_lex &lex, clv_sym_type type)
{
    std::string value;
    if (type == SYM_INT && lex_take(lex, '-'))
        value = "-";
    int id = clv_token_look_ahead(lex).id;
    // Which bare word may stand as a value depends on the type: a number for int, true or false
    // for bool, a name for path and ip, none for string. Type keywords have ids of their own, so
    // after "path A =" a following "path" is left for the next entry.
    bool is_word = type == SYM_INT    ? id >= LEX_DECIMAL && id <= LEX_HEX
                   : type == SYM_BOOL ? id == TRUE_WORD || id == FALSE_WORD
                                      : type != SYM_STRING && id == LEX_ID;
    if (is_word)
        value += clv_next_token(lex).text;
    // A bool never takes quoted text, and an int only when no bare number came. Other types append
    // the quoted pieces to a bare word, if there was one.
    bool is_whole = type == SYM_BOOL || (type == SYM_INT && is_word);
    return is_whole ? value : value + lex_get_concat_str(lex).value_or("");
}

// After the type. False for a damaged entry; the reader goes on behind it, since the next write would
// drop what was not read.
bool read_symbol(clv_lex &lex, clv_sym_file &table, clv_sym_type type)
{
    int id = clv_token_look_ahead(lex).id;
    // The token is only looked at, so the reader's loop still gets it: in "path int N = 5" the
    // entry for "path" fails, and "int N = 5" is read as usual.
    if (id != LEX_ID && id != LEX_STRING)
        return false;
    std::string name = clv_next_token(lex).text;
    if (!lex_take(lex, '='))
        return false;
    clv_sym_file_update(table, type, name.c_str(), read_value(lex, type).c_str());
    return true;
}

// Digits that read back as the same text.
bool is_plain_number(std::string_view value)
{
    value.remove_prefix(value.starts_with('-'));
    return value == "0" ||
           (!value.empty() && value[0] != '0' && value.find_first_not_of("0123456789") == value.npos);
}

void write_symbol(std::string &out, const clv_lex &lex, const clv_sym &symbol)
{
    std::string start =
        clv_strdup_printf("%-7s %s =", TYPE_WORDS[symbol.type], lex_name(lex, symbol.name).c_str());
    out += start;
    std::string_view value = symbol.value;
    // Every filled value other than "true" is written as false. An empty one falls through to the
    // loop below, which writes nothing after the '='.
    if (symbol.type == SYM_BOOL && !value.empty()) {
        out += value == "true" ? " true" : " false";
    } else if (symbol.type == SYM_INT && is_plain_number(value)) {
        (out += ' ') += value;
    } else {
        // A value of 1100 bytes is written as pieces of 520, 520 and 60, the later ones on lines
        // of their own, indented to the width of the start. Numbers such as "007" or "0x1F" come
        // here too, and the quotes keep their text.
        for (size_t at = 0; at < value.size(); at += PIECE_SIZE) {
            if (at > 0)
                (out += '\n').append(start.size(), ' ');
            lex_write_strh(out, value.substr(at, PIECE_SIZE));
        }
    }
    out += '\n';
}

std::string file_text(const clv_sym_file &table)
{
    auto lex = clv_lex_new(KEYWORDS, LEX_FLAGS);
    // A fixed version, whatever table.version holds from reading.
    std::string out = "version 1\n";
    for (const clv_sym &symbol : table.entries)
        if (symbol.persistent)
            write_symbol(out, *lex, symbol);
    return out;
}

} // namespace

int clv_sym_file_update(clv_sym_file &table, clv_sym_type type, const char *name, const char *value)
{
    clv_sym *symbol = find(table, text(name));
    if (!symbol)
        return insert(table, {type, text(name), text(value)});
    if (symbol->type != type) {
        std::string message = clv_strdup_printf("Internal Error\nclv_sym_file_update\n%s Wrong type %d:%d\n",
                                                name, symbol->type, type);
        clv_info_msg(CLV_INFO_ERROR, message.c_str());
        return 4;
    }
    // Only the value changes: a volatile entry stays volatile, even when a file that is read names
    // it. The text is copied first, so value may point into this very entry.
    symbol->value = text(value);
    return 0;
}

int clv_sym_file_insert(clv_sym_file &table, clv_sym_type type, const char *name, const char *value)
{
    return insert(table, {type, text(name), text(value)});
}

int clv_sym_file_volatile_insert(clv_sym_file &table, clv_sym_type type, const char *name, const char *value)
{
    return insert(table, {type, text(name), text(value), false});
}

const clv_sym *clv_sym_file_select(const clv_sym_file &table, std::string_view name)
{
    return find(table, name);
}

bool clv_sym_file_read(clv_sym_file &table, const char *path)
{
    if (!clv_exists(path))
        return false;
    auto file = clv_read_file(path);
    if (!file)
        return false;
    auto lex = clv_lex_new(KEYWORDS, LEX_FLAGS);
    clv_lex_set_buf(*lex, clv_lex_buf_mem_new(*file, path));
    // Each round begins at the first token that the last one left. An entry that does not fit is
    // logged and the loop goes on, so damage does not change the result.
    for (int id = clv_next_token(*lex).id; id != LEX_END; id = clv_next_token(*lex).id) {
        bool fits = false;
        if (id == VERSION) {
            auto version = lex_get_int(*lex);
            fits = version.has_value();
            table.version = static_cast<int>(version.value_or(table.version));
        } else if (id > TYPE && id < VERSION) {
            fits = read_symbol(*lex, table, static_cast<clv_sym_type>(id - TYPE));
        }
        if (!fits)
            LogPrint(LOG_TIME, "clv_sym_file_read: >%s<:%s unexpected >%s< %d\n", path,
                     clv_lex_linemarker_info(*lex, lex->current).c_str(), lex->current.text.c_str(), id);
    }
    return true;
}

int clv_sym_file_write(const clv_sym_file &table, const char *path)
{
    std::string out = file_text(table);
    // The flush brings out errors that buffered output would otherwise hide until later.
    if (!path)
        return fwrite(out.data(), 1, out.size(), stdout) == out.size() && fflush(stdout) == 0 ? 0 : 6;
    replace_result result = replace_file(path, out);
    if (result == REPLACE_OK)
        return 0;
    LogPrint(LOG_TIME, "clv_sym_file_write: ERROR >%s< %s\n", path, strerror(errno));
    return result == REPLACE_NO_TEMPORARY ? 5 : 6;
}

std::string clv_sym_file_print(const clv_sym_file &table)
{
    std::string out;
    // Both formats get the value; printf ignores an argument that its format does not use.
    for (const clv_sym &symbol : table.entries)
        out += clv_strdup_printf(symbol.value.empty() ? "%-7s %s =\n" : "%-7s %s = \"%s\"\n",
                                 TYPE_WORDS[symbol.type], symbol.name.c_str(), symbol.value.c_str());
    return out;
}
