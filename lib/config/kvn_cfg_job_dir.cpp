#include "config/kvn_cfg_job_dir.h"

#include "config/kvn_cfg.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"

namespace
{

constexpr const char *ACTIVE_TEMPLATE = "JobDirInfo.ActiveTemplate";

std::string info_file(const char *job_directory)
{
    return gen_path({job_directory ? job_directory : "", "job", "job-dir-info"});
}

// Jobs come from other machines too: their template must not lead out of the job's directory.
bool is_directory_name(const std::string &name)
{
    return name.find_first_of("/\\") == name.npos && name != "." && name != "..";
}

} // namespace

std::string kvn_cfg_get_active_template(const char *job_directory)
{
    std::string path = info_file(job_directory);
    auto cfg = kvn_cfg_open(path.c_str(), LOCK_MODE_NONE);
    std::string name =
        cfg && !cfg->read_error ? kvn_cfg_id_get_str(cfg->root, ACTIVE_TEMPLATE, "default") : "";
    if (!name.empty() && is_directory_name(name))
        return name;
    LogPrint(LOG_TIME | LOG_STDOUT, "kvn_cfg_get_active_template: ERROR open >%s<\n", path.c_str());
    return "";
}

int kvn_cfg_set_active_template(const char *job_directory, const char *name)
{
    std::string path = info_file(job_directory);
    auto cfg = kvn_cfg_new(path.c_str(), LOCK_MODE_NONE);
    if (kvn_cfg_id_set_str(cfg->root, ACTIVE_TEMPLATE, name) == 0 && kvn_cfg_write(*cfg) == 0)
        return 0;
    LogPrint(LOG_TIME | LOG_STDOUT, "kvn_cfg_set_active_template: ERROR open >%s<\n", path.c_str());
    return 108;
}

std::string kvn_cfg_gen_job_files_path(const char *job_directory, const char *name)
{
    std::string active = kvn_cfg_get_active_template(job_directory);
    return active.empty() ? "" : gen_path({job_directory, "job", active, name ? name : ""});
}

std::string kvn_gen_num_script_path(const char *job_directory)
{
    return kvn_cfg_gen_job_files_path(job_directory, "num-script");
}

std::string kvn_gen_file_list_path(const char *job_directory)
{
    return job_directory ? gen_path({job_directory, "file-list"}) : "";
}
