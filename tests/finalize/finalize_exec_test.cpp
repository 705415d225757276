/*
 * Gives the finalize engine small command lists in a temporary folder and checks its code, its log
 * and the files that it leaves. A test writes the commands to c/finalize.job and executes them in
 * this process with run(), or in a child with start_exec() where that process is to be killed. A
 * further run() without new commands goes on with what the last one left, which is how resuming is
 * tested. The engine finds the request through KVN_ENV.path_drx_finalize, so request and commands
 * have to be on the disk before a run.
 */
#include "finalize/finalize_exec.h"

#include "config/kvn_env.h"
#include "disk_without_permissions.h"
#include "finalize/finalize_cmd_file.h"
#include "finalize/finalize_hidden.h"
#include "finalize/finalize_infos.h"
#include "finalize/finalize_journal.h"
#include "finalize/finalize_log.h"
#include "finalize/finalize_maker.h"
#include "finalize/start_exec.h"
#include "foundation/clv_dir.h"
#include "platform/replace_file.h"
#include "scan/file_list.h"
#include "scan/img_list.h"
#include "scan/usr_msg.h"
#include "temp_folder.h"

#include <chrono>
#include <csignal>
#include <gmock/gmock.h>
#include <map>
#include <random>
#include <regex>
#include <set>
#include <sys/mount.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <thread>

using testing::HasSubstr;
using testing::Not;

// Both switches are read by the setxattr below and hold for the whole process, so a test that sets
// one has to reset it or set it in a forked child.
static bool ends_at_mark = false; // this process, as if it were killed
static int mark_fails = 0;        // the errno

extern "C" int setxattr(const char *path, const char *name, const void *value, size_t size,
                        int flags) noexcept
{
    // _exit skips destructors and exit handlers, so whatever the engine still had in hand is left
    // undone, as after SIGKILL.
    if (ends_at_mark)
        _exit(0);
    if (mark_fails)
        return errno = mark_fails, -1;
    // The system call is made directly, because calling setxattr here would come back to this
    // function without end.
    return static_cast<int>(syscall(SYS_setxattr, path, name, value, size, flags));
}

namespace
{

// A job with its capture directory c, its output folder o and its request.
const std::string USERS = // and what else no request lacks
    "string KvnJobFile \"\" string FinalizeUser \"\" string KvnFinalizeUser \"\" int DeleteJob 0 ";

// GoogleTest builds a new fixture for each test, so what a test leaves in its folder does not
// reach the next one. Process-wide things do: the environment, which the constructor sets anew,
// and the two switches above.
class finalize_exec_test : public testing::Test
{
protected:
    finalize_exec_test()
    {
        for (const char *directory : {"c/images", "o", "t"})
            std::filesystem::create_directories(folder / directory);
        KVN_ENV.path_drx_finalize = folder.path();
        write_request();
    }

    void write_request(const std::string &more = "") const
    {
        // The extra text goes to the end of the group, and a call without it also takes away a
        // JobName or Asked of an earlier call. The slash binds tighter than the plus, so the path
        // is joined before the quotes are added.
        folder.file("7.finalize-job", "version=1\ngroup \"FinalizeJob\" { string JobId \"7\" " + USERS +
                                          "string JobCapturePath \"" + folder / "c" + "\" " + more + " }\n");
    }

    // Another job, 8, that has these commands.
    std::string other_job(const std::string &body, const std::string &more)
    {
        // commands() writes to c, and the rename then takes the file to c2. Commands for job 7
        // have to be written after this call, or they would be overwritten and moved away.
        std::filesystem::create_directories(folder / "c2");
        commands(body);
        std::filesystem::rename(folder / "c/finalize.job", folder / "c2/finalize.job");
        return folder.file("8.finalize-job", "version=1\ngroup \"FinalizeJob\" { string JobId \"8\" " +
                                                 USERS + "string JobCapturePath \"" + folder / "c2" + "\" " +
                                                 more + " }\n");
    }

    static finalize_job_request asked_at(time_t when, const std::string &name = "")
    {
        // The time of asking decides whether a file found at the destination counts as an earlier
        // one, which may be replaced, or as somebody else's. Tests therefore shift it: with
        // time(nullptr) - 1 a file written now is later than the request, with time(nullptr) + 1
        // it is earlier.
        finalize_job_request request;
        request.job_id = request.job_name = name;
        request.asked = static_cast<int>(when);
        return request;
    }

    // What a job with this capture directory has as its finished file, since it was asked for.
    void own(const std::string &name, const std::string &capture = "c", time_t asked = 0) const
    {
        // The list is a head with the time of asking and one delete_file command. The stream
        // truncates, so a second call for the same capture directory replaces the list instead of
        // adding to it.
        std::filesystem::create_directories(folder / capture + "/log");
        std::ofstream(finalize_removal_file(folder / capture))
            << finalize_removal_head(asked_at(asked)) << "delete_file \"" << folder / name << "\"\n";
    }

    // "@" in the commands is the job's folder.
    void commands(std::string body)
    {
        // The search goes on behind the inserted path, so an "@" in the path itself is not
        // replaced again. With the folder /tmp/q the text "@/o/x" becomes "/tmp/q/o/x" and the
        // next search begins at 6.
        for (size_t at = 0; (at = body.find('@', at)) != body.npos; at += folder.path().size())
            body.replace(at, 1, folder.path());
        finalize_head head;
        // job_name is read here, so a test has to set it before it writes its commands.
        head.delete_only = true;
        head.capture_path = folder / "c";
        head.job_name = job_name;
        head.image_path = folder / "o";
        head.tmp_dir = folder / "c/tmp";
        head.kvn_tmp_dir = folder / "t";
        folder.file("c/finalize.job", finalize_write_head(head) + body);
    }

