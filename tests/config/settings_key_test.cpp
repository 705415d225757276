#include "config/settings_key.h"

#include "config/kvn_cfg.h"

#include "config/cfg.h"
#include "temp_folder.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

TEST(settings_key, is_made_for_its_owner_only)
{
    temp_folder folder;
    std::string file = folder / "cfg/key";
    settings_key_set_file(file.c_str());
    std::string key = settings_key();
    EXPECT_EQ(key.size(), 34u);
    EXPECT_EQ(read_text(file), key + "\n");
    struct stat status;
    ASSERT_EQ(stat(file.c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0600u);
}

TEST(settings_key, is_the_line_that_its_file_holds)
{
    temp_folder folder;
    settings_key_set_file(folder.file("key", "our own key\n").c_str());
    EXPECT_EQ(settings_key(), "our own key");
}

// Read with another key, a password would be lost at the next write.
TEST(settings_key, without_it_no_file_with_passwords_is_touched)
{
    temp_folder folder;
    std::string text = "crypt P \"123412341234\"\n", path = folder.file("a", text);
    settings_key_set_file(folder.path().c_str());
    auto cfg = kvn_cfg_new(path.c_str(), LOCK_MODE_WRITE);
    EXPECT_EQ(cfg->read_error, CFG_NOT_READ);
    EXPECT_EQ(kvn_cfg_write(*cfg), CFG_REFUSED);

    auto fresh = kvn_cfg_new((folder / "b").c_str(), LOCK_MODE_WRITE);
    kvn_cfg_id_set_crypt(fresh->root, "P", "secret");
    EXPECT_EQ(kvn_cfg_write(*fresh), CFG_NOT_WRITTEN);
    EXPECT_EQ(read_text(folder / "b"), "");
}
