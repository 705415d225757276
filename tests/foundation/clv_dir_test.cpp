/*
 * Runs the directory functions on real trees, each test in a temp_folder of its own, and checks
 * both the returned value and what is left on disk. Listing, creating, checking rights, deleting
 * and copying each get a test. Symbolic links stand where a function that follows them would loop
 * or reach foreign files. Within a test the steps build on each other, since later calls meet the
 * files that earlier ones left.
 */
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"

#include "temp_folder.h"

#include <gmock/gmock.h>
#include <sys/stat.h>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

TEST(clv_dir, lists_names_with_the_wanted_endings)
{
    temp_folder folder;
    folder.file("a.tif", "");
    folder.file("b.jpg", "");
    folder.file("c.txt", "");
    folder.file("if", "");
    mkdir((folder / "d.tif").c_str(), 0700);
    // The semicolon at the end must not count as an empty ending, which would let c.txt through.
    // The name "if" is shorter than ".tif", so it must not match as a part of it. The directory
    // d.tif is listed like a file.
    EXPECT_THAT(dir_list(folder.path().c_str(), ".tif;.jpg;"),
                UnorderedElementsAre("a.tif", "b.jpg", "d.tif"));
    EXPECT_THAT(dir_list(folder.path().c_str()),
                UnorderedElementsAre("a.tif", "b.jpg", "c.txt", "if", "d.tif"));
    // A directory that does not exist gives an empty list, just as one without entries would.
    EXPECT_THAT(dir_list((folder / "none").c_str()), IsEmpty());
}

TEST(clv_dir, lists_the_files_of_a_tree_that_links_back_to_itself)
{
    temp_folder folder;
    EXPECT_FALSE(if_files_in_dir(folder.path().c_str()));
    ASSERT_EQ(cre_dir(folder.path().c_str(), "a/b.x"), 0);
    folder.file("a/b.x/one.x", "");
    folder.file("two.x", "");
    // The target ".." is resolved from a, so a/up leads back to the top folder. Following it would
    // give a/up/a/up and so on without end.
    std::filesystem::create_directory_symlink("..", folder / "a/up");
    // Paths are relative to the folder given, and neither the directories nor the link appear
    // themselves.
    EXPECT_THAT(dir_list_rec(folder.path().c_str()), UnorderedElementsAre("a/b.x/one.x", "two.x"));
    // a/b.x/one.x has the ending too, but it lies below a, which has not.
    EXPECT_THAT(dir_list_rec(folder.path().c_str(), ".x"), ElementsAre("two.x"));
    EXPECT_TRUE(if_files_in_dir(folder.path().c_str()));
}

TEST(clv_dir, creates_what_is_missing_of_a_path)
{
    temp_folder folder;
    // Without a base the path stands alone; the doubled slash and the one at its end add no empty
    // directory.
    EXPECT_EQ(cre_dir(nullptr, (folder / "a/b//c/").c_str()), 0);
    EXPECT_TRUE(clv_is_dir((folder / "a/b/c").c_str()));
    // A backslash separates directories just as a slash does.
    EXPECT_EQ(cre_dir((folder / "a").c_str(), "d\\e"), 0);
    EXPECT_TRUE(clv_is_dir((folder / "a/d/e").c_str()));
    EXPECT_EQ(cre_dir(nullptr, ""), 0);
    // Whoever may list a directory may enter it too.
    struct stat made;
    ASSERT_EQ(stat((folder / "a/b").c_str(), &made), 0);
    // umask can only be read by setting it, so the old value is put back at once.
    mode_t mask = umask(0);
    umask(mask);
    EXPECT_EQ(made.st_mode & 0777, 0777 & ~mask);

    // A base has to exist already. It is not created on the way, unlike the missing parts of the
    // path below it.
    EXPECT_NE(cre_dir((folder / "unmounted").c_str(), "jobs"), 0);
    EXPECT_FALSE(clv_exists((folder / "unmounted").c_str()));
    // A file in the way is no directory.
    folder.file("a/f", "");
    EXPECT_EQ(cre_dir(nullptr, (folder / "a/f").c_str()), CRE_DIR_FAILED);
    EXPECT_EQ(cre_dir(nullptr, (folder / "a/f/g").c_str()), CRE_DIR_FAILED);
}

