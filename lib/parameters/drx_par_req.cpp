#include "parameters/drx_par_req.h"

#include "parameters/drx_par_check.h"
#include "parameters/drx_par_entry.h"

namespace
{

struct list_row {
    drx_par_set_mask list;
    const char *argument, *str_record, *record;
};
constexpr list_row LISTS[] = {
    {DRX_PAR_SCAN, "settings", "get_str_all", "get_all"},
    {DRX_PAR_IMAGE, "image_settings", "get_str_image_all", "get_image_all"},
    {DRX_PAR_DEBUG, "debug", "get_str_debug_all", "get_debug_all"},
};

// The scanner takes "%41" for the letter that it stands for in an address.
drx_call set_call(const std::string &text)
{
    std::string argument;
    for (const char each : text)
        argument += each == '%' ? "%25" : std::string(1, each);
    return {.name = "drx_par_set", .target = "/cgi/set$BACK?$ID+", .argument = argument};
}

using take_line = std::function<int(const std::string &line)>;

drx_call get_call(const char *name, const char *what, const take_line &line)
{
    return {.name = name, .target = "/cgi/get$BACK?$ID+", .argument = what, .line = line};
}

// Keeps the first line of a reply.
take_line first_line(std::string &out)
{
    return [&out](const std::string &line) {
        if (out.empty())
            out = line;
        return 0;
    };
}

// A line with a fault leaves the entry as it was.
void describe(drx_par_entry &entry, const std::string &line, unsigned set_mask)
{
    drx_par_entry read = entry;
    if (!drx_par_parse(read, line, set_mask))
        return;
    if (read.typ != entry.typ)
        read.dirty |= DRX_PAR_DIRTY_TYP;
    if (read.value != entry.value)
        read.dirty |= DRX_PAR_DIRTY_VALUE;
    entry = std::move(read);
}

int refresh_locked(drx_req &req, drx_par &par, const char *name, unsigned set_mask)
{
    std::string line;
    int result = drx_request_locked(req, get_call("drx_par_refresh", name, first_line(line)));
    if (drx_par_entry *entry = drx_par_get_entry(par, name); entry && !line.empty())
        describe(*entry, line, set_mask);
    else
        drx_par_add_entry_from_str(par, line, set_mask);
    return result;
}

int send_locked(drx_req &req, const std::string &name, const std::string &value)
{
    return drx_request_locked(req, set_call(name + ":" + value));
}

// What a scanner says about its resolutions depends on the dpi mode: one has a range, the other a list.
// Both are read, and then everything is as before.
void read_dpi_modes(drx_req &req, drx_par &par, unsigned set_mask)
{
    drx_par_entry *mode = drx_par_get_entry(par, "dpi_mode"), *dpi = drx_par_get_entry(par, "dpi");
    if (!mode || !dpi)
        return;
    const std::string old_mode = mode->value, old_dpi = dpi->value;
    for (const char *each : {"flexible", "fixed"})
        if (drx_par_entry_enum_exist(*mode, each)) {
            send_locked(req, mode->name, each);
            refresh_locked(req, par, "dpi", set_mask);
        }
    drx_par_entry_set_par(*mode, old_mode);
    send_locked(req, mode->name, old_mode);
    if (dpi->typ_mask == (DRX_PAR_RANGE | DRX_PAR_ENUM))
        drx_par_entry_set_typ_active(*dpi, old_mode == "flexible" ? DRX_PAR_RANGE : DRX_PAR_ENUM);
    drx_par_entry_set_par(*dpi, old_dpi);
    send_locked(req, dpi->name, old_dpi);
}

void describe_scanner(drx_par_scanner &scanner, const drx_req &req)
{
    const drx_host &host = drx_get_host(req);
    scanner.host = host.address;
    scanner.proxy = host.proxy;
    if (!req.info.firmware_version.empty())
        scanner.firmware = req.info.firmware_version;
    scanner.firmware_major = req.info.firmware_major;
    scanner.firmware_minor = req.info.firmware_minor;
    scanner.device_type = req.info.device_type;
    scanner.device_class = req.info.device_class;
}

const list_row &row_of(drx_par_set_mask list)
{
    return list == DRX_PAR_SCAN ? LISTS[0] : list == DRX_PAR_IMAGE ? LISTS[1] : LISTS[2];
}

int get_all_locked(drx_req &req, std::shared_ptr<drx_par> &par, const list_row &row)
{
    auto read = std::make_shared<drx_par>();
    read->set_mask = row.list;
    auto add = [&](const std::string &line) {
        drx_par_add_entry_from_str(*read, line, row.list);
        return 0;
    };
    int result = drx_request_locked(req, get_call("drx_par_get_all_common", row.argument, add));
    bool is_warning = req.err_typ == DRX_IS_WARNING && result != DRX_API_ERR_STATUS_MISSING;
    if (result != DRX_OK && !is_warning)
        return result;
    drx_info_locked(req);
    describe_scanner(read->scanner, req);
    read_dpi_modes(req, *read, row.list);
    par = read;
    return result == DRX_OK ? req.result : result;
}

} // namespace

