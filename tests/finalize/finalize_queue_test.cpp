/*
 * Runs real finalize queues on a temporary home and checks how requests move between their states.
 * A test writes requests with job(), builds a queue that finds them, and serves the main loop
 * until a row has the expected status. Row, marker file and command file are then compared, since
 * the marker is what other queues and later programs see. Several queues in one test stand for
 * several programs: they share the main context, so waiting for one serves the others too.
 * Variables that a callback writes to are declared before the queue, so that they outlive it.
 */
#include "disk_without_locks.h"
#include "finalize_home.h"

#include "finalize/finalize_account.h"
#include "finalize/finalize_cmd_file.h"
#include "finalize/finalize_hidden.h"
#include "finalize/finalize_job_request.h"
#include "platform/power.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

// Sleeps for 100 s, longer than the 60 s of wait_for(), so the job cannot end by itself while a
// test waits for another status.
constexpr char LONG_JOB[] = "callext dstfile=\"@/never\" prg=\"/bin/sleep\" par=\"100\";";

class finalize_queues : public finalize_home
{
protected:
    // Gives each row as "id:rank:status", so one comparison covers order, rank and status;
    // "2:1:32" is job 2 with rank 1 and status 32.
    static std::vector<std::string> ids(const finalize_queue &queue)
    {
        std::vector<std::string> all;
        for (const finalize_row &row : queue.rows())
            all.push_back(row.job_id + ":" + std::to_string(row.rank) + ":" + std::to_string(row.status));
        return all;
    }
};

} // namespace

TEST_F(finalize_queues, a_request_ends_as_ready_and_its_command_file_in_the_logs)
{
    // The comment between the arguments is skipped, and strings that follow each other are joined
    // even across a line break, so the file holds "xy".
    job("1700000001", "text_file \"@/o/a\" /* c */ \"x\"\n\"y\" info \"z\"");
    finalize_queue queue;
    ASSERT_TRUE(wait_for(queue, "1700000001", FINALIZE_STATUS_READY))
        << read_text(home / "1700000001/c/log/exec.log");
    EXPECT_EQ(read_text(home / "o/a"), "xy");
    EXPECT_EQ(finalize_get_status("1700000001"), FINALIZE_STATUS_READY);
    EXPECT_EQ(finalize_active("1700000001"), 0);
    // The command file moves to the logs when the job is ready. Left in its old place it would
    // look like work still to be done.
    EXPECT_TRUE(exists("1700000001/c/log/finalize.job"));
    EXPECT_FALSE(exists("1700000001/c/finalize.job"));
}

TEST_F(finalize_queues, a_command_file_of_another_version_ends_as_error)
{
    // The 2 is written as the file's version, which the queue must refuse before it runs any
    // command.
    job("1", "info \"z\"", 2);
    bool is_shown = false;
    finalize_queue queue({.failed = [&] { is_shown = true; }});
    ASSERT_TRUE(wait_for(queue, "1", FINALIZE_STATUS_ERROR));
    // The failure has to show in three places: the callback, the marker for other programs, and
    // the log with its error number.
    EXPECT_TRUE(is_shown && exists("finalize/1.finalize-error"));
    EXPECT_THAT(read_text(queue.get_log_file("1")), HasSubstr("ERROR(19) ERROR: Invalid finalize job file"));
}

TEST_F(finalize_queues, requests_run_one_after_the_other)
{
    for (const char *id : {"1", "2", "3"})
        job(id, "callext dstfile=\"@/out\" no_dst_check=1 check_len=0 prg=\"/bin/sh\" par=\"@/job.sh\";");
    // Fails where two run at once.
    home.file("job.sh", "mkdir " + home / "busy" + " && sleep 0.1 && rmdir " + home / "busy");
    finalize_queue queue;
    for (const char *id : {"1", "2", "3"})
        EXPECT_TRUE(wait_for(queue, id, FINALIZE_STATUS_READY))
            << read_text(home / (std::string(id) + "/c/log/exec.log"));
}

