/*
 * Keeps what a job has not finished in hidden folders beside its targets, and takes changes in
 * place back when a run fails or is killed. A list named after the job leads to these folders:
 * open() writes the entry before it makes the folder, and close() removes both. keep() has the old
 * files and the list on the disk before it returns true, and the program may start after that.
 * After a kill, finalize_put_back() reads the list, brings back what unfinished commands had
 * found, and then removes the folders.
 */
#include "finalize/finalize_hidden.h"

#include "config/kvn_env.h"
#include "finalize/finalize_cmd_file.h"
#include "finalize/finalize_maker.h"
#include "finalize/finalize_program.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/disk_trouble.h"
#include "platform/descriptor.h"
#include "platform/name_beside.h"
#include "platform/process.h"
#include "platform/replace_file.h"
#include "platform/share_with_group.h"
#include "platform/sync_files.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <functional>
#include <unistd.h>

namespace
{

constexpr std::string_view HIDDEN = ".tmp-", BEFORE = ".before";

std::string list_of(const std::string &job_id)
{
    return gen_path({KVN_ENV.path_drx_finalize, "hidden-" + job_id});
}

// Its file has a null byte behind each of them. Others may write there: whatever it names, only a folder that
// is called so is looked into, and goes.
std::vector<std::string> read_list(const std::string &file)
{
    const std::string all = clv_read_file(file.c_str()).value_or("");
    std::vector<std::string> folders;
    // A path counts once its null byte is there, so half an entry at the end is passed over:
    // "/a/.tmp-x\0/b/.tm" gives /a/.tmp-x alone.
    for (size_t at = 0, end; (end = all.find('\0', at)) != all.npos; at = end + 1)
        if (std::string folder = all.substr(at, end - at);
            clv_split_path_file(folder).file.starts_with(HIDDEN))
            folders.push_back(std::move(folder));
    return folders;
}

// One on a disk that is away stays in the list: there may be something to put back.
void remove_folders(const std::set<std::string> &folders, const std::string &list)
{
    std::string left;
    for (const std::string &folder : read_list(list)) {
        std::error_code stays;
        // remove_all gives 0 for a folder that was not there and the largest number on an error,
        // so both the count and the error are looked at.
        const bool is_gone =
            folders.contains(folder) && std::filesystem::remove_all(folder, stays) > 0 && !stays;
        if (!is_gone && (clv_exists(folder.c_str()) || disk_may_be_away(folder)))
            left += folder + '\0';
    }
    if (left.empty())
        unlink(list.c_str());
    else
        replace_file(list.c_str(), left);
}

void put_back(const std::string &before, const std::string &file)
{
    // A folder in the place of the copy is how keep() notes that there was no file, so the file
    // goes; else the rename brings the old one back in one step.
    if (clv_is_dir(before.c_str()))
        unlink(file.c_str());
    else
        rename(before.c_str(), file.c_str());
}

} // namespace

finalize_hidden::finalize_hidden(const std::string &command_file, const std::string &job_id)
    : name_(std::string(HIDDEN) + name_of_place(command_file)), list_(list_of(job_id))
{
}

std::string finalize_hidden::folder_of(const std::string &file) const { return directory_of(file) + name_; }

// With the name .tmp-x, /a/b.tif below 7.before lies at /a/.tmp-x/7.before/b.tif. The folder is
// inside the target's own directory, so a rename is enough to bring the file there.
std::string finalize_hidden::place_of(const std::string &file, const std::string &below) const
{
    const std::string name = file.substr(directory_of(file).size());
    return gen_path({folder_of(file), below.empty() ? name : gen_path({below, name})});
}

bool finalize_hidden::open(const std::string &file, const std::string &below)
{
    const std::string folder = folder_of(file);
    if (!open_.contains(folder)) {
        // The entry comes first: a kill between the two steps leaves an entry without a folder,
        // which remove_folders() drops, and not a folder that nobody finds.
        const std::string entry = folder + '\0';
        const descriptor list(make_file(list_, O_WRONLY | O_APPEND));
        if (list.fd < 0 || write(list.fd, entry.data(), entry.size()) != static_cast<ssize_t>(entry.size()))
            return false;
        std::error_code error; // a power failure may have left the folder without its entry
        std::filesystem::remove_all(folder, error);
        if (make_folder(folder) != 0 && errno != EEXIST)
            return false;
        open_.insert(folder);
        is_list_synced_ = false;
    }
    return below.empty() || make_folder(gen_path({folder, below})) == 0 || errno == EEXIST;
}

bool finalize_hidden::sync_list() { return is_list_synced_ || (is_list_synced_ = sync_files({list_})); }

