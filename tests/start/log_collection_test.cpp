/*
 * Gathers logs, the dump, settings and failed jobs into one file for support, and saves a log
 * together with the one before it. Both functions take the path of the log, find its neighbours by
 * name, blank out passwords on the way and return 0 or an error. The failed jobs are reached
 * through KVN_ENV.path_drx_finalize, which is set before the call.
 */
#include "start/log_collection.h"

#include "config/kvn_env.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

TEST(log_collection, holds_what_support_needs)
{
    const temp_folder folder;
    // Ends without a line break on purpose: the bundle puts one before the next heading, so that
    // heading still begins a line. After "last run", which has its own, the same rule leaves an
    // empty line.
    const std::string log = folder.file("scan.log", "this run\nno line end");
    folder.file("scan.log.old", "last run\n");
    folder.file("scan.dump", "crashed in\n");
    std::filesystem::create_directories(folder / "capture/job");
    folder.file("capture/job/settings", "string passwd  \"geheim\"\n");
    std::filesystem::create_directories(folder / "failed/log");
    folder.file("failed/finalize.job", "commands\n");
    folder.file("failed/log/exec.log", "failed here\n");
    std::filesystem::create_directory(folder / "finalize");
    // This file lies in the finalize folder and points to the job's folder elsewhere, so
    // finalize.job and exec.log are found by following JobCapturePath. The / binds tighter than
    // the +, so the path is complete before it is joined to the text.
    folder.file("finalize/1-finalize-error",
                "version=1\ngroup \"FinalizeJob\" { string JobCapturePath \"" + folder / "failed" + "\" }\n");
    KVN_ENV.path_drx_finalize = folder / "finalize";

    const std::string bundle = folder / "bundle";
    ASSERT_EQ(log_collection_write(log.c_str(), bundle.c_str(), (folder / "capture").c_str(), nullptr), 0);
    EXPECT_EQ(read_text(bundle), "LOG_FILE_NAME: scan.log\nthis run\nno line end"
                                 "\nLOG_FILE_NAME: scan.log.old\nlast run\n"
                                 "\nLOG_FILE_NAME: Dump file\ncrashed in\n"
                                 "\nLOG_FILE_NAME_TEMPL: \"settings\"\nstring passwd  ***\n"
                                 "\nLOG_FILE_NAME: finalize.job\ncommands\n"
                                 "LOG_FILE_NAME: exec.log\nfailed here\n"
                                 "LOG_FILE_EOF: Saved by user\n");
    EXPECT_EQ(std::filesystem::status(bundle).permissions(), std::filesystem::perms(0600));

    // A missing folder is not created for the bundle; the call fails instead.
    EXPECT_NE(log_collection_write(log.c_str(), (folder / "missing/bundle").c_str(), nullptr, nullptr), 0);
}

TEST(log_collection, saves_the_log_alone_with_the_one_before_it)
{
    const temp_folder folder;
    const std::string log = folder.file("scan.log", "this run\nproxy_password=geheim\n");
    ASSERT_EQ(log_save(log, folder / "first.log"), 0);
    // With no earlier log there is nothing to save beside it, and that is no error.
    EXPECT_FALSE(std::filesystem::exists(folder / "first.log.old"));
    folder.file("scan.log.old", "last run\n");
    ASSERT_EQ(log_save(log, folder / "for support.log"), 0);
    // The password is hidden in the form key=value too, not just in the quoted form of a settings
    // file.
    EXPECT_EQ(read_text(folder / "for support.log"), "this run\nproxy_password=***\n");
    EXPECT_EQ(read_text(folder / "for support.log.old"), "last run\n");
    EXPECT_NE(log_save(log, folder / "missing/for support.log"), 0);
}

TEST(log_collection, never_takes_the_place_of_the_log)
{
    const temp_folder folder;
    const std::string log = folder.file("scan.log", "this run\n"),
                      last = folder.file("scan.log.old", "last\n");
    // The earlier log is as protected as the current one. The contents are compared after the
    // loop, because a refusal that came after opening the target could already have emptied it.
    for (const std::string &target : {log, last}) {
        EXPECT_EQ(log_save(log, target), EEXIST);
        EXPECT_EQ(log_collection_write(log.c_str(), target.c_str(), nullptr, nullptr), EEXIST);
    }
    EXPECT_EQ(read_text(log), "this run\n");
    EXPECT_EQ(read_text(last), "last\n");
}
