/*
 * Starts and ends the program's environment in a temporary installation and checks what that
 * leaves on disk, in KVN_ENV and in front of the user. The fixture points the environment
 * variables at its folder, puts shipped files there and records what is said. A test calls
 * start(), looks, and calls end() before it starts again; the folder outlives these rounds, so a
 * later start meets the files of an earlier one. Crashes happen in a child process, and the
 * portable case runs a copy of this test program.
 */
#include "start/kvn_start.h"

#include "other_machine.h"
#include "own_port.h"
#include "temp_folder.h"

#include "commands/user_talk.h"
#include "config/global_prop.h"
#include "foundation/clv_file.h"
#include "foundation/log.h"
#include "naming/name_predefined.h"
#include "net/clv_inet.h"
#include "platform/process.h"
#include "remote/kvn_remote_ctrl.h"
#include "scanner/kvn_scanner_cfg.h"
#include "users/modes.h"

#include <csignal>
#include <glib.h>
#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::StartsWith;

namespace
{

// Folder, messages and crash count belong to one test, but KVN_ENV and the environment variables
// are shared by the whole process. That is why the constructor sets the variables anew for each
// test.
struct kvn_start : testing::Test {
    temp_folder folder;
    const std::string shipped = folder / "program/share/korvane/";
    std::vector<std::string> said;
    int crash_logs_saved = 0;

    kvn_start()
    {
        // These have to be set before start(), which works out its paths from them.
        setenv("KVN_HOME", (folder / "home").c_str(), 1);
        setenv("KVN_DATA", (folder / "data").c_str(), 1);
        setenv("KVN_ROOT", (folder / "program").c_str(), 1);
        put(shipped + "templates/letter", "shipped");
        put(shipped + "scripte/user-list", "version=1\ngroup \"UserList\" {\n int enable 0\n}\n");
        put(shipped + "scripte/modes-list", "version=1\ngroup \"UserMode\" {\n}\n");
        // Both kinds of talk end up in said, in the order they come. A question is answered with
        // yes at once, so no test waits for a person.
        user_talk_set({[this](const char *text) { said.push_back(text); },
                       [this](const char *text, bool) {
                           said.push_back(text);
                           return true;
                       }});
    }

    void start(bool ask_in_main_loop = false)
    {
        kvn_start_options options;
        options.log_variable = "KVN_TEST_LOG_FILE";
        // Counts instead of saving, so a test can tell whether the question about a crash led to a
        // save.
        options.save_crash_log = [this] { ++crash_logs_saved; };
        options.ask_in_main_loop = ask_in_main_loop;
        ASSERT_TRUE(kvn_read_env(options));
    }
    static void end()
    {
        kvn_env_deinit();
        kvn_env_free();
    }
    static void put(const std::string &path, const char *text)
    {
        std::filesystem::create_directories(std::filesystem::path(path).parent_path());
        std::ofstream(path) << text;
    }
};

} // namespace

TEST_F(kvn_start, a_first_start_asks_nothing_and_makes_the_home)
{
    start();
    // Copied while the log is in use, because the file is read again after end().
    const std::string log = LogGetFile();
    EXPECT_EQ(KVN_ENV.home, folder / "home/Dravex 6.00");
    EXPECT_EQ(read_text(KVN_ENV.path_drx_templates + "/letter"), "shipped");
    EXPECT_THAT(read_text(KVN_ENV.path_cfg_scanner + "/000000000001"),
                HasSubstr("string host   \"127.0.0.1:8080\""));
    // The shipped user list has enable 0 and the list of rights is empty, so this right is granted
    // although nothing names it.
    EXPECT_TRUE(modes_check("DeleteJob"));
    EXPECT_EQ(name_get_host().dravex_dir, KVN_ENV.home);
    EXPECT_EQ(name_get_host().global_symbols_file, KVN_ENV.file_global_symbols);
    end();
    // The closing mark is written by end(), so it cannot be looked for earlier.
    EXPECT_TRUE(read_text(log).ends_with("________EOF________"));
    EXPECT_THAT(said, testing::IsEmpty());
}

