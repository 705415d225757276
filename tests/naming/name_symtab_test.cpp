#include "compiled_script.h"
#include "temp_folder.h"

#include <gtest/gtest.h>

TEST(name_symtab, values_are_taken_by_type)
{
    auto script = name_comp_new();
    std::string said;
    script->message = [&](const char *text) { said += text; };
    name_symtab &table = script->symtab;
    EXPECT_EQ(name_symtab_add(table, "count", 5), NAME_ERR_NONE);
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
    EXPECT_EQ(name_symtab_put_val(table, "f", "text"), NAME_ERR_NONE);
    EXPECT_EQ(name_symtab_get(table, "f")->value.type, NAME_BUILTIN);
}

TEST(name_symtab, values_and_defaults_are_copied_by_storage_class)
{
    constexpr char SOURCE[] = "init { persistent int a = 1; local int b = 2; persistent string s = \"x\"; }\n"
                              "exec { a = 10; b = 20; s = \"y\"; }";
    compiled_script from(SOURCE), to(SOURCE);
    from.run();
    name_symtab_copy_values(from.script->symtab, to.script->symtab, NAME_PERSISTENT);
    EXPECT_EQ(to.number("a"), 10);
    EXPECT_EQ(to.number("b"), 2);
    EXPECT_EQ(to.text("s"), "y");
    name_sym_copy_default_values(from.script->symtab, to.script->symtab, NAME_PERSISTENT);
    EXPECT_EQ(to.number("a"), 1);
    EXPECT_EQ(to.text("s"), "");
    name_sym_default_values(from.script->symtab, NAME_LOCAL);
    EXPECT_EQ(from.number("a"), 10);
    EXPECT_EQ(from.number("b"), 2);
}

TEST(name_symtab, a_written_table_compiles_to_the_same_values)
{
    compiled_script script(
        "init { persistent int a = -1; previous string s = \"say \\\"hi\\\"\\n\\\\\"; int c; }");
    temp_folder folder;
    std::string path = folder / "values";
    FILE *file = fopen(path.c_str(), "w");
    name_symtab_write(script.script->symtab, file, NAME_PERSISTENT | NAME_PREVIOUS);
    fclose(file);
    auto again = name_comp_parse_file(path.c_str(), 0, nullptr);
    ASSERT_EQ(again->error, NAME_ERR_NONE);
    EXPECT_EQ(again->symtab.symbols.size(), 2u);
    EXPECT_EQ(name_symtab_get(again->symtab, "a")->value.number, -1);
    EXPECT_EQ(name_symtab_get(again->symtab, "s")->text, "say \"hi\"\n\\");
    EXPECT_EQ(name_symtab_get(again->symtab, "s")->storage, unsigned(NAME_PREVIOUS));
}
