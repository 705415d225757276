#include "jobs/job_draft.h"

#include "config/kvn_cfg_job_dir.h"
#include "foundation/clv_path.h"
#include "job/job_store.h"
#include "jobs/index_script.h"
#include "jobs/job_make.h"

std::string job_draft::begin(const std::string &id)
{
    job = {};
    template_id = clv_split_path_file(clv_job_get_template_path(id)).file;
    return job_make_begin(files, id);
}

bool job_draft::load(const job_place &place)
{
    if (place.capture.empty() || !files.load(kvn_cfg_gen_job_files_path(place.capture.c_str())))
        return false;
    job = place;
    template_id = kvn_cfg_get_active_template(place.capture.c_str());
    return true;
}

std::shared_ptr<kvn_cfg> job_draft::open(const char *name) const
{
    return kvn_cfg_new(files.file(name).c_str(), LOCK_MODE_NONE);
}

bool job_draft::must_confirm_name() const
{
    return kvn_cfg_id_get_int(open("job-properties")->root, "JobProperties.ConfirmJobName", 0) != 0;
}

void job_draft::renew_variables() const
{
    *variables = job_names_get_list(files.path(), index_script_read(files.path()));
}

job_draft::form_fields job_draft::fields() const
{
    return {index_script_variables(files.path(), false), index_script_variables(files.path(), true)};
}

void job_draft::move_values(const form_fields &before) const
{
    const form_fields now = fields();
    for (const bool of_pages : {false, true}) {
        const auto values = open(of_pages ? "page-index" : "job-index");
        page_index_rename(values->root, index_script_renamed(before[of_pages], now[of_pages]));
        kvn_cfg_write(*values);
    }
}
