/*
 * Keeps a working copy of a job's files and brings its changes back to the job's folder. Loading
 * remembers the texts and where they came from; storing to that same place compares them with the
 * working copy and with the folder as it is now, and merges the two sides. A folder is written
 * anew beside the old one, synced, and then put in its place, while a file_turn is held. Reading
 * starts again when the folder has been exchanged meanwhile.
 */
#include "job/job_files.h"

#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"
#include "platform/file_turn.h"
#include "platform/name_beside.h"
#include "platform/replace_file.h"
#include "platform/sync_files.h"

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <set>
#include <sys/stat.h>
#include <unistd.h>

namespace
{

using file_texts = std::map<std::string, std::string>;

// Neither locks nor what is just being written.
bool belongs_to_job(const std::string &path)
{
    // Without a slash rfind gives npos, and npos + 1 is 0, so the whole name is looked at. Folders
    // above the file do not count.
    const std::string_view name = std::string_view(path).substr(path.rfind('/') + 1);
    return !name.starts_with(".") && !name.ends_with("-lock") && !name.ends_with("-lock-ctrl");
}

bool read_files(const std::string &directory, file_texts &texts)
{
    std::error_code error;
    std::filesystem::recursive_directory_iterator at(directory, error), end;
    for (; !error && at != end; at.increment(error)) {
        const std::string name = at->path().lexically_relative(directory);
        std::error_code gone;
        if (!belongs_to_job(name) || at->is_directory(gone))
            continue;
        // A file that has gone since it was listed is left out; another error makes the whole
        // reading fail. This needs errno as the failed read has set it.
        if (auto text = clv_read_file(at->path().c_str()))
            texts.emplace(name, std::move(*text));
        else if (errno != ENOENT)
            return false;
    }
    return !error;
}

ino_t folder_number(const std::string &directory) // 0: there is none
{
    struct stat status;
    return stat(directory.c_str(), &status) == 0 ? status.st_ino : 0;
}

// All files as they are at one moment: another program may put a new folder in this place meanwhile. False:
// not all could be read.
bool read_tree(const std::string &directory, file_texts &texts)
{
    // A folder that was put here by a rename has another inode, and the texts may then be a
    // mixture of old and new, so they are read again. A missing folder gives 0 both times, which
    // ends the loop with false.
    for (;;) {
        texts.clear();
        const ino_t before = folder_number(directory);
        const bool is_complete = before && read_files(directory, texts);
        if (folder_number(directory) == before)
            return is_complete;
    }
}

const std::string *find(const file_texts &texts, const std::string &name)
{
    const auto found = texts.find(name);
    return found == texts.end() ? nullptr : &found->second;
}

// Two missing files are the same; a missing one and an empty one are not.
bool same(const std::string *a, const std::string *b) { return a && b ? *a == *b : a == b; }

// One file after the other, so that the job is there at every moment.
bool move_files(const std::string &from, const std::string &to, const file_texts &texts)
{
    for (const auto &[name, text] : texts) {
        const std::string path = gen_path({to, name});
        if (cre_dir(nullptr, clv_split_path_file(path).directory.c_str()) != CRE_DIR_OK ||
            rename(gen_path({from, name}).c_str(), path.c_str()) != 0)
            return false;
    }
    // Old names go last, after the new files are in place. Locks and hidden files stay.
    for (const std::string &name : dir_list_rec(to.c_str()))
        if (belongs_to_job(name) && !texts.contains(name))
            clv_unlink(gen_path({to, name}).c_str());
    return true;
}

// What has been left there goes, unless it is of another account, such as a folder that root has copied.
std::string free_place_beside(const std::string &directory)
{
    // Tries the endings .new, .new1, .new2 and so on until a place is free. The caller must hold
    // the turn for the directory, or this could delete a folder that another store is just
    // filling.
    for (int left = 0;; ++left) {
        std::string beside = name_beside(directory, ".", ".new" + (left ? std::to_string(left) : ""));
        if (clv_exists(beside.c_str()))
            del_dir(beside.c_str());
        if (!clv_exists(beside.c_str()))
            return beside;
    }
}

bool replace_folder(const std::string &directory, const file_texts &texts)
{
    const std::string beside = free_place_beside(directory);
    const auto failed = [&](const char *what) {
        // Logged before del_dir, which may change errno.
        LogPrint(LOG_TIME, "job_files: ERROR %s >%s<: %s\n", what, directory.c_str(), strerror(errno));
        del_dir(beside.c_str());
        return false;
    };
    if (cre_dir(nullptr, beside.c_str()) != CRE_DIR_OK)
        return failed("create");
    file_texts files;
    for (const auto &[name, text] : texts) {
        const std::string path = gen_path({beside, name});
        if (cre_dir(nullptr, clv_split_path_file(path).directory.c_str()) != CRE_DIR_OK)
            return failed("create");
        files.emplace(path, text);
    }
    // The new files must be on disk before the rename, or a crash could leave the job's name on a
    // folder with unfinished files.
    if (!job_files_write_new(files))
        return failed("write");
    // This succeeds where no folder exists yet. EEXIST and ENOTEMPTY mean that there is an old one
    // to exchange.
    if (rename_new(beside.c_str(), directory.c_str()) != 0) {
        if (errno != EEXIST && errno != ENOTEMPTY)
            return failed("rename");
        // Both change their names at once; a network disk cannot do that.
        if (renameat2(AT_FDCWD, beside.c_str(), AT_FDCWD, directory.c_str(), RENAME_EXCHANGE) != 0 &&
            !move_files(beside, directory, texts))
            return failed("rename");
    }
    sync_files({directory_of(directory), directory + '/'});
    // After an exchange the old files lie here; after move_files, what is left of the emptied
    // folder.
    if (clv_exists(beside.c_str()))
        del_dir(beside.c_str());
    return true;
}

} // namespace

