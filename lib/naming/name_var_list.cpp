#include "naming/name_var_list.h"

#include "foundation/clv_lex.h"
#include "foundation/log.h"

#include <algorithm>

namespace
{

// "  int    count = 5;" with " = " and ";".
std::string line(const name_var &variable, const char *between, const char *end)
{
    auto *text = std::get_if<std::string>(&variable.value);
    std::string value =
        text ? "\"" + lex_esc_str(*text) + "\"" : std::to_string(std::get<int64_t>(variable.value));
    return (text ? "  string " : "  int    ") + variable.name + between + value + end + "\n";
}

} // namespace

bool name_var_list_add(std::vector<name_var> &list, name_var variable)
{
    bool is_new = std::none_of(list.begin(), list.end(),
                               [&](const name_var &other) { return other.name == variable.name; });
    if (is_new)
        list.push_back(std::move(variable));
    else
        LogPrint(LOG_TIME, "%s: Doublette found >%s<\n", __func__, variable.name.c_str());
    return is_new;
}

void name_var_list_print(FILE *out, const std::vector<name_var> &list)
{
    for (const name_var &variable : list)
        fputs(line(variable, " ", "").c_str(), out);
}

std::string name_var_list_gen_init_section(const std::vector<name_var> &list)
{
    std::string section;
    for (const name_var &variable : list)
        section += line(variable, " = ", ";");
    return section;
}
