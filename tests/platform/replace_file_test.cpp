/*
 * Checks that replace_file and replace_files leave a path holding either its whole old text or its
 * whole new one. Tests work in a temp_folder of their own, pass a text or a writer callback, and
 * then look at the result code, at errno where the cause matters, and at what the folder holds.
 * The temporary file is expected beside the target under a dot, the target's name and .tmp, so
 * several tests plant, replace or look for that name. What needs files of a foreign owner is
 * skipped without root.
 */
#include "platform/replace_file.h"

#include "disk_without_permissions.h"
#include "other_user.h"
#include "temp_folder.h"

#include <cerrno>
#include <csignal>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

TEST(replace_file, a_temporary_file_that_another_took_over_does_not_become_the_target)
{
    temp_folder folder;
    const std::string path = folder.file("page", "old");
    const auto write = [&](FILE *) {
        // The writer runs while the temporary file is open, so from here on the name stands for a
        // different file than the stream does. A rename that went by the name alone would make the
        // other's half text the page.
        std::filesystem::remove(folder / ".page.tmp");
        folder.file(".page.tmp", "half of another");
        return 0;
    };
    EXPECT_EQ(replace_file(path.c_str(), write), REPLACE_NO_RENAME);
    EXPECT_EQ(read_text(path), "old");
    EXPECT_EQ(read_text(folder / ".page.tmp"), "half of another");
}

TEST(replace_file, writes_new_and_replaces_old)
{
    temp_folder folder;
    std::string path = folder / "a";
    EXPECT_EQ(replace_file(path.c_str(), "one"), REPLACE_OK);
    EXPECT_EQ(read_text(path), "one");
    // A new file gets 0644 under the usual umask, so 0640 shows that the mode is carried over from
    // the old file.
    chmod(path.c_str(), 0640);
    EXPECT_EQ(replace_file(path.c_str(), "two"), REPLACE_OK);
    EXPECT_EQ(read_text(path), "two");
    struct stat status;
    stat(path.c_str(), &status);
    EXPECT_EQ(status.st_mode & 0777, 0640u);
    EXPECT_FALSE(std::filesystem::exists(folder / ".a.tmp"));
}

TEST(replace_file, a_disk_without_permissions_takes_a_file_again)
{
    const temp_folder folder;
    const std::string path = folder.file("settings", "one");
    is_share = true;
    EXPECT_EQ(replace_file(path.c_str(), "two"), REPLACE_OK);
    EXPECT_EQ(read_text(path), "two");
}

TEST(replace_file, root_locks_nobody_out_of_a_private_file)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "needs root";
    temp_folder folder;
    std::string path = folder.file("a", "old");
    // The replacement is a new file made by root, so owner and group have to be put on it before
    // it takes the name. Otherwise user 1234 could lose access to his own file.
    ASSERT_EQ(chown(path.c_str(), 1234, 5678), 0);
    EXPECT_EQ(replace_file(path.c_str(), "new"), REPLACE_OK);
    struct stat status;
    stat(path.c_str(), &status);
    EXPECT_EQ(status.st_uid, 1234u);
    EXPECT_EQ(status.st_gid, 5678u);
}

TEST(replace_file, a_write_protected_file_is_refused_unless_it_is_the_programs_own)
{
    temp_folder folder;
    const std::string path = folder.file("a", "old");
    chmod(path.c_str(), 0444);
    // With the folder open to everybody, a refusal can come only from the mode of the file itself.
    chmod(folder.path().c_str(), 0777);
    // Answers 0 when both calls did as expected, 1 when the protected file was not refused with
    // EACCES or lost its text, and 2 when REPLACE_PROTECTED did not get through.
    const auto write = [&] {
        if (replace_file(path.c_str(), "new") != REPLACE_NO_TEMPORARY || errno != EACCES ||
            read_text(path) != "old")
            return 1;
        return replace_file(path.c_str(), "new", 0666, REPLACE_PROTECTED) == REPLACE_OK ? 0 : 2;
    };
    // Mode bits do not hold root back, so root has to become somebody else for the refusal to mean
    // anything.
    EXPECT_EQ(geteuid() == 0 ? as_other_user(write) : write(), 0);
    EXPECT_EQ(read_text(path), "new");
}

// What another user's killed program has left, in a folder for all: once with one like /tmp, where only its
// owner can remove it. He may go on holding its lock there.
TEST(replace_file, what_another_user_left_is_in_nobodys_way)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "only root can be somebody else";
    for (const mode_t mode : {0777, 01777}) {
        temp_folder folder;
        const std::string path = folder / "a", left = folder.file(".a.tmp", "half");
        ASSERT_EQ(chown(left.c_str(), 1234, 1234), 0);
        chmod(left.c_str(), 0644);
        chmod(folder.path().c_str(), mode);
        const int holder = open(left.c_str(), O_RDONLY | O_CLOEXEC);
        // LOCK_UN on a file that is not locked does nothing, so one line serves both modes: the
        // lock is held only in the sticky folder.
        ASSERT_EQ(flock(holder, mode == 01777 ? LOCK_EX : LOCK_UN), 0);
        EXPECT_EQ(as_other_user([&] {
                      // A wait for the held lock would last for ever; SIGALRM ends the process
                      // after 20 seconds instead.
                      alarm(20);
                      return replace_file(path.c_str(), "new");
                  }),
                  REPLACE_OK)
            << std::oct << mode;
        EXPECT_EQ(read_text(path), "new");
        EXPECT_EQ(std::filesystem::exists(left), mode == 01777);
        // With 0777 the old leftover is gone and only the target remains. With 01777 it cannot be
        // removed, so there are two files, and a third would be a temporary file of our own left
        // behind.
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path()), {}),
                  mode == 01777 ? 2 : 1);
        close(holder);
    }
}

