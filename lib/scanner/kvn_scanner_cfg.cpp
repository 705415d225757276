#include "scanner/kvn_scanner_cfg.h"

#include "config/kvn_cfg.h"
#include "config/kvn_cfg_text.h"
#include "config/kvn_env.h"
#include "config/kvn_version.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "platform/replace_file.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <ctime>
#include <glib.h>

namespace
{

constexpr const char *NAME_LIST = "scanner-name-list.kvn-cfg", *QUICK_LIST = "scanner-list.kvn-cfg";
// What else lies in the directory.
constexpr const char *LISTS[] = {NAME_LIST, QUICK_LIST, "ip-range.kvn-cfg"};
constexpr char CHOSEN[] = "KvnProperties.ScannerId", LAST[] = "KvnProperties.ScannerIdLast";
constexpr size_t MOST_QUICK = 1000;
constexpr const char *LAST_ON = "last_on_time";

// The items of a scanner's file, in their order: texts and switches.
struct item {
    const char *key;
    std::string kvn_scanner_cfg::*text;
    bool kvn_scanner_cfg::*flag = nullptr;
};
constexpr item ITEMS[] = {
    {"smb_name", &kvn_scanner_cfg::smb_name},
    {"info_smb_name", &kvn_scanner_cfg::info_smb_name},
    {"use_smb_name", nullptr, &kvn_scanner_cfg::use_smb_name},
    {"name", &kvn_scanner_cfg::name},
    {"host", &kvn_scanner_cfg::host},
    {"ip2", &kvn_scanner_cfg::ip2},
    {"gateway", &kvn_scanner_cfg::gateway},
    {"netmask", &kvn_scanner_cfg::netmask},
    {"proxy", &kvn_scanner_cfg::proxy},
    {"mac", &kvn_scanner_cfg::mac},
    {"mac2", &kvn_scanner_cfg::mac2},
    {"device_name", &kvn_scanner_cfg::device_name},
    {"hostname", &kvn_scanner_cfg::hostname},
    {"firmware_version", &kvn_scanner_cfg::firmware_version},
    {"VD_LFPVersion", &kvn_scanner_cfg::lfp_version},
    {"VD_HPVersion", &kvn_scanner_cfg::hp_version},
    {"VD_SCVersion", &kvn_scanner_cfg::sc_version},
    {"quick_select_combo", nullptr, &kvn_scanner_cfg::quick_select_combo},
    {"hidden", nullptr, &kvn_scanner_cfg::hidden},
};

// What a scanner says of itself.
constexpr struct {
    std::string drx_scanner_info::*said;
    std::string kvn_scanner_cfg::*kept;
} SAID[] = {
    {&drx_scanner_info::ip2, &kvn_scanner_cfg::ip2},
    {&drx_scanner_info::gateway, &kvn_scanner_cfg::gateway},
    {&drx_scanner_info::netmask, &kvn_scanner_cfg::netmask},
    {&drx_scanner_info::smbname, &kvn_scanner_cfg::info_smb_name},
    {&drx_scanner_info::devicename, &kvn_scanner_cfg::device_name},
    {&drx_scanner_info::hostname, &kvn_scanner_cfg::hostname},
    {&drx_scanner_info::firmware_version, &kvn_scanner_cfg::firmware_version},
    {&drx_scanner_info::lfp_version, &kvn_scanner_cfg::lfp_version},
    {&drx_scanner_info::hp_version, &kvn_scanner_cfg::hp_version},
    {&drx_scanner_info::sc_version, &kvn_scanner_cfg::sc_version},
};

std::string directory_of(const char *directory) // empty: none is known
{
    return directory ? directory : KVN_ENV.path_cfg_scanner;
}

// Empty without a directory or a valid id.
std::string path_of(const char *directory, const char *id)
{
    std::string place = directory_of(directory);
    return place.empty() || !kvn_scanner_id_valid(id) ? "" : gen_path({place, id});
}

int replace(const std::string &path, const std::string &text)
{
    if (clv_same_text(path.c_str(), text) ||
        replace_file(path.c_str(), text, 0666, REPLACE_PROTECTED) == REPLACE_OK)
        return SCANNER_CFG_OK;
    LogPrint(LOG_TIME, "kvn_scanner_cfg: ERROR write >%s< %s\n", path.c_str(), strerror(errno));
    return SCANNER_CFG_NOT_WRITTEN;
}

} // namespace