    int run(const finalize_control &control = {}, bool error_collection = false)
    {
        // The whole result is kept, since some tests also look at its status. Nothing is written
        // here, so a second call takes the request and the commands as the last run left them.
        result = finalize_exec_job_file("7", control, error_collection);
        return result.code;
    }
    int run(const std::string &body)
    {
        // New commands do not remove c/finalize.job.pos, so a test that has to begin at the first
        // command after a failed run deletes that file itself.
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

    // Declared before request, which is made from it: members are initialised in the order of
    // their declaration.
    temp_folder folder;
    const std::string request = folder / "7.finalize-job";
    std::string job_name;
    finalize_exec_result result;
};

// Adjacent strings are joined and the comment between them is skipped, so o/a holds xy; info
// begins the next command and its z is no part of the text. A job that has ended moves its
// commands to c/log and leaves no position behind.
TEST_F(finalize_exec_test, text_and_end)
{
    EXPECT_EQ(run("text_file \"@/o/a\" /* c */ \"x\"\n\"y\" info \"z\"\neof"), 0);
    EXPECT_EQ(result.status, FINALIZE_STATUS_READY);
    EXPECT_EQ(text("o/a"), "xy");
    EXPECT_TRUE(exists("c/log/finalize.job"));
    EXPECT_FALSE(exists("c/finalize.job"));
    EXPECT_FALSE(exists("c/finalize.job.pos"));
}

TEST_F(finalize_exec_test, commands_and_what_they_leave)
{
    script("copy.sh", "cat \"$1\" >\"$2\"\n");
    // Prints the arguments after the first, with a bar behind each. The expected -a|b c|d e "f"|
    // shows that par is split into words with its quotes respected, that parh stays one word, and
    // that an empty parh gives no argument, which would have added one more bar.
    script("args.sh", "out=$1; shift; printf '%s|' \"$@\" >\"$out\"\n");
    // Adds a line per start, which makes the attempts countable: retry=2 means the first one and
    // two more, so o/runs holds three lines.
    script("fail.sh", "echo run >>\"$1\"; echo Bad Page; exit 3\n");
    script("empty.sh", ": >\"$1\"\n");
    // Ends with 0 although it prints ERROR. Only testregex="Some error" turns that into a failure,
    // and it finds "some ERROR" although the letters differ in case.
    script("nothing.sh", "echo some ERROR here\n");
    const std::string call = "callext dstfile=\"@/o/x\" ";
    // The cases are independent of each other, because the loop below puts the files back before
    // each one. Those that fail matter for their files too: what stood at the destination has to
    // be as it was, and the misspelled copi has to end the job before the delete_dir behind it.
    struct {
        std::string commands;
        int code;
        std::map<std::string, std::string> files; // "-": must not be there
    } const cases[] = {
        // The format
        {"text_file\n\"@/o/x\"\n// why\n\"1\" text_file \"@/o/y\" \"2\" eof",
         0,
         {{"o/x", "1"}, {"o/y", "2"}}},
        {"bogus 12 text_file \"@/o/x\" \"1\"\neof", 0, {{"o/x", "1"}}},
        {"block \"a\", \"b\" { text_file \"@/o/x\" \"1\" }\neof", 0, {{"o/x", "1"}}},
        {"text_file \"@/o/x\" \"1\" stop text_file \"@/o/y\" \"2\" eof", 0, {{"o/x", "1"}, {"o/y", "-"}}},
        {"text_file \"@/o/x\"\neof", FINALIZE_ERR_PARSE, {{"o/x", "-"}}},
        {"text_file \"@/o/x\" \"1\"\n", FINALIZE_ERR_PARSE, {{"o/x", "1"}}}, // cut off
        {"copi \"@/c/images\" delete_dir \"@/c/images\" eof",
         FINALIZE_ERR_PARSE,
         {{"c/images/page", "page"}}},
        // Files
        {"copy \"@/in\" \"@/o/new/x\" move \"@/in\" \"@/o/y\" eof",
         0,
         {{"o/new/x", "page"}, {"o/y", "page"}, {"in", "-"}}},
        {"copy \"@/in\" \"@/o/x\" copy \"@/o/x\" \"@/o/y\" move_file_dst \"x\" \"z\" eof",
         0,
         {{"o/x", "-"}, {"o/y", "page"}, {"o/z", "page"}}},
        {"copy \"@/in\" \"@/old\" copy \"@/old\" \"@/in\" eof", 0, {{"old", "page"}, {"in", "page"}}},
        {"move \"@/in\" \"@/in\" eof", 0, {{"in", "page"}}},
        {"copy \"@/none\" \"@/old\" eof", FINALIZE_ERR_COPY, {{"old", "old"}}},
        {"move \"@/none\" \"@/old\" eof", FINALIZE_ERR_MOVE, {{"old", "old"}}},
        {"copy \"@/in\" \"@/in/x\" eof", FINALIZE_ERR_IMAGE_DIR, {{"in", "page"}}},
        {"delete_file \"\" delete_file \"@/none\" delete_file \"@/old\" eof", 0, {{"old", "-"}}},
        {"delete_file \"@/old\" move \"@/in\" \"@/old\" eof", 0, {{"old", "page"}}},
        {"text_file \"@/o/d/x\" \"1\" clean_dst_dir \"@/o\" text_file \"@/o/y\" \"2\" eof",
         0,
         {{"o/d/x", "1"}, {"o/y", "2"}}}, // only what earlier jobs have made goes
        {"clean_dst_dir \"@\" eof", FINALIZE_ERR_DELETE_DIR, {{"in", "page"}}}, // it holds the job itself
        {"delete_dir \"@\" eof", FINALIZE_ERR_DELETE_DIR, {{"in", "page"}}},
        {"clean_dst_dir \"/\" eof", FINALIZE_ERR_DELETE_DIR, {}},
        {"delete_empty_dir \"@/o\" create_dir \"@/o/e/f\" delete_empty_dir \"@/o/e\" eof", 0, {}},
        {"echo \"a\" \"@/o/x\" echo append utf8 \"b\" \"@/o/x\" echo append \"c\" \"@/o/x\" eof",
         0,
         {{"o/x", "abc"}}},
        // Programs
        {"call unicode 0 0 \"@/o/x\" \"\\\"@/copy.sh\\\" \\\"@/in\\\" @/o/x\" eof", 0, {{"o/x", "page"}}},
        {call +
             "prg=\"@/args.sh\" parh=\"@/o/x\" par=\"-a  \\\"b c\\\"\" parh=\"d e \\\"f\\\"\" parh=\"\"; eof",
         0,
         {{"o/x", "-a|b c|d e \"f\"|"}}},
        {call + "prg=\"@/copy.sh\" parh=\"@/in\" parh=\"@/o/x\" eof", 0, {{"o/x", "page"}}},
        {call + "srcfile=\"@/o/x\" prg=\"true\"; eof", FINALIZE_ERR_COPY, {}},
        {call + "prg=\"@/nothing.sh\" no_dst_check=1; eof", 0, {}},
        {call + "prg=\"@/nothing.sh\" no_dst_check=1 testregex=\"Some error\"; eof",
         FINALIZE_ERR_PROGRAM,
         {}},
        {call + "prg=\"@/empty.sh\" parh=\"@/o/x\"; eof", FINALIZE_ERR_EMPTY_FILE, {{"o/x", "-"}}},
        {call + "prg=\"@/empty.sh\" parh=\"@/o/x\" check_len=0; eof", 0, {{"o/x", ""}}},
        {call + "prg=\"@/fail.sh\" parh=\"@/o/runs\" retry=2; eof",
         FINALIZE_ERR_EXECUTE,
         {{"o/runs", "run\nrun\nrun\n"}, {"o/x", "-"}}},
        {call + "prg=\"@/no such program\"; eof", FINALIZE_ERR_EXECUTE, {}},
        {"callext prg=\"true\"; eof", FINALIZE_ERR_PARAMETER, {}},
        // What a program was to change in place is as before when it fails.
        {"callext dstfile=\"@/in\" srcfile=\"@/in\" prg=\"@/fail.sh\" parh=\"@/in\" retry=1; eof",
         FINALIZE_ERR_EXECUTE,
         {{"in", "page"}}},
        {call + "version=2 parfile=\"@/t/p\" content=\"a b\" content=\"c\" prg=\"@/copy.sh\" parh=\"@/t/p\" "
                "parh=\"@/o/x\"; eof",
         0,
         {{"o/x", "\"a b\" \"c\""}}},
    };
    own("o/d/x");
    for (const auto &c : cases) {
        SCOPED_TRACE(c.commands);
        // Without removing the position a case could begin where the one before it had stopped.
        for (const char *directory : {"o", "c/finalize.job.pos"})
            std::filesystem::remove_all(folder / directory);
        std::filesystem::create_directory(folder / "o");
        folder.file("in", "page");
        folder.file("c/images/page", "page");
        folder.file("old", "old");
        write_request();
        EXPECT_EQ(run(c.commands), c.code) << log();
        for (const auto &[name, wanted] : c.files)
            if (wanted == "-")
                EXPECT_FALSE(exists(name)) << name;
            else
                EXPECT_EQ(text(name), wanted) << name;
        for (const auto &entry : std::filesystem::recursive_directory_iterator(folder / "o"))
            EXPECT_NE(entry.path().filename().string()[0], '.') << entry;
    }
}

// The script repeats its arguments, so the password could reach the log in two ways, with the
// command line and with what the program says. The calls also pass it differently: par is split
// into words, parh gives one word, and the second call has it in the content of a parameter file
// as well. In the logged command the word after one that ends in -passwd appears as ***.
TEST_F(finalize_exec_test, passwords_stay_out_of_the_log)
{
    script("sign.sh", "echo signed >o/x; echo called with \"$@\"; exit 3\n");
    const char *calls[] = {
        "callext dstfile=\"@/o/x\" log=1 prg=\"@/sign.sh\" par=\"-jsign-pdf-passwd s3cret a.pdf\"; eof",
        "callext dstfile=\"@/o/x\" log=1 prg=\"@/sign.sh\" parh=\"-p-passwd\" parh=\"s3cret\" par=\"a.pdf\" "
        "parfile=\"@/o/p\" parfilecontent=\"passwd: s3cret\"; eof",
    };
    for (const char *call : calls) {
        EXPECT_NE(run(call), 0);
        EXPECT_THAT(log(), HasSubstr("-passwd< >***< >a.pdf<"));
        EXPECT_THAT(log(), HasSubstr("called with"));
        EXPECT_THAT(log(), testing::Not(HasSubstr("s3cret")));
    }
}

TEST_F(finalize_exec_test, the_log_tells_what_was_done)
{
    for (const char *directory : {"o/old", "gone", "empty"})
        std::filesystem::create_directories(folder / directory);
    for (const char *file : {"o/old/a", "gone/a", "single"})
        folder.file(file, "text");
    folder.file("joined",
                "-src-path \"" + folder.path() + "\" -dst-file \"" + folder / "all" + "\" \"part\"");
    folder.file("part", "text");
    ASSERT_EQ(run("bogus clean_dst_dir \"@/o/old\" delete_dir \"@/gone\" delete_empty_dir \"@/empty\""
                  " delete_file \"@/single\" joinfiles \"@/all\" \"@/joined\" eof"),
              0)
        << log();
    for (const std::string &line :
         {"clean_dst_dir >" + folder / "o/old", "delete_dir >" + folder / "gone",
          "delete_empty_dir >" + folder / "empty", "delete_file >" + folder / "single",
          "joinfiles >" + folder / "all", std::string(">bogus"), " MB >" + folder / "o"})
        EXPECT_THAT(log(), HasSubstr(line + '<'));
}

TEST_F(finalize_exec_test, a_wrong_head_is_refused)
{
    // The first head has version 2, the second lacks image_path, the third has top_dir and the
    // last text has no head at all. The log is looked for in c although none of them names that
    // folder, so the engine has to find it through the request.
    struct {
        const char *text, *log;
        int code;
    } const cases[] = {
        {"finalize_job_file_version 2\nhead { }\neof", "ERROR(19) ERROR: Invalid finalize job file", 19},
        {"finalize_job_file_version 1\nhead { capture_path \"/c\" }\neof", "image_path", 22},
        {"finalize_job_file_version 1\nhead { top_dir \"/c\" }\neof", "top_dir", 22},
        {"eof", "expected head", 22},
    };
    for (const auto &c : cases) {
        folder.file("c/finalize.job", c.text);
        EXPECT_EQ(run(), c.code) << c.text;
        EXPECT_THAT(log(), HasSubstr(c.log));
    }
    std::filesystem::remove(folder / "c/finalize.job");
    EXPECT_EQ(run(), FINALIZE_ERR_LEX_BUF);
}

TEST_F(finalize_exec_test, a_stop_ends_a_program_and_a_paused_job_goes_on)
{
    // Leaves half a result, notes its start in slow.sh.runs and sleeps for a minute, because this
    // test does not make the file go. Another start within the same run would show as one more x,
    // so the test also sees that a stop is not taken for a failure to be retried.
    script("slow.sh",
           "echo half >\"$1\"; echo x >>\"$0.runs\"; [ -e \"$2\" ] || sleep 60; echo whole >\"$1\"\n");
    commands("text_file \"@/o/first\" \"1\"\ncallext dstfile=\"@/o/x\" prg=\"@/slow.sh\" parh=\"@/o/x\" "
             "parh=\"@/go\" retry=5;\neof");
    std::string runs;
    // The pause comes first, since a stop takes c/finalize.job away and nothing could go on after
    // it.
    for (int code : {FINALIZE_PAUSED, FINALIZE_STOPPED}) {
        runs += "x\n";
        std::stop_source stop;
        std::atomic<int> answer = 0;
        std::jthread user([&] {
            // Waits until the program of this run has surely begun. The answer is set before the
            // stop is requested, so that the engine finds the right code when it asks for the
            // reason.
            while (text("slow.sh.runs") != runs)
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            answer = code;
            stop.request_stop();
        });
        const auto begin = std::chrono::steady_clock::now();
        EXPECT_EQ(run({[&](const finalize_progress &) { return answer.load(); }, stop.get_token()}), code);
        // The script would sleep for 60 seconds, so less than 50 shows that it was ended and not
        // waited for.
        EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(50));
        EXPECT_FALSE(exists("o/x"));
        EXPECT_EQ(exists("c/finalize.job"), code == FINALIZE_PAUSED);
        folder.file("o/first", "not written again");
    }
    EXPECT_EQ(text("slow.sh.runs"), runs);
    EXPECT_EQ(text("o/first"), "not written again");
    EXPECT_THAT(log(), testing::Not(HasSubstr("exit code 0")));
}

TEST_F(finalize_exec_test, a_paused_job_makes_the_document_anew_that_it_had_begun_with)
{
    script("slow.sh",
           "echo half >\"$1\"; touch \"$0.began\"; [ -e \"$2\" ] || sleep 60; echo whole >\"$1\"\n");
    // Makes o/x the finished file of an earlier job with the same name, which the new one may
    // replace. The request gives its time with nanoseconds, because file and request lie some 20
    // milliseconds apart and can fall into the same second.
    finalize_job_request earlier;
    earlier.job_name = "Deeds";
    finalize_mark(folder.file("o/x", "old"), earlier);
    std::this_thread::sleep_for(std::chrono::milliseconds(20)); // files know the time to some milliseconds
    std::timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    write_request("string JobName \"Deeds\" int Asked " + std::to_string(now.tv_sec) +
                  " int AskedNanoseconds " + std::to_string(now.tv_nsec));
    commands("callext dstfile=\"@/o/x\" prg=\"@/slow.sh\" parh=\"@/o/x\" parh=\"@/go\";\neof");
    std::stop_source stop;
    std::atomic<int> answer = 0;
    std::jthread user([&] {
        while (!exists("slow.sh.began"))
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        answer = FINALIZE_PAUSED;
        stop.request_stop();
    });
    EXPECT_EQ(run({[&](const finalize_progress &) { return answer.load(); }, stop.get_token()}),
              FINALIZE_PAUSED);
    // The script had written half when the pause came, and yet the old text is there: the earlier
    // document stays until the new one is whole.
    EXPECT_EQ(text("o/x"), "old");
    folder.file("go", "");
    EXPECT_EQ(run(), 0) << log();
    EXPECT_EQ(text("o/x"), "whole\n");
}

TEST_F(finalize_exec_test, killed_while_it_set_a_document_aside_a_job_goes_on_with_it)
{
    own("o/x", "c", 1);
    script("stamp.sh", "echo stamped >>\"$1\"\n");
    finalize_mark(folder.file("o/x", "page\n"), asked_at(1, "Deeds"));
    std::this_thread::sleep_for(std::chrono::milliseconds(20)); // files know the time to some milliseconds
    const std::timespec now = finalize_disk_time(folder / "o");
    write_request("string JobName \"Deeds\" int Asked " + std::to_string(now.tv_sec) +
                  " int AskedNanoseconds " + std::to_string(now.tv_nsec));
    commands("callext delete_dst=0 dstfile=\"@/o/x\" prg=\"@/stamp.sh\" parh=\"@/o/x\"; eof");
    // The child has its own copy of ends_at_mark and ends at the first mark that it would set. The
    // parent's copy stays false, so the run that goes on sets its marks as usual.
    if (const pid_t pid = fork()) {
        waitpid(pid, nullptr, 0);
    } else {
        ends_at_mark = true;
        run();
    }
    EXPECT_EQ(run(), 0) << log();
    // Both lines have to be there once. Without page the document that was set aside would be
    // lost, and a second stamped would mean that the program had been run on its own result.
    EXPECT_EQ(text("o/x"), "page\nstamped\n");
}

TEST_F(finalize_exec_test, a_resumed_job_makes_again_what_has_gone)
{
    // Adds an x to a file named after the destination, so copy.sh.gone tells how often o/gone was
    // made.
    script("copy.sh", "echo x >>\"$0.$(basename \"$2\")\"; cat \"$1\" >\"$2\"\n");
    auto copy = [](const std::string &from, const std::string &to) {
        return "callext dstfile=\"" + to + "\" prg=\"@/copy.sh\" parh=\"" + from + "\" parh=\"" + to +
               "\";\n";
    };
    folder.file("in", "page");
    // The files in t are deleted near the end, and the copy behind that fails as long as last is
    // missing. A run that repeats the commands for o/gone therefore cannot find t/shared and
    // t/text on the disk and has to make them again too.
    commands(copy("@/in", "@/o/there") + copy("@/in", "@/o/gone") + copy("@/in", "@/t/shared") +
             copy("@/t/shared", "@/o/other") + "echo \"page\" \"@/t/text\"\n" + copy("@/t/text", "@/o/text") +
             "delete_file \"@/t/shared\" delete_file \"@/t/text\"\ncopy \"@/last\" \"@/o/last\"\neof");
    own("o/gone");
    EXPECT_EQ(run(), FINALIZE_ERR_COPY);
    EXPECT_EQ(run(), FINALIZE_ERR_COPY);
    EXPECT_EQ(text("copy.sh.gone"), "x\n") << "nothing had gone";
    std::filesystem::remove(folder / "o/gone");
    folder.file("last", "now");
    EXPECT_EQ(run(), 0) << log();
    for (const char *file : {"o/there", "o/gone", "o/other", "o/text"})
        EXPECT_EQ(text(file), "page") << file;
    EXPECT_EQ(text("o/last"), "now");
    EXPECT_FALSE(exists("t/shared"));
}

TEST_F(finalize_exec_test, a_run_that_makes_all_again_can_be_killed_too)
{
    // If the file of its second argument exists, the script leaves half a text and kills the
    // process that started it; otherwise it adds a line. That run is therefore started with
    // start_exec, since in this process the test itself would be killed.
    script("stamp.sh",
           "if [ -e \"$2\" ]; then echo half >\"$1\"; kill -9 $PPID; else echo stamped >>\"$1\"; fi\n");
    script("add.sh", "echo line >>\"$1\"\n");
    folder.file("in", "page\n");
    own("o/gone");
    commands("copy \"@/in\" \"@/o/gone\" copy \"@/in\" \"@/t/x\" "
             "callext delete_dst=0 dstfile=\"@/o/register\" prg=\"@/add.sh\" parh=\"@/o/register\"; "
             "callext delete_dst=0 dstfile=\"@/t/x\" prg=\"@/stamp.sh\" parh=\"@/t/x\" parh=\"@/kill\"; "
             "copy \"@/last\" \"@/o/last\" copy \"@/t/x\" \"@/o/x\" eof");
    EXPECT_EQ(run(), FINALIZE_ERR_COPY);
    std::filesystem::remove(folder / "o/gone");
    folder.file("last", "now");
    folder.file("kill", "");
    waitpid(start_exec(request), nullptr, 0);
    ASSERT_EQ(text("t/x"), "half\n");
    std::filesystem::remove(folder / "kill");
    // t/x is half after the kill, so it has to be made again from in and stamped once. The
    // register got its line in the first run and must not get more from the two that follow.
    EXPECT_EQ(run(), 0) << log();
    EXPECT_EQ(text("o/x"), "page\nstamped\n");
    EXPECT_EQ(text("o/register"), "line\n");
}

TEST_F(finalize_exec_test, a_page_that_was_moved_stays_when_another_finished_file_has_gone)
{
    own("o/gone");
    folder.file("in", "page");
    folder.file("c/images/moved", "the only one");
    // delete_file and move name the same o/x. In the first run that is an older file which may go,
    // but in a repetition it would be the moved page, whose source no longer exists. So the job
    // cannot simply start again to replace o/gone, and it ends with an error that leaves the page
    // alone.
    commands("copy \"@/in\" \"@/o/gone\" delete_file \"@/o/x\" move \"@/c/images/moved\" \"@/o/x\" "
             "copy \"@/last\" \"@/o/last\" eof");
    EXPECT_EQ(run(), FINALIZE_ERR_COPY);
    std::filesystem::remove(folder / "o/gone");
    folder.file("last", "now");
    EXPECT_EQ(run(), FINALIZE_ERR_MISSING_FILES) << log();
    EXPECT_EQ(text("o/x"), "the only one");
}

// Whoever takes the finished files as soon as they are there.
TEST_F(finalize_exec_test, a_job_whose_pages_have_begun_to_go_ends_without_its_finished_files)
{
    own("o/x");
    for (const char *file : {"c/images/a", "t/read-a"})
        folder.file(file, "a");
    std::filesystem::create_directory(folder / "c/previews");
    for (const char *name : {"c/file-list", "c/file-list-dup"})
        file_list_set_head_data(
            *file_list_create((folder / name).c_str(), sizeof(img_list_head), sizeof(img_list_entry)),
            img_list_data(img_list_head{}));
    commands(
        "start \"file-list-dup\" copy \"@/c/images/a\" \"@/o/x\" delete_file \"@/t/read-a\" abort_lock "
        "delete_dir \"@/c/images\" delete_dir \"@/c/previews\" delete_dir \"@/c\" finalized_deleted eof");
    // The child ends itself in the progress callback as soon as c/images is gone, which is between
    // two deletions. The comma gives the lambda an int to return although _exit does not come
    // back.
    if (const pid_t pid = fork())
        waitpid(pid, nullptr, 0);
    else
        run({[this](const finalize_progress &) { return exists("c/images") ? 0 : (_exit(0), 0); }});
    ASSERT_TRUE(exists("c/previews") && !exists("c/images")) << log();
    // A finished file that is missing would otherwise be made again. With c/images deleted there
    // is nothing to make it from, so the run just completes the remaining deletions and returns 0.
    std::filesystem::remove(folder / "o/x");
    EXPECT_EQ(run(), 0) << log();
    EXPECT_FALSE(exists("c"));
}

// ---- several pages at once ----

// Each page is read, stamped and copied; the programs have names that finalize knows. "@" is the job's
// folder.
std::string page_commands(int number)
{
    // For number 7 the commands lead from c/images/7 to t/read-7, which exiftool then changes in
    // place, and from there to o/read-7. The step in place has one path as source and destination
    // and is marked with delete_dst=0.
    const std::string n = std::to_string(number);
    auto call = [](const std::string &program, const std::string &from, const std::string &to,
                   const std::string &more = "") {
        return "callext dstfile=\"" + to + "\" prg=\"" + program + "\" parh=\"" + from + "\" parh=\"" + to +
               "\" " + more + ";\n";
    };
    return "srcid \"" + n + "\"\nposition " + n + "\n" +
           call("@/tesseract", "@/c/images/" + n, "@/t/read-" + n) +
           call("@/exiftool", "@/t/read-" + n, "@/t/read-" + n, "delete_dst=0") +
           call("kvn-copy", "@/t/read-" + n, "@/o/read-" + n) + "delete_file \"@/t/read-" + n +
           "\"\nread_custom_info\n";
}

TEST_F(finalize_exec_test, programs_of_several_pages_run_at_once)
{
    // Page 0 waits for a file that the program of page 1 creates. If the pages ran one after the
    // other, as may happen with one processor, it would wait without end.
    if (std::thread::hardware_concurrency() < 2)
        GTEST_SKIP() << "one processor";
    // The first one waits for the second.
    script("tesseract", "touch \"$2.begun\"\n"
                        "[ \"${1##*/}\" = 1 ] || until [ -e @/t/read-1.begun ]; do sleep 0.01; done\n"
                        "cat \"$1\" >\"$2\"\n");
    script("exiftool", "echo stamped >>\"$1\"\n");
    folder.file("tesseract", std::regex_replace(text("tesseract"), std::regex("@"), folder.path()));
    std::string body;
    for (int page = 0; page < 40; ++page) {
        folder.file("c/images/" + std::to_string(page), std::to_string(page) + "\n");
        body += page_commands(page);
    }
    commands(body + "srcid \"null\" single text_file \"@/o/last\" \"x\" eof");
    int last = 0;
    std::set<int> shown;
    // Pages overlap, but the position that is reported must not go back. More than five different
    // values for 40 pages show that it moves on during the work and does not jump to the end.
    EXPECT_EQ(run({[&](const finalize_progress &progress) {
                  EXPECT_GE(progress.position, last);
                  shown.insert(last = progress.position);
                  return 0;
              }}),
              0)
        << log();
    EXPECT_GT(shown.size(), 5);
    for (int page = 0; page < 40; ++page)
        EXPECT_EQ(text("o/read-" + std::to_string(page)), std::to_string(page) + "\nstamped\n");
    // The log has one page after the other.
    const size_t at = log().find("position 7\n"), end = log().find("position 8\n");
    // The programs of neighbouring pages run at the same time, yet the part of the log between
    // position 7 and position 8 has to speak of read-7 and not of read-8.
    ASSERT_LT(at, end);
    EXPECT_THAT(log().substr(at, end - at), testing::AllOf(HasSubstr("read-7"), Not(HasSubstr("read-8"))));
}

TEST_F(finalize_exec_test, the_first_page_that_fails_is_told_with_what_its_program_said)
{
    // Page 3 fails at once, page 2 later.
    script("tesseract", "[ -e \"${1%/*}/well\" ] || case $1 in\n*/2) sleep 0.3; echo 'Error opening data "
                        "file deu'; echo 'Error: no such "
                        "language'; echo Ending; exit 1;;\n*/3) exit 1;;\nesac\ncat \"$1\" >\"$2\"\n");
    script("exiftool", "echo stamped >>\"$1\"\n");
    std::string body, said;
    for (int page = 0; page < 6; ++page) {
        folder.file("c/images/" + std::to_string(page), std::to_string(page) + "\n");
        body += page_commands(page);
    }
    commands(body + "srcid \"null\" single delete_dir \"@/c/images\" eof");
    write_request("int Asked " + std::to_string(time(nullptr)));
    // File 3 fails at once and file 2 after 0.3 seconds, but the one to be told is the first in
    // the order of the job. Its position 2 is shown as Page 3, since the user counts from 1. Of
    // the three lines that the program printed, the one with the reason is chosen and not the last
    // one, Ending.
    EXPECT_EQ(run({.explain = [&](const std::string &what) { said = what; }}), FINALIZE_ERR_EXECUTE);
    EXPECT_THAT(said, testing::StartsWith("Page 3: tesseract: Error: no such language, no >"));
    const finalize_log_range shown = finalize_parse_show_logfile((folder / "c/log/exec.log").c_str());
    EXPECT_THAT(log().substr(shown.start, shown.end - shown.start), HasSubstr("no such language"));

    folder.file("c/images/well", "");
    EXPECT_EQ(run(), 0) << log();
    for (int page = 0; page < 6; ++page)
        EXPECT_EQ(text("o/read-" + std::to_string(page)), std::to_string(page) + "\nstamped\n");
    EXPECT_FALSE(exists("c/images"));
}

// Somebody took the result of a shared file that holds another page by now.
TEST_F(finalize_exec_test, the_pages_go_only_when_all_of_them_have_arrived)
{
    own("o/a");
    for (const char *page : {"a", "b"})
        folder.file(std::string("c/images/") + page, page);
    commands("copy \"@/c/images/a\" \"@/t/shared\" copy \"@/t/shared\" \"@/o/a\"\n"
             "copy \"@/c/images/b\" \"@/t/shared\" copy \"@/t/shared\" \"@/o/b\"\n"
             "copy \"@/last\" \"@/o/last\" delete_dir \"@/c/images\" eof");
    EXPECT_EQ(run(), FINALIZE_ERR_COPY);
    // t/shared holds page b by now. Repeating just the copy from it would put the wrong page into
    // o/a, so c/images/a has to be read again first, and the pages may be deleted only after that.
    std::filesystem::remove(folder / "o/a");
    folder.file("last", "now");
    EXPECT_EQ(run(), 0) << log();
    EXPECT_EQ(text("o/a"), "a");
    EXPECT_EQ(text("o/b"), "b");
    EXPECT_FALSE(exists("c/images"));
}

TEST_F(finalize_exec_test, a_deletion_that_has_begun_is_not_stopped_halfway)
{
    for (int code : {FINALIZE_STOPPED, FINALIZE_PAUSED}) { // a paused job could be aborted
        std::filesystem::create_directories(folder / "c/images");
        std::filesystem::create_directory(folder / "c/previews");
        commands("delete_dir \"@/c/previews\" delete_dir \"@/c/images\" delete_dir \"@/c\" deleted eof");
        // The callback asks for a stop or a pause once c/previews is gone, that is, when the
        // deletion has begun. From there on the answer must have no effect: the run returns 0 and
        // takes the rest of c with it.
        EXPECT_EQ(run({[&](const finalize_progress &) { return exists("c/previews") ? 0 : code; }}), 0);
        EXPECT_EQ(result.status, FINALIZE_STATUS_DELETED);
        EXPECT_FALSE(exists("c"));
    }
}

TEST_F(finalize_exec_test, collected_errors_keep_the_pages)
{
    folder.file("c/images/a", "a");
    const std::string fails =
        "callext dstfile=\"@/o/x\" prg=\"sh\" parh=\"-c\" parh=\"echo Bad Page; exit 1\";\n";
    commands("srcid \"0000/0001\"\n" + fails + fails + "text_file \"@/o/y\" \"2\"\neof");
    // The last argument lets the engine go on after a program that fails. The text behind the two
    // failures is still written, and the code at the end tells of the collected errors. The
    // message is filed under the id from srcid, so 0000/0001 leads to c/info/0000/0001.kvn-msg.
    EXPECT_EQ(run({}, true), FINALIZE_ERR_COLLECTED);
    EXPECT_EQ(text("o/y"), "2");
    EXPECT_THAT(text("c/info/0000/0001.kvn-msg"), HasSubstr("Bad Page"));
    commands(fails +
             "abort_lock delete_dir \"@/c/images\" move_log_files_tmp delete_dir \"@/c\" deleted eof");
    // The new commands have to be read from their beginning. They would delete the pages and then
    // c itself, which must not happen while there are collected errors.
    std::filesystem::remove(folder / "c/finalize.job.pos");
    EXPECT_EQ(run({}, true), FINALIZE_ERR_COLLECTED);
    EXPECT_EQ(text("c/images/a"), "a");
}

TEST_F(finalize_exec_test, collected_errors_are_known_to_the_run_that_goes_on)
{
    folder.file("c/images/a", "a");
    own("o/x");
    std::filesystem::create_directories(folder / "o/in-the-way");
    commands("callext dstfile=\"@/o/x\" prg=\"sh\" parh=\"-c\" parh=\"echo run >>@/runs; exit 1\";\n"
             "text_file \"@/o/y\" \"2\" text_file \"@/o/in-the-way\" \"3\"\n"
             "abort_lock delete_dir \"@/c/images\" move_log_files_tmp delete_dir \"@/c\" deleted eof");
    EXPECT_THAT(run({}, true), testing::Not(testing::AnyOf(0, FINALIZE_ERR_COLLECTED)));
    std::filesystem::remove(folder / "o/in-the-way");
    // The second run does not start the failed program again, as runs still has one line. It must
    // know of that error all the same, or it would delete the pages.
    EXPECT_EQ(run({}, true), FINALIZE_ERR_COLLECTED) << log();
    EXPECT_EQ(text("c/images/a"), "a");
    EXPECT_EQ(text("runs"), "run\n") << "what fails is not the reason to make all files again";
}

TEST_F(finalize_exec_test, files_copied_or_moved_just_before_can_be_deleted)
{
    folder.file("in", "page");
    std::filesystem::create_directories(folder / "o/d");
    folder.file("o/d/s", "moved");
    // A copy or a move may still wait for its final name when the next command comes. The
    // deletions have to take that into account: o/t must really go, and o/d can be removed only
    // once s has left it.
    commands("text_file \"@/o/first\" \"1\" copy \"@/in\" \"@/o/t\" delete_file \"@/o/t\" "
             "text_file \"@/o/second\" \"2\" move \"@/o/d/s\" \"@/o/s\" delete_empty_dir \"@/o/d\" eof");
    EXPECT_EQ(run(), 0) << log();
    EXPECT_FALSE(std::filesystem::exists(folder / "o/t"));
    EXPECT_FALSE(std::filesystem::exists(folder / "o/d"));
    EXPECT_EQ(text("o/s"), "moved");
}

// A file that cannot get its name ends the job. Those that waited with it are not there either.
TEST_F(finalize_exec_test, what_could_not_be_brought_to_the_disk_is_done_again)
{
    folder.file("in", "page");
    folder.file("o/x", "old");
    std::filesystem::create_directories(folder / "o/in-the-way");
    // The directory in-the-way holds the name that the first copy needs, so the run ends there.
    // The next run has to bring o/x to its new contents although the earlier one had ended before
    // that command.
    commands("text_file \"@/o/first\" \"1\" copy \"@/in\" \"@/o/in-the-way\" copy \"@/in\" \"@/o/x\" "
             "text_file \"@/o/y\" \"2\" eof");
    EXPECT_EQ(run(), FINALIZE_ERR_COPY);
    std::filesystem::remove(folder / "o/in-the-way");
    EXPECT_EQ(run(), 0) << log();
    EXPECT_EQ(text("o/x"), "page");
}

// Killed before its commands counted; another job has added to the same file since.
TEST_F(finalize_exec_test, what_others_appended_stays_when_a_killed_job_goes_on)
{
    // The left text is found on the disk, the right one is expected. In the first case 1 and 2
    // have arrived and another job wrote behind them, so just the 3 is added. In the second the
    // last line break is missing and is supplied before the 3. In the third nothing has arrived,
    // so all three lines follow.
    for (const auto &[there, expected] :
         std::map<std::string, std::string>{{"0\n1\n2\nother\n", "0\n1\n2\nother\n3\n"},
                                            {"0\n1\n2", "0\n1\n2\n3\n"},
                                            {"0\n", "0\n1\n2\n3\n"}}) {
        commands("echo append \"1\\n\" \"@/o/index\" echo append \"2\\n\" \"@/o/index\" "
                 "echo append \"3\\n\" \"@/o/index\" eof");
        folder.file("o/index", there);
        folder.file("c/finalize.job.append", "0 2 " + folder / "o/index");
        // Position 0 says that none of the commands counts as done, while the file written above
        // names o/index as one that was being added to. Together they stand for a job killed
        // between writing and noting its position.
        ASSERT_EQ(finalize_write_pos((folder / "c/finalize.job").c_str(), 0), 0);
        EXPECT_EQ(run(), 0) << log();
        EXPECT_EQ(text("o/index"), expected);
        write_request();
    }
}

// Two jobs, perhaps of two users, with one name and destination: neither may lose its pages to the other.
TEST_F(finalize_exec_test, files_that_another_job_made_meanwhile_are_not_replaced)
{
    const std::string program = "callext dstfile=\"@/o/x\" parh=\"@/in\" parh=\"@/o/x\" prg=";
    own("o/x");
    for (const std::string &body :
         {std::string("copy \"@/in\" \"@/o/x\""), std::string("move \"@/in\" \"@/o/x\""),
          program + "\"kvn-copy\";", program + "\"cp\";"}) {
        SCOPED_TRACE(body);
        folder.file("in", "page");
        write_request("int Asked " + std::to_string(time(nullptr) - 1));
        commands(body + " eof");
        folder.file("o/x", "another's");
        // The second start goes on after the refusal, which must not become a way to replace the
        // file after all. The source is checked as well, since a move must not have taken the page
        // away.
        for (const char *start : {"first", "again"}) {
            EXPECT_EQ(run(), FINALIZE_ERR_DOUBLE_NAME) << start << log();
            EXPECT_EQ(text("o/x"), "another's");
            EXPECT_EQ(text("in"), "page");
        }
        std::filesystem::remove(folder / "o/x");
        EXPECT_EQ(run(), 0) << log();
        EXPECT_EQ(text("o/x"), "page");
        std::filesystem::remove(folder / "o/x");
    }
    for (const bool moves : {false, true}) { // while a page waits for its name
        folder.file("in", "page");
        // The journal is used directly, because the other file has to appear between copy or move,
        // which still return 0, and settle, which gives the page its name. At that point the job
        // has to find the name taken, leave the file alone and still have the page in its old
        // place.
        finalize_journal journal(folder / "c/finalize.job", asked_at(time(nullptr) - 1));
        ASSERT_EQ(journal.start(), 0);
        EXPECT_EQ(moves ? journal.move(folder / "in", folder / "o/x")
                        : journal.copy({folder / "in", folder / "o/x"}),
                  0);
        folder.file("o/x", "another's");
        EXPECT_EQ(journal.settle(), FINALIZE_ERR_DOUBLE_NAME);
        EXPECT_EQ(text("o/x"), "another's");
        EXPECT_EQ(text("in"), "page");
        std::filesystem::remove(folder / "o/x");
    }
}

// What a job's own commands write beside its finished files.
TEST_F(finalize_exec_test, a_register_that_all_jobs_add_to_is_no_jobs_own)
{
    script("add.sh", "echo line >>\"$1\"\n");
    folder.file("style", "for all");
    // Three jobs, the third with the name of the first, write to the same places, which no list
    // made by own() contains. last and style are simply written again, even where a job of another
    // name made them, and the register grows by one line per job.
    for (const std::string name : {"A", "B", "A"}) {
        write_request("string JobName \"" + name + "\" int Asked " + std::to_string(time(nullptr) - 1));
        EXPECT_EQ(
            run("echo \"" + name +
                "\" \"@/o/last\" copy \"@/style\" \"@/o/style\" "
                "callext delete_dst=0 dstfile=\"@/o/register\" prg=\"@/add.sh\" parh=\"@/o/register\"; eof"),
            0)
            << name << log();
    }
    EXPECT_EQ(text("o/last"), "A");
    EXPECT_EQ(text("o/register"), "line\nline\nline\n");
}

// The job makes it no more, and it was to go with the next run.
TEST_F(finalize_exec_test, what_somebody_has_changed_while_the_job_waited_stays)
{
    own("o/x");
    folder.file("in", "page");
    folder.file("o/5", "by a colleague");
    // The request is a second old, so o/5 is newer. The delete_file was meant for the file of that
    // time and has to pass over this one without an error.
    write_request("int Asked " + std::to_string(time(nullptr) - 1));
    EXPECT_EQ(run("copy \"@/in\" \"@/o/x\" delete_file \"@/o/5\" eof"), 0) << log();
    EXPECT_EQ(text("o/5"), "by a colleague");
}

// "A.jpg" is "a.jpg" to some disks, and a linked folder does the same.
TEST_F(finalize_exec_test, a_new_file_stays_when_its_old_name_leads_to_it)
{
    std::filesystem::create_directory_symlink(folder / "o", folder / "before");
    folder.file("in", "page");
    own("o/x");
    write_request("int Asked " + std::to_string(time(nullptr) - 1));
    // The two paths differ as texts but lead to one file, since before is a link to o. The
    // deletion therefore has to recognise the file itself and cannot go by its name.
    EXPECT_EQ(run("copy \"@/in\" \"@/o/x\" delete_file \"@/before/x\" eof"), 0) << log();
    EXPECT_EQ(text("o/x"), "page");
}

// Such as a disk whose server lets nobody write attributes.
TEST_F(finalize_exec_test, a_new_file_that_could_not_be_marked_stays_in_the_place_of_an_earlier_one)
{
    folder.file("in", "page");
    own("o/x");
    write_request("int Asked " + std::to_string(time(nullptr) - 1));
    commands("copy \"@/in\" \"@/o/x\" delete_file \"@/o/x\" eof");
    // Set around the run alone, because the switch is static and would let the marks of later
    // tests fail too. Without a mark the engine needs another way to know that o/x is its own new
    // copy, or the delete_file would remove it.
    mark_fails = EPERM;
    EXPECT_EQ(run(), 0) << log();
    mark_fails = 0;
    EXPECT_EQ(text("o/x"), "page");
}

TEST_F(finalize_exec_test, a_document_goes_only_when_the_new_one_is_there)
{
    script("fail.sh", "echo half >\"$1\"; exit 3\n");
    script("make.sh", "echo new >\"$1\"\n");
    folder.file("o/x", "of an earlier job");
    for (const auto &[program, document] :
         {std::pair("fail.sh", "of an earlier job"), {"make.sh", "new\n"}}) {
        write_request("int Asked " + std::to_string(time(nullptr) + 1));
        run("callext dstfile=\"@/o/x\" retry=1 prg=\"@/" + std::string(program) + "\" parh=\"@/o/x\"; eof");
        EXPECT_EQ(text("o/x"), document) << program << log();
        // Hidden entries are counted too, so half a document left under another name would show.
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder / "o"), {}), 1)
            << "something is left";
    }
}

