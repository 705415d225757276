#include "jobs/job_make.h"

#include "config/kvn_cfg.h"
#include "config/kvn_cfg_job_dir.h"
#include "config/kvn_cfg_text.h"
#include "config/kvn_cfg_whole.h"
#include "config/kvn_env.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/disk_trouble.h"
#include "foundation/lang.h"
#include "imgmng/img_transaction.h"
#include "job/job_store.h"
#include "jobs/index_script.h"
#include "jobs/job_check.h"
#include "naming/name_sym_cfg.h"
#include "platform/replace_file.h"
#include "users/modes.h"

#include <algorithm>

namespace
{

// The record follows what the user has filled in: its pages are named by that.
job_record read_record(const job_files &files)
{
    job_record record;
    std::shared_ptr<kvn_cfg> job, index;
    if (kvn_cfg_read_whole(files.file("job"), job) == 0) {
        record.name = kvn_cfg_id_get_str(job->root, "Job.JobName", "");
        record.info = kvn_cfg_id_get_str(job->root, "Job.ShortInfo", "");
        record.template_id = kvn_cfg_id_get_str(job->root, "Job.JobTemplateId", "");
        record.template_name = kvn_cfg_id_get_str(job->root, "Job.JobTemplateName", "");
    }
    if (kvn_cfg_read_whole(files.file("job-index"), index) == 0)
        if (const kvn_cfg_item *name = index->root.child("job_name"))
            record.name = name_cfg_text(*name);
    record.user = modes_get_user();
    const job_index_fields fields = index_script_read(files.path());
    record.has_job_index = !fields.job.empty();
    record.has_page_index = !fields.page.empty();
    return record;
}

// The form of a job's pages has other variables now. It changes together with all values that the pages have,
// or neither does, whatever stops the program.
std::string save_renamed(const job_files &files, const job_record &record, const job_place &job,
                         const index_renamed &renamed)
{
    const img_store_result opened = img_store_open(job.capture);
    const auto work = opened.store ? img_work::begin(opened.store) : nullptr;
    if (!work)
        return opened.store ? lang_get_string("job", "The pages of the job are being changed. Please save it "
                                                     "again when that has ended.")
                            : opened.error;
    std::map<std::string, std::string> texts;
    std::vector<std::string> places;
    file_list_foreach(work->list, 0, [&](int slot, const std::string &) {
        const std::string file = img_put_place(work->paths, PUT_CMD, work->id(slot));
        if (const auto values = clv_exists(file.c_str()) ? kvn_cfg_read(file.c_str()) : nullptr) {
            page_index_rename(values->root, renamed);
            texts.emplace(file, kvn_cfg_write_text(*values));
            places.push_back(file);
        }
        return 0;
    });
    const std::string form = kvn_cfg_gen_job_files_path(job.capture.c_str());
    for (const std::string &name : dir_list_rec(form.c_str()))
        places.push_back(gen_path({form, name}));
    for (const auto &[name, text] : files.read())
        places.push_back(gen_path({form, name}));
    const auto store_values = [&] {
        const replace_unsynced together; // by the commit
        return work->files.save(places) && std::ranges::all_of(texts, [&work](const auto &file) {
                   return work->files.write(file.second, file.first);
               });
    };
    const char *const failed = lang_get_string("job", "The index values of the pages cannot be stored.");
    if (!store_values())
        return failed;
    const std::string error = job_store_save(files, record, job);
    return !error.empty() || work->commit(0) ? error : failed;
}

} // namespace

std::string job_make_names(const job_files &files)
{
    const replace_unsynced working_copy;
    return job_names_write(files.path(), index_script_read(files.path()));
}

std::string job_make_set_values(const job_files &files, const job_values &values)
{
    const replace_unsynced working_copy;
    const auto index = kvn_cfg_new(files.file("job-index").c_str(), LOCK_MODE_NONE);
    for (const auto &[name, value] : values) {
        kvn_cfg_item &item = *kvn_cfg_get_handle(index->root, name);
        if (item.type == KVN_CFG_TYP_INT && value.empty())
            item.unlink(); // no number is not 0
        else
            kvn_cfg_put(item, KVN_CFG_TYP_STRING, value); // whoever reads it knows its type
    }
    return kvn_cfg_write(*index) == 0 ? "" : lang_get_string("job", "ERROR: open job-index file");
}

