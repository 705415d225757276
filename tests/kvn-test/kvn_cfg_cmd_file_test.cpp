#include "kvn_cfg_cmd_file.h"

#include "temp_folder.h"

#include <gtest/gtest.h>

TEST(kvn_cfg_cmd_file, an_old_command_file_is_converted_once_and_keeps_everything)
{
    temp_folder folder;
    std::string path =
        folder.file("cmd", "group T { group persistent { int a 1 enable x } group local { string b \"x\" "
                           "group deep { int c 3 } } int own 4 } int top 5");
    EXPECT_EQ(convert_cmd_file(path.c_str(), LOCK_MODE_WRITE), 0);
    std::string converted = read_text(path);
    EXPECT_EQ(converted,
              "/* do not edit */\nversion=1\ncontent_version=1\ngroup  \"T\" {\n  int own 4\n  int a 1\n"
              "  enable \"x\"\n  string b   \"x\"\n  group  \"deep\" {\n    int c 3\n  }  /*  \"deep\" */\n"
              "}  /*  \"T\" */\nint top 5\n");
    EXPECT_EQ(convert_cmd_file(path.c_str(), LOCK_MODE_WRITE), 0);
    EXPECT_EQ(read_text(path), converted);
}
