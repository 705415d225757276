#include "masks/mask_file.h"

#include "config/kvn_cfg.h"
#include "config/kvn_cfg_job_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_str.h"

#include <algorithm>
#include <array>

namespace
{

constexpr char ON_SCREEN[] = "current";

std::string group_of(int typ) { return typ == MASK_TOOL ? "ToolMask" : "KvnMask"; }

bool is_given(const char *text) { return text && *text; }

std::string slot_id(const char *prefix, int number)
{
    return clv_strdup_printf("%s.%04d.last_mask", prefix, number);
}

std::shared_ptr<kvn_cfg> read_file(const char *job, int typ) // null: there is none yet
{
    const std::string path = tool_misc_save_restore_mask_gen_file(job, typ);
    return clv_exists(path.c_str()) ? kvn_cfg_read(path.c_str()) : nullptr;
}

} // namespace

bool tool_misc_mask_is_command(const std::string &name)
{
    return std::ranges::any_of(
        std::to_array({"__ASK__", "__TMP__", "__BROWSER__", "__REMOVE__", "__clear__", "__current__"}),
        [&](const char *command) { return clv_str_same(name, command); });
}

std::string tool_misc_save_restore_mask_gen_file(const char *job, int typ)
{
    return job ? kvn_cfg_gen_job_files_path(job, typ == MASK_TOOL ? "scan-tool-mask" : "kvn-mask") : "";
}

int tool_misc_save_mask(const char *job, const char *name, const char *mask, int typ)
{
    const std::string path = tool_misc_save_restore_mask_gen_file(job, typ);
    if (!is_given(name) || !mask || path.empty())
        return 1;
    if (clv_str_same(name, ON_SCREEN))
        return 0;
    const auto cfg = kvn_cfg_new(path.c_str(), LOCK_MODE_NONE);
    kvn_cfg_item *masks = kvn_cfg_get_add_group(cfg->root, group_of(typ));
    if (masks->type != KVN_CFG_TYP_GROUP)
        return 1;
    // Not by an id: the name may hold dots.
    kvn_cfg_item *stored = masks->child(name);
    if (!stored)
        stored = &masks->append(std::make_unique<kvn_cfg_item>(KVN_CFG_TYP_GROUP, name));
    return kvn_cfg_id_set_str(*stored, "name", name) || kvn_cfg_id_set_str(*stored, "mask", mask) ||
           kvn_cfg_write(*cfg);
}

std::optional<std::string> tool_misc_load_mask(const char *job, const char *name, int typ)
{
    if (!name || clv_str_same(name, ON_SCREEN))
        return {};
    const auto cfg = read_file(job, typ);
    if (!cfg)
        return {};
    const kvn_cfg_item *masks = cfg->root.child(group_of(typ)),
                       *stored = masks ? masks->child(name) : nullptr;
    if (!stored) // older files hold "a.b" as a group "b" in a group "a"
        stored = kvn_cfg_search_item(cfg->root, kvn_cfg_build_name({group_of(typ), name}));
    const kvn_cfg_item *mask = stored ? stored->child("mask") : nullptr;
    const std::string *text = mask ? std::get_if<std::string>(&mask->value) : nullptr;
    return text ? std::optional(*text) : std::nullopt;
}

std::vector<std::string> tool_misc_mask_names(const char *job, int typ)
{
    std::vector<std::string> names;
    if (const auto cfg = read_file(job, typ); cfg && kvn_cfg_search_item(cfg->root, group_of(typ)))
        kvn_cfg_group_foreach(cfg->root, group_of(typ), [&](const kvn_cfg_item &stored) {
            if (stored.child("mask"))
                names.push_back(stored.name());
        });
    return names;
}

int tool_misc_save_mask_name(const char *job, const char *name, const char *prefix, int number, int typ)
{
    const std::string path = tool_misc_save_restore_mask_gen_file(job, typ);
    if (!is_given(name) || !prefix || path.empty())
        return 1;
    if (clv_str_same(name, ON_SCREEN))
        return 0;
    const auto cfg = kvn_cfg_new(path.c_str(), LOCK_MODE_NONE);
    return kvn_cfg_id_set_str(cfg->root, slot_id(prefix, number), name) || kvn_cfg_write(*cfg);
}

std::optional<std::string> tool_misc_read_mask_name(const char *job, const char *prefix, int number, int typ)
{
    if (!prefix || tool_misc_save_restore_mask_gen_file(job, typ).empty())
        return {};
    const auto cfg = read_file(job, typ);
    return cfg ? kvn_cfg_id_get_str(cfg->root, slot_id(prefix, number), ON_SCREEN) : ON_SCREEN;
}
