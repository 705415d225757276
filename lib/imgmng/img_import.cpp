#include "imgmng/img_import.h"

#include "config/kvn_cfg.h"
#include "config/kvn_cfg_text.h"
#include "config/kvn_env.h"
#include "config/kvn_version.h"
#include "config/signal_hook.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "foundation/meta_data.h"
#include "foundation/sprintf_date.h"
#include "image/clv_img_check.h"
#include "image/clv_tiff.h"
#include "image/img_bmp.h"
#include "image/tiff_io.h"
#include "image/tiff_page.h"
#include "imgmng/img_package.h"
#include "platform/regular_file.h"
#include "users/modes.h"

#include <chrono>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <glib.h>
#include <vector>

namespace
{

constexpr char PROGRAM[] = "Korvane 64Bit " KVN_VERSION_TEXT;
constexpr int USUAL_DPI = 300; // of files that do not tell

struct picture {
    clv_img_header header;
    std::string user_name;
    const char *tiff_compression = "none";
};

const char *format_text(int format)
{
    switch (format) {
    case IMG_TYPE_PNM_P4:
    case IMG_TYPE_PNM_TEST: return "pbm";
    case IMG_TYPE_PNM_P5: return "pgm";
    case IMG_TYPE_PNM_P6: return "ppm";
    case IMG_TYPE_TIFF:
    case IMG_TYPE_TIFF64: return "tif";
    case IMG_TYPE_BMP: return "bmp";
    case IMG_TYPE_PNG: return "png";
    default: return "jpg";
    }
}

const char *color_text(const clv_img_header &header)
{
    return header.bits == 1    ? "lineart"
           : header.palette    ? "indexed8"
           : header.bits == 8  ? "grayscale"
           : header.bits >= 24 ? "truecolor"
                               : "none";
}

// What a scanner would have said of the page.
bool write_info(const std::string &path, const std::string &file, const picture &from)
{
    const auto cfg = kvn_cfg_from_mem("");
    kvn_cfg_item &info = cfg->root;
    const time_t now = time(nullptr);
    const int x_dpi = from.header.x_dpi > 1 ? from.header.x_dpi : USUAL_DPI,
              y_dpi = from.header.y_dpi > 1 ? from.header.y_dpi : x_dpi;
    std::error_code error;
    const auto size = std::filesystem::file_size(file, error);
    const std::string workstation = kvn_env_get("WORKSTATION_ID");

    const auto text = [&](const char *key, const std::string &value) {
        kvn_cfg_id_set_str(info, key, value.c_str());
    };
    const auto number = [&](std::initializer_list<const char *> keys, int value) {
        for (const char *key : keys)
            kvn_cfg_id_set_int(info, key, value);
    };
    text("user_name", from.user_name);
    for (const char *key : {"login_name", "capture_user"})
        text(key, g_get_user_name());
    for (const char *key : {"scanner_host_name", "scanner_device_name", "firmware_version"})
        text(key, PROGRAM);
    text("xmp_uuid", meta_data_gen_uuid("001122334455"));
    number({"device_type", "device_class", "side", "split_page", "split_mode", "image_par_set",
            "masking_counter", "image_transfer_time"},
           0);
    text("scanner_address", "127.0.0.1");
    text("proxy", "none");
    text("local_host", "127.0.0.1");
    text("scan_date_str", sprintf_date("%Y-%m-%d", now));
    text("scan_time_str", sprintf_date("%H-%M-%S", now));
    text("application", std::string("Korvane ") + KVN_VERSION);
    text("kvn_capture_user", modes_get_user());
    number({"import_date", "scan_time"}, static_cast<int>(now));
    if (from.header.width > 0)
        number({"image_width", "preview_width"}, from.header.width);
    if (from.header.height > 0)
        number({"image_height", "preview_height"}, from.header.height);
    if (!error && size > 0)
        number({"image_size", "preview_size"}, static_cast<int>(std::min<uintmax_t>(size, INT32_MAX)));
    text("format", format_text(from.header.format));
    number({"format_id"}, from.header.format);
    number({"image_dpi", "image_x_dpi", "preview_dpi", "preview_x_dpi", "thumbnail_dpi", "thumbnail_x_dpi"},
           x_dpi);
    number({"image_y_dpi", "preview_y_dpi", "thumbnail_y_dpi"}, y_dpi);
    number({"scan_count_front", "scan_count_back"}, 0);
    number({"continuous_counter_start", "continuous_counter", "pages"}, 1);
    text("pages_str", "both");
    text("side_str", "simplex");
    text("workstation_id", workstation.empty() ? "unknown-workstation-id" : workstation);
    text("settings",
         clv_strdup_printf("fileformat:%s+colormode:%s+tiff_compr:%s+dpi:%d", format_text(from.header.format),
                           color_text(from.header), from.tiff_compression, x_dpi));
    std::ofstream out(path, std::ios::binary); // to be synced with the page
    return !(out << kvn_cfg_write_text(*cfg) << std::flush).fail();
}

// ---- one run ----

class import_run
{
public:
    import_run(const std::shared_ptr<img_store> &store, const img_import_job &job,
               const std::stop_token &stop)
        : store_(store), job_(job), stop_(stop), slot_(job.slot)
    {
    }
    bool add(const std::string &file);                 // false: not all of it became pages
    std::function<void(int page, int pages)> progress; // in a file with several
    img_import_result result;

private:
    std::unique_ptr<img_transaction> begin()
    {
        // What has arrived is not replaced by what follows.
        const bool is_next = job_.mode == PUT_REPLACE && result.pages > 0;
        return img_transaction::begin(store_, job_.mode,
                                      is_next ? file_list_next(*store_->list, slot_) : slot_, stop_);
    }
    int new_page(img_transaction &pages, int format)
    {
        const bool before = job_.before && result.pages == 0 && pages.slot() == 0; // the others go behind it
        return pages.new_image(format, IMPORTED_IMAGE_PRESENT | ZONES_UNREAD, before);
    }
    bool finish(img_transaction &pages, int count = 1)
    {
        if (pages.commit() != 0)
            return false;
        result.pages += count;
        result.last = slot_ = pages.slot();
        return true;
    }
    bool add_picture(const std::string &file, const picture &from);
    bool add_tiff(const std::string &file);
    bool add_package(const std::string &file);
    // The picture of a page that was begun, as image and as preview.
    bool put(img_transaction &page, const std::string &file, int action, const picture &from);

