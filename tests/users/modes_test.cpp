/*
 * Checks who is granted a right, given a list of rights, a list of users and the mode of whoever
 * is logged in. The fixture writes both lists into a temporary folder and points KVN_ENV at them;
 * the tests then set a mode and ask for rights. Mode and user name are held for the whole program,
 * so the steps of a test build on one another.
 */
#include "users/modes.h"

#include "config/kvn_cfg.h"
#include "other_user.h"

#include "commands/signal_hook.h"
#include "config/kvn_env.h"
#include "platform/data_path.h"
#include "temp_folder.h"

#include <gtest/gtest.h>
#include <map>
#include <sys/stat.h>

class user_modes : public testing::Test
{
protected:
    user_modes()
    {
        KVN_ENV.file_dst_modes_list = folder / "modes-list";
        KVN_ENV.file_dst_user_list = folder / "user-list";
        // Mask 6 covers operators (4) and officers (2) but not supervisors (1). Nobody is listed
        // with mask 0, which is not the same as a right missing from the list.
        folder.file("modes-list", "version=1 group \"UserMode\" {\n"
                                  "group \"Both\" { uint mask 6 uint flags 5 }\n"
                                  "group \"Plain\" { uint mask 6 uint flags 0 }\n"
                                  "group \"Nobody\" { uint mask 0 } }");
        manage_users(true);
        KVN_ENV.cfg = kvn_cfg_from_mem("group \"KvnProperties\" { int ModesCheckLogin 1 }");
    }

    void manage_users(bool on) const
    {
        folder.file("user-list", on ? "version=1 group \"UserList\" { int enable 1 }"
                                    : "version=1 group \"UserList\" { int enable 0 }");
    }

    temp_folder folder;
};

TEST_F(user_modes, a_right_belongs_to_its_groups)
{
    EXPECT_EQ(modes_check("Both"), 0u); // nobody is logged in
    modes_set_mode(MODE_OFFICER);
    // A granted right answers with its flags, here 5. Flags of 0 would look like a refusal, so
    // Plain answers 1.
    EXPECT_EQ(modes_check("Both"), 5u);
    EXPECT_EQ(modes_check("Plain"), 1u);
    modes_set_mode(MODE_SUPERVISOR);
    EXPECT_EQ(modes_check("Both"), 0u);
    EXPECT_EQ(modes_check(nullptr), 1u);
    EXPECT_TRUE(modes_mode_exist("Both"));
    EXPECT_FALSE(modes_mode_exist("Nobody"));
}

TEST_F(user_modes, an_unlisted_right_goes_to_the_groups_that_ask_first_but_never_to_nobody)
{
    EXPECT_EQ(modes_check("New"), 0u);
    EXPECT_FALSE(modes_mode_exist("New"));
    modes_set_mode(MODE_OPERATOR);
    EXPECT_EQ(modes_check("New"), 1u);
    modes_set_mode(MODE_SUPERVISOR);
    EXPECT_EQ(modes_check("New"), 0u);
}

TEST_F(user_modes, without_user_management_everything_is_granted_but_not_without_a_list)
{
    manage_users(false);
    // With enable 0 in the list of users even a mask of 0 refuses nothing, yet that makes nobody a
    // supervisor.
    EXPECT_TRUE(modes_check("Nobody") && modes_check_login("Nobody"));
    EXPECT_FALSE(modes_is_supervisor());

    // Drops what has been read, so that the next check looks for the list and finds it gone. That
    // refuses everything, although the list of users still says 0.
    modes_deinit();
    std::filesystem::remove(folder / "modes-list");
    EXPECT_FALSE(modes_check("Both") || modes_check_login("Both") || modes_mode_exist("Both"));

    modes_enable_user_management(false);
    EXPECT_TRUE(modes_check("Both") && modes_mode_exist("Both") && modes_is_supervisor());
}

