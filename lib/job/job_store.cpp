#include "job/job_store.h"

#include "config/kvn_cfg_job_dir.h"
#include "config/kvn_cfg_text.h"
#include "config/kvn_env.h"
#include "config/kvn_version.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "platform/disk_answers.h"
#include "platform/replace_file.h"

#include <ctime>
#include <filesystem>
#include <glib.h>

namespace
{

// Settings that are changed and come back as their text.
template <class Change>
std::string changed_text(const std::string *old, Change change)
{
    auto cfg = old ? kvn_cfg_from_mem(*old) : nullptr;
    if (!cfg)
        cfg = kvn_cfg_from_mem("");
    change(cfg->root);
    return kvn_cfg_write_text(*cfg);
}

template <class Change>
void change_file(std::map<std::string, std::string> &files, const std::string &name, Change change)
{
    const auto old = files.find(name);
    files[name] = changed_text(old == files.end() ? nullptr : &old->second, change);
}

void set_text(kvn_cfg_item &root, const char *id, const std::string &text)
{
    kvn_cfg_id_set_str(root, id, text.c_str());
}

void set_record(kvn_cfg_item &root, const job_record &record)
{
    set_text(root, "Job.JobName", record.name);
    set_text(root, "Job.ShortInfo", record.info);
    if (!record.template_id.empty())
        set_text(root, "Job.JobTemplateId", record.template_id);
    if (!record.template_name.empty())
        set_text(root, "Job.JobTemplateName", record.template_name);
    kvn_cfg_id_set_int(root, "Job.JobIndexePresent", record.has_job_index);
    kvn_cfg_id_set_int(root, "Job.PageIndexePresent", record.has_page_index);
}

std::string template_folder(const std::string &id) { return id.empty() ? "default" : id; }

} // namespace

std::string clv_job_get_template_path(const std::string &template_id)
{
    const std::string shipped = gen_path({KVN_ENV.path_share, "job-templates/default"});
    for (const std::string &id : {template_folder(template_id), std::string("default")})
        if (std::string path = gen_path({KVN_ENV.path_drx_job_templates, id}); clv_is_dir(path.c_str()))
            return path;
    return shipped; // somebody has removed the user's own
}

bool job_store_same_directory(const std::string &one, const std::string &other)
{
    std::error_code error;
    return disk_answers(one) && disk_answers(other) &&
           std::filesystem::weakly_canonical(one, error) == std::filesystem::weakly_canonical(other, error);
}

std::string job_store_create(const job_files &files, const job_record &record, const std::string &capture_top,
                             job_place &made)
{
    made = {};
    std::map<std::string, std::string> texts = files.read();
    if (texts.empty())
        return lang_get_string("job", "ERROR: copy job template");
    if (!job_place_make(capture_top, "", made))
        return lang_get_string("job", "ERROR: create capture job");
    const int now = static_cast<int>(time(nullptr));
    const std::string template_id = template_folder(record.template_id);
    change_file(texts, "job", [&](kvn_cfg_item &root) {
        const std::pair<const char *, int> numbers[] = {{"Job.CreateTime", now},
                                                        {"Job.JobModificationTime", now},
                                                        {"Job.KvnVersionId", KVN_RELEASE},
                                                        {"Job.KvnMinVersionId", KVN_JOB_VERSION_ID},
                                                        {"Job.JobVersionId", KVN_JOB_VERSION_ID},
                                                        {"Job.EmbeddedVersionId", KVN_EMBEDDED_VERSION_ID},
                                                        {"Job.ImageCount", 0},
                                                        {"Job.KvnFlags", 0}};
        for (const auto &[id, number] : numbers)
            kvn_cfg_id_set_int(root, id, number);
        set_text(root, "Job.JobId", made.id);
        set_text(root, "Job.CreateWithKvnVersion", KVN_VERSION);
        kvn_cfg_unlink_item_by_id(root, "Job.DefaultTemplate");
        set_record(root, record);
        if (record.name.empty())
            set_text(root, "Job.JobName", made.id);
    });
    if (record.name.empty()) // its pages are named by it
        change_file(texts, "job-index", [&](kvn_cfg_item &root) { set_text(root, "job_name", made.id); });
    std::map<std::string, std::string> written;
    for (auto &[name, text] : texts)
        written[gen_path({made.capture, "job", template_id, name})] = std::move(text);
    written[gen_path({made.capture, "job", "job-info"})] = changed_text(nullptr, [&](kvn_cfg_item &root) {
        if (const std::string station = kvn_env_get("WORKSTATION_ID"); !station.empty())
            set_text(root, "workstation_id", station);
        kvn_cfg_id_set_int(root, "job_create_time", now);
        set_text(root, "job_create_user", g_get_user_name());
        set_text(root, "kvn_job_create_user", record.user);
        set_text(root, "job_id", made.id);
    });
    written[gen_path({made.capture, "job", "job-dir-info"})] = changed_text(
        nullptr, [&](kvn_cfg_item &root) { set_text(root, "JobDirInfo.ActiveTemplate", template_id); });

    const auto failed = [&](const char *why) {
        LogPrint(LOG_TIME, "job_store_create: %s >%s<\n", why, made.capture.c_str());
        del_dir(made.capture.c_str());
        made = {};
        return std::string(why);
    };
    for (const auto &[path, text] : written)
        if (cre_dir(nullptr, clv_split_path_file(path).directory.c_str()) != CRE_DIR_OK)
            return failed(lang_get_string("job", "ERROR: create capture job"));
    if (!job_files_write_new(written, {made.capture, capture_top}))
        return failed(lang_get_string("job", "ERROR: copy job templates to capture dir"));
    if (!job_place_announce(made))
        return failed(lang_get_string("job", "ERROR: write job file"));
    return "";
}