// Whatever the program says: most say nothing of it.
TEST_F(finalize_exec_test, a_full_disk_is_named_when_a_program_fails)
{
    // 1 << 43 bytes are 8 TiB. The file is sparse and takes hardly any room itself. The script
    // does not mention the disk, so that part of the reason has to come from the engine, which
    // adds what the program said.
    std::filesystem::resize_file(folder.file("in", ""), 1LL << 43); // more than any disk has room for
    commands("callext dstfile=\"@/o/x\" prg=\"@/fail.sh\" parh=\"@/in\"; eof");
    script("fail.sh", "echo Error during processing.; exit 1\n");
    std::string why;
    EXPECT_EQ(run({.explain = [&why](const std::string &reason) { why = reason; }}), FINALIZE_ERR_EXECUTE);
    EXPECT_THAT(why, HasSubstr("The disk with the folder " + folder / "o" + " is full"));
    EXPECT_THAT(why, HasSubstr("Error during processing."));
}

// As vips does, whose exit code is 0 then.
TEST_F(finalize_exec_test, a_program_that_does_not_tell_of_a_full_disk_has_failed)
{
    std::filesystem::create_directory(folder / "o");
    if (mount("test", (folder / "o").c_str(), "tmpfs", 0, "size=64k") != 0)
        GTEST_SKIP() << "only root can make a small disk";
    commands("callext dstfile=\"@/o/x\" no_dst_check=1 prg=\"@/tiles.sh\" parh=\"@/o/x\"; eof");
    // 100000 bytes do not fit into 64 KiB, so the tile is cut off, but the script hides the error
    // and ends with 0. The command has no_dst_check=1 as well, so neither the exit code nor the
    // usual check of the result can tell.
    script("tiles.sh", "mkdir -p $1; head -c 100000 /dev/zero >$1/tile 2>/dev/null; exit 0\n");
    std::string why;
    EXPECT_EQ(run({.explain = [&why](const std::string &reason) { why = reason; }}), FINALIZE_ERR_EMPTY_FILE);
    EXPECT_THAT(why, HasSubstr("The disk with the folder " + folder / "o" + " is full"));
    EXPECT_FALSE(exists("o/x"));
    // A mount point cannot be removed, so the small disk has to go before the temporary folder
    // does. MNT_DETACH works even while something is still open there.
    umount2((folder / "o").c_str(), MNT_DETACH);
}

