/*
 * Decodes JPEG files with libjpeg and, separately, walks a file's marks to find where its picture
 * ends. A jpeg_decoder ties libjpeg's callbacks to one escape: errors, a stop and too many scans
 * leave by longjmp, and the escape.run around the call then gives false. read_header has to come
 * first, since the profile, the scale and the rows build on what it leaves in info.
 * jpeg_read_picture decodes nothing itself and turns to is_sound only when it has met a long run
 * of zeros.
 */
#include "image/img_jpeg.h"

#include "foundation/log.h"
#include "image/img_inks.h"
#include "image/img_reader.h"

#include <algorithm>
#include <jerror.h>
#include <jpeglib.h>
#include <optional>
#include <tiff.h>

namespace
{

// One JPEG file being decoded.
struct jpeg_decoder {
    // Zeroed so that the destructor can run even if jpeg_create_decompress was never reached:
    // jpeg_destroy_decompress does nothing while the memory manager is null.
    jpeg_decompress_struct info{};
    jpeg_error_mgr errors{};
    jpeg_progress_mgr progress{};
    library_escape escape;
    const img_rows *rows = nullptr; // asked whether to stop
    bool damaged = false;           // libjpeg went on with pixels of its own making

    jpeg_decoder();
    ~jpeg_decoder() { jpeg_destroy_decompress(&info); }
    bool read_header(FILE *file, clv_img_header &header);
    std::string profile(); // behind the header
};

void log_message(j_common_ptr common)
{
    char text[JMSG_LENGTH_MAX];
    common->err->format_message(common, text);
    LogPrint(LOG_TIME, "jpegDecomp: %s\n", text);
}

// libjpeg relies on this not returning. The jump lands in the escape.run around the failing call,
// so a libjpeg call that can fail has to be made inside one.
[[noreturn]] void error_exit(j_common_ptr common)
{
    log_message(common);
    longjmp(static_cast<jpeg_decoder *>(common->client_data)->escape.place, 1);
}

// Levels from 0 up are mere traces and are dropped; below 0 is a warning. Warnings are counted
// even after the log has gone quiet, because is_sound goes by the count. Only the codes in
// DATA_LOST set damaged, which ends jpegDecomp; other warnings leave the picture usable there.
void emit_message(j_common_ptr common, int level)
{
    constexpr int DATA_LOST[] = {JWRN_HIT_MARKER, JWRN_JPEG_EOF, JWRN_HUFF_BAD_CODE, JWRN_MUST_RESYNC};
    auto &decoder = *static_cast<jpeg_decoder *>(common->client_data);
    if (level >= 0)
        return;
    ++common->err->num_warnings;
    if (decoder.damaged)
        return;
    log_message(common);
    decoder.damaged =
        std::find(std::begin(DATA_LOST), std::end(DATA_LOST), common->err->msg_code) != std::end(DATA_LOST);
}

// A progressive file is decoded whole before its first row comes. Each of its scans takes as long as a
// picture, and a small hostile file can hold thousands.
void watch_scans(j_common_ptr common)
{
    constexpr int MOST_SCANS = 500;
    auto &decoder = *static_cast<jpeg_decoder *>(common->client_data);
    // To escape.run this looks like an error, so jpegDecomp asks rows.stopped() afterwards to tell
    // a stop from a corrupt file. While rows is null, as in is_sound, only the scan limit counts:
    // scan 500 still passes, 501 does not.
    if ((decoder.rows && decoder.rows->stopped()) || decoder.info.input_scan_number > MOST_SCANS)
        longjmp(decoder.escape.place, 1);
}

jpeg_decoder::jpeg_decoder()
{
    // Fills the whole error table, so the handlers of our own have to be set after it. info keeps
    // pointers into this object, which therefore must stay where it is.
    info.err = jpeg_std_error(&errors);
    info.client_data = this;
    errors.error_exit = error_exit;
    errors.emit_message = emit_message;
    progress.progress_monitor = watch_scans;
}

// As cameras note it; 1 where they do not. The data is a small TIFF file of its own.
int exif_orientation(const jpeg_decompress_struct &info)
{
    using namespace std::string_view_literals;
    constexpr size_t ENTRY = 12;
    for (const jpeg_marker_struct *marker = info.marker_list; marker; marker = marker->next) {
        std::string_view data(reinterpret_cast<const char *>(marker->data), marker->data_length);
        if (marker->marker != JPEG_APP0 + 1 || !data.starts_with("Exif\0\0"sv))
            continue;
        // Offsets in the TIFF data count from behind these six bytes.
        data.remove_prefix(6);
        const bool low_first = data.starts_with("II");
        // Reads a number in the byte order of the file; bytes beyond the end count as 0. The bytes
        // 00 06 give 6 when the high byte comes first, as the second is shifted by 8 * (2 - 1 - 1)
        // = 0.
        const auto number = [&](size_t at, size_t bytes) {
            size_t value = 0;
            for (size_t i = 0; i < bytes && at + i < data.size(); ++i)
                value |= size_t{static_cast<uint8_t>(data[at + i])} << 8 * (low_first ? i : bytes - 1 - i);
            return value;
        };
        // Offset 4 of the TIFF header tells where the first directory lies. That starts with a
        // count of two bytes, and its entries of 12 bytes follow: tag, type and number of values
        // take 8, then comes the value.
        const size_t list = number(4, 4), count = number(list, 2);
        for (size_t i = 0; i < count && list + 2 + i * ENTRY < data.size(); ++i)
            if (const size_t entry = list + 2 + i * ENTRY; number(entry, 2) == TIFFTAG_ORIENTATION)
                return static_cast<int>(number(entry + 8, 2));
    }
    return 1;
}

// Without them nobody can show a single pixel.
bool has_tables(const jpeg_decompress_struct &info)
{
    // jpeg_read_header stops at the first scan, so these are the components of that scan only.
    // Tables for later scans may still follow in the file.
    return std::all_of(info.cur_comp_info, info.cur_comp_info + info.comps_in_scan, [&](const auto *colour) {
        const int table = colour->quant_tbl_no;
        return table >= 0 && table < NUM_QUANT_TBLS && info.quant_tbl_ptrs[table];
    });
}

bool jpeg_decoder::read_header(FILE *file, clv_img_header &header)
{
    bool read = escape.run([&] {
        jpeg_create_decompress(&info);
        // jpeg_create_decompress clears the structure except for err and client_data, so the
        // monitor can only be hooked in after it.
        info.progress = &progress;
        jpeg_stdio_src(&info, file);
        // libjpeg drops these markers unless asked before jpeg_read_header. A segment holds at
        // most 65533 bytes of data, so the limit cuts none short.
        jpeg_save_markers(&info, JPEG_APP0 + 1, 0xffff); // what its camera noted
        jpeg_save_markers(&info, JPEG_APP0 + 2, 0xffff); // its colour profile
        jpeg_read_header(&info, TRUE);
    });
    if (!read || !has_tables(info))
        return false;
    header.width = static_cast<int>(info.image_width);
    header.height = static_cast<int>(info.image_height);
    header.bits = 8 * info.num_components;
    // libjpeg chooses CMYK output for YCCK files, too, and converts those itself.
    header.inks = info.out_color_space == JCS_CMYK;
    header.orientation = exif_orientation(info);
    header.unmarked_rgb = info.jpeg_color_space == JCS_RGB && !info.saw_Adobe_marker;
    if (info.density_unit != 0) { // 0: the densities only tell the shape of a pixel
        // Unit 2 counts pixels per centimetre: 118 of them are about 300 per inch.
        const double per_inch = info.density_unit == 2 ? 2.54 : 1;
        header.x_dpi = img_dpi(info.X_density, per_inch);
        header.y_dpi = img_dpi(info.Y_density, per_inch);
    }
    return true;
}

std::string jpeg_decoder::profile()
{
    JOCTET *bytes = nullptr;
    unsigned size = 0;
    if (!escape.run([&] { jpeg_read_icc_profile(&info, &bytes, &size); }))
        size = 0;
    // jpeg_read_icc_profile allocates with malloc and leaves the freeing to its caller. The
    // returned string is a copy, made before owner lets go.
    const std::unique_ptr<JOCTET, void (*)(void *)> owner(bytes, free);
    return {reinterpret_cast<const char *>(bytes), size};
}

bool read_header(img_file &file, clv_img_header &header)
{
    return jpeg_decoder().read_header(file.stream.get(), header);
}

std::string read_profile(img_file &file)
{
    jpeg_decoder decoder;
    clv_img_header header;
    return decoder.read_header(file.stream.get(), header) ? decoder.profile() : "";
}

clv_img_load_error jpegDecomp(img_file &file, img_rows &rows)
{
    // A scan spends at least one bit on a block of 64 samples.
    constexpr double EXPANSION = 8 * 64;

    jpeg_decoder decoder;
    jpeg_decompress_struct &info = decoder.info;
    clv_img_header header{.format = file.format};
    if (!decoder.read_header(file.stream.get(), header) ||
        !file.can_hold(header, EXPANSION * info.num_components))
        return CLV_IMG_LOAD_ERR_CORRUPT_JPEG;
    if (info.out_color_space != JCS_GRAYSCALE && info.out_color_space != JCS_RGB && !header.inks) {
        LogPrint(LOG_TIME, "jpegDecomp: unknown colorspace %d\n", info.jpeg_color_space);
        return CLV_IMG_LOAD_ERR_FORMAT;
    }
    // Set before jpeg_start_decompress, which for a progressive file does nearly all the work and
    // has to be stoppable.
    decoder.rows = &rows;
    // Takes the largest of 1, 2, 4 and 8 that is not above the reduction asked for: 5 gives 4, as
    // 8 would be too small a picture. It has to be settled before jpeg_start_decompress, which
    // derives output_width and output_height from it.
    while (info.scale_denom < 8 && static_cast<int>(info.scale_denom) * 2 <= rows.reduction(header))
        info.scale_denom *= 2;
    if (!decoder.escape.run([&] { jpeg_start_decompress(&info); }))
        return rows.stopped() ? CLV_IMG_LOAD_ERR_STOPPED : CLV_IMG_LOAD_ERR_CORRUPT_JPEG;
    if (!rows.begin(header, info.out_color_space == JCS_GRAYSCALE ? CLV_IMG_GRAY : CLV_IMG_RGB,
                    static_cast<int>(info.output_width), static_cast<int>(info.output_height)))
        return CLV_IMG_LOAD_ERR_MEMORY;
    std::optional<img_inks> inks;
    std::vector<uint8_t> ink_row;
    if (header.inks) {
        // The profile of an ink picture is used up here. It is not passed to rows, whose pixels
        // are red, green and blue by then.
        inks.emplace(decoder.profile(), img_inks::pixels{.zero_is_all = info.saw_Adobe_marker != FALSE});
        ink_row.resize(size_t{4} * info.output_width);
    } else {
        rows.set_profile(decoder.profile());
    }
    while (info.output_scanline < info.output_height) {
        JSAMPROW row = inks ? ink_row.data() : rows.next();
        // After lost data libjpeg fills in pixels and reports success, hence the look at damaged.
        // Losses met by jpeg_start_decompress in a progressive file show here, too, at the first
        // row.
        if (!decoder.escape.run([&] { jpeg_read_scanlines(&info, &row, 1); }) || decoder.damaged)
            return rows.stopped() ? CLV_IMG_LOAD_ERR_STOPPED : CLV_IMG_LOAD_ERR_CORRUPT_JPEG;
        if (inks)
            inks->convert(row, rows.next(), static_cast<int>(info.output_width));
        if (!rows.stored())
            return CLV_IMG_LOAD_ERR_STOPPED;
    }
    return CLV_IMG_LOAD_OK;
}

// The coded data gives the whole picture, and nothing of it is left over.
bool is_sound(FILE *file)
{
    jpeg_decoder decoder;
    jpeg_decompress_struct &info = decoder.info;
    clv_img_header header;
    // The caller has already read up to the end mark.
    rewind(file);
    const bool decoded = decoder.read_header(file, header) && decoder.escape.run([&info] {
        // At an eighth of the size the coded data is still read in full, so errors in it are
        // found, but hardly any arithmetic is spent on pixels.
        info.scale_denom = 8; // nobody needs the pixels
        jpeg_start_decompress(&info);
        const auto row_size = info.output_width * static_cast<unsigned>(info.output_components);
        // Belongs to libjpeg's pool and goes with the decoder. A longjmp out of this lambda would
        // pass over the destructor of a vector.
        const auto row =
            info.mem->alloc_sarray(reinterpret_cast<j_common_ptr>(&info), JPOOL_IMAGE, row_size, 1);
        while (info.output_scanline < info.output_height && info.err->num_warnings == 0)
            jpeg_read_scanlines(&info, row, 1);
        jpeg_finish_decompress(&info); // gives up where rows are left
    });
    return decoded && decoder.errors.num_warnings == 0;
}

} // namespace

