#include "job/job_exchange.h"

#include "config/job_id.h"
#include "config/kvn_cfg_job_dir.h"
#include "config/kvn_cfg_text.h"
#include "config/kvn_env.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_lock.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "platform/file_lock.h"
#include "platform/name_beside.h"
#include "platform/replace_file.h"
#include "platform/sync_files.h"
#include "scan/file_list_files.h"

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <map>
#include <ranges>
#include <sys/stat.h>
#include <tuple>

namespace
{

constexpr char EXPORTED[] = "job/.exported"; // in an export: which job of which computer it is of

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
        if (at->is_directory(unknown)) {
            found.directories.push_back(name);
            if (name.starts_with("tmp/scan-")) // what is on its way from a scanner
                at.disable_recursion_pending();
        } else if (at->is_regular_file(unknown)) {
            found.files.push_back(name);
            found.bytes += at->file_size(unknown);
        } else if (exists(symlink_status(at->path(), unknown))) { // and has not gone since
            LogPrint(LOG_TIME, "job_exchange: ERROR no file >%s<\n", at->path().c_str());
            found.is_complete = false;
        }
    }
    if (error) {
        LogPrint(LOG_TIME, "job_exchange: ERROR read >%s<: %s\n", directory.c_str(), error.message().c_str());
        found.is_complete = false;
    }
    return found;
}

// A job on its way into a new directory, while others scan into it.
class job_copier
{
public:
    job_copier(const std::string &source, const std::string &target, const job_copy &copy)
        : source_(source), target_(target), copy_(copy)
    {
    }

    // False: something is missing there, and the directory has gone again.
    bool run()
    {
        const std::string list = kvn_gen_file_list_path(source_.c_str());
        // Nobody waits for the first times, which leave little for the last: that makes the copy the job of
        // one moment, with each page of its list.
        follow();
        follow();
        clv_lock lock;
        if (!copy_.stop.stop_requested() && file_list_hold(list, lock, copy_.stop) && follow()) {
            lock.release();
            std::vector<std::string> copied{target_};
            for (const auto &[name, its] : copied_)
                copied.push_back(gen_path({target_, name}));
            if (sync_files(copied))
                return true;
        }
        if (clv_exists(target_.c_str()))
            del_dir(target_.c_str());
        return false;
    }

private:
    using version = std::tuple<ino_t, off_t, time_t, long>;

    // Copies what is new or has changed since the last time, and removes what has gone.
    bool follow()
    {
        const tree all = read_tree(source_);
        const replace_unsynced together; // at the end
        bool is_complete = all.is_complete && cre_dir(nullptr, target_.c_str()) == CRE_DIR_OK;
        std::map<std::string, version> now;
        for (const std::string &name : all.directories) {
            is_complete &= cre_dir(nullptr, gen_path({target_, name}).c_str()) == CRE_DIR_OK;
            now[name] = {};
        }
        uint64_t done = 0;
        for (const std::string &name : all.files) {
            if (failed_ || copy_.stop.stop_requested())
                return false;
            struct stat file;
            const std::string from = gen_path({source_, name}), to = gen_path({target_, name});
            if (name == EXPORTED || name.starts_with("file-list-lock") || stat(from.c_str(), &file) != 0)
                continue; // of the copy that this one was made of; of who works there; gone
            const version its{file.st_ino, file.st_size, file.st_mtim.tv_sec, file.st_mtim.tv_nsec};
            const auto known = copied_.find(name);
            if ((known == copied_.end() || known->second != its) &&
                clv_copy_file(from.c_str(), to.c_str()) != 0) {
                if ((failed_ = clv_exists(from.c_str())))
                    return false;
                continue;
            }
            now[name] = its;
            tell(done += static_cast<uint64_t>(file.st_size), all.bytes);
        }
        for (const auto &[name, old] : copied_ | std::views::reverse) // what is in a folder goes before it
            if (std::error_code stays; !now.contains(name))
                std::filesystem::remove(gen_path({target_, name}), stays);
        copied_ = std::move(now);
        return is_complete;
    }

    void tell(uint64_t done, uint64_t all)
    {
        const int now = static_cast<int>(done * 100 / std::max<uint64_t>(all, 1));
        if (copy_.progress && now > percent_)
            copy_.progress(percent_ = now);
    }

    const std::string &source_, &target_;
    const job_copy &copy_;
    std::map<std::string, version> copied_; // and directories
    int percent_ = -1;
    bool failed_ = false; // there is no use in going on
};

bool copy_job(const std::string &source, const std::string &target, const job_copy &copy)
{
    return job_copier(source, target, copy).run();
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

std::string job_export(const job_place &job, const std::string &directory, const job_copy &copy)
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
        return lang_get_string("job", "Somebody else is exporting this job to the same folder.");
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

std::string job_import(const std::string &source, const std::string &capture_top, job_place &made,
                       const job_copy &copy)
{
    if (!clv_exists(gen_path({source, "job", "job-info"}).c_str()))
        return lang_get_string("job", "ERROR: No job present");
    if (lies_in(capture_top, source))
        return lang_get_string("job", "ERROR: Create import directory");
    const std::string id = clv_kvn_extract_job_id(std::filesystem::path(source + '/').parent_path().c_str());
    if (!job_place_make(capture_top, id, made))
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
    std::string first; // its id until now
    const auto change = [&](const std::string &path, auto act) {
        const auto text = clv_read_file(path.c_str());
        const auto cfg = text ? kvn_cfg_from_mem(*text) : nullptr;
        if (!cfg) // a damaged one stays as it is, and is told in the list
            return;
        act(cfg->root);
        texts[path] = kvn_cfg_write_text(*cfg);
    };
    change(gen_path({made.capture, "job", "job-info"}), [&](kvn_cfg_item &root) {
        first = kvn_cfg_id_get_str(root, "job_id", "");
        kvn_cfg_id_set_str(root, "workstation_id", kvn_env_get("WORKSTATION_ID").c_str());
        kvn_cfg_id_set_str(root, "job_id", made.id.c_str());
    });
    change(kvn_cfg_gen_job_files_path(made.capture.c_str(), "job"),
           [&](kvn_cfg_item &root) { kvn_cfg_id_set_str(root, "Job.JobId", made.id.c_str()); });
    // With another id it is a second job: what the first one has finalized, as the logs tell, is not its own.
    if (const std::string logs = gen_path({made.capture, "log"});
        first != made.id && clv_exists(logs.c_str()) && del_dir(logs.c_str()) != 0)
        return failed(lang_get_string("job", "ERROR: Import job"));
    if (replace_files(texts) != REPLACE_OK)
        return failed(lang_get_string("job", "ERROR: open job-index file"));
    for (const auto &[path, text] : texts)
        clv_unlink(replaced_text(path).c_str());
    if (!sync_files({capture_top}) || !job_place_announce(made))
        return failed(lang_get_string("job", "ERROR: write job file"));
    return "";
}
