/*
 * Takes fourteen jobs in random order through scan, ask, command file and run, kills some runs
 * half-way, and checks after each step that no job has harmed the finished files of another name.
 * The state of a job says what its next turn does, and a run that was killed stays WRITTEN, so the
 * same command file is run again. The map done holds what each name should have on disk: end
 * brings it up to date, while check_others and check_earlier compare the disk with it. A second
 * test has the program that makes a document kill the finalizer, and then asks for the job anew.
 */
#include "commands/user_talk.h"
#include "finalize/finalize_cmd_file.h"
#include "finalize/finalize_create_job_file.h"
#include "finalize/finalize_exec.h"
#include "finalize/finalize_hidden.h"
#include "finalize/finalize_job.h"
#include "finalize/finalize_maker.h"
#include "finalize/start_exec.h"
#include "foundation/clv_dir.h"

#include <csignal>
#include <random>
#include <sys/wait.h>
#include <thread>

namespace
{

using file_texts = std::map<std::string, std::string>;

// What the test knows of a job between its turns. The texts are whole file contents by full path,
// so a comparison finds a file that is half written as well as one that has been replaced.
struct named_job {
    std::string id, name, capture;
    const char *out = "out"; // where it finalizes to, however that is spelled
    bool is_shared = false;  // into a folder that others use, too, for files of the same names
    enum { IDLE, ASKED, WRITTEN } state = IDLE; // WRITTEN: its command file
    file_texts pages = {};
    file_texts wanted = {};  // what it is to make
    file_texts earlier = {}; // of this name, when one was asked
    bool deletes = false, is_deleted = false;

    // The parity of the last character is that of the digit, so 101 is read and 102 is not. Both
    // jobs called Box are kept out, 107 too, so that the two make jpg files of the same names.
    bool is_read() const { return name != "Box" && id.back() % 2 != 0; } // its texts, by a program
};

// Jobs whose names lie in one another's folders, each with pages of its own. KVN_OUT: a folder for the
// finished files, on a disk that keeps no marks, say (mount -t ramfs).
class jobs_beside : public finalize_job
{
protected:
    jobs_beside()
    {
        if (const char *const disk = getenv("KVN_OUT")) {
            std::filesystem::remove_all(disk + std::string("/finished"));
            std::filesystem::create_directory(disk + std::string("/finished"));
            std::filesystem::create_directory_symlink(disk + std::string("/finished"), home / "finished");
        }
        // With KVN_OUT the name is there already as a link to a folder, which create_directory
        // accepts without an error, so this line serves both cases.
        std::filesystem::create_directory(home / "finished");
        std::filesystem::create_directory_symlink(home / "finished", home / "out");
        user_talk_set({.message = [](const char *) {}, .ask = [](const char *, bool) { return true; }});
        // Half of the jobs have their files made by a program that writes into them bit by bit.
        home.file("tesseract",
                  "#!/bin/sh\nhead -c 300 \"$1\" >\"$2.pdf\"\ntail -c +301 \"$1\" >>\"$2.pdf\"\n");
        // The script is found by its name through PATH, which needs the right to execute it. Its
        // folder goes in front, so that it is taken before an installed program of that name. The
        // two pieces it writes, bytes 1 to 300 and the rest from 301, add up to the input again,
        // so a finished pdf can be compared with the page itself.
        std::filesystem::permissions(home / "tesseract", std::filesystem::perms::all);
        setenv("PATH", (home.path() + ":" + getenv("PATH")).c_str(), 1);
        constexpr struct {
            const char *name, *out = "out";
            bool is_shared = false;
        } JOBS[] = {{"A"},
                    {"A/1", "finished"},
                    {"A/1/x"},
                    {"A/2", "out/../out"},
                    {"B"},
                    {"B 1"},
                    {"Box"},
                    {"Box"},
                    {"Box/2024"},
                    {"Box/2025"},
                    {"Post", "out", true},
                    {"Bills", "out", true},
                    {"Letters", "finished", true},
                    {"Orders", "finished", true}};
        for (const auto &[name, its_out, is_shared] : JOBS) {
            // The ids run from 100 to 113 in the order of the table, and the test picks jobs by
            // their place in it. A new row in the middle would shift the parity that is_read looks
            // at and the constants BILLS and ORDERS.
            const std::string id = std::to_string(100 + jobs.size());
            jobs.push_back({.id = id,
                            .name = name,
                            .capture = home / ("c" + id),
                            .out = its_out,
                            .is_shared = is_shared});
            prepare(jobs.back());
        }
    }