TEST(replace_file, any_name_that_the_disk_takes_can_be_written)
{
    temp_folder folder;
    // The dot and .tmp add five characters: a name of 250 still gives a temporary name of 255, the
    // usual limit of a file system, while 251 would need 256. The range covers both sides of that
    // border, also for the name that keeps the old text.
    for (size_t length = 230; length <= 255; ++length) {
        const std::string path = folder / std::string(length, 'n');
        ASSERT_EQ(replace_file(path.c_str(), "old"), REPLACE_OK) << length;
        ASSERT_EQ(replace_files({{path, "new"}}), REPLACE_OK) << length;
        EXPECT_EQ(read_text(path), "new");
        EXPECT_EQ(read_text(replaced_text(path)), "old");
    }
}

TEST(replace_file, a_name_that_has_to_be_free_is_never_taken_from_another)
{
    temp_folder folder;
    const std::string path = folder / "a";
    // With meets_another the name is taken only while the text is being written, after any look at
    // the start. REPLACE_NONE therefore has to be kept at the moment the file gets its name.
    const auto write = [&](const char *text, bool meets_another) {
        return replace_file(
            path.c_str(),
            [&](FILE *out) {
                if (meets_another)
                    folder.file("a", "another's");
                return fputs(text, out) < 0;
            },
            0666, REPLACE_NONE);
    };
    EXPECT_EQ(write("one", true), REPLACE_NO_RENAME);
    EXPECT_EQ(errno, EEXIST);
    // Now the other's file is there from the beginning, which has to end in the same result.
    EXPECT_EQ(write("two", false), REPLACE_NO_RENAME);
    EXPECT_EQ(read_text(path), "another's");
    unlink(path.c_str());
    EXPECT_EQ(write("three", false), REPLACE_OK);
    // One entry means that the two refused calls left no temporary files either.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path()), {}), 1);
}

TEST(replace_file, a_failure_leaves_the_old_file)
{
    temp_folder folder;
    std::string path = folder.file("a", "old");
    // Gives 1 just when the text was written, so the failure is the writer's own word and not an
    // error of the stream. If fputs failed, the 0 would report success and the expectation would
    // not hold.
    EXPECT_EQ(replace_file(path.c_str(), [](FILE *out) { return fputs("half", out) < 0 ? 0 : 1; }),
              REPLACE_NOT_WRITTEN);
    EXPECT_EQ(read_text(path), "old");
    EXPECT_FALSE(std::filesystem::exists(folder / ".a.tmp"));

    std::filesystem::create_directory(folder / "d");
    // A temporary file can be made beside the folder d, but no file can be renamed over a folder.
    // Below, the folder "no" does not exist, so it fails one step earlier.
    EXPECT_EQ(replace_file((folder / "d").c_str(), "x"), REPLACE_NO_RENAME);
    EXPECT_EQ(replace_file((folder / "no/where").c_str(), "x"), REPLACE_NO_TEMPORARY);
}

TEST(replace_file, a_full_disk_leaves_the_old_file)
{
    temp_folder folder;
    std::string path = folder.file("a", "old");
    // By default this signal ends the process at the size limit. Ignored, it lets the write fail
    // with EFBIG, which stands in for a full disk.
    signal(SIGXFSZ, SIG_IGN);
    // 100 bytes let the file be made but not hold the 5000 that follow.
    rlimit limit{100, 100};
    setrlimit(RLIMIT_FSIZE, &limit);
    EXPECT_EQ(replace_file(path.c_str(), std::string(5000, 'x')), REPLACE_NOT_WRITTEN);
    EXPECT_EQ(errno, EFBIG);
    EXPECT_EQ(read_text(path), "old");
}

TEST(replace_file, a_writer_that_throws_leaves_the_old_file_and_no_lock)
{
    temp_folder folder;
    std::string path = folder.file("a", "old");
    EXPECT_THROW(replace_file(path.c_str(), [](FILE *) -> int { throw 1; }), int);
    EXPECT_EQ(read_text(path), "old");
    // Would wait or fail if the exception had left the lock on the temporary file behind.
    EXPECT_EQ(replace_file(path.c_str(), "new"), REPLACE_OK);
}

TEST(replace_file, a_device_stays_a_device)
{
    temp_folder folder;
    std::string path = folder / "pipe";
    // Nobody reads from this pipe, so opening it to write would block, and a rename over it would
    // turn it into an ordinary file.
    mkfifo(path.c_str(), 0600);
    EXPECT_EQ(replace_file(path.c_str(), "x"), REPLACE_NO_RENAME);
    EXPECT_TRUE(std::filesystem::is_fifo(path));
}

