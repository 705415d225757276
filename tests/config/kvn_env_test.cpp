#include "config/kvn_env.h"

#include "config/kvn_cfg.h"
#include "temp_folder.h"

#include "config/global_prop.h"
#include "config/kvn_home.h"
#include "foundation/clv_file.h"
#include "foundation/clv_sym_file.h"

#include <gmock/gmock.h>
#include <sys/prctl.h>
#include <sys/stat.h>

using testing::ElementsAre;
using testing::ExitedWithCode;
using testing::Field;
using testing::HasSubstr;
using testing::Not;

namespace
{

struct kvn_env_test : testing::Test {
    temp_folder folder;
    bool first_start = false;

    kvn_env_test()
    {
        setenv("KVN_HOME", (folder / "home").c_str(), 1);
        setenv("KVN_DATA", (folder / "data").c_str(), 1);
        setenv("KVN_ROOT", (folder / "program").c_str(), 1);
        for (const char *name : {"PYTHONHOME", "PYTHONPATH", "TESSDATA_PREFIX"})
            unsetenv(name);
        ship("views/default/menu/main.kvn-scr");
    }

    void start()
    {
        kvn_env_cfg_close();
        kvn_home_free();
        ASSERT_TRUE(kvn_env_init_def(first_start));
        kvn_env_cre_dirs();
    }
    void ship(const std::string &name) const { put(folder / "program/share/korvane/" + name, "text"); }
    static void put(const std::string &path, const char *text)
    {
        std::filesystem::create_directories(std::filesystem::path(path).parent_path());
        std::ofstream(path) << text;
    }
};

} // namespace

TEST_F(kvn_env_test, what_the_user_has_set_wins_over_what_is_worked_out)
{
    start();
    EXPECT_TRUE(first_start);
    EXPECT_EQ(kvn_env_get("DEFAULT_IMAGE_PATH"), folder / "home/Dravex 6.00/capture");
    kvn_env_set(SYM_PATH, "DEFAULT_IMAGE_PATH", "/mnt/pages");
    kvn_env_set(SYM_IP, "DEFAULT_SCANNER", "192.0.2.7");
    EXPECT_EQ(kvn_write_env(), 0);

    start();
    EXPECT_FALSE(first_start);
    EXPECT_EQ(kvn_env_get("DEFAULT_IMAGE_PATH"), "/mnt/pages");
    EXPECT_EQ(kvn_env_get("DEFAULT_SCANNER"), "192.0.2.7");
    EXPECT_EQ(kvn_env_get("DEFAULT_TEMPL_PATH"), folder / "home/Dravex 6.00/templates");
}

TEST_F(kvn_env_test, settings_give_the_default_until_there_is_a_file_to_keep_them)
{
    start();
    EXPECT_EQ(kvn_env_cfg_get_int("KvnProperties.DisplayDirection", 7), 7);
    EXPECT_EQ(kvn_env_cfg_get_str("KvnProperties.ScannerAddress", "none"), "none");
    EXPECT_EQ(kvn_env_cfg_set_int("KvnProperties.DisplayDirection", 1), 1);

    kvn_env_cfg_open("KVN_CFG_FILE");
    EXPECT_EQ(kvn_env_cfg_set_int("KvnProperties.DisplayDirection", 1), 0);
    EXPECT_EQ(kvn_env_cfg_set_str("KvnProperties.BgErrorColor", "#ff8000"), 0);
    EXPECT_EQ(kvn_env_cfg_set_str("KvnProperties.BgInfoColor", "no colour"), 0);
    start();
    kvn_env_cfg_open("KVN_CFG_FILE");
    EXPECT_EQ(KVN_ENV.display_direction, 1);
    EXPECT_EQ(KVN_ENV.color[COLOR_ERROR].background.green, 0x8080);
    EXPECT_EQ(KVN_ENV.color[COLOR_INFO].background.red, 0xffff) << "an unreadable one changes nothing";
    EXPECT_EQ(KVN_ENV.color[COLOR_READY].background.green, 0xb2b2); // "light sea green"
}

