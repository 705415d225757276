/*
 * Opens a job's capture directory and answers whether the job is still there, given up, or out of
 * reach for the moment. img_store_open makes the folders, gets the page list (made anew if it was
 * lost), undoes unfinished changes under the list's lock, and then builds the img_store that the
 * callers share. The state is not kept in memory: head and entry read the list at each call, and
 * the questions about the disk are put to the file system each time.
 */
#include "imgmng/img_store.h"

#include "commands/signal_hook.h"
#include "config/kvn_cfg_job_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_lock.h"
#include "foundation/clv_path.h"
#include "foundation/disk_trouble.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "imgmng/img_change.h"
#include "imgmng/img_rebuild.h"
#include "platform/stop.h"
#include "scan/file_list_files.h"
#include "scanner/drx_encode.h"

#include <algorithm>
#include <cerrno>
#include <sys/stat.h>

namespace
{

constexpr size_t LONGEST_PATH = 519;

img_list_head head_of(file_list &list)
{
    return img_list_record<img_list_head>(file_list_get_head_data(list));
}

img_store_result failed(const char *text, const std::string &path)
{
    LogPrint(LOG_TIME, "img_store_open: %s >%s<\n", text, path.c_str());
    return {nullptr, text};
}

std::string job_files_of(const std::string &capture)
{
    const std::string files = kvn_cfg_gen_job_files_path(capture.c_str());
    if (!files.empty())
        return files;
    LogPrint(LOG_TIME, "cmd_file WARNING: no active template\n");
    return gen_path({capture, "job", "default"});
}

// Device and inode tell the folder itself from another one at the same path. If stat fails, both
// stay 0, which does not match the pair of a real folder.
std::pair<dev_t, ino_t> folder_above(const std::string &capture)
{
    struct stat status {
    };
    stat(clv_split_path_file(capture).directory.c_str(), &status);
    return {status.st_dev, status.st_ino};
}

} // namespace

// The order of the members matters: the job name is taken from capture_directory before paths
// moves it away, the head is read before its_list is moved, and above_ needs paths.
img_store::img_store(std::string capture_directory, std::string files, std::shared_ptr<file_list> its_list)
    : job_name(clv_split_path_file(capture_directory).file),
      job_files(std::move(files)),
      paths(std::move(capture_directory), head_of(*its_list)),
      list(std::move(its_list)),
      above_(folder_above(paths.capture))
{
}

img_list_head img_store::head() const { return head_of(*list); }

// With the list in place its head decides. With the list gone the job counts as deleted, unless
// the disk itself is away.
bool img_store::is_given_up() const
{
    return clv_exists(file_list_path(*list).c_str()) ? head().flags & ABORT_LOCK : !is_away();
}

// A deleted list gives ENOENT under the same parent folder. Another error, such as EIO, means
// trouble with the disk. After an unmount ENOENT comes too, but the folder above is then a
// different one than when the store was made.
bool img_store::is_away() const
{
    errno = 0;
    return !clv_exists(file_list_path(*list).c_str()) &&
           (errno != ENOENT || folder_above(paths.capture) != above_);
}

// False also when the disk is not away at all: the failure then had another cause, and trying
// again because of the disk would not help. The user is told once, before the waiting; after that
// the disk is looked at every 200 ms.
bool img_store::comes_back(const std::stop_token &stop) const
{
    constexpr std::chrono::milliseconds PAUSE{200};
    if (!is_away())
        return false;
    const std::string why = disk_trouble(paths.capture);
    LogPrint(LOG_TIME, "img_store: %s\n", why.c_str());
    signal_hook_send("signal-kvn-status-line",
                     drx_encode_querry_fmt_strdup('&', {{"msg", why}, {"flags", "65"}}).c_str(),
                     SIGNAL_FROM_PROGRAM);
    while (is_away())
        if (stop_wait(stop, PAUSE))
            return false;
    return true;
}

img_list_entry img_store::entry(int slot) const
{
    auto entry = img_list_record<img_list_entry>(file_list_get_data(*list, slot));
    entry.version = std::max(entry.version, 0); // of a damaged one
    return entry;
}

// Without a brought_by, whatever page is in the slot will do. With one, the slot must still hold
// the same picture: 7 asked for and 9 found is false.
bool img_store::has(const img_seen &page) const
{
    const std::string data = page.slot > 0 ? file_list_get_data(*list, page.slot) : "";
    return !data.empty() &&
           (!page.brought_by || *page.brought_by == img_list_record<img_list_entry>(data).brought_by);
}

img_store_result img_store_open(const std::string &capture)
{
    if (capture.size() > LONGEST_PATH)
        return failed(lang_get_string("img_mng", "ERROR: job name to big"), capture);
    const std::string list_path = gen_path({capture, "file-list"});
    if (img_mng_cre_dir_and_warn(capture, false) != 0 ||
        img_mng_cre_dir_and_warn(gen_path({capture, "tmp"}), false) != 0)
        return failed(lang_get_string("img_mng", "ERROR: create capture directory"), capture);

    img_store_result result;
    if (!clv_exists(list_path.c_str())) {
        // Another program may make the list between the check and this call; `true` leaves such a
        // list alone.
        const img_rebuild_result made = img_list_rebuild(capture, true);
        if (made.error)
            return failed(made.error, list_path);
        if (made.pages > 0)
            result.error = lang_get_string("img_mng", "The list of pages was lost. It was made anew from the "
                                                      "pages on the disk: please check their order.");
    } else if (!file_list_read_write(list_path.c_str())) {
        return failed(lang_get_string("img_mng", "File List: No read or write permission"), list_path);
    }
    const std::shared_ptr<file_list> list = file_list_open(list_path.c_str());
    if (!list || file_list_get_head_data(*list).empty())
        return failed(lang_get_string("img_mng", "ERROR: Open image list"), list_path);

    // Whoever holds the lock is at work, and its own files are in "tmp".
    clv_lock lock;
    // LOCK_ERR_LOCKED is no error here: the job opens without the recovery, which would undo the
    // work of whoever holds the lock. With another lock error it opens too, but the user hears of
    // the disk.
    if (const auto error = lock.take(list_path.c_str(), LOCK_MODE_WRITE); error == LOCK_ERR_NONE) {
        img_list_head head = head_of(*list);
        if (!img_change::recover(capture, head.trans_count))
            return failed(lang_get_string("img_mng", "ERROR: copy or rename file"), capture);
        if (head.flags & ABORT_LOCK) { // it was to be deleted, and was not
            head.flags &= ~uint32_t{ABORT_LOCK};
            file_list_set_head_data(*list, img_list_data(head));
        }
        lock.release();
    } else if (error != LOCK_ERR_LOCKED) {
        result.error = disk_trouble(capture);
    }

    result.store = std::make_shared<img_store>(capture, job_files_of(capture), list);
    const img_paths &paths = result.store->paths;
    // The folder names come from the list's head by way of paths, so these folders can be made
    // only now that the store exists.
    for (int folder = 0; folder < IMG_FOLDERS; ++folder)
        img_mng_cre_dir_and_warn(paths.folder(img_folder(folder)), true);
    const std::string scripts = img_paths::folder_name(result.store->head().script_dir, "script");
    img_mng_cre_dir_and_warn(gen_path({capture, scripts}), false);
    img_mng_cre_dir_and_warn(result.store->job_files, true);
    img_mng_cre_dir_and_warn(gen_path({capture, "log"}), true);
    return result;
}
