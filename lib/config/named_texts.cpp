#include "config/named_texts.h"

#include "config/kvn_cfg.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "platform/file_turn.h"

namespace
{

std::shared_ptr<kvn_cfg> read_file(const named_texts &texts) // null: there is none yet
{
    return clv_exists(texts.path.c_str()) ? kvn_cfg_read(texts.path.c_str()) : nullptr;
}

std::string folder_of(const named_texts &texts) { return clv_split_path_file(texts.path).directory; }

} // namespace

int named_text_save(const named_texts &texts, const char *name, const char *text)
{
    if (!name || !*name || !text || texts.path.empty())
        return 1;
    const file_turn turn(folder_of(texts)); // others keep theirs in the same file, or save the whole job
    if (!turn.is_ours())
        return 1;
    const auto cfg = kvn_cfg_new(texts.path.c_str(), LOCK_MODE_NONE);
    kvn_cfg_item *group = kvn_cfg_get_add_group(cfg->root, texts.group);
    if (!group || group->type != KVN_CFG_TYP_GROUP)
        return 1;
    // Not by an id: the name may hold dots.
    kvn_cfg_item *stored = group->child(name);
    if (!stored)
        stored = &group->append(std::make_unique<kvn_cfg_item>(KVN_CFG_TYP_GROUP, name));
    return kvn_cfg_id_set_str(*stored, "name", name) || kvn_cfg_id_set_str(*stored, texts.item, text) ||
           kvn_cfg_write(*cfg);
}

int named_text_remove(const named_texts &texts, const char *name)
{
    if (texts.path.empty())
        return 1;
    const file_turn turn(folder_of(texts));
    if (!turn.is_ours())
        return 1;
    const auto cfg =
        clv_exists(texts.path.c_str()) ? kvn_cfg_open(texts.path.c_str(), LOCK_MODE_NONE) : nullptr;
    if (!cfg || cfg->read_error)
        return 1;
    const kvn_cfg_item *const group = kvn_cfg_search_item(cfg->root, texts.group);
    kvn_cfg_item *const stored = group ? group->child(name) : nullptr;
    if (stored)
        stored->unlink();
    return stored && kvn_cfg_write(*cfg) != 0;
}

std::optional<std::string> named_text_load(const named_texts &texts, const char *name)
{
    const auto cfg = name && *name ? read_file(texts) : nullptr;
    if (!cfg)
        return {};
    const kvn_cfg_item *group = kvn_cfg_search_item(cfg->root, texts.group),
                       *stored = group ? group->child(name) : nullptr;
    if (!stored) // older files hold "a.b" as a group "b" in a group "a"
        stored = kvn_cfg_search_item(cfg->root, kvn_cfg_build_name({texts.group, name}));
    const kvn_cfg_item *item = stored ? stored->child(texts.item) : nullptr;
    const std::string *text = item ? std::get_if<std::string>(&item->value) : nullptr;
    return text ? std::optional(*text) : std::nullopt;
}

std::vector<std::string> named_text_names(const named_texts &texts)
{
    std::vector<std::string> names;
    if (const auto cfg = read_file(texts); cfg && kvn_cfg_search_item(cfg->root, texts.group))
        kvn_cfg_group_foreach(cfg->root, texts.group, [&](const kvn_cfg_item &stored) {
            if (stored.child(texts.item))
                names.push_back(stored.name());
        });
    return names;
}