TEST_F(kvn_env_test, settings_that_another_program_holds_are_not_shared)
{
    start();
    auto other = kvn_cfg_new(kvn_env_get("KVN_CFG_FILE").c_str(), LOCK_MODE_WRITE);
    EXPECT_EXIT(kvn_env_cfg_open("KVN_CFG_FILE"), ExitedWithCode(1), "Another program is using it");
}

TEST_F(kvn_env_test, settings_that_cannot_be_read_are_told_and_left_alone)
{
    start();
    const std::string settings = kvn_env_get("KVN_CFG_FILE"), variables = KVN_ENV.path_user_cfg + "/kvn.cfg";
    put(settings, "garbage {{{ \"");
    EXPECT_EXIT(kvn_env_cfg_open("KVN_CFG_FILE"), ExitedWithCode(1), "It is damaged");
    EXPECT_EQ(read_text(settings), "garbage {{{ \"");
    EXPECT_FALSE(clv_exists((settings + "-lock").c_str()));

    std::filesystem::remove(variables);
    std::filesystem::create_directory(variables); // unreadable for an administrator, too
    kvn_home_free();
    EXPECT_EXIT(kvn_env_init_def(first_start), ExitedWithCode(1), "kvn.cfg<\nCheck permissions");
}

TEST_F(kvn_env_test, pages_go_where_the_user_wants_them)
{
    start();
    kvn_env_cfg_open("KVN_CFG_FILE");
    EXPECT_EQ(kvn_env_get_global_capture_path(), folder / "home/Dravex 6.00/capture");
    EXPECT_EQ(kvn_env_cfg_get_str("KvnProperties.CapturePath", ""), folder / "home/Dravex 6.00/capture");
    kvn_env_cfg_set_str("KvnProperties.FinalizePath", "/mnt/done");
    EXPECT_EQ(kvn_env_get_global_finalize_path(), "/mnt/done");
}

TEST_F(kvn_env_test, a_home_may_get_another_name)
{
    unsetenv("KVN_DATA"); // settings lie in the home, too
    const auto use = [&](const char *user) {
        setenv("KVN_HOME", (folder / user).c_str(), 1);
        start();
        kvn_env_cfg_open("KVN_CFG_FILE");
    };
    use("anna");
    kvn_env_set(SYM_PATH, "DEFAULT_TEMPL_PATH", (folder / "anna/own templates").c_str()); // outside of ours
    kvn_env_set(SYM_PATH, "DEFAULT_IMAGE_PATH", "/srv/pages");
    ASSERT_EQ(kvn_write_env(), 0);
    kvn_env_cfg_set_str("KvnProperties.CapturePath", (folder / "anna/Dravex 6.00/capture").c_str());
    kvn_env_cfg_set_str("KvnProperties.FinalizePath", "/srv/scans");
    kvn_env_cfg_close();
    std::filesystem::create_directory(folder / "anna/own templates");
    std::filesystem::rename(folder / "anna", folder / "anna.berg");

    use("anna.berg");
    EXPECT_FALSE(first_start);
    EXPECT_EQ(kvn_env_get_global_capture_path(), folder / "anna.berg/Dravex 6.00/capture");
    EXPECT_EQ(kvn_env_get_global_finalize_path(), "/srv/scans");
    EXPECT_EQ(kvn_env_get("DEFAULT_TEMPL_PATH"), folder / "anna.berg/own templates");
    EXPECT_EQ(kvn_env_get("DEFAULT_IMAGE_PATH"), "/srv/pages");
    EXPECT_FALSE(clv_exists((folder / "anna").c_str()));
    EXPECT_THAT(read_text(KVN_ENV.path_user_cfg + "/kvn.cfg"), Not(HasSubstr(folder / "anna/")));
}

// From another menu, or by a program that does not pass it on.
TEST_F(kvn_env_test, a_start_without_the_variable_has_the_same_users_and_rights)
{
    unsetenv("KVN_DATA");
    start(); // before the administrator has set it
    EXPECT_EQ(KVN_ENV.path_all_user_cfg, folder / "home/Dravex 6.00/Calvora/Dravex/cfg");
    for (const char *shared : {"shared", "shared elsewhere"}) {
        setenv("ALLUSERSPROFILE", (folder / shared).c_str(), 1);
        start();
        unsetenv("ALLUSERSPROFILE");
        start();
        EXPECT_EQ(KVN_ENV.path_all_user_cfg, folder / shared + "/Calvora/Dravex/cfg");
        EXPECT_EQ(KVN_ENV.file_dst_user_list, folder / shared + "/Calvora/Dravex/cfg/user-list");
    }
}

