#include "config/share_list.h"

#include "config/kvn_cfg.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"

#include <algorithm>
#include <glib.h>

namespace
{

void read_info(share_entry &entry, const std::string &path)
{
    if (const auto info = kvn_cfg_read((path + "/info.kvn-cfg").c_str())) {
        entry.name = clv_str_valid(kvn_cfg_id_get_str(info->root, "Info.Name", ""));
        entry.info = kvn_cfg_id_get_str(info->root, "Info.ShortInfo", "");
    }
}

} // namespace

std::vector<share_entry> share_list(const kvn_share_path &share)
{
    std::vector<share_entry> all;
    for (const std::string &folder : {share.custom, share.system})
        for (const std::string &name : dir_list(folder.c_str())) {
            const std::string path = folder + "/" + name, id = clv_del_cmp_file_ext(name, "lang");
            if (id.starts_with(".") || id.starts_with("CVS") || (id == name && !clv_is_dir(path.c_str())))
                continue;
            auto known = std::ranges::find(all, id, &share_entry::id);
            if (known == all.end())
                known = all.insert(known, {id, "", "", path});
            if (known->name.empty())
                read_info(*known, path);
        }
    for (share_entry &entry : all)
        if (entry.name.empty())
            entry.name = clv_str_valid(entry.id);
    std::ranges::stable_sort(all, [](const share_entry &left, const share_entry &right) {
        return g_utf8_collate(left.name.c_str(), right.name.c_str()) < 0;
    });
    return all;
}
