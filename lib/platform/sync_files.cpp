/*
 * Puts files and the folders that name them on the disk. sync_files gathers both without
 * duplicates, begins their writeback together when several paths are given, and then lets at_once
 * run an fsync for each. If some fail, the reason of one of them ends in errno.
 */
#include "platform/sync_files.h"

#include "platform/at_once.h"
#include "platform/descriptor.h"

#include <atomic>
#include <fcntl.h>
#include <set>

namespace
{

int open_to_sync(const std::string &path) { return open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK); }

// 0, or the reason. What is not there any more has nothing to be synced.
int sync_one(const std::string &path)
{
    const descriptor file(open_to_sync(path));
    if (file.fd < 0)
        return errno == ENOENT ? 0 : errno;
    // fsync gives EINVAL for what cannot be synced at all, such as a pipe, and that is no failure
    // here.
    return fsync(file.fd) == 0 || errno == EINVAL ? 0 : errno;
}

} // namespace

std::string directory_of(const std::string &path)
{
    const size_t slash = path.rfind('/');
    return slash == path.npos ? "./" : path.substr(0, slash + 1);
}

bool sync_files(const std::vector<std::string> &paths)
{
    std::set<std::string> all(paths.begin(), paths.end());
    for (const std::string &path : paths)
        all.insert(directory_of(path));
    const std::vector<std::string> names(all.begin(), all.end());
    if (paths.size() > 1)
        for (const std::string &name : names) // the disk begins with all of them
            sync_file_range(descriptor(open_to_sync(name)).fd, 0, 0, SYNC_FILE_RANGE_WRITE);
    std::atomic<int> failed = 0;
    at_once(names.size(), [&](size_t i) {
        if (const int error = sync_one(names[i]))
            failed = error;
    });
    // errno belongs to each thread, so the reason has to be set again on the caller's.
    if (failed)
        errno = failed;
    return !failed;
}
