/*
 * Starts the real program as a child process in a temporary home and steers it from outside, by
 * commands sent to its name. What the program does is read from three places: the answer to a
 * command, the log it writes to its standard output, and the files on the disk. A test starts the
 * program, waits with sees() or ready() until it has got far enough, sends the next command, and
 * at the end sends signal-exit and collects the exit status with end(). Waits give up after a
 * minute.
 */
#include "bin_path.h"
#include "commands/app_running.h"
#include "config/kvn_cfg.h"
#include "imgmng/img_store.h"
#include "job/job_list.h"
#include "platform/process.h"
#include "scanner_sim.h"

#include <gmock/gmock.h>

#include <chrono>
#include <regex>
#include <set>
#include <sstream>
#include <sys/prctl.h>
#include <thread>

namespace fs = std::filesystem;

namespace
{

// The program as its users start it, in a home of its own, with a scanner. Commands reach it as those of
// other programs do.
class korvane : public testing::Test
{
protected:
    // The variables are set in the test's own process, before any child is started, so each child
    // inherits them and keeps its files in the temporary folder.
    korvane()
    {
        for (const char *variable : {"HOME", "KVN_HOME", "KVN_DATA", "XDG_RUNTIME_DIR"}) {
            fs::create_directory(folder / variable);
            setenv(variable, (folder / variable).c_str(), 1);
        }
        // The first program of an installation asks for its defaults: here that is one without windows.
        process_run({bin_path("kvn-test"), "sizeof"}, {"", folder / "first"});
    }
    // Reached with a process still running when a test was left early, for instance by a failed
    // ASSERT.
    ~korvane() override
    {
        if (process)
            end(SIGKILL);
    }

    pid_t launch() const
    {
        const pid_t child = fork();
        if (child == 0) {
            // The kernel kills the child when its parent dies, so an aborted test run leaves no
            // program behind.
            prctl(PR_SET_PDEATHSIG, SIGKILL);
            const int log = open((folder / "log").c_str(), O_WRONLY | O_CREAT | O_APPEND, 0600);
            dup2(log, STDOUT_FILENO);
            dup2(log, STDERR_FILENO);
            execl(bin_path("Korvane").c_str(), "Korvane", "-log-stdout", nullptr);
            // Reached when the program could not be started. _exit() leaves without running the
            // exit handlers that the child has inherited from the test.
            _exit(127);
        }
        return child;
    }
    void start()
    {
        // said() and seen() read the whole log, so a restart has to begin with a new one.
        // Otherwise lines of the run before would count as news.
        fs::remove(folder / "log");
        for (const fs::path &log : with_extension(".log")) // after a crash it asks whether to keep it
            fs::remove(log);
        process = launch();
        EXPECT_TRUE(wait_for([] { return send("signal-kvn-show-kvn") == 0; }));
    }
    void start_with_a_job()
    {
        start();
        EXPECT_EQ(send("signal-kvn-scanner-select ScannerAddress=" + scanner.address() + "&connect=yes"), 0);
        EXPECT_EQ(send("signal-kvn-job-create-with-template template=default&direct=1"), 0);
    }

    static int send(const std::string &command) { return app_command_send("ClvKorvane", command); }
    // -1: it did not end by itself.
    int end(int signal = 0)
    {
        if (signal)
            kill(process, signal);
        // The exchange sets process to 0 before the wait, so the destructor does not kill a child
        // that has already been collected. With signal 0 nothing is sent, and the call waits for
        // the program to end by itself.
        return status_of(std::exchange(process, 0));
    }
    static int status_of(pid_t child)
    {
        int status = 0;
        waitpid(child, &status, 0);
        return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }

    template <typename condition>
    static bool wait_for(condition done)
    {
        const auto last = std::chrono::steady_clock::now() + std::chrono::seconds(60);
        while (!done() && std::chrono::steady_clock::now() < last)
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        return done();
    }
    std::string said() const { return read_text(folder / "log"); }
    bool says(const std::string &text) const
    {
        return wait_for([&] { return said().find(text) != std::string::npos; });
    }
    // The number of the last page that the window has shown as a new one.
    int seen() const
    {
        // A line with "cmd=4&pos_list=0&pos_image=3" gives 3. The highest number in the log is the
        // answer, and 0 if no page has been shown.
        static const std::regex page("mng-changed\" \"cmd=4&pos_list=[0-9]+&pos_image=([0-9]+)");
        const std::string log = said();
        int last = 0;
        for (std::sregex_iterator at(log.begin(), log.end(), page), none; at != none; ++at)
            last = std::max(last, std::stoi((*at)[1]));
        return last;
    }
    bool sees(int pages) const
    {
        return wait_for([&] { return seen() >= pages; });
    }

    bool ready() const // for the next command
    {
        return wait_for([this] {
            // Pictures that load slowly, and the search for files, say so at any time, and hinder nobody.
            static const std::regex beside("Status >[^<]*< 1?(421|811)\n");
            // The lines about side work are taken out first. Otherwise one that comes after
            // "Ready" would hide it, and the wait would run out.
            const std::string log = std::regex_replace(said(), beside, "");
            const size_t last = log.rfind("Status >");
            // The 19 characters include the line break, so a status that is still being written
            // does not count yet.
            return last != log.npos && log.compare(last, 19, "Status >Ready< 011\n") == 0;
        });
    }

