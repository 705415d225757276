/*
 * Checks how a symbol table reacts to known, unknown and wrongly typed names, by result code and
 * by message.
 */
#include "compiled_script.h"

#include <gtest/gtest.h>

TEST(name_symtab, values_are_taken_by_type)
{
    auto script = name_comp_new();
    std::string said;
    script->message = [&](const char *text) { said += text; };
    name_symtab &table = script->symtab;
    EXPECT_EQ(name_symtab_add(table, "count", 5), NAME_ERR_NONE);
    // Despite its error code this call replaces both value and storage: 5 becomes 6 and the symbol
    // becomes local, without a message. A wrong type changes nothing, and install refuses a known
    // name with null.
    EXPECT_EQ(name_symtab_add(table, "count", 6, NAME_LOCAL), NAME_ERR_DUP_SYMBOL);
    EXPECT_EQ(said, "");
    EXPECT_EQ(name_symtab_add(table, "count", "text"), NAME_ERR_WRONG_SYMBOL_TYPE);
    EXPECT_EQ(name_symtab_put_val(table, "count", "text"), NAME_ERR_WRONG_SYMBOL_TYPE);
    EXPECT_EQ(name_symtab_put_val(table, "other", 1), NAME_ERR_UNKNOWN_SYMBOL);
    EXPECT_EQ(name_symtab_install(table, "count", 1), nullptr);
    EXPECT_EQ(said, "ERROR symbol(1): wrong symbol typ \"count\" 1:3\n"
                    "ERROR symbol(2): wrong symbol typ \"count\" 1:3\n"
                    "ERROR symbol: unknown symbol \"other\"\n"
                    "INFO symbol: duplicate symbol  \"count\"\n");
    EXPECT_EQ(name_symtab_get(table, "count")->value.number, 6);
    EXPECT_EQ(name_symtab_get(table, "count")->storage, unsigned(NAME_LOCAL));
    EXPECT_EQ(table.symbols.size(), 1u);

    name_symtab_install(table, "f", name_new_value::builtin([](name_script &) {}));
    // Putting a text into a builtin counts as success but leaves it a builtin, so the function
    // stays callable.
    EXPECT_EQ(name_symtab_put_val(table, "f", "text"), NAME_ERR_NONE);
    EXPECT_EQ(name_symtab_get(table, "f")->value.type, NAME_BUILTIN);
}
