/*
 * Reads and writes the modes list for those who edit it, as plain records that carry the mask and
 * the bits changed in it. Writing reads the file anew and applies just the changed bits, so edits
 * saved by others in between survive. The supervisor bit is set on the way in and on the way out.
 */
#include "users/modes_list.h"

#include "config/cfg.h"
#include "config/kvn_cfg_merge.h"
#include "foundation/clv_file.h"
#include "platform/replace_file.h"
#include "users/modes.h"

#include <algorithm>

namespace
{

constexpr char GROUP[] = "UserMode";

} // namespace

void modes_list_update(const char *shipped, const char *path)
{
    if (!clv_exists(shipped))
        return;
    if (!clv_exists(path))
        clv_copy_file(shipped, path, CLV_COPY_KEEP_EXISTING);
    else if (!write_protected(path))
        kvn_cfg_write(*kvn_cfg_new_merge_files_if_new(shipped, path, LOCK_MODE_WRITE));
}

std::optional<std::vector<mode_record>> modes_list_read(const char *path)
{
    std::vector<mode_record> rights;
    // A missing file gives an empty list, while an unreadable one gives nothing, so callers can
    // tell the two apart.
    if (!clv_exists(path))
        return rights;
    const auto file = kvn_cfg_read(path);
    if (!file)
        return {};
    kvn_cfg_group_foreach(file->root, GROUP, [&](kvn_cfg_item &right) {
        rights.push_back({right.name(), kvn_cfg_id_get_str(right, "label", ""),
                          kvn_cfg_id_get_str(right, "help", ""),
                          kvn_cfg_id_get_uint(right, "mask", MODE_SUPERVISOR) | MODE_SUPERVISOR});
    });
    return rights;
}

int modes_list_write(const char *path, const std::vector<mode_record> &rights)
{
    if (write_protected(path)) // which is no failure for who has changed nothing
        return std::ranges::any_of(rights, [](const mode_record &one) { return one.changed != 0; })
                   ? CFG_REFUSED
                   : CFG_OK;
    const auto file = kvn_cfg_new(path, LOCK_MODE_WRITE);
    if (file->read_error)
        return file->read_error;
    kvn_cfg_item *list = kvn_cfg_get_add_group(file->root, GROUP);
    for (const mode_record &one : rights)
        if (kvn_cfg_item *right = list ? list->child(one.name) : nullptr) {
            // If others have made the stored mask 3 and the operator bit (4) was switched on here,
            // with `mask` 5 and `changed` 4, the result is 3 | 4 | 1 = 7: their officer bit stays.
            // A right that is no longer in the file is skipped.
            const uint32_t stored = kvn_cfg_id_get_uint(*right, "mask", MODE_SUPERVISOR);
            kvn_cfg_id_set_uint(*right, "mask",
                                (stored & ~one.changed) | (one.mask & one.changed) | MODE_SUPERVISOR);
        }
    return kvn_cfg_write(*file);
}