bool jpeg_read_picture(FILE *file, const std::function<void(std::string_view)> &take)
{
    constexpr size_t BLOCK = 1 << 18;
    // What a power cut or a file server has lost of a file are zeros, page by page of 4 KiB. Blank paper can
    // be coded as zeros, too.
    constexpr size_t SUSPICIOUS = 2048;
    enum { ALONE = 0x01, FIRST = 0xc0, RESTART = 0xd0, START = 0xd8, END = 0xd9, FILL = 0xff };
    // The state and skip outlive a block, so a mark, a length or a segment may straddle two of
    // them.
    enum { BETWEEN, MARK, LENGTH, LENGTH_END } next = BETWEEN;
    const auto buffer = std::make_unique<char[]>(BLOCK);
    size_t length = 0, skip = 0; // of a segment, which can hold a picture of its own
    bool is_suspicious = false;
    while (const size_t size = fread(buffer.get(), 1, BLOCK, file)) {
        const std::string_view block(buffer.get(), size);
        for (size_t at = 0; at < size;) {
            const size_t skipped = std::min(skip, size - at);
            skip -= skipped;
            at += skipped;
            if (next == BETWEEN) { // among coded pixels, a 0 or a restart mark follows it
                const std::string_view pixels = block.substr(at, block.find('\xff', at) - at);
                // Segments are skipped and not searched. A page of 4096 zeros that a block's end
                // cuts in two still leaves at least 2048 on one side.
                is_suspicious = is_suspicious ||
                                std::search_n(pixels.begin(), pixels.end(), SUSPICIOUS, '\0') != pixels.end();
                at += pixels.size();
            }
            if (at == size)
                break;
            const auto byte = static_cast<uint8_t>(block[at++]);
            if (next == MARK && byte == END) {
                take(block.substr(0, at));
                return !is_suspicious || is_sound(file);
            }
            if (next == MARK && byte > ALONE && byte < FIRST) // no picture has such a mark
                return false;
            if (next == BETWEEN) {
                next = MARK;
            } else if (next == MARK) {
                // Marks 0xd0 to 0xd8 stand alone, as do 0 and 1; others, such as 0xe1, are
                // followed by a length. 0xff may be repeated before a mark, so it keeps the state.
                const bool has_segment = byte > ALONE && (byte < RESTART || byte > START);
                next = byte == FILL ? MARK : has_segment ? LENGTH : BETWEEN;
            } else if (next == LENGTH) {
                length = size_t{byte} << 8;
                next = LENGTH_END;
            } else {
                // The length includes its own two bytes: 00 10 leaves 14 to skip. A damaged length
                // of 0 or 1 counts as 2, or the subtraction would wrap around.
                skip = std::max<size_t>(length | byte, 2) - 2;
                next = BETWEEN;
            }
        }
        take(block);
    }
    return false;
}

bool jpeg_data_is_whole(const std::string &data)
{
    // The stream is opened for reading only, so the string stays untouched despite the cast.
    const std::unique_ptr<FILE, int (*)(FILE *)> file(
        fmemopen(const_cast<char *>(data.data()), data.size(), "rb"), fclose);
    return file && jpeg_read_picture(file.get(), [](std::string_view) {});
}

const img_reader jpeg_reader = {read_header, jpegDecomp, read_profile};