void finalize_hidden::close()
{
    if (open_.empty())
        return;
    remove_folders(open_, list_);
    // What could not be removed stays in open_, so that the destructor or a later call tries once
    // more.
    std::erase_if(open_, [](const std::string &folder) { return !clv_exists(folder.c_str()); });
}

// ---- changed in place ----

finalize_in_place::finalize_in_place(finalize_hidden &hidden, const finalize_command &command,
                                     const finalize_job_request &job)
    : hidden_(hidden), files_(command.files()), below_(std::to_string(command.at).append(BEFORE)), job_(job)
{
}

bool finalize_in_place::keep() const
{
    const replace_unsynced until_named;
    for (const std::string &file : files_) {
        const std::string copy = hidden_.place_of(file, below_);
        if (!hidden_.open(file, below_))
            return false;
        if (!clv_exists(file.c_str())) {
            if (make_folder(copy) != 0 && errno != EEXIST)
                return false;
            continue;
        }
        const std::string half = name_beside(copy, ".", ".tmp"); // until it is the job's own, too
        if (clv_copy_file(file.c_str(), half.c_str()) != 0)
            return false;
        finalize_mark_copy(file, half, job_);
        // Until this rename the copy has a name that finalize_put_back() passes over, so half a
        // copy is not taken for the old file.
        if (rename(half.c_str(), copy.c_str()) != 0 || !sync_files({copy}))
            return false;
    }
    return hidden_.sync_list();
}

void finalize_in_place::put_back() const
{
    for (const std::string &file : files_)
        ::put_back(hidden_.place_of(file, below_), file);
    forget();
}

void finalize_in_place::forget() const
{
    std::error_code stays; // until the run ends
    for (const std::string &file : files_)
        std::filesystem::remove_all(directory_of(hidden_.place_of(file, below_)), stays);
}

// ---- after a kill ----

bool finalize_put_back(const std::string &job_id, const std::string &capture_path)
{
    const std::string list = list_of(job_id);
    const int position = finalize_read_pos(gen_path({capture_path, FINALIZE_JOB_FILE}));
    if (position < 0 && !clv_exists(list.c_str())) // it has not begun
        return true;
    if (!process_end_owned(capture_path)) // what a killed run had started goes on writing
        return false;
    const std::vector<std::string> folders = read_list(list);

    std::vector<std::pair<int, std::filesystem::path>> changed; // by which command, and what it has found
    std::error_code error;
    // The number in front of .before is the command's position: with 5 recorded, 5.before is
    // passed over, for that command is finished, and 6.before is put back.
    for (const std::string &folder : folders)
        for (const auto &entry : std::filesystem::directory_iterator(folder, error))
            if (const int at = atoi(entry.path().filename().c_str());
                entry.path().extension() == BEFORE && at > position)
                for (const auto &before : std::filesystem::directory_iterator(entry, error))
                    if (before.path().extension() != ".tmp" || before.path().filename().string()[0] != '.')
                        changed.emplace_back(at, before); // else half a copy, and the file has not changed
    // Unless another job has made the file anew, also one of the same name. The first command has found what
    // was there before all of them.
    finalize_job_request its;
    its.earlier = finalize_own_requests(capture_path);
    // Downwards by position, so the lowest comes last and wins: 9.before/b.tif is put back first,
    // then 7.before/b.tif over it.
    std::ranges::sort(changed, std::greater());
    for (const auto &[at, before] : changed) {
        // Three steps up from /a/.tmp-x/7.before/b.tif is /a, and the file is /a/b.tif.
        const std::string file = before.parent_path().parent_path().parent_path() / before.filename();
        for (const std::string &half : finalize_halves(file))
            unlink(half.c_str());
        if (finalize_maker_of(file, its) != MAKER_ANOTHER)
            put_back(before, file);
    }
    // The names that were put back are synced before the list goes, since without it a later call
    // would not look here again.
    for (const std::string &folder : folders)
        sync_files({directory_of(folder)});
    remove_folders({folders.begin(), folders.end()}, list);
    return true;
}

void finalize_give_up(const std::string &job_id, const std::string &capture_path, const std::string &keep_as)
{
    // This needs the recorded position, which goes at the end of this function: without it the
    // copies of finished commands would be put back, too.
    finalize_put_back(job_id, capture_path);
    const std::string command_file = gen_path({capture_path, FINALIZE_JOB_FILE});
    if (!clv_exists(command_file.c_str()) || keep_as.empty() ||
        rename(command_file.c_str(), keep_as.c_str()) != 0)
        clv_unlink(command_file.c_str());
    finalize_remove_pos(command_file);
}
