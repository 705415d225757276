#include "platform/sync_files.h"

#include "platform/descriptor.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <map>
#include <set>
#include <sys/stat.h>
#include <sys/vfs.h>

namespace
{

constexpr size_t FEW = 8; // files whose own syncs take less time than all that others write to the disk

// A server, or a program that serves as file system, only promises to keep what an fsync names.
bool syncs_as_a_whole(int fd)
{
    struct statfs about;
    if (fstatfs(fd, &about) != 0)
        return false;
    switch (static_cast<unsigned long>(about.f_type)) {
    case FUSE_SUPER_MAGIC:
    case NFS_SUPER_MAGIC:
    case SMB_SUPER_MAGIC:
    case CIFS_SUPER_MAGIC:
    case SMB2_SUPER_MAGIC: return false;
    default: return true;
    }
}

bool sync_each(const std::set<std::string> &paths)
{
    for (const std::string &path : paths) {
        descriptor file(open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
        if (file.fd < 0 ? errno != ENOENT : fsync(file.fd) != 0 && errno != EINVAL)
            return false;
    }
    return true;
}

} // namespace

bool sync_files(const std::vector<std::string> &paths)
{
    std::map<dev_t, std::set<std::string>> disks;
    std::map<dev_t, size_t> files;
    for (const std::string &path : std::set(paths.begin(), paths.end())) {
        const size_t slash = path.rfind('/');
        const std::string directory = slash == path.npos ? "." : path.substr(0, slash + 1);
        struct stat status;
        const bool exists = stat(path.c_str(), &status) == 0;
        if (!exists && stat(directory.c_str(), &status) != 0)
            continue;
        disks[status.st_dev].insert({path, directory});
        files[status.st_dev] += exists ? 1 : FEW + 1;
    }
    for (const auto &[disk, names] : disks) {
        descriptor any(open(names.begin()->c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
        const bool whole = files[disk] > FEW && any.fd >= 0 && syncs_as_a_whole(any.fd);
        if (whole ? syncfs(any.fd) != 0 : !sync_each(names))
            return false;
    }
    return true;
}
