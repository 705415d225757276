/*
 * Searches small tables from top to bottom and returns the first match, or else the caller's
 * `none`, so the order of rows decides between duplicates.
 */
#include "foundation/name_table.h"

int trans_str_id(std::span<const name_id> table, const char *text, int none)
{
    // A string_view must not be compared with a null pointer.
    if (text)
        for (const name_id &row : table)
            if (std::string_view(row.name) == text)
                return row.id;
    return none;
}

const char *trans_id_str(std::span<const name_id> table, int id, const char *none)
{
    for (const name_id &row : table)
        if (row.id == id)
            return row.name;
    return none;
}

const char *trans_str_str(std::span<const name_text> table, const char *text, const char *none)
{
    if (text)
        for (const name_text &row : table)
            if (std::string_view(row.name) == text)
                return row.text;
    return none;
}