    // Builds the template in the fixture's folder and copies it into the capture folder of the
    // job. The copy does not overwrite, so it fails on a template that is there already: this is
    // for a new job, or for one that has just been deleted with its folder.
    void prepare(const named_job &job)
    {
        if (job.is_shared)
            paths.text[JOB_IMAGE_PATH] = home / (job.out + std::string("/In"));
        activate({job.is_read() ? "tesseract" : "image"});
        format(job.is_read() ? "tesseract" : "image").name =
            job.is_shared ? "%04d(page_number)" : "%s(job_name)-%04d(page_number)";
        build();
        // The fixture is shared by the jobs, so the path of a shared folder must not stay behind
        // for the next job that is prepared.
        paths = {};
        for (const char *directory : {"images/0000", "info/0000", "log"})
            std::filesystem::create_directories(job.capture + "/" + directory);
        std::filesystem::create_directory(job.capture + "/job");
        std::filesystem::copy(folder.path(), job.capture + "/job/default",
                              std::filesystem::copy_options::recursive);
        home.file("c" + job.id + "/job/job-dir-info",
                  "group \"JobDirInfo\" { string ActiveTemplate \"default\" }");
        home.file("c" + job.id + "/job/default/job-index", "group \"NameVariables\" { string job_name \"" +
                                                               job.name + "\" string finalize_path \"" +
                                                               home / job.out + "\" }");
        home.file(job.id + ".kvn-job", "version 1\nstring JOB_PATH = \"" + job.capture + "\"\n");
    }

    // Replaces the pages of a job and notes what should come of them. For job 101, named A/1, page
    // 1 is wanted as out/A/1/A/1-0001.pdf, which lies inside the folder of job A; for Bills it is
    // out/In/0001.pdf, the same name that Orders makes.
    void scan(named_job &job, int pages)
    {
        const std::string list_file = job.capture + "/file-list";
        std::filesystem::remove(list_file);
        const auto list = file_list_create(list_file.c_str(), sizeof(img_list_head), sizeof(img_list_entry));
        file_list_set_head_data(*list, img_list_data(img_list_head{}));
        file_list_begin(*list);
        job.wanted.clear();
        job.pages.clear();
        for (int page = 1; page <= pages; ++page) {
            const std::string file = job.capture + "/images/" + id_of(page);
            write_jpeg(file, {.width = 30, .height = 20});
            // The number behind the picture makes each page unlike those of other jobs and of
            // earlier scans, so equal texts mean that it is the very same page.
            std::ofstream(file, std::ios::app) << job.id << ' ' << ++scanned;
            home.file("c" + job.id + "/info/" + id_of(page), "version=2\nstring format \"jpg\"\n");
            add_page(*list, id_of(page), IMAGE_PRESENT | INFO_PRESENT);
            const std::string name = (job.is_shared ? "In/" : job.name + "/" + job.name + "-") +
                                     clv_strdup_printf("%04d.", page) + (job.is_read() ? "pdf" : "jpg");
            job.wanted[home / ("out/" + name)] = job.pages[file] = read_text(file);
        }
        file_list_commit(*list);
    }

    // Files a request with the given answers and moves its marker on, as far as the state ASKED. A
    // request that is not queued leaves the job IDLE, and its next turn scans it again.
    void ask(named_job &job, finalize_answer answer, bool deletes_job, bool no_checks)
    {
        job.earlier = done[job.name];
        finalize_talk talk;
        talk.directories_exist = [&](const std::vector<std::string> &,
                                     const std::vector<std::string> &earlier, bool) {
            // Files that the question calls earlier ones of this job must not be known as those of
            // another name, since the answer may let them be deleted.
            for (const auto &[others, theirs] : done)
                for (const std::string &file : earlier)
                    EXPECT_TRUE(others == job.name || !theirs.contains(file)) << file << " is of " << others;
            return answer;
        };
        talk.files_exist = [](const std::vector<std::string> &, bool stay) {
            return stay ? ANSWER_CANCEL : ANSWER_OVERWRITE;
        };
        finalize_talk_set(talk);
        finalize_job_request request;
        const std::string file = home / (job.id + ".kvn-job");
        if ((deletes_job ? clv_finalize_delete_job(file.c_str(), 0)
                         : clv_finalize_job(file.c_str(), 0, no_checks)) != FINALIZE_JOB_QUEUED)
            return;
        // Read while the marker is still MARKER_NEW, as the change below moves it on. Whether the
        // old files are to go follows from the answer and the checks, so end takes it from the
        // request and does not work it out.
        finalize_request_read(finalize_marker_file(job.id, MARKER_NEW), job.id, request);
        job.deletes = request.del_dst_dir;
        job.is_deleted = deletes_job;
        finalize_marker_change(job.id, MARKER_NEW, MARKER_JOB);
        job.state = named_job::ASKED;
    }

