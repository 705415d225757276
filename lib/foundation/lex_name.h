#pragma once

#include "foundation/clv_lex.h"

// A name as a text format has to show it: as it is when the lexer reads it back as one word that is no
// keyword of the format, else escaped and in quotes.
std::string lex_name(const clv_lex &lex, std::string_view name);
