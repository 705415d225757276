/*
 * Attacks settings files with competing processes, kills, a file size limit and unreadable
 * content, then looks at what is left on disk. The cycle under test is to open with
 * LOCK_MODE_WRITE, check read_error, change values in memory and write them back through the same
 * handle. add_one is one such cycle, open_locked its patient first step, and start and status_of
 * run the work in a child and collect how it ended.
 */
#include "config/kvn_cfg.h"

#include "config/cfg.h"
#include "temp_folder.h"

#include <csignal>
#include <gtest/gtest.h>
#include <random>
#include <sys/resource.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

// What must never happen to a settings file: lost, cut, or written over by somebody who could not read it.

namespace
{

// As a program does that finds the file busy and tries again.
std::shared_ptr<kvn_cfg> open_locked(const std::string &path)
{
    // Only CFG_LOCKED is tried again, and without limit. A handle with another error is returned,
    // so the caller has to look at read_error.
    for (;;) {
        auto cfg = kvn_cfg_new(path.c_str(), LOCK_MODE_WRITE);
        if (cfg->read_error != CFG_LOCKED)
            return cfg;
        std::this_thread::sleep_for(std::chrono::microseconds(50));
    }
}

// Reading, adding and writing happen under one lock. If the value were read before the lock is
// held, two processes could both read 7 and both write 8. Returns 0 or the first error, and after
// a read error nothing is written.
int add_one(const std::string &path, std::initializer_list<const char *> ids)
{
    auto cfg = open_locked(path);
    if (cfg->read_error)
        return cfg->read_error;
    for (const char *id : ids)
        kvn_cfg_id_set_int(cfg->root, id, kvn_cfg_id_get_int(cfg->root, id, 0) + 1);
    return kvn_cfg_write(*cfg);
}

// The child ends in _exit, so it never goes on with the test or destroys the parent's temp_folder.
template <class T>
pid_t start(T work)
{
    pid_t child = fork();
    if (child == 0)
        _exit(work());
    return child;
}

int status_of(pid_t child)
{
    // This is the raw wait status; it is 0 only for a child that exited by itself with 0.
    int status = 0;
    waitpid(child, &status, 0);
    return status;
}

} // namespace

TEST(settings_file, two_processes_changing_it_a_thousand_times_each_lose_nothing)
{
    if (std::filesystem::exists("/dev/shm"))
        setenv("TMPDIR", "/dev/shm", 1); // where thousands of syncs take no time
    temp_folder folder;
    std::string path = folder / "a.kvn-cfg"; // created by whoever comes first
    // The shared count reveals an addition lost between the two, and the own counts reveal one
    // process writing back a file without the other's latest change.
    auto thousand = [&](const char *own) {
        for (int i = 0; i < 1000; ++i)
            if (add_one(path, {"Common.Count", own}) != 0)
                return 1;
        return 0;
    };
    pid_t first = start([&] { return thousand("First.Count"); });
    pid_t second = start([&] { return thousand("Second.Count"); });
    EXPECT_EQ(status_of(first), 0);
    EXPECT_EQ(status_of(second), 0);
    auto cfg = kvn_cfg_new(path.c_str(), LOCK_MODE_WRITE);
    EXPECT_EQ(kvn_cfg_id_get_int(cfg->root, "Common.Count", 0), 2000);
    EXPECT_EQ(kvn_cfg_id_get_int(cfg->root, "First.Count", 0), 1000);
    EXPECT_EQ(kvn_cfg_id_get_int(cfg->root, "Second.Count", 0), 1000);
}

TEST(settings_file, killed_at_any_moment_it_is_whole_and_free)
{
    temp_folder folder;
    std::string path = folder / "a.kvn-cfg";
    // The fixed seed gives the same delays in every run.
    std::mt19937 random(3);
    int count = 0;
    for (int i = 0; i < 40; ++i) {
        int written[2];
        ASSERT_EQ(pipe(written), 0);
        pid_t child = start([&] {
            // One byte goes out after each completed write, until the child is killed.
            while (add_one(path, {"Count"}) == 0 && write(written[1], "", 1) == 1) {
            }
            return 1;
        });
        char first;
        // At least one addition of this round is on disk once the byte is here. That is why the
        // count must be strictly greater afterwards, however soon the kill comes.
        ASSERT_EQ(read(written[0], &first, 1), 1);
        std::this_thread::sleep_for(std::chrono::microseconds(random() % 5000));
        kill(child, SIGKILL);
        // Reaping the child makes sure that it is gone, and its locks with it, before the file is
        // opened without a second try.
        status_of(child);
        close(written[0]);
        close(written[1]);
        auto cfg = kvn_cfg_new(path.c_str(), LOCK_MODE_WRITE);
        ASSERT_EQ(cfg->read_error, 0);
        int now = kvn_cfg_id_get_int(cfg->root, "Count", 0);
        // A file that was cut or emptied would read as 0 or an older number and fail here.
        ASSERT_GT(now, count);
        count = now;
    }
}

