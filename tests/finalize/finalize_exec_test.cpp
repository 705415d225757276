#include "finalize/finalize_exec.h"

#include "finalize/finalize_cmd_file.h"
#include "scan/file_list.h"
#include "scan/img_list.h"
#include "temp_folder.h"

#include <chrono>
#include <csignal>
#include <fcntl.h>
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

// ---- killed at any moment ----

// Ends a process that we started, and then all that it leaves to us.
void kill_with_children(pid_t pid)
{
    kill(pid, SIGKILL);
    waitpid(pid, nullptr, 0);
    const std::string children = "/proc/self/task/" + std::to_string(getpid()) + "/children";
    for (std::string list; !(list = read_text(children)).empty();) {
        const pid_t child = std::stoi(list);
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
    }
}

pid_t start(const std::string &request)
{
    std::string program = FINALIZE_EXEC, argument = request;
    char *arguments[] = {program.data(), argument.data(), nullptr};
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_addopen(&files, 1, "/dev/null", O_WRONLY, 0);
    pid_t pid = 0;
    EXPECT_EQ(posix_spawn(&pid, program.c_str(), &files, nullptr, arguments, environ), 0);
    posix_spawn_file_actions_destroy(&files);
    return pid;
}

// Pages are copied, moved and given to programs, one of which changes its file in place, in steps, and never
// the same way twice. All of them share one temporary file.
class killed_finalize_test : public finalize_exec_test
{
protected:
    static constexpr int PAGES = 40;

    std::string page(int number) const
    {
        std::string line = "page " + std::to_string(number) + "\n", text;
        for (int i = 0; i < 200 + 100 * (number % 7); ++i)
            text += line;
        return text;
    }

    void new_job()
    {
        for (const char *directory : {"c", "o", "t"})
            std::filesystem::remove_all(folder / directory);
        for (const char *directory : {"c/images", "o", "t"})
            std::filesystem::create_directories(folder / directory);
        const std::string copy = script("copy.sh", "cat \"$1\" >\"$2\"\n"),
                          stamp = script("stamp.sh", "text=$(cat \"$1\")\n>\"$1\"\n"
                                                     "echo \"$text\" >>\"$1\"\necho stamped >>\"$1\"\n");
        std::string body = "delete_file \"@/o/moved-0\"\n"; // an older one, in the place of the new
        folder.file("o/moved-0", "old");
        for (int i = 0; i < PAGES; ++i) {
            const std::string n = std::to_string(i);
            folder.file("c/images/a" + n, page(i));
            folder.file("c/images/b" + n, page(1000 + i));
            body += "copy \"@/c/images/a" + n + "\" \"@/o/copied-" + n + "\"\n";
            body += "move_file \"images/b" + n + "\" \"moved-" + n + "\"\n";
            if (i % 3 == 0)
                body += "callext dstfile=\"@/t/shared\" prg=\"" + copy + "\" parh=\"@/c/images/a" + n +
                        "\" parh=\"@/t/shared\";\n" + "callext dstfile=\"@/o/made-" + n + "\" prg=\"" + copy +
                        "\" parh=\"@/t/shared\" parh=\"@/o/made-" + n + "\";\n";
            if (i % 6 == 0)
                body += "callext dstfile=\"@/o/made-" + n + "\" delete_dst=0 prg=\"" + stamp +
                        "\" parh=\"@/o/made-" + n + "\";\ndelete_file \"@/t/shared\"\n";
            body += "echo append \"" + n + " \" \"@/o/index\"\n";
        }
        commands(body + "deleted delete_dir \"@/c/images\" move_log_files_tmp delete_dir \"@/c\"\neof");
        folder.file("7.finalize-job",
                    "version=1\ngroup \"FinalizeJob\" {\nstring JobId \"7\"\nstring JobCapturePath \"" +
                        folder / "c" + "\"\n}\n");
    }

    void check_job()
    {
        std::map<std::string, std::string> expected;
        std::string index;
        for (int i = 0; i < PAGES; ++i) {
            const std::string n = std::to_string(i);
            expected["copied-" + n] = page(i);
            expected["moved-" + n] = page(1000 + i);
            if (i % 3 == 0)
                expected["made-" + n] = page(i) + (i % 6 == 0 ? "stamped\n" : "");
            index += n + ' ';
        }
        expected["index"] = index;
        for (const auto &entry : std::filesystem::directory_iterator(folder / "o")) {
            const std::string name = entry.path().filename();
            ASSERT_TRUE(expected.contains(name)) << name;
            ASSERT_EQ(read_text(entry.path()), expected[name]) << name;
            expected.erase(name);
        }
        EXPECT_EQ(expected.size(), 0) << expected.begin()->first;
        EXPECT_FALSE(exists("c"));
        EXPECT_TRUE(exists("t/7/log/exec.log"));
    }
};

// KVN_KILLS=1000 for a long run.
TEST_F(killed_finalize_test, every_file_arrives_once_and_whole)
{
    const char *wanted = getenv("KVN_KILLS");
    const int kills = wanted ? atoi(wanted) : 30;
    const unsigned seed = std::random_device()();
    SCOPED_TRACE("seed " + std::to_string(seed));
    std::mt19937 random(seed);
    prctl(PR_SET_CHILD_SUBREAPER, 1);
    new_job();
    int jobs = 0;
    for (int killed = 0; killed < kills;) {
        const pid_t pid = start(request);
        std::this_thread::sleep_for(std::chrono::microseconds(random() % 200'000));
        if (waitpid(pid, nullptr, WNOHANG) == 0) {
            kill_with_children(pid);
            ++killed;
            continue;
        }
        ASSERT_EQ(run(), 0) << text("t/7/log/exec.log") << log();
        ASSERT_NO_FATAL_FAILURE(check_job());
        ++jobs;
        new_job();
    }
    ASSERT_EQ(run(), 0) << log();
    EXPECT_EQ(result.status, FINALIZE_STATUS_DELETED);
    check_job();
    RecordProperty("jobs", jobs);
}

} // namespace