TEST_F(kvn_start, an_update_brings_new_templates_and_rights_and_keeps_the_users_own)
{
    start();
    // Copies of the paths, since they are used after end() has given up the environment.
    const std::string templates = KVN_ENV.path_drx_templates, users = KVN_ENV.file_dst_user_list,
                      rights = KVN_ENV.file_dst_modes_list;
    end();
    put(templates + "/letter", "changed");
    put(templates + "/mine", "mine");
    const char *own = "version=1\ngroup \"UserList\" {\n int enable 1\n}\n"; // nobody else is left
    put(users, own);
    put(shipped + "scripte/user-list", "version=1\ngroup \"UserList\" {\n group \"SuperVisor\" { }\n}\n");
    put(shipped + "scripte/modes-list", "version=1\ngroup \"UserMode\" {\n group \"Added\" { }\n}\n");
    // The user's lists were written a moment ago. One second ahead makes the shipped ones newer
    // beyond doubt, even where file times are coarse.
    for (const char *list : {"scripte/user-list", "scripte/modes-list"})
        std::filesystem::last_write_time(shipped + list, std::filesystem::file_time_type::clock::now() +
                                                             std::chrono::seconds(1));
    start();
    // Three rules meet here: a shipped template replaces the copy of the same name, a template
    // with a name of its own stays, and of the two newer lists the rights are brought in while the
    // users are left alone.
    EXPECT_EQ(read_text(templates + "/letter"), "shipped");
    EXPECT_EQ(read_text(templates + "/mine"), "mine");
    EXPECT_EQ(read_text(users), own);
    EXPECT_THAT(read_text(rights), HasSubstr("Added"));
    end();
}

TEST_F(kvn_start, a_template_of_the_users_own_makes_room_for_a_shipped_one)
{
    start();
    const std::string templates = KVN_ENV.path_drx_job_templates;
    end();
    // Both templates claim the folder Deeds, but DefaultTemplate 1 stands in the shipped one
    // alone. The text of release ends inside an open string, which the loop completes with "first"
    // and then "second".
    const char
        *own = "version=1\ngroup \"Job\" { string JobTemplateName \"Deeds\" string ShortInfo \"mine\" }\n",
        *release = "version=1\ngroup \"Job\" { int DefaultTemplate 1 string ShortInfo \"";
    put(templates + "/Deeds/job", own);
    for (const char *info : {"first", "second"}) {
        put(shipped + "job-templates/Deeds/job", (release + std::string(info) + "\" }\n").c_str());
        start();
        end();
        // In the first round the user's template moves to "Deeds (own)" and its name inside
        // changes too. In the second round Deeds already holds a shipped template, which is
        // replaced without another move.
        EXPECT_THAT(read_text(templates + "/Deeds/job"), HasSubstr(info));
        EXPECT_THAT(read_text(templates + "/Deeds (own)/job"),
                    testing::AllOf(HasSubstr("mine"), HasSubstr("\"Deeds (own)\"")));
        // said keeps its messages over both rounds, so one element after the second round means
        // that nothing was said again.
        EXPECT_THAT(said, testing::ElementsAre(HasSubstr("\"Deeds (own)\""))) << "once";
    }
}

TEST_F(kvn_start, a_crash_leaves_its_calls_and_the_next_start_asks_for_the_logs)
{
    // The statement runs in a child process. Its log and dump stay on the disk, while said and
    // crash_logs_saved of this process remain untouched.
    EXPECT_EXIT(
        {
            start();
            raise(SIGSEGV);
        },
        testing::KilledBySignal(SIGSEGV), "");
    const std::string logs = folder / "data/DravexData/AppData/Roaming/Calvora/Dravex 6.00/log/";
    // SIGSEGV is signal 11 on Linux. The dump is written before the signal ends the process.
    EXPECT_THAT(read_text(logs + "kvn-test.dump"), StartsWith("signal 11\n"));
    start();
    EXPECT_THAT(said, testing::ElementsAre(HasSubstr("session crashed. Save log file?")));
    EXPECT_EQ(crash_logs_saved, 1);
    EXPECT_TRUE(clv_exists((logs + "kvn-test.dump").c_str()));
    end();
    // The run before this one went through end(), so there is no new crash to ask about and the
    // count stays at 1.
    start();
    EXPECT_EQ(crash_logs_saved, 1);
    EXPECT_FALSE(clv_exists((logs + "kvn-test.dump").c_str())) << "older than both logs";
    end();
}

