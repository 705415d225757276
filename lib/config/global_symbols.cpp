#include "config/global_symbols.h"

#include "foundation/clv_path.h"
#include "foundation/log.h"
#include "platform/descriptor.h"

#include <cstring>
#include <fcntl.h>
#include <grp.h>
#include <pwd.h>
#include <sys/stat.h>
#include <sys/xattr.h>

namespace
{

// Many systems give each user a group of his own, and let it write his files.
bool is_own_group(gid_t id)
{
    char user_text[1 << 12], group_text[1 << 12];
    passwd user, *found_user = nullptr;
    group its, *found_group = nullptr;
    if (getpwuid_r(geteuid(), &user, user_text, sizeof user_text, &found_user) != 0 || !found_user ||
        getgrgid_r(id, &its, group_text, sizeof group_text, &found_group) != 0 || !found_group)
        return false;
    for (char **member = its.gr_mem; *member; ++member)
        if (strcmp(*member, user.pw_name) != 0)
            return false;
    return user.pw_gid == id && strcmp(its.gr_name, user.pw_name) == 0;
}

bool others_may_write(int fd, const struct stat &status)
{
    if ((status.st_uid != 0 && status.st_uid != geteuid()) || status.st_mode & S_IWOTH)
        return true;
    // With an access list, the bit of the group stands for everybody in the list.
    return status.st_mode & S_IWGRP &&
           (!is_own_group(status.st_gid) || fgetxattr(fd, "system.posix_acl_access", nullptr, 0) > 0);
}

} // namespace

global_symbols global_symbols_read(const std::string &path)
{
    const auto [directory, name] = clv_split_path_file(path);
    const descriptor folder(open(directory.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    const descriptor file(
        openat(folder.fd, name.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC)); // no pipe may hold us
    struct stat its, folders;
    if (file.fd < 0 || fstat(file.fd, &its) != 0 || !S_ISREG(its.st_mode) || fstat(folder.fd, &folders) != 0)
        return {};
    // The file that is open here, whatever has its name by now.
    const auto cfg = kvn_cfg_read(("/proc/self/fd/" + std::to_string(file.fd)).c_str());
    if (!cfg) {
        LogPrint(LOG_TIME, "global_symbols: ERROR damaged file >%s<\n", path.c_str());
        return {};
    }
    // A user's own file is not always his own text: programs write anew what somebody else began. Others
    // could move such a file here, if they may write the folder. What root writes anew keeps its owner.
    const char *open_to_others = others_may_write(file.fd, its)                            ? "it"
                                 : its.st_uid != 0 && others_may_write(folder.fd, folders) ? "its folder"
                                                                                           : nullptr;
    if (!open_to_others)
        return {cfg, true};
    bool is_whole = true, names_some = false;
    kvn_cfg_foreach(cfg->root, [&](kvn_cfg_item &item) {
        const std::string *const text = std::get_if<std::string>(&item.value);
        if (!text && !std::holds_alternative<kvn_cfg_lang_text>(item.value))
            return;
        names_some |= !text || text->find('/') != text->npos; // else a program on the PATH, as it is anyway
        item.unlink();
        is_whole = false;
    });
    if (names_some)
        LogPrint(LOG_TIME,
                 "global_symbols: WARNING programs named by >%s< are not used: others may write %s\n",
                 path.c_str(), open_to_others);
    return {cfg, is_whole};
}
