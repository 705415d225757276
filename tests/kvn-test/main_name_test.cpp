/*
 * Calls the entry points of two name script tools in-process and checks their status and captured
 * output. One builds image names from a script and its options, the other runs a single function
 * of a script. Both go through run, which supplies the program name and collects what is printed.
 */
#include "main_name.h"

#include "temp_folder.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::StartsWith;

namespace
{

struct command_result {
    int status;
    std::string output;
};

// The word list is a copy, and the pointers are taken after the program name has been inserted,
// since inserting can move the strings. Output is captured just for the call, so one run's text
// does not mix with the next.
command_result run(int (*command)(int, char **), std::vector<std::string> words)
{
    words.insert(words.begin(), "name");
    std::vector<char *> arguments;
    for (std::string &word : words)
        arguments.push_back(word.data());
    testing::internal::CaptureStdout();
    int status = command(static_cast<int>(arguments.size()), arguments.data());
    return {status, testing::internal::GetCapturedStdout()};
}

} // namespace

TEST(main_name, names_pages)
{
    temp_folder folder;
    std::string script = folder.file("script", "function name { sprintf(image_name, \"%s-%02d-%d-%s\", "
                                               "job_name, image_pos, side, image_ext); }");
    // Position 7 is padded by %02d and the side is 2, which gives "Box 1-07-2-tif".
    command_result one = run(main_name, {"-script", script, "-func", "name", "-pos", "7", "-job-name",
                                         "Box 1", "-side", "2", "-ext", "tif"});
    EXPECT_EQ(one.status, 0);
    EXPECT_EQ(one.output, "image_name ->Box 1-07-2-tif<\n");
    // Without a job name, position or side, the defaults are "job-name", 0 and 1. The second loop
    // raises both numbers, giving 01-2.
    command_result two =
        run(main_name, {script, "-func", "name", "-loops", "2", "-ext", "x", "-verbose", "-cr", "-job-info"});
    EXPECT_THAT(two.output, StartsWith("image_name ->job-name-00-1-x<\n"));
    EXPECT_THAT(two.output, HasSubstr("\n\nimage_name ->job-name-01-2-x<\n"));

    struct {
        std::vector<std::string> words;
        const char *output;
    } faults[] = {
        {{}, "usage: name [options] -script script\n"},
        {{script, "-unheard"}, "Unknown option >-unheard<\n"},
        {{script, "-func", "none"}, "Error executing numbering script no image name"},
        {{folder / "missing"}, "ERROR parse name script\n"},
    };
    // Only the beginning of the output is compared, as more text may follow the message.
    for (auto &c : faults) {
        command_result result = run(main_name, c.words);
        EXPECT_EQ(result.status, 1) << c.output;
        EXPECT_THAT(result.output, StartsWith(c.output));
    }
}

TEST(main_name, runs_one_function)
{
    temp_folder folder;
    std::string script = folder.file("script", "function hello { printf(\"hello %d\\n\", 1); }");
    command_result result = run(main_name_comp, {"-script", script, "-func", "hello"});
    EXPECT_EQ(result.status, 0);
    EXPECT_EQ(result.output, "hello 1\n");
    // The debug option makes the output include the names the lexer reads, printf among them.
    command_result traced = run(main_name_comp, {"-script", script, "-func", "hello", "-debug", "lex-name"});
    EXPECT_THAT(traced.output, HasSubstr(" >printf<\n"));
    EXPECT_NE(run(main_name_comp, {"-script", script, "-func", "none"}).status, 0);
    EXPECT_NE(run(main_name_comp, {}).status, 0);
}
