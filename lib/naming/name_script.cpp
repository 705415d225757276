#include "naming/name_script.h"

#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "foundation/name_table.h"

namespace
{

constexpr name_id ERROR_NAMES[] = {
    {"NAME_ERR_NONE\n", NAME_ERR_NONE},
    {"NAME_ERR_NO_FILE\n", NAME_ERR_NO_FILE},
    {"NAME_ERR_NO_LEX\n", NAME_ERR_NO_LEX},
    {"NAME_ERR_NO_LEX_BUF\n", NAME_ERR_NO_LEX_BUF},
    {"NAME_ERR_OPEN_FILE\n", NAME_ERR_OPEN_FILE},
    {"NAME_ERR_DUP_SYMBOL\n", NAME_ERR_DUP_SYMBOL},
    {"NAME_ERR_UNKNOWN_SYMBOL\n", NAME_ERR_UNKNOWN_SYMBOL},
    {"NAME_ERR_WRONG_SYMBOL_TYPE\n", NAME_ERR_WRONG_SYMBOL_TYPE},
    {"NAME_ERR_SYNTAX_ERR\n", NAME_ERR_SYNTAX_ERR},
    {"NAME_ERR_MEMORY\n", NAME_ERR_MEMORY},
    {"NAME_ERR_PARSE\n", NAME_ERR_PARSE},
    {"NAME_ERR_OPEN_SCRIPT\n", NAME_ERR_OPEN_SCRIPT},
    {"NAME_ERR_SCRIPT\n", NAME_ERR_SCRIPT},
    {"NAME_ERR_EXEC_SCRIPT\n", NAME_ERR_EXEC_SCRIPT},
    {"NAME_ERR_UNDEFINED_SYMBOL\n", NAME_ERR_UNDEFINED_SYMBOL},
    {"NAME_ERR_NO_FILE_MEM\n", NAME_ERR_NO_FILE_MEM},
    {"NAME_ERR_NULL_PTR\n", NAME_ERR_NULL_PTR},
    {"NAME_ERR_UNKNOWN_FUNCTION\n", NAME_ERR_UNKNOWN_FUNCTION},
    {"NAME_ERR_UNKNOWN_OPCODE\n", NAME_ERR_UNKNOWN_OPCODE},
    {"NAME_ERR_STACK_UNDERFLOW\n", NAME_ERR_STACK_UNDERFLOW},
    {"NAME_ERR_STACK_OVERFLOW\n", NAME_ERR_STACK_OVERFLOW},
    {"NAME_ERR_UNRESOLVED_REFERENZEN\n", NAME_ERR_UNRESOLVED_REFERENZEN},
};

const std::string NO_TEXT;

constexpr name_id STORAGE_CLASSES[] = {{"persistent", 1}, {"local", 2}, {"evolving", 3}};

} // namespace

name_script::name_script()
{
    message = [this](const char *text) { print_err_stdout_func(*this, text); };
    symtab.message = [this](const char *text) { message(text); };
}

name_script::~name_script()
{
    if (debug_flags & NAME_DEBUG_SYMBOLS)
        name_symtab_print(symtab);
}

FILE *name_finalize_cmds(const name_script &script)
{
    const name_sym *file = name_symtab_get(script.symtab, "__var_finalize_cmd_fp__");
    return file && file->value.type == NAME_PTR ? script.files.get(file->value.number) : nullptr;
}

void name_error_printf(name_script &script, const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    std::string text = clv_strdup_vprintf(format, arguments);
    va_end(arguments);
    script.message(text.c_str());
}

void name_trace(const name_script &script, name_debug flag, const char *format, ...)
{
    if (!(script.debug_flags & flag))
        return;
    va_list arguments;
    va_start(arguments, format);
    vprintf(format, arguments);
    va_end(arguments);
}

void print_err_stdout_func(name_script &script, const char *text)
{
    fputs(text, stdout);
    script.messages.emplace_back(text);
}

void print_err_func(name_script &script, const char *text)
{
    LogPrint(LOG_TIME, "NAME_INFO %s", text);
    dbg_printf("NAME_INFO %s", text);
    script.messages.emplace_back(text);
}

std::string name_get_error_str(const name_script &script, const char *heading)
{
    std::string all = heading ? std::string(heading) + '\n' : "";
    for (const std::string &text : script.messages)
        all += text + '\n';
    return all;
}

std::string name_get_last_error(const name_script &script)
{
    return script.messages.empty() ? "" : clv_str_trim(clv_str_one_line(script.messages.back()));
}

const char *name_err_str(int code) { return trans_id_str(ERROR_NAMES, code, "NAME_ERR_UNKNOWN\n"); }

const char *name_get_storage_class_str(int storage_class)
{
    return trans_id_str(STORAGE_CLASSES, storage_class, "none");
}
