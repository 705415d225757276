/*
 * Checks the three-way merge of translation sources. lang_merge gets the table as it was loaded,
 * the one with the user's work and the one that others have saved; it changes the third in place
 * and returns one entry for each conflict. The tests go from single texts over the list of
 * languages to marks and items, and compare the third table with the expected outcome.
 */
#include "lang_src.h"
#include "merge.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

// Parses a table from memory without a file. The items go into a single group, so groups[0] is
// there for each test.
std::unique_ptr<group_t> source(const std::string &languages, const std::string &items)
{
    return lang_read_text(languages + " group \"g\" { " + items + " }", "a.lang-src");
}

TEST(lang_merge, a_text_is_the_one_that_somebody_has_changed)
{
    // A side that differs from "before" has changed the text, and its version wins. If both have
    // changed it to different texts, mine stays and the other goes into the comment: from "Auf",
    // with "Los" and "Offen", comes "Los" with the comment "Others have written: Offen". Equal
    // changes are no conflict.
    const struct {
        std::string before, mine, theirs, result, comment;
    } CASES[] = {
        {"Auf", "Auf", "Offen", "Offen", ""},
        {"Auf", "Los", "Auf", "Los", ""},
        {"Auf", "Los", "Los", "Los", ""},
        {"", "Los", "", "Los", ""},
        {"Auf", "", "Auf", "", ""},
        {"Auf", "", "Offen", "Offen", ""}, // a text counts more than none
        {"Auf", "Los", "", "Los", ""},
        {"Auf", "Los", "Offen", "Los", "Others have written: Offen"},
    };
    for (const auto &[before, mine, theirs, result, comment] : CASES) {
        const auto with = [](const std::string &text) {
            return source("define file \"german\" lang \"german\" 1 1 1",
                          "item \"Open\" { used yes lang \"german\" { \"" + text + "\" } }");
        };
        // Starts as the others' version and holds the result after the merge.
        const auto now = with(theirs);
        EXPECT_EQ(lang_merge(*with(before), *with(mine), *now).size(), comment.empty() ? 0 : 1);
        const item_t &item = now->groups[0].items[0];
        EXPECT_EQ(misc_text_of(misc_select_lang_entry(item.langs, "german")), result);
        EXPECT_EQ(misc_text_of(misc_select_lang_entry(item.comments, "german")), comment);
    }
}

TEST(lang_merge, languages_keep_their_names_files_and_texts)
{
    // The third number is the mark for a language that is shown; here German has it.
    constexpr char BEFORE[] =
        "define file \"e\" lang \"english\" 1 1 0 define file \"g\" lang \"german\" 1 1 1";
    const struct {
        const char *mine, *theirs, *result; // the names and files; '*': it is shown
    } CASES[] = {
        {BEFORE, BEFORE, "english:e german:g*"},
        {BEFORE, "define file \"e\" lang \"english\" 1 1 0 define file \"g\" lang \"Deutsch\" 1 1 1",
         "english:e Deutsch:g*"},
        {BEFORE, "define file \"e\" lang \"english\" 1 1 1 define file \"d\" lang \"Deutsch\" 1 1 0",
         "english:e* Deutsch:d"},
        {"define file \"e\" lang \"english\" 1 1 0 define file \"d\" lang \"Deutsch\" 1 1 1",
         "define file \"x\" lang \"english\" 1 1 0 define file \"g\" lang \"german\" 1 1 1",
         "english:x Deutsch:d*"},
        {"define file \"e\" lang \"english\" 1 1 1 define file \"g\" lang \"german\" 1 1 0 "
         "define file \"p\" lang \"polish\" 1 1 1",
         "define file \"e\" lang \"english\" 1 1 0 define file \"g\" lang \"german\" 1 1 1 "
         "define file \"d\" lang \"danish\" 1 1 1",
         "english:e* german:g danish:d polish:p*"},
        {BEFORE, "define file \"e\" lang \"english\" 1 1 0", "english:e german:g*"}, // for the text in it
    };
    for (const auto &[mine, theirs, result] : CASES) {
        const auto with = [](const char *languages, const std::string &text) {
            // The item has to use the name that its own table defines, or the text would belong to
            // no language there.
            const bool is_renamed = strstr(languages, "Deutsch");
            return source(languages, std::string("item \"Open\" { used yes lang \"") +
                                         (is_renamed ? "Deutsch" : "german") + "\" { \"" + text + "\" } }");
        };
        const auto now = with(theirs, "Auf");
        EXPECT_THAT(lang_merge(*with(BEFORE, "Auf"), *with(mine, "Los"), *now), IsEmpty());
        std::string all;
        for (const lang_t &lang : now->langs)
            all += (all.empty() ? "" : " ") + lang.language + ':' + lang.file + (lang.edit ? "*" : "");
        EXPECT_EQ(all, result);
        const auto &langs = now->groups[0].items[0].langs;
        // A renamed language must not leave its text twice, once under each name.
        ASSERT_EQ(langs.size(), 1u) << result;
        EXPECT_EQ(misc_text_of(&langs[0]), "Los") << result;
        // In each of the cases the second language is the German one, under the name it ends up
        // with.
        EXPECT_EQ(langs[0].language, now->langs[1].language);
    }
}

TEST(lang_merge, marks_and_new_items)
{
    const auto with = [](const char *items) {
        return source("define file \"german\" lang \"german\" 1 1 1", items);
    };
    // The others have added "New", taken the mark off "A" and removed "Gone". On my side "B" got
    // its mark and "Gone" a text.
    const auto now = with("item \"New\" { used yes } item \"A\" { ready 0 } item \"B\" { ready 0 }");
    lang_merge(*with("item \"A\" { ready 1 } item \"B\" { ready 0 } item \"Gone\" { used yes }"),
               *with("item \"A\" { ready 1 } item \"B\" { ready 1 } item \"Gone\" { used yes lang \"german\" "
                     "{ \"Weg\" } }"),
               *now);
    std::vector<std::string> all;
    for (const item_t &item : now->groups[0].items)
        all.push_back(item.name + (item.ready ? " ready" : "") + (item.used ? " used" : ""));
    EXPECT_THAT(all, ElementsAre("New used", "A", "B ready", "Gone")); // it may come back
    EXPECT_EQ(misc_text_of(&now->groups[0].items[3].langs[0]), "Weg");
}

} // namespace
