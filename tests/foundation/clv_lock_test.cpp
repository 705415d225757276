/*
 * Checks the lock that clv_lock puts on a file by means of two files beside it, "-lock" and
 * "-lock-ctrl". Several objects, and once a second process, compete for the same file. The lock
 * belongs to a living holder: the mere presence of the lock file does not refuse anybody, and only
 * the holder's release removes it.
 */
#include "foundation/clv_lock.h"

#include "temp_folder.h"

#include <csignal>
#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

using std::filesystem::exists;

TEST(clv_lock, one_holder_who_cleans_up)
{
    temp_folder folder;
    std::string file = folder.file("a", "text");
    {
        clv_lock first, second;
        EXPECT_EQ(first.take(file.c_str(), LOCK_MODE_WRITE), LOCK_ERR_NONE);
        // Taking it again by the same holder succeeds and does not lock him out.
        EXPECT_EQ(first.take(file.c_str(), LOCK_MODE_WRITE), LOCK_ERR_NONE);
        EXPECT_THAT(read_text(file + "-lock-ctrl"), testing::HasSubstr("\nmode = 0x000000ff\n"));

        // Neither a refused holder nor one that would only look takes the files away.
        EXPECT_EQ(second.take(file.c_str(), LOCK_MODE_WRITE), LOCK_ERR_LOCKED);
        EXPECT_EQ(second.take(file.c_str(), LOCK_MODE_NONE), LOCK_ERR_LOCKED);
        second.release();
        EXPECT_TRUE(exists(file + "-lock") && exists(file + "-lock-ctrl"));
    }
    // Leaving the block destroys the holder, which releases the lock and removes both files.
    EXPECT_FALSE(exists(file + "-lock") || exists(file + "-lock-ctrl"));
}

TEST(clv_lock, without_a_mode_it_leaves_no_trace_and_removes_nobodys_lock)
{
    temp_folder folder;
    std::string file = folder.file("a", "text");
    clv_lock looking, holder, other;
    EXPECT_EQ(looking.take(file.c_str(), LOCK_MODE_NONE), LOCK_ERR_NONE);
    EXPECT_FALSE(exists(file + "-lock"));
    EXPECT_EQ(holder.take(file.c_str(), LOCK_MODE_WRITE), LOCK_ERR_NONE);
    // This object found the file free but never held it, so its release must leave the later
    // holder's lock alone. The refusal below proves that.
    looking.release();
    EXPECT_EQ(other.take(file.c_str(), LOCK_MODE_WRITE), LOCK_ERR_LOCKED);
}

TEST(clv_lock, the_lock_of_a_killed_process_is_free)
{
    temp_folder folder;
    std::string file = folder.file("a", "text");
    // The pipe tells the parent when the child has its lock; without it the parent might try first
    // and win.
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    pid_t child = fork();
    if (child == 0) {
        clv_lock lock;
        char result = static_cast<char>(lock.take(file.c_str(), LOCK_MODE_WRITE));
        (void)!write(ready[1], &result, 1);
        // Keeps the child alive with its lock until it is killed. SIGKILL runs no destructor, so
        // the lock file stays behind.
        pause();
    }
    char result = 1;
    ASSERT_EQ(read(ready[0], &result, 1), 1);
    EXPECT_EQ(result, LOCK_ERR_NONE);
    clv_lock lock;
    EXPECT_EQ(lock.take(file.c_str(), LOCK_MODE_WRITE), LOCK_ERR_LOCKED);
    kill(child, SIGKILL);
    // Waits until the child is really gone, because kill only sends the signal.
    waitpid(child, nullptr, 0);
    EXPECT_TRUE(exists(file + "-lock"));
    EXPECT_EQ(lock.take(file.c_str(), LOCK_MODE_WRITE), LOCK_ERR_NONE);
}

TEST(clv_lock, links_in_a_shared_folder_lead_into_no_file)
{
    temp_folder folder;
    const std::string file = folder.file("a", "text"), mine = folder.file("mine", "old");
    // Writing the control file through this link would overwrite mine.
    std::filesystem::create_symlink(mine, file + "-lock-ctrl");
    clv_lock lock;
    EXPECT_EQ(lock.take(file.c_str(), LOCK_MODE_WRITE), LOCK_ERR_NONE);
    EXPECT_EQ(read_text(mine), "old");
    lock.release();
    // The target does not exist, so creating the lock file through the link would make a new file
    // elsewhere.
    std::filesystem::create_symlink(folder / "new", file + "-lock");
    EXPECT_EQ(lock.take(file.c_str(), LOCK_MODE_WRITE), LOCK_ERR_CREATE_LOCK_FILE);
    EXPECT_FALSE(exists(folder / "new"));
}

TEST(clv_lock, says_what_is_wrong_with_the_file)
{
    temp_folder folder;
    clv_lock lock;
    EXPECT_EQ(lock.take((folder / "missing").c_str(), LOCK_MODE_WRITE), LOCK_ERR_NO_FILE);
    std::string file = folder.file("a", "");
    // A directory has the name of the lock file, so it cannot be opened as one.
    std::filesystem::create_directory(file + "-lock");
    EXPECT_EQ(lock.take(file.c_str(), LOCK_MODE_WRITE), LOCK_ERR_OPEN_LOCK_FILE);
}
