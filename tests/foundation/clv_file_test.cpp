/*
 * Checks reading, copying, renaming and removing of single files, on real files in a temp_folder.
 * Besides the plain cases it sets up conditions that are rare in daily use: pipes without a size,
 * a limit on file size in place of a full disk, a target name still in use and a target on another
 * file system. After a failure the tests look at the target too, because it must keep its old
 * content.
 */
#include "foundation/clv_file.h"

#include "temp_folder.h"

#include <cerrno>
#include <csignal>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <thread>

TEST(clv_file, reads_a_file_or_a_part_of_it)
{
    temp_folder folder;
    // The length is given because the text holds a zero byte, which would otherwise end it after
    // four characters. The literal is split so that the digits after \0 do not become part of the
    // escape.
    std::string path = folder.file("a", std::string("0123\0"
                                                    "56789",
                                                    10));
    EXPECT_EQ(clv_read_file(path.c_str()), read_text(path));
    EXPECT_EQ(clv_read_file(path.c_str(), 7), "789");
    // The third argument is the offset where reading ends, not a length: from 1 up to but without
    // 3 gives "12". An end beyond the file is cut to its size.
    EXPECT_EQ(clv_read_file(path.c_str(), 1, 3), "12");
    EXPECT_EQ(clv_read_file(path.c_str(), 8, 99), "89");
    // Starting exactly at the end gives an empty text; one byte further is an error.
    EXPECT_EQ(clv_read_file(path.c_str(), 10), "");
    EXPECT_FALSE(clv_read_file(path.c_str(), 11));
    EXPECT_FALSE(clv_read_file(folder.path().c_str()));
    EXPECT_FALSE(clv_read_file(nullptr));
    EXPECT_FALSE(clv_read_file((folder / "none").c_str()));
    // errno still tells the reason after the call has failed.
    EXPECT_EQ(errno, ENOENT);
}

TEST(clv_file, reads_what_has_no_size)
{
    temp_folder folder;
    std::string pipe = folder / "pipe", text(300000, 'x');
    // Files in /proc report a size of 0, so the content has to be read until the end comes.
    EXPECT_NE(clv_read_file("/proc/self/maps").value_or(""), "");
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    auto send = [&] { std::ofstream(pipe) << text; };
    // Opening a pipe for writing blocks until somebody reads, hence the second thread.
    std::jthread other(send);
    EXPECT_EQ(clv_copy_file(pipe.c_str(), (folder / "copy").c_str()), 0);
    EXPECT_EQ(read_text(folder / "copy"), text);
}

TEST(clv_file, copies)
{
    temp_folder folder;
    std::string from = folder.file("from", std::string(300000, 'n')), to = folder.file("to", "old");
    // Leaving an existing target alone counts as success.
    EXPECT_EQ(clv_copy_file(from.c_str(), to.c_str(), CLV_COPY_KEEP_EXISTING), 0);
    EXPECT_EQ(read_text(to), "old");
    EXPECT_EQ(clv_copy_file(from.c_str(), to.c_str(), CLV_COPY_APPEND), 0);
    EXPECT_EQ(read_text(to), "old" + read_text(from));
    EXPECT_EQ(clv_copy_file(from.c_str(), to.c_str()), 0);
    EXPECT_EQ(read_text(to), read_text(from));
    EXPECT_EQ(clv_copy_file((folder / "none").c_str(), to.c_str()), -1);
    EXPECT_EQ(clv_copy_file(from.c_str(), (folder / "no/where").c_str()), -1);
    // To itself it would grow until the disk is full.
    EXPECT_EQ(clv_copy_file(to.c_str(), to.c_str(), CLV_COPY_APPEND), 1);
    EXPECT_EQ(read_text(to), read_text(from));
}

TEST(clv_file, a_full_disk_leaves_no_half_copy)
{
    temp_folder folder;
    std::string from = folder.file("from", std::string(300000, 'n')), to = folder.file("to", "old");
    // Writing beyond the limit raises SIGXFSZ, which would end the process; once it is ignored,
    // the write fails with an error instead.
    signal(SIGXFSZ, SIG_IGN);
    rlimit limit{100000, 100000};
    setrlimit(RLIMIT_FSIZE, &limit);
    // The plus turns the flag into a plain number, as both elements of the list need the same
    // type.
    for (unsigned flags : {0u, +CLV_COPY_APPEND}) {
        // Of 300000 bytes only 100000 fit. Appending must cut the target back to "old", and
        // replacing must not have touched it.
        EXPECT_EQ(clv_copy_file(from.c_str(), to.c_str(), flags), 1);
        EXPECT_EQ(read_text(to), "old");
    }
}

TEST(clv_file, copies_into_a_stream_between_other_text)
{
    temp_folder folder;
    std::string part = folder.file("part", "part"), whole = folder / "whole";
    FILE *out = fopen(whole.c_str(), "w");
    fputs("<", out);
    // The "<" may still wait in the buffer of the stream, yet the copied bytes have to come after
    // it.
    EXPECT_EQ(clv_copy_to_stream(part.c_str(), out), 0);
    fputs(">", out);
    EXPECT_EQ(clv_copy_to_stream((folder / "none").c_str(), out), -1);
    fclose(out);
    EXPECT_EQ(read_text(whole), "<part>");
}

TEST(clv_file, a_rename_waits_for_the_name_and_never_takes_it)
{
    temp_folder folder;
    std::string from = folder.file("from", "new"), to = folder.file("to", "old"), seen;
    // Frees the name only after a while. That seen is "old" shows that the rename waited instead
    // of replacing the file.
    std::jthread owner([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(250));
        seen = read_text(to);
        EXPECT_EQ(clv_unlink(to.c_str()), 0);
    });
    EXPECT_EQ(clv_rename(from.c_str(), to.c_str()), 0);
    owner.join();
    EXPECT_EQ(seen, "old");
    EXPECT_EQ(read_text(to), "new");
    EXPECT_FALSE(clv_exists(from.c_str()));
    EXPECT_EQ(clv_rename(from.c_str(), to.c_str()), -1);
    EXPECT_EQ(clv_unlink(from.c_str()), 0); // gone is gone
}

TEST(clv_file, renames_to_another_file_system)
{
    temp_folder folder;
    // /dev/shm is usually a file system of its own, where a plain rename fails and the content
    // must be copied. The long row of n brings the name near the limit of 255 bytes, with little
    // room for a suffix.
    std::string from = folder.file("from", "new"),
                to = "/dev/shm/" + folder.path().substr(5) + std::string(235, 'n');
    EXPECT_EQ(clv_rename(from.c_str(), to.c_str()), 0);
    EXPECT_EQ(read_text(to), "new");
    EXPECT_FALSE(clv_exists(from.c_str()));
    // This file lies outside the temp_folder, which therefore does not remove it.
    EXPECT_EQ(clv_unlink(to.c_str()), 0);
}

TEST(clv_file, finds_what_no_file_name_may_hold)
{
    // Positions count from 1, as 0 means that nothing is wrong. In "a/b:c" the colon is the fourth
    // character, while the one after a drive letter is allowed.
    struct {
        const char *path;
        size_t at;
    } cases[] = {{"C:/a/b", 0}, {"a/b:c", 4}, {"a?", 2}, {":", 1}, {"a\nb", 2}, {"L'Aquila/grün #2.tif", 0},
                 {"", 0}};
    for (auto &[path, at] : cases)
        EXPECT_EQ(clv_path_invalid_at(path), at) << path;
}
