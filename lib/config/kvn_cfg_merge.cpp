#include "config/kvn_cfg_merge.h"

#include "config/cfg.h"
#include "foundation/clv_file.h"
#include "foundation/log.h"

namespace
{

void merge(const kvn_cfg_item &source, kvn_cfg_item &destination, bool replace)
{
    for (const auto &item : source.children()) {
        if (item->unlinked())
            continue;
        kvn_cfg_item *existing = destination.child(item->name());
        if (item->type == KVN_CFG_TYP_GROUP) {
            if (!existing)
                existing = &destination.append(kvn_cfg_dup_item(*item));
            if (existing->type != KVN_CFG_TYP_GROUP)
                return; // the two were not made for each other
            merge(*item, *existing, replace);
        } else if (!existing) {
            destination.append(kvn_cfg_dup_item(*item));
        } else if (replace) {
            if (item->type == KVN_CFG_TYP_LANG) { // takes the place of any other
                existing->clear();
                existing->type = KVN_CFG_TYP_LANG;
            }
            kvn_cfg_set(*existing, item->type, item->value);
        }
    }
}

// Of two items of one name: the one to unlink, or null.
kvn_cfg_item *superfluous(kvn_cfg_item &first, kvn_cfg_item &second)
{
    if (first.unlinked() || second.unlinked())
        return nullptr;
    if (first.type != KVN_CFG_TYP_STRING)
        return &second;
    const auto *a = std::get_if<std::string>(&first.value), *b = std::get_if<std::string>(&second.value);
    if (second.type != KVN_CFG_TYP_STRING || !a || !b || a->empty() || b->empty())
        return nullptr;
    return b->size() >= a->size() ? &first : &second;
}

void check_doublette(kvn_cfg_item &group)
{
    std::unordered_map<std::string_view, std::vector<kvn_cfg_item *>> by_name;
    for (const auto &item : group.children()) {
        if (item->unlinked() || item->type == KVN_CFG_TYP_VOID)
            continue;
        if (item->type == KVN_CFG_TYP_GROUP)
            check_doublette(*item);
        else
            by_name[item->name()].push_back(item.get());
    }
    for (const auto &[name, items] : by_name)
        for (size_t second = 1; second < items.size(); ++second)
            for (size_t first = 0; first < second; ++first)
                if (kvn_cfg_item *item = superfluous(*items[first], *items[second])) {
                    LogPrint(LOG_TIME, "kvn_cfg_check: Doublette found >%s<\n", item->name().c_str());
                    item->unlink();
                }
}

} // namespace

void kvn_cfg_merge(const kvn_cfg_item &source, kvn_cfg_item &destination)
{
    merge(source, destination, false);
}

void kvn_cfg_replace(const kvn_cfg_item &source, kvn_cfg_item &destination)
{
    merge(source, destination, true);
}

std::shared_ptr<kvn_cfg> kvn_cfg_new_merge_files(const char *source, const char *destination, lock_mode lock)
{
    // Only read: a shipped file lies where the user may neither write nor lock.
    auto from = kvn_cfg_read(source);
    auto to = kvn_cfg_new(destination, lock);
    if (from && to)
        kvn_cfg_merge(from->root, to->root);
    return to;
}

std::shared_ptr<kvn_cfg> kvn_cfg_new_merge_files_if_new(const char *source, const char *destination,
                                                        lock_mode lock)
{
    return source && destination && clv_is_newer(source, destination)
               ? kvn_cfg_new_merge_files(source, destination, lock)
               : kvn_cfg_new(destination, lock);
}

void kvn_cfg_check_doublette(kvn_cfg &cfg) { check_doublette(cfg.root); }

int kvn_cfg_check(const char *path)
{
    auto cfg = kvn_cfg_open(path, LOCK_MODE_WRITE);
    if (!cfg)
        return CFG_NOT_OPENED;
    kvn_cfg_check_doublette(*cfg);
    return kvn_cfg_write(*cfg);
}