    const std::shared_ptr<img_store> &store_;
    const img_import_job &job_;
    const std::stop_token &stop_;
    int slot_; // the current page
};

bool import_run::put(img_transaction &page, const std::string &file, int action, const picture &from)
{
    const auto now = static_cast<uint32_t>(time(nullptr));
    const std::string info = page.work_file("info");
    const int format = from.header.format;
    return write_info(info, file, from) &&
           page.put_data({.typ = PUT_INFO, .file = info, .format = format, .scan_time = now}) == 0 &&
           page.put_data(
               {.typ = PUT_IMAGE, .file = file, .action = action, .format = format, .scan_time = now}) == 0 &&
           page.put_data({.typ = PUT_PREVIEW,
                          .file = page.place(PUT_IMAGE),
                          .action = ACTION_LINK,
                          .format = format,
                          .scan_time = now}) == 0;
}

bool import_run::add_picture(const std::string &file, const picture &from)
{
    const auto page = begin();
    return page && new_page(*page, from.header.format) == 0 &&
           put(*page, file, job_.move ? ACTION_LINK : ACTION_COPY, from) && finish(*page);
}

const char *compression_text(TIFF *tiff)
{
    switch (tiff_tag(tiff, TIFFTAG_COMPRESSION, uint16_t{COMPRESSION_NONE})) {
    case COMPRESSION_CCITTFAX4: return "g4";
    case COMPRESSION_LZW: return "lzw";
    case COMPRESSION_JPEG: return "jpeg";
    case COMPRESSION_DEFLATE:
    case COMPRESSION_ADOBE_DEFLATE: return "deflate";
    default: return "none";
    }
}

// The current page of the source as it is coded, with all its tags, in a file of its own.
bool split_page(TIFF *source, const std::string &file)
{
    bool is_written = false;
    clv_tiff output = tiff_write_blocks(file.c_str(), TIFFIsBigEndian(source) ? "wb" : "wl", is_written);
    int page_number = -1;
    if (!output || !copy_directory(source, output.get(), {}, page_number) ||
        !TIFFWriteDirectory(output.get()))
        return false;
    output.reset();
    return is_written;
}

// Some pages wait for the disk together; whoever else wants to change the job does not wait long.
bool import_run::add_tiff(const std::string &file)
{
    constexpr int AT_ONCE = 64;
    constexpr std::chrono::milliseconds LONGEST{250};
    const clv_tiff source = clv_TIFFOpen(file.c_str(), "r");
    if (!source)
        return false;
    const std::string name = clv_del_file_ext(clv_split_path_file(file).file);
    const int all = static_cast<int>(tiff_other_pages(source.get())) + 1;
    int number = 0;
    bool is_last = false;
    if (all > 1)
        progress(number, all);
    const auto add_some = [&] {
        const auto pages = begin();
        if (!pages)
            return false;
        const std::string one = pages->work_file("tif");
        const auto end = std::chrono::steady_clock::now() + LONGEST;
        int count = 0;
        bool is_whole = true;
        while (is_whole && !is_last && count < AT_ONCE && std::chrono::steady_clock::now() < end) {
            is_whole = !stop_.stop_requested() && (number == 0 || TIFFReadDirectory(source.get())) &&
                       split_page(source.get(), one);
            if (!is_whole)
                break; // what came before it has arrived
            ++number;
            if (new_page(*pages, IMG_TYPE_TIFF) != 0 ||
                !put(*pages, one, ACTION_MOVE,
                     {clv_img_check_get_wh(one.c_str()), clv_strdup_printf("%s-%05d", name.c_str(), number),
                      compression_text(source.get())}))
                return false;
            ++count;
            is_last = TIFFLastDirectory(source.get());
        }
        return (count == 0 || finish(*pages, count)) && is_whole;
    };
    while (!is_last) {
        const int before = result.pages, first = number;
        if (!add_some()) {
            if (result.pages > before || !store_->comes_back(stop_))
                return false;
            is_last = false;
            number = first;
            TIFFSetDirectory(source.get(), static_cast<tdir_t>(std::max(first - 1, 0)));
        }
        if (all > 1)
            progress(number, all);
    }
    return true;
}

bool import_run::add_package(const std::string &file)
{
    const auto package = img_package::open(file);
    const auto page = package ? begin() : nullptr;
    if (!page || new_page(*page, IMG_TYPE_NONE) != 0)
        return false;
    int format = IMG_TYPE_NONE;
    for (const img_package_part &part : IMG_PACKAGE_PARTS) {
        if (!package->has(part))
            continue;
        const std::string work = page->work_file("part");
        if (!package->extract(part, work))
            return false;
        if (part.typ == PUT_IMAGE)
            format = std::max(clv_read_img_format(work.c_str()), 0);
        if (page->put_data({.typ = part.typ, .file = work, .format = format}) != 0)
            return false;
    }
    if (const auto info = kvn_cfg_open(page->place(PUT_INFO).c_str(), LOCK_MODE_NONE);
        info && !info->read_error) {
        kvn_cfg_id_set_int(info->root, "format_id", format);
        if (kvn_cfg_write(*info) != 0)
            return false;
    }
    return finish(*page);
}

bool import_run::add(const std::string &file)
{
    if (!regular_file_answers(file, stop_))
        return false;
    const int format = clv_read_img_format(file.c_str());
    LogPrint(LOG_TIME, "img_import: %s >%s<\n", clv_get_img_ext(format), file.c_str());
    if (format < 0) // cannot be read
        return false;
    if (format == IMG_TYPE_TIFF || format == IMG_TYPE_TIFF64)
        return add_tiff(file);
    if (format == IMG_TYPE_ZIP)
        return add_package(file);
    if (format == IMG_TYPE_BMP) {
        const auto bmp = clv_bmp_open_file(file.c_str(), CLV_BMP_CHECK);
        result.is_unsupported = bmp && !clv_bmp_is_supported(*bmp);
        if (result.is_unsupported)
            return false;
    }
    // One that breaks off would be missed only in the finished document.
    const clv_img_header header = clv_img_check_get_wh(file.c_str());
    return header.format != IMG_TYPE_NONE && clv_img_check_is_whole(file.c_str()) &&
           add_picture(file, {header, clv_del_file_ext(clv_split_path_file(file).file)});
}

void tell(const std::string &text)
{
    signal_hook_send("signal-kvn-status-line", text.empty() ? nullptr : text.c_str(), SIGNAL_FROM_PROGRAM);
}

struct active_import {
    running work;

