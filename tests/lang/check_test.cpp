/*
 * Writes small sources to a temporary folder, lets the checker collect the translatable texts in
 * them and inspects the resulting table. The table outlives a check: a further check on it marks
 * anew what is in use and keeps the translations of the rest. That is why a source that cannot be
 * read has to be reported as a failure.
 */
#include "check.h"
#include "other_user.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace
{

// Everything in use: "group:text" or, with a description, "group:text (description)".
std::vector<std::string> texts_of(const group_t &table)
{
    std::vector<std::string> all;
    for (const edit_t &group : table.groups)
        for (const item_t &item : group.items)
            if (item.used)
                all.push_back(group.name + ':' + item.name +
                              (item.description.empty() ? "" : " (" + item.description + ')'));
    return all;
}

// Each pair is a source and the texts expected from it. Adjacent literals and macros are joined,
// and calls inside string literals count, while those in comments or between the STOP and START
// marks do not. A group or text that is no known literal, or an empty text, gives no entry.
TEST(source_checker, finds_texts_in_all_their_forms)
{
    struct {
        const char *source;
        std::vector<std::string> found;
    } const CASES[] = {
        {R"(lang_get_string("g", "Ok");)", {"g:Ok"}},
        {R"(lang_get_string_fmt("g", "%d " "pages");)", {"g:%d pages"}},
        {"#define TXT \"Sa\" \"ve\"\nlang_tooltip(\"g\", TXT)", {"g:Save"}},
        {"#define TXT \\\n \"Save\"\nlang_get_string(\"g\", TXT)", {"g:Save"}},
        {"#define TXT \"-\"\nlang_get(\"desc\", \"g\", \"A\" TXT \"B\")", {"g:A-B (desc)"}},
        {R"(lang_get("g", "two"))", {"g:two"}},
        {R"(lang_dummy("", "g", "in a table"))", {"g:in a table"}},
        {R"(lang_get_parbox("dpi", "", "g", "Reso" "lution"))", {"g:Resolution"}},
        {R"(lang_sym(symbols, "", "g", "%NAME%"))", {"g:%NAME%"}},
        {R"(lang_get_str(table, "g", "of a table"))", {"g:of a table"}},
        {R"(puts("label = lang_get_string(\"g\", \"Ok\");");)", {"g:Ok"}},
        {"x = R\"(label = lang_get_string(\"g\", \"a\\nb\");)\";", {"g:a\nb"}},
        {"// lang_get_string(\"g\", \"no\")\n'\"'; lang_get_string(\"g\", \"yes\")", {"g:yes"}},
        {R"(lang_get_string("g", unknown); lang_get_string(group, "x"); lang_get_string("g", ""))", {}},
        {"CLV_LANGUAGE_CHECK_STOP lang_get_string(\"g\", \"a\") CLV_LANGUAGE_CHECK_START "
         "lang_get_string(\"g\", "
         "\"b\")",
         {"g:b"}},
    };
    const temp_folder folder;
    for (const auto &[source, found] : CASES) {
        // A fresh table for each case, because entries of earlier checks would stay in it.
        group_t table;
        ASSERT_TRUE(source_checker(table).check(folder.file("a.cpp", source)));
        EXPECT_EQ(texts_of(table), found) << source;
    }
}

TEST(source_checker, places_are_lines_of_the_file)
{
    const temp_folder folder;
    const std::string path = folder.file("a.cpp", R"src(
s = R"x(
  lang_get_string("g", "raw")
)x";
s = "\n\n" "\n"
    "lang_get_string(\"g\", \"piece\")";
lang_get_string("g", "plain")
)src");
    group_t table;
    ASSERT_TRUE(source_checker(table).check(path));
    std::vector<std::string> refs;
    for (const item_t &item : table.groups.at(0).items)
        refs.push_back(item.refs.at(0));
    EXPECT_THAT(refs, ElementsAre("00003:" + path, "00006:" + path, "00007:" + path));
}

TEST(source_checker, what_is_no_longer_used_keeps_its_translation)
{
    const temp_folder folder;
    group_t table;
    ASSERT_TRUE(source_checker(table).check(folder.file("a.c", "lang_get_string(\"g\", \"Old\")")));
    table.groups[0].items[0].langs.push_back({"german", {"Alt"}});
    // The same path is overwritten, so "Old" is gone from the source: it loses its places and its
    // used mark but not its translation.
    ASSERT_TRUE(source_checker(table).check(folder.file("a.c", "lang_get_string(\"g\", \"New\")")));
    EXPECT_THAT(texts_of(table), ElementsAre("g:New"));
    EXPECT_EQ(table.groups[0].items[0].langs[1].lines[0], "Alt");
    EXPECT_TRUE(table.groups[0].items[0].refs.empty());
}

TEST(source_checker, a_group_that_stands_there_twice_keeps_its_translations)
{
    const temp_folder folder;
    group_t table;
    for (const char *text : {"One", "Two"}) {
        edit_t &group = table.groups.emplace_back();
        group.name = "g";
        group.items.emplace_back().name = text;
    }
    // "Two" stands in the second group of the same name. It must be marked there and not added to
    // the first, where it would have no translation.
    ASSERT_TRUE(source_checker(table).check(folder.file("a.c", "lang_get_string(\"g\", \"Two\")")));
    EXPECT_TRUE(table.groups[1].items[0].used);
    EXPECT_EQ(table.groups[0].items.size(), 1u);
}

TEST(source_checker, a_folder_gives_the_files_that_hold_texts_in_name_order)
{
    const temp_folder folder;
    std::filesystem::create_directories(folder / "sub");
    // In a folder x.cpp and y.txt are passed over, although a .cpp file named directly is checked,
    // as in the tests above.
    for (const char *name : {"b.kvn-scr", "a.h", "sub/modes-list", "x.cpp", "y.txt"})
        folder.file(name, "lang_get_string(\"g\", \"" + std::string(name) + "\")");
    group_t table;
    ASSERT_TRUE(source_checker(table).check(folder.path()));
    EXPECT_THAT(texts_of(table), ElementsAre("g:a.h", "g:b.kvn-scr", "g:sub/modes-list"));
    EXPECT_FALSE(source_checker(table).check(folder / "missing"));

    // What cannot be looked at would count as no longer used.
    std::filesystem::permissions(folder.path(), std::filesystem::perms::all);
    std::filesystem::permissions(folder / "sub", std::filesystem::perms::none);
    const auto check = [&] { return source_checker(table).check(folder.path()) ? 1 : 0; };
    // Permissions do not hold root back, so as root the check runs as another user, who can enter
    // the folder thanks to the wide permissions set above but not sub. The result 0 means that the
    // check failed.
    EXPECT_EQ(geteuid() == 0 ? as_other_user(check) : check(), 0);
    // Without access for its owner, sub could not be emptied and removed.
    std::filesystem::permissions(folder / "sub", std::filesystem::perms::owner_all);
}

} // namespace
