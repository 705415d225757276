/*
 * Brings picture files and page packages into a job as new pages, and copies a page within a job.
 * An import_run takes the files in their order: those with one page gather in a group that is
 * committed as one transaction, while a TIFF with several pages is split into transactions of its
 * own. result.next carries the place from one commit to the next, so a group must be ended before
 * anything else is put, and once more after the last file. If a group fails, its files are tried
 * again one by one.
 */
#include "imgmng/img_import.h"

#include "commands/signal_hook.h"
#include "config/kvn_cfg.h"
#include "config/kvn_cfg_text.h"
#include "config/kvn_env.h"
#include "config/kvn_version.h"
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
#include "image/tiff_tags.h"
#include "imgmng/img_package.h"
#include "imgmng/img_page.h"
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
    // Stays so for whatever is not put as a TIFF page.
    const char *tiff_compression = "none";
};

const char *format_text(int format)
{
    switch (format) {
    case IMG_TYPE_PNM_P1:
    case IMG_TYPE_PNM_P4:
    case IMG_TYPE_PNM_TEST: return "pbm";
    case IMG_TYPE_PNM_P2:
    case IMG_TYPE_PNM_P5: return "pgm";
    case IMG_TYPE_PNM_P3:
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
    // The palette is asked before the depth, or a picture with 8 bits and a palette would pass for
    // grayscale. Depths between 8 and 24 without a palette give "none".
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
    // A resolution of 0 or 1 counts as not told. With x 200 and y 0 the page gets 200 by 200, with
    // neither 300 by 300.
    const int x_dpi = from.header.x_dpi > 1 ? from.header.x_dpi : USUAL_DPI,
              y_dpi = from.header.y_dpi > 1 ? from.header.y_dpi : x_dpi;
    std::error_code error;
    // With the error code a file that cannot be measured throws nothing; its size fields are then
    // left out.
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
    // The preview gets the values of the image because put() makes both from the same file.
    if (from.header.width > 0)
        number({"image_width", "preview_width"}, from.header.width);
    if (from.header.height > 0)
        number({"image_height", "preview_height"}, from.header.height);
    // The fields take an int, so a file of 3 GB is entered with 2147483647 bytes.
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
    // A fax-coded page of 1 bit at 300 dpi gives
    // fileformat:tif+colormode:lineart+tiff_compr:g4+dpi:300.
    text("settings",
         clv_strdup_printf("fileformat:%s+colormode:%s+tiff_compr:%s+dpi:%d", format_text(from.header.format),
                           color_text(from.header), from.tiff_compression, x_dpi));
    std::ofstream out(path, std::ios::binary); // to be synced with the page
    // The flush comes before the question, since a full disk may show only when the buffer is
    // written. A file that could not be opened fails here too.
    return !(out << kvn_cfg_write_text(*cfg) << std::flush).fail();
}

// ---- one run ----

// Some pages wait for the disk together; whoever else wants to change the job does not wait long.
constexpr size_t AT_ONCE = 64;
// The time is looked at between pages, so one slow page can take longer than this.
constexpr std::chrono::milliseconds LONGEST{250};

// While a group is open, waiting_ holds its files in the order in which their pages were made. A
// file leaves it through end_group(), which reports it as arrived or failed. Its maker may run
// twice or more, first in the group and then alone, so a maker must not use up its source.
class import_run
{
public:
    import_run(const std::shared_ptr<img_store> &store, const img_import_job &job,
               const std::stop_token &stop)
        : store_(store), job_(job), stop_(stop)
    {
        result.next = job.place;
    }
    void add(const std::string &file); // it may arrive with one of the next, or with the end
    // Commits what waits. Without this call after the last add(), the files still waiting would
    // get neither pages nor an entry among the failed.
    void end_group();
    std::function<void(int page, int pages)> progress; // in a file with several
    img_import_result result;

private:
    using clock = std::chrono::steady_clock;
    // Puts the one page of a file into the job; false: not even a part of it may stay.
    using page_maker = std::function<bool(img_transaction &page)>;
    struct waiting_file {
        std::string file;
        page_maker make;
    };

    // Starts at result.next, which moves on only in finish(). A transaction begun before an
    // earlier one is finished would aim at the same place. Callers must expect null.
    std::unique_ptr<img_transaction> begin() { return img_transaction::begin(store_, result.next, stop_); }
    // For pages A, B and C before X, A goes before X, B behind A and C behind B. With "before" for
    // each of them, they would end up in reverse.
    int new_page(img_transaction &pages, int format)
    {
        const bool before = result.next.before && pages.slot() == 0; // the others go behind it
        return pages.new_image(format, IMPORTED_IMAGE_PRESENT | ZONES_UNREAD, before);
    }
    // The result changes only after the commit has succeeded, so that a failed attempt can be
    // repeated at the same place and counts no page.
    bool finish(img_transaction &pages, size_t count = 1)
    {
        if (pages.commit() != 0)
            return false;
        result.pages += static_cast<int>(count);
        result.last = pages.slot();
        result.next = pages.next();
        return true;
    }
    // To be called after the commit only: with job_.move the source is gone afterwards, and the
    // page has to be in the job by then.
    void arrived(const std::string &file) const
    {
        if (job_.move)
            clv_unlink(file.c_str());
    }
    // What is left undone because of a stop is not entered as failed. `pages` counts those of the
    // file that did get into the job.
    void failed(const std::string &file, int pages = 0)
    {
        if (!stop_.stop_requested())
            result.failed.push_back({file, pages});
    }
    page_maker page_of(const std::string &file, int format);
    void add_page(waiting_file next);
    bool put_tiff_page(img_transaction &pages, TIFF *source, const std::string &name, int number);
    bool add_tiff(TIFF *source, const std::string &name, int all);
    bool add_package(img_transaction &page, const img_package &package);
    // The picture of a page that was begun, as image and as preview.
    bool put(img_transaction &page, const std::string &file, int action, const picture &from);

    // These refer to objects of the caller, which have to outlive the run.
    const std::shared_ptr<img_store> &store_;
    const img_import_job &job_;
    const std::stop_token &stop_;
    std::unique_ptr<img_transaction> group_; // of files with a page each
    std::vector<waiting_file> waiting_;      // these files
    // Set when a group begins, and of meaning only for that group.
    clock::time_point group_end_;
};

// The order matters. The information needs the size of the file, which ACTION_MOVE may take away
// with the next step, and the preview is linked to the image at its place in the job, so the image
// must be there first. The first step that fails ends the chain, and the caller must not commit
// the page.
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

// A missing tag counts as uncompressed, and codings without a case here are named "none" too.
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
    // The blocks are copied as they are coded, so the new file needs the byte order of the source.
    // is_written is declared before the output because closing the output can still set it, also
    // on an early return.
    clv_tiff output = tiff_write_blocks(file.c_str(), TIFFIsBigEndian(source) ? "wb" : "wl", is_written);
    int page_number = -1;
    if (!output || !copy_directory(source, output.get(), {}, page_number) ||
        !TIFFWriteDirectory(output.get()))
        return false;
    // Only the closed file tells whether everything was written, so the handle goes before the
    // answer is read.
    output.reset();
    return is_written;
}