std::string job_make_begin(job_files &files, const std::string &template_id)
{
    const std::string source = clv_job_get_template_path(template_id);
    if (!files.load(source)) {
        const std::string why = disk_trouble(KVN_ENV.home);
        return why.empty() ? lang_get_string("job", "ERROR: Copy job template to job tmp dir!") : why;
    }
    {
        const replace_unsynced working_copy;
        const auto job = kvn_cfg_new(files.file("job").c_str(), LOCK_MODE_NONE);
        kvn_cfg_id_set_str(job->root, "Job.JobTemplateId", clv_split_path_file(source).file.c_str());
        kvn_cfg_id_set_str(job->root, "Job.JobName", "");
        if (kvn_cfg_write(*job) != 0)
            return lang_get_string("job", "ERROR: open job file");
    }
    return job_make_set_values(files, {{"finalize_path", kvn_env_get_global_finalize_path()}});
}

std::string job_make_check(const job_files &files)
{
    const std::string capture = kvn_env_get_global_capture_path();
    std::shared_ptr<kvn_cfg> index;
    if (kvn_cfg_read_whole(files.file("job-index"), index) != 0)
        index = kvn_cfg_from_mem("");
    const std::string finalize_path = kvn_cfg_id_get_str(index->root, "finalize_path", "");
    if (job_store_same_directory(capture, finalize_path))
        return lang_get_string("job", "ERROR: capture and finalize dir must be different");
    for (const std::string &folder : {capture, finalize_path})
        if (std::string error = job_check_folder(folder); !error.empty())
            return error;
    if (std::string error = job_check_name(read_record(files).name); !error.empty())
        return error;
    if (std::string error = job_make_names(files); !error.empty())
        return error;
    return job_check_files(files.path());
}

std::string job_make_end(const job_files &files, job_place &made)
{
    const std::string capture = kvn_env_get_global_capture_path();
    if (capture.empty())
        return lang_get_string("job", "ERROR: get job capture path");
    if (std::string error = job_make_check(files); !error.empty())
        return error;
    return job_store_create(files, read_record(files), capture, made);
}

std::string job_make(const std::string &template_id, const job_values &values, job_place &made)
{
    job_files files;
    if (std::string error = job_make_begin(files, template_id); !error.empty())
        return error;
    job_values all = values;
    all.try_emplace("job_name", ""); // the template may have that of the job that it was made from
    if (std::string error = job_make_set_values(files, all); !error.empty())
        return error;
    return job_make_end(files, made);
}

std::string job_make_change(const job_place &job, const job_values &values)
{
    job_files files;
    if (!files.load(kvn_cfg_gen_job_files_path(job.capture.c_str())))
        return lang_get_string("job", "ERROR: Copy job to job tmp dir!");
    if (std::string error = job_make_set_values(files, values); !error.empty())
        return error;
    return job_make_save(files, job);
}

std::string job_make_template(const job_place &job, const std::string &name)
{
    job_files files;
    if (!files.load(kvn_cfg_gen_job_files_path(job.capture.c_str())))
        return lang_get_string("job", "ERROR: Copy job to job tmp dir!");
    return job_make_save_template(files, name);
}

std::string job_make_save(const job_files &files, const job_place &job)
{
    if (std::string error = job_make_names(files); !error.empty())
        return error;
    job_record record = read_record(files);
    record.template_id = kvn_cfg_get_active_template(job.capture.c_str());
    const index_renamed renamed =
        index_script_renamed(index_script_variables(kvn_cfg_gen_job_files_path(job.capture.c_str()), true),
                             index_script_variables(files.path(), true));
    return renamed.empty() ? job_store_save(files, record, job) : save_renamed(files, record, job, renamed);
}

std::string job_make_save_template(const job_files &files, const std::string &name)
{
    job_record record = read_record(files);
    record.name = name;
    return job_store_save_template(files, record, name);
}
