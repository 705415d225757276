/*
 * Checks the table of built-in functions and how a built-in reads its arguments. Two small
 * built-ins defined here write what they found into `read_as`, and the test compares that and the
 * messages after each run. Arguments are numbered from 1.
 */
#include "compiled_script.h"

#include <gtest/gtest.h>

TEST(name_builtin, every_name_that_scripts_call_is_known)
{
    auto script = name_comp_new();
    name_init_builtin_functions(*script);
    // The exact size of the table; whoever adds or removes a built-in has to change it here.
    EXPECT_EQ(script->symtab.symbols.size(), 71u);
    for (const char *name : {"sprintf", "repl_img_ext", "__append_display_list__", "__mpage_list_print__",
                             "__func_image_msg_clear_group__", "execute"}) {
        const name_sym *sym = name_symtab_get(script->symtab, name);
        ASSERT_TRUE(sym) << name;
        EXPECT_EQ(sym->value.type, NAME_BUILTIN) << name;
    }
}

namespace
{

std::string read_as; // what the built-in below found

// Asks for three arguments but has places for two: the third counts, yet its value is not fetched.
// After a wrong count both places are untouched, and after a wrong type the ones before it are
// already filled, as in "refused a 0".
void do_read(name_script &script)
{
    std::string_view text;
    int number = 0;
    bool fits = name_get_stack_pars(script, 3, {&text, &number});
    read_as = std::string(fits ? "" : "refused ") + std::string(text) + " " + std::to_string(number);
}

void do_types(name_script &script)
{
    read_as.clear();
    // Goes one step beyond the arguments at either end, where type and number must be 0 and the
    // text empty.
    for (int argument = 0; argument <= name_stack_count(script) + 1; ++argument)
        read_as += std::to_string(name_stack_get_datatyp(script, argument)) + ":" +
                   std::to_string(name_stack_get_int(script, argument)) +
                   name_stack_get_str(script, argument) + " ";
}

constexpr name_builtin BUILTINS[] = {{"read", do_read}, {"types", do_types}};

} // namespace

TEST(name_builtin, arguments_are_read_by_type)
{
    struct {
        const char *call, *read, *message;
    } cases[] = {
        {"read(\"a\", 5, 6)", "a 5", ""},
        {"read(\"a\", 5)", "refused  0", "name_get_stack_pars: ERROR wrong par count must=3 have=2\n"},
        {"read(\"a\", \"b\", 6)", "refused a 0",
         "name_get_stack_pars: ERROR: wrong datatyp parameter 2  3:str expected 1:int\n"},
        {"types()", "0:0 0:0 ", ""},
        {"types(5, s, p, s + 1)", "0:0 1:5 3:0one 7:7 2:", ""},
    };
    for (auto &c : cases) {
        compiled_script script(
            "init { string s = \"one\"; ptr p = 7; } exec { " + std::string(c.call) + "; }", BUILTINS);
        script.run();
        // Only the beginning is compared, because the value after "2:" is left open by the table.
        EXPECT_EQ(read_as.substr(0, std::string(c.read).size()), c.read) << c.call;
        EXPECT_EQ(script.said, c.message) << c.call;
    }
}
