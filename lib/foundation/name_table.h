#pragma once

#include <span>
#include <string_view>

// A constexpr table of names and their numbers: option tables, keyword tables, unit names and the like.
struct name_id {
    const char *name;
    int id;
};

// The number of the row whose name is exactly `text`, else `none`. Absent text finds nothing.
int trans_str_id(std::span<const name_id> table, const char *text, int none);

// The name of the first row with that number, else `none`.
const char *trans_id_str(std::span<const name_id> table, int id, const char *none);

// The same for a table of names and texts.
struct name_text {
    const char *name, *text;
};
const char *trans_str_str(std::span<const name_text> table, const char *text, const char *none);