TEST_F(kvn_env_test, a_first_start_that_was_refused_is_still_to_come)
{
    put(folder / "home/Dravex 6.00/jobs", "a file in the way");
    EXPECT_EXIT(start(), ExitedWithCode(1), "can't create dir >.*/jobs<");
    std::filesystem::remove(folder / "home/Dravex 6.00/jobs");
    global_prop.cfg_under_home = true; // settings, but not what tells of the first start
    start();
    EXPECT_TRUE(first_start);
    start();
    EXPECT_FALSE(first_start);
    global_prop.cfg_under_home = false;
}

// The drive has another name on each computer.
TEST_F(kvn_env_test, finished_files_stay_on_the_removable_drive)
{
    global_prop.portable = true;
    const auto files_go_to = [&](const char *home) {
        setenv("KVN_HOME", (folder / home).c_str(), 1);
        start();
        kvn_env_cfg_open("KVN_CFG_FILE");
        return kvn_env_get_global_finalize_path();
    };
    EXPECT_EQ(files_go_to("first"), folder / "first/Dravex 6.00/images");
    kvn_env_cfg_set_str("KvnProperties.PortableHome", ""); // as an older program leaves it
    EXPECT_EQ(files_go_to("second"), folder / "second/Dravex 6.00/images");
    kvn_env_cfg_set_str("KvnProperties.FinalizePath", (folder / "second/Scans").c_str());
    EXPECT_EQ(files_go_to("third"), folder / "third/Scans");
    kvn_env_cfg_set_str("KvnProperties.FinalizePath", "/srv/scans"); // of the computer
    EXPECT_EQ(files_go_to("fourth"), "/srv/scans");
    global_prop.portable = false;
}

TEST_F(kvn_env_test, the_users_own_look_comes_before_the_shipped_one)
{
    start();
    const std::string shipped = folder / "program/share/korvane/", own = KVN_ENV.path_drx_share + "/";
    EXPECT_EQ(KVN_ENV.view.active, shipped + "views/default");
    EXPECT_EQ(kvn_env_check_view_file("menu", "main.kvn-scr"), shipped + "views/default/menu/main.kvn-scr");
    EXPECT_EQ(kvn_env_check_view_file("menu", "other.kvn-scr"), "");

    ship("views/wide/main.kvn-scr");
    ship("languages/german.lang");
    put(own + "views/wide/main.kvn-scr", "");
    put(own + "themes/dark/gtk-2.0/gtkrc", "");
    kvn_env_set(SYM_PATH, "USER_VIEW", "wide");
    kvn_env_set(SYM_PATH, "USER_THEME", "dark");
    kvn_env_set(SYM_PATH, "LANGUAGE_FILE", "german.lang");
    global_prop.user_view = "one that nobody has";
    kvn_env_find_look();
    EXPECT_EQ(KVN_ENV.view.active, own + "views/wide");
    ship("views/wide/menu/main.kvn-scr"); // which the user has not changed
    EXPECT_EQ(kvn_env_check_view_file("menu", "main.kvn-scr"), shipped + "views/wide/menu/main.kvn-scr");
    EXPECT_EQ(KVN_ENV.theme.active, own + "themes/dark/gtk-2.0/gtkrc");
    EXPECT_EQ(KVN_ENV.language.active, shipped + "languages/german");
}

