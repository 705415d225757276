/*
 * Checks a lock that has a file of its own, which goes away on release, and one on a document
 * itself, which stays. Two holders compete in turn, then four threads at once, and some tests
 * start from a file left behind.
 */
#include "platform/file_lock.h"

#include "temp_folder.h"

#include <atomic>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

TEST(file_lock, one_holder_at_a_time)
{
    temp_folder folder;
    std::string path = folder / "lock";
    file_lock first, second;
    EXPECT_EQ(first.take(path), file_lock::LOCKED);
    EXPECT_EQ(second.take(path), file_lock::HELD_BY_ANOTHER);
    first.release();
    EXPECT_FALSE(std::filesystem::exists(path));
    EXPECT_EQ(second.take(path), file_lock::LOCKED);
}

TEST(file_lock, a_file_left_by_a_crash_is_taken_over)
{
    temp_folder folder;
    file_lock lock;
    EXPECT_EQ(lock.take(folder.file("lock", "")), file_lock::LOCKED);
    EXPECT_EQ(file_lock().take(folder / "no/lock"), file_lock::CANNOT_CREATE);
}

TEST(file_lock, whoever_replaces_a_document_leaves_nothing_beside_it)
{
    temp_folder folder;
    const std::string document = folder.file("x.pdf", "old");
    file_lock first, second;
    EXPECT_EQ(first.take_itself(document), file_lock::LOCKED);
    EXPECT_EQ(second.take_itself(document), file_lock::HELD_BY_ANOTHER);
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path()), {}), 1);
    // The rename puts another file under the name. The first lock stays on the old file, so the
    // second can get the new one while the first is still held.
    std::filesystem::rename(folder.file("new", "new"), document);
    EXPECT_EQ(second.take_itself(document), file_lock::LOCKED); // of the new one
    first.release();
    second.release();
    EXPECT_TRUE(std::filesystem::exists(document));
    EXPECT_EQ(first.take_itself(folder / "none"), file_lock::CANNOT_OPEN);
}

TEST(file_lock, a_file_left_by_another_user_is_taken_over)
{
    temp_folder folder;
    std::string path = folder.file("lock", "");
    chmod(path.c_str(), 0444);
    // Root may write anything, and so tries it as nobody.
    uid_t user = geteuid();
    // User 65534 then owns the folder, and so may remove the read-only file in it. Only the
    // effective user changes, which lets root come back below.
    ASSERT_TRUE(user != 0 || (chown(folder.path().c_str(), 65534, 65534) == 0 && seteuid(65534) == 0));
    file_lock lock;
    EXPECT_EQ(lock.take(path), file_lock::LOCKED);
    lock.release();
    EXPECT_FALSE(std::filesystem::exists(path));
    ASSERT_EQ(seteuid(user), 0);
}

TEST(file_lock, removing_and_taking_never_gives_two_holders)
{
    temp_folder folder;
    std::string path = folder / "lock";
    std::atomic<int> holders{0}, taken{0};
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] {
            for (int n = 0; n < 3000; ++n) {
                // Let go by its destructor at the end of each round, after the count has gone
                // down, so the count can reach 2 only if two threads hold the lock.
                file_lock lock;
                if (lock.take(path) == file_lock::LOCKED) {
                    EXPECT_EQ(++holders, 1);
                    ++taken;
                    --holders;
                }
            }
        });
    for (std::thread &thread : threads)
        thread.join();
    // Without this, a lock that nobody ever gets would pass.
    EXPECT_GT(taken, 0);
}
