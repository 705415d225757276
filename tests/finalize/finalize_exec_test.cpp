#include "finalize/finalize_exec.h"

#include "finalize/finalize_cmd_file.h"
#include "scan/file_list.h"
#include "scan/img_list.h"
#include "temp_folder.h"

#include <chrono>
#include <csignal>
#include <gmock/gmock.h>
#include <map>
#include <random>
#include <spawn.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <thread>

extern char **environ;

using testing::HasSubstr;

namespace
{

// A job with its capture directory c, its output folder o and its request.
class finalize_exec_test : public testing::Test
{
protected:
    finalize_exec_test()
    {
        for (const char *directory : {"c/images", "o", "t"})
            std::filesystem::create_directories(folder / directory);
        folder.file("7.finalize-job",
                    "version=1\ngroup \"FinalizeJob\" {\nstring JobId \"7\"\nstring JobCapturePath \"" +
                        folder / "c" + "\"\n}\n");
    }

    // "@" in the commands is the job's folder.
    void commands(std::string body)
    {
        for (size_t at = 0; (at = body.find('@', at)) != body.npos; at += folder.path().size())
            body.replace(at, 1, folder.path());
        finalize_head head;
        head.delete_only = true;
        head.capture_path = folder / "c";
        head.image_path = folder / "o";
        head.tmp_dir = folder / "c/tmp";
        head.kvn_tmp_dir = folder / "t";
        folder.file("c/finalize.job", finalize_write_head(head) + body);
    }

    int run(const finalize_control &control = {}, bool error_collection = false)
    {
        result = finalize_exec_request(request, control, error_collection);
        return result.code;
    }
    int run(const std::string &body)
    {
        commands(body);
        return run();
    }

    std::string text(const std::string &name) const { return read_text(folder / name); }
    bool exists(const std::string &name) const { return std::filesystem::exists(folder / name); }
    std::string log() const { return text("c/log/exec.log"); }

    std::string script(const std::string &name, const std::string &body) const
    {
        const std::string path = folder.file(name, "#!/bin/sh\n" + body);
        std::filesystem::permissions(path, std::filesystem::perms::all);
        return path;
    }

    temp_folder folder;
    const std::string request = folder / "7.finalize-job";
    finalize_exec_result result;
};

TEST_F(finalize_exec_test, text_and_end)
{
    EXPECT_EQ(run("text_file \"@/o/a\" /* c */ \"x\"\n\"y\" info \"z\"\neof"), 0);
    EXPECT_EQ(result.status, FINALIZE_STATUS_READY);
    EXPECT_EQ(text("o/a"), "xy");
    EXPECT_TRUE(exists("c/log/finalize.job"));
    EXPECT_FALSE(exists("c/finalize.job"));
    EXPECT_FALSE(exists("c/finalize.job.pos"));
}

} // namespace