    // False: it was killed.
    bool execute(const named_job &job, int microseconds, bool &has_ended_well) const
    {
        const pid_t queue = start_exec(finalize_marker_file(job.id, MARKER_JOB));
        // Zero lets the run come to its end. If it has ended before the signal, the process still
        // waits to be collected, so the signal hits no other one and waitpid reports the true
        // exit.
        if (microseconds) {
            g_usleep(static_cast<gulong>(microseconds));
            kill(queue, SIGKILL);
        }
        int status = 0;
        waitpid(queue, &status, 0);
        has_ended_well = WIFEXITED(status) && WEXITSTATUS(status) == 0;
        return WIFEXITED(status);
    }

    // `had_ended`: before this run. Whatever has become of its files since is not its doing.
    void end(named_job &job, bool well, bool had_ended = false)
    {
        // Taken before the next line changes well: a deleted job is gone even if an earlier run
        // had already ended it, and then its pages need not be there.
        const bool has_gone = job.is_deleted && well;
        well = well && !had_ended;
        file_texts &now = done[job.name];
        if (well) {
            for (const auto &[file, text] : job.wanted) {
                EXPECT_TRUE(read_text(file) == text) << file;
                now[file] = text;
            }
            // With four files from the last time and two wanted now, 0003 and 0004 must be gone or
            // hold another text. This is looked at before finalize_give_up, which may bring back
            // what was set aside.
            for (const auto &[file, text] : job.deletes ? job.earlier : file_texts())
                EXPECT_TRUE(job.wanted.contains(file) || read_text(file) != text)
                    << file << " is still there";
        }
        finalize_give_up(job.id, job.capture);      // as the next request does: what was set aside is back
        for (const auto &[file, text] : job.wanted) // some are finished when it has failed
            if (read_text(file) == text && finalize_maker_name(file) == job.name)
                now[file] = text;
        // What has been deleted or replaced on disk is no longer expected, or check_others would
        // miss it at the next turn of another job.
        std::erase_if(now, [](const auto &each) { return read_text(each.first) != each.second; });
        for (const auto &[file, text] : job.pages)
            EXPECT_TRUE(has_gone || read_text(file) == text) << "page " << file;
        finalize_marker_remove(job.id);
        // The capture folder went with the job, so it is set up again for the next scan.
        if (has_gone)
            prepare(job);
        job.state = named_job::IDLE;
    }

    // What belongs to other names than this one is as it was, but for those that are at work.
    void check_others(const std::string &name) const
    {
        for (const auto &[others, theirs] : done) {
            // A killed run may have left files of its name set aside until it is run again or
            // given up, so these names are passed over while they are WRITTEN.
            const bool is_at_work = std::ranges::any_of(jobs, [&others](const named_job &job) {
                return job.name == others && job.state == named_job::WRITTEN;
            });
            if (others == name || is_at_work)
                continue;
            for (const auto &[file, text] : theirs)
                ASSERT_TRUE(read_text(file) == text) << name << " has changed " << file << " of " << others;
        }
    }

    // Cut off or failed, it has lost nothing of what was there: that went only when all that is new was
    // there.
    void check_earlier(const named_job &job)
    {
        if (job.name == "Box") // the other one may have taken it away
            return;
        // Once the new files are complete the old ones may go, so there is nothing left to
        // compare. Until then an old file must hold its old text, or the new one if the same name
        // is wanted again.
        if (std::ranges::all_of(job.wanted,
                                [](const auto &each) { return read_text(each.first) == each.second; }))
            return;
        for (const auto &[file, text] : done[job.name]) {
            const auto wanted = job.wanted.find(file);
            const std::string now = read_text(file);
            ASSERT_TRUE(now == text || (wanted != job.wanted.end() && now == wanted->second)) << file;
        }
    }

    // Filled by the constructor and not added to afterwards, as the tests keep references and
    // pointers to its elements.
    std::vector<named_job> jobs;
    std::map<std::string, file_texts> done; // by the names of the jobs
    int scanned = 0;
};

} // namespace

