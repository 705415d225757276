#include "naming/name_image_info.h"

#include "config/kvn_cfg_whole.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "foundation/sprintf_date.h"
#include "naming/name_script.h"
#include "naming/name_sym_cfg.h"
#include "parameters/drx_par_str.h"
#include "parameters/drx_par_xmp.h"
#include "scan/file_list.h"
#include "scan/img_list.h"

#include <ctime>

namespace
{

constexpr int VERSION = 2;

// Variables beside those that have the name of their item, and what is there when the item is not. Null: the
// variable keeps its value.
struct {
    const char *variable, *item, *otherwise;
} constexpr TEXTS[] = {
    {"capture_user", "capture_user", "capture-user"},
    {"kvn_capture_user", "kvn_capture_user", "kvn-capture-user"},
    {"scanner_host_name", "scanner_host_name", "scanner-host-name"},
    {"scanner_device_name", "scanner_device_name", "scanner-device-name"},
    {"scanner_serial_nr", "scanner_host_name", "Dravex-Device-123456789012"},
    {"firmware_version", "firmware_version", "firmware-version"},
    {"local_host", "local_host", "localhost"},
    {"masking_name", "masking_name", ""}, // never another image's
    {"user_name", "user_name", ""},
    {"user_text", "user_text", "user-text"},
    {"image_ext", "format", nullptr},
    {"image_ext_org", "format", nullptr},
    {"preview_ext", "format", nullptr},
    {"image_ext", "image_ext", nullptr}, // of an image that has been converted
    {"settings", "settings", "settings"},
    {"workstation_id", "workstation_id", "workstation-id"},
    {"scanner_id", "scanner_id", "scanner-id"},
};

struct {
    const char *variable, *item;
} constexpr NUMBERS[] = {
    {"scanner_device_type", "device_type"},
    {"device_type", "device_type"},
    {"scanner_sub_device_type", "sub_device_type"},
    {"sub_device_type", "sub_device_type"},
    {"scanner_device_class", "device_class"},
    {"device_class", "device_class"},
    {"scan_time", "scan_time"},
    {"continuous_counter", "continuous_counter"},
    {"side", "side"},
    {"split_page", "split_page"},
    {"split_mode", "split_mode"},
    {"image_size", "image_size"},
    {"image_width", "image_width"},
    {"image_height", "image_height"},
    {"preview_size", "preview_size"},
    {"preview_width", "preview_width"},
    {"preview_height", "preview_height"},
    {"thumbnail_size", "thumbnail_size"},
    {"thumbnail_width", "thumbnail_width"},
    {"thumbnail_height", "thumbnail_height"},
    {"pages", "pages"},
};

// Variables that show a setting of the scan.
struct {
    const char *variable, *setting;
} constexpr SETTINGS[] = {
    {"colormode", "colormode"},   {"fileformat", "fileformat"},
    {"tiff_compr", "tiff_compr"}, {"set_pdf_compr", "pdf_compr"},
    {"docsize", "docsize"},       {"dpi", "dpi"},
    {"contrast", "contr"},        {"brightness", "bright"},
    {"rotation", "rotation"},     {"gamma", "gamma"},
    {"sharpen", "sharpen"},
};

std::string utc_date(time_t time)
{
    tm day = {};
    char text[sizeof "1970-01-01T00:00:00.00Z" + 8];
    strftime(text, sizeof text, "%Y-%m-%dT%H:%M:%S.00Z", gmtime_r(&time, &day));
    return text;
}

void set(name_script &script, const char *variable, const name_new_value &value)
{
    if (name_sym *sym = name_symtab_get(script.symtab, variable))
        name_symtab_set(script.symtab, *sym, value);
}

void set_item(name_script &script, const char *variable, kvn_cfg &info, const char *id,
              const std::optional<name_new_value> &otherwise)
{
    const kvn_cfg_item *item = kvn_cfg_search_item(info.root, id);
    if (auto value = item ? name_cfg_value(*item) : otherwise)
        set(script, variable, *value);
}

void set_items(name_script &script, kvn_cfg &info)
{
    kvn_cfg_foreach(info.root, [&](const kvn_cfg_item &item) {
        if (auto value = name_cfg_value(item))
            name_symtab_add_put_val(script.symtab, item.name(), *value);
    });
    for (const auto &row : TEXTS)
        set_item(script, row.variable, info, row.item,
                 row.otherwise ? std::optional<name_new_value>(row.otherwise) : std::nullopt);
    for (const auto &row : NUMBERS)
        set_item(script, row.variable, info, row.item, 0);
    const char *counter =
        kvn_cfg_search_item(info.root, "masking_counter") ? "masking_counter" : "image_par_set";
    for (const char *variable : {"masking_counter", "image_par_set"})
        set_item(script, variable, info, counter, 0);
}

void set_paths(name_script &script, const std::string &image, const char *tmp_directory)
{
    const std::string &capture = script.capture_path;
    set(script, "info_src", gen_path({capture, "info", image}));
    set(script, "image_src", gen_path({capture, "images", image}));
    set(script, "image_src_org", gen_path({capture, "images", image}));
    set(script, "image_src_scanned", gen_path({capture, "images", image + "-00"}));

    const name_sym *all = name_symtab_get(script.symtab, "dravex_tmp_dir");
    std::string tmp = gen_path({all ? all->text : "", tmp_directory ? tmp_directory : ""});
    set(script, "image_tmp", gen_path({tmp, "images", image}));
    set(script, "info_tmp", gen_path({tmp, "info", image}));
    set(script, "custom_info_src", gen_path({tmp, "info", image + ".custom-info"}));
}

void set_scan_settings(name_script &script, kvn_cfg &info)
{
    std::string settings = kvn_cfg_id_get_str(info.root, "settings", "settings");
    set(script, "drx_xml", drx_par_str_to_xml(settings.c_str()));
    set(script, "fileformat",
        kvn_cfg_id_get_str(info.root, "format", lang_get_string("img-name", "unknown")));
    for (const auto &row : SETTINGS)
        if (auto value = drx_par_str_get_par(settings.c_str(), row.setting))
            set(script, row.variable, *value);
}

// An image without an info file has an empty one. Null: it cannot be read.
std::shared_ptr<kvn_cfg> read_info(const std::string &path)
{
    if (!clv_exists(path.c_str()))
        return std::make_shared<kvn_cfg>();
    std::shared_ptr<kvn_cfg> info;
    if (kvn_cfg_read_whole(path, info) != 0 || info->version >= VERSION)
        return info;
    for (const char *old : {"date", "time"})
        kvn_cfg_unlink_item_by_id(info->root, old);
    info->version = VERSION;
    kvn_cfg_write_whole(*info, path);
    return info;
}

} // namespace

int name_get_image_info(name_script &script, const char *image, const char *tmp_directory)
{
    if (!image || script.capture_path.empty()) {
        LogPrint(LOG_TIME, "name_get_image_info: ERROR no image or no job\n");
        return 1;
    }
    auto info = read_info(gen_path({script.capture_path, "info", image}));
    if (!info) {
        LogPrint(LOG_TIME, "name_get_image_info: ERROR read info file of >%s<\n", image);
        return 1;
    }
    set_items(script, *info);
    set_paths(script, image, tmp_directory);
    set_scan_settings(script, *info);
    name_set_dates(script);
    return 0;
}

void name_set_first_page(name_script &script, file_list &pages)
{
    file_list_foreach(pages, 0, [&script](int, const std::string &data) {
        const auto page = img_list_record<img_list_entry>(data);
        if (!(page.flags & IMAGE_PRESENT))
            return 0;
        name_page_indexe_read_result(script, img_list_text(page.image)); // not every page has some
        return 1;
    });
}

void name_set_dates(name_script &script)
{
    const time_t now = time(nullptr);
    set(script, "xmp_create_date", utc_date(now));
    set(script, "tifftag_create_date", sprintf_date("%Y:%m:%d %H:%M:%S", now));
}
