#include "naming/name_words.h"

#include "foundation/sprintf_date.h"
#include "naming/name_script.h"

#include <algorithm>

namespace
{

struct numeral {
    int value;
    const char *text;
};

constexpr numeral NUMERALS[] = {{1000, "M"}, {900, "CM"}, {500, "D"}, {400, "CD"}, {100, "C"},
                                {90, "XC"},  {50, "L"},   {40, "XL"}, {10, "X"},   {9, "IX"},
                                {5, "V"},    {4, "IV"},   {1, "I"}};

std::string in_words_of(const name_script &script, std::string english)
{
    std::string variable = english;
    variable[0] += 'a' - 'A';
    const name_sym *sym = name_symtab_get(script.symtab, variable);
    return sym && sym->value.type == NAME_STRING ? sym->text : english;
}

} // namespace

std::string int2roman(int value)
{
    if (value < 1 || value > 3899)
        return "error";
    std::string text;
    for (const numeral &row : NUMERALS)
        for (; value >= row.value; value -= row.value)
            text += row.text;
    return text;
}

std::string int2letter(int value, bool upper)
{
    if (value < 1 || value > 1'000'000)
        return "error";
    std::string text;
    for (; value > 0; value = (value - 1) / 26)
        text += static_cast<char>((upper ? 'A' : 'a') + (value - 1) % 26);
    std::reverse(text.begin(), text.end());
    return text;
}

std::string name_gen_date_str(const name_script &script, std::string_view format, uint32_t time)
{
    std::string text;
    for (size_t i = 0; i < format.size(); ++i) {
        if (format[i] != '%') {
            text += format[i];
            continue;
        }
        if (++i == format.size() || format[i] == 's')
            continue;
        std::string field = sprintf_date(format.substr(i - 1, 2), time);
        text += format[i] == 'A' || format[i] == 'B' ? in_words_of(script, field) : field;
    }
    return text;
}
