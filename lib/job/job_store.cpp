#include "job/job_store.h"

#include "config/global_prop.h"
#include "config/job_id.h"
#include "config/kvn_cfg_job_dir.h"
#include "config/kvn_cfg_text.h"
#include "config/kvn_cfg_whole.h"
#include "config/kvn_env.h"
#include "config/kvn_sym.h"
#include "config/kvn_version.h"
#include "config/moved_folder.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "platform/at_once.h"
#include "platform/file_lock.h"
#include "platform/name_beside.h"
#include "platform/replace_file.h"
#include "platform/share_with_group.h"
#include "platform/sync_files.h"
#include "scan/file_list.h"

#include <algorithm>
#include <cerrno>
#include <ctime>
#include <filesystem>
#include <glib.h>
#include <sys/stat.h>

namespace
{

constexpr char EXTENSION[] = ".kvn-job";
constexpr char EXPORTED[] = "job/.exported"; // in an export: which job of which computer it is of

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

std::string pointer_of(const std::string &id) { return gen_path({KVN_ENV.path_drx_jobs, id + EXTENSION}); }

// Where jobs are made known, with the release that did it.
std::vector<std::pair<std::string, int>> pointer_directories()
{
    return {{KVN_ENV.path_drx_jobs, KVN_RELEASE},
            {KVN_ENV.path_jobs_560, 560},
            {KVN_ENV.path_jobs_510, 510},
            {KVN_ENV.path_jobs_500, 500}};
}

bool is_known(const std::string &id)
{
    return std::ranges::any_of(pointer_directories(), [&](const auto &place) {
        return !place.first.empty() && clv_exists(gen_path({place.first, id + EXTENSION}).c_str());
    });
}

bool write_pointer(const job_place &job)
{
    const auto pointer = kvn_sym_open(job.pointer.c_str(), LOCK_MODE_NONE);
    if (!pointer || pointer->error)
        return false;
    kvn_sym_set(*pointer, SYM_STRING, "JOB_VERSION", std::to_string(KVN_RELEASE).c_str());
    kvn_sym_set(*pointer, SYM_PATH, "JOB_PATH", job.capture.c_str());
    kvn_sym_set(*pointer, SYM_STRING, "JOB_FINALIZE_STATUS", "0");
    return kvn_sym_write(*pointer) == 0;
}

// The names of a directory tree, from the outside in.
struct tree {
    std::vector<std::string> directories, files;
    uint64_t bytes = 0;
    bool is_complete = true;
};
tree read_tree(const std::string &directory)
{
    tree found;
    std::error_code error;
    // Pages may lie on another disk, behind a link.
    std::filesystem::recursive_directory_iterator at(
        directory, std::filesystem::directory_options::follow_directory_symlink, error);
    for (; !error && at != std::filesystem::recursive_directory_iterator(); at.increment(error)) {
        const std::string name = at->path().lexically_relative(directory).string();
        std::error_code unknown;
        if (at->is_directory(unknown))
            found.directories.push_back(name);
        else if (at->is_regular_file(unknown)) {
            found.files.push_back(name);
            found.bytes += at->file_size(unknown);
        } else {
            LogPrint(LOG_TIME, "job_store: ERROR no file >%s<\n", at->path().c_str());
            found.is_complete = false;
        }
    }
    if (error) {
        LogPrint(LOG_TIME, "job_store: ERROR read >%s<: %s\n", directory.c_str(), error.message().c_str());
        found.is_complete = false;
    }
    return found;
}

// All of a job into a new directory. False: something is missing there, and the directory has gone again.
bool copy_job(const std::string &source, const std::string &target, const job_copy &copy)
{
    const tree all = read_tree(source);
    const replace_unsynced together; // at the end
    std::vector<std::string> copied{target};
    uint64_t done = 0;
    bool is_complete = all.is_complete && cre_dir(nullptr, target.c_str()) == CRE_DIR_OK;
    for (const std::string &name : all.directories) {
        copied.push_back(gen_path({target, name}));
        is_complete = is_complete && cre_dir(nullptr, copied.back().c_str()) == CRE_DIR_OK;
    }
    int percent = -1;
    for (const std::string &name : all.files) {
        if (!is_complete || copy.stop.stop_requested())
            break;
        if (name == EXPORTED) // the copy is another one's
            continue;
        const std::string from = gen_path({source, name});
        copied.push_back(gen_path({target, name}));
        is_complete = clv_copy_file(from.c_str(), copied.back().c_str()) == 0;
        std::error_code error;
        done += std::filesystem::file_size(copied.back(), error);
        const int now = all.bytes ? static_cast<int>(done * 100 / all.bytes) : 100;
        if (copy.progress && now != percent)
            copy.progress(percent = now);
    }
    if (is_complete && !copy.stop.stop_requested() && sync_files(copied))
        return true;
    if (clv_exists(target.c_str()))
        del_dir(target.c_str());
    return false;
}

// A job that was deleted stays so: one of its id would never be listed.
bool finalize_knows(const std::string &id)
{
    return std::ranges::any_of(dir_list(KVN_ENV.path_drx_finalize.c_str()),
                               [&](const std::string &name) { return name.starts_with(id + '.'); });
}

// A capture directory of its own. Ids are times, and programs with other homes may capture on the same disk:
// what is there is another job. False: the disk takes none.
bool make_place(const std::string &capture_top, std::string id, job_place &made)
{
    if (cre_dir(nullptr, capture_top.c_str()) != CRE_DIR_OK)
        return false;
    for (;; id.clear()) {
        if (id.empty())
            id = clv_kvn_create_job_id();
        const job_place place{id, pointer_of(id), gen_path({capture_top, id})};
        if (is_known(id) || finalize_knows(id))
            continue;
        if (make_folder(place.capture) == 0) {
            made = place;
            return true;
        }
        if (errno != EEXIST)
            return false;
    }
}

// The folder with the job has another name today, and so has the one for its finished files: else they would
// go to a disk of this computer, or nowhere. The pointer comes last: until it is right, this is done again.
void follow_job(const job_place &job, const std::string &here)
{
    const moved_folder folder(job.capture, here);
    const std::string index = kvn_cfg_gen_job_files_path(here.c_str(), "job-index");
    std::shared_ptr<kvn_cfg> cfg;
    if (!index.empty() && kvn_cfg_read_whole(index, cfg) == 0 && folder.follow(cfg->root) &&
        kvn_cfg_write_whole(*cfg, index) != 0)
        return;
    const auto pointer = kvn_sym_open(job.pointer.c_str(), LOCK_MODE_NONE);
    if (!pointer || pointer->error)
        return;
    kvn_sym_set(*pointer, SYM_PATH, "JOB_PATH", here.c_str());
    kvn_sym_write(*pointer);
}

// Links followed, as far as the path is there. Empty: it cannot be reached.
std::string real_path(const std::string &path)
{
    std::error_code error;
    const std::filesystem::path real = std::filesystem::weakly_canonical(path, error);
    return error ? "" : real.string() + '/';
}

// Also when that cannot be told.
bool lies_in(const std::string &path, const std::string &directory)
{
    const std::string inner = real_path(path), outer = real_path(directory);
    return inner.empty() || outer.empty() || inner.starts_with(outer);
}

// Somebody has copied the home and works in the copy: the pages must not stay in the old one, which he may
// soon delete. Those of a job that was worked on there since are the right ones.
bool is_copied_home(const job_place &job, const std::string &here)
{
    const std::string &home = KVN_ENV.home;
    const std::string in_home = here.starts_with(home + '/') ? here.substr(home.size()) : "";
    if (in_home.empty() || !job.capture.ends_with(in_home))
        return false;
    const std::string old_home = job.capture.substr(0, job.capture.size() - in_home.size());
    const auto changed = [](const std::string &capture) {
        std::error_code error; // then it is the earliest time
        return std::filesystem::last_write_time(kvn_gen_file_list_path(capture.c_str()), error);
    };
    return clv_exists(gen_path({old_home, "jobs", job.id + EXTENSION}).c_str()) &&
           changed(here) >= changed(job.capture);
}

// Where users with homes of their own capture in one folder, another's job can have this id.
bool is_same_owners(const std::string &one, const std::string &other)
{
    struct stat a, b;
    return stat(one.c_str(), &a) == 0 && stat(other.c_str(), &b) == 0 && a.st_uid == b.st_uid;
}

// Where a job's pages are today, if not where they were captured; else empty. A drive and a home can have
// moved.
std::string find_moved_job(const job_place &job)
{
    // A removable drive has one place for all.
    for (const std::string &top :
         {kvn_env_get_global_capture_path(), global_prop.portable ? "" : kvn_env_get("DEFAULT_IMAGE_PATH")}) {
        const std::string here = gen_path({top, job.id});
        if (top.empty() || here == job.capture || !clv_is_dir(here.c_str()))
            continue;
        if (global_prop.portable || is_copied_home(job, here) ||
            (!clv_exists(job.capture.c_str()) && is_same_owners(job.pointer, here)))
            return here;
    }
    return "";
}

} // namespace

