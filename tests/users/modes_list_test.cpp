/*
 * Checks how a list of rights is read, saved and brought up to date, on real files in a temporary
 * folder. The tests write a list, run the functions on it and then look at the stored masks or at
 * the raw text. A save takes over just the bits marked in changed, so two people who edited copies
 * of one list can save one after the other.
 */
#include "users/modes_list.h"

#include "other_user.h"
#include "temp_folder.h"

#include "config/kvn_cfg.h"
#include "users/modes.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

namespace
{

struct modes_lists : testing::Test {
    uint32_t mask(const char *right) const
    {
        return kvn_cfg_id_get_uint(kvn_cfg_read(path.c_str())->root,
                                   std::string("UserMode.") + right + ".mask", 0);
    }
    const temp_folder folder;
    const std::string path = folder / "modes-list";
};

} // namespace

TEST_F(modes_lists, groups_without_a_name_keep_their_rights)
{
    // Scan holds a bit, 0x80000000, of a group that has no name. Reading keeps it and adds the
    // supervisors' bit 1, so 0x80000004 becomes 0x80000005. The number called other is no group
    // and gives no entry.
    folder.file("modes-list",
                "version=1 group UserMode { int other 1 group Scan { uint mask 0x80000004 uint flags 5 }"
                " group None { uint mask 0 } group Both { uint mask 2 } }");
    auto rights = modes_list_read(path.c_str()).value();
    ASSERT_EQ(rights.size(), 3u);
    EXPECT_EQ(rights[0].mask, 0x80000005u);
    rights[2].mask ^= MODE_OPERATOR; // which is all that the user changes
    rights[2].changed = MODE_OPERATOR;

    auto others = rights;
    others[2].mask = 0; // meanwhile somebody else takes the right from the officers
    others[2].changed = MODE_OFFICER;
    EXPECT_EQ(modes_list_write(path.c_str(), others), 0);
    // This copy still has the officers' bit 2, but just the operators' 4 is marked as changed.
    // Both therefore goes from 2 to 1 by the first save and to 5 by this one.
    EXPECT_EQ(modes_list_write(path.c_str(), rights), 0);
    EXPECT_EQ(mask("Scan"), 0x80000005u);
    EXPECT_EQ(mask("None"), 1u);
    EXPECT_EQ(mask("Both"), 5u);
    EXPECT_NE(read_text(path).find("flags 5"), std::string::npos);
}

TEST_F(modes_lists, a_newer_release_adds_its_rights_and_changes_none)
{
    const std::string shipped =
        folder.file("shipped", "version=1 group UserMode { group Scan { uint mask 7 } }");
    modes_list_update(shipped.c_str(), path.c_str());
    EXPECT_EQ(mask("Scan"), 7u);
    folder.file("modes-list", "version=1 group UserMode { group Scan { uint mask 1 } }");
    folder.file("shipped",
                "version=1 group UserMode { group Scan { uint mask 7 } group New { uint mask 3 } }");
    // The files are written within moments of each other, so the time is set ahead to make the
    // shipped one surely the newer.
    std::filesystem::last_write_time(shipped,
                                     std::filesystem::file_time_type::clock::now() + std::chrono::seconds(1));
    modes_list_update(shipped.c_str(), path.c_str());
    EXPECT_EQ(mask("Scan"), 1u);
    EXPECT_EQ(mask("New"), 3u);
}

TEST_F(modes_lists, a_write_protected_one_is_its_owners)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "only root can be another user";
    const std::string own = "version=1 group UserMode { group Scan { uint mask 1 } }",
                      shipped =
                          folder.file("shipped", "version=1 group UserMode { group Added { uint mask 7 } }");
    folder.file("modes-list", own);
    std::filesystem::last_write_time(shipped,
                                     std::filesystem::file_time_type::clock::now() + std::chrono::seconds(1));
    // Anybody may now create and replace files in the folder, so the refusal has to come from the
    // list itself, which is root's.
    chmod(folder.path().c_str(), 0777);
    EXPECT_EQ(as_other_user([&] {
                  modes_list_update(shipped.c_str(), path.c_str());
                  auto rights = modes_list_read(path.c_str());
                  if (!rights || modes_list_write(path.c_str(), *rights) != 0)
                      return 1; // he has changed nothing
                  // The mark alone makes this a change, though the mask stays as it was read.
                  rights->front().changed = MODE_OFFICER;
                  return modes_list_write(path.c_str(), *rights) != 0 ? 0 : 2;
              }),
              0);
    EXPECT_EQ(read_text(path), own);
}
