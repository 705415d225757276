/*
 * Runs small scripts and checks their results, variables, errors and use of memory. A
 * running_script puts the body of a test into exec, adds common variables and a few built-ins, and
 * runs it at once, so the tests look at a finished run. Mistakes in compiling are in `error`,
 * those of running in `script->error`. Some tests run the same script again, because variables
 * keep their values between runs while constants must not change.
 */
#include "compiled_script.h"

#include <gmock/gmock.h>
#include <malloc.h>

using testing::HasSubstr;

namespace
{

// s and t have the same text on purpose, to tell comparing variables from comparing texts. x
// starts with 1, so a 1 in the tests below often means that nothing was assigned.
constexpr char VARIABLES[] = "init { int x = 1; int y = 2; string s = \"one\"; string t = \"one\"; ptr p;"
                             " string image_name = \"page\"; }\n";

void do_set(name_script &script) // (variable, text)
{
    name_stack_set_str(script, 1, name_stack_get_str(script, 2));
}
void do_join(name_script &script) // (text, text): both with a line between them
{
    name_ret_set_str(script, name_stack_get_str(script, 1) + "|" + name_stack_get_str(script, 2));
}
void do_take(name_script &script) // (text): gives it back, and changes the variable
{
    // The result has to be set first: it must keep the old text when the variable changes in the
    // next line.
    name_ret_set_str(script, name_stack_get_str(script, 1));
    name_stack_set_str(script, 1, "taken");
}
// Sets no result, so the caller finds whatever is there.
void do_nothing(name_script &) {}
// Reports a fault through the error field, without an exception.
void do_fail(name_script &script) { script.error = NAME_ERR_MEMORY; }
// Leaves by an exception, which the interpreter has to turn into an error of the script.
void do_throw(name_script &) { throw std::runtime_error("disk gone"); }

constexpr name_builtin BUILTINS[] = {{"set", do_set},         {"join", do_join}, {"take", do_take},
                                     {"nothing", do_nothing}, {"fail", do_fail}, {"throw", do_throw}};

// The base class compiles first, so the run in the body of the constructor finds a complete
// program. The functions stand before exec in the text.
struct running_script : compiled_script {
    explicit running_script(const std::string &body, const std::string &functions = "")
        : compiled_script(VARIABLES + functions + "exec { " + body + " }", BUILTINS)
    {
        EXPECT_EQ(error, NAME_ERR_NONE) << said;
        result = run();
    }
    int64_t result = 0;
};

} // namespace

TEST(name_exec, calculates)
{
    // Comparisons bind tighter than `|`: 1 | 2 == 2 is 1 | 1, not 3 == 2. Division rounds down, so
    // -7 / 2 is -4. The results are read through number(), which narrows them to int, and
    // 0xffffffff shows up as -1. An index after a plain variable changes nothing, and a text
    // counts as true.
    struct {
        const char *expression;
        int result;
    } cases[] = {
        {"1 + 2 * 3", 7},       {"10 - 2 - 3", 5},
        {"(1 + 2) * 3 % 5", 4}, {"0x1f & 6 | 8", 14},
        {"2 == 1 + 1", 1},      {"1 != 1", 0},
        {"1 | 2 == 2", 1},      {"0 || 5 && 0 || 3", 1},
        {"1 < 2", 1},           {"2 <= 1", 0},
        {"2 >= 2", 1},          {"-1 > 0", 1},
        {"-7 / 2", -4},         {"2147483647 + 1", -2147483647 - 1},
        {"0xffffffff", -1},     {"y[5]", 2},
        {"1 && s", 1},
    };
    for (auto &c : cases) {
        running_script script(std::string("x = ") + c.expression + ";");
        EXPECT_EQ(script.number("x"), c.result) << c.expression;
        EXPECT_EQ(script.script->error, NAME_ERR_NONE) << c.expression;
    }
}