bool kvn_scanner_id_valid(const char *id)
{
    std::string_view name = id ? id : "";
    return !name.empty() && name[0] != '.' && name.find_first_of("/\\") == name.npos &&
           name.find("..") == name.npos &&
           std::ranges::none_of(name, [](char c) { return g_ascii_iscntrl(c); }) &&
           std::ranges::none_of(LISTS, [&](const char *list) { return clv_str_same(name, list); });
}

std::string kvn_scanner_cfg_new_id(const char *directory)
{
    std::string id;
    for (long long second = time(nullptr); id.empty() || kvn_scanner_cfg_exist(directory, id.c_str());
         ++second)
        id = clv_strdup_printf("%010lld", second);
    return id;
}

std::string kvn_scanner_cfg_id_for(const char *directory, const std::string &mac)
{
    const std::string its_mac = kvn_scanner_cfg_read_file(directory, mac.c_str()).mac;
    return kvn_scanner_id_valid(mac.c_str()) && (its_mac.empty() || clv_str_same(its_mac, mac))
               ? mac
               : kvn_scanner_cfg_new_id(directory);
}

bool kvn_scanner_cfg_exist(const char *directory, const char *id)
{
    return clv_exists(path_of(directory, id).c_str());
}

kvn_scanner_cfg kvn_scanner_cfg_read_file(const char *directory, const char *id)
{
    kvn_scanner_cfg scanner;
    std::string path = path_of(directory, id);
    auto cfg = clv_exists(path.c_str()) ? kvn_cfg_read(path.c_str()) : nullptr;
    if (!cfg)
        return scanner;
    scanner.id = id;
    for (const item &row : ITEMS)
        if (row.text)
            scanner.*row.text = kvn_cfg_id_get_str(cfg->root, row.key, "");
        else
            scanner.*row.flag = kvn_cfg_id_get_int(cfg->root, row.key, 0) != 0;
    scanner.last_on_time = kvn_cfg_id_get_uint64(cfg->root, LAST_ON, 0);
    return scanner;
}

std::vector<kvn_scanner_cfg> kvn_scanner_cfg_read_all(const char *directory)
{
    std::vector<kvn_scanner_cfg> scanners;
    for (const std::string &id : dir_list(directory_of(directory).c_str()))
        if (auto scanner = kvn_scanner_cfg_read_file(directory, id.c_str()); !scanner.id.empty())
            scanners.push_back(std::move(scanner));
    return scanners;
}

int kvn_scanner_cfg_write_file(const kvn_scanner_cfg &scanner, const char *directory)
{
    if (!kvn_scanner_id_valid(scanner.id.c_str())) {
        LogPrint(LOG_TIME, "kvn_scanner_cfg: ERROR no scanner id >%s<\n", scanner.id.c_str());
        return SCANNER_CFG_NO_ID;
    }
    std::string path = path_of(directory, scanner.id.c_str());
    if (path.empty())
        return SCANNER_CFG_NO_DIRECTORY;
    const auto cfg = clv_exists(path.c_str()) ? kvn_cfg_read(path.c_str()) : std::make_shared<kvn_cfg>();
    if (!cfg) {
        LogPrint(LOG_TIME, "kvn_scanner_cfg: ERROR >%s< cannot be read, and stays\n", path.c_str());
        return SCANNER_CFG_NOT_WRITTEN;
    }
    for (const item &row : ITEMS)
        if (row.text)
            kvn_cfg_id_set_str(cfg->root, row.key, (scanner.*row.text).c_str());
        else
            kvn_cfg_id_set_int(cfg->root, row.key, scanner.*row.flag);
    kvn_cfg_id_set_uint64(cfg->root, LAST_ON, scanner.last_on_time);
    return replace(path, kvn_cfg_write_text(*cfg));
}

