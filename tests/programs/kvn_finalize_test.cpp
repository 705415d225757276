/*
 * Runs kvn-finalize on a virtual display and steers it from outside, through files in its finalize
 * directory and a command that tells it to exit. A test calls start(), waits until requests()
 * finds that directory, puts jobs there with request() and follows them by the ending of their
 * file names. The program runs in a thread of its own, whose future gives its result. All waiting
 * for files goes through wait_for(), which gives up after a minute.
 */
#include "bin_path.h"
#include "commands/app_running.h"
#include "platform/process.h"
#include "temp_folder.h"

#include <chrono>
#include <future>
#include <glib.h>
#include <gmock/gmock.h>

using testing::HasSubstr;

namespace
{

// In a home of its own, on a display of its own.
class kvn_finalize : public testing::Test
{
protected:
    kvn_finalize()
    {
        for (const char *variable : {"KVN_HOME", "KVN_DATA", "XDG_RUNTIME_DIR"}) {
            std::filesystem::create_directory(folder / variable);
            setenv(variable, (folder / variable).c_str(), 1);
        }
        // The first program of an installation asks for its defaults: here that is one without windows.
        process_run({bin_path("kvn-test"), "sizeof"}, {"", folder / "first", stop_.get_token()});
    }
    ~kvn_finalize() override { stop_.request_stop(); }

    std::future<process_result> start(const std::vector<std::string> &options = {})
    {
        std::vector<std::string> arguments = {"xvfb-run", "-a", bin_path("kvn-finalize")};
        arguments.insert(arguments.end(), options.begin(), options.end());
        // The arguments, the log path and the token are copied into the thread, so it uses nothing
        // of the caller's stack. Every start in a test writes to the same file.
        return std::async(std::launch::async, [arguments, log = folder / "said", stop = stop_.get_token()] {
            return process_run(arguments, {"", log, stop});
        });
    }

    // The finalize directory, once the program has made it.
    std::string requests() const
    {
        // Searches the whole tree, so the tests need not know where below KVN_HOME the directory
        // is. While the result is empty, request() and ends_as() would build paths in the root
        // directory, so wait for it first.
        for (auto &entry : std::filesystem::recursive_directory_iterator(folder / "KVN_HOME"))
            if (entry.path().filename() == "finalize")
                return entry.path();
        return {};
    }
    void request(const std::string &id, const std::string &commands) const
    {
        const std::string capture = folder / id;
        std::filesystem::create_directory(capture);
        folder.file(id + "/finalize.job", "finalize_job_file_version 1\nhead { delete_only capture_path \"" +
                                              capture + "\" image_path \"" + folder / "out" +
                                              "\" kvn_tmp_dir \"" + folder / "tmp" + "\" }\n" + commands +
                                              "\neof");
        const std::string file = requests() + "/" + id + ".finalize-new";
        folder.file("request", "version=1 group \"FinalizeJob\" { string JobId \"" + id +
                                   "\" string JobCapturePath \"" + capture + "\" string KvnJobFile \"" +
                                   folder / (id + ".kvn-job") + "\" int DeleteJob 0 string FinalizeUser \"" +
                                   g_get_user_name() + "\" string KvnFinalizeUser \"u\" }");
        // The request is written under another name and then renamed into place, so the program
        // cannot pick up a half-written file.
        std::filesystem::rename(folder / "request", file);
    }

    template <typename condition>
    static bool wait_for(condition done)
    {
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
        while (!done() && std::chrono::steady_clock::now() < end)
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        // Asks once more, so that a condition met during the last sleep still counts.
        return done();
    }
    bool ends_as(const std::string &id, const std::string &marker) const
    {
        return wait_for(
            [&] { return std::filesystem::exists(requests() + "/" + id + ".finalize-" + marker); });
    }
    static int tell_to_exit() { return app_command_send("ClvKorvaFinalize", "signal-kvn-exit quick"); }

    temp_folder folder;

private:
    std::stop_source stop_;
};

} // namespace

TEST_F(kvn_finalize, ends_within_seconds_and_goes_on_with_the_job_at_the_next_start)
{
    auto first = start();
    ASSERT_TRUE(wait_for([this] { return !requests().empty(); })) << read_text(folder / "said");
    for (const char *id : {"1", "2", "3"})
        request(id, "info \"z\"");
    for (const char *id : {"1", "2", "3"})
        EXPECT_TRUE(ends_as(id, "ready")) << read_text(folder / "said");

    // Waits for a file that comes only after the restart.
    const std::string script = folder.file("wait.sh", "echo $$ >> " + folder / "started" + "\nwhile [ ! -e " +
                                                          folder / "go" + " ]; do sleep 0.1; done");
    request("4", "callext dstfile=\"" + folder / "out" +
                     "\" no_dst_check=1 check_len=0 prg=\"/bin/sh\" par=\"" + script + "\";");
    ASSERT_TRUE(wait_for([this] { return std::filesystem::exists(folder / "started"); }));

    EXPECT_TRUE(start().get().ok()) << "a second one brings the first to the front";
    EXPECT_EQ(tell_to_exit(), 0);
    // get() would wait without a limit, so the time is checked first.
    ASSERT_EQ(first.wait_for(std::chrono::seconds(60)), std::future_status::ready);
    EXPECT_TRUE(first.get().ok());
    // The script was still waiting at the exit, so the job must not be marked as ready; it keeps
    // the ending -job for the next start to find.
    EXPECT_TRUE(std::filesystem::exists(requests() + "/4.finalize-job"))
        << read_text(folder / "4/log/exec.log");

    auto next = start();
    // Each run of the script adds a line with its process number. After one run, "123\n", the text
    // behind the first line end starts at 4, which is also the size; a second line makes the size
    // larger. An empty file gives 0 < 0, which is false too.
    EXPECT_TRUE(wait_for([this] {
        return read_text(folder / "started").find('\n') + 1 < read_text(folder / "started").size();
    }));
    // Only now may the script end, as the job has been seen to run again.
    folder.file("go", "");
    EXPECT_TRUE(ends_as("4", "ready"));
    EXPECT_EQ(tell_to_exit(), 0);
    EXPECT_TRUE(next.get().ok());
}

TEST_F(kvn_finalize, ends_while_it_tells_why_it_cannot_hibernate)
{
    // Has to be set before the start, because the program inherits it. With no system bus to
    // reach, the request to hibernate fails and the machine that runs the test stays on.
    setenv("DBUS_SYSTEM_BUS_ADDRESS", "unix:path=/nowhere", 1);
    auto program = start({"-shutdown"});
    ASSERT_TRUE(wait_for([this] { return !requests().empty(); })) << read_text(folder / "said");
    request("1", "info \"z\"");
    EXPECT_TRUE(ends_as("1", "ready"));
    EXPECT_EQ(tell_to_exit(), 0);
    EXPECT_EQ(program.wait_for(std::chrono::seconds(60)), std::future_status::ready);
}

TEST_F(kvn_finalize, explains_its_options)
{
    EXPECT_TRUE(start({"-help"}).get().ok());
    EXPECT_THAT(read_text(folder / "said"), HasSubstr("-start-finalize-auto-off"));
}
