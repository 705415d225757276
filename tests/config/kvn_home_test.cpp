#include "config/kvn_home.h"

#include "temp_folder.h"

#include <glib.h>
#include <gtest/gtest.h>

namespace
{

struct kvn_home : testing::Test {
    kvn_home()
    {
        for (const char *name : {"KVN_HOME", "KVN_DATA", "KVN_CFG", "KVN_ROOT", "KVN_PROGRAM_FILES",
                                 "KVN_DRAVEX_DRIVE", "ALLUSERSPROFILE", "USERPROFILE"})
            unsetenv(name);
    }
};

} // namespace

TEST_F(kvn_home, every_release_has_its_own_home)
{
    setenv("KVN_HOME", "/srv\\scans", 1);
    EXPECT_EQ(kvn_get_home(), "/srv/scans/Dravex 6.00");
    EXPECT_EQ(kvn_get_home_560(), "/srv/scans/Dravex 5.60");
    EXPECT_EQ(kvn_get_home_510(), "/srv/scans/Dravex 5.10");
    EXPECT_EQ(kvn_get_home_500(), "/srv/scans/Dravex");
    setenv("KVN_HOME", "/srv/other", 1);
    EXPECT_EQ(kvn_get_home(), "/srv/scans/Dravex 6.00"); // as long as the program runs
    kvn_home_free();
    EXPECT_EQ(kvn_get_home(), "/srv/other/Dravex 6.00");
}

TEST_F(kvn_home, lies_at_the_same_place_whatever_folder_the_program_starts_in)
{
    setenv("KVN_HOME", "scans", 1);
    EXPECT_EQ(kvn_get_home(), std::filesystem::current_path() / "scans/Dravex 6.00");
    kvn_set_home("mine");
    EXPECT_EQ(kvn_get_home(), std::filesystem::current_path() / "mine");
}

TEST_F(kvn_home, a_value_from_another_system_or_from_no_shell_makes_no_odd_folders)
{
    const std::string user = g_get_home_dir();
    const struct {
        const char *value;
        std::string home;
    } cases[] = {
        {"D:\\scans", user + "/Dravex 6.00"},
        {"~/scans", user + "/scans/Dravex 6.00"},
        {"~", user + "/Dravex 6.00"},
        {"/srv/~/scans", "/srv/~/scans/Dravex 6.00"},
    };
    for (const auto &row : cases) {
        setenv("KVN_HOME", row.value, 1);
        kvn_home_free();
        EXPECT_EQ(kvn_get_home(), row.home) << row.value;
    }
}

TEST_F(kvn_home, only_a_disk_that_is_there_can_hold_the_homes)
{
    temp_folder disk;
    kvn_set_dravex_drive(disk.path().c_str());
    kvn_set_dravex_drive((disk / "missing").c_str());
    kvn_set_dravex_drive("C:");
    EXPECT_EQ(kvn_get_home(), disk / "Dravex 6.00");
    EXPECT_EQ(kvn_get_home_classic(), disk / "DRX");
    kvn_home_free();
    setenv("KVN_DRAVEX_DRIVE", "C:", 1);
    EXPECT_EQ(kvn_get_dravex_drive(), g_get_home_dir());
}

TEST_F(kvn_home, settings_lie_in_the_home_until_something_moves_them)
{
    const struct {
        const char *variable, *value, *all_users, *user;
    } cases[] = {
        {"KVN_HOME", "/h", "/h/Dravex 6.00", "/h/Dravex 6.00"},
        {"USERPROFILE", "/u", "/h/Dravex 6.00", "/u"},
        {"ALLUSERSPROFILE", "/a\\b", "/a/b", "/u"},
        {"KVN_CFG", "/c", "/c/DravexData", "/c/DravexData"},
        {"KVN_DATA", "/d", "/d/DravexData", "/d/DravexData"},
    };
    for (const auto &row : cases) { // each wins over those before it
        setenv(row.variable, row.value, 1);
        kvn_home_free();
        EXPECT_EQ(kvn_get_cfg_path(), row.all_users) << row.variable;
        EXPECT_EQ(kvn_get_user_cfg_path(), row.user) << row.variable;
    }
    kvn_set_cfg_path("/mine");
    EXPECT_EQ(kvn_get_cfg_path(), "/mine");
}
