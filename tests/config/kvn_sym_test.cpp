#include "config/kvn_sym.h"

#include "foundation/clv_sym_file.h"
#include "temp_folder.h"

#include <gtest/gtest.h>

TEST(kvn_sym, expands_values_when_they_are_read)
{
    temp_folder folder;
    auto sym = kvn_sym_open((folder / "job").c_str(), LOCK_MODE_NONE);
    EXPECT_EQ(kvn_sym_set(*sym, SYM_PATH, "HOME_DIR", "/jobs"), 0);
    EXPECT_EQ(kvn_sym_set(*sym, SYM_PATH, "JOB_PATH", "$(HOME_DIR)/$(OTHER)/1"), 0);
    EXPECT_EQ(kvn_sym_set(*sym, SYM_INT, "COUNT", "12"), 0);
    EXPECT_EQ(kvn_sym_get(*sym, "job_path"), "/jobs/$(OTHER)/1");
    EXPECT_EQ(kvn_sym_volatile_set(*sym, SYM_INT, "count", "13"), 1);
    EXPECT_EQ(kvn_sym_write(*sym), 0);
    EXPECT_EQ(kvn_sym_get(*kvn_sym_open(sym->file.c_str(), LOCK_MODE_WRITE), "COUNT"), "12");
    EXPECT_EQ(kvn_sym_open("", LOCK_MODE_WRITE), nullptr);
}

TEST(kvn_sym, a_file_that_was_not_read_is_never_written_over)
{
    temp_folder folder;
    std::string path = folder.file("job", "version 1\nstring A = \"1\"\n"), text = read_text(path);
    auto holder = kvn_sym_open(path.c_str(), LOCK_MODE_WRITE);
    auto other = kvn_sym_open(path.c_str(), LOCK_MODE_WRITE);
    EXPECT_EQ(holder->error, KVN_SYM_OK);
    EXPECT_EQ(other->error, KVN_SYM_LOCKED);
    EXPECT_EQ(kvn_sym_write(*other), 6);
    EXPECT_EQ(read_text(path), text);
    EXPECT_EQ(kvn_sym_open(folder.path().c_str(), LOCK_MODE_NONE)->error, KVN_SYM_NO_READ);

    // Two programs are about to create the same file: the second finds it taken.
    std::string fresh = folder / "new";
    auto first = kvn_sym_open(fresh.c_str(), LOCK_MODE_WRITE),
         second = kvn_sym_open(fresh.c_str(), LOCK_MODE_WRITE);
    EXPECT_EQ(first->error, KVN_SYM_NO_FILE);
    EXPECT_FALSE(std::filesystem::exists(fresh));
    kvn_sym_set(*first, SYM_STRING, "A", "first");
    EXPECT_EQ(kvn_sym_write(*first), 0);
    EXPECT_EQ(kvn_sym_write(*second), 6);
    EXPECT_EQ(kvn_sym_write(*first), 0);
    EXPECT_EQ(read_text(fresh), "version 1\nstring  A = \"first\"\n");
}
