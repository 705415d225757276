/*
 * Connects the built-in functions with the script that calls them: their tables go into its symbol
 * table, and a running built-in reads its arguments from the stack and leaves its result in
 * script.result. The machine in name_exec.cpp sets stack_ptr before it calls a built-in, and the
 * readers count from there, so they hold good only during such a call. A wrong call is reported by
 * a message; name_check_path also sets script.error, which ends the run once the built-in returns.
 */
#include "naming/name_builtin.h"

#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "naming/name_path.h"

namespace
{

// In the words of messages.
const char *type_word(int type)
{
    switch (type) {
    case NAME_INT: return "int";
    case NAME_DATA: return "data";
    case NAME_STRING: return "str";
    case NAME_BUILTIN: return "c-function";
    case NAME_FUNCTION: return "function";
    case NAME_PTR: return "ptr";
    default: return "unknown";
    }
}

// Has to outlive the calls, since name_stack_get_str returns a reference to it when there is no
// text.
const std::string NO_TEXT;

// On the stack lie the arguments in their order and, above them, their count.
name_slot *argument_slot(const name_script &script, int argument)
{
    // stack_ptr is the next free place, so the count lies at -1 and the last argument at -2. With
    // three arguments the first is at -2 - (3 - 1) = -4.
    int count = name_stack_count(script);
    return argument >= 1 && argument <= count ? script.stack_ptr - 2 - (count - argument) : nullptr;
}

void set_result(name_script &script, name_type type, int64_t number)
{
    script.result.value = {type, number};
    script.result.source = nullptr;
}

} // namespace

void name_init_builtin_functions(name_script &script)
{
    for (std::span<const name_builtin> table :
         {name_text_builtins, name_list_builtins, name_join_builtins, name_output_builtins})
        for (const name_builtin &row : table)
            name_symtab_install(script.symtab, row.name, name_new_value::builtin(row.run));
}

int name_stack_count(const name_script &script)
{
    return static_cast<int>(script.stack_ptr[-1].value.number);
}

const name_slot *name_stack_get(const name_script &script, int argument)
{
    return argument_slot(script, argument);
}

int name_stack_get_datatyp(const name_script &script, int argument)
{
    const name_slot *slot = name_stack_get(script, argument);
    return slot ? slot->value.type : 0;
}

int name_stack_get_int(const name_script &script, int argument)
{
    return static_cast<int>(name_stack_get_ptr(script, argument));
}

int64_t name_stack_get_ptr(const name_script &script, int argument)
{
    const name_slot *slot = name_stack_get(script, argument);
    // The number of a text is the address of its string, which is of no use as a value, so a text
    // reads as 0.
    return slot && slot->value.type != NAME_STRING ? slot->value.number : 0;
}

const std::string &name_stack_get_str(const name_script &script, int argument)
{
    const name_slot *slot = name_stack_get(script, argument);
    return slot && slot->value.type == NAME_STRING ? slot->value.text() : NO_TEXT;
}

bool name_stack_set_str(name_script &script, int argument, std::string_view text)
{
    name_slot *slot = argument_slot(script, argument);
    if (!slot || slot->value.type != NAME_STRING) {
        LogPrint(LOG_TIME, "name_stack_set_str: ERROR wrong typ\n");
        return false;
    }
    // A symbol with storage 0 keeps its text: the new one goes into the place on the stack, and
    // the argument points there, so later reads in this call see it. Otherwise the string behind
    // the argument is overwritten, be it a variable's or, for a pushed result, the place's own.
    if (slot->source && slot->source->storage == 0) {
        slot->own = text;
        slot->value.number = reinterpret_cast<int64_t>(&slot->own);
    } else {
        slot->value.text() = text;
    }
    return true;
}

bool name_check_pars(name_script &script, const char *name, std::string_view types, const char *failure)
{
    int count = name_stack_count(script);
    bool is_open = types.ends_with('+');
    // The '+' is no argument: "ss+" has three characters and wants two arguments.
    int wanted = static_cast<int>(types.size()) - is_open;
    int wrong = 0; // the argument; 0: their count
    if (count < wanted || (count > wanted && !is_open)) {
        name_error_printf(script, "%s: ERROR wrong par count %d\n", name, count);
    } else {
        // Goes from the last argument to the first, so of several wrong ones the last is reported.
        // For "si" called with two texts it stops at 2, and that number goes into `failure`; when
        // all fit, it ends at 0.
        for (wrong = wanted; wrong > 0; --wrong) {
            name_type type = types[wrong - 1] == 's'   ? NAME_STRING
                             : types[wrong - 1] == 'i' ? NAME_INT
                                                       : NAME_PTR;
            if (name_stack_get_datatyp(script, wrong) == type)
                continue;
            name_error_printf(script, "ERROR: %s par %d %s expected\n", name, wrong,
                              type == NAME_STRING ? "string" : type_word(type));
            break;
        }
        if (wrong == 0)
            return true;
    }
    if (failure)
        name_ret_set_str(script, clv_strdup_printf(failure, wrong));
    else
        name_ret_set_int(script, -1);
    return false;
}

bool name_check_path(name_script &script, const char *name, const std::string &path)
{
    if (!name_finalize_cmds(script) || name_path_valid(path))
        return true;
    name_error_printf(script, "%s: ERROR invalid path >%s<\n", name, path.c_str());
    script.error = NAME_ERR_SCRIPT;
    return false;
}

bool name_check_writes(name_script &script, const char *name)
{
    if (!script.writes && script.left_out.insert(name).second)
        LogPrint(LOG_TIME, "%s: only finalize does this >%s<\n", name, script.capture_path.c_str());
    return script.writes;
}

// Unlike name_check_pars it sets no result. The places are filled one by one, so when the second
// argument has a wrong type, the first place is already written.
bool name_get_stack_pars(name_script &script, int count, std::initializer_list<name_par> places)
{
    int given = name_stack_count(script), wanted = static_cast<int>(places.size());
    if ((count > 0 && given != count) || given < wanted) {
        name_error_printf(script, "%s: ERROR wrong par count must=%d have=%d\n", __func__,
                          count > 0 ? count : wanted, given);
        return false;
    }
    int argument = 0;
    for (const name_par &place : places) {
        ++argument;
        int type = name_stack_get_datatyp(script, argument);
        if (type != place.type) {
            name_error_printf(script, "%s: ERROR: wrong datatyp parameter %d  %d:%s expected %d:%s\n",
                              __func__, argument, type, type_word(type), place.type, type_word(place.type));
            return false;
        }
        if (place.text)
            *place.text = name_stack_get_str(script, argument);
        else
            *place.number = name_stack_get_int(script, argument);
    }
    return true;
}

void name_ret_set_int(name_script &script, int value) { set_result(script, NAME_INT, value); }
void name_ret_set_ptr(name_script &script, int64_t handle) { set_result(script, NAME_PTR, handle); }

void name_ret_set_str(name_script &script, std::string_view text)
{
    // The value gets the address of result.own; move_result in name_exec.cpp recognizes it and
    // swaps the buffers instead of copying.
    script.result.own = text;
    set_result(script, NAME_STRING, reinterpret_cast<int64_t>(&script.result.own));
}
