/*
 * Checks that a job's files are looked up below its active template, which is remembered in the
 * job directory itself.
 */
#include "config/kvn_cfg_job_dir.h"

#include "temp_folder.h"

#include <gtest/gtest.h>

TEST(kvn_cfg_job_dir, a_job_directory_has_one_active_template)
{
    temp_folder folder;
    const char *job = folder.path().c_str();
    // Without the job directory the path is empty and setting a template fails.
    EXPECT_EQ(kvn_cfg_gen_job_files_path(job, "x"), "");
    EXPECT_EQ(kvn_cfg_set_active_template(job, "t2"), 108);
    std::filesystem::create_directory(folder / "job");
    EXPECT_EQ(kvn_cfg_set_active_template(job, "t2"), 0);
    EXPECT_EQ(kvn_cfg_get_active_template(job), "t2");
    EXPECT_EQ(kvn_cfg_gen_job_files_path(job, "x"), folder / "job/t2/x");
    EXPECT_EQ(kvn_cfg_gen_job_files_path(job), folder / "job/t2");
    EXPECT_EQ(kvn_gen_num_script_path(job), folder / "job/t2/num-script");

    // This overwrites the stored choice, so the template falls back to "default".
    folder.file("job/job-dir-info", "version=1\n");
    EXPECT_EQ(kvn_cfg_get_active_template(job), "default");
    // A job that somebody sent.
    kvn_cfg_set_active_template(job, "../../../home");
    EXPECT_EQ(kvn_cfg_gen_job_files_path(job, "x"), "");
}
