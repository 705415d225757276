#include "config/kvn_cfg_cmd_file.h"
#include "config/kvn_cfg_job_dir.h"
#include "config/kvn_cfg_util.h"
#include "config/main_kvn_cfg.h"
#include "config/settings_key.h"

#include "temp_folder.h"

#include <gmock/gmock.h>
#include <sys/stat.h>

using testing::HasSubstr;

TEST(kvn_cfg_files, a_job_directory_has_one_active_template)
{
    temp_folder folder;
    const char *job = folder.path().c_str();
    EXPECT_EQ(kvn_cfg_gen_job_files_path(job, "x"), "");
    EXPECT_EQ(kvn_cfg_set_active_template(job, "t2"), 108);
    std::filesystem::create_directory(folder / "job");
    EXPECT_EQ(kvn_cfg_set_active_template(job, "t2"), 0);
    EXPECT_EQ(kvn_cfg_get_active_template(job), "t2");
    EXPECT_EQ(kvn_cfg_gen_job_files_path(job, "x"), folder / "job/t2/x");
    EXPECT_EQ(kvn_cfg_gen_job_files_path(job), folder / "job/t2");
    EXPECT_EQ(kvn_gen_num_script_path(job), folder / "job/t2/num-script");

    folder.file("job/job-dir-info", "version=1\n");
    EXPECT_EQ(kvn_cfg_get_active_template(job), "default");
    // A job that somebody sent.
    kvn_cfg_set_active_template(job, "../../../home");
    EXPECT_EQ(kvn_cfg_gen_job_files_path(job, "x"), "");
}

TEST(kvn_cfg_files, an_old_command_file_is_converted_once_and_keeps_everything)
{
    temp_folder folder;
    std::string path =
        folder.file("cmd", "group T { group persistent { int a 1 enable x } group local { string b \"x\" "
                           "group deep { int c 3 } } int own 4 } int top 5");
    EXPECT_EQ(convert_cmd_file(path.c_str(), LOCK_MODE_WRITE), 0);
    std::string converted = read_text(path);
    EXPECT_EQ(converted,
              "/* do not edit */\nversion=1\ncontent_version=1\ngroup  \"T\" {\n  int own 4\n  int a 1\n"
              "  enable \"x\"\n  string b   \"x\"\n  group  \"deep\" {\n    int c 3\n  }  /*  \"deep\" */\n"
              "}  /*  \"T\" */\nint top 5\n");
    auto cfg = kvn_cfg_cmd_file_new(path.c_str(), LOCK_MODE_WRITE);
    EXPECT_EQ(kvn_cfg_write(*cfg), 0);
    EXPECT_EQ(read_text(path), converted);
}

TEST(kvn_cfg_files, a_dated_copy_never_replaces_another)
{
    temp_folder folder;
    std::string path = folder.file("a", "one");
    EXPECT_EQ(kvn_cfg_copy_with_time(path.c_str(), "old"), 0);
    folder.file("a", "two");
    EXPECT_EQ(kvn_cfg_copy_with_time(path.c_str(), "old"), 0);
    std::string texts;
    for (const auto &entry : std::filesystem::directory_iterator(folder.path()))
        if (entry.path().string().ends_with("-old"))
            texts += read_text(entry.path());
    EXPECT_TRUE(texts == "onetwo" || texts == "twoone") << texts;
}

TEST(kvn_cfg_files, the_console_sets_and_shows_settings)
{
    temp_folder folder;
    std::string path = folder / "f";
    auto run = [&](std::vector<std::string> arguments) {
        arguments.insert(arguments.begin(), {"kvn-cfg", "-file", path});
        std::vector<char *> argv;
        for (std::string &argument : arguments)
            argv.push_back(argument.data());
        testing::internal::CaptureStdout();
        main_kvn_cfg(static_cast<int>(argv.size()), argv.data());
        return testing::internal::GetCapturedStdout();
    };
    EXPECT_THAT(run({"-id", "A.B", "-int", "-val", "5", "-set", "-get"}),
                HasSubstr("do_get: int     ->5<-\n"));
    EXPECT_THAT(run({"-id", "A.D", "-double", "-def", "-2.5", "-get"}),
                HasSubstr("do_get: double  ->-2.500000<-\n"));
    EXPECT_THAT(run({"-id", "A.S", "-string", "-def", "x", "-get"}), HasSubstr("do_get: string  ->x<-\n"));
    EXPECT_THAT(run({"-id", "A.N", "-def", "7", "-get-int"}), HasSubstr("do_get_2: int    ->7<-\n"));
    EXPECT_THAT(run({"-typ", "int"}), HasSubstr("usage: "));
    EXPECT_THAT(run({"-id", "A.S", "-set"}), HasSubstr("usage: "));
    EXPECT_EQ(read_text(path),
              "/* do not edit */\nversion=1\ngroup  \"A\" {\n  int B 5\n  double D -2.500000\n"
              "  string S   \"x\"\n}  /*  \"A\" */\n");
    EXPECT_THAT(run({"-group-foreach", path}), HasSubstr("  group A\nEnd   >" + path + "<\n"));
}

TEST(settings_key, is_made_for_its_owner_only_and_can_be_changed)
{
    temp_folder folder;
    std::string file = folder / "cfg/key";
    settings_key_set_file(file.c_str());
    std::string key = settings_key();
    EXPECT_EQ(key.size(), 34u);
    EXPECT_EQ(read_text(file), key + "\n");
    struct stat status;
    ASSERT_EQ(stat(file.c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0600u);
}

// Read with another key, a password would be lost at the next write.
TEST(settings_key, without_it_no_file_with_passwords_is_touched)
{
    temp_folder folder;
    std::string text = "crypt P \"123412341234\"\n", path = folder.file("a", text);
    settings_key_set_file(folder.path().c_str());
    auto cfg = kvn_cfg_new(path.c_str(), LOCK_MODE_WRITE);
    EXPECT_EQ(cfg->read_error, CFG_NOT_READ);
    EXPECT_EQ(kvn_cfg_write(*cfg), CFG_REFUSED);

    auto fresh = kvn_cfg_new((folder / "b").c_str(), LOCK_MODE_WRITE);
    kvn_cfg_id_set_crypt(fresh->root, "P", "secret");
    EXPECT_EQ(kvn_cfg_write(*fresh), CFG_NOT_WRITTEN);
    EXPECT_EQ(read_text(folder / "b"), "");
}
