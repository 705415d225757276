/*
 * Turns the info file beside an image into a flat record, mostly through tables that pair a key
 * with a member of image_info. A missing or unreadable file is replaced by an empty configuration,
 * so the same path through the tables then yields the defaults. The order matters at the end: the
 * texts are read first, because the scan settings are picked out of one of them.
 */
#include "scan/image_info.h"

#include "config/kvn_cfg.h"
#include "foundation/clv_file.h"
#include "foundation/log.h"
#include "parameters/drx_par_str.h"

#include <cstring>

namespace
{

constexpr size_t FILE_ID_SIZE = 9;

// A further text needs only a row here; the third value is what the field gets when the file has
// no such key.
struct {
    const char *key;
    std::string image_info::*text;
    const char *otherwise;
} constexpr TEXTS[] = {
    {"capture_user", &image_info::capture_user, "unknown-capture-user"},
    {"kvn_capture_user", &image_info::kvn_capture_user, "unknown-kvn-capture-user"},
    {"scanner_host_name", &image_info::scanner_host_name, "scanner-host-name"},
    {"scanner_device_name", &image_info::scanner_device_name, "scanner-device-name"},
    {"firmware_version", &image_info::firmware_version, "firmware-version"},
    {"scanner_address", &image_info::scanner_address, ""},
    {"proxy", &image_info::proxy, ""},
    {"local_host", &image_info::local_host, "localhost"},
    {"settings", &image_info::settings, "settings"},
    {"format", &image_info::format, "format"},
    {"workstation_id", &image_info::workstation_id, "unknown-workstation-id"},
    {"scanner_id", &image_info::scanner_id, "unknown-scanner-id"},
    {"user_text", &image_info::user_text, ""},
    {"user_name", &image_info::user_name, ""},
    {"masking_name", &image_info::masking_name, ""},
};

struct {
    const char *key;
    int image_info::*number;
} constexpr NUMBERS[] = {
    {"device_type", &image_info::device_type},
    {"sub_device_type", &image_info::sub_device_type},
    {"device_class", &image_info::device_class},
    {"side", &image_info::side},
    {"split_page", &image_info::split_page},
    {"split_mode", &image_info::split_mode},
    {"image_size", &image_info::image_size},
    {"image_width", &image_info::image_width},
    {"image_height", &image_info::image_height},
    {"preview_size", &image_info::preview_size},
    {"preview_width", &image_info::preview_width},
    {"preview_height", &image_info::preview_height},
    {"thumbnail_size", &image_info::thumbnail_size},
    {"thumbnail_width", &image_info::thumbnail_width},
    {"thumbnail_height", &image_info::thumbnail_height},
    {"pages", &image_info::pages},
    {"scan_count_front", &image_info::scan_count_front},
    {"scan_count_back", &image_info::scan_count_back},
    {"format_id", &image_info::format_id},
};

// These are looked for in the settings string, not as keys of the file. They have no default: a
// name that is absent there leaves its field as it was.
struct {
    const char *name;
    std::string image_info::*text;
} constexpr SCAN_SETTINGS[] = {
    {"colormode", &image_info::colormode},   {"dpi", &image_info::dpi},
    {"gamma", &image_info::gamma},           {"sharpen", &image_info::sharpen},
    {"fileformat", &image_info::fileformat}, {"jpeg_quality", &image_info::jpeg_quality},
    {"tiff_compr", &image_info::tiff_compr}, {"pdf_compr", &image_info::pdf_compr},
};

} // namespace

std::optional<image_info> image_info_read(const char *path)
{
    // The length is checked before the end of the path is taken below: with fewer than 9
    // characters that pointer would lie before the start of the string.
    if (!path || strlen(path) < FILE_ID_SIZE) {
        LogPrint(LOG_TIME, "image_info_read: ERROR no info file >%s<\n", path ? path : "");
        return {};
    }
    auto cfg = clv_exists(path) ? kvn_cfg_read(path) : nullptr;
    if (!cfg)
        cfg = std::make_shared<kvn_cfg>();
    image_info info;
    // The last 9 characters: a path of 30 characters gives those from offset 21.
    info.file_id = path + strlen(path) - FILE_ID_SIZE;
    for (const auto &row : TEXTS)
        info.*row.text = kvn_cfg_id_get_str(cfg->root, row.key, row.otherwise);
    for (const auto &row : NUMBERS)
        info.*row.number = kvn_cfg_id_get_int(cfg->root, row.key, 0);
    info.scan_time = kvn_cfg_id_get_int(cfg->root, "scan_time", 0);
    // Set ahead of the loop as a fallback: a fileformat in the settings replaces it, and without
    // one the field keeps the value of format.
    info.fileformat = info.format;
    for (const auto &row : SCAN_SETTINGS)
        if (auto value = drx_par_str_get_par(info.settings.c_str(), row.name))
            info.*row.text = *value;
    return info;
}