TEST(clv_dir, tells_what_rights_are_there_and_what_are_missing)
{
    temp_folder folder;
    const std::string sub = folder / "sub", file = folder / "sub/file", lost = folder / "sub/lost";
    mkdir(sub.c_str(), 0700);
    folder.file("sub/file", "");
    std::filesystem::create_symlink("nowhere", lost); // lacks every right, even for root

    auto access = [](const std::string &path, unsigned rights, unsigned flags) {
        return testing::AllOf(testing::Field(&dir_check_entry::path, path),
                              testing::Field(&dir_check_entry::access, rights),
                              testing::Field(&dir_check_entry::flags, flags));
    };
    // The one list serves all calls and is cleared between them, so that each expectation sees the
    // entries of its own call only.
    std::vector<dir_check_entry> list;
    dir_check(list, folder.path().c_str(), 0, true);
    EXPECT_THAT(list, ElementsAre(access(sub, 6, 1), access(file, 6, 1))); // by path
    list.clear();
    dir_check_neg(list, folder.path().c_str(), CLV_WRITE, true);
    // Only the dangling link lacks the right to write; sub and its file have it and stay out.
    EXPECT_THAT(list, ElementsAre(access(lost, 2, 0)));
    list.clear();
    dir_check_neg(list, folder.path().c_str(), 0, false, DIR_CHECK_ALL);
    // Without recursion only the entry directly in the folder is reported, and sub is there
    // although it lacks nothing, with no right named as missing.
    EXPECT_THAT(list, ElementsAre(access(sub, 0, 9)));
    list.clear();
    dir_check_path(list, lost.c_str(), 0);
    EXPECT_THAT(list, IsEmpty());
}

TEST(clv_dir, deletes_a_tree_and_nothing_that_it_links_to)
{
    temp_folder folder;
    // Restores the whole tree after each way of deleting. The link is made only if it is gone,
    // because creating it over an existing name would throw, and DEL_DIR_EMPTY leaves it in place.
    auto fill = [&] {
        cre_dir(folder.path().c_str(), "job/a/b");
        cre_dir(folder.path().c_str(), "job/c/d/e");
        folder.file("job/a/b/page", "");
        if (!clv_exists((folder / "job/c/all").c_str()))
            std::filesystem::create_directory_symlink(folder / "archive", folder / "job/c/all");
    };
    cre_dir(folder.path().c_str(), "archive");
    folder.file("archive/page", "");
    std::string job = folder / "job";

    fill();
    // Only directories without content go: e goes first, which empties d, so d goes too. The page
    // and the link keep their parents a/b and c alive.
    EXPECT_EQ(del_dir(job.c_str(), DEL_DIR_EMPTY), 0);
    EXPECT_THAT(dir_list((job + "/c").c_str()), ElementsAre("all"));
    EXPECT_TRUE(clv_exists((job + "/a/b/page").c_str()));
    fill();
    // DEL_DIR_KEEP removes all content but leaves job itself.
    EXPECT_EQ(del_dir(job.c_str(), DEL_DIR_KEEP), 0);
    EXPECT_TRUE(std::filesystem::is_empty(job));
    fill();
    EXPECT_EQ(del_dir((job + "/").c_str()), 0);
    EXPECT_FALSE(clv_exists(job.c_str()));
    // Nothing is left to delete, which is reported as 1 and not as success.
    EXPECT_EQ(del_dir(job.c_str()), 1);
    std::filesystem::create_directory_symlink(folder / "archive", job);
    // With a slash at its end the system resolves the link to the archive itself, so both
    // spellings have to be refused or the page would be lost.
    for (const std::string &link : {job, job + "/"})
        EXPECT_EQ(del_dir(link.c_str(), DEL_DIR_KEEP), 1);
    EXPECT_TRUE(clv_exists((folder / "archive/page").c_str()));
}

TEST(clv_dir, copies_all_that_can_be_copied_and_counts_the_rest)
{
    temp_folder folder;
    std::filesystem::create_directories(folder / "from/deep/er");
    std::filesystem::create_directories(folder / "to/blocked");
    folder.file("from/a", "new");
    folder.file("from/blocked", "a folder has its name there");
    folder.file("from/deep/er/b", "new");
    folder.file("to/a", "old");
    // The names a and blocked are both taken in the target and are skipped, so nothing counts as
    // failed.
    EXPECT_EQ(copy_dir((folder / "from").c_str(), (folder / "to").c_str(), CLV_COPY_KEEP_EXISTING), 0);
    EXPECT_EQ(read_text(folder / "to/a"), "old");
    // The result is the number of failures. A file cannot replace the directory to/blocked, which
    // makes 1, and the others are copied all the same.
    EXPECT_EQ(copy_dir((folder / "from").c_str(), (folder / "to").c_str()), 1);
    EXPECT_EQ(read_text(folder / "to/a"), "new");
    EXPECT_EQ(read_text(folder / "to/deep/er/b"), "new");

    EXPECT_EQ(copy_dir((folder / "missing").c_str(), (folder / "new").c_str()), 1);
    EXPECT_FALSE(std::filesystem::exists(folder / "new"));
    // The target lies inside the source, so the copy must not take in the deep/deep that it is
    // just creating.
    EXPECT_EQ(copy_dir((folder / "from").c_str(), (folder / "from/deep").c_str()), 0); // and comes to an end
    EXPECT_EQ(read_text(folder / "from/deep/deep/er/b"), "new");
}