TEST_F(kvn_start, a_program_that_works_alone_does_not_wait_for_somebody_to_answer_after_a_crash)
{
    // SIGKILL cannot be caught, so the next start has to notice the crash without help from a
    // signal handler.
    EXPECT_EXIT(
        {
            start();
            raise(SIGKILL);
        },
        testing::KilledBySignal(SIGKILL), "");
    start(true);
    EXPECT_THAT(said, testing::IsEmpty());
    // The question waits in the main loop. Passing FALSE keeps an iteration from blocking, and the
    // loop ends once nothing is ready any more.
    while (g_main_context_iteration(nullptr, FALSE))
        ;
    EXPECT_EQ(crash_logs_saved, 1);
    end();
}

TEST_F(kvn_start, known_scanners_and_listed_machines_may_work_the_program)
{
    const std::string own = clv_inet_get_local_ip();
    if (own.empty())
        GTEST_SKIP() << "there is no network";
    const uint16_t port = own_port();
    global_prop.start_remote_ctrl_server = true;
    start();
    kvn_env_cfg_open("KVN_TEST_CFG_FILE");
    kvn_remote_ctrl_set_port(port);
    kvn_remote_ctrl_start();
    // Asks the running server again at each call, so a changed setting has to take effect without
    // a restart.
    const auto may = [&] { return answers_other_machine(port, own, "get entry \"none\";"); };
    EXPECT_FALSE(may());
    // Addresses are separated by a space, and the one that counts is the second, so the whole list
    // must be searched.
    kvn_env_cfg_set_str("RemoteCtrl.AllowedHosts", ("203.0.113.1 " + own).c_str());
    EXPECT_TRUE(may());
    kvn_env_cfg_set_str("RemoteCtrl.AllowedHosts", "");
    EXPECT_FALSE(may());

    kvn_remote_ctrl_deinit();
    // Names the setting whose host may also connect. The server is taken down before this and
    // started again after it.
    kvn_make_remote_ctrl("Scanner.Host");
    kvn_remote_ctrl_set_port(port);
    kvn_remote_ctrl_start();
    // The setting carries a port, but the caller is known by its address, so ":8080" must not get
    // in the way.
    kvn_env_cfg_set_str("Scanner.Host", (own + ":8080").c_str());
    EXPECT_TRUE(may());
    // Emptied first, so that the yes further down can come from the scanner's own file alone.
    kvn_env_cfg_set_str("Scanner.Host", "");
    EXPECT_FALSE(may());
    kvn_scanner_cfg scanner;
    scanner.id = "00113a000001";
    scanner.host = own + ":8080";
    kvn_scanner_cfg_write_file(scanner, nullptr);
    EXPECT_TRUE(may());
    end();
}

// What the next test runs as a program on a removable drive.
void start_on_the_drive()
{
    ASSERT_TRUE(kvn_read_env({}));
    EXPECT_TRUE(global_prop.portable);
    // The marks around each path show where it begins and ends, so the parent can compare whole
    // paths in the output.
    printf("home >%s< cfg >%s< root >%s< share >%s<\n", KVN_ENV.home.c_str(),
           KVN_ENV.path_all_user_cfg.c_str(), KVN_ENV.path_kvn_root.c_str(), KVN_ENV.path_share.c_str());
}

TEST(kvn_portable, a_removable_drive_carries_program_and_data)
{
    // The same test plays both parts. Without this turn the copy would make a copy of itself and
    // run that in its turn.
    if (getenv("KVN_TEST_ON_DRIVE"))
        return start_on_the_drive();
    temp_folder drive;
    std::filesystem::create_directories(drive / "Program/bin");
    std::filesystem::create_directories(drive / "Program/share/korvane");
    // /proc/self/exe is the running test program, so the copy on the drive needs no separate
    // build.
    std::filesystem::copy_file("/proc/self/exe", drive / "Program/bin/kvn");
    // An empty file is enough: its presence beside bin makes the program portable.
    drive.file("Program/kvn-to-go", "");
    // A home that must lose against the drive, as the expected output shows.
    setenv("KVN_HOME", "/nowhere", 1);
    setenv("KVN_TEST_ON_DRIVE", "1", 1);
    process_options options;
    options.log_file = drive / "out";
    ASSERT_TRUE(process_run({drive / "Program/bin/kvn", "--gtest_filter=kvn_portable.*"}, options).ok())
        << read_text(drive / "out");
    EXPECT_THAT(read_text(drive / "out"),
                HasSubstr("home >" + (drive / "Dravex< cfg >") +
                          (drive / "ProgramData/Calvora/Dravex/cfg< root >") + (drive / "Program< share >") +
                          (drive / "Program/share/korvane<")));
}