std::string kvn_job_split_job_id(const std::string &pointer)
{
    return clv_del_file_ext(clv_split_path_file(pointer).file);
}

std::string clv_job_get_template_path(const std::string &template_id)
{
    const std::string shipped = gen_path({KVN_ENV.path_share, "job-templates/default"});
    for (const std::string &id : {template_folder(template_id), std::string("default")})
        if (std::string path = gen_path({KVN_ENV.path_drx_job_templates, id}); clv_is_dir(path.c_str()))
            return path;
    return shipped; // somebody has removed the user's own
}

job_place job_place_of(const std::string &pointer)
{
    job_place place{kvn_job_split_job_id(pointer), pointer, ""};
    clv_sym_file table;
    if (clv_sym_file_read(table, pointer.c_str()))
        if (const clv_sym *path = clv_sym_file_select(table, "JOB_PATH"))
            place.capture = clv_path_comp(table, path->value.c_str()).value_or("");
    if (std::string here = place.capture.empty() ? "" : find_moved_job(place); !here.empty()) {
        follow_job(place, here);
        place.capture = std::move(here);
    }
    return place;
}

// ---- a job's life ----

bool job_store_same_directory(const std::string &one, const std::string &other)
{
    std::error_code error;
    return std::filesystem::weakly_canonical(one, error) == std::filesystem::weakly_canonical(other, error);
}