TEST_F(finalize_exec_test, jobs_that_copy_to_one_name_at_once_do_not_mix)
{
    for (const bool is_replaced : {false, true}) {
        std::filesystem::remove(folder / "o/x");
        if (is_replaced)
            folder.file("o/x", "of an earlier job");
        for (const char *capture : {"c", "t"})
            own("o/x", capture);
        const time_t asked = time(nullptr) + is_replaced;
        // Two journals in one process stand for two jobs at the same time. Both start and copy
        // before either settles, so both find the name free, or taken by the same earlier file.
        // The first to settle gets it, and the second has to notice the change. Adding is_replaced
        // makes both requests one second later than now, so that the earlier file may be replaced.
        finalize_journal first(folder / "c/finalize.job", asked_at(asked, "Bills")),
            second(folder / "t/finalize.job", asked_at(asked, "Orders"));
        for (finalize_journal *journal : {&first, &second}) {
            const std::string page =
                folder.file(journal == &first ? "1" : "2", journal == &first ? "first" : "second");
            ASSERT_EQ(journal->start(), 0);
            ASSERT_EQ(journal->copy({page, folder / "o/x"}), 0);
        }
        EXPECT_EQ(first.settle(), 0);
        EXPECT_EQ(text("o/x"), "first");
        EXPECT_EQ(second.settle(), FINALIZE_ERR_DOUBLE_NAME) << is_replaced;
        EXPECT_EQ(text("o/x"), "first");
    }
}

