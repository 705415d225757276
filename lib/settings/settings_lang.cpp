/*
 * Finds the display text for a setting or one of its values, either in a built-in table or in
 * tables filled at run time. Both public lookups rule out two nulls and then share find_label(),
 * which is handed a function that looks up one key and falls back to the technical name. Run-time
 * tables are shared by name through weak pointers and filled entry by entry or from a text.
 */
#include "settings/settings_lang.h"

#include "foundation/clv_lex.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "foundation/name_table.h"
#include "settings/settings_labels.h"

#include <algorithm>
#include <array>
#include <functional>
#include <map>

namespace
{

// Folds ASCII letters only and leaves other bytes, such as those of UTF-8, as they are. Being
// constexpr, it can sort the built-in table at compile time, which the library's tolower() cannot.
struct no_case_less {
    using is_transparent = void;
    constexpr bool operator()(std::string_view a, std::string_view b) const
    {
        return std::ranges::lexicographical_compare(a, b, {}, lower, lower);
    }
    static constexpr char lower(char c) { return c >= 'A' && c <= 'Z' ? char(c + 'a' - 'A') : c; }
};

constexpr auto BY_KEY = [] {
    auto rows = std::to_array(SETTINGS_LABELS);
    std::ranges::sort(rows, no_case_less(), &settings_label_row::key);
    return rows;
}();
// In a sorted table, a row that is not less than its follower equals it. Case is ignored, so "DPI"
// beside "dpi" stops the build too.
static_assert(std::ranges::adjacent_find(BY_KEY, std::not_fn(no_case_less()), &settings_label_row::key) ==
                  BY_KEY.end(),
              "two labels for one key");

const char *translated(const char *group, const char *text)
{
    return *group ? lang_get_string(group, text) : text;
}

bool find_built_in(std::string_view key, settings_label &label)
{
    const auto row = std::ranges::lower_bound(BY_KEY, key, no_case_less(), &settings_label_row::key);
    // lower_bound() stops at the first row that is not less than the key, so that row is a hit
    // unless the key is less than it.
    if (row == BY_KEY.end() || no_case_less()(key, row->key))
        return false;
    label = {translated(row->group, row->label), translated(row->description_group, row->description)};
    return true;
}

// `find` looks up one key. A value of several settings has its label under the value alone.
template <class F>
settings_label find_label(const char *name, const char *value, F find)
{
    settings_label label;
    // With "dpi" and "300" the keys tried are "dpi:300" and then "300", which is also the
    // fallback; with "dpi" alone both are "dpi". The callers make sure that one pointer is set, as
    // a std::string cannot be made from null.
    const std::string last = value ? value : name, key = name && value ? name + (":" + last) : last;
    if (find(key, label) || find(last, label))
        return label;
    LogPrint(LOG_TIME, "settings_lang_get_short: INFO not translated ->%s<-\n", key.c_str());
    return {last, ""};
}

} // namespace

settings_label settings_lang_get_short(const char *name, const char *value)
{
    return name || value ? find_label(name, value, find_built_in) : settings_label{"Null pointer", ""};
}

// ---- labels that come with a window ----

struct settings_translation_table {
    struct entry {
        int flags;
        settings_label label;
    };
    std::multimap<std::string, entry, no_case_less> entries;
};

namespace
{

// The map holds weak pointers, so it keeps no table alive. A new name gets an empty one, whose
// lock() gives null.
std::weak_ptr<settings_translation_table> &table_of(const char *name)
{
    static std::map<std::string, std::weak_ptr<settings_translation_table>, no_case_less> tables;
    return tables[name ? name : "default"];
}

constexpr int GET_PARBOX = 20000;
constexpr name_id KEYWORDS[] = {{"lang_get_parbox", GET_PARBOX}};

// What follows the word lang_get_parbox: ("key", "", "group", "English " "text")
bool read_label(clv_lex &lex, settings_translation_table &table)
{
    const auto fits = [&](bool taken, const char *wanted) {
        if (!taken)
            printf("ERROR: syntax line %d %s\n", clv_token_look_ahead(lex).at.line, wanted);
        return taken;
    };
    const auto comma = [&] { return fits(lex_take(lex, ','), "expected ','"); };
    std::optional<std::string> key, group;
    if (!lex_take(lex, '(') || !fits(bool(key = lex_get_str(lex)), "missing set description") || !comma() ||
        !fits(bool(lex_get_str(lex)), "missing description") || !comma() ||
        !fits(bool(group = lex_get_str(lex)), "missing group string ") || !comma())
        return false;

    std::string text;
    // Joins the pieces up to the bracket, so "English " "text" gives "English text"; other tokens
    // are passed over.
    for (int id; (id = clv_next_token(lex).id) != ')' && id != LEX_END;)
        if (id == LEX_STRING || id == LEX_ID)
            text += lex.current.text;
    settings_translation_table_add(table, 0, *key, lang_get_string(group->c_str(), text.c_str()));
    return true;
}

} // namespace

settings_translation_ptr settings_translation_table_get(const char *name) { return table_of(name).lock(); }

settings_translation_ptr settings_translation_table_new(const char *name)
{
    if (name && !*name)
        return std::make_shared<settings_translation_table>();
    settings_translation_ptr table = table_of(name).lock();
    // The local pointer has to own the new table, since the map's weak one alone would expire at
    // once.
    if (!table)
        table_of(name) = table = std::make_shared<settings_translation_table>();
    return table;
}

void settings_translation_table_add(settings_translation_table &table, int flags, std::string_view key,
                                    std::string_view label, std::string_view description)
{
    table.entries.insert({std::string(key), {flags, {std::string(label), std::string(description)}}});
}

settings_translation_ptr settings_translation_table_parse(const char *name, const char *text)
{
    if (!text) {
        puts("INFO: null ptr");
        return nullptr;
    }
    settings_translation_ptr table = settings_translation_table_new(name);
    const auto lex = clv_lex_new(KEYWORDS, LEX_NO_CASE | LEX_ESCAPES | LEX_NEWLINE_BLANK);
    clv_lex_set_buf(*lex, clv_lex_buf_mem_new(text));
    // Tokens other than the keyword are skipped. When a label is faulty, those added before it
    // stay in the table.
    for (int id; (id = clv_next_token(*lex).id) != LEX_END;)
        if (id == GET_PARBOX && !read_label(*lex, *table))
            break;
    return table;
}

settings_label settings_translation_table_lang_get(const settings_translation_table *table, const char *name,
                                                   const char *value)
{
    if (!name && !value)
        return {"Null pointer 2", ""};
    return find_label(name, value, [&](const std::string &key, settings_label &label) {
        static const settings_translation_table none;
        // A null table is replaced by the empty one, so the lookup ends in find_label()'s fallback
        // and its log line.
        const auto &entries = (table ? table : &none)->entries;
        const auto found = entries.find(key);
        if (found == entries.end())
            return false;
        label = found->second.label;
        return true;
    });
}
