/*
 * Writes one page of a job into a zip file and reads such a file back part by part. A description
 * entry marks the zip as a package: writing puts it in first, and opening refuses a zip without
 * it. Both directions share one table that pairs entry names with the kinds of page files.
 * Unpacking checks the size while it writes and removes what it could not finish.
 */
#include "imgmng/img_package.h"

#include "config/kvn_cfg_text.h"
#include "config/kvn_version.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"
#include "image/clv_img_check.h"
#include "imgmng/img_transaction.h"
#include "platform/share_with_group.h"

#include <zip.h>

// The kind serves twice: writing finds the page's file by it, and extract chooses the size limit
// by it.
const img_package_part IMG_PACKAGE_PARTS[5] = {
    {"images/0001.kvn-info", PUT_INFO},
    {"images/0001.kvn-prev", PUT_PREVIEW},
    {"images/0001.kvn-img", PUT_IMAGE},
    {"images/0001.kvn-spez", PUT_SPECIAL},
    {"images/0001.kvn-vr", PUT_VIRTUAL_RESCAN_FILE},
};

constexpr char DESCRIPTION[] = "ImgZipFile";

namespace
{

// A small package may unpack to zeros without end. Texts stay small, and a picture has room for its pixels,
// be they packed badly, and for what else it says.
constexpr uint64_t ROOM = 16 << 20, MOST_UNKNOWN = 1 << 30;

// Reads the picture's size from the unpacked file itself, so what was written must be flushed
// before the call. For 1000 x 1000 pixels of 1 bit the limit is 16777216 + 1000000 * 8 / 8 * 2 =
// 18777216 bytes. Without a readable size it is 1 GiB, and the two text kinds end at ROOM.
bool can_be_so_large(int typ, const std::string &file, uint64_t size)
{
    if (size <= ROOM)
        return true;
    if (typ == PUT_INFO || typ == PUT_VIRTUAL_RESCAN_FILE)
        return false;
    const clv_img_header header = clv_img_check_get_wh(file.c_str());
    const uint64_t pixels = uint64_t(header.width) * uint64_t(header.height);
    return size <= (pixels ? ROOM + pixels * uint64_t(header.bits + 7) / 8 * 2 : MOST_UNKNOWN);
}

} // namespace

std::unique_ptr<img_package> img_package::open(const std::string &file)
{
    int error = 0;
    zip *opened = zip_open(file.c_str(), ZIP_RDONLY, &error);
    if (!opened) {
        LogPrint(LOG_TIME, "img_package: ERROR %d open >%s<\n", error, file.c_str());
        return nullptr;
    }
    // Owns the handle from here on, so the return for a missing description closes it too.
    std::unique_ptr<img_package> package(new img_package(opened));
    if (package->has({DESCRIPTION, 0}))
        return package;
    LogPrint(LOG_TIME, "img_package: No magick file (%s) found >%s<\n", DESCRIPTION, file.c_str());
    return nullptr;
}

img_package::~img_package() { zip_discard(zip_); }

bool img_package::has(const img_package_part &part) const { return zip_name_locate(zip_, part.name, 0) >= 0; }

bool img_package::extract(const img_package_part &part, const std::string &to) const
{
    const std::unique_ptr<zip_file_t, int (*)(zip_file_t *)> from(zip_fopen(zip_, part.name, 0), zip_fclose);
    const std::unique_ptr<FILE, int (*)(FILE *)> file(make_stream(to), fclose);
    char block[65536];
    // Stays -1 if the part or the target cannot be opened, and is above 0 after a break, so only a
    // read to the very end leaves the 0 that counts as success.
    zip_int64_t count = -1;
    uint64_t size = 0, looked_at = ROOM;
    while (from && file && (count = zip_fread(from.get(), block, sizeof block)) > 0) {
        if (fwrite(block, 1, static_cast<size_t>(count), file.get()) != static_cast<size_t>(count))
            break;
        size += static_cast<uint64_t>(count);
        if (size <= looked_at)
            continue;
        // Doubling keeps the looks at the header few: they come just past 16, 32 and 64 MiB. A
        // picture of 40 MiB is looked at twice on the way, and the check after the loop covers the
        // rest.
        looked_at *= 2;
        if (fflush(file.get()) != 0 || !can_be_so_large(part.typ, to, size))
            break;
    }
    if (count == 0 && fflush(file.get()) == 0 && // the end, whose checksum was right
        can_be_so_large(part.typ, to, size))
        return true;
    LogPrint(LOG_TIME, "img_package: ERROR extract %s\n", part.name);
    // Nothing half written stays behind, also when the part is not in the package.
    clv_unlink(to.c_str());
    return false;
}

// ---- writing ----

namespace
{

std::string description_of(const img_store &store, const std::string &id)
{
    kvn_cfg description;
    kvn_cfg_id_set_str(description.root, "kvn_version_str", KVN_VERSION);
    kvn_cfg_id_set_int(description.root, "kvn_version_id", KVN_VERSION_ID);
    kvn_cfg_item &package = *kvn_cfg_get_add_group(description.root, DESCRIPTION);
    kvn_cfg_id_set_str(package, "template_name", clv_split_path_file(store.job_files).file.c_str());
    kvn_cfg_id_set_int(package, "images", 1);
    kvn_cfg_id_set_str(package, "image_0001.file_id", id.c_str());
    return kvn_cfg_write_text(description);
}

// Once zip_file_add succeeds the archive owns the source, so it is freed here only when adding
// failed. Parts are stored without compression.
bool add(zip *package, const char *name, zip_source_t *source)
{
    const zip_int64_t index = source ? zip_file_add(package, name, source, ZIP_FL_ENC_UTF_8) : -1;
    if (index >= 0)
        return zip_set_file_compression(package, static_cast<zip_uint64_t>(index), ZIP_CM_STORE, 0) == 0;
    zip_source_free(source);
    return false;
}

} // namespace

int img_package_write(const img_store &store, int slot, const std::string &file)
{
    // libzip does not copy the description and reads it only in zip_close, so the string has to
    // live until then.
    const std::string id = img_page_id(slot, store.entry(slot)), description = description_of(store, id);
    int error = 0;
    zip *const package = zip_open(file.c_str(), ZIP_CREATE | ZIP_TRUNCATE, &error);
    if (!package) {
        LogPrint(LOG_TIME, "img_package: ERROR %d create >%s<\n", error, file.c_str());
        return 1;
    }
    bool is_whole =
        add(package, DESCRIPTION, zip_source_buffer(package, description.data(), description.size(), 0));
    for (const img_package_part &part : IMG_PACKAGE_PARTS) {
        const std::string now = img_put_place(store.paths, part.typ, id),
                          scanned = img_put_place(store.paths, part.typ, id, 0);
        const std::string &from = clv_exists(scanned.c_str()) ? scanned : now;
        // A kind of file that the page does not have is left out, and the package still counts as
        // whole. After a failed add no further source is made.
        if (clv_exists(from.c_str()))
            is_whole = is_whole && add(package, part.name, zip_source_file(package, from.c_str(), 0, 0));
    }
    // It is written beside, and takes its place when it is whole.
    const bool is_written = is_whole && zip_close(package) == 0;
    // zip_close frees the handle only on success. After a failure it is still open, so its error
    // text can be read before it is discarded.
    if (!is_written) {
        LogPrint(LOG_TIME, "img_package: ERROR write >%s<: %s\n", file.c_str(), zip_strerror(package));
        zip_discard(package);
    }
    return !is_written;
}