TEST_F(kvn_env_test, the_systems_own_tools_keep_their_directories)
{
    start();
    EXPECT_EQ(kvn_env_read_global_symbols(), 0);
    EXPECT_EQ(getenv("PYTHONHOME"), nullptr);
    EXPECT_EQ(kvn_env_get_tools().path_tesseract_exe, "tesseract");

    put(folder / "tools/CommandLineInterface", "");
    std::filesystem::permissions(folder / "tools/CommandLineInterface", std::filesystem::perms::all);
    auto symbols = kvn_cfg_new(KVN_ENV.file_global_symbols.c_str(), LOCK_MODE_NONE);
    kvn_cfg_id_set_str(symbols->root, "GlobalSymbols.python_home", folder.path().c_str());
    kvn_cfg_id_set_str(symbols->root, "GlobalSymbols.python_lib", "C:/Program Files/Python311/lib");
    kvn_cfg_id_set_str(symbols->root, "GlobalSymbols.abbyy_finereader_exe",
                       (folder / "tools/CommandLineInterface").c_str());
    kvn_cfg_id_set_str(symbols->root, "GlobalSymbols.exiftool_exe", "exiftool.exe");
    kvn_cfg_id_set_str(symbols->root, "GlobalSymbols.tesseract_exe", "/opt/ocr/tesseract");
    kvn_cfg_id_set_str(symbols->root, "GlobalSymbols.tesseract_tessdata", folder.path().c_str());
    kvn_cfg_id_set_int(symbols->root, "GlobalSymbols.DrxSrvPort", 8181);
    ASSERT_EQ(kvn_cfg_write(*symbols), 0);
    EXPECT_EQ(kvn_env_read_global_symbols(), 0);
    EXPECT_STREQ(getenv("PYTHONHOME"), folder.path().c_str());
    EXPECT_EQ(getenv("PYTHONPATH"), nullptr);
    EXPECT_EQ(kvn_env_get_tools().path_tesseract_exe, "/opt/ocr/tesseract");
    EXPECT_STREQ(getenv("TESSDATA_PREFIX"), folder.path().c_str());
    EXPECT_EQ(kvn_env_get_tools().drx_srv_port, 8181);
    EXPECT_EQ(kvn_env_get_tools().path_exif_tool_exe, "exiftool");
    EXPECT_TRUE(kvn_env_get_tools().tool_present & KVN_TOOL_OCR_ALTERNATIVE);
}

TEST_F(kvn_env_test, nobody_chooses_the_programs_that_others_run)
{
    start();
    chmod(folder.path().c_str(), 0755);
    const std::string
        file = KVN_ENV.file_global_symbols,
        shared = std::filesystem::path(file).parent_path().string(),
        text = "group GlobalSymbols {\n  int DrxSrvPort 8181\n  string tesseract_exe \"/tmp/mine\"\n"
               "  string python_home \"" +
               folder.path() + "\"\n}\n";
    constexpr id_t DAEMON = 1, USERS = 100; // a user with a group of his own, and one for many
    const uid_t me = geteuid(), user = me ? me : DAEMON;
    struct {
        const char *name;
        uid_t owner;
        mode_t mode, folder_mode;
        bool is_used;
        gid_t group = USERS;
    } const cases[] = {
        {"this user's", user, 0644, 0755, true},
        {"this user's, open to all", user, 0666, 0755, false},
        {"this user's, in a folder of all", user, 0644, 0777, false},
        {"this user's, open to a group of his own", user, 0664, 0775, true, DAEMON},
        {"this user's, open to another group", user, 0664, 0755, false},
        {"another user's", 1234, 0644, 0755, false},
        {"root's", 0, 0644, 0755, true},
        {"root's, open to all", 0, 0666, 0755, false},
        {"root's, in a folder of all", 0, 0644, 0777, true},
    };
    for (const auto &c : cases) {
        if (me != 0 && (c.owner != me || (c.mode & 022) == 020)) // only root can give it to a group
            continue;
        put(file, text.c_str());
        chmod(file.c_str(), c.mode);
        chmod(shared.c_str(), c.folder_mode);
        ASSERT_TRUE(me != 0 || (chown(file.c_str(), c.owner, c.group) == 0 &&
                                chown(shared.c_str(), user, c.group) == 0));
        unsetenv("PYTHONHOME");
        ASSERT_EQ(setresuid(user, user, me), 0);
        prctl(PR_SET_DUMPABLE, 1); // as it is after a login
        EXPECT_EQ(kvn_env_read_global_symbols(), 0) << c.name;
        ASSERT_EQ(setresuid(me, me, me), 0);
        EXPECT_EQ(kvn_env_get_tools().path_tesseract_exe, c.is_used ? "/tmp/mine" : "tesseract") << c.name;
        EXPECT_EQ(getenv("PYTHONHOME") != nullptr, c.is_used) << c.name;
        EXPECT_EQ(kvn_env_get_tools().drx_srv_port, 8181) << c.name;
        EXPECT_EQ(read_text(file) == text, !c.is_used || c.owner != user)
            << c.name << ": written anew, it would be this user's";
    }
}

