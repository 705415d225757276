/*
 * Checks how the list of users is read, created and saved, when a change is refused, and how
 * passwords are compared with their stored hashes. A save gets the list as it was read and the
 * list as it should be, and applies the difference to what the file holds by then. Most cases
 * therefore read once, change several copies and save them in turn. The file is read again
 * afterwards, as records or as raw text.
 */
#include "users/user_list.h"

#include "other_user.h"
#include "temp_folder.h"

#include "config/global_prop.h"
#include "foundation/kvn_crypt.h"

#include <gmock/gmock.h>
#include <sys/stat.h>

using testing::HasSubstr;
using testing::Not;

namespace
{

struct user_lists : testing::Test {
    user_lists()
    {
        file("enable 1 group Ann { int enabled 1 int mode 6 int fixed 1 int last_seen 7 } group Bob { }");
    }
    // The items follow the word int, so they must begin with the name and value of a number, such
    // as enable 1.
    void file(std::string items) const
    {
        folder.file("user-list", "version=1 group UserList { int " + items + " }");
    }
    user_list read() const { return user_list_read(path.c_str()).value(); }
    std::string text() const { return read_text(path); }

    const temp_folder folder;
    const std::string path = folder / "user-list";
};

} // namespace

TEST_F(user_lists, a_save_writes_what_was_changed_and_keeps_what_others_have_saved_meanwhile)
{
    // Both saves below start from this state, which lets user_list_write tell their own changes
    // from what the file has gained since. Ann ends with the mode from one save and the password
    // from the other.
    const user_list before = read();
    user_list now = before;
    now.users[0].passwd = "abcdefghijklm";
    now.users.push_back({.name = "anna.smith", .enabled = true, .mode = MODE_SUPERVISOR});

    user_list others = before;
    others.users[0].mode = MODE_SUPERVISOR;
    others.users[1].mode = MODE_OFFICER;
    others.users.push_back({.name = "Carl"});
    EXPECT_EQ(user_list_write(path.c_str(), before, others), 0);
    EXPECT_EQ(user_list_write(path.c_str(), before, now), 0);

    const user_list both = read();
    ASSERT_EQ(both.users.size(), 4u);
    EXPECT_EQ(both.users[0], (user_record{"Ann", true, true, MODE_SUPERVISOR, "abcdefghijklm"}));
    EXPECT_EQ(both.users[1], (user_record{"Bob", false, false, MODE_OFFICER}));
    EXPECT_EQ(both.users[2].name, "Carl");
    EXPECT_EQ(both.users[3], (user_record{"anna.smith", true, false, MODE_SUPERVISOR}));
    EXPECT_TRUE(both.enable);
    // last_seen is no field of user_record and still survives the saves. A dot separates the
    // groups in a path of the configuration, so anna.smith must not end up as a group anna with
    // something inside.
    EXPECT_THAT(text(), testing::AllOf(HasSubstr("last_seen 7"), Not(HasSubstr("\"anna\""))));

    user_list without = both;
    without.users.erase(without.users.begin());
    EXPECT_EQ(user_list_write(path.c_str(), both, without), 0);
    EXPECT_THAT(text(), Not(HasSubstr("Ann")));
    // Now differs from before in Ann's password alone. She is gone from the file, and a changed
    // password must not bring her back.
    now.users.pop_back();
    EXPECT_EQ(user_list_write(path.c_str(), before, now), 0);
    EXPECT_FALSE(read().find("Ann")) << "somebody else has deleted her";
}

TEST_F(user_lists, two_who_manage_users_cannot_spoil_them_together)
{
    file("enable 1 group Ann { int enabled 1 uint mode 1 } group Bob { int enabled 1 uint mode 1 }");
    const user_list before = read();
    user_list first = before, second = before, third = before;
    first.users[0].enabled = false;
    first.users.push_back({.name = "Carl", .passwd = "abcdefghijklm"});
    // Either change alone leaves one enabled supervisor. Applied to the file, where Ann is
    // disabled already, this one would leave none, so the save is refused as a whole.
    second.users[1].enabled = false; // Ann is still there, as far as he knows
    third.users.push_back({.name = "Carl"});
    EXPECT_EQ(user_list_write(path.c_str(), before, first), 0);
    const std::string saved = text();
    EXPECT_EQ(user_list_write(path.c_str(), before, second), USER_LIST_LOCKS_OUT);
    EXPECT_EQ(user_list_write(path.c_str(), before, third), USER_LIST_NAME_TAKEN);
    EXPECT_EQ(text(), saved);
}

TEST_F(user_lists, a_name_that_somebody_has_written_twice_hinders_no_save)
{
    file("enable 0 group Ann { int enabled 1 } group Ann { int enabled 0 } group Bob { }");
    user_list now = read();
    now.users.back().enabled = true;
    // Both records named Ann must come back as they were, enabled 1 and 0, while Bob alone
    // changes.
    EXPECT_EQ(user_list_write(path.c_str(), read(), now), 0);
    EXPECT_EQ(read(), now);
}

