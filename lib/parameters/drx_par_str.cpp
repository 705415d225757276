#include "parameters/drx_par_str.h"

#include "foundation/clv_str.h"

namespace
{

// After the opening quote. A backslash keeps a quote or a backslash; before anything else both are dropped.
void take_quoted(const char *&at, std::string &text)
{
    while (*at && *at != '"') {
        if (*at != '\\') {
            text += *at++;
        } else if (*++at) {
            if (*at == '"' || *at == '\\')
                text += *at;
            ++at;
        }
    }
    if (*at)
        ++at;
}

// Takes the text up to the character that ends it, which goes too.
std::string take_text(const char *&at, char end, bool may_be_doubled)
{
    std::string text;
    while (*at) {
        if (*at == '"') {
            take_quoted(++at, text);
            continue;
        }
        if (*at == end) {
            ++at;
            if (!may_be_doubled || *at != end)
                break;
        }
        text += *at++;
    }
    return text;
}

std::string quoted(std::string_view text)
{
    std::string out = "\"";
    for (char c : text) {
        if (c == '"' || c == '\\')
            out += '\\';
        out += c;
    }
    return out + '"';
}

std::string written_name(const std::string &name, char separator, char assign)
{
    bool is_plain =
        name.find('"') == name.npos && name.find(assign) == name.npos && !name.starts_with(separator);
    return is_plain ? name : quoted(name);
}

std::string written_value(const std::string &value, char separator, char assign)
{
    bool is_plain = value.find('"') == value.npos && !value.starts_with(assign);
    return is_plain ? clv_string_set_escape_char(value, separator) : quoted(value);
}

} // namespace

bool drx_par_str_get_next(const char *&cursor, drx_par_list_entry &pair, char separator, char assign)
{
    if (cursor && *cursor == separator)
        ++cursor;
    if (!cursor || !*cursor)
        return false;
    pair.name = take_text(cursor, assign, false);
    if (*cursor == assign)
        ++cursor;
    pair.value = take_text(cursor, separator, true);
    return true;
}

std::optional<std::string> drx_par_str_get_par(const char *text, std::string_view name)
{
    for (drx_par_list_entry pair; drx_par_str_get_next(text, pair);)
        if (clv_str_same(pair.name, name))
            return pair.value;
    return {};
}

drx_par_list drx_gen_par_list_from_str(const char *text, char separator, char assign)
{
    drx_par_list list;
    for (drx_par_list_entry pair; drx_par_str_get_next(text, pair, separator, assign);)
        list.push_back(pair);
    return list;
}

msg_list drx_par_str_split_msg(const char *text)
{
    msg_list list;
    for (drx_par_list_entry pair; drx_par_str_get_next(text, pair);)
        list.push_back({pair.name, pair.value});
    return list;
}

void drx_par_str_add(std::string &text, const drx_par_list_entry &pair, char separator, char assign)
{
    if (!text.empty())
        text += separator;
    text +=
        written_name(pair.name, separator, assign) + assign + written_value(pair.value, separator, assign);
}

std::string drx_gen_str_from_par_list(const drx_par_list &list, char separator, char assign)
{
    std::string text;
    for (const drx_par_list_entry &pair : list)
        if (!pair.name.empty())
            drx_par_str_add(text, pair, separator, assign);
    // A last name without a value stands alone. Before another pair it would be read as one with the next.
    if (!list.empty() && !list.back().name.empty() && list.back().value.empty())
        text.pop_back();
    return text;
}

std::string drx_par_str_change_settings(const char *settings, const char *changes)
{
    drx_par_list list = drx_gen_par_list_from_str(settings);
    for (drx_par_list_entry &pair : list)
        pair.value = drx_par_str_get_par(changes, pair.name).value_or(pair.value);
    return drx_gen_str_from_par_list(list);
}

std::string drx_par_str_merge_par_str(const char *settings, const char *changes)
{
    drx_par_list list = drx_gen_par_list_from_str(settings), added;
    for (const drx_par_list_entry &pair : drx_gen_par_list_from_str(changes)) {
        bool is_known = false;
        for (drx_par_list_entry &each : list)
            if (clv_str_same(each.name, pair.name)) {
                each.value = pair.value;
                is_known = true;
            }
        if (!is_known)
            added.push_back(pair);
    }
    list.insert(list.end(), added.begin(), added.end());
    return drx_gen_str_from_par_list(list);
}
