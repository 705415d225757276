#include "platform/process.h"
#include "platform/stop.h"

#include "temp_folder.h"
#include "user_locale.h"

#include <cerrno>
#include <csignal>
#include <future>
#include <gtest/gtest.h>
#include <thread>

using namespace std::chrono_literals;

namespace
{

// By the number that it has written, if it came so far. One that has ended may wait for whoever reaps it.
bool lives(const std::string &pid_file)
{
    const int pid = atoi(read_text(pid_file).c_str());
    return pid > 0 && !read_text("/proc/" + std::to_string(pid) + "/environ").empty();
}

} // namespace

TEST(process, gives_the_exit_status_and_logs_the_output)
{
    temp_folder folder;
    process_options options;
    options.log_file = folder.file("log", "before\n");
    options.directory = folder.path();
    process_result result =
        process_run({"sh", "-c", "pwd; echo \"$1\" >&2; exit 7", "sh", "a  b;*"}, options);
    EXPECT_EQ(result.end, process_end::exited);
    EXPECT_EQ(result.status, 7);
    EXPECT_EQ(read_text(options.log_file), "before\n" + folder.path() + "\na  b;*\n");
}

// In Turkish, ImageMagick takes a "tiff" for no "TIFF", and leaves another kind of file under that name.
TEST(process, programs_work_alike_in_all_languages)
{
    const temp_folder folder;
    ASSERT_TRUE(use_locale(folder, "tr_TR"));
    setenv("LC_ALL", "tr_TR.UTF-8", 1);
    EXPECT_TRUE(process_run({"convert", "xc:red", folder / "page.tiff"}).ok());
    EXPECT_TRUE(read_text(folder / "page.tiff").starts_with("II"));
}

// Each page of a document is one.
TEST(process, takes_as_many_arguments_as_the_system_can_hand_over)
{
    std::vector<std::string> command(300'000, "0000/0001");
    command[0] = "true";
    EXPECT_TRUE(process_run(command).ok());
}

TEST(process, tells_why_nothing_ran_or_what_killed_it)
{
    // Not looked for on the PATH, where a folder may be that we may not read
    process_result result = process_run({"/no-such-program"});
    EXPECT_EQ(result.end, process_end::not_started);
    EXPECT_EQ(result.status, ENOENT);
    result = process_run({"sh", "-c", "kill -9 $$"});
    EXPECT_EQ(result.end, process_end::killed);
    EXPECT_EQ(result.status, SIGKILL);
    signal(SIGCHLD, SIG_IGN); // as some launchers leave it
    EXPECT_EQ(process_run({"false"}).status, 1);
}

TEST(process, the_time_out_ends_the_whole_group)
{
    temp_folder folder;
    process_options options;
    options.timeout = 200ms;
    process_result result =
        process_run({"sh", "-c", "sleep 1000 & echo $! >\"$0\"; wait", folder / "grandchild"}, options);
    EXPECT_EQ(result.end, process_end::timed_out);
    while (lives(folder / "grandchild")) // else this test runs out of time
        std::this_thread::sleep_for(1ms);
}

TEST(process, what_an_owner_started_can_be_ended_later)
{
    temp_folder folder;
    const std::string pid_file = folder / "pid";
    process_options options;
    options.owner = folder.path();
    // Goes on after its parent, in a group of its own.
    ASSERT_TRUE(process_run({"sh", "-c", "setsid sleep 1000 & echo $! >\"$0\"", pid_file}, options).ok());
    EXPECT_TRUE(process_end_owned(folder / "another"));
    EXPECT_TRUE(lives(pid_file));
    EXPECT_TRUE(process_end_owned(folder.path()));
    EXPECT_FALSE(lives(pid_file));
}

TEST(process, one_that_keeps_starting_other_programs_does_not_escape_its_end)
{
    temp_folder folder;
    process_options options;
    options.owner = folder.path();
    const std::string script = folder.file("restless", "echo $$ >\"$1\"; exec sh \"$0\" \"$1\"\n");
    for (int round = 0; round < 50; ++round) {
        ASSERT_TRUE(process_run({"sh", "-c", "setsid sh \"$0\" \"$1\" >/dev/null 2>&1 & sleep 0.01", script,
                                 folder / "pid"},
                                options)
                        .ok());
        ASSERT_TRUE(process_end_owned(folder.path()));
        std::filesystem::remove(folder / "pid");
        std::this_thread::sleep_for(5ms);
        ASSERT_FALSE(std::filesystem::exists(folder / "pid")) << "round " << round;
    }
}

TEST(process, a_stop_ends_a_child_that_will_not_listen)
{
    std::stop_source source;
    std::jthread stopper([&] {
        std::this_thread::sleep_for(100ms);
        source.request_stop();
    });
    process_options options;
    options.stop = source.get_token();
    EXPECT_EQ(process_run({"sh", "-c", "trap '' TERM; sleep 1000 & wait; wait"}, options).end,
              process_end::stopped); // else this test runs out of time
}

TEST(open_document, tells_of_a_document_that_no_program_opens)
{
    const temp_folder folder;
    const std::string opener = folder.file("xdg-open", "#!/bin/sh\n[ $1 = known.pdf ] || exit 3\n");
    std::filesystem::permissions(opener, std::filesystem::perms::owner_all);
    setenv("PATH", (folder.path() + ":" + getenv("PATH")).c_str(), 1);
    std::promise<std::string> told;
    open_document_set_failed([&told](const std::string &document) { told.set_value(document); });
    EXPECT_EQ(open_document("known.pdf"), 0);
    EXPECT_EQ(open_document("-unknown.kvn"), 0);
    EXPECT_EQ(told.get_future().get(), "./-unknown.kvn");
}

TEST(stop_wait, wakes_on_a_stop)
{
    std::stop_source source;
    EXPECT_FALSE(stop_wait(source.get_token(), 1ms));
    std::jthread stopper([&] { source.request_stop(); });
    EXPECT_TRUE(stop_wait(source.get_token(), 60s));
}
