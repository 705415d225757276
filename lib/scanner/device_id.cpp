#include "scanner/device_id.h"

#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/log.h"

#include <algorithm>

std::string gen_device_id(const char *name, const device_numbers &model, const char *suffix)
{
    std::string id = clv_strdup_printf("%03d-%03d-%02d", model[0], model[1], model[2]);
    return (name ? std::string(name) + "-" : "") + id + (suffix ? std::string("-") + suffix : "");
}

std::string gen_check_cfg_file_name(const char *base, const char *area, const std::array<int, 2> &firmware,
                                    const device_numbers &model, const char *kind)
{
    const std::string directory = gen_path({base, area});
    const std::string newest = clv_strdup_printf("%03d-%03d", firmware[0], firmware[1]);
    const device_numbers candidates[] = {model, {model[0], model[1], 0}, {model[0], 0, 0}, {0, 0, 0}};

    std::vector<std::string> versions = dir_list(directory.c_str());
    std::sort(versions.begin(), versions.end(), std::greater<>());
    for (const std::string &version : versions)
        for (const device_numbers &candidate : candidates) {
            std::string file = gen_path({directory, version, gen_device_id(nullptr, candidate, kind)});
            if (version <= newest && clv_exists(file.c_str()))
                return file;
        }
    LogPrint(LOG_TIME, "gen_check_cfg_file_name: the usual one applies, as there is no >%s< file in >%s<\n",
             kind, directory.c_str());
    return {};
}