std::string job_files::file(const char *name) const { return gen_path({path(), name}); }

bool job_files::load(const std::string &directory)
{
    // The source is read whole before the working copy is emptied, so a failed reading deletes no
    // files there.
    if (path().empty() || !read_tree(directory, loaded_))
        return false;
    bool is_complete = true;
    source_ = directory;
    del_dir(path().c_str(), DEL_DIR_KEEP);
    const replace_unsynced working_copy;
    for (const auto &[name, text] : loaded_) {
        const std::string target = gen_path({path(), name});
        if (cre_dir(nullptr, clv_split_path_file(target).directory.c_str()) != CRE_DIR_OK ||
            replace_file(target.c_str(), text) != REPLACE_OK)
            is_complete = false;
    }
    return is_complete;
}

std::map<std::string, std::string> job_files::read() const
{
    // An empty result can mean a failed reading as well as no files.
    file_texts texts;
    return !path().empty() && read_tree(path(), texts) ? texts : file_texts();
}

bool job_files::store(const std::string &directory) const
{
    // Held from before the folder is read until it is replaced; otherwise what another store
    // writes in between would be lost.
    const file_turn turn(directory);
    file_texts ours, theirs;
    if (!turn.is_ours() || path().empty() || !read_tree(path(), ours) ||
        (directory == source_ && !read_tree(directory, theirs))) {
        LogPrint(LOG_TIME, "job_files: ERROR read >%s< or >%s<\n", path().c_str(), directory.c_str());
        return false;
    }
    // Another directory gets the working copy as it is, since the loaded texts say nothing about
    // that place.
    if (directory == source_) {
        std::set<std::string> names;
        for (const file_texts &texts : {loaded_, theirs})
            for (const auto &[name, text] : texts)
                names.insert(name);
        for (const std::string &name : names) {
            const std::string *const was = find(loaded_, name), *const is = find(theirs, name);
            // Loaded a=1 and b=1, here a=2, there b=3: the result is a=2 and b=3. Where both sides
            // have changed a file, ours stays. One deleted there and untouched here goes. Files
            // that are new here are not among these names and stay anyway.
            if (!same(find(ours, name), was) || same(is, was))
                continue; // changed here, or not there
            if (is)
                ours[name] = *is;
            else
                ours.erase(name);
        }
    }
    return replace_folder(directory, ours);
}

bool job_files_write_new(const std::map<std::string, std::string> &texts, std::vector<std::string> paths)
{
    const replace_unsynced together; // at the end
    for (const auto &[path, text] : texts) {
        if (replace_file(path.c_str(), text) != REPLACE_OK)
            return false;
        paths.push_back(path);
    }
    // PATHS are further places that the caller wants synced along with the new files.
    return sync_files(paths);
}

// Nothing is merged: a job file that TEXTS lacks is gone afterwards.
bool job_files_replace(const std::string &directory, const std::map<std::string, std::string> &texts)
{
    const file_turn turn(directory);
    return turn.is_ours() && replace_folder(directory, texts);
}