// The second job begins and ends while the first one's program still writes.
TEST_F(finalize_exec_test, jobs_whose_programs_make_one_file_at_once_do_not_both_succeed)
{
    // The first job's program runs the whole second job before it writes its own result.
    // FINALIZE_EXEC prints the code at the beginning of its line, so a 0 in slow.sh.said tells
    // that the second job succeeded.
    script("slow.sh", "'" + std::string(FINALIZE_EXEC) + "' \"$2\" >\"$0.said\"\necho first >\"$1\"\n");
    script("fast.sh", "echo second >\"$1\"\n");
    for (const bool is_replaced : {false, true}) {
        SCOPED_TRACE(is_replaced);
        if (is_replaced)
            folder.file("o/x", "of an earlier job");
        const std::string asked = "int Asked " + std::to_string(time(nullptr) + is_replaced);
        own("o/x");
        own("o/x", "c2");
        other_job("callext dstfile=\"@/o/x\" prg=\"@/fast.sh\" parh=\"@/o/x\"; eof",
                  "string JobName \"Bills\" " + asked);
        write_request("string JobName \"Orders\" " + asked);
        EXPECT_EQ(run("callext dstfile=\"@/o/x\" prg=\"@/slow.sh\" parh=\"@/o/x\" "
                      "parh=\"@/8.finalize-job\"; eof"),
                  FINALIZE_ERR_DOUBLE_NAME)
            << log();
        // The second job was done first and keeps the name. What the first one made has to be
        // discarded, with nothing hidden left beside o/x.
        EXPECT_EQ(text("o/x"), "second\n");
        EXPECT_THAT(text("slow.sh.said"), testing::StartsWith("0 "));
        EXPECT_EQ(dir_list((folder / "o").c_str()), std::vector<std::string>{"x"}) << "something is left";
        finalize_give_up("7", folder / "c");
        std::filesystem::remove(folder / "o/x");
    }
}