int kvn_scanner_cfg_create_virtual_rescan(const char *directory, int port)
{
    kvn_scanner_cfg scanner;
    scanner.id = VIRTUAL_RESCAN;
    scanner.name = lang_get_string("virtual-rescan", "Virtual Rescan");
    scanner.host = "127.0.0.1:" + std::to_string(port);
    scanner.device_name = std::string("Korvane 64Bit ") + KVN_VERSION;
    scanner.hidden = true;
    const std::string path = path_of(directory, scanner.id.c_str());
    if (clv_exists(path.c_str()) && !kvn_cfg_read(path.c_str()))
        clv_unlink(path.c_str()); // damaged, and nobody's work
    return kvn_scanner_cfg_write_file(scanner, directory);
}

void kvn_scanner_cfg_choose(const std::string &id)
{
    kvn_env_cfg_set_str(CHOSEN, id.c_str());
    if (id != VIRTUAL_RESCAN)
        kvn_env_cfg_set_str(LAST, id.c_str());
    kvn_env_cfg_write();
}

std::string kvn_scanner_cfg_get_chosen() { return kvn_env_cfg_get_str(CHOSEN, NO_SCANNER); }
std::string kvn_scanner_cfg_get_last()
{
    return kvn_env_cfg_get_str(LAST, kvn_scanner_cfg_get_chosen().c_str()); // older settings have only one
}

void kvn_scanner_cfg_take_info(kvn_scanner_cfg &scanner, const drx_scanner_info &info)
{
    if (!info.mac.empty())
        kvn_scanner_cfg_set_mac(scanner, info.mac);
    for (const auto &row : SAID)
        if (!(info.*row.said).empty())
            scanner.*row.kept = info.*row.said;
}

void kvn_scanner_cfg_set_mac(kvn_scanner_cfg &scanner, const std::string &mac)
{
    if (!scanner.mac.empty() && !clv_str_same(scanner.mac, mac)) {
        for (const auto &row : SAID)
            (scanner.*row.kept).clear();
        scanner.mac2.clear();
    }
    scanner.mac = mac;
}

void kvn_scanner_cfg_fprint(const kvn_scanner_cfg &scanner, FILE *file)
{
    fprintf(file, "hidden:           >%d<\nQuick Select:     >%d<\n\n", scanner.hidden,
            scanner.quick_select_combo);
    for (const item &row : ITEMS)
        if (row.text)
            fprintf(file, "%-18s>%s<\n", (row.key + std::string(":")).c_str(), (scanner.*row.text).c_str());
        else if (row.flag == &kvn_scanner_cfg::use_smb_name)
            fprintf(file, "use_smb_name:      %d\n", scanner.use_smb_name);
}

int kvn_scanner_cfg_save_quick_list(const char *directory, const std::vector<std::string> &ids)
{
    const std::string place = directory_of(directory);
    if (place.empty())
        return SCANNER_CFG_NO_DIRECTORY;
    kvn_cfg cfg; // its readers expect every item
    for (size_t number = 0; number < MOST_QUICK; ++number)
        kvn_cfg_id_set_str(cfg.root, clv_strdup_printf("ScannerList.user%03zu", number),
                           number < ids.size() ? ids[number].c_str() : "");
    return replace(gen_path({place, QUICK_LIST}), kvn_cfg_write_text(cfg));
}

std::vector<kvn_scanner_cfg> kvn_scanner_cfg_read_quick_list(const char *directory)
{
    std::vector<kvn_scanner_cfg> scanners;
    const std::string place = directory_of(directory);
    const auto cfg = place.empty() ? nullptr : kvn_cfg_read(gen_path({place, QUICK_LIST}).c_str());
    if (!cfg)
        return scanners;
    kvn_cfg_var_foreach(cfg->root, "ScannerList", [&](kvn_cfg_item &item) {
        const std::string *const id = std::get_if<std::string>(&item.value);
        if (!id || id->empty())
            return;
        if (kvn_scanner_cfg scanner = kvn_scanner_cfg_read_file(directory, id->c_str()); !scanner.id.empty())
            scanners.push_back(std::move(scanner));
        else
            LogPrint(LOG_TIME, "scanner_list_foreach: ERROR open >%s<\n", id->c_str());
    });
    std::ranges::sort(scanners, {}, &kvn_scanner_cfg::name);
    return scanners;
}
