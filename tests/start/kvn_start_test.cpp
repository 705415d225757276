#include "start/kvn_start.h"

#include "temp_folder.h"

#include "foundation/clv_file.h"

#include <gmock/gmock.h>

TEST(kvn_start, first_start_makes_home_and_settings)
{
    temp_folder folder;
    setenv("KVN_HOME", (folder / "home").c_str(), 1);
    setenv("KVN_DATA", (folder / "data").c_str(), 1);
    ASSERT_TRUE(kvn_read_env({.log_variable = "KVN_TEST_LOG_FILE"}));
    EXPECT_EQ(KVN_ENV->home, folder / "home/Dravex 6.00");
    EXPECT_TRUE(clv_is_dir(KVN_ENV->path_drx_jobs.c_str()));
    kvn_env_free();
}