TEST_F(finalize_queues, a_job_pauses_goes_on_and_is_aborted)
{
    job("1", LONG_JOB);
    job("2", LONG_JOB);
    finalize_queue queue;
    // The ids are read from the rows, so the test does not depend on which of the two jobs comes
    // first. They are copies, as the rows change later.
    const std::string first = queue.rows()[0].job_id, second = queue.rows()[1].job_id;
    ASSERT_TRUE(wait_for(queue, first, FINALIZE_STATUS_RUNNING));
    queue.remove(first); // refused
    queue.pause(first);
    ASSERT_TRUE(wait_for(queue, first, FINALIZE_STATUS_PAUSE));
    EXPECT_TRUE(exists("finalize/" + first + ".finalize-pause"));
    EXPECT_TRUE(exists(first + "/c/finalize.job")); // to go on with

    // The paused job gives up its turn, so the second one starts without being asked to.
    ASSERT_TRUE(wait_for(queue, second, FINALIZE_STATUS_RUNNING));
    queue.set_start_auto(false);
    queue.start(first); // waits, and then starts all the same
    EXPECT_EQ(queue.find(first)->status, FINALIZE_STATUS_WAIT);
    // The second job is running and holds rank 1, so the first lines up behind it with rank 2.
    EXPECT_EQ(queue.find(first)->rank, 2);
    queue.abort(second);
    ASSERT_TRUE(wait_for(queue, second, FINALIZE_STATUS_ABORTED));
    // Only the queue's own row still says that the job was aborted; to finalize_get_status() it
    // has no status any more, and its command file is gone.
    EXPECT_EQ(finalize_get_status(second), FINALIZE_STATUS_NONE);
    EXPECT_FALSE(exists(second + "/c/finalize.job"));

    // Automatic starting is off, but start() was called for this job, and that request outlasts
    // the wait.
    ASSERT_TRUE(wait_for(queue, first, FINALIZE_STATUS_RUNNING));
    queue.abort(first);
    ASSERT_TRUE(wait_for(queue, first, FINALIZE_STATUS_ABORTED));
    queue.clear();
    EXPECT_TRUE(queue.rows().empty());
}

TEST_F(finalize_queues, a_program_that_ends_leaves_its_job_to_the_next)
{
    job("1", LONG_JOB);
    const auto begin = std::chrono::steady_clock::now();
    {
        // The block ends both queues while the job still runs, as when the program is closed.
        finalize_queue queue;
        ASSERT_TRUE(wait_for(queue, "1", FINALIZE_STATUS_RUNNING));
        std::string said;
        // The first queue already has the turn, so this one may only watch and must say so.
        finalize_queue other({.message = [&](const char *text, bool) { said = text; }}); // one works
        EXPECT_FALSE(other.works());
        EXPECT_THAT(said, HasSubstr("Another program"));
    }
    // Ending the queue must stop the running program and not wait for its 100 s of sleep. The job
    // keeps its marker as a running job, by which the next queue finds it and starts it again.
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(10));
    EXPECT_TRUE(exists("finalize/1.finalize-job"));
    finalize_queue next;
    EXPECT_TRUE(wait_for(next, "1", FINALIZE_STATUS_RUNNING));
}

TEST_F(finalize_queues, who_gave_a_job_to_the_queue_of_another_program_sees_what_has_become_of_it)
{
    job("1", "info \"z\"");
    job("2", "info \"z\"", 2);
    // The queue that is built first gets the turn to work; the other one learns the results
    // without running anything.
    finalize_queue queue, other;
    ASSERT_TRUE(wait_for(queue, "1", FINALIZE_STATUS_READY) && wait_for(queue, "2", FINALIZE_STATUS_ERROR));
    EXPECT_TRUE(wait_for(other, "1", FINALIZE_STATUS_READY) && wait_for(other, "2", FINALIZE_STATUS_ERROR));
    EXPECT_THAT(read_text(other.get_log_file("2")), HasSubstr("Invalid finalize job file"));
    other.clear(); // is for the one that works
    // A queue that only watches must not clear away the jobs of the one that works, so both rows
    // stay.
    EXPECT_EQ(other.rows().size(), 2);
}

