/*
 * Checks a name byte by byte, so UTF-8 letters stay bare, while an empty name, a leading digit or
 * a keyword brings quotes.
 */
#include "foundation/lex_name.h"

#include <algorithm>
#include <glib.h>

std::string lex_name(const clv_lex &lex, std::string_view name)
{
    auto is_word = [](char c) {
        return g_ascii_isalnum(c) || c == '_' || static_cast<unsigned char>(c) >= 0x80;
    };
    if (!name.empty() && !g_ascii_isdigit(name[0]) && std::ranges::all_of(name, is_word) &&
        lex.keyword(name) == LEX_ID)
        return std::string(name);
    return '"' + lex_esc_str(name) + '"';
}
