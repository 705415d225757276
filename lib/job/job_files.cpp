#include "job/job_files.h"

#include "config/kvn_env.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"
#include "platform/name_beside.h"
#include "platform/replace_file.h"
#include "platform/sync_files.h"

#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <set>
#include <unistd.h>

namespace
{

constexpr char PREFIX[] = "job-files-";

// What a program that was killed has left behind.
void remove_leftovers(const std::string &directory)
{
    for (const std::string &name : dir_list(directory.c_str()))
        if (name.starts_with(PREFIX))
            if (const int owner = atoi(name.c_str() + std::strlen(PREFIX));
                owner > 0 && kill(owner, 0) != 0 && errno == ESRCH)
                del_dir(gen_path({directory, name}).c_str());
}

// Neither locks nor what is just being written.
bool belongs_to_job(const std::string &path)
{
    const std::string_view name = std::string_view(path).substr(path.rfind('/') + 1);
    return !name.starts_with(".") && !name.ends_with("-lock") && !name.ends_with("-lock-ctrl");
}

std::map<std::string, std::string> read_tree(const std::string &directory, bool &is_complete)
{
    std::map<std::string, std::string> texts;
    for (const std::string &name : dir_list_rec(directory.c_str()))
        if (belongs_to_job(name)) {
            if (auto text = clv_read_file(gen_path({directory, name}).c_str()))
                texts.emplace(name, std::move(*text));
            else if (errno != ENOENT)
                is_complete = false;
        }
    return texts;
}

const std::string *find(const std::map<std::string, std::string> &texts, const std::string &name)
{
    const auto found = texts.find(name);
    return found == texts.end() ? nullptr : &found->second;
}

bool same(const std::string *a, const std::string *b) { return a && b ? *a == *b : a == b; }

} // namespace

job_files::job_files()
{
    const std::string directory = KVN_ENV ? KVN_ENV->path_drx_tmp : std::string("/tmp");
    remove_leftovers(directory);
    std::string name = gen_path({directory, PREFIX + std::to_string(getpid()) + "-XXXXXX"});
    if (mkdtemp(name.data()))
        path_ = name;
    else
        LogPrint(LOG_TIME, "job_files: ERROR create >%s<: %s\n", name.c_str(), strerror(errno));
}

job_files::~job_files()
{
    if (!path_.empty())
        del_dir(path_.c_str());
}

std::string job_files::file(const char *name) const { return gen_path({path_, name}); }

bool job_files::load(const std::string &directory)
{
    bool is_complete = !path_.empty() && clv_is_dir(directory.c_str());
    if (!is_complete)
        return false;
    loaded_ = read_tree(directory, is_complete);
    source_ = directory;
    del_dir(path_.c_str(), DEL_DIR_KEEP);
    const replace_unsynced working_copy;
    for (const auto &[name, text] : loaded_) {
        const std::string target = gen_path({path_, name});
        if (cre_dir(nullptr, clv_split_path_file(target).directory.c_str()) != CRE_DIR_OK ||
            replace_file(target.c_str(), text) != REPLACE_OK)
            is_complete = false;
    }
    return is_complete;
}

std::map<std::string, std::string> job_files::read() const
{
    bool is_complete = true;
    return read_tree(path_, is_complete);
}

bool job_files::store(const std::string &directory) const
{
    bool is_complete = !path_.empty();
    std::map<std::string, std::string> ours = read_tree(path_, is_complete);
    if (is_complete && directory == source_) {
        const std::map<std::string, std::string> theirs = read_tree(directory, is_complete);
        std::set<std::string> names;
        for (const auto *texts : {&loaded_, &theirs})
            for (const auto &[name, text] : *texts)
                names.insert(name);
        for (const std::string &name : names) {
            const std::string *const was = find(loaded_, name), *const is = find(theirs, name);
            if (!same(find(ours, name), was) || same(is, was))
                continue; // changed here, or not there
            if (is)
                ours[name] = *is;
            else
                ours.erase(name);
        }
    }
    if (is_complete)
        return job_files_replace(directory, ours);
    LogPrint(LOG_TIME, "job_files: ERROR read >%s< or >%s<\n", path_.c_str(), directory.c_str());
    return false;
}

bool job_files_replace(const std::string &directory, const std::map<std::string, std::string> &texts)
{
    const std::string beside = name_beside(directory, ".", ".new");
    const auto failed = [&](const char *what) {
        LogPrint(LOG_TIME, "job_files: ERROR %s >%s<: %s\n", what, directory.c_str(), strerror(errno));
        del_dir(beside.c_str());
        return false;
    };
    if (clv_exists(beside.c_str()))
        del_dir(beside.c_str());
    if (cre_dir(nullptr, beside.c_str()) != CRE_DIR_OK)
        return failed("create");
    std::map<std::string, std::string> files;
    for (const auto &[name, text] : texts) {
        const std::string path = gen_path({beside, name});
        if (cre_dir(nullptr, clv_split_path_file(path).directory.c_str()) != CRE_DIR_OK)
            return failed("create");
        files.emplace(path, text);
    }
    if (replace_files(files) != REPLACE_OK)
        return failed("write");
    if (rename_new(beside.c_str(), directory.c_str()) != 0) {
        if (errno != EEXIST && errno != ENOTEMPTY)
            return failed("rename");
        // Both change their names at once; where a network disk cannot do that, one after the other.
        if (renameat2(AT_FDCWD, beside.c_str(), AT_FDCWD, directory.c_str(), RENAME_EXCHANGE) != 0) {
            const std::string old = name_beside(directory, ".", ".old");
            del_dir(old.c_str());
            if (rename(directory.c_str(), old.c_str()) != 0)
                return failed("rename");
            if (rename(beside.c_str(), directory.c_str()) != 0) {
                const int reason = errno;
                (void)!rename(old.c_str(), directory.c_str());
                errno = reason;
                return failed("rename");
            }
            del_dir(old.c_str());
        }
    }
    sync_files({directory_of(directory)});
    if (clv_exists(beside.c_str()))
        del_dir(beside.c_str());
    return true;
}