TEST_F(user_lists, a_damaged_list_is_never_written_over)
{
    const std::string damaged = "version=1 group UserList { int";
    folder.file("user-list", damaged);
    EXPECT_FALSE(user_list_read(path.c_str()));
    EXPECT_NE(user_list_write(path.c_str(), {}, {true, {}}), 0);
    EXPECT_EQ(text(), damaged);
}

TEST_F(user_lists, a_new_installation_has_one_supervisor)
{
    std::filesystem::remove(path);
    EXPECT_EQ(user_list_create(path.c_str()), 0);
    EXPECT_EQ(read().users, std::vector({user_record{"SuperVisor", true, true, MODE_SUPERVISOR}}));
    // enable is an item next to the users' groups in UserList, so no user may be called that.
    // Upper and lower case count: Supervisor is still free.
    EXPECT_FALSE(user_name_is_free(read(), "SuperVisor") || user_name_is_free(read(), "enable"));
    EXPECT_TRUE(user_name_is_free(read(), "Supervisor"));
}

TEST(user_list, knows_when_nobody_could_change_it_again)
{
    const struct {
        bool enable, enabled;
        uint32_t mode;
        // True when users are managed but no enabled one has the supervisors' bit 1. The mode 0x5
        // has it along with another bit; with the management off nobody is locked out.
        bool locks_out;
    } cases[] = {{true, true, MODE_SUPERVISOR, false},
                 {true, true, 0x5, false},
                 {true, false, MODE_SUPERVISOR, true},
                 {true, true, MODE_OFFICER, true},
                 {false, false, MODE_OPERATOR, false}};
    for (const auto &one : cases)
        EXPECT_EQ((user_list{one.enable, {{"Ann", one.enabled, false, one.mode}}}).locks_out(),
                  one.locks_out);
    EXPECT_TRUE((user_list{true, {}}).locks_out());
}

TEST(user_password, counts_whole_and_still_fits_a_list_from_before)
{
    // A hash of this older kind, 13 characters long, counts the first eight characters of a
    // password. As secret12 is exactly eight, whatever follows it makes no difference, while an
    // empty hash accepts any password.
    EXPECT_TRUE(user_password_fits({.passwd = "KVNF0JmpNy0yY"}, "secret12"));
    EXPECT_FALSE(user_password_fits({.passwd = "KVNF0JmpNy0yY"}, "secret13"));
    EXPECT_FALSE(user_password_fits({.passwd = "KVNF0JmpNy0yY"}, ""));
    EXPECT_TRUE(user_password_fits({}, "anything"));
    EXPECT_TRUE(user_password_fits({.passwd = "KVNF0JmpNy0yY"}, "secret12 and more")) << "as it was stored";

    const std::string hash = password_hash("secret123");
    EXPECT_TRUE(user_password_fits({.passwd = hash}, "secret123"));
    // secret124 differs in the ninth character alone, which the older kind would not notice.
    for (const char *other : {"secret124", "secret12", "", "secret1234"})
        EXPECT_FALSE(user_password_fits({.passwd = hash}, other)) << other;
    EXPECT_NE(hash, password_hash("secret123")) << "each has a salt of its own";
    EXPECT_FALSE(user_password_fits({.passwd = hash}, std::string(5000, 'x')));
    EXPECT_FALSE(user_password_fits({.passwd = "damaged"}, "")) << "nobody gains a right by a damaged list";
}

TEST_F(user_lists, a_write_protected_list_is_read_and_nothing_else)
{
    EXPECT_FALSE(user_login_is_off(path.c_str()));
    // The flag turns the login off for whoever may write the list. The other user below may not,
    // so for him it has no effect.
    global_prop.debug_flags = DEBUG_NO_LOGIN;
    EXPECT_TRUE(user_login_is_off(path.c_str()));
    if (geteuid() != 0)
        GTEST_SKIP() << "only root can be another user";
    chmod(folder.path().c_str(), 0777); // where others could put a list of their own in its place
    // The number tells which step went wrong: 1 for reading, 2 for the login being off, 3 for a
    // deletion that went through, 4 for a refused save without changes.
    EXPECT_EQ(as_other_user([&] {
                  const auto list = user_list_read(path.c_str());
                  return !list                                              ? 1
                         : user_login_is_off(path.c_str())                  ? 2
                         : user_list_write(path.c_str(), *list, {}) == 0    ? 3
                         : user_list_write(path.c_str(), *list, *list) != 0 ? 4 // he has changed nothing
                                                                            : 0;
              }),
              0);
    EXPECT_TRUE(read().find("Ann"));
}