// KVN_STEPS=2000 for a long run, each time a different one, in which two jobs also work at once, often those
// whose programs make files of the same names.
TEST_F(jobs_beside, take_only_what_is_their_own_whatever_is_answered_and_killed)
{
    // Without KVN_STEPS the seed is fixed, so a failure comes again in the same way. With it the
    // seed is random and is shown with a failure by the trace.
    const char *const wanted = getenv("KVN_STEPS");
    const unsigned seed = wanted ? std::random_device()() : 1;
    SCOPED_TRACE("seed " + std::to_string(seed));
    std::mt19937 random(seed);
    const auto below = [&random](int end) { return static_cast<int>(random() % static_cast<unsigned>(end)); };
    constexpr int BILLS = 11, ORDERS = 13;
    int ended_well = 0;
    for (int step = wanted ? atoi(wanted) : 100; step > 0 && !HasFailure(); --step) {
        const bool meet = wanted && below(2);
        named_job &job =
            *std::next(jobs.begin(), meet ? below(2) ? BILLS : ORDERS : below(static_cast<int>(jobs.size())));
        if (job.state == named_job::IDLE) {
            scan(job, 1 + below(4));
            global_prop.no_ask = below(4) == 0; // as on a workplace without an operator
            ask(job, static_cast<finalize_answer>(below(ANSWER_EDIT)), job.name != "Box" && below(3) == 0,
                below(4) == 0);
        } else if (job.state == named_job::ASKED) {
            // Set before the command file is made, because end puts the job back to IDLE when that
            // fails.
            job.state = named_job::WRITTEN;
            if (finalize_create_job_file(job.id.c_str()) != 0)
                end(job, false);
        } else {
            // Another workplace may be at work, too.
            std::vector<named_job *> together = {&job};
            const auto other = std::ranges::find_if(jobs, [&job](const named_job &each) {
                return each.state == named_job::WRITTEN && each.name != job.name;
            });
            if (wanted && other != jobs.end())
                together.push_back(&*other);
            struct run {
                bool had_ended, well = false, is_through = false;
            };
            std::vector<run> runs;
            {
                std::vector<std::jthread> threads;
                // Both entries are made before a thread starts: a later push_back could move the
                // elements that the threads refer to. The question must also come before the run,
                // which would change its answer.
                for (named_job *each : together)
                    runs.push_back({finalize_exec_has_ended(each->id.c_str())});
                // The time is drawn here, by the main thread, as the generator is not made for use
                // by two. About half of the runs get 0 and come to their end, the others up to
                // 24,999 microseconds. The jthreads are joined where the block closes, so the
                // results below are complete.
                for (size_t at = 0; at < together.size(); ++at)
                    threads.emplace_back([this, &run = runs[at], each = together[at],
                                          microseconds = below(2) * below(25'000)] {
                        run.is_through = execute(*each, microseconds, run.well);
                    });
            }
            for (size_t at = 0; at < together.size(); ++at) {
                const auto &[had_ended, well, is_through] = runs[at];
                if (!well && !had_ended)
                    check_earlier(*together[at]);
                if (is_through) {
                    ended_well += well;
                    // A run that came to its end is settled here, whether it did well or not.
                    end(*together[at], well, had_ended);
                } else if (!had_ended && !together[at]->is_deleted &&
                           below(4) == 0) { // the user thinks better of it
                    // Not for a job that is to be deleted: end then insists on unchanged pages,
                    // and the killed run may have begun to remove them.
                    finalize_give_up(together[at]->id, together[at]->capture);
                    check_earlier(*together[at]);
                    end(*together[at], false);
                }
            }
        }
        check_others(job.name);
    }
    // Keeps the test from passing when hardly a run succeeds and the comparisons have little to
    // look at.
    EXPECT_GT(ended_well, 2);
}

// Its program was killed with it while a document of the last run stood aside.
TEST_F(jobs_beside, one_that_was_killed_can_be_asked_for_anew)
{
    named_job &job = jobs[1];
    ASSERT_TRUE(job.is_read());
    const std::string works = read_text(home / "tesseract");
    bool has_ended_well = false;
    // Writing into the script that is there keeps its right to be executed. The marker is removed
    // without finalize_give_up, so what the killed run has set aside is left for the next request
    // to deal with.
    const auto finalize_again = [&](bool is_killed) {
        scan(job, 1);
        std::ofstream(home / "tesseract")
            << (is_killed ? "#!/bin/sh\necho half >\"$2.pdf\"\nkill -9 $PPID\n" : works);
        ask(job, ANSWER_OVERWRITE, false, false);
        ASSERT_EQ(job.state, named_job::ASKED);
        ASSERT_EQ(finalize_create_job_file(job.id.c_str()), 0) << read_text(job.capture + "/log/create.log");
        ASSERT_EQ(execute(job, 0, has_ended_well), !is_killed);
        finalize_marker_remove(job.id);
    };
    // The first run leaves a document, the second is killed while replacing it, and the third must
    // succeed in spite of what lies about.
    for (const bool is_killed : {false, true, false})
        ASSERT_NO_FATAL_FAILURE(finalize_again(is_killed));
    EXPECT_TRUE(has_ended_well);
    for (const auto &[file, text] : job.wanted) {
        EXPECT_TRUE(read_text(file) == text);
        // One page makes one file, so a second entry would be a half-written document or one that
        // was set aside.
        EXPECT_EQ(dir_list(std::filesystem::path(file).parent_path().c_str()).size(), 1)
            << "something is left";
    }
}
