#include "main_kvn_cfg.h"

#include "temp_folder.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

TEST(main_kvn_cfg, the_console_sets_and_shows_settings)
{
    temp_folder folder;
    std::string path = folder / "f";
    auto run = [&](std::vector<std::string> arguments) {
        arguments.insert(arguments.begin(), {"kvn-cfg", "-file", path});
        std::vector<char *> argv;
        for (std::string &argument : arguments)
            argv.push_back(argument.data());
        testing::internal::CaptureStdout();
        main_kvn_cfg(static_cast<int>(argv.size()), argv.data());
        return testing::internal::GetCapturedStdout();
    };
    EXPECT_THAT(run({"-id", "A.B", "-int", "-val", "5", "-set", "-get"}),
                HasSubstr("do_get: int     ->5<-\n"));
    EXPECT_THAT(run({"-id", "A.D", "-double", "-def", "-2.5", "-get"}),
                HasSubstr("do_get: double  ->-2.500000<-\n"));
    EXPECT_THAT(run({"-id", "A.S", "-string", "-def", "x", "-get"}), HasSubstr("do_get: string  ->x<-\n"));
    EXPECT_THAT(run({"-id", "A.N", "-def", "7", "-get-int"}), HasSubstr("do_get_2: int    ->7<-\n"));
    EXPECT_THAT(run({"-typ", "int"}), HasSubstr("usage: "));
    EXPECT_THAT(run({"-id", "A.S", "-set"}), HasSubstr("usage: "));
    EXPECT_EQ(read_text(path),
              "/* do not edit */\nversion=1\ngroup  \"A\" {\n  int B 5\n  double D -2.500000\n"
              "  string S   \"x\"\n}  /*  \"A\" */\n");
    EXPECT_THAT(run({"-group-foreach", path}), HasSubstr("  group A\nEnd   >" + path + "<\n"));
}
