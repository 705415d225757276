#pragma once

#include "foundation/clv_lex.h"
#include "naming/name_script.h"

// The words of the naming language. Some are only kept free.
enum name_keyword : int {
    W_INT = 20001,
    W_PTR,
    W_STRING,
    W_CHAR,
    W_INPUT,
    W_INIT,
    W_EXEC,
    W_IF,
    W_ELSE,
    W_EXTERN,
    W_SWITCH,
    W_CASE,
    W_DEFAULT,
    W_BREAK,
    W_FUNCTION,
    W_RETURN,
    W_EVENT,
    W_EVENT_TEXT,
    W_EVENT_BARCODE,
    W_EVENT_TYP,
    W_NONE,
    W_PERSISTENT,
    W_LOCAL,
    W_EVOLVING,
    W_PREVIOUS,
    W_PROTOTYPE,
};

// Parses the source that is attached to the lexer and writes the script's program. How deep its stack gets;
// nothing when there was a fault, which has been reported.
std::optional<int> name_parse(name_script &script, clv_lex &lex);