    explicit active_import(const img_store &store) : work(ACTIVE_PAGES, store.paths.capture) {}
    ~active_import() { tell(""); }
};

} // namespace

img_import_result img_import(const std::shared_ptr<img_store> &store, const img_import_job &job,
                             const std::stop_token &stop)
{
    const active_import active(*store);
    import_run run(store, job, stop);
    for (size_t i = 0; i < job.files.size() && !stop.stop_requested(); ++i) {
        const std::string &file = job.files[i];
        g_autofree char *name = g_uri_escape_string(file.c_str(), "/ ", TRUE);
        const size_t files = job.files.size();
        tell(clv_strdup_printf("msg=%4zu%%25 %s&flags=65", 100 * (i + 1) / files, name));
        run.progress = [&](int page, int pages) {
            const auto part = static_cast<size_t>(page), whole = static_cast<size_t>(pages);
            tell(clv_strdup_printf("msg=%4zu%%25 %s: %d/%d&flags=65",
                                   100 * (i * whole + part) / (files * whole), name, page, pages));
        };
        const int before = run.result.pages;
        run.result.files = i + 1;
        bool added = run.add(file);
        while (!added && run.result.pages == before && store->comes_back(stop))
            added = run.add(file);
        if (added && job.move)
            clv_unlink(file.c_str());
        if (!added && !stop.stop_requested())
            run.result.failed.push_back({file, run.result.pages - before});
        if (run.result.is_unsupported)
            break;
    }
    return run.result;
}