TEST_F(user_modes, nobody_gains_a_right_by_a_damaged_list_of_users)
{
    // Cut off after enable, the list does not say whether users are managed. This counts as
    // managed, so without a login the right is refused.
    folder.file("user-list", "version=1 group \"UserList\" { int enable");
    EXPECT_FALSE(modes_check("Both"));
}

TEST_F(user_modes, rights_hold_for_who_may_not_change_them)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "only root can be another user";
    chmod(folder.path().c_str(), 0755);
    EXPECT_EQ(as_other_user([] {
                  modes_set_mode(MODE_OFFICER);
                  return modes_check_enabled() && modes_check("Both") && !modes_check("Nobody") ? 0 : 1;
              }),
              0);
}

TEST_F(user_modes, a_login_for_one_action_ends_with_it)
{
    std::string asked;
    bool allow = false;
    signal_hooks bus;
    // Plays the login dialog. modes_check_login sends the signal when the present mode lacks the
    // right, and afterwards goes by the mode it finds; with allow false that is the old one, as
    // after a cancelled login.
    bus.send = [&](const char *signal, const char *message, int) {
        asked += std::string(signal) + " " + message;
        if (allow) {
            modes_set_mode(MODE_OFFICER);
            modes_set_user("chief");
        }
        return 0;
    };
    signal_hook_set(bus);
    modes_set_mode(MODE_SUPERVISOR);
    modes_set_user("clerk");
    EXPECT_FALSE(modes_check_login("Both")); // cancelled
    EXPECT_EQ(asked, "signal-kvn-login-temp 0x00000002");
    allow = true;
    {
        // Must exist before the login, since it puts back the mode and the name that it found when
        // it was made.
        const modes_guard guard;
        EXPECT_TRUE(modes_check_login("Both"));
        EXPECT_EQ(modes_get_user(), "chief");
    }
    EXPECT_EQ(modes_get_mode(), MODE_SUPERVISOR);
    EXPECT_EQ(modes_get_user(), "clerk"); // whose later pages must not carry the chief's name
}

TEST_F(user_modes, a_command_that_asks_for_a_login_can_be_given_without_the_right)
{
    folder.file("modes-list",
                "version=1 group \"UserMode\" {\n"
                "group \"EnableFinalize\" { uint mask 1 } group \"DeleteJob\" { uint mask 1 } }");
    modes_set_mode(MODE_OPERATOR);
    // An operator holds neither right, as both masks are 1. Finalizing can ask for a login, so its
    // command stays usable while ModesCheckLogin is 1.
    for (const bool asks : {true, false}) {
        kvn_env_cfg_set_int("KvnProperties.ModesCheckLogin", asks);
        std::map<std::string, bool> commands;
        modes_user_changed([&](const char *signal, bool sensitive) { commands[signal] = sensitive; });
        EXPECT_EQ(commands["signal-kvn-finalize"], asks);
        EXPECT_FALSE(commands["signal-kvn-job-delete"]);
    }
}

TEST_F(user_modes, the_shipped_lists_let_a_supervisor_do_everything)
{
    KVN_ENV.file_dst_modes_list = data_path("scripte/modes-list");
    KVN_ENV.file_dst_user_list = data_path("scripte/user-list");
    modes_init();
    EXPECT_FALSE(modes_check_enabled());
    // The shipped list of users leaves the management off, which would grant everything; it is
    // switched on so that the masks count.
    modes_set_enable_modes(true);
    std::map<std::string, bool> commands;
    auto keep = [&](const char *signal, bool sensitive) { commands[signal] = sensitive; };
    // The supervisor goes first, so the operator's round must report false to overwrite the values
    // kept from before.
    for (bool supervisor : {true, false}) {
        modes_set_mode(supervisor ? MODE_SUPERVISOR : MODE_OPERATOR);
        modes_user_changed(keep);
        for (const char *signal : {"signal-kvn-job-delete", "signal-hotkey-edit", "signal-tool-edit-hotkey",
                                   "signal-kvn-setup-scanner"})
            EXPECT_EQ(commands[signal], supervisor) << signal;
        EXPECT_TRUE(commands["signal-kvn-finalize"]);
    }
}
