#include "finalize/finalize_create_job_file.h"
#include "finalize/finalize_exec.h"
#include "finalize/finalize_job.h"
#include "foundation/clv_dir.h"

#include <csignal>
#include <fcntl.h>
#include <random>
#include <spawn.h>
#include <sys/wait.h>

extern char **environ;

namespace
{

using file_texts = std::map<std::string, std::string>;

struct named_job {
    std::string id, name, capture;
    enum { IDLE, ASKED, WRITTEN } state = IDLE; // WRITTEN: its command file
    file_texts wanted = {};                     // what it is to make
    file_texts earlier = {};                    // of this name, when one was asked
    bool deletes = false;
};

// Jobs whose names lie in one another's folders, each with pages of its own.
class jobs_beside : public finalize_job
{
protected:
    jobs_beside()
    {
        activate({"image"});
        build();
        for (const char *name :
             {"A", "A/1", "A/1/x", "A/2", "B", "B 1", "Box", "Box", "Box/2024", "Box/2025"}) {
            const std::string id = std::to_string(100 + jobs.size()), capture = home / ("c" + id);
            for (const char *directory : {"images/0000", "info/0000", "log"})
                std::filesystem::create_directories(capture + "/" + directory);
            std::filesystem::create_directory(capture + "/job");
            std::filesystem::copy(folder.path(), capture + "/job/default",
                                  std::filesystem::copy_options::recursive);
            home.file("c" + id + "/job/job-dir-info",
                      "group \"JobDirInfo\" { string ActiveTemplate \"default\" }");
            home.file("c" + id + "/job/default/job-index",
                      std::string("group \"NameVariables\" { string job_name \"") + name +
                          "\" string finalize_path \"" + home / "out" + "\" }");
            home.file(id + ".kvn-job", "version 1\nstring JOB_PATH = \"" + capture + "\"\n");
            jobs.push_back({.id = id, .name = name, .capture = capture});
        }
    }

    void scan(named_job &job, int pages)
    {
        const std::string list_file = job.capture + "/file-list";
        std::filesystem::remove(list_file);
        const auto list = file_list_create(list_file.c_str(), sizeof(img_list_head), sizeof(img_list_entry));
        file_list_set_head_data(*list, img_list_data(img_list_head{}));
        file_list_begin(*list);
        job.wanted.clear();
        for (int page = 1; page <= pages; ++page) {
            const std::string file = job.capture + "/images/" + id_of(page);
            write_jpeg(file, {.width = 30, .height = 20});
            std::ofstream(file, std::ios::app) << job.id << ' ' << ++scanned;
            home.file("c" + job.id + "/info/" + id_of(page), "version=2\nstring format \"jpg\"\n");
            add_page(*list, id_of(page), IMAGE_PRESENT | INFO_PRESENT);
            const std::string name = job.name + clv_strdup_printf("-%04d.jpg", page);
            job.wanted[home / ("out/" + job.name + "/" + name)] = read_text(file);
        }
        file_list_commit(*list);
    }

    void ask(named_job &job, finalize_answer answer)
    {
        job.earlier = done[job.name];
        finalize_talk talk;
        talk.directories_exist = [&](const std::vector<std::string> &,
                                     const std::vector<std::string> &earlier) {
            for (const auto &[others, theirs] : done)
                for (const std::string &file : earlier)
                    EXPECT_TRUE(others == job.name || !theirs.contains(file)) << file << " is of " << others;
            return answer;
        };
        finalize_talk_set(talk);
        finalize_job_request request;
        if (clv_finalize_job((home / (job.id + ".kvn-job")).c_str(), 0, false) != FINALIZE_JOB_QUEUED)
            return;
        finalize_request_read(finalize_marker_file(job.id, MARKER_NEW), job.id, request);
        job.deletes = request.del_dst_dir;
        finalize_marker_change(job.id, MARKER_NEW, MARKER_JOB);
        job.state = named_job::ASKED;
    }