// The second job comes while the first one is on its way to the disk.
TEST_F(finalize_exec_test, jobs_that_write_one_text_at_once_do_not_both_succeed)
{
    // FINALIZE_EXEC ends with 1 when its job fails, and "|| :" turns that into success, so the
    // first job does not fail because of the second. The file said keeps the code that was
    // printed.
    script("other.sh", "'" + std::string(FINALIZE_EXEC) + "' \"$2\" >\"$1\" || :\n");
    const std::string asked = "int Asked " + std::to_string(time(nullptr) - 1);
    for (const char *capture : {"c", "c2"})
        own("o/x", capture);
    other_job("text_file \"@/o/x\" \"second\" eof", "string JobName \"Bills\" " + asked);
    write_request("string JobName \"Orders\" " + asked);
    EXPECT_EQ(
        run("text_file \"@/o/x\" \"first\" "
            "callext dstfile=\"@/said\" prg=\"@/other.sh\" parh=\"@/said\" parh=\"@/8.finalize-job\"; eof"),
        0)
        << log();
    EXPECT_EQ(text("o/x"), "first");
    EXPECT_THAT(text("said"), testing::StartsWith("73 "));
}

// The job was done, and the program killed before it could say so.
TEST_F(finalize_exec_test, a_job_that_has_ended_is_not_repeated)
{
    commands("echo append \"x\" \"@/o/x\" eof");
    EXPECT_FALSE(finalize_exec_has_ended("7"));
    EXPECT_EQ(run(), 0);
    EXPECT_TRUE(finalize_exec_has_ended("7"));
    // Puts the commands back where a job that goes on has them. If they were executed again,
    // append would make xx of the x. The run has to see that the job has ended, report the same
    // status and clear the commands away.
    std::filesystem::rename(folder / "c/log/finalize.job", folder / "c/finalize.job");
    EXPECT_EQ(run(), 0);
    EXPECT_EQ(result.status, FINALIZE_STATUS_READY);
    EXPECT_EQ(text("o/x"), "x");
    EXPECT_FALSE(exists("c/finalize.job"));
}

// With its page list and its naming script.
TEST_F(finalize_exec_test, pages_and_their_texts)
{
    std::filesystem::create_directories(folder / "c/job/default");
    std::filesystem::create_directories(folder / "c/info/0000");
    folder.file("c/job/job-dir-info",
                "version=1\ngroup \"JobDirInfo\" { string ActiveTemplate \"default\" }\n");
    // The functions write out the values that a page has at hand: its place among the images, its
    // own user, the user of the request, its notes and its metadata. __func_finalize_exec_cmds__
    // writes a file without being asked by a command, so its output tells whether the values were
    // set for a page at all.
    folder.file(
        "c/job/default/num-script",
        "function __func_text_entry__ { sprintf(__var_text_entry__, \"%d of %d %s\", image_pos, "
        "images, user_name); }\n"
        "function __func_trace_log_entry__ { sprintf(__var_trace_log_entry__, \"%s|%s|%s|%s\", file_id, "
        "kvn_finalize_user, usr_msg_history, meta_data_string); }\n"
        "function __make__ { printf_file(info_tmp, \"made %s\", user_name); }\n"
        "function __func_finalize_exec_cmds__ { printf_file(\"" +
            folder / "at" + "\", \"%d %s\", image_pos, user_name); }\n");
    auto list =
        file_list_create((folder / "c/file-list-dup").c_str(), sizeof(img_list_head), sizeof(img_list_entry));
    file_list_set_head_data(*list, img_list_data(img_list_head{}));
    std::string body = "start \"file-list-dup\"\nmulti\n";
    for (int i = 1; i <= 3; ++i) {
        const std::string id = "0000/000" + std::to_string(i);
        img_list_entry entry = {};
        id.copy(entry.image, sizeof entry.image);
        const std::string n = std::to_string(file_list_append(*list, img_list_data(entry)));
        for (const char *directory : {"c/images/0000", "t/7/info/0000"})
            std::filesystem::create_directories(folder / directory);
        folder.file("c/images/" + id, "page " + n);
        folder.file("c/info/" + id, "version=2\nstring user_name \"user" + n + "\"\n");
        folder.file("t/7/info/" + id + ".xmp", "metadata " + n);
        clv_usr_msg_add(clv_usr_msg_create_file(folder / "c", id), "note " + n, "anna");
        body += "srcid \"" + id + "\" position " + std::to_string(i - 1) + " copy_image \"images\" \"p" + n +
                "\" " + n;
        // Pages 1 and 2 have commands that ask for values, page 3 has only its image. So user3 in
        // the file "at" can come only from the script's own function.
        if (i < 3)
            body += " create_text_file \"@/o/t" + n + "\" create_trace_log \"\" entry \"@/o/l" + n + "\"\n";
    }
    list = nullptr;
    commands(body + "copy \"@/last\" \"@/o/last\" finish \"file-list-dup\" eof");
    std::string asked = text("7.finalize-job");
    // The empty KvnFinalizeUser stands right before int DeleteJob, and the search finds its
    // closing quote. Inserting there puts berta between the two quotes.
    folder.file("7.finalize-job", asked.insert(asked.find("\" int DeleteJob"), "berta"));
    std::string file = text("c/finalize.job");
    // delete_only has 11 letters. With images 2 in its place the head gives the number that the
    // texts show as 1 of 2 and 2 of 2.
    file.replace(file.find("delete_only"), 11, "images 2");
    folder.file("c/finalize.job", file);

    EXPECT_EQ(run(), FINALIZE_ERR_COPY) << log();
    EXPECT_EQ(text("o/p2"), "page 2");
    EXPECT_EQ(text("o/t1"), "1 of 2 user1");
    EXPECT_EQ(text("o/t2"), "2 of 2 user2");
    EXPECT_EQ(text("at"), "2 user3") << "also where no command asks for values";
    EXPECT_THAT(text("o/l2"), testing::MatchesRegex("0000/0002\\|berta\\|.*note 2.*\\|metadata 2\n"));
    auto flags = [&] {
        return img_list_record<img_list_head>(
                   file_list_get_head_data(*file_list_open((folder / "c/file-list-dup").c_str())))
            .flags;
    };
    // The page that the job stopped at is known again.
    folder.file("last", "now");
    // The text of page 2 is taken away after the run had come as far as the last copy. To write it
    // again the engine needs the values of page 2, not those of page 3, which it had read last.
    own("o/t2");
    std::filesystem::remove(folder / "o/t2");
    EXPECT_EQ(run(), 0) << log();
    EXPECT_EQ(text("o/t2"), "2 of 2 user2");
    EXPECT_EQ(flags(), 0u);
}

// ---- killed at any moment ----

// Ends a process that we started.
void kill_alone(pid_t pid)
{
    kill(pid, SIGKILL);
    waitpid(pid, nullptr, 0);
}

// And then all that it leaves to us.
void kill_with_children(pid_t pid)
{
    // The caller has to set PR_SET_CHILD_SUBREAPER before, so that the orphans of the killed
    // process become children of this one and appear in the list. stoi takes the first of the
    // numbers there. The list is read again after each kill, as further orphans may have come to
    // us, and the wait keeps a dead process from being listed again.
    kill_alone(pid);
    const std::string children = "/proc/self/task/" + std::to_string(getpid()) + "/children";
    for (std::string list; !(list = read_text(children)).empty();) {
        const pid_t child = std::stoi(list);
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
    }
}

TEST_F(finalize_exec_test, a_document_is_whole_while_a_killed_job_was_making_it_anew)
{
    prctl(PR_SET_CHILD_SUBREAPER, 1);
    for (const bool is_given_up : {false, true}) {
        folder.file("o/x", "of an earlier job");
        script("make.sh", "echo half >\"$1\"; touch \"$0.began\"; sleep 60\n");
        write_request("int Asked " + std::to_string(time(nullptr) + 1000));
        commands("callext dstfile=\"@/o/x\" prg=\"@/make.sh\" parh=\"@/o/x\"; eof");
        const pid_t pid = start_exec(request);
        while (!exists("make.sh.began"))
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        kill_with_children(pid);
        std::filesystem::remove(folder / "make.sh.began");
        // The script wrote half to the path in its argument, yet o/x is unchanged right after the
        // kill, before anybody could repair it. While an earlier document is there, the program
        // has to be given another path than the finished one.
        EXPECT_EQ(text("o/x"), "of an earlier job");
        script("make.sh", "echo whole >\"$1\"\n");
        if (is_given_up)
            finalize_give_up("7", folder / "c");
        else
            EXPECT_EQ(run(), 0) << log();
        EXPECT_EQ(text("o/x"), is_given_up ? "of an earlier job" : "whole\n");
        EXPECT_EQ(dir_list((folder / "o").c_str()), std::vector<std::string>{"x"}) << "something is left";
    }
}

// A page's programs make a document, and the second one changes it in place.
TEST_F(finalize_exec_test, what_a_killed_program_was_changing_is_whole_once_its_job_is_given_up)
{
    prctl(PR_SET_CHILD_SUBREAPER, 1);
    script("tesseract", "cat \"$1\" >\"$2\"\n");
    script("exiftool", "echo half >\"$1\"; touch \"$1_exiftool_tmp\" \"$0.began\"; sleep 1000\n");
    folder.file("page", "page");
    folder.file("o/x", "of an earlier job");
    write_request("int Asked " + std::to_string(time(nullptr) + 1));
    commands("srcid \"1\" position 1 copy \"@/page\" \"@/o/copy\"\n"
             "callext dstfile=\"@/o/x\" prg=\"@/tesseract\" parh=\"@/page\" parh=\"@/o/x\";\n"
             "callext dstfile=\"@/o/x\" prg=\"@/exiftool\" parh=\"@/o/x\" delete_dst=0;\n"
             "srcid \"null\" eof");
    const pid_t pid = start_exec(request);
    while (!exists("exiftool.began"))
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    kill_alone(pid); // its program goes on
    ASSERT_EQ(text("o/x"), "half\n");
    // Giving up while the destination is not reachable must not lose the record of what is to be
    // restored, because the second call, with the folder back, still has to do the work.
    std::filesystem::rename(folder / "o", folder / "away"); // a disk whose server is off
    std::filesystem::create_directory(folder / "o");
    finalize_give_up("7", folder / "c");
    std::filesystem::rename(folder / "away", folder / "o");
    finalize_give_up("7", folder / "c");
    while (waitpid(-1, nullptr, 0) > 0) { // a program that was left would hold this up
    }
    // This is the state between the two programs: not the half text of the second one, and not the
    // earlier document either, since the first program had finished its page.
    EXPECT_EQ(text("o/x"), "page");
    EXPECT_THAT(dir_list((folder / "o").c_str()), testing::UnorderedElementsAre("copy", "x"));
    for (const std::string &name : dir_list((folder / "c").c_str()))
        EXPECT_THAT(name, Not(HasSubstr("finalize.job")));
}

