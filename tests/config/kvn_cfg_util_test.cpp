#include "config/kvn_cfg_util.h"

#include "temp_folder.h"

#include <gtest/gtest.h>

TEST(kvn_cfg_util, a_dated_copy_never_replaces_another)
{
    temp_folder folder;
    std::string path = folder.file("a", "one");
    EXPECT_EQ(kvn_cfg_copy_with_time(path.c_str(), "old"), 0);
    folder.file("a", "two");
    EXPECT_EQ(kvn_cfg_copy_with_time(path.c_str(), "old"), 0);
    std::string texts;
    for (const auto &entry : std::filesystem::directory_iterator(folder.path()))
        if (entry.path().string().ends_with("-old"))
            texts += read_text(entry.path());
    EXPECT_TRUE(texts == "onetwo" || texts == "twoone") << texts;
}
