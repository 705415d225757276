/*
 * Finalizes a job on a worker thread while this thread keeps replacing the tools file, reading it
 * again and changing a setting. The environment is up before the job is built and is taken down
 * after the worker has finished.
 */
#include "finalize/finalize_job.h"
#include "finalize/finalize_marker.h"
#include "finalize/finalize_thread.h"
#include "platform/replace_file.h"
#include "start/kvn_start.h"

// What the user changes while threads work. Only the thread sanitizer sees every fault here: .ci/run builds
// these tests with it.

TEST_F(finalize_job, tools_and_settings_are_saved_while_a_job_is_finalized)
{
    for (const char *name : {"KVN_HOME", "KVN_DATA", "KVN_ROOT"})
        setenv(name, (home / name).c_str(), 1);
    ASSERT_TRUE(kvn_read_env({.log_variable = "KVN_TEST_LOG_FILE"}));
    kvn_env_cfg_open("KVN_TEST_CFG_FILE");

    make_pages(20);
    activate({"image"});
    build();
    ASSERT_EQ(clv_finalize_job(job().c_str(), 0, true), FINALIZE_JOB_QUEUED);
    ASSERT_EQ(finalize_marker_change("17", MARKER_NEW, MARKER_JOB), 0);
    finalize_report last;
    finalize_thread worker("17", [&last](const finalize_report &report) { last = report; });
    ASSERT_TRUE(worker.start());
    // Runs at least 20 rounds and goes on while the worker is busy, so the changes overlap the job
    // to its end however long it takes.
    for (int round = 0; round < 20 || worker.busy(); ++round) {
        // A different path in each round, so a value left from the round before would be noticed.
        const std::string tool = "/opt/tools of this round/" + std::to_string(round);
        replace_file(KVN_ENV.file_global_symbols.c_str(),
                     "group GlobalSymbols { string tesseract_exe \"" + tool + "\" }");
        EXPECT_EQ(kvn_env_read_global_symbols(), 0);
        kvn_env_cfg_set_str("KvnProperties.CapturePath", tool.c_str());
        EXPECT_EQ(name_get_host().tesseract_exe, tool);
    }
    // last is filled by the worker's reports, so it is read after the wait and not before.
    worker.wait();
    EXPECT_EQ(last.status, FINALIZE_STATUS_READY) << logs();
    EXPECT_EQ(count("out/Deeds", ".jpg"), 20u);
    kvn_env_deinit();
    kvn_env_free();
}