// Which may have deleted its pages since.
TEST_F(finalize_exec_test, what_a_job_of_the_same_name_has_made_stays_when_a_killed_one_is_given_up)
{
    prctl(PR_SET_CHILD_SUBREAPER, 1);
    job_name = "Deeds";
    folder.file("o/x", "of an earlier job");
    own("o/x");
    own("o/x", "c2");
    script("stamp.sh", "echo half >\"$1\"; touch \"$0.began\"; sleep 1000\n");
    write_request("string JobName \"Deeds\" int Asked " + std::to_string(time(nullptr) + 1));
    const std::string another =
        other_job("text_file \"@/o/x\" \"new\" eof",
                  "string JobName \"Deeds\" int Asked " + std::to_string(time(nullptr) + 2));
    commands("callext dstfile=\"@/o/x\" prg=\"@/stamp.sh\" parh=\"@/o/x\" delete_dst=0; eof");
    const pid_t pid = start_exec(request);
    while (!exists("stamp.sh.began"))
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    kill_with_children(pid);
    waitpid(start_exec(another), nullptr, 0);
    ASSERT_EQ(text("o/x"), "new");
    // The killed job was changing o/x when it ended, and the other job of the same name has put
    // its own text there since. Giving up must not bring back anything that the killed one had set
    // aside.
    finalize_give_up("7", folder / "c");
    EXPECT_EQ(text("o/x"), "new");
}

TEST_F(finalize_exec_test, only_hidden_folders_go_whatever_their_list_says)
{
    const std::string page = folder.file("o/x", "page");
    // The paths are separated by zero bytes. The first one is o, an ordinary folder with a
    // finished page, so an engine that deleted whatever the list names would lose the page.
    std::ofstream(folder / "hidden-7")
        << folder / "o" << '\0' << folder / "deleted/.tmp-1" << '\0'; // the other one with its destination
    finalize_give_up("7", folder / "c");
    EXPECT_EQ(read_text(page), "page");
    EXPECT_FALSE(exists("hidden-7"));
}

// It writes under the finished name itself, since nobody can tell it another one.
TEST_F(finalize_exec_test, nothing_is_left_of_a_page_that_a_killed_batch_file_was_making)
{
    prctl(PR_SET_CHILD_SUBREAPER, 1);
    for (const bool is_given_up : {true, false}) {
        script("make.sh", "echo half >\"${0%/*}/o/x\"; touch \"$0.began\"; sleep 60\n");
        write_request("int Asked " + std::to_string(time(nullptr)));
        commands("callext dstfile=\"@/o/x\" prg=\"@/make.sh\"; eof");
        const pid_t pid = start_exec(request);
        while (!exists("make.sh.began"))
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        kill_with_children(pid);
        std::filesystem::remove(folder / "make.sh.began");
        ASSERT_EQ(text("o/x"), "half\n");
        // Writes only if o/x is absent and fails otherwise, so a successful run proves that the
        // half page was cleared away before the program started.
        script("make.sh", "[ ! -e \"${0%/*}/o/x\" ] && echo whole >\"${0%/*}/o/x\"\n");
        if (is_given_up)
            finalize_give_up("7", folder / "c");
        else
            EXPECT_EQ(run(), 0) << log();
        EXPECT_EQ(exists("o/x") ? text("o/x") : "", is_given_up ? "" : "whole\n");
        EXPECT_EQ(dir_list((folder / "o").c_str()).size(), is_given_up ? 0 : 1) << "something is left";
    }
}

// Within the second in which the document was made, so that its mark still seems to be true.
TEST_F(finalize_exec_test, a_half_change_in_place_is_never_taken_for_a_whole_document)
{
    prctl(PR_SET_CHILD_SUBREAPER, 1);
    job_name = "Deeds";
    script("make.sh", "echo page >\"$1\"\n");
    // Takes the time of the document before the change and sets it again afterwards, so the time
    // of the file does not tell that its contents are half.
    script("stamp.sh", "touch -r \"$1\" \"$0.time\"; echo half >\"$1\"; touch -r \"$0.time\" \"$1\"\n"
                       "touch \"$1_exiftool_tmp\" \"$0.began\"; sleep 1000\n");
    const time_t asked = time(nullptr);
    write_request("string JobName \"Deeds\" int Asked " + std::to_string(asked));
    own("o/x", "c", asked);
    commands("callext dstfile=\"@/o/x\" prg=\"@/make.sh\" parh=\"@/o/x\";\n"
             "callext dstfile=\"@/o/x\" prg=\"@/stamp.sh\" parh=\"@/o/x\" delete_dst=0; eof");
    const pid_t pid = start_exec(request);
    while (!exists("stamp.sh.began"))
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    kill_with_children(pid);
    ASSERT_EQ(text("o/x"), "half\n");
    // This run pauses at the first question. Even so it must not record the half text as whole, or
    // the next run would stamp it instead of making the page again.
    EXPECT_EQ(run({.stop_test = [](const auto &) { return FINALIZE_PAUSED; }}), FINALIZE_PAUSED);
    script("stamp.sh", "[ ! -e \"$1_exiftool_tmp\" ] && echo stamped >>\"$1\"\n");
    EXPECT_EQ(run(), 0) << log();
    EXPECT_EQ(text("o/x"), "page\nstamped\n");
    EXPECT_EQ(dir_list((folder / "o").c_str()), std::vector<std::string>{"x"}) << "something is left";
}

// There is no room for a longer path.
TEST_F(finalize_exec_test, a_document_stays_when_there_can_be_none_beside_it)
{
    std::string directory = folder / "o";
    while (directory.size() < 3800)
        directory += "/" + std::string(200, 'd');
    // Linux takes paths of up to 4095 characters. This line brings the directory to 4084, whatever
    // its length was before, and /xxxxxxxx adds 9. The document's path then has 4093 characters,
    // so a name beside it could be longer by two at most.
    directory += "/" + std::string(4095 - directory.size() - 12, 'e');
    std::filesystem::create_directories(directory);
    const std::string document = directory + "/xxxxxxxx";
    std::ofstream(document) << "of an earlier job";
    script("fail.sh", "exit 3\n");
    write_request("int Asked " + std::to_string(time(nullptr) + 1));
    EXPECT_NE(run("callext dstfile=\"" + document + "\" prg=\"@/fail.sh\" parh=\"x\"; eof"), 0);
    EXPECT_EQ(read_text(document), "of an earlier job") << log();
}

TEST_F(finalize_exec_test, a_full_disk_below_the_requests_costs_neither_files_nor_pages)
{
    std::filesystem::create_directories(folder / ".7.finalize-job.tmp/x"); // in the way of a new text
    EXPECT_EQ(run("text_file \"@/o/a\" \"x\" eof"), 0);
    EXPECT_EQ(result.status, FINALIZE_STATUS_READY);
    EXPECT_FALSE(exists("c/finalize.job"));
    // The job before deleted nothing and could end although its request could not be written anew.
    // Here the pages would go, so the run has to find out before the first deletion that its end
    // cannot be noted, and c/images stays.
    EXPECT_EQ(run("move_log_files_tmp delete_dir \"@/c\" deleted eof"), FINALIZE_ERR_WRITE_FILE);
    EXPECT_TRUE(exists("c/images"));
}

TEST_F(finalize_exec_test, logs_go_to_a_disk_without_permissions)
{
    is_share = true;
    EXPECT_EQ(run("move_log_files delete_dir \"@/c\" deleted eof"), 0);
    EXPECT_TRUE(exists("o/log/log/exec.log"));
    EXPECT_FALSE(exists("c"));
}

TEST_F(finalize_exec_test, a_job_whose_pages_have_gone_has_ended_wherever_its_logs_are)
{
    for (const char *in_the_way :
         {"t/7", ".7.finalize-job.tmp/x"}) { // of the logs, and of the request's new text
        std::filesystem::create_directories(folder / "c/images");
        std::filesystem::create_directories(std::filesystem::path(folder / in_the_way).parent_path());
        folder.file(in_the_way, "");
        // The images have a deletion of their own, which comes before the logs are moved. Once
        // they are gone the job cannot be repeated, so an obstacle to the logs or to the request
        // is no error any more: the code is 0 and the log can still be read in c.
        EXPECT_EQ(run("text_file \"@/o/a\" \"x\" delete_dir \"@/c/images\" move_log_files_tmp delete_dir "
                      "\"@/c\" finalized_deleted eof"),
                  0)
            << log();
        EXPECT_EQ(result.status, FINALIZE_STATUS_FINALIZED_DELETED);
        EXPECT_TRUE(exists("c/log/exec.log"));
        EXPECT_FALSE(exists("c/images"));
        std::filesystem::remove_all(folder / "c");
        write_request();
    }
}

TEST_F(finalize_exec_test, write_protected_files_are_refused)
{
    folder.file("in", "page");
    if (geteuid() == 0) { // who may write them
        constexpr uid_t NOBODY = 65534;
        for (const auto &entry : std::filesystem::recursive_directory_iterator(folder.path()))
            ASSERT_EQ(chown(entry.path().c_str(), NOBODY, NOBODY), 0);
        // The iterator leaves out the folder itself, so it gets its new owner here. The third
        // value keeps root as the saved user, which is what allows the change back at the end of
        // the test.
        ASSERT_TRUE(chown(folder.path().c_str(), NOBODY, NOBODY) == 0 && setresuid(NOBODY, NOBODY, 0) == 0);
    }
    for (const char *commands :
         {"copy \"@/in\" \"@/o/x\" eof", "move \"@/in\" \"@/o/x\" eof", "text_file \"@/o/x\" \"1\" eof",
          "callext dstfile=\"@/o/x\" prg=\"kvn-copy\" parh=\"@/in\" parh=\"@/o/x\"; eof",
          "callext dstfile=\"@/o/x\" prg=\"cp\" parh=\"@/in\" parh=\"@/o/x\"; eof"}) {
        std::filesystem::permissions(folder.file("o/x", "protected"), std::filesystem::perms::owner_read);
        EXPECT_NE(run(commands), 0) << commands;
        EXPECT_EQ(text("o/x"), "protected") << commands;
        std::filesystem::remove(folder / "o/x");
        std::filesystem::remove(folder / "c/finalize.job.pos");
    }
    // The same copy works once the protected file is gone, so the refusals above came from that
    // file and not from the change of user.
    EXPECT_EQ(run("copy \"@/in\" \"@/o/x\" eof"), 0) << log();
    if (setresuid(0, 0, 0) == 0)
        prctl(PR_SET_DUMPABLE, 1); // for the sanitizers
}

// Else it would write into the files of the resumed job.
TEST_F(finalize_exec_test, a_program_that_outlived_its_job_ends_before_the_job_goes_on)
{
    prctl(PR_SET_CHILD_SUBREAPER, 1);
    // mkdir succeeds once. The first start therefore sleeps before it writes, while a later one
    // goes straight to the text, as the line break lets the script continue after a failed mkdir.
    script("once.sh", "mkdir \"$0.began\" && sleep 1000\necho page >\"$1\"\n");
    commands("callext dstfile=\"@/o/x\" prg=\"@/once.sh\" parh=\"@/o/x\"; eof");
    const pid_t engine = start_exec(request);
    while (!exists("once.sh.began"))
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    kill_alone(engine);
    EXPECT_EQ(run(), 0) << log();
    EXPECT_EQ(text("o/x"), "page\n");
    while (waitpid(-1, nullptr, 0) > 0) { // a "sleep" that was left would hold this up
    }
    EXPECT_EQ(errno, ECHILD);
}