std::string job_store_save(const job_files &files, const job_record &record, const job_place &job)
{
    if (job.capture.empty())
        return lang_get_string("job", "ERROR: missing job capture path");
    {
        const replace_unsynced working_copy;
        const auto cfg = kvn_cfg_new(files.file("job").c_str(), LOCK_MODE_NONE);
        set_record(cfg->root, record);
        kvn_cfg_id_set_int(cfg->root, "Job.JobModificationTime", static_cast<int>(time(nullptr)));
        if (kvn_cfg_write(*cfg) != 0)
            return lang_get_string("job", "ERROR: open job file");
    }
    const std::string template_id = template_folder(record.template_id);
    if (!files.store(gen_path({job.capture, "job", template_id})))
        return lang_get_string("job", "ERROR: copy job templates to capture dir");
    if (kvn_cfg_get_active_template(job.capture.c_str()) != template_id &&
        kvn_cfg_set_active_template(job.capture.c_str(), template_id.c_str()) != 0)
        return lang_get_string("job", "ERROR: write job-dir-info file");
    return "";
}

namespace
{

void name_template(std::map<std::string, std::string> &texts, const std::string &name)
{
    change_file(texts, "job", [&](kvn_cfg_item &root) {
        set_text(root, "Job.JobTemplateId", name);
        set_text(root, "Job.JobTemplateName", name);
    });
    if (texts.contains("page-index")) // its values belong to the template
        change_file(texts, "page-index", [&](kvn_cfg_item &root) {
            if (kvn_cfg_item *group = kvn_cfg_get_first_group(root))
                group->rename(name);
        });
}

} // namespace

std::string job_store_save_template(const job_files &files, const job_record &record, const std::string &name)
{
    if (name.empty() || name.starts_with(".") || clv_path_invalid_at(name) != 0)
        return lang_get_string("job", "ERROR: create template dir");
    std::map<std::string, std::string> texts = files.read();
    if (texts.empty())
        return lang_get_string("job", "ERROR: copy job template");
    change_file(texts, "job", [&](kvn_cfg_item &root) {
        set_record(root, record);
        kvn_cfg_id_set_int(root, "Job.CreateTime", static_cast<int>(time(nullptr)));
        kvn_cfg_unlink_item_by_id(root, "Job.JobId");
    });
    name_template(texts, name);
    if (!job_files_replace(gen_path({KVN_ENV.path_drx_job_templates, name}), texts))
        return lang_get_string("job", "ERROR: copy job template");
    return "";
}

std::string job_store_rename_template(const std::string &name)
{
    const auto place = [](const std::string &id) { return gen_path({KVN_ENV.path_drx_job_templates, id}); };
    std::string kept = name + " (own)";
    for (int number = 2; clv_exists(place(kept).c_str()); ++number)
        kept = name + " (own " + std::to_string(number) + ')';
    job_files files;
    if (!files.load(place(name)))
        return "";
    std::map<std::string, std::string> texts = files.read();
    if (texts.empty())
        return "";
    name_template(texts, kept);
    return job_files_replace(place(kept), texts) && del_dir(place(name).c_str()) == 0 ? kept : "";
}

void job_store_forget_last()
{
    kvn_env_cfg_set_str("LastJob", "");
    kvn_env_cfg_write();
}
