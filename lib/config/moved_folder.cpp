#include "config/moved_folder.h"

#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_sym_file.h"

#include <optional>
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

// Nothing when the path does not lie there.
std::optional<std::string> moved_path(const std::string &path, const std::string &before,
                                      const std::string &now)
{
    const bool is_there = !before.empty() && path.starts_with(before) &&
                          (path.size() == before.size() || path[before.size()] == '/');
    return is_there ? std::optional(now + path.substr(before.size())) : std::nullopt;
}

} // namespace

moved_folder::moved_folder(const std::string &before, const std::string &now)
    : before_(before), now_(now), home_before_(before), home_now_(now)
{
    while (is_moved() && !is_mounted_at(now_)) {
        const path_parts was = clv_split_path_file(before_), is = clv_split_path_file(now_);
        if (was.file != is.file || was.directory.size() < 2 || is.directory.size() < 2)
            break;
        before_ = was.directory;
        now_ = is.directory;
        if (now_ == KVN_ENV.home) {
            home_before_ = before_;
            home_now_ = now_;
        }
    }
}

std::string moved_folder::follow(const std::string &path) const
{
    if (!is_moved())
        return path;
    if (const auto found = moved_path(path, home_before_, home_now_))
        return *found;
    const auto found = moved_path(path, before_, now_);
    const bool has_moved = found && (global_prop.portable || // the whole drive
                                     (!clv_exists(path.c_str()) && clv_exists(found->c_str())));
    return has_moved ? *found : path;
}

bool moved_folder::change(std::string &path) const
{
    std::string now = follow(path);
    const bool has_changed = now != path;
    path = std::move(now);
    return has_changed;
}

bool moved_folder::follow(kvn_cfg_item &settings) const
{
    bool has_changed = false;
    kvn_cfg_foreach(settings, [&](kvn_cfg_item &item) {
        if (auto *const text = std::get_if<std::string>(&item.value); text && item.type == KVN_CFG_TYP_STRING)
            has_changed |= change(*text);
    });
    return has_changed;
}

bool moved_folder::follow(clv_sym_file &variables) const
{
    bool has_changed = false;
    for (clv_sym &symbol : variables.entries)
        if (symbol.type == SYM_PATH)
            has_changed |= change(symbol.value);
    return has_changed;
}
