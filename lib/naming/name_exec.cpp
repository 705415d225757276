/*
 * Runs a function of a compiled script. name_exec finds the function's entry, and run carries out
 * one instruction after another until I_HALT or an error. Operands, arguments, their count and
 * return addresses share one stack of fixed size; what a call gives back travels through
 * script.result. Only script.error tells how a run ended, since the returned number can be -1
 * after a good run too.
 */
#include "foundation/lang.h"
#include "foundation/log.h"
#include "naming/name_code.h"

#include <exception>
#include <functional>
#include <limits>

// The stack machine. All memory that a run needs is there before it: texts are copied into, or exchanged
// with, the buffers that variables and stack places already have.

namespace
{

// Between the result and the stack. A text that is kept with the value moves along; others are copied.
void move_result(name_slot &from, name_slot &to)
{
    to.value = from.value;
    to.source = from.source;
    if (from.value.type != NAME_STRING)
        return;
    // When the text lies in the giver's own buffer, the two buffers are swapped. Otherwise it
    // belongs to a symbol, which may change later, so it has to be copied.
    if (&from.value.text() == &from.own)
        to.own.swap(from.own);
    else
        to.own = from.value.text();
    // A text value is the address of its string, and the value taken over still has the old
    // address.
    to.value.number = reinterpret_cast<int64_t>(&to.own);
}

// False: the variable has another type.
bool assign(name_sym &to, name_slot &from)
{
    name_type type = to.value.type;
    // An assignment to a function changes nothing and still counts as done.
    if (type == NAME_BUILTIN || type == NAME_FUNCTION)
        return true;
    if (type != from.value.type)
        return false;
    // An int variable keeps 32 bits, the stack 64: 2147483647 + 1 is stored as -2147483648.
    if (type == NAME_INT)
        to.value.number = static_cast<int32_t>(from.value.number);
    else if (type == NAME_PTR)
        to.value.number = from.value.number;
    else if (&from.value.text() == &from.own)
        to.text.swap(from.own);
    else
        to.text = from.value.text();
    return true;
}

// Numbers are compared and divided without a sign: -1 > 0 holds.
template <typename OPERATION>
void calculate(name_slot *top, OPERATION operation)
{
    name_value &a = top[-1].value;
    const name_value &b = top[0].value;
    if (a.type == NAME_STRING) // the result has the type of the left side, but is no text
        a.type = NAME_DATA;
    // Without a sign, overflow wraps instead of being undefined: 2 - 5 becomes 2^64 - 3, and the
    // cast back makes it -3.
    a.number =
        static_cast<int64_t>(operation(static_cast<uint64_t>(a.number), static_cast<uint64_t>(b.number)));
}

bool can_divide(const name_slot *top)
{
    int64_t a = top[-1].value.number, b = top[0].value.number;
    // The smallest 64-bit number by -1 is refused as well, as its signed quotient does not fit
    // into 64 bits.
    return b != 0 && !(b == -1 && a == std::numeric_limits<int64_t>::min());
}

// 0: none. A prototype can have become a variable after a call of it was compiled.
int64_t function_address(const name_sym &sym)
{
    // 0 is free to mean none, because a function's entry lies two instructions before its body,
    // which therefore never begins at 0.
    return sym.value.type == NAME_FUNCTION ? sym.value.number : 0;
}

// Ends a run with a message; the image gets a name that shows it.
int64_t fault(name_script &script, int error, const char *what, const char *function)
{
    LogPrint(LOG_TIME, "name_exec: %s >%s<\n", name_err_str(error), function);
    name_error_printf(script, "%s in function %s\n", what, function);
    if (name_sym *name = name_symtab_get(script.symtab, "image_name"))
        name_symtab_set(script.symtab, *name, "ERROR in script");
    script.error = error;
    return script.result.value.number;
}

void trace_result(const name_script &script, const name_sym &function)
{
    const name_value &result = script.result.value;
    std::string shown = result.type == NAME_STRING ? result.text() : std::to_string(result.number);
    name_trace(script, NAME_DEBUG_BUILTIN, "%s: result = >%s<\n", function.name.c_str(), shown.c_str());
}

int64_t run(name_script &script, size_t address, const char *function)
{
    const name_instr *program = script.program.data(), *at = program + address;
    name_slot *top = script.stack.data(); // the next free place
    const name_slot *end = top + script.stack.size();
    bool traced = script.debug_flags & NAME_DEBUG_VM;

    // One test for overflow serves all instructions, as none raises top by more than one. It comes
    // before the next instruction, so with 112 places a run ends as soon as the last one is
    // filled.
    while (top != end) {
        if (traced)
            name_code_print_instr(script, static_cast<size_t>(at - program));
        const name_instr &instr = *at++;
        switch (instr.opcode) {
        case I_PUSH_SYM:
        case I_PUSH_INDEX_SYM:
        case I_PUSH_DATA:
            // A text is pushed as the address of the symbol's string; no characters are copied.
            // `source` lets a built-in find the symbol behind an argument.
            top->value = instr.sym->value;
            top->source = instr.sym;
            ++top;
            break;
        case I_PUSH_RET:
            move_result(script.result, *top);
            script.result.own.clear(); // a built-in that sets no result leaves the empty text
            ++top;
            break;
        case I_POP_SYM:
            --top;
            // The place is free by now, but its value can be read until something is pushed again.
            if (!assign(*instr.sym, *top)) {
                LogPrint(LOG_TIME, "name_exec: ERROR type of >%s<\n", instr.sym->name.c_str());
                script.error = NAME_ERR_WRONG_SYMBOL_TYPE;
                return -1;
            }
            break;
        // Only top moves; the text buffers in the dropped places remain for later use.
        case I_POP: top -= instr.operand; break;

        // After --top, B is at top[0] and A at top[-1], where the result replaces it, and top is
        // again the next free place. For 7 + 5, A becomes 12.
        case I_ADD_STACK: calculate(--top, std::plus<>()); break;
        case I_MINUS_STACK: calculate(--top, std::minus<>()); break;
        case I_MULT_STACK: calculate(--top, std::multiplies<>()); break;
        case I_DIV_STACK:
        case I_MODULO_STACK:
            --top;
            if (!can_divide(top))
                return fault(script, NAME_ERR_SCRIPT,
                             lang_get_string("name", "ERROR: Numbering script: Division by zero"), function);
            if (instr.opcode == I_DIV_STACK)
                calculate(top, std::divides<>());
            else
                calculate(top, std::modulus<>());
            break;
        case I_ET_STACK: calculate(--top, std::equal_to<>()); break;
        case I_NE_STACK: calculate(--top, std::not_equal_to<>()); break;
        case I_GR_STACK: calculate(--top, std::greater<>()); break;
        case I_GT_STACK: calculate(--top, std::greater_equal<>()); break;
        case I_LO_STACK: calculate(--top, std::less<>()); break;
        case I_LT_STACK: calculate(--top, std::less_equal<>()); break;
        case I_LOG_AND_STACK: calculate(--top, std::bit_and<>()); break;
        case I_LOG_OR_STACK: calculate(--top, std::bit_or<>()); break;
        case I_OROR_STACK: calculate(--top, std::logical_or<>()); break;
        case I_ANDAND_STACK: calculate(--top, std::logical_and<>()); break;

        case I_JMP: at = program + instr.operand; break;
        case I_POP_JMP_FALSE:
            --top;
            if (!top->value.number)
                at = program + instr.operand;
            break;
        case I_POP_JMP_EQ_STACK:
            --top;
            // In a switch over 3, case 1 drops only the 1, so that the 3 is there for the next
            // case; case 3 drops both and jumps.
            if (top[-1].value.number == top->value.number) {
                --top;
                at = program + instr.operand;
            }
            break;
        case I_POP_RET: move_result(*--top, script.result); break;

        case I_CALL_C:
            // The built-in finds the count at stack_ptr[-1] and its arguments below. All of them
            // are still on the stack after the call, and the program has to drop them itself.
            script.stack_ptr = top;
            reinterpret_cast<name_builtin_func>(instr.sym->value.number)(script);
            if (script.debug_flags & NAME_DEBUG_BUILTIN)
                trace_result(script, *instr.sym);
            if (script.error)
                return -1;
            break;
        case I_CALL_FUNC:
        case I_CALL: {
            // I_CALL_FUNC looks at its symbol only now, so the function's address need not be
            // known when the call is compiled.
            int64_t target = instr.opcode == I_CALL ? instr.operand : function_address(*instr.sym);
            if (!target) {
                LogPrint(LOG_TIME, "name_exec: ERROR >%s< is no function\n", instr.sym->name.c_str());
                script.error = NAME_ERR_UNKNOWN_FUNCTION;
                return -1;
            }
            // `at` is already behind the call, so this is where I_RET goes on.
            top->value.number = at - program;
            ++top;
            at = program + target;
            break;
        }
        case I_RET:
            // The function must have dropped all that it pushed, or another value would be taken
            // for the return address.
            --top;
            at = program + top->value.number;
            break;
        case I_NOP:
        case I_COMMENT: break;
        // When the result is a text, the number returned is the address of its string.
        case I_HALT: script.error = NAME_ERR_NONE; return script.result.value.number;
        default: script.error = NAME_ERR_UNKNOWN_OPCODE; return -1;
        }
    }
    return fault(script, NAME_ERR_STACK_OVERFLOW,
                 lang_get_string("name", "ERROR: Numbering script: Stack overflow"), function);
}

} // namespace

int64_t name_exec(name_script &script, const char *function)
{
    if (!function)
        function = "exec";
    script.error = NAME_ERR_NONE;
    if (script.program.empty() || script.stack.empty()) {
        LogPrint(LOG_TIME, "name_exec: ERROR no program\n");
        script.error = NAME_ERR_NULL_PTR;
        return -1;
    }
    const name_sym *sym = name_symtab_get(script.symtab, function);
    int64_t body = sym ? function_address(*sym) : 0;
    if (!body) {
        LogPrint(LOG_TIME, "name_exec: WARNING unknown function >%s<\n", function);
        script.error = NAME_ERR_UNKNOWN_FUNCTION;
        return -1;
    }
    // An exception derived from std::exception, such as one from a built-in, ends the run like a
    // fault of the script and does not reach the caller.
    try {
        // A body at 12 is entered at 10: the call there pushes 11, and the function returns to
        // that instruction, right before its body.
        return run(script, static_cast<size_t>(body) - 2, function); // its entry: a call of the body
    } catch (const std::exception &failure) {
        std::string what = std::string("ERROR: Numbering script: ") + failure.what();
        return fault(script, NAME_ERR_SCRIPT, what.c_str(), function);
    }
}