TEST(name_exec, branches)
{
    // Cases fall through as in C: with y = 2 the first switch sets x to 4, goes on into case 3,
    // makes it 5 and breaks. A default in the middle is taken only after no case has matched, then
    // falls through as well: 5, then 6. An inner break leaves the inner switch alone.
    struct {
        const char *body;
        int x;
    } cases[] = {
        {"if x == 1 x = 5;", 5},
        {"if (x == 2) { x = 5; } else x = 6;", 6},
        {"if x == 2 x = 5; else if x == 1 { x = 7; x = x + 1; } else x = 6;", 8},
        {"switch y { case 1: x = 3; case 2: x = 4; case 3: x = x + 1; break; case 4: x = 9; }", 5},
        {"switch y { case -1: x = 3; break; case 2: x = 4; break; default: x = 5; }", 4},
        {"switch 8 { case 9: x = 3; break; default: x = 5; case 7: x = x + 1; }", 6},
        {"switch 8 { case 9: x = 3; }", 1},
        {"switch 8 { }", 1},
        {"switch y { case 2: if 0 break; x = 8; }", 1}, // the switch is left whatever the condition is
        {"switch y { case 2: switch 5 { case 5: break; } x = 8; }", 8},
        {"switch y { case 2: return 5 } x = 8;", 1},
    };
    for (auto &c : cases)
        EXPECT_EQ(running_script(c.body).number("x"), c.x) << c.body;
}

// There is no short cut: f runs in both conditions although the left side decides them, and x goes
// from 1 to 3.
TEST(name_exec, both_sides_of_a_logical_operator_are_evaluated)
{
    running_script counted("if 1 || f() ; if 0 && f() ;", "function f { x = x + 1; return 1; }");
    EXPECT_EQ(counted.number("x"), 3);
}

// Two variables with equal texts are not equal, even straight after one is assigned to the other,
// and neither are two results. Only s == s holds, so x stays 10.
TEST(name_exec, texts_are_compared_by_variable)
{
    running_script script("if s == s x = 10; if s == t x = 20; if join(s, t) == join(s, t) x = 30;"
                          "s = t; if s == t x = 40;");
    EXPECT_EQ(script.number("x"), 10);
}

TEST(name_exec, built_ins_write_into_the_variable_they_are_given)
{
    // Assigning copies the text, so writing "two" into s leaves t alone. What is written into the
    // result of f or into a constant reaches no variable, and the constant still reads "constant"
    // in the last statement.
    running_script script("s = t; set(s, \"two\"); set(f(), \"lost\"); set(\"constant\", \"lost\");"
                          "image_name = join(s, join(t, \"constant\"));",
                          "function f { return t }");
    EXPECT_EQ(script.text("s"), "two");
    EXPECT_EQ(script.text("t"), "one");
    EXPECT_EQ(script.text("image_name"), "two|one|constant");
    // Further runs must give the same, which they would not if a constant had been overwritten.
    for (int again = 0; again < 2; ++again) {
        script.run();
        EXPECT_EQ(script.text("image_name"), "two|one|constant");
    }
}

// take gets the constant itself as its argument and writes "taken" into it. s receives the old
// text, then passes it on to t and is overwritten in turn. If the constant kept the change, the
// second run would put "taken" into t.
TEST(name_exec, a_constant_stays_when_a_built_in_writes_into_it)
{
    running_script script("s = take(\"constant\"); t = take(s);");
    for (int again = 0; again < 2; ++again) {
        EXPECT_EQ(script.text("s"), "taken");
        EXPECT_EQ(script.text("t"), "constant");
        script.run();
    }
}

TEST(name_exec, results_come_back)
{
    EXPECT_EQ(running_script("return 5").result, 5);
    running_script text("return join(s, \"two\")");
    // A text is not returned by run(), but is left in the result of the script.
    EXPECT_EQ(text.script->result.value.text(), "one|two");

    // A built-in that sets no result leaves the last one, whose text is gone by then.
    running_script stale("s = join(s, t); t = nothing();");
    EXPECT_EQ(stale.text("s"), "one|one");
    EXPECT_EQ(stale.text("t"), "");

    // Starting a function by name skips exec, and the variables are not set back: x goes from 1 to
    // 2, then to 3.
    running_script by_name("", "function f { x = x + 1; return x; }");
    EXPECT_EQ(by_name.run("f"), 2);
    EXPECT_EQ(by_name.run("f"), 3);
}

