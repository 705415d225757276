#include "parameters/drx_scan_par.h"

#include "foundation/min_lex.h"
#include "foundation/name_table.h"

#include <cstring>

namespace
{
enum { PARAMETER = 1, SETTINGS, INFO_FILE, FRONT, BACK };
constexpr name_id parameter_ids[] = {
    {"parameter", PARAMETER}, {"settings", SETTINGS}, {"info_file", INFO_FILE},
    {"front", FRONT},         {"back", BACK},
};

void skip_statement(const char *&cursor)
{
    if (const char *end = strchr(cursor, ';'))
        cursor = end + 1;
}

// A word or a quoted text, the last of its statement that counts.
std::string take_value(const char *&cursor)
{
    std::string value;
    cursor += strspn(cursor, " \t\r\n");
    if (*cursor == '"') {
        clv_min_lex_get_str(cursor, value);
    } else {
        value.assign(cursor, strcspn(cursor, " \t\r\n;"));
        cursor += value.size();
    }
    skip_statement(cursor);
    return value;
}

void add_line(std::string &text, const std::string &line)
{
    if (!text.empty())
        text += '\n';
    text += line;
}
} // namespace

void drx_scan_par_add_par_str(drx_scan_par &list, const char *text, int side)
{
    if (!text)
        return;
    drx_scan_par_entry entry{side, text, ""};
    if (strncmp(text, "parameter", strlen("parameter")) != 0) {
        list.push_back(entry);
        return;
    }
    bool has_settings = false;
    while (int word = clv_min_lex_get_id_delimiter(text, parameter_ids, ';'))
        switch (word) {
        case PARAMETER: break;
        case SETTINGS:
            entry.settings = take_value(text);
            has_settings = true;
            break;
        case INFO_FILE: add_line(entry.info, take_value(text)); break;
        case FRONT:
        case BACK: entry.side = word == BACK; break;
        default: take_value(text);
        }
    if (has_settings)
        list.push_back(entry);
}
