/*
 * Covers the two ways out of and into a source table: a language file is merged into it with
 * lang_import, and its keys are written for a spreadsheet. The tables are small enough that a few
 * fields and the exact bytes show the result.
 */
#include "import.h"
#include "lang_src.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

namespace
{

TEST(lang_import, takes_only_what_is_translated)
{
    const temp_folder folder;
    const auto table = lang_read_file(
        folder
            .file("a.lang-src", R"(group "g" { item "Open" { lang "german" { "Alt\n" "er" } } item "Close" { }
                                     item "Kept" { lang "german" { "Bleibt" } } })")
            .c_str());
    // The number in front of a text is dropped on reading. "Close" is marked default, so its text
    // is no translation and must not enter the table.
    const auto imported = lang_import_new(
        folder
            .file(
                "german.lang",
                R"(LANGUAGE "german" POSNR GROUP "g" "Open" { "1:" "Auf" } "Close" { default "2:" "Close" })")
            .c_str());
    ASSERT_TRUE(lang_import(*table, *imported));
    ASSERT_EQ(table->langs.size(), 1u);
    EXPECT_EQ(table->langs[0].file, "german.lang");
    const auto &items = table->groups[0].items;
    // The new text replaces both old lines, "Alt\n" and "er". "Kept" is missing in the imported
    // file and stays as it is.
    EXPECT_EQ(misc_text_of(&items[0].langs[0]), "Auf");
    EXPECT_TRUE(items[1].langs.empty());
    EXPECT_EQ(misc_text_of(&items[2].langs[0]), "Bleibt");
    // Another spelling of the same name must find the language already there instead of adding a
    // second.
    imported->language = "German";
    ASSERT_TRUE(lang_import(*table, *imported));
    EXPECT_EQ(table->langs.size(), 1u);
    imported->language = "../german";
    EXPECT_FALSE(lang_import(*table, *imported));
}

TEST(lang_export, keys_for_a_spreadsheet)
{
    const temp_folder folder;
    group_t table;
    item_index(table).insert_group_item("g", "a\t\"b\"\nc");
    ASSERT_TRUE(to_excel_unicode_text(table, (folder / "o.slk").c_str()));
    // The key fills two columns. Its tab becomes a space, its quotes are doubled and its line
    // break is written as "\x1b :", so that none of them can end a cell or a row.
    EXPECT_EQ(read_text(folder / "o.slk"), "\"g.a \"\"b\"\"\x1b :c\"\t\"g.a \"\"b\"\"\x1b :c\"\t\r");
}

} // namespace
