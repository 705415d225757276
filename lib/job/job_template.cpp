#include "job/job_template.h"

#include "config/kvn_cfg.h"
#include "config/kvn_cfg_whole.h"
#include "config/kvn_env.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "platform/replace_file.h"

#include <algorithm>
#include <glib.h>

namespace
{

constexpr char QUICK_SELECT[] = "JobLocal.QuickSelectCombo";

std::string place_of(const std::string &name) { return gen_path({KVN_ENV.path_drx_job_templates, name}); }
std::string removed_place(const job_template &which) { return place_of(".removed-" + which.id); }

job_template read_template(const std::string &id)
{
    job_template found;
    found.id = id;
    found.name = clv_str_valid(id);
    std::shared_ptr<kvn_cfg> cfg;
    if (kvn_cfg_read_whole(gen_path({found.path(), "job-local"}), cfg) == 0)
        found.quick_select = kvn_cfg_id_get_int(cfg->root, QUICK_SELECT, 1) != 0;
    if (kvn_cfg_read_whole(gen_path({found.path(), "job"}), cfg) != 0) {
        found.info = lang_get_string("job-browser", "ERROR: Empty template directory");
        found.quick_select = false;
        return found;
    }
    found.name = clv_str_valid(kvn_cfg_id_get_str(cfg->root, "Job.JobTemplateName", id.c_str()));
    found.info = kvn_cfg_id_get_str(cfg->root, "Job.ShortInfo", "");
    found.created = kvn_cfg_id_get_int(cfg->root, "Job.CreateTime", 0);
    found.ships = kvn_cfg_id_get_int(cfg->root, "Job.DefaultTemplate", 0) != 0;
    return found;
}

} // namespace

std::string job_template::path() const { return place_of(id); }

std::vector<job_template> job_template_list()
{
    std::vector<job_template> all;
    for (const std::string &name : dir_list(KVN_ENV.path_drx_job_templates.c_str()))
        if (!name.starts_with(".") && clv_is_dir(place_of(name).c_str()))
            all.push_back(read_template(name));
    std::ranges::stable_sort(all, [](const job_template &left, const job_template &right) {
        return g_utf8_collate(left.name.c_str(), right.name.c_str()) < 0;
    });
    return all;
}

bool job_template_set_quick_select(const job_template &which, bool on)
{
    const std::string path = gen_path({which.path(), "job-local"});
    std::shared_ptr<kvn_cfg> cfg;
    if (kvn_cfg_read_whole(path, cfg) != 0)
        cfg = kvn_cfg_from_mem("");
    kvn_cfg_id_set_int(cfg->root, QUICK_SELECT, on);
    return kvn_cfg_write_whole(*cfg, path) == 0;
}

bool job_template_remove(const job_template &which)
{
    if (!which.may_go())
        return false;
    job_template_forget(which); // of an earlier time
    return rename_new(which.path().c_str(), removed_place(which).c_str()) == 0;
}

bool job_template_bring_back(const job_template &which)
{
    return rename_new(removed_place(which).c_str(), which.path().c_str()) == 0;
}

void job_template_forget(const job_template &which)
{
    if (clv_exists(removed_place(which).c_str()))
        del_dir(removed_place(which).c_str());
}
