/*
 * Reads and writes translation sources and checks that nothing is lost on the way: fields, large
 * numbers, bytes that are not UTF-8, and the previous file as a backup. Tests mostly read a source
 * into a table, write that and read it again, so reader and writer check each other. The last
 * tests look at how languages are matched by name, chosen for writing and renamed.
 */
#include "lang_src.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

// Written as somebody might by hand: with a comment, mixed case in "Default Lang", and several
// fields on one line. 5000000000 and 5000000001 do not fit into 32 bits, so a narrower field
// anywhere on the way would change them.
constexpr char SOURCE[] = R"(/* by hand */
version 1 create_date "2026-05-04 10:00:00" whatsnew 5000000000 mtime 7
define format utf8 app "scan \"it\"" Default Lang "english"
define file "english" lang "english" 200 210 0
define file "german" lang "german" 200 200
define file "french.lang" lang "french" 1 2 1
colwidth group 1 colwidth item 2 colwidth ctrl 3
group "common" { visible 1 screen_shot "shot.png"
  item "Files exist:\n" { description "a \\ list" typ 2 rowheight 33 ctime 5000000001 ready 1 changed
    used yes { "00012:lib/a.cpp" }
    lang "english" { "Files exist:\n" } lang "german" { "Dateien\n" "da:\n" } comment "german" { "?" } }
  item "Old" { used no }
}
)";

TEST(lang_src, what_was_written_reads_back_the_same)
{
    const temp_folder folder;
    const std::string path = folder.file("a.lang-src", SOURCE);
    const auto table = lang_read_file(path.c_str());
    ASSERT_TRUE(table);
    ASSERT_EQ(lang_write_file(path.c_str(), *table), 0);
    // The hand-written layout differs from what the writer makes, so the first written file, not
    // the source, is what the second one is compared with.
    const std::string first = read_text(path);
    const auto again = lang_read_file(path.c_str());
    ASSERT_TRUE(again);

    EXPECT_EQ(again->whatsnew, 5000000000);
    EXPECT_EQ(again->app, "scan \"it\"");
    ASSERT_EQ(again->langs.size(), 3u);
    EXPECT_TRUE(again->langs[1].edit); // as old files have it, without the third number
    EXPECT_EQ(again->langs[2].value_b, 2);
    const item_t &item = again->groups.at(0).items.at(0);
    EXPECT_EQ(item.rowheight, 33);
    EXPECT_EQ(item.ctime, 5000000001);
    EXPECT_EQ(item.description, "a \\ list");
    EXPECT_THAT(item.refs, ElementsAre("00012:lib/a.cpp"));
    EXPECT_THAT(item.langs.at(1).lines, ElementsAre("Dateien\n", "da:\n"));
    // The first item has a description and this one has none: fields must not carry over from one
    // item to the next.
    EXPECT_EQ(again->groups[0].items.at(1).description, "");

    again->mtime = 0;
    ASSERT_EQ(lang_write_file(path.c_str(), *again), 0);
    // Cuts 18 characters from the line break before "mtime", as the time may differ between two
    // writes. If the field were missing, erase would throw and the test would fail.
    const auto without_time = [](std::string text) { return text.erase(text.find("\nmtime"), 18); };
    EXPECT_EQ(without_time(read_text(path)), without_time(first));
}

TEST(lang_src, every_old_file_stays_as_a_backup)
{
    const temp_folder folder;
    const std::string path = folder.file("a.lang-src", SOURCE);
    const auto table = lang_read_file(path.c_str());
    // Each write moves the previous file aside, so three writes within a second need three
    // different backup names.
    for (int i = 0; i < 3; ++i) // within one second
        ASSERT_EQ(lang_write_file(path.c_str(), *table), 0);
    int backups = 0, originals = 0;
    for (const auto &entry : std::filesystem::directory_iterator(folder.path()))
        if (entry.path().extension() == ".bak") {
            ++backups;
            // Adds 1 for a backup equal to the source. That is the first one; the two later ones
            // hold what the writer itself has made.
            originals += read_text(entry.path()) == SOURCE;
        }
    EXPECT_EQ(backups, 3);
    EXPECT_EQ(originals, 1);
}

