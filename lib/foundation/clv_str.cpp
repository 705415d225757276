#include "foundation/clv_str.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <strings.h>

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
    va_copy(again, arguments);
    std::string text(256, '\0');
    int length = vsnprintf(text.data(), text.size() + 1, format, arguments);
    if (length > static_cast<int>(text.size())) {
        text.resize(static_cast<size_t>(length));
        vsnprintf(text.data(), text.size() + 1, format, again);
    }
    va_end(again);
    text.resize(static_cast<size_t>(std::max(length, 0)));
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

bool clv_str_same(std::string_view a, std::string_view b)
{
    return a.size() == b.size() && strncasecmp(a.data(), b.data(), a.size()) == 0;
}

std::optional<width_height> clv_str_get_width_height(const char *text)
{
    std::string_view all = text ? text : "";
    size_t x = all.find('x');
    if (x == std::string_view::npos)
        return {};
    width_height size;
    const char *middle = all.data() + x, *end = all.data() + all.size();
    if (std::from_chars(all.data(), middle, size.width).ptr != middle || x == 0 ||
        std::from_chars(middle + 1, end, size.height).ec != std::errc())
        return {};
    return size;
}

double clv_atof(const char *text)
{
    if (!text || !((*text >= '0' && *text <= '9') || *text == '.'))
        return 0;
    double value = 0;
    std::string_view all(text);
    std::from_chars(all.data(), all.data() + all.size(), value);
    return value;
}

std::string clv_ftoa(double value, int decimals)
{
    char buffer[512]; // the longest double has 309 digits before its point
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
        line += i == 7 ? " - " : i == 15 ? "" : " ";
    }
    return line;
}

std::string hex_dump_byte_line_ext(std::string_view bytes)
{
    std::string line = hex_dump_byte_line(bytes) + "  ";
    for (char c : bytes.substr(0, 16))
        line += c >= 32 && c <= 126 ? c : '.';
    return line;
}
