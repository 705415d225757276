#include "unsaved.h"

#include "config/kvn_cfg_whole.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_path.h"
#include "lang_global.h"
#include "lang_src.h"

#include <algorithm>
#include <filesystem>
#include <glib.h>

namespace
{

constexpr char BEFORE[] = "Unsaved.Source", MINE[] = "Unsaved.Edited", ENDING[] = ".kvn-cfg";

// Without its number and ending.
std::string name_of(const std::string &source)
{
    g_autofree char *name = g_compute_checksum_for_string(G_CHECKSUM_SHA1, source.c_str(), -1);
    return name;
}

} // namespace

std::vector<unsaved_work> unsaved_read(const std::string &source)
{
    std::vector<std::string> files;
    for (const std::string &name : dir_list(LANG_GLOBAL.unsaved_dir.c_str(), ENDING))
        if (name.starts_with(name_of(source)))
            files.push_back(gen_path({LANG_GLOBAL.unsaved_dir, name}));
    std::ranges::sort(files, {}, [](const std::string &file) {
        std::error_code gone;
        return std::filesystem::last_write_time(file, gone);
    });
    std::vector<unsaved_work> all;
    for (const std::string &file : files) {
        const auto cfg = kvn_cfg_read(file.c_str());
        if (!cfg)
            continue;
        unsaved_work work{file, kvn_cfg_id_get_str(cfg->root, BEFORE, ""), nullptr, nullptr};
        work.before = lang_read_text(work.source_text, source.c_str());
        work.mine = lang_read_text(kvn_cfg_id_get_str(cfg->root, MINE, ""), source.c_str());
        if (work.before && work.mine)
            all.push_back(std::move(work));
    }
    return all;
}

std::string unsaved_write(const std::string &source, const std::string &source_text, const group_t &mine)
{
    const auto cfg = kvn_cfg_from_mem("");
    kvn_cfg_id_set_str(cfg->root, BEFORE, source_text.c_str());
    kvn_cfg_id_set_str(cfg->root, MINE, lang_text(source, mine).c_str());
    g_autofree char *number = g_uuid_string_random();
    const std::string file = gen_path({LANG_GLOBAL.unsaved_dir, name_of(source) + '-' + number + ENDING});
    cre_dir(nullptr, LANG_GLOBAL.unsaved_dir.c_str());
    return kvn_cfg_write_whole(*cfg, file) == 0 ? file : "";
}