TEST_F(finalize_queues, the_markers_say_more_than_a_list_that_was_not_written_any_more)
{
    job("1", "info \"z\"");
    {
        // This queue has to be gone before its list is edited below.
        finalize_queue queue;
        ASSERT_TRUE(wait_for(queue, "1", FINALIZE_STATUS_READY));
    }
    std::string list = read_text(home / "finalize/job-list");
    // The list now claims status 1 for a job whose marker says ready, as if the program had
    // stopped before writing it again. A text that is not found would make replace() throw, so the
    // test cannot pass without the change.
    list.replace(list.find("int Status 4"), 12, "int Status 1");
    home.file("finalize/job-list", list);
    std::string request = read_text(home / "finalize/1.finalize-ready");
    // The search starts at JobId, so only the id is changed and not an earlier "1". The result is
    // a valid request for job 2, stored under a pause marker.
    request.replace(request.find("\"1\"", request.find("JobId")), 3, "\"2\"");
    home.file("finalize/2.finalize-pause", request);
    // Without its ending this name leaves only ".", which is no usable job id and must not get a
    // row.
    home.file("finalize/..finalize-new", "");
    finalize_queue queue;
    // The markers win: job 1 is ready with status 4 and no rank, and job 2, which the list did not
    // know, is paused with status 32.
    EXPECT_THAT(ids(queue), ElementsAre("1:0:4", "2:1:32"));
    std::filesystem::rename(home / "finalize/1.finalize-ready", home / "finalize/1.finalize-modified");
    queue.update();
    EXPECT_EQ(queue.find("1")->status, FINALIZE_STATUS_MODIFIED);
}

TEST_F(finalize_queues, a_request_that_cannot_be_read_ends_as_error)
{
    home.file("finalize/1.finalize-new", "group {");
    // This one can be parsed, but its values do not fit: the JobId is a path that differs from the
    // file's name, and the users are empty. The row and the error marker go by the name of the
    // file, so the user still sees job 2 fail.
    home.file("finalize/2.finalize-new",
              "group \"FinalizeJob\" { string JobId \"../1\" string JobCapturePath \"/\" "
              "string KvnJobFile \"\" int DeleteJob 2 string FinalizeUser \"\" "
              "string KvnFinalizeUser \"\" }");
    finalize_queue queue;
    EXPECT_TRUE(wait_for(queue, "1", FINALIZE_STATUS_ERROR) && wait_for(queue, "2", FINALIZE_STATUS_ERROR));
    EXPECT_TRUE(exists("finalize/2.finalize-error"));
}

TEST_F(finalize_queues, what_a_job_leaves_goes_with_it)
{
    job("1", "info \"z\"");
    job("2", "info \"z\"");
    // Besides the directories of the two jobs there are a leftover of an earlier removal and
    // "job", which belongs to no request in the queue.
    for (const char *directory : {"tmp/1/info", "tmp/2/info", "tmp/.3-1.removed/info", "tmp/job"}) {
        std::filesystem::create_directories(home / directory);
        home.file(std::string(directory) + "/0001", "x");
    }
    finalize_queue queue;
    ASSERT_TRUE(wait_for(queue, "1", FINALIZE_STATUS_READY) && wait_for(queue, "2", FINALIZE_STATUS_READY));
    queue.remove("1");
    queue.clear();
    // Both directories must be gone from their names at once. The leftover may take longer, so the
    // next check serves the main loop until it has vanished too.
    EXPECT_FALSE(exists("tmp/1") || exists("tmp/2"));
    const auto left = [this] { return std::distance(std::filesystem::directory_iterator(home / "tmp"), {}); };
    EXPECT_TRUE(wait_for([&] { return left() == 2; })) << "all but job and job-list-undo";
    EXPECT_TRUE(exists("tmp/job/0001"));
}

