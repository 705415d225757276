/*
 * Checks that job counters, kept in a folder of their own for each test, give separate numbers to
 * processes counting at once and turn down names that are no plain file names.
 */
#include "config/job_counter.h"

#include "config/kvn_env.h"
#include "temp_folder.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

namespace
{

struct counters {
    counters() { KVN_ENV.path_cfg_job_counter = folder.path(); }
    temp_folder folder;
};

} // namespace

TEST(job_counter, programs_at_once_never_get_the_same_number)
{
    const counters own;
    constexpr int programs = 4, jobs = 25;
    for (int program = 0; program < programs; ++program)
        if (fork() == 0) {
            // Four programs with 25 jobs each count from 0, so the next number must be 100; one
            // given out twice would leave it lower.
            for (int job = 0; job < jobs; ++job)
                if (!job_counter_take("n", job_counter_next("n")))
                    _exit(1);
            _exit(0);
        }
    for (int program = 0, status; program < programs; ++program) {
        wait(&status);
        EXPECT_EQ(status, 0);
    }
    EXPECT_EQ(job_counter_next("n"), programs * jobs);
}

TEST(job_counter, a_name_never_leads_out_of_the_folder)
{
    const counters own;
    for (const char *name : {"../x", "/tmp/x", "", "..", "a/b"}) {
        EXPECT_FALSE(job_counter_set(name, 1)) << name;
        EXPECT_EQ(job_counter_next(name), 0) << name;
    }
}
