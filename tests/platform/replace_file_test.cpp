#include "platform/replace_file.h"

#include "temp_folder.h"

#include <cerrno>
#include <csignal>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

TEST(replace_file, writes_new_and_replaces_old)
{
    temp_folder folder;
    std::string path = folder / "a";
    EXPECT_EQ(replace_file(path.c_str(), "one"), REPLACE_OK);
    EXPECT_EQ(read_text(path), "one");
    chmod(path.c_str(), 0640);
    EXPECT_EQ(replace_file(path.c_str(), "two"), REPLACE_OK);
    EXPECT_EQ(read_text(path), "two");
    struct stat status;
    stat(path.c_str(), &status);
    EXPECT_EQ(status.st_mode & 0777, 0640u);
    EXPECT_FALSE(std::filesystem::exists(folder / ".a.tmp"));
}

TEST(replace_file, root_locks_nobody_out_of_a_private_file)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "needs root";
    temp_folder folder;
    std::string path = folder.file("a", "old");
    ASSERT_EQ(chown(path.c_str(), 1234, 5678), 0);
    EXPECT_EQ(replace_file(path.c_str(), "new"), REPLACE_OK);
    struct stat status;
    stat(path.c_str(), &status);
    EXPECT_EQ(status.st_uid, 1234u);
    EXPECT_EQ(status.st_gid, 5678u);
}

TEST(replace_file, a_failure_leaves_the_old_file)
{
    temp_folder folder;
    std::string path = folder.file("a", "old");
    EXPECT_EQ(replace_file(path.c_str(), [](FILE *out) { return fputs("half", out) < 0 ? 0 : 1; }),
              REPLACE_NOT_WRITTEN);
    EXPECT_EQ(read_text(path), "old");
    EXPECT_FALSE(std::filesystem::exists(folder / ".a.tmp"));

    std::filesystem::create_directory(folder / "d");
    EXPECT_EQ(replace_file((folder / "d").c_str(), "x"), REPLACE_NO_RENAME);
    EXPECT_EQ(replace_file((folder / "no/where").c_str(), "x"), REPLACE_NO_TEMPORARY);
}

TEST(replace_file, a_full_disk_leaves_the_old_file)
{
    temp_folder folder;
    std::string path = folder.file("a", "old");
    signal(SIGXFSZ, SIG_IGN);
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
    EXPECT_EQ(replace_file(path.c_str(), "new"), REPLACE_OK);
}

TEST(replace_file, a_device_stays_a_device)
{
    temp_folder folder;
    std::string path = folder / "pipe";
    mkfifo(path.c_str(), 0600);
    EXPECT_EQ(replace_file(path.c_str(), "x"), REPLACE_NO_RENAME);
    EXPECT_TRUE(std::filesystem::is_fifo(path));
}

TEST(replace_file, many_files_are_replaced_together_and_their_old_texts_kept_for_the_caller)
{
    temp_folder folder;
    std::map<std::string, std::string> texts;
    for (int i = 0; i < 600; ++i)
        texts[i % 2 ? folder.file(std::to_string(i), "old") : folder / std::to_string(i)] = std::to_string(i);
    ASSERT_EQ(replace_files(texts), REPLACE_OK);
    for (const auto &[path, text] : texts) {
        EXPECT_EQ(read_text(path), text);
        EXPECT_EQ(unlink(replaced_text(path).c_str()) == 0, std::stoi(text) % 2 == 1);
    }
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path()), {}), 600);
}

TEST(replace_file, follows_a_symbolic_link)
{
    temp_folder folder;
    std::string real = folder.file("real", "old"), link = folder / "link";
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
    ASSERT_EQ(lchown(theirs.c_str(), 1234, 1234), 0);
    for (const std::string &link : {theirs, chain}) {
        EXPECT_EQ(replace_file(link.c_str(), "new"), REPLACE_NO_TEMPORARY);
        EXPECT_EQ(errno, EACCES);
        EXPECT_TRUE(std::filesystem::is_symlink(link));
    }
    EXPECT_EQ(read_text(mine), "old");
}

TEST(replace_file, may_read_any_page_beside_the_target)
{
    temp_folder folder;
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
    for (int delay = 0; delay < 40; ++delay) {
        pid_t child = fork();
        if (child == 0) {
            for (char c = 'b';; c = c == 'z' ? 'b' : static_cast<char>(c + 1))
                replace_file(path.c_str(), std::string(300000, c));
        }
        std::this_thread::sleep_for(std::chrono::microseconds(200 * delay));
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        std::string text = read_text(path);
        ASSERT_EQ(text.size(), 300000u);
        ASSERT_EQ(text.find_first_not_of(text[0]), std::string::npos);
    }
}