// The page that split_page has made.
bool import_run::put_tiff_page(img_transaction &pages, TIFF *source, const std::string &name, int number)
{
    // The work file that split_page() filled in this same transaction; moving it away frees the
    // name for the next page. The source must still stand on the page, as its compression is read
    // from there. Page 3 of "scan" is named scan-00003.
    const std::string one = pages.work_file("tif");
    return new_page(pages, IMG_TYPE_TIFF) == 0 &&
           put(pages, one, ACTION_MOVE,
               {clv_img_check_get_wh(one.c_str()), clv_strdup_printf("%s-%05d", name.c_str(), number),
                compression_text(source)});
}

// False: not all of it became pages.
bool import_run::add_tiff(TIFF *source, const std::string &name, int all)
{
    int number = 0;
    // Tells what the source stands on: a page to be read, a damaged one, or the end. It is the
    // first page at the beginning.
    tiff_step next = TIFF_NEXT_PAGE;
    progress(number, all);
    // One transaction with at most 64 pages. False means that a page did not arrive, though those
    // before it may have been committed.
    const auto add_some = [&] {
        const auto pages = begin();
        if (!pages)
            return false;
        const auto end = clock::now() + LONGEST;
        size_t count = 0;
        bool is_whole = true;
        while (is_whole && next != TIFF_NO_MORE_PAGES && count < AT_ONCE && clock::now() < end) {
            is_whole = !stop_.stop_requested() && next != TIFF_PAGE_DAMAGED;
            result.is_unsupported = is_whole && !tiff_has_known_pixels(source);
            is_whole = is_whole && !result.is_unsupported && split_page(source, pages->work_file("tif"));
            if (!is_whole)
                break; // what came before it has arrived
            // Here the page has already been begun in the transaction, so none of this batch may
            // be committed. The checks above fail before that, which is why they merely leave the
            // loop.
            if (!put_tiff_page(*pages, source, name, ++number))
                return false;
            ++count;
            next = tiff_next_page(source);
        }
        // Without a page there is nothing to commit. After a damaged third page the first two are
        // committed, and the answer is still false.
        return (count == 0 || finish(*pages, count)) && is_whole;
    };
    while (next != TIFF_NO_MORE_PAGES) {
        const int before = result.pages, first = number;
        const tiff_step step = next;
        const tdir_t place = TIFFCurrentDirectory(source);
        if (!add_some()) {
            // If a part of the batch was committed, the trouble lies in the source and a
            // repetition would not help. If nothing was, the batch is repeated once the store is
            // back.
            if (result.pages > before || !store_->comes_back(stop_))
                return false;
            // Step, number and directory go back together. If the batch after page 64 fails,
            // number becomes 64 again, so the repeated page is once more called -00065 and none is
            // left out or put twice.
            next = step;
            number = first;
            TIFFSetDirectory(source, place);
        }
        progress(number, all);
    }
    return true;
}