    std::vector<fs::path> files(const std::function<bool(const fs::path &file)> &wanted) const
    {
        std::vector<fs::path> found;
        // Files and folders may vanish during the walk. With an error code the walk ends there and
        // what was found so far is returned, where an exception would end the test.
        std::error_code gone; // the programs are at work there
        for (fs::recursive_directory_iterator at(folder.path(), gone), none; at != none; at.increment(gone))
            if (wanted(at->path()))
                found.push_back(at->path());
        return found;
    }
    std::vector<fs::path> with_extension(const std::string &extension) const
    {
        return files([&](const fs::path &file) { return file.extension() == extension; });
    }
    fs::path capture() const // of the only job
    {
        // at(0) throws if there is no such file yet, so a job has to exist before this is called.
        // With several jobs it would be chance which one is taken.
        return files([](const fs::path &file) { return file.filename() == "file-list"; }).at(0).parent_path();
    }
    int pages() const // on the disk
    {
        const auto store = img_store_open(capture()).store;
        return store ? file_list_used(*store->list) : -1;
    }

    temp_folder folder;
    scanner_sim scanner;
    pid_t process = 0;
};

} // namespace

TEST_F(korvane, scans_pages_and_makes_one_document_of_them)
{
    start_with_a_job();
    EXPECT_EQ(send("signal-kvn-single-scan"), 0);
    ASSERT_TRUE(sees(1));
    ASSERT_TRUE(ready());
    EXPECT_EQ(send("signal-kvn-batch-scan count=3"), 0);
    ASSERT_TRUE(sees(4));
    ASSERT_TRUE(ready());
    EXPECT_EQ(send("signal-kvn-finalize"), 0);
    // The marker says that the document is complete. Looking for the PDF earlier could find none,
    // or half of one.
    ASSERT_TRUE(wait_for([this] { return !with_extension(".finalize-ready").empty(); })) << said();
    const std::vector<fs::path> documents = with_extension(".pdf");
    ASSERT_EQ(documents.size(), 1);
    process_run({"qpdf", "--show-npages", documents[0]}, {"", folder / "pages"});
    EXPECT_EQ(read_text(folder / "pages"), "4\n");
    EXPECT_EQ(send("signal-exit"), 0);
    EXPECT_EQ(end(), 0);
}

TEST_F(korvane, has_no_button_that_nobody_answers)
{
    start();
    EXPECT_EQ(send("signal-debug-cmd cmd=signal-list"), 0);
    const auto lists = files([](const fs::path &file) { return file.filename() == "signal-list.txt"; });
    ASSERT_EQ(lists.size(), 1);
    std::istringstream list(read_text(lists[0]));
    std::set<std::string> offered, answered;
    for (std::string line; std::getline(list, line);) {
        std::string word, signal;
        std::istringstream(line) >> word >> signal;
        (line.ends_with("nobody listens") ? offered : answered).insert(signal);
    }
    std::vector<std::string> dead;
    // A signal can stand in the list several times, with and without a listener, and is dead only
    // if no line has one. The difference needs sorted input, which the two sets provide.
    std::ranges::set_difference(offered, answered, std::back_inserter(dead));
    EXPECT_GT(answered.size(), 100);
    // Only full screen can be left, and its window is the one that does it.
    EXPECT_THAT(dead, testing::IsSubsetOf({"signal-img-mng-destroy-fullscreen"}));
    EXPECT_EQ(send("signal-exit"), 0);
    EXPECT_EQ(end(), 0);
}

// As a script has them: none waits for anybody, and each tells what came of it.
TEST_F(korvane, does_the_commands_of_other_programs_in_their_order)
{
    start();
    EXPECT_EQ(send("signal-kvn-scanner-select ScannerAddress=" + scanner.address() + "&connect=yes"), 0);
    std::string why;
    const auto is_refused = [&why](const std::string &command) {
        return app_command_send("ClvKorvane", command, &why) == COMMAND_FAILED;
    };
    // There is a scanner but no job yet, so the scan is refused, and the reason has to reach the
    // sender.
    EXPECT_TRUE(is_refused("signal-kvn-single-scan"));
    EXPECT_NE(why, "");
    {
        const auto make = [] {
            EXPECT_EQ(send("signal-kvn-job-create-with-template template=default&direct=1"), 0);
        };
        // Both commands are sent at the same time from two threads. The threads are joined at the
        // closing brace, so both jobs have to be on the disk after it.
        const std::jthread first(make), second(make); // the first one connects to the scanner meanwhile
    }
    EXPECT_EQ(files([](const fs::path &file) { return file.filename() == "file-list"; }).size(), 2);

    for (const char *const step :
         {"signal-kvn-single-scan", "signal-kvn-single-scan", "signal-img-mng-mark-image",
          "signal-img-mng-delete-image ask=0", "signal-kvn-batch-scan count=1000"})
        EXPECT_EQ(send(step), 0) << step;
    // The batch of 1000 is still running here, so the command that succeeded a moment ago is now
    // refused.
    EXPECT_TRUE(is_refused("signal-img-mng-delete-image ask=0"));
    EXPECT_EQ(why, "Scan active");
    EXPECT_EQ(send("signal-stop"), 0);
    EXPECT_EQ(send("signal-exit"), 0);
    EXPECT_EQ(end(), 0);
}

