/*
 * Turns source text into a script that name_exec can run. The lexer cuts the source into tokens by
 * KEYWORDS, name_parse fills the script from them, and finish looks for unresolved references and
 * provides the stack. Built-in functions have to be installed between name_comp_new and
 * name_new_parse_and_finish. After an error the program is emptied, and name_exec refuses an empty
 * one.
 */
#include "naming/name_compile.h"

#include "foundation/lang.h"
#include "foundation/log.h"
#include "foundation/name_table.h"
#include "naming/name_code.h"
#include "naming/name_parse.h"

namespace
{

// "def" and "init" are the same token. name_check_reserved_word goes by this table too, so a new
// keyword is at once a reserved word.
constexpr name_id KEYWORDS[] = {
    {"int", W_INT},
    {"ptr", W_PTR},
    {"string", W_STRING},
    {"char", W_CHAR},
    {"input", W_INPUT},
    {"def", W_INIT},
    {"init", W_INIT},
    {"exec", W_EXEC},
    {"if", W_IF},
    {"else", W_ELSE},
    {"extern", W_EXTERN},
    {"switch", W_SWITCH},
    {"case", W_CASE},
    {"default", W_DEFAULT},
    {"break", W_BREAK},
    {"function", W_FUNCTION},
    {"return", W_RETURN},
    {"event", W_EVENT},
    {"event_text", W_EVENT_TEXT},
    {"event_barcode", W_EVENT_BARCODE},
    {"event_typ", W_EVENT_TYP},
    {"none", W_NONE},
    {"persistent", W_PERSISTENT},
    {"local", W_LOCAL},
    {"evolving", W_EVOLVING},
    {"previous", W_PREVIOUS},
    {"prototype", W_PROTOTYPE},
};

constexpr std::string_view NOT_IN_NAMES = "-+?!\"*$%&/()= []\\#~|><.:,;{}@'^`\t\r\n";

int traced_token(clv_lex &lex)
{
    int id = clv_get_token(lex);
    printf("token %d:%d %d >%s<\n", lex.working.at.line, lex.working.at.column, id, lex.working.text.c_str());
    return id;
}

// The stack does not grow during a run, so its size is settled here: a depth of 12 gives 112
// places.
int finish(name_script &script, int depth)
{
    constexpr int ROOM_TO_CALL = 100; // deeper than the source shows
    if (name_symtab_check_unresolved(script.symtab)) {
        name_error_printf(script, "%s", lang_get_string("name", "Unresolved referenz/en\n"));
        return NAME_ERR_UNRESOLVED_REFERENZEN;
    }
    if (script.debug_flags & NAME_DEBUG_CODE)
        name_code_print(script);
    script.stack = std::vector<name_slot>(static_cast<size_t>(depth + ROOM_TO_CALL));
    return NAME_ERR_NONE;
}

std::shared_ptr<name_script> compile_new(std::shared_ptr<clv_lex_buf> source, unsigned debug_flags,
                                         int *error)
{
    // Without a source there is no script, and the error is NAME_ERR_OPEN_FILE. A script that
    // fails to compile is returned all the same, so the caller has to look at `error`.
    auto script = source ? name_comp_new(debug_flags) : nullptr;
    int code = script ? name_new_parse_and_finish(*script, std::move(source)) : NAME_ERR_OPEN_FILE;
    if (error)
        *error = code;
    return script;
}

} // namespace

std::shared_ptr<name_script> name_comp_new(unsigned debug_flags)
{
    auto script = std::make_shared<name_script>();
    script->debug_flags = debug_flags;
    return script;
}

int name_new_parse_and_finish(name_script &script, std::shared_ptr<clv_lex_buf> source)
{
    auto lex = clv_lex_new(KEYWORDS, LEX_ESCAPES | LEX_NEWLINE_BLANK | LEX_LINE_MARKERS);
    clv_lex_set_buf(*lex, std::move(source));
    if (script.debug_flags & NAME_DEBUG_LEX)
        lex->scanner = traced_token;
    std::optional<int> depth = name_parse(script, *lex);
    script.error = depth ? finish(script, *depth) : NAME_ERR_PARSE;
    if (script.error) {
        LogPrint(LOG_TIME, "%s: ERROR %s", __func__, name_err_str(script.error));
        script.program.clear(); // half a program is never run
    }
    return script.error;
}

std::shared_ptr<name_script> name_comp_parse_mem(std::string_view source, unsigned debug_flags, int *error)
{
    return compile_new(clv_lex_buf_mem_new(source), debug_flags, error);
}

bool name_check_reserved_word(std::string_view name)
{
    for (const name_id &row : KEYWORDS)
        if (row.name == name)
            return true;
    return false;
}

char name_check_illegal_char(std::string_view text)
{
    // The order of NOT_IN_NAMES decides: for "a b-c" the result is '-', though the blank stands
    // earlier in the text.
    for (char c : NOT_IN_NAMES)
        if (text.find(c) != text.npos)
            return c;
    return 0;
}