bool import_run::add_package(img_transaction &page, const img_package &package)
{
    if (new_page(page, IMG_TYPE_NONE) != 0)
        return false;
    // Known from the image part on; a package without an image keeps this value.
    int format = IMG_TYPE_NONE;
    for (const img_package_part &part : IMG_PACKAGE_PARTS) {
        if (!package.has(part))
            continue;
        const std::string work = page.work_file("part");
        if (!package.extract(part, work))
            return false;
        // A negative answer means that the format could not be read, and must not get into the
        // list as a format.
        if (part.typ == PUT_IMAGE)
            format = std::max(clv_read_img_format(work.c_str()), 0);
        if (page.put_data({.typ = part.typ, .file = work, .format = format}) != 0)
            return false;
    }
    // The information in a package may name another format than its image has, so the one found is
    // entered before the commit. A page without readable information is accepted as it is.
    if (const auto info = kvn_cfg_open(page.place(PUT_INFO).c_str(), LOCK_MODE_NONE);
        info && !info->read_error) {
        kvn_cfg_id_set_int(info->root, "format_id", format);
        return kvn_cfg_write(*info) == 0;
    }
    return true;
}

// How a file of one page gets into the job. Null: it cannot be read.
import_run::page_maker import_run::page_of(const std::string &file, int format)
{
    if (format == IMG_TYPE_ZIP) {
        // The maker shares the package, which therefore stays open while the file waits and for a
        // second attempt.
        const std::shared_ptr<img_package> package = img_package::open(file);
        return package ? [this, package](img_transaction &page) { return add_package(page, *package); }
                       : page_maker();
    }
    if (format == IMG_TYPE_BMP) {
        const auto bmp = clv_bmp_open_file(file.c_str(), CLV_BMP_CHECK);
        // The flag also ends the loop in img_import(). A file that cannot be opened as BMP leaves
        // it false and meets the checks below.
        result.is_unsupported = bmp && !clv_bmp_is_supported(*bmp);
        if (result.is_unsupported)
            return {};
    }
    // One that breaks off would be missed only in the finished document.
    const picture from = {clv_img_check_get_wh(file.c_str()),
                          clv_del_file_ext(clv_split_path_file(file).file)};
    if (from.header.format == IMG_TYPE_NONE || !clv_img_check_is_whole(file.c_str()))
        return {};
    // The picture is read again when the maker runs. For a move it is linked, not moved, because
    // the source must survive a failed commit; arrived() removes it later.
    return [this, file, from](img_transaction &page) {
        return new_page(page, from.header.format) == 0 &&
               put(page, file, job_.move ? ACTION_LINK : ACTION_COPY, from);
    };
}