int drx_par_set(drx_req &req, const char *text)
{
    drx_call call = set_call(text);
    call.record = drx_script_line("set", {text});
    return drx_request(req, call);
}

int drx_par_set_ext(drx_req &req, const char *name, const char *value)
{
    return drx_par_set(req, (std::string(name) + ":" + value).c_str());
}

int drx_par_set_single(drx_req &req, const char *text)
{
    int first_failure = 0;
    while (std::optional<std::string> line = clv_min_lex_mget_line(text))
        for (const drx_par_list_entry &pair : drx_gen_par_list_from_str(line->c_str())) {
            std::string setting;
            drx_par_str_add(setting, pair);
            int result = drx_par_set(req, setting.c_str());
            if (!first_failure)
                first_failure = result;
        }
    return first_failure;
}

int drx_par_entry_emit(const drx_par_entry &entry)
{
    if (!entry.par->req)
        return DRX_API_ERR_NO_ADDR;
    std::string setting;
    drx_par_str_add(setting, {entry.name, entry.value});
    drx_call call = set_call(setting);
    call.name = "drx_par_entry_emit";
    return drx_request(*entry.par->req, call);
}

int drx_par_get(drx_req &req, const char *name, std::string &description)
{
    description.clear();
    drx_call call = get_call("drx_par_get", name, first_line(description));
    call.record = std::string("get ") + name;
    return drx_request(req, call);
}

int drx_par_get_str_all(drx_req &req, std::string &text, drx_par_set_mask list)
{
    const list_row &row = row_of(list);
    auto add = [&](const std::string &line) -> int {
        std::optional<msg_entry> setting = drx_par_parse_setting(line);
        if (!setting)
            return DRX_API_ERR_GET_PAR;
        if (setting->value)
            drx_par_str_add(text, {setting->key, *setting->value});
        return 0;
    };
    drx_call call = get_call("drx_par_get_str_all_common", row.argument, add);
    call.record = row.str_record;
    return drx_request_all(req, call.name, [&] {
        text.clear();
        return drx_request_locked(req, call);
    });
}

int drx_par_get_all(drx_req &req, std::shared_ptr<drx_par> &par, bool check, drx_par_set_mask list)
{
    par = nullptr;
    const list_row &row = row_of(list);
    drx_script_record(req, row.record);
    int result = drx_request_all(req, row.record, [&] { return get_all_locked(req, par, row); });
    if (par)
        par->check = check;
    if (par && check)
        drx_par_check(*par, DRX_PAR_CHECK_ALL);
    return result;
}

int drx_par_get_all_ext(const std::shared_ptr<drx_req> &req, std::shared_ptr<drx_par> &par, bool check)
{
    std::shared_ptr<drx_par> image;
    par = nullptr;
    drx_script_record(*req, "get_ext_all");
    int result = drx_request_all(*req, "drx_par_get_all_ext", [&] {
        int failed = get_all_locked(*req, image, row_of(DRX_PAR_IMAGE));
        return failed == DRX_ERR_SESSION_ID ? failed : get_all_locked(*req, par, row_of(DRX_PAR_SCAN));
    });
    if (!par)
        return result;
    par->req = req;
    par->check = check;
    if (image)
        drx_par_merge(*par, *image);
    par->active_mode = DRX_PAR_SCAN;
    drx_par_check_parse_file(*par, req->par_check_file.c_str(), req->home_path);
    if (check)
        drx_par_check(*par, DRX_PAR_CHECK_ALL);
    return result;
}

int drx_par_entry_refresh(drx_par_entry &entry)
{
    if (!entry.par->req)
        return DRX_API_ERR_NO_ADDR;
    std::string line;
    int result =
        drx_request(*entry.par->req, get_call("drx_par_entry_refresh", entry.name.c_str(), first_line(line)));
    if (!line.empty())
        describe(entry, line, entry.set_mask);
    return result;
}