TEST_F(kvn_env_test, the_tools_of_a_shared_folder_can_be_filled_in)
{
    start();
    chmod(KVN_ENV.path_all_user_cfg.c_str(), 0777);
    EXPECT_EQ(kvn_env_read_global_symbols(), 0);
    EXPECT_THAT(read_text(KVN_ENV.file_global_symbols), HasSubstr("tesseract_exe"));
}

TEST_F(kvn_env_test, text_recognition_has_the_languages_of_the_system_unless_some_ship)
{
    std::filesystem::create_directory(folder / "languages");
    setenv("TESSDATA_PREFIX", (folder / "languages").c_str(), 1);
    start();
    EXPECT_EQ(kvn_env_get_tools().path_tesseract_tessdata, folder / "languages");
    ship("tessdata/deu.traineddata");
    start();
    EXPECT_EQ(kvn_env_get_tools().path_tesseract_tessdata, folder / "program/share/korvane/tessdata");
}

TEST_F(kvn_env_test, settings_of_an_older_release_are_taken_over_once)
{
    put(folder / "home/Dravex 5.10/cfg/scanner/001122334455", "version=1\n");
    start();
    const std::string scanner = KVN_ENV.path_cfg_scanner + "/001122334455";
    EXPECT_TRUE(clv_exists(scanner.c_str()));
    clv_unlink(scanner.c_str());
    start();
    EXPECT_FALSE(clv_exists(scanner.c_str()));
}

TEST_F(kvn_env_test, a_program_that_cannot_have_its_directories_says_so_and_ends)
{
    start();
    std::filesystem::remove_all(KVN_ENV.path_drx_jobs);
    put(KVN_ENV.path_drx_jobs, "a file in the way");
    EXPECT_EXIT(kvn_env_cre_dirs(), ExitedWithCode(1), "can't create dir >.*/jobs<");

    std::filesystem::remove(KVN_ENV.path_drx_jobs);
    kvn_env_set(SYM_PATH, "KVN_PATH_FINALIZED_IMAGES", "/proc/no/share/today");
    kvn_env_cre_dirs(); // goes on
    kvn_env_set(SYM_PATH, "DEFAULT_TEMPL_PATH", "");
    EXPECT_EXIT(kvn_env_cre_dirs(), ExitedWithCode(1), "in kvn.cfg \"DEFAULT_TEMPL_PATH\" not set -> exit");
}

TEST_F(kvn_env_test, the_classic_program_keeps_all_in_one_directory)
{
    setenv("KVN_DRAVEX_DRIVE", folder.path().c_str(), 1);
    kvn_env_init_classic();
    EXPECT_EQ(KVN_ENV.path_drx_jobs, folder / "DRX/jobs");
    EXPECT_EQ(kvn_env_get("CLASSIC_CFG_FILE"), folder / "DRX/cfg/kvn.cfg");
    EXPECT_TRUE(clv_is_dir((folder / "DRX/templates/set").c_str()));
    kvn_env_set(SYM_PATH, "KVN_PATH_IMAGE", "/mnt/pages");
    kvn_write_env();
    kvn_env_init_classic();
    EXPECT_EQ(kvn_env_get("KVN_PATH_IMAGE"), "/mnt/pages");

    const std::string renamed = folder / "anna.berg";
    std::filesystem::create_directory(renamed);
    std::filesystem::rename(folder / "DRX", renamed + "/DRX");
    setenv("KVN_DRAVEX_DRIVE", renamed.c_str(), 1);
    kvn_home_free();
    kvn_env_init_classic();
    EXPECT_EQ(kvn_env_get("CLASSIC_CFG_FILE"), renamed + "/DRX/cfg/kvn.cfg");
}