std::string job_store_create(const job_files &files, const job_record &record, const std::string &capture_top,
                             job_place &made)
{
    made = {};
    std::map<std::string, std::string> texts = files.read();
    if (texts.empty())
        return lang_get_string("job", "ERROR: copy job template");
    if (!make_place(capture_top, "", made))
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
    if (!write_pointer(made))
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

// ---- to other machines ----

namespace
{

// A folder that somebody works in has newer files.
bool is_export_of(const std::string &directory, const std::string &source)
{
    if (clv_read_file(gen_path({directory, EXPORTED}).c_str()).value_or("") != source)
        return false;
    const auto changed = [&directory](const std::string &name) {
        std::error_code unknown; // then it is the earliest time
        return std::filesystem::last_write_time(gen_path({directory, name}), unknown);
    };
    return std::ranges::none_of(read_tree(directory).files,
                                [&](const std::string &name) { return changed(name) > changed(EXPORTED); });
}

} // namespace

std::string job_store_export(const job_place &job, const std::string &directory, const job_copy &copy)
{
    const std::string station = kvn_env_get("WORKSTATION_ID");
    const std::string place = station.empty() ? directory : gen_path({directory, station});
    if (real_path(directory).empty())
        return lang_get_string("job", "ERROR: Create export directory");
    if (lies_in(directory, job.capture) || lies_in(job.capture, gen_path({place, job.id})))
        return lang_get_string("job", "The pages of the job lie there. Please choose another folder.");
    if (cre_dir(nullptr, place.c_str()) != CRE_DIR_OK)
        return lang_get_string("job", "ERROR: Create export directory");
    // Jobs of other homes may have the same id, and be exported at the same moment.
    const std::string source = name_of_place(job.capture), hidden = '.' + job.id + '.' + source;
    const std::string beside = gen_path({place, hidden + ".new"}), old = gen_path({place, hidden + ".old"});
    file_lock exporting;
    if (exporting.take(beside + ".lock") == file_lock::HELD_BY_ANOTHER)
        return lang_get_string("job", "ERROR: Export job");
    if (clv_exists(beside.c_str()))
        del_dir(beside.c_str());
    if (!copy_job(job.capture, beside, copy))
        return copy.stop.stop_requested() ? "" : lang_get_string("job", "ERROR: Export job");

    // An older export of this very job goes when the new one is whole. What else has the name stays.
    int failed = replace_file(gen_path({beside, EXPORTED}).c_str(), source) == REPLACE_OK ? EEXIST : errno;
    for (int number = 1; failed == EEXIST || failed == ENOTEMPTY; ++number) {
        const std::string name = number == 1 ? job.id : job.id + '.' + std::to_string(number);
        const std::string target = gen_path({place, name});
        const bool had_one = is_export_of(target, source);
        if (had_one && clv_exists(old.c_str()))
            del_dir(old.c_str());
        if (had_one && rename(target.c_str(), old.c_str()) != 0)
            break;
        failed = rename_new(beside.c_str(), target.c_str()) == 0 ? 0 : errno;
        if (failed && had_one)
            rename_new(old.c_str(), target.c_str());
    }
    if (failed) {
        del_dir(beside.c_str());
        return lang_get_string("job", "ERROR: Export job");
    }
    if (clv_exists(old.c_str()))
        del_dir(old.c_str());
    sync_files({place});
    return "";
}

std::string job_store_import(const std::string &source, const std::string &capture_top, job_place &made,
                             const job_copy &copy)
{
    if (!clv_exists(gen_path({source, "job", "job-info"}).c_str()))
        return lang_get_string("job", "ERROR: No job present");
    if (lies_in(capture_top, source))
        return lang_get_string("job", "ERROR: Create import directory");
    const std::string id = clv_kvn_extract_job_id(std::filesystem::path(source + '/').parent_path().c_str());
    if (!make_place(capture_top, id, made))
        return lang_get_string("job", "ERROR: Create import directory");

    const auto failed = [&](const char *why) {
        if (clv_exists(made.capture.c_str()))
            del_dir(made.capture.c_str());
        made = {};
        return std::string(why);
    };
    if (!copy_job(source, made.capture, copy))
        return failed(copy.stop.stop_requested() ? "" : lang_get_string("job", "ERROR: Import job"));
    // It is another job now, and of this workstation.
    std::map<std::string, std::string> texts;
    const auto change = [&](const std::string &path, auto act) {
        if (const auto text = clv_read_file(path.c_str()); text && kvn_cfg_from_mem(*text))
            texts[path] = changed_text(&*text, act); // a damaged one stays as it is, and is told in the list
    };
    change(gen_path({made.capture, "job", "job-info"}), [&](kvn_cfg_item &root) {
        set_text(root, "workstation_id", kvn_env_get("WORKSTATION_ID"));
        set_text(root, "job_id", made.id);
    });
    change(kvn_cfg_gen_job_files_path(made.capture.c_str(), "job"),
           [&](kvn_cfg_item &root) { set_text(root, "Job.JobId", made.id); });
    if (replace_files(texts) != REPLACE_OK)
        return failed(lang_get_string("job", "ERROR: open job-index file"));
    for (const auto &[path, text] : texts)
        clv_unlink(replaced_text(path).c_str());
    if (!sync_files({capture_top}) || !write_pointer(made))
        return failed(lang_get_string("job", "ERROR: write job file"));
    return "";
}

// ---- checks ----

job_check_code kvn_check_job_files(const std::string &capture)
{
    const auto check = [](const std::string &path, job_check_code missing, job_check_code rights) {
        const job_check_code code = !clv_exists(path.c_str())                            ? missing
                                    : clv_access(path.c_str()) != (CLV_WRITE | CLV_READ) ? rights
                                                                                         : JOB_CHECK_OK;
        if (code != JOB_CHECK_OK)
            LogPrint(LOG_TIME, "kvn_check_job_files: ERROR >%s< %s\n", path.c_str(),
                     code == missing ? "does not exist" : "permission denied");
        return code;
    };
    if (capture.empty())
        return JOB_CHECK_NO_PATH;
    if (const auto code = check(capture, JOB_CHECK_NO_CAPTURE, JOB_CHECK_CAPTURE_RIGHTS))
        return code;
    if (const auto code = check(gen_path({capture, "job"}), JOB_CHECK_NO_FILES, JOB_CHECK_FILES_RIGHTS))
        return code;
    return check(gen_path({capture, "job", "job-dir-info"}), JOB_CHECK_NO_INFO, JOB_CHECK_INFO_RIGHTS);
}

int clv_job_check_version(const std::string &capture)
{
    const std::string files = kvn_cfg_gen_job_files_path(capture.c_str(), "job");
    int result = 1;
    // The program that has worked on the job keeps what it needs in a file of its own.
    for (const std::string &path : {files, gen_path({capture, "job", "job"})}) {
        std::shared_ptr<kvn_cfg> cfg;
        if (path.empty() || kvn_cfg_read_whole(path, cfg) != 0)
            continue;
        result &= ~1;
        if (kvn_cfg_id_get_int(cfg->root, "Job.KvnMinVersionId", 0) >
            std::max(KVN_VERSION_ID, KVN_JOB_VERSION_ID))
            result |= 2;
        if (kvn_cfg_id_get_int(cfg->root, "Job.JobVersionId", 0) > KVN_JOB_VERSION_ID)
            result |= 4;
    }
    return result;
}

// ---- all of them ----

namespace
{

void explain(job_row &row, job_state state, const char *why)
{
    row.state = state;
    row.info = why;
}

void read_state(job_row &row)
{
    switch (kvn_check_job_files(row.place.capture)) {
    case JOB_CHECK_NO_CAPTURE:
        return explain(row, JOB_NO_CAPTURE, lang_get_string("job-browser", "capture path not found"));
    case JOB_CHECK_NO_PATH:
        return explain(row, JOB_NO_CAPTURE, lang_get_string("job-browser", "Corrupt job file"));
    case JOB_CHECK_CAPTURE_RIGHTS:
        return explain(row, JOB_CAPTURE_RIGHTS,
                       lang_get_string("job-browser", "Capture path permission denied"));
    case JOB_CHECK_NO_FILES:
    case JOB_CHECK_NO_INFO:
        return explain(row, JOB_NO_FILES, lang_get_string("job-browser", "Missing job dir"));
    case JOB_CHECK_FILES_RIGHTS:
    case JOB_CHECK_INFO_RIGHTS:
        return explain(row, JOB_NO_RIGHTS, lang_get_string("job-browser", "Permission denied"));
    default: return explain(row, JOB_UNKNOWN, lang_get_string("job-browser", "Unknown"));
    }
}

int release_of(int version) { return version > 6000000 ? KVN_RELEASE : version; }

} // namespace

job_row job_store_read(const std::string &pointer, int version)
{
    job_row row;
    row.place = job_place_of(pointer);
    row.name = row.place.id;
    row.version = version;
    const std::string folder = gen_path({row.place.capture, "job"});
    std::shared_ptr<kvn_cfg> info, job;
    const auto read = [](const std::string &path, std::shared_ptr<kvn_cfg> &cfg) {
        return kvn_cfg_read_whole(path, cfg) == 0;
    };
    if (row.place.capture.empty() || !read(gen_path({folder, "job-dir-info"}), info)) {
        read_state(row);
        return row;
    }
    const std::string active = kvn_cfg_id_get_str(info->root, "JobDirInfo.ActiveTemplate", "default");
    if (active.find('/') != active.npos || !read(gen_path({folder, active, "job"}), job)) {
        row.name = lang_get_string("job-browser", "ERROR: Open");
        row.state = JOB_UNKNOWN;
        return row;
    }
    kvn_cfg_item &root = job->root;
    row.created = kvn_cfg_id_get_int(root, "Job.CreateTime", 0);
    row.modified = kvn_cfg_id_get_int(root, "Job.JobModificationTime", 0);
    row.version = release_of(kvn_cfg_id_get_int(root, "Job.KvnVersionId", version));
    row.images = kvn_cfg_id_get_int(root, "Job.ImageCount", 0);
    row.template_id = kvn_cfg_id_get_str(root, "Job.JobTemplateId", "");
    row.name = kvn_cfg_id_get_str(root, "Job.JobName", "");
    row.info = kvn_cfg_id_get_str(root, "Job.ShortInfo", "");
    if (read(gen_path({folder, "job-info"}), info)) {
        row.user = kvn_cfg_id_get_str(info->root, "job_create_user", "");
        row.kvn_user = kvn_cfg_id_get_str(info->root, "kvn_job_create_user", "");
    }
    if (read(gen_path({folder, "job"}), info)) { // what the main program has noted since
        row.modified =
            kvn_cfg_id_get_int(info->root, "Job.JobModificationTime", static_cast<int>(row.modified));
        row.images = kvn_cfg_id_get_int(info->root, "Job.ImageCount", row.images);
        row.version = release_of(kvn_cfg_id_get_int(info->root, "Job.KvnVersionId", row.version));
    }
    // The job's own list knows best: it is written page by page, the number above when the job is closed.
    if (const std::string list = kvn_gen_file_list_path(row.place.capture.c_str()); clv_exists(list.c_str()))
        if (const auto pages = file_list_open(list.c_str()))
            row.images = file_list_used(*pages);
    if (row.version > KVN_RELEASE && !(global_prop.debug_flags & DEBUG_NO_JOB_VERSION_CONTROL))
        explain(row, JOB_NEWER, lang_get_string("job-browser", "Created with a newer KVN version."));
    return row;
}

void job_store_list(const std::function<void(const job_row &row)> &found, const std::stop_token &stop)
{
    struct pointer {
        std::string id, path;
        int version;
    };
    std::vector<pointer> all;
    for (const auto &[directory, version] : pointer_directories())
        if (!directory.empty())
            for (const std::string &name : dir_list(directory.c_str(), EXTENSION))
                all.push_back({kvn_job_split_job_id(name), gen_path({directory, name}), version});
    std::ranges::stable_sort(all, std::greater(), &pointer::id); // ids are times
    constexpr size_t TOGETHER = 128;                             // some wait for a disk while others are read
    for (size_t first = 0; first < all.size() && !stop.stop_requested(); first += TOGETHER) {
        std::vector<job_row> rows(std::min(TOGETHER, all.size() - first));
        at_once(rows.size(),
                [&](size_t i) { rows[i] = job_store_read(all[first + i].path, all[first + i].version); });
        std::ranges::for_each(rows, found);
    }
    // Jobs of version 4 are listed until they have been converted.
    if (KVN_ENV.path_jobs_500.empty())
        return;
    for (const std::string &name : dir_list(KVN_ENV.path_jobs_500.c_str(), ".drx-kvn-job")) {
        job_row row;
        row.place = job_place_of(gen_path({KVN_ENV.path_jobs_500, name}));
        clv_sym_file table;
        if (stop.stop_requested() || !clv_sym_file_read(table, row.place.pointer.c_str()) ||
            clv_sym_file_select(table, "JOB_CONVERTED") || is_known(row.place.id))
            continue;
        row.name = row.place.id;
        row.version = 400;
        if (!clv_sym_file_select(table, "JOB_PATH")) // it may refer to what only its conversion knows
            read_state(row);
        else
            explain(row, JOB_OLD_FORMAT, lang_get_string("job-browser", "Needs convert to KVN 5"));
        found(row);
    }
}