// It was cut off while a program changed its document in place; then the user has thought better of it.
TEST_F(finalize_queues, a_job_that_is_removed_gives_back_the_document_that_it_was_to_change)
{
    job("1", "callext dstfile=\"@/x\" prg=\"true\" delete_dst=0; info \"z\"");
    const std::string command_file = home / "1/c/finalize.job";
    // The saved copy is named after the place of its command in the command file, so it can be
    // matched with the command that was cut off.
    const std::string before = std::to_string(read_text(command_file).find("callext")) + ".before";
    finalize_write_pos(command_file.c_str(), 0);
    home.file("x", "half");
    // Never deleted, because a killed program runs no destructor that could tidy up. The static
    // pointer keeps the object reachable, so leak checkers do not report it.
    static auto *const killed = new finalize_hidden(command_file, "1"); // it comes to no end
    ASSERT_TRUE(killed->open(home / "x", before));
    // The temporary stream is closed at the end of this statement, so the copy is on disk before
    // the queue looks for it.
    std::ofstream(killed->place_of(home / "x", before)) << "whole";
    // As a paused job it is not started by the queue, which would otherwise run the command before
    // it can be removed.
    finalize_marker_change("1", MARKER_NEW, MARKER_PAUSE);
    finalize_queue queue;
    ASSERT_TRUE(wait_for(queue, "1", FINALIZE_STATUS_PAUSE));
    queue.remove("1");
    // "half" is what the cut-off program left; removing the job puts the saved "whole" back and
    // takes the hidden copy away.
    EXPECT_EQ(read_text(home / "x"), "whole");
    EXPECT_FALSE(exists("1/c/finalize.job"));
    EXPECT_FALSE(std::filesystem::exists(killed->place_of(home / "x", before)));
}

TEST_F(finalize_queues, the_logs_of_two_jobs_can_be_saved_in_one_folder)
{
    job("1", "info \"first\"");
    job("2", "info \"second\"");
    finalize_queue queue;
    ASSERT_TRUE(wait_for(queue, "1", FINALIZE_STATUS_READY) && wait_for(queue, "2", FINALIZE_STATUS_READY));
    std::filesystem::create_directory(home / "logs");
    queue.save_log_files("1", home / "logs");
    queue.save_log_files("2", home / "logs");
    EXPECT_THAT(read_text(home / "logs/exec.log"), HasSubstr("first"));
    // The first job's logs keep their plain names. The second finds these taken and puts its id in
    // front, so nothing is overwritten.
    EXPECT_THAT(read_text(home / "logs/2-exec.log"), HasSubstr("second"));
    EXPECT_TRUE(exists("logs/create.log") && exists("logs/2-create.log"));
}

TEST_F(finalize_queues, the_computer_is_switched_off_after_the_last_job)
{
    std::vector<std::string> asked;
    power_ask = [&](const char *method) {
        asked.push_back(method);
        // The size is taken after push_back(), so the first call is refused with "Not now" and the
        // later ones succeed.
        return power_answer{asked.size() == 1 ? "Not now" : "", "yes"};
    };
    job("1", "info \"z\"");
    job("2", "info \"z\"");
    std::string said;
    finalize_queue queue({.message = [&](const char *text, bool) { said = text; }});
    queue.set_power(POWER_SHUT_DOWN);
    {
        // As long as this object lives, another user needs the computer: the queue may say so, but
        // must not ask for the shutdown.
        const power_needed by_another;
        ASSERT_TRUE(wait_for([&] { return queue.find("1")->has_ended() && queue.find("2")->has_ended(); }));
        EXPECT_THAT(said, HasSubstr("its other users"));
        EXPECT_THAT(asked, ElementsAre());
    }
    // The block has released the computer, and the queue asks by itself, without a new job.
    ASSERT_TRUE(wait_for([&] { return !asked.empty(); }));
    EXPECT_EQ(said, "Not now");
    // A refusal does not drop the wish, so the end of the next job leads to a second attempt.
    EXPECT_EQ(queue.get_power(), POWER_SHUT_DOWN);

    job("3", "info \"z\"");
    ASSERT_TRUE(wait_for([&] { return asked.size() == 2; }));
    EXPECT_THAT(asked, ElementsAre("ScheduleShutdown", "ScheduleShutdown"));
    queue.set_power(POWER_HIBERNATE);
    EXPECT_EQ(queue.get_power(), POWER_HIBERNATE);
    queue.clear(); // whoever works with the queue wants the computer
    EXPECT_EQ(queue.get_power(), POWER_NONE);
}

