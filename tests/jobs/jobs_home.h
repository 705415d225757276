/*
 * Gives a test a temporary home in which jobs can be made and listed. The constructor points the
 * global environment at folders below that home, copies the job templates from the test data into
 * it and swaps name_get_host for a function that answers with the home's tmp folder. The
 * destructor puts the old function back.
 */
#pragma once

#include "bin_path.h"
#include "config/kvn_env.h"
#include "config/kvn_home.h"
#include "foundation/clv_sym_file.h"
#include "job/job_list.h"
#include "jobs/job_make.h"
#include "naming/name_predefined.h"
#include "temp_folder.h"
#include "users/modes.h"

#include <gmock/gmock.h>

// A home with the templates that ship, where jobs can be made.
class jobs_home : public testing::Test
{
protected:
    jobs_home()
    {
        setenv("PATH", (bin_path() + ":" + getenv("PATH")).c_str(), 1);
        kvn_env &env = KVN_ENV;
        env.home = home.path();
        env.path_scripte = data_path("scripte");
        const std::pair<std::string kvn_env::*, const char *> directories[] = {
            {&kvn_env::path_drx_jobs, "jobs"},   {&kvn_env::path_drx_job_templates, "job-templates"},
            {&kvn_env::path_drx_tmp, "tmp"},     {&kvn_env::path_drx_finalize, "finalize"},
            {&kvn_env::path_user_cfg, "cfg"},    {&kvn_env::path_custom_image_formats, "formats"},
            {&kvn_env::path_all_user_cfg, "cfg"}};
        // "cfg" comes up twice. The second time create_directory finds the folder there and does
        // not throw, and the path is assigned all the same.
        for (const auto &[path, name] : directories)
            std::filesystem::create_directory(env.*path = home / name);
        // The target exists by now, so the content of the source lands directly in it; recursive
        // takes the template folders along.
        std::filesystem::copy(data_path("job-templates"), home / "job-templates",
                              std::filesystem::copy_options::recursive);
        std::filesystem::create_directories(kvn_get_home());
        kvn_env_volatile_set(SYM_PATH, "DEFAULT_IMAGE_PATH", (home / "capture").c_str());
        kvn_env_volatile_set(SYM_PATH, "DEFAULT_FINALIZED_IMAGES_PATH", (home / "images").c_str());
        modes_enable_user_management(false);
        // The lambda holds this, so it must be taken out again before the object goes.
        name_get_host = [this] {
            name_host host = host_before_();
            host.dravex_tmp_dir = home / "tmp";
            return host;
        };
    }
    ~jobs_home() override { name_get_host = host_before_; }

    static job_place make(const std::string &template_id, const std::string &name)
    {
        job_place made;
        EXPECT_EQ(job_make(template_id, {{"job_name", name}}, made), "");
        return made;
    }
    static std::vector<job_row> list()
    {
        std::vector<job_row> rows;
        job_list([&](const job_row &row) { rows.push_back(row); });
        return rows;
    }

    temp_folder home;

private:
    const std::function<name_host()> host_before_ = name_get_host;
};