// The power may go at any moment.
TEST_F(korvane, has_every_page_that_was_seen_after_a_kill)
{
    start_with_a_job();
    const fs::path settings =
        files([](const fs::path &file) { return file.filename() == "kvn.kvn-cfg"; }).at(0);
    int before = 0;
    for (int round = 1; round <= 4; ++round) {
        EXPECT_EQ(send("signal-kvn-batch-scan count=100"), 0);
        // Waits for one new page in the first round and four in the last, counted from the pages
        // that were on the disk after the restart.
        ASSERT_TRUE(sees(before + round)) << said();
        // The pause grows from 37 to 148 milliseconds, so the kill falls at a different point of
        // the work in each round.
        std::this_thread::sleep_for(std::chrono::milliseconds(37 * round));
        end(SIGKILL);
        before = seen();
        EXPECT_GE(job_row_read(with_extension(".kvn-job").at(0), 600).images, before)
            << "in the list of jobs";
        {
            // The program is dead at this point, so nobody else writes the settings. The block
            // ends before the restart, so the file opened for writing is let go before the program
            // wants it.
            const auto file = kvn_cfg_new(settings.c_str(), LOCK_MODE_WRITE);
            kvn_cfg_id_set_int(file->root, "KvnProperties.KvnStartup", 2); // the last job
            kvn_cfg_write(*file);
        }
        scanner.press("forget"); // it would keep the dead session for half a minute
        start();
        ASSERT_TRUE(ready()) << said();
        EXPECT_GE(pages(), before);
        // There may be more pages on the disk than were seen, so the next round counts on from the
        // disk.
        before = pages();
    }
    EXPECT_EQ(send("signal-exit"), 0);
    EXPECT_EQ(end(), 0);
}

TEST_F(korvane, ends_within_seconds_in_the_middle_of_a_batch)
{
    start_with_a_job();
    EXPECT_EQ(send("signal-kvn-batch-scan count=1000"), 0);
    ASSERT_TRUE(sees(3));
    const auto asked = std::chrono::steady_clock::now();
    send("signal-exit");
    EXPECT_EQ(end(), 0);
    // A batch of 1000 is far from done after three pages. The limit shows that the program breaks
    // it off, and the counts below that the job file and the page list still agree.
    EXPECT_LT(std::chrono::steady_clock::now() - asked, std::chrono::seconds(20));
    const auto job = kvn_cfg_read((capture() / "job/job").c_str());
    ASSERT_TRUE(job);
    EXPECT_EQ(kvn_cfg_id_get_int(job->root, "Job.ImageCount", 0), pages());
    EXPECT_GE(pages(), 3);
}

TEST_F(korvane, comes_to_the_front_when_it_is_started_again)
{
    start();
    // The second program has to end by itself with 0. launch() leaves process alone, so it still
    // names the first one, which then answers the exit command.
    EXPECT_EQ(status_of(launch()), 0);
    EXPECT_EQ(send("signal-exit"), 0);
    EXPECT_EQ(end(), 0);
}

// Each step of theirs is a command of its own.
TEST_F(korvane, waits_for_a_slow_script_that_adds_pages_and_not_for_a_dead_one)
{
    start_with_a_job();
    std::ofstream(folder / "page.pgm") << "P5 2 2 255 aaaa";
    // Puts helpers in front of the script: step sends one command about pages, and put hands over
    // the picture. The result is that of the whole script, so "! step begin" demands that a second
    // begin is refused while the first is still open.
    const auto run = [this](const std::string &script) {
        return process_run({"sh", "-c",
                            "PATH='" + bin_path() +
                                "':$PATH\n"
                                "remote='kvn-remote send-to-kvn'\n"
                                "step() { $remote \"signal-img-mng-$1\"; }\n"
                                "put() { step 'put-data typ=3&format=2&action=2&file=" +
                                (folder / "page.pgm") + "'; }\n" + script})
            .ok();
    };
    // For longer than a dead one is waited for. One step has a session of its own, as programs like to do it.
    EXPECT_TRUE(run("setsid -w sh -c \"$remote signal-img-mng-begin; exit $?\" && sleep 4 && "
                    "timeout 90 $remote signal-img-mng-new-image && said=$(put) && sleep 4 && "
                    "! step begin && step commit | cat"));
    EXPECT_EQ(pages(), 1);
    // The shell kills itself after it has put a page and before it commits. The page must not
    // stay: one was there, the scan below adds one, and the count is 2.
    EXPECT_FALSE(run("step begin && step new-image && put && kill -9 $$"));
    EXPECT_TRUE(says("Status >A script has ended"));
    EXPECT_EQ(send("signal-kvn-single-scan"), 0);
    EXPECT_EQ(pages(), 2);
}
