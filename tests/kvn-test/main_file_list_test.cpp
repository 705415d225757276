/*
 * Runs the list tool as a separate process and checks its output, its exit status and the bytes of
 * its files. Commands in one argument list are carried out in order on the same list. Files
 * persist between the runs of a test, so a later run can open what an earlier one made, while each
 * test gets a new folder.
 */
#include "platform/process.h"
#include "temp_folder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::HasSubstr;
using testing::Not;

namespace
{

struct command_test : testing::Test {
    temp_folder folder;

    std::string run(const std::vector<std::string> &words, int status = 0)
    {
        std::vector<std::string> arguments{FILE_LIST};
        arguments.insert(arguments.end(), words.begin(), words.end());
        // Removes the output of the run before, so that the text returned belongs to this run
        // alone.
        std::filesystem::remove(folder / "output");
        process_result result =
            process_run(arguments, {.directory = folder.path(), .log_file = folder / "output"});
        EXPECT_EQ(result.status, status);
        return read_text(folder / "output");
    }
};

} // namespace

TEST_F(command_test, a_new_list_is_its_head_and_the_first_transaction_of_its_trace)
{
    run({"-create", "L"});
    std::string list = read_text(folder / "L"), trace = read_text(folder / "L-trace");
    // Twelve 32-bit numbers make the 48 bytes of an empty list's file.
    constexpr int32_t HEAD[] = {2, 1, 48, 0, 48, 24, 32, 0, 0, 0, 0, 0};
    std::string head(reinterpret_cast<const char *>(HEAD), sizeof HEAD);
    EXPECT_EQ(list, head);
    // Three records with 16-byte headers, of which two have contents: 16 + 8, 16 + 48 and 16 make
    // 104. ASSERT, because substr throws beyond the end.
    ASSERT_EQ(trace.size(), 104u);
    // START with 8 bytes of time, HEAD with 48 bytes for offset 0, END.
    EXPECT_EQ(trace.substr(0, 16), std::string("\1\0\0\0\0\0\0\0\0\0\0\0\10\0\0\0", 16));
    EXPECT_EQ(trace.substr(24, 16), std::string("\145\0\0\0\0\0\0\0\0\0\0\0\60\0\0\0", 16));
    EXPECT_EQ(trace.substr(40, 48), head);
    EXPECT_EQ(trace.substr(88), std::string("\2\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0", 16));
    EXPECT_FALSE(std::filesystem::exists(folder / "L-log"));
}

TEST_F(command_test, edits_and_prints_a_list)
{
    // Numbers stay with their entries: after "one" is deleted, "two" is still 2 and "three" is 3.
    std::string text =
        run({"-create", "L", "append", "one", "append", "two", "del", "1", "append", "three", "-list", "L"});
    EXPECT_THAT(text, HasSubstr("->two<\nentry->data:  ->three<\n\nfile->list 2 elements\n"));

    // "dropped" is appended without a commit and vanishes. "four" goes in after 2, as -before
    // comes later and affects the move: 3 lands before 2, at the front, with next 2 and prev 0.
    text = run({"-file", "L", "-log", "-nocommit", "append", "dropped", "-commit", "insert", "2", "four",
                "-before", "move", "3", "2", "-verbose", "-list", "L"});
    EXPECT_THAT(text,
                HasSubstr("entry->pos:   3 --\nentry->next:  2 ->\nentry->prev:  0 <-\nentry->size:  5\n"
                          "entry->data:  ->three<\n"));
    EXPECT_THAT(text, HasSubstr("file->list 3 elements"));
    EXPECT_THAT(text, Not(HasSubstr("dropped")));
}

TEST_F(command_test, a_list_rebuilt_from_its_trace_is_the_same)
{
    run({"-create", "L", "-log", "testdata", "300", "del", "7", "move", "9", "1", "prepend", "first",
         "-build", "L-trace", "M"});
    EXPECT_EQ(read_text(folder / "L"), read_text(folder / "M"));
    EXPECT_THAT(run({"-debug-trace", "L-trace"}), HasSubstr("  DATA\n    offs: 72\n    len:  17\n"));
    // 300 entries less one deleted plus one prepended leaves 300 linked. The other count is 301
    // because the deleted entry keeps its place in the file.
    EXPECT_THAT(run({"-debug-links-reverse", "M"}), HasSubstr("file_list_debug_links: 300 elements <<"));
    EXPECT_THAT(run({"-debug-list", "M"}), HasSubstr("file_list_debug_list_entrys: 301 elements <<"));
}

TEST_F(command_test, says_what_is_wrong)
{
    // Wrong usage prints the help and still exits with 0, the default status of run; a file that
    // cannot be opened or created gives 1.
    for (const std::vector<std::string> &words :
         std::vector<std::vector<std::string>>{{}, {"unknown"}, {"append"}, {"del", "0"}, {"move", "1"}})
        EXPECT_THAT(run(words), HasSubstr("Usage:\n")) << testing::PrintToString(words);
    EXPECT_THAT(run({"-list", "none"}, 1), HasSubstr("ERROR: opening file_list file none\n"));
    EXPECT_THAT(run({"-create", "no/where"}, 1), HasSubstr("ERROR: creating file_list file no/where\n"));
}
