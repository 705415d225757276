#include "foundation/joinfiles.h"

#include "temp_folder.h"

#include <csignal>
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <unistd.h>

using testing::HasSubstr;
using words = std::vector<std::string>;

// Runs in a folder of its own with the files a ("A"), b ("B\0") and d/a ("da").
class joinfiles : public testing::Test
{
protected:
    joinfiles()
    {
        std::filesystem::create_directory(folder / "d");
        folder.file("a", "A");
        folder.file("b", std::string("B\0", 2));
        folder.file("d/a", "da");
        std::filesystem::current_path(folder.path());
    }
    ~joinfiles() override { std::filesystem::current_path("/"); }

    int join(const words &arguments)
    {
        testing::internal::CaptureStdout();
        int result = main_joinfiles(arg_cursor(arguments));
        said = testing::internal::GetCapturedStdout();
        return result;
    }

    temp_folder folder;
    std::string said;
};

TEST_F(joinfiles, joins_in_order)
{
    EXPECT_EQ(join({"-dst-file", "out", "b", "a", "b"}), 0);
    EXPECT_EQ(read_text("out"), std::string("B\0AB\0", 5));
    EXPECT_FALSE(std::filesystem::exists(".out.tmp"));
    EXPECT_EQ(join({"-src-path", "d", "a", "a", "-dst-file", "out"}), 0);
    EXPECT_EQ(read_text("out"), "dada");
    EXPECT_EQ(join({"-dst-file", "out", "a", "out"}), 0); // the old text of the destination itself
    EXPECT_EQ(read_text("out"), "Adada");
    EXPECT_EQ(join({"-dst-file", "empty"}), 0);
    EXPECT_EQ(read_text("empty"), "");
}

TEST_F(joinfiles, a_command_file_replaces_the_rest_of_the_line)
{
    folder.file("args", "# c\n-src-path d -dst-file \"o ut\" a#x\na\n");
    EXPECT_EQ(join({"-cmd-file", "args", "zzz"}), 0);
    EXPECT_EQ(read_text("o ut"), "dada");
}

TEST_F(joinfiles, a_failure_leaves_the_destination_and_says_why)
{
    folder.file("out", "old");
    folder.file("loop", "-cmd-file loop");
    std::filesystem::create_directories("full/x");
    struct {
        words arguments;
        const char *message;
    } cases[] = {
        {{}, "joinfiles: Usage"},
        {{"-dst-file", "out", "a", "-h"}, "joinfiles: Usage"},
        {{"a"}, "no dst file"},
        {{"a", "-dst-file"}, "-dst-file without a name"},
        {{"-dst-file", "out"},
         "no files to join into >out<: File exists"}, // whose pages got lost on the way here
        {{"-dst-file", "out", "a", ""}, "a file without a name"},
        {{"-dst-file", "out", "-src-path", "", "a"}, "-src-path without a name"},
        {{"-dst-file", "out", "-scr-path", "d", "a"}, "open >-scr-path<: No such file"},
        {{"-dst-file", "out", "-cmd-file"}, "-cmd-file without a name"},
        {{"-dst-file", "out", "-cmd-file", "none"}, "open argv file >none<: No such file"},
        {{"-dst-file", "out", "-cmd-file", "loop"}, "open argv file >loop<: Too many levels"},
        {{"-dst-file", "out", "a", "none", "b"}, "open >none<: No such file"},
        {{"-dst-file", "out", "a", "d"}, "copy >d<: Is a directory"},
        {{"-dst-file", "full", "a"}, ">full<: Is a directory"},
        {{"-dst-file", "no/where", "a"}, "open >no/where<: No such file"},
    };
    for (auto &[arguments, message] : cases) {
        EXPECT_EQ(join(arguments), 1) << message;
        EXPECT_THAT(said, HasSubstr(message));
    }
    EXPECT_EQ(read_text("out"), "old");
}

TEST_F(joinfiles, a_full_disk_leaves_the_destination)
{
    folder.file("out", "old");
    folder.file("big", std::string(300000, 'x'));
    signal(SIGXFSZ, SIG_IGN);
    rlimit limit{400000, 400000};
    setrlimit(RLIMIT_FSIZE, &limit);
    EXPECT_EQ(join({"-dst-file", "out", "big", "big"}), 1);
    EXPECT_THAT(said, HasSubstr("ERROR copy >big<: File too large"));
    EXPECT_EQ(read_text("out"), "old");
}