TEST(settings_file, a_full_disk_leaves_the_old_text_and_the_next_write_succeeds)
{
    temp_folder folder;
    std::string path = folder.file("a", "int A 1\n");
    auto cfg = kvn_cfg_new(path.c_str(), LOCK_MODE_WRITE);
    kvn_cfg_id_set_str(cfg->root, "Long", std::string(5000, 'x').c_str());
    // By default this signal would end the process at the limit; ignored, the write merely fails.
    signal(SIGXFSZ, SIG_IGN);
    // Only the soft limit is lowered to 1000 bytes, well below the 5000 of the long string. The
    // hard limit stays open so that the soft one can be raised again.
    rlimit small{1000, RLIM_INFINITY}, large{RLIM_INFINITY, RLIM_INFINITY};
    setrlimit(RLIMIT_FSIZE, &small);
    EXPECT_EQ(kvn_cfg_write(*cfg), CFG_NOT_WRITTEN);
    EXPECT_EQ(read_text(path), "int A 1\n");
    setrlimit(RLIMIT_FSIZE, &large);
    // The same handle is used again: a failed write must not cost it its values or its right to
    // write.
    EXPECT_EQ(kvn_cfg_write(*cfg), 0);
    EXPECT_GT(read_text(path).size(), 5000u);
    EXPECT_FALSE(std::filesystem::exists(folder / ".a.tmp"));
}

TEST(settings_file, is_never_written_over_by_a_handle_that_could_not_read_it)
{
    temp_folder folder;
    std::string text = "int A 1\nint B oops\nint C 3\n", damaged = folder.file("damaged", text);
    auto cfg = kvn_cfg_new(damaged.c_str(), LOCK_MODE_NONE);
    EXPECT_EQ(cfg->read_error, CFG_NOT_READ);
    EXPECT_EQ(kvn_cfg_id_get_int(cfg->root, "A", 0), 1);
    EXPECT_EQ(kvn_cfg_write(*cfg), CFG_REFUSED);
    // The second try shows that the first refusal did not clear the error.
    EXPECT_EQ(kvn_cfg_write(*cfg), CFG_REFUSED);
    EXPECT_EQ(read_text(damaged), text);

    std::string path = folder.file("a", "int A 1\n");
    // Both handles belong to one process, so the lock has to hold between handles and not just
    // between processes.
    auto holder = kvn_cfg_new(path.c_str(), LOCK_MODE_WRITE),
         other = kvn_cfg_new(path.c_str(), LOCK_MODE_WRITE);
    EXPECT_EQ(other->read_error, CFG_LOCKED);
    EXPECT_EQ(kvn_cfg_write(*other), CFG_REFUSED);
    EXPECT_EQ(read_text(path), "int A 1\n");
    EXPECT_EQ(kvn_cfg_write_as(*holder, (folder / "copy").c_str()), 0);
    EXPECT_EQ(read_text(path), "int A 1\n");

    // A disk that fails while it is read looks like the end of the file.
    cfg = kvn_cfg_new("/proc/self/mem", LOCK_MODE_NONE);
    // The file opens, but reading at its start fails, as nothing is mapped at address 0.
    EXPECT_EQ(cfg->read_error, CFG_NOT_READ);
}

TEST(settings_file, only_new_creates_it)
{
    temp_folder folder;
    std::string path = folder / "a";
    EXPECT_EQ(kvn_cfg_open(path.c_str(), LOCK_MODE_WRITE), nullptr);
    EXPECT_FALSE(std::filesystem::exists(path));
    // The file exists although nothing calls kvn_cfg_write: opening it this way creates it.
    EXPECT_EQ(kvn_cfg_new(path.c_str(), LOCK_MODE_WRITE)->read_error, 0);
    EXPECT_TRUE(std::filesystem::exists(path));
    EXPECT_EQ(kvn_cfg_new((folder / "no/where").c_str(), LOCK_MODE_WRITE)->read_error, CFG_NOT_CREATED);
    // Settings parsed from memory have no path to be written to.
    EXPECT_EQ(kvn_cfg_write(*kvn_cfg_from_mem("int A 1")), CFG_NO_FILE);
}
