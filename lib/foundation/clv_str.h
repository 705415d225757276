#pragma once

#include <cstdarg>
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

[[gnu::format(printf, 1, 2)]] std::string clv_strdup_printf(const char *format, ...);
std::string clv_strdup_vprintf(const char *format, va_list arguments);

// Without the blanks and tabs at both ends.
std::string clv_str_trim(std::string_view text);
// Without one double quote at the start and one at the end.
std::string clv_str_trim_hk(std::string_view text);
// Every `escape` doubled.
std::string clv_string_set_escape_char(std::string_view text, char escape);
// Every control character as a blank: what others say stays on its line, and begins none of a log.
std::string clv_str_one_line(std::string_view text);
// Replaces in place and tells how many.
size_t clv_str_replace_char(std::string &text, char from, char to);

// UTF-8 for sure, with U+FFFD where it was damaged: GTK reads beyond the end of other texts.
std::string clv_str_valid(std::string_view text);

// Compared without regard to ASCII case.
bool clv_str_same(std::string_view a, std::string_view b);

struct width_height {
    int width, height;
};
// "640x480"; nothing when either number is missing.
std::optional<width_height> clv_str_get_width_height(const char *text);
// The whole text is a number; nothing when it is none, or too long a one.
std::optional<int> clv_str_get_int(std::string_view text);

// A number with a point as decimal separator, whatever the user's locale. No sign, no leading blank:
// such a text reads as 0. Reading stops at the first character that is not part of the number.
double clv_atof(const char *text);
// The same number written with `decimals` places, whatever the locale.
std::string clv_ftoa(double value, int decimals = 6);

// Up to 16 bytes as "XX XX ... - XX": 49 characters for a full line; the second form adds the
// printable characters.
std::string hex_dump_byte_line(std::string_view bytes);
