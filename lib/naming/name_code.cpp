/*
 * Appends instructions to a script's program while its source is parsed, and examines finished
 * programs: what a function can read, and how the listing looks. INSTRUCTIONS holds the operand
 * and the stack effect of the opcodes, and the writing, the search and the listing all go by it.
 * Instructions refer to each other by address, an index into the program, because the program may
 * move in memory as it grows.
 */
#include "naming/name_code.h"

#include "foundation/clv_lex.h"

#include <algorithm>
#include <array>

namespace
{

// With SYMBOL the operand is in name_instr::sym, with ADDRESS and COUNT in name_instr::operand.
enum operand_kind { NOTHING, SYMBOL, ADDRESS, COUNT };

struct instruction {
    name_opcode opcode;
    const char *name;
    operand_kind operand;
    int depth; // how many values more are on the stack after it
};
// An opcode needs a row here before it is generated, since the lookups do not test for a missing
// one. pop_jmp_eq_stack counts the way without a jump; the jump drops one value more. The return
// address that a call pushes is not counted, so it has to fit into the places that finish in
// name_compile.cpp adds.
constexpr instruction INSTRUCTIONS[] = {
    {I_PUSH_SYM, "push_sym", SYMBOL, 1},
    {I_PUSH_INDEX_SYM, "push_index_sym", SYMBOL, 1},
    {I_PUSH_DATA, "push_data", SYMBOL, 1},
    {I_PUSH_RET, "push_ret", NOTHING, 1},
    {I_POP_SYM, "pop_sym", SYMBOL, -1},
    {I_POP, "pop", COUNT, 0}, // as many less as it says
    {I_ADD_STACK, "add_stack", NOTHING, -1},
    {I_MINUS_STACK, "minus_stack", NOTHING, -1},
    {I_MULT_STACK, "mult_stack", NOTHING, -1},
    {I_DIV_STACK, "div_stack", NOTHING, -1},
    {I_MODULO_STACK, "modulo_stack", NOTHING, -1},
    {I_ET_STACK, "et_stack", NOTHING, -1},
    {I_NE_STACK, "ne_stack", NOTHING, -1},
    {I_GR_STACK, "gr_stack", NOTHING, -1},
    {I_GT_STACK, "gt_stack", NOTHING, -1},
    {I_LO_STACK, "lo_stack", NOTHING, -1},
    {I_LT_STACK, "lt_stack", NOTHING, -1},
    {I_LOG_AND_STACK, "log_and_stack", NOTHING, -1},
    {I_LOG_OR_STACK, "log_or_stack", NOTHING, -1},
    {I_JMP, "jmp", ADDRESS, 0},
    {I_POP_JMP_FALSE, "pop_jmp_false", ADDRESS, -1},
    {I_POP_JMP_EQ_STACK, "pop_jmp_eq_stack", ADDRESS, -1},
    {I_POP_RET, "pop_ret", NOTHING, -1},
    {I_CALL_C, "call_c", SYMBOL, 0},
    {I_CALL_FUNC, "call_func", SYMBOL, 0},
    {I_CALL, "call", ADDRESS, 0},
    {I_RET, "ret", NOTHING, 0},
    {I_NOP, "nop", NOTHING, 0},
    {I_COMMENT, "comment", SYMBOL, 0},
    {I_OROR_STACK, "oror_stack", NOTHING, 0},     // not counted: the room that they leave lets long scripts
    {I_ANDAND_STACK, "andand_stack", NOTHING, 0}, // call deeper, and stored ones may rely on it
    {I_HALT, "halt", NOTHING, 0},
};

// An opcode is one byte, so 256 places are enough for any value. Those without an instruction,
// such as 6, 7 and 24, are null.
constexpr auto BY_OPCODE = [] {
    std::array<const instruction *, 256> rows = {};
    for (const instruction &row : INSTRUCTIONS)
        rows[row.opcode] = &row;
    return rows;
}();

} // namespace