    // False: it was killed.
    bool execute(const named_job &job, int microseconds, bool &has_ended_well) const
    {
        std::string program = FINALIZE_EXEC, request = finalize_marker_file(job.id, MARKER_JOB);
        char *arguments[] = {program.data(), request.data(), nullptr};
        posix_spawn_file_actions_t silent;
        posix_spawn_file_actions_init(&silent);
        posix_spawn_file_actions_addopen(&silent, 1, "/dev/null", O_WRONLY, 0);
        pid_t queue = 0;
        EXPECT_EQ(posix_spawn(&queue, program.c_str(), &silent, nullptr, arguments, environ), 0);
        posix_spawn_file_actions_destroy(&silent);
        if (microseconds) {
            g_usleep(static_cast<gulong>(microseconds));
            kill(queue, SIGKILL);
        }
        int status = 0;
        waitpid(queue, &status, 0);
        has_ended_well = WIFEXITED(status) && WEXITSTATUS(status) == 0;
        return WIFEXITED(status);
    }

    void end(named_job &job, bool well)
    {
        file_texts &now = done[job.name];
        if (well) {
            for (const auto &[file, text] : job.wanted) {
                EXPECT_TRUE(read_text(file) == text) << file;
                now[file] = text;
            }
            for (const auto &[file, text] : job.deletes ? job.earlier : file_texts())
                EXPECT_TRUE(job.wanted.contains(file) || read_text(file) != text)
                    << file << " is still there";
        }
        std::erase_if(now, [](const auto &each) { return !std::filesystem::exists(each.first); });
        for (auto &[file, text] : now)
            text = read_text(file);
        finalize_marker_remove(job.id);
        for (const std::string &name : dir_list(job.capture.c_str()))
            if (name.starts_with("finalize.job"))
                std::filesystem::remove(job.capture + "/" + name);
        job.state = named_job::IDLE;
    }

    // What belongs to other names than this one is as it was, but for those that are at work.
    void check_others(const std::string &name) const
    {
        for (const auto &[others, theirs] : done) {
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
        const auto of_this_name = [&job](const named_job &each) {
            return each.name == job.name && each.state == named_job::WRITTEN;
        };
        if (std::ranges::count_if(jobs, of_this_name) > 1) // the other one may have taken it away
            return;
        if (std::ranges::all_of(job.wanted,
                                [](const auto &each) { return read_text(each.first) == each.second; }))
            return;
        for (const auto &[file, text] : done[job.name]) {
            const std::string now = read_text(file);
            const auto wanted = job.wanted.find(file);
            ASSERT_TRUE(now == text || (wanted != job.wanted.end() && now == wanted->second)) << file;
        }
    }

    std::vector<named_job> jobs;
    std::map<std::string, file_texts> done; // by the names of the jobs
    int scanned = 0;
};

} // namespace

// KVN_STEPS=2000 for a long run.
TEST_F(jobs_beside, take_only_what_is_their_own_whatever_is_answered_and_killed)
{
    const char *const wanted = getenv("KVN_STEPS");
    const unsigned seed = std::random_device()();
    SCOPED_TRACE("seed " + std::to_string(seed));
    std::mt19937 random(seed);
    const auto below = [&random](int end) { return static_cast<int>(random() % static_cast<unsigned>(end)); };
    int ended_well = 0;
    for (int step = wanted ? atoi(wanted) : 100; step > 0 && !HasFailure(); --step) {
        named_job &job = jobs[static_cast<size_t>(below(static_cast<int>(jobs.size())))];
        if (job.state == named_job::IDLE) {
            scan(job, 1 + below(4));
            ask(job, static_cast<finalize_answer>(below(ANSWER_EDIT)));
        } else if (job.state == named_job::ASKED) {
            job.state = named_job::WRITTEN;
            if (finalize_create_job_file(job.id.c_str()) != 0)
                end(job, false);
        } else {
            // Killed behind its end, it has nothing more to do, whatever has become of its files since.
            const bool had_ended = finalize_exec_has_ended(job.id.c_str());
            bool well = false;
            const bool is_through = execute(job, below(2) * below(25'000), well);
            if (!well && !had_ended)
                check_earlier(job);
            if (is_through) {
                ended_well += well;
                end(job, well && !had_ended);
            }
        }
        check_others(job.name);
    }
    EXPECT_GT(ended_well, 5);
}
