/*
 * Splits one small translation source into a file for each language and reads the German one back
 * through the readers for programs and for the import. The fixture parses the source anew for each
 * test, so a test can alter the table in memory before it calls split_file. A run is judged by its
 * return value and by what then stands in the output folder: after 0 the new texts, after 1 what
 * was there before.
 */
#include "compile.h"
#include "foundation/lang_table.h"
#include "lang_src.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

namespace
{

// The items differ in what German has for them: "Close" has no entry, "Blank" has a single space,
// "Old" is not used, and "Exist:\n" ends in a line break that its German text lacks. The items say
// "german" where the definition says "German".
constexpr char SOURCE[] = R"(define format utf8
define file "english" lang "english" define file "german.lang" lang "German"
group "common" {
  item "Close" { used yes lang "english" { "Close" } }
  item "Open" { used yes lang "english" { "Open" } lang "german" { "Auf" } }
  item "Exist:\n" { used yes lang "english" { "Exist:\n" } lang "german" { "Da:  " "" } }
  item "Blank" { used yes lang "english" { "Blank" } lang "german" { " " } }
  item "Old" { used no lang "german" { "Alt" } }
}
)";

class split : public testing::Test
{
protected:
    // Must stay the first member: the initializers of the two below write into this folder or
    // build a path from it.
    temp_folder folder;
    std::unique_ptr<group_t> table = lang_read_file(folder.file("a.lang-src", SOURCE).c_str());
    std::string german = folder / "out/German-edit/german.lang";
};

TEST_F(split, programs_read_what_was_translated)
{
    ASSERT_EQ(split_file(*table, {.dst_dir = folder / "out"}), 0);
    const auto lang = lang_new(german.c_str());
    EXPECT_EQ(lang->language, "German");
    EXPECT_STREQ(lang_get_str(*lang, "common", "Open"), "Auf");
    EXPECT_STREQ(lang_get_str(*lang, "common", "Exist:\n"), "Da:\n"); // ends as the English text
    // An item without a German text is still written, with its English text and the default mark.
    // The blank and the unused one are left out.
    ASSERT_TRUE(lang->find("common", "Close"));
    EXPECT_TRUE(lang->find("common", "Close")->is_default);
    EXPECT_FALSE(lang->find("common", "Blank"));
    EXPECT_FALSE(lang->find("common", "Old"));
    EXPECT_THAT(read_text(german), testing::HasSubstr("  \"Close\" {\n   default    \"Close\"    }\n"));
}

TEST_F(split, position_numbers_are_no_part_of_an_imported_text)
{
    table->groups[0].items[1].pos = 12;
    ASSERT_EQ(split_file(*table, {.dst_dir = folder / "out", .posnr = true}), 0);
    EXPECT_STREQ(lang_get_str(*lang_new(german.c_str()), "common", "Open"), "12:Auf");
    EXPECT_STREQ(lang_get_str(*lang_import_new(german.c_str()), "common", "Open"), "Auf");
}

TEST_F(split, a_run_that_fails_leaves_the_language_in_use)
{
    ASSERT_EQ(split_file(*table, {.dst_dir = folder / "out"}), 0);
    const std::string before = read_text(german);
    // The new text would show in the German file if that were replaced before the failure with
    // French came up.
    table->groups[0].items[1].langs[1].lines = {"Offen"};
    table->langs.push_back({.language = "french", .file = "french"});
    // A plain file takes the name of the folder that French needs, so its output cannot be
    // written.
    folder.file("out/french-edit", "no folder");
    EXPECT_EQ(split_file(*table, {.dst_dir = folder / "out"}), 1);
    EXPECT_EQ(read_text(german), before);
}

TEST_F(split, no_name_leads_out_of_its_folder)
{
    // The way out is tried through the language name, through a relative file name and through an
    // absolute one.
    for (const auto &[language, file] : {std::pair("../up", "x"), {"x", "../../up"}, {"x", "/tmp/up"}}) {
        table->langs = {{.language = language, .file = file}};
        EXPECT_EQ(split_file(*table, {.dst_dir = folder / "out"}), 1) << language << ' ' << file;
    }
    // Not even the output folder has been made, so a bad name has to be found before anything is
    // created.
    EXPECT_FALSE(std::filesystem::exists(folder / "out"));
}

} // namespace
