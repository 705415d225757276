/*
 * Small helpers that format, clean, compare and convert text; they share no state, and a call
 * depends on its arguments alone. Conversions between numbers and text go through from_chars and
 * to_chars where a locale could change the decimal point. Bytes are handled singly except where
 * UTF-8 is checked, which is left to GLib.
 */
#include "foundation/clv_str.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <cstring>
#include <glib.h>

std::string clv_strdup_printf(const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    std::string text = clv_strdup_vprintf(format, arguments);
    va_end(arguments);
    return text;
}

std::string clv_strdup_vprintf(const char *format, va_list arguments)
{
    va_list again;
    // The first formatting uses the arguments up; a second one needs this copy.
    va_copy(again, arguments);
    char buffer[512]; // most texts fit, and are formatted once
    size_t length = static_cast<size_t>(std::max(vsnprintf(buffer, sizeof buffer, format, arguments), 0));
    std::string text(buffer, std::min(length, sizeof buffer - 1));
    // vsnprintf tells the full length even when it cuts: 511 characters fit beside the closing
    // null, 512 do not. An error counts as length 0 and gives an empty text.
    if (length >= sizeof buffer) {
        text.resize(length);
        vsnprintf(text.data(), length + 1, format, again);
    }
    va_end(again);
    return text;
}

std::string clv_str_trim(std::string_view text)
{
    size_t first = text.find_first_not_of(" \t");
    if (first == std::string_view::npos)
        return {};
    return std::string(text.substr(first, text.find_last_not_of(" \t") - first + 1));
}

std::string clv_str_trim_hk(std::string_view text)
{
    if (text.starts_with('"'))
        text.remove_prefix(1);
    // Looked at after the first quote is gone, so a text of a single quote becomes empty and is
    // not shortened twice.
    if (text.ends_with('"'))
        text.remove_suffix(1);
    return std::string(text);
}

std::string clv_string_set_escape_char(std::string_view text, char escape)
{
    std::string out;
    for (char c : text)
        out.append(c == escape ? 2 : 1, c);
    return out;
}

std::string clv_str_one_line(std::string_view text)
{
    std::string out(text);
    // Only ASCII control characters match, so the bytes of longer UTF-8 characters stay as they
    // are.
    std::ranges::replace_if(
        out, [](char c) { return g_ascii_iscntrl(c); }, ' ');
    return out;
}

size_t clv_str_replace_char(std::string &text, char from, char to)
{
    size_t replaced = 0;
    for (char &c : text)
        if (c == from) {
            c = to;
            ++replaced;
        }
    return replaced;
}

std::string clv_str_valid(std::string_view text)
{
    // An empty view may hold a null pointer, so it is answered before GLib sees it.
    if (text.empty() || g_utf8_validate(text.data(), static_cast<gssize>(text.size()), nullptr))
        return std::string(text);
    gchar *made = g_utf8_make_valid(text.data(), static_cast<gssize>(text.size()));
    std::string valid = made;
    g_free(made);
    return valid;
}

// Not strncasecmp: in a Turkish locale "FILE" and "file" are two words.
bool clv_str_same(std::string_view a, std::string_view b)
{
    return a.size() == b.size() && g_ascii_strncasecmp(a.data(), b.data(), a.size()) == 0;
}

std::optional<width_height> clv_str_get_width_height(const char *text)
{
    width_height size;
    // Nine characters for each number always fit into an int. What follows the second number is
    // ignored.
    if (!text || sscanf(text, "%9dx%9d", &size.width, &size.height) != 2)
        return {};
    return size;
}

std::optional<int> clv_str_get_int(std::string_view text)
{
    int number;
    const char *const all = text.data() + text.size();
    const auto [end, error] = std::from_chars(text.data(), all, number);
    // Reading must have reached the end: "12px" stops at 'p' and gives nothing.
    return error == std::errc() && end == all ? std::optional(number) : std::nullopt;
}

double clv_atof(const char *text)
{
    if (!text || !((*text >= '0' && *text <= '9') || *text == '.'))
        return 0;
    double value = 0;
    // from_chars wants an end, and strspn finds one without passing the closing null. If no number
    // can be read, as from ".", value keeps its 0.
    std::from_chars(text, text + strspn(text, "0123456789.eE+-"), value);
    return value;
}

std::string clv_ftoa(double value, int decimals)
{
    char buffer[512]; // the longest double has 309 digits before its point
    // At most 100 places, with the sign, 309 digits and the point, stay below 512, so to_chars
    // cannot run out of room.
    auto end = std::to_chars(buffer, buffer + sizeof buffer, value, std::chars_format::fixed,
                             std::clamp(decimals, 0, 100));
    return std::string(buffer, end.ptr);
}

std::string hex_dump_byte_line(std::string_view bytes)
{
    std::string line;
    for (size_t i = 0; i < std::min<size_t>(bytes.size(), 16); ++i) {
        char hex[4];
        snprintf(hex, sizeof hex, "%02X", static_cast<unsigned char>(bytes[i]));
        line += hex;
        // A full line has 32 digits, 14 blanks and one " - ", 49 characters in all. A shorter line
        // ends with the separator of its last byte.
        line += i == 7 ? " - " : i == 15 ? "" : " ";
    }
    return line;
}