TEST(name_exec, a_fault_ends_the_script_and_says_why)
{
    // Endless recursion must end in an error before the real stack is used up. 1073741824 *
    // 1073741824 * 8 is 2 to the 63rd, which wraps to the smallest 64-bit number; dividing that by
    // -1 does not fit and would stop the process if it reached the processor.
    struct {
        const char *body, *functions;
        int error;
        const char *message;
    } cases[] = {
        {"f();", "function f { f(); }", NAME_ERR_STACK_OVERFLOW,
         "ERROR: Numbering script: Stack overflow in function exec\n"},
        {"x = f();", "function f { return 1 + f(f(1)) }", NAME_ERR_STACK_OVERFLOW,
         "ERROR: Numbering script: Stack overflow in function exec\n"},
        {"x = 1 / 0;", "", NAME_ERR_SCRIPT, "ERROR: Numbering script: Division by zero in function exec\n"},
        {"x = 1 % (y - 2);", "", NAME_ERR_SCRIPT,
         "ERROR: Numbering script: Division by zero in function exec\n"},
        {"x = 1073741824 * 1073741824 * 8 / -1;", "", NAME_ERR_SCRIPT, "in function exec\n"},
        {"throw();", "", NAME_ERR_SCRIPT, "ERROR: Numbering script: disk gone in function exec\n"},
    };
    for (auto &c : cases) {
        running_script script(c.body, c.functions);
        EXPECT_EQ(script.script->error, c.error) << c.body;
        EXPECT_THAT(script.said, HasSubstr(c.message)) << c.body;
        // The image name is replaced, so that a fault shows in the name itself.
        EXPECT_EQ(script.text("image_name"), "ERROR in script") << c.body;
        // A name that is not known gives -1 and puts its own error in place of the earlier one.
        EXPECT_EQ(script.run("no_such"), -1);
        EXPECT_EQ(script.script->error, NAME_ERR_UNKNOWN_FUNCTION);
    }
    running_script failed("fail(); x = 5;");
    EXPECT_EQ(failed.script->error, NAME_ERR_MEMORY);
    // The statement after the failed call was not reached.
    EXPECT_EQ(failed.number("x"), 1);
}

// Neither a number nor a text is converted into the other, and a sum that mixes them does not fit
// a variable of either type. The run ends at that point and the variable keeps what it had.
TEST(name_exec, a_value_of_another_type_is_not_assigned)
{
    for (const char *body : {"x = s;", "s = x;", "s = s + 1;", "s = s - t;", "x = s * 2;", "s = 1 + s;",
                             "p = 1;", "x = p;", "s = f;", "s = nothing;"}) {
        running_script script(body, "function f { }");
        EXPECT_EQ(script.result, -1) << body;
        EXPECT_EQ(script.script->error, NAME_ERR_WRONG_SYMBOL_TYPE) << body;
        EXPECT_EQ(script.text("s"), "one") << body;
    }
    // Assigning a number to a function or a built-in is passed over without an error, and f can
    // still be called.
    running_script unchanged("f = 5; set = 6; x = f();", "function f { return 7 }");
    EXPECT_EQ(unchanged.number("x"), 7);
}

TEST(name_exec, a_function_that_became_a_variable_is_not_called)
{
    // The call is compiled while f is a prototype, and f becomes a string afterwards. Compiling
    // finds no mistake, so the check has to be made when the call runs.
    compiled_script script("init { int f(); } exec { f(); } init { string f = \"text\"; }");
    EXPECT_EQ(script.error, NAME_ERR_NONE) << script.said;
    EXPECT_EQ(script.run(), -1);
    EXPECT_EQ(script.script->error, NAME_ERR_UNKNOWN_FUNCTION);
    EXPECT_EQ(script.run("f"), -1);
}

TEST(name_exec, runs_need_no_more_memory_than_the_first)
{
    running_script script(
        "s = join(f(), \"a text that is longer than the variable itself\"); t = s; set(s, t);",
        "function f { return join(t, \"\") }");
    auto page = [&] {
        // t is set back because the script makes it longer: s is built from t and then assigned to
        // it. Without this line the text would grow with each run, and so would the memory.
        name_symtab_put_val(script.script->symtab, "t", "invoice");
        name_exec(*script.script, nullptr);
    };
    // The first runs may still enlarge buffers that are kept, so measuring starts after them.
    for (int i = 0; i < 3; ++i)
        page();
    // uordblks counts the bytes in use on the heap. The comparison is exact, so nothing else may
    // allocate and keep memory between the two readings.
    size_t before = mallinfo2().uordblks;
    for (int i = 0; i < 1000; ++i)
        page();
    EXPECT_EQ(mallinfo2().uordblks, before);
}
