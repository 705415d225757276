#include "foundation/clv_file.h"
#include "foundation/clv_lex.h"
#include "foundation/clv_str.h"
#include "foundation/lex_name.h"
#include "foundation/meta_data.h"
#include "foundation/sprintf_date.h"
#include "parameters/drx_par_xmp.h"
#include "scan/drx_scan_run.h"
#include "scanner/drx_receive.h"

#include <ctime>
#include <glib.h>
#include <utility>

// The info file of an image: who scanned it, where, when and how. It is a settings file; the image manager,
// naming scripts and finalize read it.

namespace
{
constexpr int INDENT = 16; // of texts over several lines

class info_text
{
public:
    std::string out = "/* do not edit */\nversion=2\n\n";

    void number(const char *key, int64_t value)
    {
        out += clv_strdup_printf(" int %s %lld\n", key, static_cast<long long>(value));
    }
    void text(const std::string &key, std::string_view value)
    {
        out += " string " + key;
        lex_write_strh(out, value);
        out += '\n';
    }
    void long_text(const char *key, const std::string &value)
    {
        out += clv_strdup_printf(" string %s ", key);
        lex_write_split_str_by_sep(out, INDENT, value, '\n', true);
    }
};

std::string either(const std::string &text, const char *otherwise) { return text.empty() ? otherwise : text; }

void add_scanner(info_text &info, const drx_req &drx)
{
    const drx_scanner_info &scanner = drx.info;
    const drx_host &host = drx_get_host(drx);
    info.text("scanner_host_name", either(scanner.hostname, "unknown_scanner_host_name"));
    info.text("scanner_device_name",
              either(either(scanner.devicename, scanner.model.c_str()), "unknown_scanner_device_name"));
    info.text("mac_address", either(scanner.mac, "unknown_mac_address"));
    info.text("firmware_version", either(scanner.firmware_version, "unknown_firmware_version"));
    info.text("xmp_uuid", scanner.uuid.empty()
                              ? meta_data_gen_uuid(either(scanner.mac, "001122334455").c_str())
                              : scanner.uuid);
    info.number("device_type", scanner.device_type);
    info.number("sub_device_type", scanner.sub_device_type);
    info.number("device_class", scanner.device_class);
    if (!host.address.empty())
        info.text("scanner_address", host.address);
    info.text("proxy", either(host.proxy, "none"));
}

// "image_width", "received_image_width" and so on.
void add_file(info_text &info, const std::string &name, const drx_scan_file &file, bool is_received)
{
    auto add = [&](const std::string &key, int64_t value) { info.number(key.c_str(), value); };
    add(name + "_size", file.size);
    add(name + "_width", file.width);
    add(name + "_height", file.height);
    if (is_received) {
        add("received_" + name + "_width", file.received_width);
        add("received_" + name + "_height", file.received_height);
    }
    add(name + "_transfer_time", file.transfer_time);
    add(name + "_dpi", file.dpi);
    add(name + "_x_dpi", file.dpi);
    add(name + "_y_dpi", file.dpi);
    add(name + "_ppi", file.ppi);
}

// In points.
void add_page_size(info_text &info, const std::string &name, const drx_scan_file &file)
{
    constexpr int64_t POINTS_PER_INCH = 72;
    if (file.width != 0 && file.ppi != 0)
        info.number((name + "_pwidth").c_str(), file.width * POINTS_PER_INCH / file.ppi);
    if (file.height != 0 && file.ppi != 0)
        info.number((name + "_pheight").c_str(), file.height * POINTS_PER_INCH / file.ppi);
}

std::string side_text(const drx_scan_run &run)
{
    if (!run.drx.side_text.empty())
        return run.drx.side_text;
    if (run.drx.info.duplex == drx_scanner_info::DUPLEX_NONE)
        return "simplex";
    return run.engine.side == DRX_BACK ? "back" : "front";
}

void add_lines(info_text &info, const drx_scan_engine &engine)
{
    auto lex = clv_lex_new({}, 0);
    for (const auto &[name, value] : engine.config.info_lines)
        if (auto *text = std::get_if<std::string>(&value))
            info.text(lex_name(*lex, name), *text);
        else
            info.number(lex_name(*lex, name).c_str(), std::get<int>(value));
}
} // namespace

std::string drx_scan_info_text(drx_scan_run &run, int64_t now)
{
    const drx_scan_engine &engine = run.engine;
    info_text info;
    info.text("login_name", g_get_user_name());
    info.text("capture_user", g_get_user_name());
    add_scanner(info, run.drx);
    info.text("local_host", g_get_host_name());
    if (!engine.settings.empty())
        info.long_text("settings", engine.settings);
    info.number("scan_time", now);
    info.text("scan_date_str", sprintf_date("%Y-%m-%d", now));
    info.text("scan_time_str", sprintf_date("%H:%M:%S", now));
    info.text("format", clv_get_img_ext(engine.format));
    info.number("format_id", engine.format);
    info.number("image_par_set", engine.image_par_set);
    info.number("masking_counter", engine.image_par_set);
    info.number("side", engine.side);
    info.number("split_page", engine.split_page);
    info.number("split_mode", run.settings.split_mode);
    add_file(info, "image", engine.image, true);
    add_file(info, "preview", engine.preview, true);
    add_file(info, "thumbnail", engine.thumbnail, false);
    add_page_size(info, "image", engine.image);
    add_page_size(info, "preview", engine.preview);
    info.number("pdf_colormode", run.settings.pdf_colormode());
    info.number("pdf_compr", run.settings.pdf_compr());
    info.number("pdf_transfer_time", engine.special.transfer_time);
    info.number("scan_count_start", std::exchange(run.starts_scan, false));
    info.number("scan_count_front", run.front_images);
    info.number("scan_count_back", run.back_images);
    info.number("continuous_counter_start", std::exchange(run.starts_run, false));
    info.number("continuous_counter", run.continuous_counter);
    info.number("pages", run.drx.pages_code);
    info.text("pages_str", run.drx.pages);
    info.text("side_str", side_text(run));
    add_lines(info, engine);
    if (!run.info_text.empty())
        info.out += run.info_text + "\n"; // lines of this format, from whoever set the parameters
    info.text("user_text", "");
    if (!engine.settings.empty())
        info.long_text("drx_xmp_name_space",
                       drx_par_str_xmp_name_space(engine.settings.c_str(), &run.drx.info));
    return info.out;
}

int drx_scan_write_info(drx_scan_run &run)
{
    std::string &path = run.engine.info.path;
    path = drx_scan_path(run.engine, DRX_SCAN_KIND_INFO, ".info");
    clv_unlink(path.c_str());
    // Not synced, no more than the image beside it: whoever takes them into a job does that.
    drx_file file(path.c_str());
    bool is_written = file.is_open() && file.write(drx_scan_info_text(run, time(nullptr)));
    if (file.is_open() && file.close() && is_written)
        return DRX_OK;
    clv_unlink(path.c_str());
    return DRX_API_ERR_WRITE_FILE;
}