int img_duplicate(const std::shared_ptr<img_store> &store, int slot, const std::stop_token &stop)
{
    const active_import active(*store);
    const auto page = img_transaction::begin(store, PUT_INSERT, slot, stop);
    const img_list_entry old = store->entry(slot);
    const std::string id = img_page_id(slot, old);
    const uint32_t unread = img_zones_unread(*store, slot).since ? uint32_t{ZONES_UNREAD} : 0;
    if (!page || file_list_get_data(*store->list, slot).empty() ||
        page->new_image(old.format, IMPORTED_IMAGE_PRESENT | unread, false, slot) != 0)
        return 0;
    for (const int typ : {PUT_PREVIEW, PUT_IMAGE, PUT_INFO, PUT_SPECIAL, PUT_THUMBNAIL}) {
        const std::string file = img_put_place(store->paths, typ, id);
        if (!clv_exists(file.c_str()) && typ != PUT_PREVIEW)
            continue;
        if (page->put_data({.typ = typ,
                            .file = file,
                            .action = ACTION_COPY,
                            .format = old.format,
                            .side = old.side,
                            .split_page = old.split_page,
                            .split_count = old.split_count,
                            .scan_time = old.scan_time}) != 0)
            return 0;
    }
    return page->commit() == 0 ? page->slot() : 0;
}
