/*
 * Moves the items of a settings file from its storage-class groups up into the group above, keeps
 * the class as a number in each item, and writes the file back as content version 1.
 */
#include "kvn_cfg_cmd_file.h"

#include "config/cfg.h"
#include "config/kvn_cfg.h"

namespace
{

constexpr const char *STORAGE_CLASSES[] = {"persistent", "local", "evolving", "previous"}; // 1 to 4

// Everything else in the group stays where it is, so that a second conversion changes nothing.
void lift_items(kvn_cfg_item &group)
{
    int storage_class = 0;
    for (const char *name : STORAGE_CLASSES) {
        // Counted before the skip, so a missing group shifts nothing: "evolving" gives 3 even
        // without "local".
        ++storage_class;
        kvn_cfg_item *stored = group.child(name);
        if (!stored || stored->type != KVN_CFG_TYP_GROUP)
            continue;
        stored->unlink();
        for (auto &item : stored->clear()) {
            item->storage_class = storage_class;
            group.append(std::move(item));
        }
    }
}

int convert(kvn_cfg &cfg)
{
    // A readable file of another version returns 0 here, unwritten.
    if (cfg.read_error || cfg.content_version != 0)
        return cfg.read_error;
    kvn_cfg_group_foreach(cfg.root, "", lift_items);
    cfg.content_version = 1;
    return kvn_cfg_write(cfg);
}

} // namespace

int convert_cmd_file(const char *path, lock_mode lock)
{
    auto cfg = kvn_cfg_open(path, lock);
    return cfg ? convert(*cfg) : CFG_NOT_OPENED;
}
