#pragma once

#include "foundation/clv_lex.h"
#include "naming/name_script.h"

#include <initializer_list>
#include <string_view>

// The instructions of the naming machine, and the writing of a program while its source is parsed. A is
// the value below the top of the stack, B the top. The numbers appear in listings.
enum name_opcode : uint8_t {
    I_PUSH_SYM = 1,
    I_PUSH_INDEX_SYM = 2, // name[index]: a variable has one value, so the same
    I_PUSH_DATA = 3,
    I_PUSH_RET = 4, // the result of the last call
    I_POP_SYM = 5,
    I_POP = 8, // a number of values
    I_ADD_STACK = 9,
    I_MINUS_STACK = 10,
    I_MULT_STACK = 11,
    I_DIV_STACK = 12,
    I_MODULO_STACK = 13,
    I_ET_STACK = 14, // ==
    I_NE_STACK = 15,
    I_GR_STACK = 16,      // >
    I_GT_STACK = 17,      // >=
    I_LO_STACK = 18,      // <
    I_LT_STACK = 19,      // <=
    I_LOG_AND_STACK = 20, // bit by bit
    I_LOG_OR_STACK = 21,
    I_JMP = 22,
    I_POP_JMP_FALSE = 23,
    I_POP_JMP_EQ_STACK = 25, // drops B; when A equals it, drops A and jumps
    I_POP_RET = 26,          // B becomes the result
    I_CALL_C = 27,
    I_CALL_FUNC = 28,
    I_CALL = 29,
    I_RET = 30,
    I_NOP = 31,
    I_COMMENT = 32,
    I_OROR_STACK = 33, // both sides are always evaluated
    I_ANDAND_STACK = 34,
    I_HALT = 255,
};

// Appends instructions to a script's program and counts how deep its stack can get.
class name_code
{
public:
    explicit name_code(name_script &script) : script_(script) {}

    // Each returns the address of the new instruction.
    size_t gen_opcode(name_opcode opcode, int64_t operand = 0);
    size_t gen_opcode(name_opcode opcode, name_sym &sym);
    size_t gen_literal(int32_t value, const lex_position &at);
    size_t gen_string(std::string_view text, const lex_position &at);
    size_t gen_comment(std::string_view text);

    size_t gen_get_addr() const { return script_.program.size(); } // of the next instruction
    void gen_jmp_addr(size_t jump) { script_.program[jump].operand = gen_get_addr(); } // it goes here

    int max_depth() const { return max_depth_; }

private:
    name_sym &add_data(const char *name, const name_new_value &value, const lex_position &at);
    void count_depth(int change);

    name_script &script_;
    int depth_ = 0, max_depth_ = 0;
};

// Whether a run of the function can come to a place that reads one of these variables.
bool name_code_reads(const name_script &script, const char *function,
                     std::initializer_list<std::string_view> variables);

void name_code_print(const name_script &script);                       // the listing of a program
void name_code_print_instr(const name_script &script, size_t address); // one line of it
