/*
 * Reads a naming script's tokens from the lexer and writes stack instructions and symbols straight
 * into the script, in one pass. name_parse() runs a parser whose parse() reads one section after
 * another: declarations fill the symbol table, while statements and expressions write code through
 * code_. As code is written before the rest of the source is known, forward jumps are written
 * without a target and filled in later, and a name has to be in the symbol table before it is
 * used. A fault is reported where it is found and then thrown as compile_failed, which ends the
 * whole parse.
 */
#include "naming/name_parse.h"

#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "naming/name_code.h"

#include <charconv>
#include <map>
#include <source_location>

// A recursive descent that writes the program while it reads the source: no tree stands between them.

namespace
{

struct storage_keyword {
    int word;
    name_storage storage;
};
// declaration() tries the rows in this order and takes at most one word. A declaration without a
// storage word ends up NAME_TRANSIENT, just as with W_NONE.
constexpr storage_keyword STORAGE_KEYWORDS[] = {
    {W_NONE, NAME_TRANSIENT},    {W_PERSISTENT, NAME_PERSISTENT}, {W_LOCAL, NAME_LOCAL},
    {W_EVOLVING, NAME_EVOLVING}, {W_PREVIOUS, NAME_PREVIOUS},     {W_PROTOTYPE, NAME_PROTOTYPE},
};

struct operation {
    int token;
    int level; // a higher one binds more tightly
    name_opcode opcode;
};
// Drives expression(). The opcode names are easily mixed up: '>' writes I_GR_STACK and >= writes
// I_GT_STACK, while '<' writes I_LO_STACK and <= writes I_LT_STACK.
constexpr operation OPERATIONS[] = {
    {LEX_OR, 1, I_OROR_STACK}, {LEX_AND, 2, I_ANDAND_STACK}, {'|', 3, I_LOG_OR_STACK},
    {'&', 4, I_LOG_AND_STACK}, {LEX_EQ, 5, I_ET_STACK},      {LEX_NE, 5, I_NE_STACK},
    {'<', 6, I_LO_STACK},      {'>', 6, I_GR_STACK},         {LEX_GE, 6, I_GT_STACK},
    {LEX_LE, 6, I_LT_STACK},   {'+', 7, I_ADD_STACK},        {'-', 7, I_MINUS_STACK},
    {'*', 8, I_MULT_STACK},    {'/', 8, I_DIV_STACK},        {'%', 8, I_MODULO_STACK},
};

// Null is how expression() learns that the token ahead does not continue the expression.
const operation *find_operation(int token)
{
    for (const operation &row : OPERATIONS)
        if (row.token == token)
            return &row;
    return nullptr;
}

enum parse_error_kind {
    UNEXPECTED_TOKEN = 1,
    UNEXPECTED_EOF = 2,
    NOT_DEFINED = 4,
    UNEXPECTED_ELSE = 5,
    ILLEGAL_TOKEN = 6,
    UNKNOWN_ESCAPE = 7,
    NO_FUNCTION = 8,
};

const char *phrase(parse_error_kind kind)
{
    switch (kind) {
    case UNEXPECTED_TOKEN: return lang_get_string("name", "unexpected token");
    case UNEXPECTED_EOF: return lang_get_string("name", "unexpected EOF");
    case NOT_DEFINED: return lang_get_string("name", "not defined");
    case UNEXPECTED_ELSE: return lang_get_string("name", "unexpected else");
    case ILLEGAL_TOKEN: return lang_get_string("name", "illegal token");
    case UNKNOWN_ESCAPE: return lang_get_string("name", "unknown escape sequence");
    case NO_FUNCTION: return lang_get_string("name", "no function");
    }
    return "";
}

// Thrown once the fault has been reported.
struct compile_failed {
};

constexpr int DEEPEST_NESTING = 1000; // of statements and expressions: the parser's own stack is finite

class name_parser
{
public:
    name_parser(name_script &script, clv_lex &lex) : script_(script), lex_(lex), code_(script) {}

    int parse(); // how deep the stack gets

private:
    const clv_token &next() { return clv_next_token(lex_); }
    const clv_token &ahead() { return clv_token_look_ahead(lex_); }
    bool take(int id) { return lex_take(lex_, id); }