TEST(replace_file, many_files_are_replaced_together_and_their_old_texts_kept_for_the_caller)
{
    temp_folder folder;
    std::map<std::string, std::string> texts;
    // Odd numbers get a file with an old text, even ones only a path, so one call both replaces
    // and creates.
    for (int i = 0; i < 600; ++i)
        texts[i % 2 ? folder.file(std::to_string(i), "old") : folder / std::to_string(i)] = std::to_string(i);
    ASSERT_EQ(replace_files(texts), REPLACE_OK);
    for (const auto &[path, text] : texts) {
        EXPECT_EQ(read_text(path), text);
        // Only what existed before has an old text to keep, so unlink succeeds for odd numbers
        // alone. It also clears these files away, which leaves exactly 600 for the count below.
        EXPECT_EQ(unlink(replaced_text(path).c_str()) == 0, std::stoi(text) % 2 == 1);
    }
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path()), {}), 600);
}

TEST(replace_file, follows_a_symbolic_link)
{
    temp_folder folder;
    std::string real = folder.file("real", "old"), link = folder / "link";
    // The target is relative and counts from the folder of the link, not from the working
    // directory.
    std::filesystem::create_symlink("real", link);
    EXPECT_EQ(replace_file(link.c_str(), "new"), REPLACE_OK);
    EXPECT_TRUE(std::filesystem::is_symlink(link));
    EXPECT_EQ(read_text(real), "new");
}

TEST(replace_file, another_users_link_leads_into_no_file)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "needs root";
    temp_folder folder;
    const std::string mine = folder.file("mine", "old"), theirs = folder / "theirs", chain = folder / "chain";
    std::filesystem::create_symlink(mine, theirs);
    std::filesystem::create_symlink("theirs", chain); // ours, but what it leads to is not
    // lchown changes the link itself; chown would follow it and give away the file.
    ASSERT_EQ(lchown(theirs.c_str(), 1234, 1234), 0);
    for (const std::string &link : {theirs, chain}) {
        // Root may write to the file behind the link, so the refusal has to come from looking at
        // the owner of each link on the way. The chain begins with root's own link and meets the
        // foreign one second.
        EXPECT_EQ(replace_file(link.c_str(), "new"), REPLACE_NO_TEMPORARY);
        EXPECT_EQ(errno, EACCES);
        EXPECT_TRUE(std::filesystem::is_symlink(link));
    }
    EXPECT_EQ(read_text(mine), "old");
}

TEST(replace_file, may_read_any_page_beside_the_target)
{
    temp_folder folder;
    // This is the name that a temporary file without the leading dot would take; opening it would
    // empty the page before the writer reads it.
    const std::string page = folder.file("a.tmp", "page");
    EXPECT_EQ(replace_file((folder / "a").c_str(),
                           [&](FILE *out) { return fputs(read_text(page).c_str(), out) < 0; }),
              REPLACE_OK);
    EXPECT_EQ(read_text(folder / "a"), "page");
    EXPECT_EQ(read_text(page), "page");
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path()), {}), 2);
}

TEST(replace_file, writers_of_one_file_never_mix)
{
    temp_folder folder;
    std::string path = folder / "a";
    std::vector<std::thread> writers;
    for (char c = 'a'; c < 'e'; ++c)
        writers.emplace_back([&, c] {
            for (int i = 0; i < 50; ++i) {
                EXPECT_EQ(replace_file(path.c_str(), std::string(20000, c)), REPLACE_OK);
                // The other threads go on replacing meanwhile, so the text may be of any writer,
                // but a second letter in it would mean that two were mixed.
                std::string text = read_text(path);
                EXPECT_EQ(text.size(), 20000u);
                EXPECT_EQ(text.find_first_not_of(text[0]), std::string::npos);
            }
        });
    for (std::thread &writer : writers)
        writer.join();
}

TEST(replace_file, killed_at_any_moment_the_file_is_the_old_or_the_new)
{
    temp_folder folder;
    std::string path = folder.file("a", std::string(300000, 'a'));
    // Delays go from 0 to 7.8 milliseconds (200 * 39 microseconds), so that the kill meets
    // different steps of the writing.
    for (int delay = 0; delay < 40; ++delay) {
        pid_t child = fork();
        if (child == 0) {
            // Never returns: the child lives until SIGKILL, which leaves it no chance to tidy up.
            // The next child has to cope with whatever temporary file and lock are left.
            for (char c = 'b';; c = c == 'z' ? 'b' : static_cast<char>(c + 1))
                replace_file(path.c_str(), std::string(300000, c));
        }
        std::this_thread::sleep_for(std::chrono::microseconds(200 * delay));
        kill(child, SIGKILL);
        // The child must be gone before the file is read, or it could still replace it.
        waitpid(child, nullptr, 0);
        std::string text = read_text(path);
        ASSERT_EQ(text.size(), 300000u);
        ASSERT_EQ(text.find_first_not_of(text[0]), std::string::npos);
    }
}