size_t name_code::gen_opcode(name_opcode opcode, int64_t operand)
{
    name_instr &instr = script_.program.emplace_back();
    instr.opcode = opcode;
    instr.operand = operand;
    // I_POP has no fixed effect: with the operand 3 the depth falls by 3.
    count_depth(opcode == I_POP ? -static_cast<int>(operand) : BY_OPCODE[opcode]->depth);
    return gen_get_addr() - 1;
}

// The instruction keeps the address of the symbol, so the symbol must stay where it is as long as
// the program is used.
size_t name_code::gen_opcode(name_opcode opcode, name_sym &sym)
{
    size_t address = gen_opcode(opcode);
    script_.program[address].sym = &sym;
    return address;
}

// Each literal gets an entry of its own in script.data, equal ones too, so that a message can give
// the place of just this one.
size_t name_code::gen_literal(int32_t value, const lex_position &at)
{
    return gen_opcode(I_PUSH_DATA, add_data("literal", value, at));
}

size_t name_code::gen_string(std::string_view text, const lex_position &at)
{
    // "\0" ends a text here, as it does for every program that gets it.
    return gen_opcode(I_PUSH_DATA, add_data("data", text.substr(0, text.find('\0')), at));
}

size_t name_code::gen_comment(std::string_view text)
{
    return gen_opcode(I_COMMENT, add_data("comment", text, {}));
}

name_sym &name_code::add_data(const char *name, const name_new_value &value, const lex_position &at)
{
    name_sym &sym = script_.data.emplace_back(name, value, 0);
    sym.line = at.marker_line;
    sym.column = at.column;
    name_trace(script_, NAME_DEBUG_DATA, "%s %d:%d >%s<\n", name, sym.line, sym.column,
               name_sym_shown(sym).c_str());
    return sym;
}

void name_code::count_depth(int change)
{
    // Counts in the order in which the code is written, not in which it runs: branches that
    // exclude each other are counted one after the other.
    depth_ += change;
    max_depth_ = std::max(max_depth_, depth_);
    name_trace(script_, NAME_DEBUG_STACK, "stack depth %d\n", depth_);
}

bool name_code_reads(const name_script &script, const char *function,
                     std::initializer_list<std::string_view> variables)
{
    std::vector<bool> seen(script.program.size());
    std::vector<int64_t> open; // addresses
    const auto call = [&open](const name_sym *sym) {
        if (sym && sym->value.type == NAME_FUNCTION)
            open.push_back(sym->value.number);
    };
    call(name_symtab_get(script.symtab, function));
    // Follows the ways from the function's body without evaluating conditions. A jump puts its
    // target into `open`, and the walk also goes on behind it, even after I_JMP, so the answer can
    // be true for a place that no run reaches. `seen` ends loops and recursion.
    while (!open.empty()) {
        auto address = static_cast<size_t>(open.back());
        open.pop_back();
        while (address < seen.size() && !seen[address]) {
            seen[address] = true;
            const name_instr &instr = script.program[address++];
            if (instr.opcode == I_RET || instr.opcode == I_HALT)
                break;
            // Built-ins are not entered, but a variable that is pushed as an argument for one
            // counts as read.
            if (instr.opcode == I_CALL_FUNC)
                call(instr.sym);
            else if (BY_OPCODE[instr.opcode]->operand == ADDRESS)
                open.push_back(instr.operand);
            else if ((instr.opcode == I_PUSH_SYM || instr.opcode == I_PUSH_INDEX_SYM) &&
                     std::ranges::find(variables, instr.sym->name) != variables.end())
                return true;
        }
    }
    return false;
}

void name_code_print_instr(const name_script &script, size_t address)
{
    const name_instr &instr = script.program[address];
    const instruction &row = *BY_OPCODE[instr.opcode];
    std::string operand;
    if (row.operand == SYMBOL)
        operand = instr.sym->name + " " + lex_esc_str(name_sym_shown(*instr.sym));
    else if (row.operand != NOTHING)
        operand = std::to_string(instr.operand);
    // The address is given in hexadecimal and in decimal: 26 appears as 001a 00026.
    printf("%04zx %05zu %-16s %s\n", address, address, row.name, operand.c_str());
}

void name_code_print(const name_script &script)
{
    for (size_t address = 0; address < script.program.size(); ++address)
        name_code_print_instr(script, address);
}