    using caller = std::source_location;
    // The default argument is evaluated where fail() is called, so `at` names the parser line that
    // found the fault.
    [[noreturn]] void fail(const clv_token &token, parse_error_kind kind, caller at = caller::current());
    // One message with the token's position, then two texts.
    [[noreturn]] void fail_at(const clv_token &token, const char *format, const char *what,
                              const char *which);
    [[noreturn]] void expected(const char *which, const char *format = "ERROR syntax: %s %s %s\n");
    [[noreturn]] void expected_type();
    void expect(int id, const char *text);
    void skip_group();

    void declarations();
    void declaration();
    name_new_value initial_value(int type);
    int32_t number(const clv_token &token, bool negative = false);

    void function_entry(const std::string &name);
    void exec();
    void function();

    void statements();
    void statement();
    void named_statement();
    void if_statement();
    void switch_statement();
    int32_t case_label(const std::map<int32_t, size_t> &labels);

    void expression(int lowest_level = 1);
    void primary();
    void string_constant(const clv_token &first);
    void named_value(const clv_token &token);
    void call(const clv_token &name);

    name_script &script_;
    clv_lex &lex_;
    name_code code_;
    // Raised by statement() and expression() alike, so both kinds of nesting share one limit. A
    // fault leaves it raised, which does no harm because the parser ends with it.
    int nesting_ = 0;
};

// ---- errors ----

std::string shown_token(const clv_token &token)
{
    // Ids in this range are shown as their character, 59 as ';'. Others, the space among them, are
    // shown as numbers.
    bool printable = token.id >= 33 && token.id <= 126;
    return clv_strdup_printf(printable ? "'%c'" : "%d", token.id);
}

void name_parser::fail(const clv_token &token, parse_error_kind kind, caller at)
{
    std::string_view module = at.file_name();
    // Without a slash rfind() gives npos, and npos + 1 is 0, so the whole name stays.
    module.remove_prefix(module.rfind('/') + 1);
    name_error_printf(script_, "ERROR: %.*s:%u", static_cast<int>(module.size()), module.data(), at.line());

    std::string text =
        clv_strdup_printf("line %d:%d %s", token.at.marker_line, token.at.column, phrase(kind));
    if (kind == NOT_DEFINED) {
        text = "ERROR symbol: " + text + " >" + token.text + '<';
    } else {
        text = "ERROR: " + text;
        if (kind != UNEXPECTED_EOF)
            text += ' ' + shown_token(token);
        if (kind == UNEXPECTED_TOKEN && !token.text.empty())
            text += ':' + token.text;
    }
    text += '\n';
    // The text goes through %s because a token in it may hold percent signs.
    name_trace(script_, NAME_DEBUG_PARSE, "%s", text.c_str());
    script_.message(text.c_str());
    throw compile_failed();
}

void name_parser::fail_at(const clv_token &token, const char *format, const char *what, const char *which)
{
    name_error_printf(script_, format, clv_lex_linemarker_info(lex_, token).c_str(), what, which);
    throw compile_failed();
}

void name_parser::expected(const char *which, const char *format)
{
    fail_at(ahead(), format, lang_get_string("name", "expected "), which);
}

void name_parser::expected_type()
{
    fail_at(ahead(), "ERROR: %s %s %s\n", lang_get_string("name", "unexpected token"),
            lang_get_string("name", "expected type specificaton"));
}

void name_parser::expect(int id, const char *text)
{
    if (!take(id))
        expected(text);
}

// After '(': everything up to the next ')'.
void name_parser::skip_group()
{
    while (!take(')')) {
        if (ahead().id < 0) {
            name_error_printf(script_, "ERROR: %s %s\n", clv_lex_linemarker_info(lex_, ahead()).c_str(),
                              phrase(UNEXPECTED_EOF));
            fail(ahead(), UNEXPECTED_EOF);
        }
        next();
    }
}

// ---- sections ----

int name_parser::parse()
{
    while (true) {
        const clv_token &token = next();
        if (token.id == W_INIT) {
            declarations();
        } else if (token.id == W_EXEC) {
            exec();
        } else if (token.id == W_FUNCTION) {
            function();
        } else if (token.id == LEX_END) {
            code_.gen_opcode(I_RET);
            code_.gen_opcode(I_HALT);
            return code_.max_depth();
        } else {
            name_error_printf(script_, "ERROR: %s %s\n", lang_get_string("name", "unkown token"),
                              clv_lex_linemarker_info(lex_, token).c_str());
            throw compile_failed();
        }
    }
}

bool is_type(const clv_token &token)
{
    return token.id == W_INT || token.id == W_STRING || token.id == W_PTR;
}

void name_parser::declarations()
{
    script_.sections |= 1;
    expect('{', "{");
    // Inner braces only group and open no scope. For "{ { int a; } }" the count goes 1, 2, 1, 0.
    // At the end of the source declaration() fails for want of a type, so the loop cannot run on.
    for (int open = 1; open > 0;) {
        if (take('{'))
            ++open;
        else if (take('}'))
            --open;
        else
            declaration();
    }
}

void name_parser::declaration()
{
    unsigned storage = NAME_TRANSIENT;
    for (const storage_keyword &row : STORAGE_KEYWORDS)
        if (take(row.word)) {
            storage = row.storage;
            break;
        }
    if (!is_type(ahead()))
        expected_type();
    int type = next().id;
    if (ahead().id != LEX_ID)
        expected(lang_get_string("name", "identifier"));
    std::string name = next().text;
    if (take('[')) {
        storage |= NAME_ARRAY;
        // A size may stand between the brackets, but it is read and dropped: only the array flag
        // is kept.
        take(LEX_DECIMAL);
        expect(']', "]");
    }
    if (take('(')) {
        // A prototype lets a call stand before the function in the source. Its type, parameters
        // and storage word are not kept, and its address is 0, as the body is not known yet.
        skip_group();
        name_symtab_add(script_.symtab, name, name_new_value::function(0), NAME_PROTOTYPE);
    } else {
        name_symtab_add(script_.symtab, name, initial_value(type), storage);
    }
    expect(';', ";");
}

// Without '=' a string starts empty and a number at 0. Numbers have to be decimal here. A string
// is a single token: unlike in an expression, a second one behind it is not joined and fails at
// the ';'.
name_new_value name_parser::initial_value(int type)
{
    bool given = take('=');
    if (type == W_STRING) {
        if (!given)
            return "";
        if (ahead().id != LEX_STRING)
            expected("string");
        return next().text.c_str();
    }
    bool negative = given && take('-');
    if (given && ahead().id != LEX_DECIMAL)
        expected(type == W_INT ? "int" : "ptr");
    int32_t value = given ? number(next(), negative && type == W_INT) : 0;
    return type == W_INT ? name_new_value(value) : name_new_value::ptr(value);
}

// An int has 32 bits; those above INT_MAX may be written too, as 0xffffffff.
int32_t name_parser::number(const clv_token &token, bool negative)
{
    bool hex = token.id == LEX_HEX;
    const char *end = token.text.data() + token.text.size();
    uint32_t value = 0;
    // Hex digits begin behind the two characters of the prefix. The value is read unsigned and
    // then reinterpreted: 0xffffffff becomes -1, and 2147483648 after a minus becomes the smallest
    // int. 4294967296 does not fit and fails.
    if (std::from_chars(token.text.data() + (hex ? 2 : 0), end, value, hex ? 16 : 10).ec != std::errc())
        fail(token, UNEXPECTED_TOKEN);
    return static_cast<int32_t>(negative ? 0 - value : value);
}

// A run begins two instructions before the body: with a call of it, and the halt that it returns to.
void name_parser::function_entry(const std::string &name)
{
    size_t entry = code_.gen_opcode(I_CALL);
    code_.gen_opcode(I_HALT);
    // Gives the I_CALL its target. With the call at 10, the halt is at 11 and the body begins at
    // 12; the symbol stores 12, and a run starts at 10.
    code_.gen_jmp_addr(entry);
    auto body = static_cast<int64_t>(code_.gen_get_addr());
    // Entered before the body is read, so that a function can call itself.
    name_symtab_add(script_.symtab, name, name_new_value::function(body));
}

void name_parser::exec()
{
    script_.sections |= 2;
    if (ahead().id != '{' && ahead().id != LEX_END)
        expected_type();
    function_entry("exec");
    // Without a brace only the end of the source is left. The entry then points to the I_RET that
    // parse() writes next, which serves as the body.
    if (!take('{'))
        return;
    statements();
    code_.gen_opcode(I_RET);
}

void name_parser::function()
{
    // The return type is optional and dropped. The parameter groups below are skipped without
    // making symbols.
    if (is_type(ahead()))
        next();
    if (ahead().id != LEX_ID)
        expected(lang_get_string("name", "identifier"));
    std::string name = next().text;
    while (take('('))
        skip_group();
    if (!take('{')) {
        std::string format = "ERROR: %s %s %s typ=" + std::to_string(ahead().id) + "\n";
        fail_at(ahead(), format.c_str(), lang_get_string("name", "unexpected token"),
                lang_get_string("name", "expected type specificaton"));
    }
    function_entry(name);
    code_.gen_comment("function " + name + " entry");
    statements();
    code_.gen_comment("function " + name + " exit\n");
    code_.gen_opcode(I_RET);
}

// ---- statements ----

// After '{', up to and with its '}'.
void name_parser::statements()
{
    while (!take('}')) {
        if (ahead().id == W_BREAK) // no switch is there to take it
            fail(ahead(), UNEXPECTED_TOKEN);
        statement();
    }
}

// Only chooses the message in statement(): these tokens are reported as unexpected, others as
// illegal. The last test takes in the keywords and relies on W_INT having the lowest number among
// them.
bool begins_no_statement(int token)
{
    constexpr std::string_view SIGNS = "!()*+,-/<=>";
    return (token < LEX_ID && SIGNS.find(static_cast<char>(token)) != SIGNS.npos) ||
           (token >= LEX_STRING && token <= LEX_NUMBER) || (token >= LEX_EQ && token <= LEX_LE) ||
           token >= W_INT;
}

// A break is not consumed here. The loop in switch_statement() takes it, but the one in
// statements() refuses it, so a break inside braces within a case fails.
void name_parser::statement()
{
    if (++nesting_ > DEEPEST_NESTING)
        fail(ahead(), UNEXPECTED_TOKEN);
    switch (int token = ahead().id) {
    case ';': next(); break;
    case '{':
        next();
        statements();
        break;
    case LEX_ID: named_statement(); break;
    case W_IF: if_statement(); break;
    case W_SWITCH: switch_statement(); break;
    case W_BREAK: break; // left to the switch, whatever stands before it
    case W_RETURN:
        // A value is required, since primary() refuses a bare ';'. The ';' behind the value is not
        // read here: it follows as an empty statement.
        next();
        expression();
        code_.gen_opcode(I_POP_RET);
        code_.gen_opcode(I_RET);
        break;
    case W_ELSE: fail(ahead(), UNEXPECTED_ELSE);
    case LEX_END: fail(ahead(), UNEXPECTED_EOF);
    default: fail(ahead(), begins_no_statement(token) ? UNEXPECTED_TOKEN : ILLEGAL_TOKEN);
    }
    --nesting_;
}

// An assignment or a call whose result is dropped.
void name_parser::named_statement()
{
    // A copy, because next() hands out a reference and the name is still needed after more tokens
    // have been read.
    clv_token name = next();
    name_sym *sym = name_symtab_get(script_.symtab, name.text);
    if (!sym) {
        name_error_printf(script_, "ERROR symbol: %s %s %s\n", clv_lex_linemarker_info(lex_, name).c_str(),
                          lang_get_string("name", "undefined symbol"), name.text.c_str());
        fail(name, NOT_DEFINED);
    }
    // A callable name goes to call() even without '(', where it fails for want of one. A variable
    // followed by '(' goes there to be refused as no function. A variable standing alone writes no
    // code.
    bool callable = sym->value.type == NAME_BUILTIN || sym->value.type == NAME_FUNCTION;
    if (take('=')) {
        expression();
        code_.gen_opcode(I_POP_SYM, *sym);
    } else if (callable || ahead().id == '(') {
        call(name);
    }
    expect(';', ";");
}

void name_parser::if_statement()
{
    next();
    // No parentheses are asked for: those around a condition are read as part of the expression.
    expression();
    // Has no target until gen_jmp_addr() fills it in. With an else the code runs: condition, jump
    // to the else branch if false, first branch, jump to the end, else branch.
    size_t to_else = code_.gen_opcode(I_POP_JMP_FALSE);
    statement();
    if (!take(W_ELSE))
        return code_.gen_jmp_addr(to_else);
    size_t to_end = code_.gen_opcode(I_JMP);
    code_.gen_jmp_addr(to_else);
    statement();
    code_.gen_jmp_addr(to_end);
}

// The labels stand behind the body, where all of them are known: the value is compared there.
void name_parser::switch_statement()
{
    next();
    expression();
    // Control jumps over the body to the comparisons. The second jump is a fixed landing place:
    // each break can aim at it before the end is known, and only this one instruction has to be
    // filled in at the end.
    size_t to_dispatch = code_.gen_opcode(I_JMP);
    size_t to_end = code_.gen_opcode(I_JMP);
    auto end = static_cast<int64_t>(to_end);
    expect('{', "{");
    std::map<int32_t, size_t> labels;
    // No label can have the address 0, as the two jumps above stand before it.
    size_t default_label = 0; // 0: none
    while (!take('}')) {
        if (take(W_CASE)) {
            int32_t value = case_label(labels);
            code_.gen_opcode(I_NOP);
            labels[value] = code_.gen_get_addr();
        } else if (take(W_DEFAULT)) {
            if (!take(':'))
                expected(":", "ERROR syntax: line %s %s %s\n");
            code_.gen_opcode(I_NOP);
            default_label = code_.gen_get_addr();
        } else if (labels.empty() && !default_label) {
            // No label would lead to a statement that stands before the first one.
            fail(ahead(), ahead().id == LEX_END ? UNEXPECTED_EOF : UNEXPECTED_TOKEN);
        } else if (take(W_BREAK)) {
            expect(';', ";");
            code_.gen_opcode(I_JMP, end);
        } else {
            statement();
        }
    }
    // Keeps the last case from running into the comparisons. Earlier cases do run on into the next
    // one, since no jump is written between them.
    code_.gen_opcode(I_JMP, end);

    lex_position at = lex_.current.at;
    code_.gen_jmp_addr(to_dispatch);
    // The map is sorted, so the values are compared in ascending order, whatever their order in
    // the source. The default comes last, wherever it stood.
    for (auto [value, address] : labels) {
        code_.gen_literal(value, at);
        code_.gen_opcode(I_POP_JMP_EQ_STACK, static_cast<int64_t>(address));
    }
    // Reached when no label matched: the value has to leave the stack before the default or the
    // end.
    code_.gen_opcode(I_POP, 1);
    if (default_label)
        code_.gen_opcode(I_JMP, static_cast<int64_t>(default_label));
    code_.gen_jmp_addr(to_end);
}

// A label is a decimal number with an optional minus; hex numbers and names fail. Duplicates are
// found by value, so -1 and 4294967295 collide.
int32_t name_parser::case_label(const std::map<int32_t, size_t> &labels)
{
    bool negative = take('-');
    if (ahead().id != LEX_DECIMAL)
        fail(ahead(), UNEXPECTED_TOKEN);
    int32_t value = number(next(), negative);
    if (labels.contains(value)) {
        name_error_printf(script_, "ERROR case: %s %s\n", clv_lex_linemarker_info(lex_, lex_.current).c_str(),
                          lang_get_string("name", "case value already in use"));
        throw compile_failed();
    }
    expect(':', ":");
    return value;
}

// ---- expressions ----

void name_parser::expression(int lowest_level)
{
    if (++nesting_ > DEEPEST_NESTING)
        fail(ahead(), UNEXPECTED_TOKEN);
    primary();
    while (const operation *row = find_operation(ahead().id)) {
        if (row->level < lowest_level)
            break;
        next();
        // One level higher, so that equal operators group to the left. In a - b - c the inner call
        // reads b and stops at the second '-', as 7 is below 8; the first subtraction is written,
        // and then the loop goes on with c. In a + b * c the inner call takes the '*' too, so the
        // product is written first.
        expression(row->level + 1);
        // Both operands have been computed by now, also for && and ||: no jump skips the right
        // one.
        code_.gen_opcode(row->opcode);
    }
    --nesting_;
}

// Reads one operand and writes the code that pushes its value. A minus belongs to a decimal
// literal only: -5 is one constant, while -x and -0x10 fail.
void name_parser::primary()
{
    const clv_token &token = next();
    switch (token.id) {
    case '(':
        expression();
        expect(')', ")");
        break;
    case '-': {
        // Taken before the next token is read: the constant gets the position of its sign.
        lex_position at = token.at;
        if (ahead().id != LEX_DECIMAL)
            expected(lang_get_string("name", "integer expected"));
        code_.gen_literal(number(next(), true), at);
        break;
    }
    case LEX_DECIMAL:
    case LEX_HEX: code_.gen_literal(number(token), token.at); break;
    case LEX_STRING: string_constant(token); break;
    case LEX_ID: named_value(token); break;
    case LEX_END: fail(token, UNEXPECTED_EOF);
    default: fail(token, UNEXPECTED_TOKEN);
    }
}

// One or more strings in a row are one constant.
void name_parser::string_constant(const clv_token &first)
{
    lex_position at = first.at;
    std::string text = first.text;
    while (take(LEX_STRING))
        text += lex_.current.text;
    code_.gen_string(text, at);
}

void name_parser::named_value(const clv_token &token)
{
    if (ahead().id == '(') {
        call(clv_token(token));
        // call() clears what it pushed, so the result has to be fetched to become the operand.
        // named_statement() does without this and thereby drops it.
        code_.gen_opcode(I_PUSH_RET);
        return;
    }
    name_sym *sym = name_symtab_get(script_.symtab, token.text);
    if (!sym)
        fail_at(token, "ERROR symbol: %s >%s< %s\n", token.text.c_str(), phrase(NOT_DEFINED));
    if (!take('['))
        return void(code_.gen_opcode(I_PUSH_SYM, *sym));
    expression();
    expect(']', "]");
    code_.gen_opcode(I_POP, 1);
    code_.gen_opcode(I_PUSH_INDEX_SYM, *sym);
}

// Arguments are pushed from left to right, then their count, and after the call all of it is
// dropped at once. f(7, 8) writes 7, 8, the count 2, the call and I_POP with 3.
void name_parser::call(const clv_token &name)
{
    name_sym *sym = name_symtab_get(script_.symtab, name.text);
    if (!sym)
        fail(name, NOT_DEFINED);
    bool builtin = sym->value.type == NAME_BUILTIN;
    if (!builtin && sym->value.type != NAME_FUNCTION)
        fail(name, NO_FUNCTION);
    ++sym->use_count;
    expect('(', "(");
    int count = 0;
    while (!take(')')) {
        expression();
        ++count;
        // A ')' is left for the loop's condition to take. A comma may stand right before it: f(1,)
        // has one argument.
        if (int token = ahead().id; !take(',') && token != ')')
            fail(ahead(), token == LEX_UNKNOWN_ESCAPE ? UNKNOWN_ESCAPE
                          : token == LEX_END          ? UNEXPECTED_EOF
                                                      : UNEXPECTED_TOKEN);
    }
    code_.gen_literal(count, lex_.current.at);
    code_.gen_opcode(builtin ? I_CALL_C : I_CALL_FUNC, *sym);
    code_.gen_opcode(I_POP, count + 1);
}

} // namespace

// Only compile_failed turns into an empty result; other exceptions pass through. Symbols and code
// from before the fault are not taken back here.
std::optional<int> name_parse(name_script &script, clv_lex &lex)
{
    try {
        return name_parser(script, lex).parse();
    } catch (const compile_failed &) {
        return {};
    }
}