void import_run::add(const std::string &file)
{
    const int format = clv_read_img_format(file.c_str());
    LogPrint(LOG_TIME, "img_import: %s >%s<\n", clv_get_img_ext(format), file.c_str());
    if (format == IMG_TYPE_TIFF || format == IMG_TYPE_TIFF64) {
        const std::string name = clv_del_file_ext(clv_split_path_file(file).file);
        const std::shared_ptr<TIFF> source = clv_TIFFOpen(file.c_str(), "r");
        // 0 if the file cannot be opened, which leads past both branches to failed().
        const int pages = source ? static_cast<int>(tiff_other_pages(source.get())) + 1 : 0;
        // A single page with pixels of an unknown kind does not join the group: it goes through
        // add_tiff(), which sets is_unsupported.
        if (pages == 1 && tiff_has_known_pixels(source.get()))
            return add_page({file, [this, source, name](img_transaction &page) {
                                 return split_page(source.get(), page.work_file("tif")) &&
                                        put_tiff_page(page, source.get(), name, 1);
                             }});
        // The waiting files come before this one, so their pages must be committed first. For
        // a.png, b.tif with three pages and c.png, the job gets a, the three of b, then c.
        end_group();
        const int before = result.pages;
        if (source && add_tiff(source.get(), name, pages))
            return arrived(file);
        return failed(file, result.pages - before);
    }
    if (page_maker page = format < 0 ? page_maker() : page_of(file, format))
        return add_page({file, std::move(page)});
    // Settles the earlier files first, which keeps the list of failed ones in the order of the
    // files.
    end_group();
    failed(file);
}

// Makes the page at once, in the open group or a new one, but leaves the commit to end_group().
// The file is entered as waiting even if that failed, since end_group() then tries it alone.
void import_run::add_page(waiting_file next)
{
    if (!group_) {
        group_ = begin();
        group_end_ = clock::now() + LONGEST;
    }
    const bool is_added = group_ && next.make(*group_);
    waiting_.push_back(std::move(next));
    // A half-made page cannot be taken out of the group, so the pages of the others go with it. If
    // c fails after a and b, all three are put again, each alone, and only c may end up as failed.
    if (!is_added)
        group_.reset();
    if (!is_added || waiting_.size() >= AT_ONCE || clock::now() >= group_end_)
        end_group();
}

void import_run::end_group()
{
    // Both members are emptied first, so the next file starts a new group whatever happens here.
    // With nothing waiting the call has no effect.
    const auto pages = std::move(group_);
    const std::vector<waiting_file> files = std::exchange(waiting_, {});
    const bool is_whole = pages && !files.empty() && finish(*pages, files.size());
    const auto put_alone = [this](const waiting_file &each) {
        const auto page = begin();
        return page && each.make(*page) && finish(*page);
    };
    for (const waiting_file &each : files) {
        // One that cannot be had, or finds no room, costs no other its place.
        bool has_come = is_whole || put_alone(each);
        // Tries again as long as the store comes back from a failure; a stop is passed on, so that
        // it can end the waiting.
        while (!has_come && store_->comes_back(stop_))
            has_come = put_alone(each);
        if (has_come)
            arrived(each.file);
        else
            failed(each.file);
    }
}

