/*
 * Keeps a page's messages as groups of one settings file, with the values src, level and msg in
 * each. Creating and deleting change one group and write the file again, img_msg_rem removes the
 * whole file, and img_msg_check collects the groups into a list. They all get the path from
 * img_msg_create_file, and an empty one ends the call before the disk is touched.
 */
#include "scan/img_msg.h"

#include "config/cfg.h"
#include "config/kvn_cfg.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"
#include "scan/page_folder.h"

#include <algorithm>

std::string img_msg_create_file(const std::string &capture_path, const std::string &image)
{
    if (image.empty()) {
        if (capture_path.empty())
            LogPrint(LOG_TIME, "%s: ERROR no path\n", __func__);
        return capture_path;
    }
    // An image alone is a path without its ending: "/a/0001" becomes "/a/0001.kvn-msg".
    return (capture_path.empty() ? image : gen_path({capture_path, "info", image})) + ".kvn-msg";
}

int img_msg_create(const std::string &capture_path, const std::string &image, const std::string &name,
                   int level, const std::string &source, const std::string &text)
{
    std::string path = img_msg_create_file(capture_path, image);
    if (path.empty())
        return 1;
    make_page_folder(path);
    auto cfg = kvn_cfg_new(path.c_str(), LOCK_MODE_NONE);
    kvn_cfg_id_set_str(cfg->root, name + ".src", source.c_str());
    kvn_cfg_id_set_int(cfg->root, name + ".level", level);
    kvn_cfg_id_set_str(cfg->root, name + ".msg", text.c_str());
    if (kvn_cfg_write(*cfg) == CFG_OK)
        return 0;
    LogPrint(LOG_TIME, "%s: ERROR write >%s<\n", __func__, path.c_str());
    return 1;
}

int img_msg_delete(const std::string &capture_path, const std::string &image, const std::string &name)
{
    std::string path = img_msg_create_file(capture_path, image);
    if (path.empty())
        return 1;
    // No file means no message, so the deletion counts as done.
    if (!clv_exists(path.c_str()))
        return 0;
    auto cfg = kvn_cfg_open(path.c_str(), LOCK_MODE_NONE);
    if (!cfg)
        return 1;
    // Nothing has changed then, so the file is not written.
    if (kvn_cfg_unlink_item_by_id(cfg->root, name) != KVN_CFG_OK)
        return 0; // there is no such message
    return kvn_cfg_write(*cfg) == CFG_OK ? 0 : 1;
}

int img_msg_rem(const std::string &capture_path, const std::string &image)
{
    std::string path = img_msg_create_file(capture_path, image);
    return path.empty() || clv_unlink(path.c_str()) != 0 ? 1 : 0;
}

img_msg_list img_msg_check(const std::string &capture_path, const std::string &image)
{
    const std::string path = img_msg_create_file(capture_path, image);
    if (path.empty())
        return {1};
    if (!clv_exists(path.c_str()))
        return {};
    const auto cfg = kvn_cfg_read(path.c_str());
    if (!cfg)
        return {4};
    img_msg_list all;
    kvn_cfg_group_foreach(cfg->root, "", [&](kvn_cfg_item &item) {
        const img_msg each = {item.name(), kvn_cfg_id_get_str(item, "src", ""),
                              kvn_cfg_id_get_str(item, "msg", ""), kvn_cfg_id_get_int(item, "level", 0)};
        // A group without source or text is left out before the level is raised: with complete
        // messages of levels 2 and 3 and an incomplete one of level 4, the list's level is 3.
        if (each.source.empty() || each.text.empty())
            return;
        all.level = std::max(all.level, each.level);
        all.messages.push_back(each);
    });
    return all;
}
