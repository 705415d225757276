/*
 * Makes files and folders and, where the folder around them is writable for its group, opens them
 * to that group despite the umask. Creation comes first; the sharing then works on a descriptor,
 * not on the name. A failure to share goes unreported: the makers' results tell of creating and
 * opening only.
 */
#include "platform/share_with_group.h"

#include "platform/descriptor.h"
#include "platform/sync_files.h"

#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/xattr.h>

void share_with_group(int made, const std::string &path)
{
    const std::string folder = directory_of(path);
    struct stat around, its;
    if (stat(folder.c_str(), &around) != 0 || !(around.st_mode & S_IWGRP) || fstat(made, &its) != 0 ||
        getxattr(folder.c_str(), "system.posix_acl_access", nullptr, 0) > 0) // which says itself who may what
        return;
    // The group changes before the permissions do, or the maker's own group would get them.
    if (its.st_gid != around.st_gid && fchown(made, static_cast<uid_t>(-1), around.st_gid) != 0)
        return; // a user who is no member
    // In a folder of 2775, a file of 0644 becomes 0664 and a folder of 0755 becomes 2775.
    const mode_t group = S_ISDIR(its.st_mode) ? S_IRWXG | (around.st_mode & S_ISGID) : S_IRGRP | S_IWGRP;
    if ((its.st_mode & group) != group)
        fchmod(made, (its.st_mode & 07777) | group);
}

static void share(const std::string &path, int kind)
{
    // Nobody puts a link in its place and has something else shared; and nobody waits for a pipe.
    const descriptor made(open(path.c_str(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC | kind));
    if (made.fd >= 0)
        share_with_group(made.fd, path);
}

static void share_folder(const std::string &path) { share(path, O_DIRECTORY); }

void share_file(const std::string &path) { share(path, 0); }

int make_file(const std::string &path, int flags)
{
    flags |= O_CREAT | O_CLOEXEC;
    // O_EXCL tells a new file from an old one, whose permissions stay as they are.
    const int made = open(path.c_str(), flags | O_EXCL, 0666);
    if (made >= 0)
        share_with_group(made, path);
    else if (errno == EEXIST && !(flags & O_EXCL)) // who may write it was settled before
        return open(path.c_str(), flags, 0666);
    return made;
}

FILE *make_stream(const std::string &path, int flags)
{
    const int made = make_file(path, flags | O_RDWR | O_TRUNC);
    return made < 0 ? nullptr : fdopen(made, "w+");
}

int make_folder(const std::string &path)
{
    if (mkdir(path.c_str(), 0777) != 0)
        return -1;
    share_folder(path);
    return 0;
}

int make_unique_folder(std::string &path)
{
    // The path must end in XXXXXX, which mkdtemp overwrites in place.
    if (!mkdtemp(path.data()))
        return -1;
    share_folder(path);
    return 0;
}
