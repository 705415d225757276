/*
 * Checks that what is made below a folder its group may write to can be written by the group too,
 * though the umask is 022. Each row gives the mode of a top folder; the functions that make
 * folders, files and streams then work below it, and the modes are compared. A mode of 0600 that
 * was asked for stays as it is.
 */
#include "platform/share_with_group.h"

#include "config/cfg.h"
#include "foundation/clv_dir.h"
#include "platform/descriptor.h"
#include "platform/replace_file.h"
#include "temp_folder.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

namespace
{

// Keeps the set-group-id bit, which 0777 would cut off. A path that cannot be looked up gives 0,
// which matches no row.
unsigned rights(const std::string &path)
{
    struct stat status = {};
    stat(path.c_str(), &status);
    return status.st_mode & 07777;
}

} // namespace

// With the usual umask. Root gives the folder a group that he is no member of, as the users of a shared
// folder have another one of their own.
TEST(share_with_group, what_is_made_in_a_shared_folder_is_the_groups_too)
{
    umask(022);
    // The umask makes 0644 of 0666, and a group that may write gets 020 back: 0664. The unique
    // folder starts private at 0700 and becomes 0770. In the last row the group may not write, so
    // nothing is added.
    const struct {
        unsigned folder, subfolder, unique, file;
    } cases[] = {{02775, 02775, 02770, 0664}, {0775, 0775, 0770, 0664}, {0755, 0755, 0700, 0644}};
    for (const auto &c : cases) {
        const temp_folder folder;
        const std::string top = folder / "shared", deep = top + "/cfg/scanner";
        std::string unique = top + "/scan-XXXXXX";
        ASSERT_EQ(mkdir(top.c_str(), 0777), 0);
        ASSERT_TRUE(geteuid() != 0 || chown(top.c_str(), 0, 100) == 0);
        // Needed since mkdir is cut by the umask, which makes 0755 of 0777.
        ASSERT_EQ(chmod(top.c_str(), c.folder), 0);
        ASSERT_EQ(cre_dir(nullptr, deep.c_str()), CRE_DIR_OK);
        ASSERT_EQ(replace_file((deep + "/list").c_str(), "text"), REPLACE_OK);
        ASSERT_EQ(replace_file((deep + "/key").c_str(), "text", 0600), REPLACE_OK);
        ASSERT_TRUE(cfg_create((deep + "/user-list").c_str()));
        ASSERT_EQ(make_unique_folder(unique), 0);
        ASSERT_GE(descriptor(make_file(deep + "/counter", O_RDWR)).fd, 0);
        EXPECT_EQ(rights(deep + "/counter"), c.file);
        ASSERT_EQ(chmod((deep + "/counter").c_str(), 0600), 0);
        ASSERT_GE(descriptor(make_file(deep + "/counter", O_RDWR)).fd, 0);
        EXPECT_EQ(rights(deep + "/counter"), 0600u) << "its owner has said so since";
        ASSERT_EQ(fclose(make_stream(deep + "/log")), 0);
        EXPECT_EQ(rights(deep + "/log"), c.file);
        EXPECT_EQ(rights(unique), c.unique);
        EXPECT_EQ(rights(top + "/cfg"), c.subfolder);
        EXPECT_EQ(rights(deep), c.subfolder);
        EXPECT_EQ(rights(deep + "/list"), c.file);
        EXPECT_EQ(rights(deep + "/user-list"), c.file);
        EXPECT_EQ(rights(deep + "/key"), 0600u) << "a secret stays one";
    }
}
