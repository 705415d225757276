/*
 * Runs the collector in-process with made-up arguments and compares the file it writes, byte for
 * byte, with the blocks found in the sources. Failures are judged by the return value and by the
 * old output staying as it was.
 */
#include "collect_infos.h"

#include "temp_folder.h"

#include <gtest/gtest.h>
#include <vector>

// Takes the strings by value, so argv can point to writable copies that live until the call
// returns.
static int collect(std::vector<std::string> arguments)
{
    std::vector<char *> argv{const_cast<char *>("collect-infos")};
    for (std::string &argument : arguments)
        argv.push_back(argument.data());
    return main_collect_infos(static_cast<int>(argv.size()), argv.data());
}

TEST(collect_infos, gathers_tagged_blocks_with_their_places)
{
    temp_folder folder;
    const std::string out = folder / "out",
                      source = folder.file("a.c", "x\n@@INFO { int A 1 }\n@INFO\n{ g { } }\n");
    folder.file("b.txt", "@INFO { int B 1 }");
    // A folder whose name ends in .c must not be taken for a source.
    std::filesystem::create_directory(folder / "sub.c");
    EXPECT_EQ(collect({"-tag", "@INFO", "-out", out, "-ext", ".c;.h", "-cfg-group", "G", folder.path()}), 0);
    EXPECT_EQ(read_text(out), "version=0\n\n  group \"G\" {\n\n# 2 \"" + source + "\" 1\n int A 1 \n# 3 \"" +
                                  source + "\" 1\n g { } \n# 5 \"" + source +
                                  "\" 2\n  }  /* group \"G\" */\n");
}

TEST(collect_infos, a_failure_leaves_the_old_file)
{
    temp_folder folder;
    const std::string out = folder.file("out", "old"), open = folder.file("a.c", "\nTAG {\n{ }\n");
    testing::internal::CaptureStdout();
    EXPECT_EQ(collect({"-tag", "TAG", "-out", out, "-in", open}), 1);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "ERROR missing '}'. In " + open + " Start at line 2\n");
    EXPECT_EQ(collect({"-tag", "TAG", "-out", out, folder / "none"}), 1);
    EXPECT_EQ(collect({"-out", out}), 1); // no tag
    EXPECT_EQ(collect({"-tag"}), 1);
    EXPECT_EQ(collect({}), 1);
    EXPECT_EQ(read_text(out), "old");
}