// Both looked for their turn without end: the one woke the other, and itself.
TEST_F(finalize_queues, one_that_waits_rests_and_says_what_for)
{
    const auto rests = [] {
        const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(300);
        int woken = 0;
        // About 300 rounds fit into the time, one per millisecond. Queues that keep waking each
        // other would have something to dispatch in nearly every round; 20 leaves room for
        // ordinary timers and file events.
        for (; std::chrono::steady_clock::now() < end; g_usleep(1000))
            woken += g_main_context_iteration(nullptr, FALSE);
        return woken < 20;
    };
    std::vector<std::string> told;
    const finalize_queue_events events = {
        .message = [&told](const char *text, bool) { told.emplace_back(text); }};
    {
        // The first queue takes the turn and the second has to wait, so only the second is given
        // the events. It may tell its reason once, not on every new try.
        const finalize_queue first, second(events);
        EXPECT_TRUE(rests());
        EXPECT_THAT(told, ElementsAre(HasSubstr("Another program")));
    }
    told.clear();
    // From here on the disk acts as one without file locks. A single queue then has to rest as
    // well, name this other reason, and leave no lock file behind.
    has_no_locks = true;
    const finalize_queue alone(events);
    EXPECT_TRUE(rests());
    EXPECT_THAT(told, ElementsAre(HasSubstr("knows no file locks")));
    EXPECT_FALSE(exists("finalize/queue-lock"));
}

TEST_F(finalize_queues, a_job_goes_on_when_its_disk_is_back)
{
    job("1", "callext dstfile=\"@/out\" no_dst_check=1 check_len=0 prg=\"/bin/sh\" par=\"@/job.sh\";");
    // The script moves the job's directory away and then fails, as if the disk had vanished while
    // the program was running.
    home.file("job.sh", "mv " + home / "1" + " " + home / "away" + "; exit 1");
    finalize_queue queue;
    // The directory is waited for first, because the job also has the waiting status before it
    // starts. Only after the move does that status mean that the failure was put down to the
    // missing disk.
    ASSERT_TRUE(wait_for([&] { return exists("away"); }) && wait_for(queue, "1", FINALIZE_STATUS_WAIT));
    // The script is changed before the directory returns, since the queue may start the job again
    // as soon as it is back.
    home.file("job.sh", "true");
    std::filesystem::rename(home / "away", home / "1");
    EXPECT_TRUE(wait_for(queue, "1", FINALIZE_STATUS_READY)) << read_text(home / "1/c/log/exec.log");
}

TEST_F(finalize_queues, nobody_waits_for_a_job_that_was_deleted)
{
    job("1", "callext dstfile=\"@/out\" no_dst_check=1 check_len=0 prg=\"/bin/sh\" par=\"@/job.sh\";");
    // Here the job file goes as well as the directory. That tells a deleted job from one whose
    // disk is away, so it ends as an error and does not wait for ever.
    home.file("job.sh", "rm -r " + home / "1" + " " + home / "1.kvn-job" + "; exit 1");
    const finalize_queue queue;
    EXPECT_TRUE(wait_for(queue, "1", FINALIZE_STATUS_ERROR));
}

// By hand, after a kill.
TEST_F(finalize_queues, nothing_hidden_stays_of_a_job_that_was_deleted)
{
    job("1", "info \"first\"");
    // Left undeleted, as after a kill, so its hidden file stays for the queue to find.
    static auto *const killed = new finalize_hidden(home / "1/c/finalize.job", "1");
    ASSERT_TRUE(killed->open(home / "x"));
    for (const char *name : {"1", "1.kvn-job"})
        std::filesystem::remove_all(home / name);
    const finalize_queue queue;
    EXPECT_TRUE(wait_for(queue, "1", FINALIZE_STATUS_ERROR));
    // With the job's directory gone there is no command file to lead to the hidden file, yet none
    // may remain beside the document. Hidden names begin with a dot.
    for (const auto &entry : std::filesystem::directory_iterator(home.path()))
        EXPECT_FALSE(entry.path().filename().string().starts_with('.')) << entry;
}

