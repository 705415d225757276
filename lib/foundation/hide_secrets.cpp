#include "foundation/hide_secrets.h"

#include <glib.h>

#include <algorithm>

namespace
{

bool in_name(char letter)
{
    return g_ascii_isalnum(letter) || letter == '_' || letter == '-' || letter == '.';
}

size_t after_blanks(std::string_view text, size_t at)
{
    return std::min(text.find_first_not_of(" \t", at), text.size());
}

size_t after_name(std::string_view text, size_t at)
{
    while (at < text.size() && in_name(text[at]))
        ++at;
    return at;
}

size_t after_quoted(std::string_view text, size_t at)
{
    const char quote = text[at++];
    while (at < text.size() && text[at] != quote)
        at += text[at] == '\\' ? 2 : 1;
    return std::min(at + 1, text.size());
}

// Behind the quotes within a quoted text: \"...\"
size_t after_inner_quotes(std::string_view text, size_t at)
{
    const size_t end = text.find("\\\"", at + 2);
    return end == text.npos ? text.size() : end + 2;
}

struct place {
    size_t begin, end; // begin == end: nothing there
};

// The value behind the next name of a secret that ends at or after `at`; `at` moves behind that name, to the
// end of the text when there is none.
place next_secret(std::string_view text, const std::string &lower, size_t &at)
{
    size_t found = lower.npos;
    for (const char *name : {"passw", "passphrase", "secret", "crypt ", "-ksp"})
        found = std::min(found, lower.find(name, at));
    if (found == lower.npos)
        return {at = text.size(), at};

    size_t begin = found;
    while (begin > 0 && in_name(text[begin - 1]))
        --begin;
    const bool option = text[begin] == '-'; // whose value may follow without quotes, or as the next argument
    at = after_name(text, found);
    if (lower.compare(found, 6, "crypt ") == 0) { // the type of an item, whose name follows
        const size_t name = after_blanks(text, at);
        at = name < text.size() && text[name] == '"' ? after_quoted(text, name) : after_name(text, name);
    } else {
        for (std::string_view end : {"\\\"", "\"", "<"})
            if (text.substr(at).starts_with(end) && (option || end != "<")) {
                at += end.size();
                break;
            }
    }

    size_t value = after_blanks(text, at);
    for (std::string_view key : {"par=", "parh=", "parameter="})
        if (option && text.substr(value).starts_with(key))
            value += key.size();
    bool plain = option;
    if (value < text.size() && (text[value] == '=' || text[value] == ':')) {
        value = after_blanks(text, value + 1);
        plain = true;
    }
    if (value == text.size())
        return {value, value};
    if (text[value] == '"' || text[value] == '\'')
        return {value, after_quoted(text, value)};
    if (text.substr(value).starts_with("\\\""))
        return {value, after_inner_quotes(text, value)};
    if (text[value] == '>') // as logs quote
        return {value + 1,
                std::max(value + 1, std::min({text.find("< >", value), text.rfind('<'), text.size()}))};
    return {value, plain ? std::min(text.find_first_of(" \t&+;,\"'", value), text.size()) : value};
}

// "http://user:password@host"
void hide_logins(std::string &text)
{
    for (size_t at = 0; (at = text.find("://", at)) != text.npos;) {
        at += 3;
        const size_t end = text.find_first_of("@/ \t\"'<", at);
        if (end != text.npos && text[end] == '@')
            text.replace(at, end - at, "***");
    }
}

} // namespace

std::string hide_secrets::text(std::string_view lines)
{
    std::string out;
    for (size_t at = 0; at < lines.size();) {
        const size_t end = std::min(lines.find('\n', at), lines.size());
        out.append(line(lines.substr(at, end - at))).append(lines, end, 1);
        at = end + 1;
    }
    return out;
}

std::string hide_secrets::line(std::string_view text)
{
    std::string lower(text);
    std::transform(lower.begin(), lower.end(), lower.begin(), g_ascii_tolower);

    const size_t start = after_blanks(text, 0);
    if (continues_ && start < text.size() && text[start] == '"')
        return std::string(text.substr(0, start)) + "***";
    continues_ = false;

    std::string out;
    size_t copied = 0;
    for (size_t at = 0; at < text.size();) {
        const place value = next_secret(text, lower, at);
        if (value.begin == value.end)
            continue;
        out.append(text, copied, value.begin - copied).append("***");
        copied = at = value.end;
        continues_ = text[value.begin] == '"' && after_blanks(text, value.end) == text.size();
    }
    out.append(text, copied);
    hide_logins(out);
    return out;
}
