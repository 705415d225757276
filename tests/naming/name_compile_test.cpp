/*
 * Compiles short scripts and checks the error code, the exact wording and place of messages, the
 * variables declared and, once, the instructions produced. Most tests go through compiled_script,
 * which parses on construction, and run the program only where its result or its refusal to run
 * matters. One test uses name_comp_parse_mem instead, which returns the error through a pointer.
 * The last test needs no script.
 */
#include "compiled_script.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::StartsWith;

// Places are line:column, with lines from 1 and columns from 0. A mistake can give several
// messages, so the same source appears twice where two of them are checked. A line like `# 7 "job
// functions" 1` sets the number and the name of the line after it: the x there is reported at 7:7,
// though it stands in the second line of the text.
TEST(name_compile, tells_what_is_wrong_and_where)
{
    struct {
        const char *source, *message;
    } cases[] = {
        {"exec {\n  x = 1;\n}", "ERROR symbol: 2:2 undefined symbol x\n"},
        {"exec {\n  x = 1;\n}", "ERROR symbol: line 2:2 not defined >x<\n"},
        {"# 7 \"job functions\" 1\nexec { x = 1; }", "ERROR symbol: job functions:7:7 undefined symbol x\n"},
        {"# 7 \"job functions\" 1\nexec { x = 1; }", "ERROR symbol: line 7:7 not defined >x<\n"},
        {"init { int x; } exec { x = y; }", "ERROR symbol: 1:27 >y< not defined\n"},
        {"init { int x; } exec { x = -x; }", "ERROR syntax: 1:28 expected  integer expected\n"},
        {"init { int x; } exec { x = !x; }", "ERROR: line 1:27 unexpected token '!'\n"},
        {"init { int x; } exec { x(1); }", "ERROR: line 1:23 no function 256\n"},
        {"init { int x; } exec { x = y(1); }", "ERROR symbol: line 1:27 not defined >y<\n"},
        {"init { int x; } exec { x = (1; }", "ERROR syntax: 1:29 expected  )\n"},
        {"init { int x; } exec { x = 99999999999; }", "ERROR: line 1:27 unexpected token 258:99999999999\n"},
        {"init { x; }", "ERROR: 1:7 unexpected token expected type specificaton\n"},
        {"init { int 5; }", "ERROR syntax: 1:11 expected  identifier\n"},
        {"init { int x = \"a\"; }", "ERROR syntax: 1:15 expected  int\n"},
        {"init { string x = 5; }", "ERROR syntax: 1:18 expected  string\n"},
        {"init { int x }", "ERROR syntax: 1:13 expected  ;\n"},
        {"init { int f(int a", "ERROR: line 1:18 unexpected EOF\n"},
        {"function f { } exec { f(\"a\" \"\\q\"); }", "ERROR: line 1:28 unknown escape sequence 1\n"},
        {"function f { } exec { f(\"\\q\"); }", "ERROR: line 1:24 unexpected token 1"},
        {"function f { } exec { f(1 2); }", "ERROR: line 1:26 unexpected token 258:2\n"},
        {"function f { } exec { f(1", "ERROR: line 1:25 unexpected EOF\n"},
        {"exec {\n\n\n         ]", "ERROR: line 4:9 illegal token ']'\n"},
        {"exec { * }", "ERROR: line 1:7 unexpected token '*'\n"},
        {"exec { else ; }", "ERROR: line 1:7 unexpected else 20009\n"},
        {"exec {", "ERROR: line 1:6 unexpected EOF\n"},
        {"exec 5", "ERROR: 1:5 unexpected token expected type specificaton\n"},
        {"function f 5", "ERROR: 1:11 unexpected token expected type specificaton typ=258\n"},
        {"int x;", "ERROR: unkown token 1:0\n"},
        {"exec { switch 1 { ; } }", "ERROR: line 1:18 unexpected token ';'\n"},
        {"exec { switch 1 { case 1: case 1: } }", "ERROR case: 1:31 case value already in use\n"},
        {"exec { switch 1 { case x: } }", "ERROR: line 1:23 unexpected token 256:x\n"},
        {"exec { switch 1 { case 1 } }", "ERROR syntax: 1:25 expected  :\n"},
        {"exec { switch 1 { default } }", "ERROR syntax: line 1:26 expected  :\n"},
        {"exec { break; }", "ERROR: line 1:7 unexpected token 20014:break\n"},
        {"exec { switch 1 { case 1: { break; } } }", "ERROR: line 1:28 unexpected token 20014:break\n"},
    };
    for (auto &c : cases) {
        compiled_script compiled(c.source);
        EXPECT_EQ(compiled.error, NAME_ERR_PARSE) << c.source;
        // Looks for a part of the text, since other messages may stand around the expected one.
        EXPECT_THAT(compiled.said, HasSubstr(c.message)) << c.source;
        // A program with a parse error must refuse to run instead of carrying out the statements
        // before the mistake.
        compiled.run();
        EXPECT_EQ(compiled.script->error, NAME_ERR_NULL_PTR) << "half a program ran: " << c.source;
    }
}