// It lasts as long as the import, and says in the windows how far that is.
class active_import
{
public:
    explicit active_import(const img_store &store) : work_(ACTIVE_PAGES, store.paths.capture) {}
    ~active_import() { signal_hook_send(STATUS, nullptr, SIGNAL_FROM_PROGRAM); }
    // Calls that follow the last message sent within 100 ms are dropped, so it can be called for
    // each page, but the last state may not be shown. `what` becomes part of a message with & and
    // = in it and has to be escaped already.
    void tell(size_t percent, const std::string &what)
    {
        constexpr std::chrono::milliseconds OFTEN{
            100}; // nobody reads faster, and the import waits for a window
        const auto now = std::chrono::steady_clock::now();
        if (now - told_ < OFTEN)
            return;
        told_ = now;
        // %%25 prints %25, the escaped percent sign: 42 becomes "  42%25".
        signal_hook_send(STATUS, clv_strdup_printf("msg=%4zu%%25 %s&flags=65", percent, what.c_str()).c_str(),
                         SIGNAL_FROM_PROGRAM);
    }

private:
    static constexpr char STATUS[] = "signal-kvn-status-line";
    running work_;
    std::chrono::steady_clock::time_point told_;
};

} // namespace

img_import_result img_import(const std::shared_ptr<img_store> &store, const img_import_job &job,
                             const std::stop_token &stop)
{
    active_import active(*store);
    import_run run(store, job, stop);
    answering_files disks(job.files);
    const size_t files = job.files.size();
    // The first file of an unsupported kind ends the import, and those behind it are not tried.
    for (size_t i = 0; i < files && !stop.stop_requested() && !run.result.is_unsupported; ++i) {
        g_autofree char *name = g_uri_escape_string(job.files[i].c_str(), "/ ", TRUE);
        active.tell(100 * (i + 1) / files, name);
        // Refers to variables of this round, so it may be called only from the add() below. The
        // next round replaces it, and end_group() does not use it.
        run.progress = [&](int page, int pages) {
            const auto part = static_cast<size_t>(page), whole = static_cast<size_t>(pages);
            // Each file has an equal share, whatever its pages. Page 5 of 10 in the second of 4
            // files gives 100 * (1 * 10 + 5) / 40, that is 37.
            active.tell(100 * (i * whole + part) / (files * whole),
                        clv_strdup_printf("%s: %d/%d", name, page, pages));
        };
        if (!disks.wait(i, stop))
            break;
        run.result.files = i + 1;
        run.add(job.files[i]);
    }
    // Also needed after a stop or an unsupported file, for those that were added before it.
    run.end_group();
    return run.result;
}

// Gives the slot of the copy, or 0 if there is none. Everything goes into one transaction, and
// each early return leaves it without a commit.
int img_duplicate(const std::shared_ptr<img_store> &store, int slot, const std::stop_token &stop)
{
    const active_import active(*store);
    const auto page = img_transaction::begin(store, PUT_INSERT, slot, stop);
    const img_list_entry old = store->entry(slot);
    const std::string id = img_page_id(slot, old);
    // The copy counts as unread only if the original still does, so zones already read are not
    // marked for reading again.
    const uint32_t unread = img_zones_unread(*store, slot).since ? uint32_t{ZONES_UNREAD} : 0;
    if (!page || file_list_get_data(*store->list, slot).empty() ||
        page->new_image(old.format, IMPORTED_IMAGE_PRESENT | unread, false, slot) != 0)
        return 0;
    for (const int typ : {PUT_PREVIEW, PUT_IMAGE, PUT_INFO, PUT_SPECIAL, PUT_THUMBNAIL}) {
        const std::string file = img_put_place(store->paths, typ, id);
        // A page must have its preview, so a missing one lets the copy fail at put_data. The other
        // files are optional, and a placeholder may lack the preview as well.
        const bool may_be_missing = typ != PUT_PREVIEW || old.flags & PLACEHOLDER_PRESENT;
        if (may_be_missing && !clv_exists(file.c_str()))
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
    if (old.flags & PLACEHOLDER_PRESENT &&
        page->put_data({.typ = PUT_PLACEHOLDER, .format = IMG_TYPE_PLACEHOLDER}) != 0)
        return 0;
    const auto drawn = img_page_get_mask(*store, slot, old.version); // what is covered stays so
    // Null means that the mask could not be had, and then there is no copy, as it would show what
    // the original covers. An empty mask needs no step.
    if (!drawn || (!drawn->empty() && page->set_mask(*drawn) != 0))
        return 0;
    return page->commit() == 0 ? page->slot() : 0;
}