// The names of the finished files are on their way to the pages.
TEST_F(finalize_exec_test, killed_among_info_files_it_leaves_whole_ones_and_writes_the_others_later)
{
    constexpr int PAGES = 40, ROUNDS = 13;
    // The kept texts are dated two seconds back and the old info files three. The files thus count
    // as older than the texts and are to be overwritten, while one that is written now is newer
    // and has to stay.
    const auto before = std::filesystem::file_time_type::clock::now() - std::chrono::seconds(2);
    const std::string old(100, 'o'), text(5000, 'n'), changed = "by a user since";
    std::chrono::steady_clock::duration whole{}; // the first one is not killed
    std::filesystem::create_directory(folder / "c/info");
    for (int round = 0; round < ROUNDS; ++round) {
        std::map<std::string, std::string> texts;
        for (int page = 0; page < PAGES; ++page) {
            const std::string path = folder.file("c/info/" + std::to_string(page), old);
            std::filesystem::last_write_time(path, before - std::chrono::seconds(1));
            texts[path] = text;
        }
        const std::string infos = folder / "c/finalize.job.infos";
        ASSERT_TRUE(finalize_keep_infos(infos, texts));
        std::filesystem::last_write_time(infos, before);
        commands("text_file \"@/o/x\" \"1\" eof");
        write_request();

        const auto began = std::chrono::steady_clock::now();
        const pid_t pid = start_exec(request);
        if (round == 0) {
            waitpid(pid, nullptr, 0);
            whole = std::chrono::steady_clock::now() - began;
        } else {
            // The time of the undisturbed run is divided into 13 parts, so round 1 kills after
            // 1/13 of it and round 12 after 12/13.
            std::this_thread::sleep_for(whole * round / ROUNDS);
            kill_alone(pid);
        }
        for (const auto &[path, its] : texts)
            ASSERT_THAT(read_text(path), testing::AnyOf(old, text)) << path;
        // A user changes one page between the kill and the next run, and the engine must not put
        // its older text over that.
        ASSERT_EQ(replace_file((folder / "c/info/0").c_str(), changed), REPLACE_OK);
        ASSERT_EQ(run(), 0) << log();
        for (const auto &[path, its] : texts)
            ASSERT_EQ(read_text(path), path.ends_with("/0") ? changed : text) << path;
        const auto left = std::filesystem::directory_iterator(folder / "c/info");
        ASSERT_EQ(std::distance(begin(left), end(left)), PAGES);
        ASSERT_FALSE(std::filesystem::exists(infos));
    }
}

TEST_F(finalize_exec_test, the_user_is_told_which_page_cannot_be_read)
{
    folder.file("in", "page");
    // /proc/self/mem can be opened, but reading it from its beginning gives an input/output error,
    // as a damaged disk would. The deletion of the images comes later in the list and must not be
    // reached.
    commands("copy \"/proc/self/mem\" \"@/o/1\" copy \"@/in\" \"@/o/2\" delete_dir \"@/c/images\" eof");
    std::string said;
    EXPECT_EQ(run({.explain = [&said](const std::string &what) { said = what; }}), FINALIZE_ERR_COPY);
    EXPECT_THAT(said, HasSubstr("Input/output error >/proc/self/mem<"));
    EXPECT_TRUE(exists("c/images"));
}

TEST_F(finalize_exec_test, nothing_of_a_job_goes_while_its_info_files_cannot_be_written)
{
    std::filesystem::create_directory(folder / "c/previews");
    folder.file("c/previews/0001", "preview");
    commands("delete_dir \"@/c/previews\" delete_dir \"@/c/info\" deleted eof");
    // The text belongs into c/info/0000, a folder that does not exist yet, so it cannot be
    // written. The deletion of the previews has to wait for it although it concerns other files;
    // once the folder is there, the same commands go through.
    ASSERT_TRUE(finalize_keep_infos(folder / "c/finalize.job.infos", {{folder / "c/info/0000/0001", "new"}}));
    EXPECT_EQ(run(), FINALIZE_ERR_WRITE_FILE);
    EXPECT_TRUE(exists("c/previews/0001"));
    std::filesystem::create_directories(folder / "c/info/0000");
    EXPECT_EQ(run(), 0) << log();
    EXPECT_FALSE(exists("c/previews"));
}

// Pages are copied, moved and given to programs, one of which changes its file in place, in steps, and never
// the same way twice. All of them share one temporary file. "kvn-copy" is not there: finalize does it itself.
class killed_finalize_test : public finalize_exec_test
{
protected:
    std::string page(int number) const
    {
        // A page has between 200 and 800 lines: page 3 has 500, page 6 has 800 and page 7 again
        // 200. Its lines carry its number, so a text that was cut off or mixed from two pages is
        // noticed.
        std::string line = "page " + std::to_string(number) + "\n", text;
        for (int i = 0; i < 200 + 100 * (number % 7); ++i)
            text += line;
        return text;
    }

    void new_job(int its_pages)
    {
        pages = its_pages;
        for (const char *directory : {"c", "o", "t"})
            std::filesystem::remove_all(folder / directory);
        for (const char *directory : {"c/images", "o", "t"})
            std::filesystem::create_directories(folder / directory);
        // stamp.sh empties its file and writes it back in two steps, so a kill in between leaves
        // it damaged. Run on a file that is already done, it would add another stamped line.
        const std::string copy = script("copy.sh", "cat \"$1\" >\"$2\"\n"),
                          stamp = script("stamp.sh", "text=$(cat \"$1\")\n>\"$1\"\n"
                                                     "echo \"$text\" >>\"$1\"\necho stamped >>\"$1\"\n");
        auto call = [](const std::string &program, const std::string &from, const std::string &to,
                       const std::string &more = "") {
            return "callext dstfile=\"" + to + "\" prg=\"" + program + "\" parh=\"" + from + "\" parh=\"" +
                   to + "\" " + more + ";\n";
        };
        std::string body = "delete_file \"@/o/moved-0\"\n"; // an older one, in the place of the new
        folder.file("o/moved-0", "old");
        for (int i = 0; i < pages; ++i) {
            const std::string n = std::to_string(i);
            folder.file("c/images/a" + n, page(i));
            folder.file("c/images/b" + n, page(1000 + i));
            body += "copy \"@/c/images/a" + n + "\" \"@/o/copied-" + n + "\"\n";
            // The move leaves no second copy of this page, so after it the page cannot be made
            // again from its source.
            body += "move_file \"images/b" + n + "\" \"moved-" + n + "\"\n";
            if (i % 3 == 0)
                body += call(stamp, "@/o/copied-" + n, "@/o/copied-" + n, "delete_dst=0") +
                        "delete_file \"@/t/shared\"\n";
        }
        script("tesseract", "cat \"$1\" >\"$2\"\n");
        // The sizeof counts the closing zero and gives 10, as many characters as "#!/bin/sh" and
        // its line break have together. What remains is the body, to which script() adds the first
        // line again.
        script("exiftool", read_text(stamp).substr(sizeof "#!/bin/sh"));
        for (int i = 0; i < pages; ++i) {
            folder.file("c/images/" + std::to_string(i), page(i));
            body += page_commands(i);
        }
        body += "srcid \"null\" single\n";
        for (int i = 0; i < pages; ++i) {
            const std::string n = std::to_string(i);
            // The pages pass through one t/shared, so after a kill it may hold another page than
            // the next command expects. The numbers in o/index show an append that was lost or
            // done twice.
            body += call(copy, "@/c/images/a" + n, "@/t/shared") + call(copy, "@/t/shared", "@/o/made-" + n) +
                    call("kvn-copy", "@/t/shared", "@/o/page-" + n) + "echo append \"" + n +
                    " \" \"@/o/index\"\n";
        }
        commands(body + "deleted delete_dir \"@/c/images\" move_log_files_tmp delete_dir \"@/c\"\neof");
        write_request("int Asked " + std::to_string(time(nullptr)));
    }

    void check_job()
    {
        // Works out the contents from the number of pages alone. A file that is found is taken out
        // of the map, so an unexpected name fails at once and a missing file leaves an entry.
        std::map<std::string, std::string> expected;
        std::string index;
        for (int i = 0; i < pages; ++i) {
            const std::string n = std::to_string(i);
            expected["copied-" + n] = page(i) + (i % 3 == 0 ? "stamped\n" : "");
            expected["moved-" + n] = page(1000 + i);
            expected["read-" + n] = page(i) + "stamped\n";
            expected["made-" + n] = expected["page-" + n] = page(i);
            index += n + ' ';
        }
        expected["index"] = index;
        for (const auto &entry : std::filesystem::directory_iterator(folder / "o")) {
            const std::string name = entry.path().filename();
            ASSERT_TRUE(expected.contains(name)) << name;
            ASSERT_EQ(read_text(entry.path()), expected[name]) << name;
            expected.erase(name);
        }
        // The message is built only when the check fails, so begin() is not followed in an empty
        // map.
        EXPECT_EQ(expected.size(), 0) << expected.begin()->first;
        EXPECT_FALSE(exists("c"));
        EXPECT_TRUE(exists("t/7/log/exec.log"));
    }

    int pages = 0;
};

// KVN_KILLS=1000 for a long run, each time a different one.
TEST_F(killed_finalize_test, every_file_arrives_once_and_whole)
{
    const char *wanted = getenv("KVN_KILLS");
    const int kills = wanted ? atoi(wanted) : 30;
    // Without the variable the seed is 1 and the random numbers are the same each time, though the
    // moment that a delay hits still depends on the speed of the machine.
    const unsigned seed = wanted ? std::random_device()() : 1;
    SCOPED_TRACE("seed " + std::to_string(seed));
    std::mt19937 random(seed);
    prctl(PR_SET_CHILD_SUBREAPER, 1);
    new_job(12);
    int jobs = 0;
    // Only processes that still ran after the delay are counted. A killed job is started again as
    // it is, so one job can be killed many times before its files are checked.
    for (int killed = 0; killed < kills;) {
        const pid_t pid = start_exec(request);
        std::this_thread::sleep_for(std::chrono::microseconds(random() % 200'000));
        if (waitpid(pid, nullptr, WNOHANG) == 0) {
            if (random() % 2)
                kill_with_children(pid);
            else // a lack of memory takes the largest process only
                kill_alone(pid);
            ++killed;
            continue;
        }
        // The process has ended by itself here. Another run on top of that must also give 0, and
        // check_job() then sees whether it has repeated anything.
        ASSERT_EQ(run(), 0) << text("t/7/log/exec.log") << log();
        // A failed ASSERT leaves only check_job() itself, so the failure has to be passed on here
        // to end the test.
        ASSERT_NO_FATAL_FAILURE(check_job());
        ++jobs;
        new_job(random() % 4 ? 1 : 12); // short ones, for the moments around the end
    }
    ASSERT_EQ(run(), 0) << log();
    EXPECT_EQ(result.status, FINALIZE_STATUS_DELETED);
    check_job();
    RecordProperty("jobs", jobs);
}

} // namespace