// Nesting costs stack in a parser that calls itself, so a long enough source could crash the
// process. These texts are never closed and would be wrong anyway; what counts is that the parser
// comes back with an error.
TEST(name_compile, no_source_however_nested_exhausts_the_parser)
{
    auto repeated = [](const char *text) {
        std::string all;
        for (int i = 0; i < 200'000; ++i)
            all += text;
        return all;
    };
    for (const char *nested : {"(", "{", "if 1 ", "switch 1 { case 1: ", "f("}) {
        compiled_script compiled("function f { } exec { f(1); " + repeated(nested));
        EXPECT_EQ(compiled.error, NAME_ERR_PARSE) << nested;
    }
    // A limit on nesting must still let 400 closed parentheses through.
    compiled_script deep("init { int x; } exec { x = " + std::string(400, '(') + "5" + std::string(400, ')') +
                         "; }");
    deep.run();
    EXPECT_EQ(deep.number("x"), 5);
}

TEST(name_compile, declares_variables)
{
    // Holds a declaration in a nested block, which is visible outside, and `e` twice, where the
    // second value wins. The string `a` in `def` clashes with the int of that name: this gives a
    // message but no error, and `a` keeps its -5.
    compiled_script compiled("init {\n"
                             "  int a = -5; ptr b = -5; string c; int d[3]; int e = 0;\n"
                             "  { persistent string f = \"a\\x41\\\"\"; evolving int g; }\n"
                             "  int e = 7;\n"
                             "}\n"
                             "def { string a = \"other type\"; }");
    EXPECT_EQ(compiled.error, NAME_ERR_NONE);
    EXPECT_EQ(compiled.number("a"), -5);
    EXPECT_EQ(compiled.number("b"), 5);
    EXPECT_EQ(compiled.text("c"), "");
    EXPECT_EQ(compiled.sym("d").storage, 0x21u);
    EXPECT_EQ(compiled.number("e"), 7);
    // The hexadecimal escape \x41 is the letter A, and the escaped quote does not end the text.
    EXPECT_EQ(compiled.text("f"), "aA\"");
    EXPECT_EQ(compiled.sym("f").storage, unsigned(NAME_PERSISTENT));
    EXPECT_EQ(compiled.sym("g").storage, unsigned(NAME_EVOLVING));
    EXPECT_EQ(compiled.said, "ERROR symbol(1): wrong symbol typ \"a\" 1:3\n");
    EXPECT_EQ(compiled.script->sections, 1u);
    // There are only declarations and no exec, so there is nothing to start.
    compiled.run();
    EXPECT_EQ(compiled.script->error, NAME_ERR_UNKNOWN_FUNCTION);
}

TEST(name_compile, a_prototype_is_resolved_by_its_function)
{
    // f is called before its body has been seen, and the prototype makes that possible. `unused`
    // has no body either, but as nobody calls it, it is no error.
    compiled_script compiled("init { int f(string a, int b); int unused(); int x; }\n"
                             "exec { x = f(\"a\", 1); }\n"
                             "function int f(a, b) { return 3 }");
    EXPECT_EQ(compiled.error, NAME_ERR_NONE) << compiled.said;
    compiled.run();
    EXPECT_EQ(compiled.number("x"), 3);

    // Here the call is left without a body, which shows only once the whole text has been read.
    compiled_script unresolved("init { int f(); } exec { f(); }");
    EXPECT_EQ(unresolved.error, NAME_ERR_UNRESOLVED_REFERENZEN);
    EXPECT_EQ(unresolved.said, "Unresolved referenz >f<\nUnresolved referenz/en\n");
}

TEST(name_compile, an_empty_exec_is_five_instructions)
{
    compiled_script compiled("exec { }");
    std::string shown;
    // Written as opcode:operand. The operand of the first instruction, 2, is also the value of the
    // symbol exec, so a change in the instructions before it shifts both.
    for (const name_instr &instr : compiled.script->program)
        shown += std::to_string(instr.opcode) + ":" + std::to_string(instr.operand) + " ";
    EXPECT_EQ(shown, "29:2 255:0 30:0 30:0 255:0 ");
    EXPECT_EQ(compiled.number("exec"), 2);
}

TEST(name_compile, a_text_is_compiled_and_its_mistakes_are_named)
{
    // Starts with a value that is no success, so that the call has to set it.
    int error = -1;
    auto script = name_comp_parse_mem("exec { return 5 }", 0, &error);
    EXPECT_EQ(error, NAME_ERR_NONE);
    // Without a name of a function, exec is run.
    EXPECT_EQ(name_exec(*script, nullptr), 5);
    script = name_comp_parse_mem("exec { oops", 0, &error);
    EXPECT_EQ(error, NAME_ERR_PARSE);
    // The heading comes first and the messages follow from the next line on.
    EXPECT_THAT(name_get_error_str(*script, "Errors:"),
                StartsWith("Errors:\nERROR symbol: 1:7 undefined symbol oops\n"));
}

TEST(name_compile, names_of_functions_are_checked)
{
    // Upper and lower case make a difference.
    EXPECT_TRUE(name_check_reserved_word("evolving"));
    EXPECT_FALSE(name_check_reserved_word("Evolving"));
    // Gives back the offending character itself, or 0 if there is none, which includes the empty
    // name. The dot is allowed.
    EXPECT_EQ(name_check_illegal_char("a.b-c"), '-');
    EXPECT_EQ(name_check_illegal_char(""), 0);
    EXPECT_EQ(name_check_illegal_char("a_1"), 0);
}
