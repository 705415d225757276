/*
 * Runs the lang program with its subcommands in a temporary folder and checks exit status and
 * written files. One test follows a source from a program text to a spreadsheet; the others show
 * when a source must stay as it is: when it cannot be read, while somebody else has its turn, and
 * when the arguments are wrong. The output kept in said is added to failure messages.
 */
#include "platform/file_turn.h"
#include "programs/program_test.h"

#include <optional>
#include <thread>

using testing::HasSubstr;

namespace
{

class lang : public program_test
{
protected:
    lang()
    {
        // Points the program to the temporary folder, replacing any value that the caller's
        // environment has.
        setenv("KVN_HOME", folder.path().c_str(), 1);
        unsetenv("DISPLAY"); // the commands need none
    }
};

TEST_F(lang, from_a_source_to_a_language)
{
    folder.file("t.c", "lang_get_string(\"common\", \"Ok\");");
    // The source does not exist yet: check makes it from the calls it finds in t.c, with line and
    // file as the reference, here "00001:t.c".
    ASSERT_EQ(run("lang", {"check", "new.lang-src", "t.c"}), 0) << said;
    EXPECT_THAT(read_text("new.lang-src"), HasSubstr("  ITEM   \"Ok\"  { /* group  =  \"common\" */\n"));
    EXPECT_THAT(read_text("new.lang-src"), HasSubstr("\n        \"00001:t.c\"\n"));
    ASSERT_EQ(run("lang", {"excel", "unicode", "new.lang-src", "o.slk"}), 0) << said;
    EXPECT_EQ(read_text("o.slk"), "\"common.Ok\"\t\"common.Ok\"\t\r");
    // With the call gone, the next check has to leave "Ok" in the source as not used. Both
    // spellings of the option then give a file without items.
    folder.file("t.c", "");
    ASSERT_EQ(run("lang", {"check", "new.lang-src", "t.c"}), 0) << said;
    for (const char *option : {"-only-used", "-used-only"}) {
        ASSERT_EQ(run("lang", {"convert", option, "new.lang-src", "used.lang-src"}), 0) << said;
        EXPECT_THAT(read_text("used.lang-src"), Not(HasSubstr("ITEM"))) << option;
    }
}

TEST_F(lang, a_source_that_cannot_be_read_is_never_replaced)
{
    // The group is never closed, so reading fails at the end. Going on with an empty table and
    // writing that would destroy the translation.
    folder.file("bad.lang-src", "group \"g\" { item \"a\" { lang \"german\" { \"precious\" } }");
    folder.file("t.c", "lang_get_string(\"common\", \"Ok\");");
    const std::string before = read_text("bad.lang-src");
    EXPECT_EQ(run("lang", {"check", "bad.lang-src", "t.c"}), 1);
    EXPECT_EQ(read_text("bad.lang-src"), before);
}

TEST_F(lang, a_source_is_converted_in_its_place_only_while_nobody_saves_it)
{
    folder.file("a.lang-src", "group \"g\" { item \"Old\" { used no } }");
    const std::string before = read_text("a.lang-src");
    // Holds the turn for the file, as somebody does who is saving it; the conversion has to wait
    // for it.
    std::optional<file_turn> translator("a.lang-src");
    // Runs in a thread of its own, because the call does not come back before the turn is given up
    // below.
    std::jthread converts([this] {
        EXPECT_EQ(run("lang", {"convert", "-used-only", "a.lang-src", "a.lang-src"}), 0) << said;
    });
    // Gives the conversion time to reach the file. If it did not wait for its turn, the items
    // would be gone by now.
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    EXPECT_EQ(read_text("a.lang-src"), before);
    // Has to come before the join: otherwise this thread would wait for the conversion and the
    // conversion for this thread.
    translator.reset();
    converts.join();
    EXPECT_THAT(read_text("a.lang-src"), Not(HasSubstr("Old")));
}

TEST_F(lang, what_failed_ends_with_1_and_help_with_0)
{
    // Asking for help counts as success, also behind a subcommand. Unknown words, missing
    // arguments and missing files end with 1.
    const struct {
        words arguments;
        int status;
    } CASES[] = {{{"help"}, 0},
                 {{"-?"}, 0},
                 {{"compile", "-h"}, 0},
                 {{"check", "--help"}, 0},
                 {{"frobnicate"}, 1},
                 {{"compile"}, 1},
                 {{"compile", "missing.lang-src"}, 1},
                 {{"compile", "what", "missing.lang-src"}, 1},
                 {{"check", "new.lang-src"}, 1},
                 {{"check", "new.lang-src", "missing.c"}, 1},
                 {{"excel", "foo"}, 1},
                 {{"convert", "missing.lang-src", "b.lang-src"}, 1},
                 {{"edit", "a.lang-src"}, 1}}; // there is no display
    for (const auto &[arguments, status] : CASES)
        EXPECT_EQ(run("lang", arguments), status) << arguments.back() << '\n' << said;
    // Two of the cases name this file for check, one without a program text and one with a missing
    // text. Neither may leave a source behind.
    EXPECT_FALSE(std::filesystem::exists("new.lang-src"));
}

} // namespace
