#include "scanner/drx_info.h"

#include "foundation/clv_str.h"
#include "net/clv_http.h"
#include "scanner/drx_req.h"

#include <algorithm>
#include <charconv>
#include <utility>

using namespace std::chrono_literals;

bool drx_scanner_info::has_option(const char *name) const
{
    return std::any_of(options.begin(), options.end(),
                       [&](const std::string &option) { return clv_str_same(option, name); });
}

int drx_info_locked(drx_req &req)
{
    req.info = {};
    int result = drx_request_locked(
        req, {.name = "drx_info",
              .target = "/cgi/drxinfo",
              .record = "info",
              .prepare = [](clv_http_req &request) { // looking for a scanner must not take long
                  request.connect_timeout = request.proxy ? 2000ms : 1000ms;
                  request.deadline = std::chrono::steady_clock::now() + request.connect_timeout + 2000ms;
              }});
    if (result != DRX_OK)
        return result;
    major_minor firmware{req.info.firmware_major, req.info.firmware_minor};
    req.check_tiff_truncated = firmware > major_minor{6, 83};
    req.patch_bmp_file_size = firmware < major_minor{6, 96};
    return DRX_OK;
}

int drx_info(drx_req &req)
{
    drx_lock lock(req);
    if (!lock)
        return DRX_API_ERR_LOCK_FAILED;
    int result = drx_info_locked(req);
    if (req.err_typ == DRX_NO_ERROR)
        return result;
    req.err_typ = DRX_NO_ERROR;
    return req.result = DRX_OK;
}

int drx_info_document(drx_req &req, bool &is_present)
{
    is_present = false;
    drx_lock lock(req);
    if (!lock)
        return DRX_API_ERR_LOCK_FAILED;
    req.document = false;
    int result = drx_request_locked(
        req, {.name = "drx_info_document", .target = "/cgi/drxinfo?document", .record = "info document"});
    is_present = req.document;
    return result;
}

void drx_refresh_info(drx_req &req, std::vector<drx_scanner_info> &list)
{
    for (drx_scanner_info &scanner : list) {
        drx_set_host(req, scanner.ip.c_str());
        scanner.valid = drx_info(req) == DRX_OK;
        if (!scanner.valid)
            continue;
        std::string ip = std::exchange(scanner, req.info).ip;
        scanner.valid = true;
        if (scanner.ip.empty()) // the next round needs it
            scanner.ip = ip;
    }
}

void drx_print_info(FILE *file, const drx_scanner_info &info, const char *prefix)
{
    const struct {
        const char *label;
        const std::string &text;
    } TEXTS[] = {
        {"r_hostname", info.hostname},
        {"firmware", info.firmware_version},
        {"api_version", info.api_version},
        {"r_mac", info.mac},
        {"r_ip", info.ip},
        {"r_ip2", info.ip2},
        {"r_netmask", info.netmask},
        {"r_gateway", info.gateway},
        {"r_devicename", info.devicename},
        {"r_smbname", info.smbname},
        {"r_VD_LFPVersion", info.lfp_version},
        {"r_VD_HPVersion", info.hp_version},
        {"r_VD_SCVersion", info.sc_version},
    };
    const struct {
        const char *label;
        int number;
    } NUMBERS[] = {
        {"firmware_major", info.firmware_major}, {"firmware_minor", info.firmware_minor},
        {"api_major", info.api_major},           {"api_minor", info.api_minor},
        {"device_type", info.device_type},       {"device_class", info.device_class},
        {"device_sub", info.sub_device_type},
    };
    constexpr const char *DUPLEX[] = {"none", "master", "slave"};

    fprintf(file, "drx_print_info: LOG_START \"ScannerInfo\"\n");
    fprintf(file, "%s ---------------- Scanner Info -----------\n", prefix);
    for (auto &[label, text] : TEXTS)
        if (!text.empty())
            fprintf(file, "%s    %-16s%s\n", prefix, label, text.c_str());
    for (auto &[label, number] : NUMBERS)
        fprintf(file, "%s    %-14s %d\n", prefix, label, number);
    fprintf(file, "%s    virtual rescan %s\n", prefix, info.api_above_1_5 ? "yes" : "no");
    fprintf(file, "%s    duplex          %s\n", prefix, DUPLEX[info.duplex]);
    fprintf(file, "%s    virtual rescan %s\n", prefix, info.virtual_rescan ? "yes" : " no");
    fprintf(file, "%s ---------------- Option List -----------\n", prefix);
    for (const std::string &option : info.options)
        fprintf(file, "%s    %s\n", prefix, option.c_str());
    fprintf(file, "drx_print_info: LOG_END \"ScannerInfo\"\n");
}

const char *drx_get_firmware_str(const drx_req &req)
{
    return req.info.firmware_version.empty() ? "0.0" : req.info.firmware_version.c_str();
}

major_minor drx_split_major_minor(const std::string &text)
{
    constexpr const char *DIGITS = "0123456789";
    constexpr size_t LONGEST = 8;
    major_minor version;
    size_t at = 0;
    for (int *number : {&version.major, &version.minor}) {
        at = std::min(text.find_first_of(DIGITS, at), text.size());
        size_t end = std::min(text.find_first_not_of(DIGITS, at), text.size());
        std::from_chars(text.data() + at, text.data() + std::min(end, at + LONGEST), *number);
        at = end;
    }
    return version;
}

int drx_firmware_version_cmp(const char *a, const char *b)
{
    if (!a || !b)
        return -2;
    auto order = drx_split_major_minor(a) <=> drx_split_major_minor(b);
    return order < 0 ? -1 : order > 0;
}
