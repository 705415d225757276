/*
 * Small helpers for settings files: one reads a single string, one builds a path, one makes dated
 * copies.
 */
#include "config/kvn_cfg_util.h"

#include "config/kvn_cfg.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"

#include <chrono>
#include <ctime>
#include <thread>

std::string kvn_cfg_get_str_from_file(const char *directory, const char *file, const char *id,
                                      const char *otherwise)
{
    auto cfg = kvn_cfg_new(directory ? gen_path({directory, file}).c_str() : file, LOCK_MODE_NONE);
    // Without a cfg object the result is empty, not `otherwise`.
    return cfg ? kvn_cfg_id_get_str(cfg->root, id, otherwise) : "";
}

std::string kvn_cfg_gen_path_with_id(std::string_view directory, const char *id, std::string_view name)
{
    std::string path = std::string(directory) + "/";
    if (id)
        path += std::string(id) + "-";
    return path.append(name);
}

int kvn_cfg_copy_with_time(const char *path, const char *suffix)
{
    for (;;) {
        // At second 1700000000, "a.cfg" with the suffix "old" gives "a.cfg.1700000000-old"; a null
        // suffix leaves the dash at the end.
        std::string copy =
            std::string(path) + "." + std::to_string(time(nullptr)) + "-" + (suffix ? suffix : "");
        if (!clv_exists(copy.c_str()))
            return clv_copy_file(path, copy.c_str());
        // The name changes once a second, so this polls.
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
}
