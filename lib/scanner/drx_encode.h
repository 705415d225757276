#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

// Writes key=value messages, as scanners take them in queries and the suite sends them between its parts.
// The other side reads them with min_lex_split_msg_get_ext. Keys are written as they are.

struct drx_query_pair {
    std::string_view key, value; // no value: the key stands alone
};

// '&', {{"cmd", "image"}, {"file", "a b.tif"}} gives "cmd=image&file=a%20b.tif".
std::string drx_encode_querry_fmt_strdup(char separator, std::initializer_list<drx_query_pair> pairs);

std::string drx_encode(std::string_view text); // all but letters, digits and -._~ as %XX