TEST(lang_src, an_error_anywhere_gives_no_half_table)
{
    const temp_folder folder;
    // Each text breaks in its own way: a wrong value after "used", braces left open, a field
    // outside an item, a definition without its file name, a column without its width, and a raw
    // line break inside a quoted name.
    for (const char *text :
         {"group \"a\" { item \"b\" { used maybe } }", "group \"a\" { item \"b\" {", "typ 3",
          "define file lang \"x\"", "colwidth item", "group \"a\" { item \"b\n\" { } }"})
        EXPECT_FALSE(lang_read_file(folder.file("bad.lang-src", text).c_str())) << text;
    EXPECT_FALSE(lang_read_file((folder / "missing").c_str()));
    // An empty file is no error: it gives a table, not null as the missing file does.
    EXPECT_TRUE(lang_read_file(folder.file("empty.lang-src", "").c_str()));
}

TEST(lang_src, lines_that_are_no_utf8_are_kept_but_not_shown)
{
    const temp_folder folder;
    // \xd6 is one byte that forms no valid UTF-8 with the "f" after it. The literal is split there
    // because "ff" would otherwise be read as more digits of the escape.
    const std::string path =
        folder.file("a.lang-src", "group \"g\" { item \"Open\" { used yes lang \"german\" { \"\xd6"
                                  "ffnen\" \"auf\" } } }");
    const auto table = lang_read_file(path.c_str());
    ASSERT_TRUE(table);
    // The text for display skips the bad line, while the table keeps it, so writing gives back the
    // same bytes.
    EXPECT_EQ(misc_text_of(&table->groups[0].items[0].langs[0]), "auf");
    ASSERT_EQ(lang_write_file(path.c_str(), *table), 0);
    EXPECT_THAT(read_text(path), HasSubstr("\"\xd6"
                                           "ffnen\""));
}

TEST(lang_src, selected_languages_and_used_items_alone)
{
    const temp_folder folder;
    const auto table = lang_read_file(folder.file("a.lang-src", SOURCE).c_str());
    const std::string path = folder / "b.lang-src";
    // Unused items go, and so do English texts and the definition of English. The item that is
    // left has no French text, so one entry remains in it although two languages are selected.
    ASSERT_EQ(lang_write_file(path.c_str(), *table, {.only_used = true, .only = {"french", "german"}}), 0);
    const auto some = lang_read_file(path.c_str());
    ASSERT_TRUE(some);
    EXPECT_EQ(some->groups[0].items.size(), 1u);
    EXPECT_EQ(some->groups[0].items[0].langs.size(), 1u);
    ASSERT_EQ(some->langs.size(), 2u);
    EXPECT_TRUE(some->langs[0].edit && some->langs[1].edit);
}

TEST(lang_src, texts_belong_to_the_language_that_the_file_defines)
{
    const temp_folder folder;
    const auto table = lang_read_file(
        folder
            .file("a.lang-src", "define file \"german\" lang \"german\" 1 1 1 group \"g\" { item \"Open\" "
                                "{ used yes lang \"German\" { \"Auf\" } comment \"GERMAN\" { \"short\" } } }")
            .c_str());
    ASSERT_TRUE(table);
    const item_t &item = table->groups[0].items[0];
    // The definition says "german", the text "German" and the comment "GERMAN". Both are found
    // under the spelling of the definition.
    EXPECT_EQ(misc_text_of(misc_select_lang_entry(item.langs, "german")), "Auf");
    EXPECT_EQ(misc_text_of(misc_select_lang_entry(item.comments, "german")), "short");
}

TEST(lang_src, a_language_takes_its_texts_to_its_new_name)
{
    const temp_folder folder;
    const auto table = lang_read_file(folder.file("a.lang-src", SOURCE).c_str());
    // A change of case alone is allowed: the language must not be taken for another one that
    // already has the name.
    EXPECT_TRUE(misc_rename_lang(*table, table->langs[0], "English"));
    EXPECT_TRUE(misc_rename_lang(*table, table->langs[1], "Deutsch"));
    // Refused, because the line before has just given this name to German. Two languages under one
    // name would mix their texts.
    EXPECT_FALSE(misc_rename_lang(*table, table->langs[2], "Deutsch"));
    // The default language is kept by name, so it has to follow the renaming, as do the texts and
    // comments of the items.
    EXPECT_EQ(table->default_lang, "English");
    const item_t &item = table->groups[0].items[0];
    EXPECT_TRUE(misc_select_lang_entry(item.langs, "English"));
    EXPECT_TRUE(misc_select_lang_entry(item.comments, "Deutsch"));
}

} // namespace
