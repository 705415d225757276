#include "config/moved_drive.h"

#include "foundation/clv_path.h"

#include <sys/stat.h>

namespace
{

// Whatever lies above it is on another disk.
bool is_mounted_at(const std::string &path)
{
    struct stat here, above;
    return stat(path.c_str(), &here) == 0 && stat((path + "/..").c_str(), &above) == 0 &&
           here.st_dev != above.st_dev;
}

} // namespace

moved_drive::moved_drive(const std::string &before, const std::string &now) : before_(before), now_(now)
{
    while (is_moved() && !is_mounted_at(now_)) {
        const path_parts was = clv_split_path_file(before_), is = clv_split_path_file(now_);
        if (was.file != is.file || was.directory.size() < 2 || is.directory.size() < 2)
            break;
        before_ = was.directory;
        now_ = is.directory;
    }
}

std::string moved_drive::follow(const std::string &path) const
{
    const bool is_there =
        path.starts_with(before_) && (path.size() == before_.size() || path[before_.size()] == '/');
    return is_moved() && !before_.empty() && is_there ? now_ + path.substr(before_.size()) : path;
}

bool moved_drive::follow(kvn_cfg_item &settings) const
{
    bool has_changed = false;
    kvn_cfg_foreach(settings, [&](kvn_cfg_item &item) {
        auto *const text = item.type == KVN_CFG_TYP_STRING ? std::get_if<std::string>(&item.value) : nullptr;
        if (std::string now = text ? follow(*text) : ""; text && now != *text) {
            *text = std::move(now);
            has_changed = true;
        }
    });
    return has_changed;
}