// With its rights: into its private folders, and running what the job's naming script may run.
TEST_F(finalize_queues, each_account_finalizes_what_it_has_asked_for_and_sees_what_others_have)
{
    constexpr uid_t NOBODY = 65534;
    const auto request_of = [this](const char *id) {
        return home / ("finalize/" + std::string(id) + ".finalize-new");
    };
    for (const char *id : {"1", "2", "3"})
        job(id, "info \"z\"");
    std::string request = read_text(request_of("1"));
    // "FinalizeUser" has 12 letters, and a space and a quote follow, so 14 further on the name
    // begins. The first match is the right one, as KvnFinalizeUser comes later in the request.
    request.replace(request.find("FinalizeUser") + 14, strlen(g_get_user_name()), "anna");
    home.file("finalize/1.finalize-new", request);
    // A name alone gives nobody the rights of another.
    const bool is_root = chown(request_of("2").c_str(), NOBODY, NOBODY) == 0;

    finalize_queue queue;
    // Job 3 becomes ready although job 1 stands before it: a job of another account does not hold
    // up the queue.
    ASSERT_TRUE(wait_for(queue, "3", FINALIZE_STATUS_READY));
    EXPECT_EQ(queue.find("1")->account, "anna");
    EXPECT_EQ(queue.find("1")->status, FINALIZE_STATUS_WAIT);
    // The request still names the user of the test, but its file belongs to nobody, and the owner
    // decides.
    EXPECT_TRUE(!is_root || queue.find("2")->account == "nobody");
    queue.start("1");
    queue.remove("1");
    queue.clear();
    // None of the three calls may touch a job of another account, so its marker and row are still
    // there.
    EXPECT_TRUE(exists("finalize/1.finalize-new") && queue.find("1"));

    file_lock annas;
    // By taking the lock of anna's queue the test plays her program, which is then taken to be at
    // work on her job.
    ASSERT_EQ(annas.take(finalize_queue_lock("anna")), file_lock::LOCKED);
    EXPECT_FALSE(finalize_is_left("1"));
    finalize_marker_change("1", MARKER_NEW, MARKER_JOB);
    EXPECT_TRUE(wait_for(queue, "1", FINALIZE_STATUS_RUNNING));
    annas.release();
    // With the lock gone nobody works on the job, although its marker still says so; the row has
    // to fall back from running to waiting.
    EXPECT_TRUE(finalize_is_left("1"));
    EXPECT_TRUE(wait_for(queue, "1", FINALIZE_STATUS_WAIT));
}

// Who has paused a job must not end what a colleague has made of it since.
TEST_F(finalize_queues, a_paused_job_that_a_colleague_asks_for_anew_is_his)
{
    job("1", LONG_JOB);
    finalize_queue queue;
    ASSERT_TRUE(wait_for(queue, "1", FINALIZE_STATUS_RUNNING));
    queue.pause("1");
    ASSERT_TRUE(wait_for(queue, "1", FINALIZE_STATUS_PAUSE));

    finalize_job_request request;
    // The paused request is read back and only its user is changed, so job, paths and command file
    // stay the same as before.
    ASSERT_EQ(finalize_request_read(finalize_marker_file("1", MARKER_PAUSE), "1", request), 0);
    request.finalize_user = "anna";
    ASSERT_EQ(finalize_request_write(finalize_marker_file("1", MARKER_NEW), request), 0);
    finalize_marker_change("1", MARKER_NEW, MARKER_JOB);
    // Abort may be tried only once the queue has seen the new owner; before that the job would
    // still count as the user's own.
    ASSERT_TRUE(wait_for([&] { return queue.find("1")->account == "anna"; }));
    queue.abort("1");
    // Both files must survive the abort, as the colleague's program needs them to finish the job.
    EXPECT_TRUE(exists("finalize/1.finalize-job") && exists("1/c/finalize.job"));
}
