/*
 * Reads and writes BMP files row by row and loads them as pictures. Opening for reading or
 * updating parses the header and palette into a clv_bmp; the place of a row then follows from its
 * number and the header's fields, so rows can be taken in any order. A file opened for writing
 * starts without a header, and the caller has to fill in the fields before it writes rows or the
 * header. The loader at the end opens the file by its path, checks it and passes its rows on to
 * img_rows.
 */
#include "image/img_bmp.h"

#include "foundation/log.h"
#include "image/img_reader.h"
#include "platform/regular_file.h"
#include "platform/share_with_group.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <limits>
#include <unistd.h>

namespace
{

// The headers' fields one after the other, little-endian; `visit` reads or writes each.
template <class header, class visitor>
void visit_fields(header &h, visitor visit)
{
    // Reading and writing share this list, so the order of the fields cannot differ between them.
    // The reserved field is dropped when read and written as 0.
    uint32_t reserved = 0;
    visit(h.magic);
    visit(h.file_size);
    visit(reserved);
    visit(h.data_offset);
    visit(h.info_size);
    visit(h.width);
    visit(h.height);
    visit(h.planes);
    visit(h.bits);
    visit(h.compression);
    visit(h.image_size);
    visit(h.x_per_meter);
    visit(h.y_per_meter);
    visit(h.colors_used);
    visit(h.colors_important);
}

bool read_at(const clv_bmp &bmp, void *out, size_t size, uint64_t offset)
{
    auto *next = static_cast<char *>(out);
    while (size > 0) {
        // pread may deliver less than asked for, so the loop goes on until all is there. The end
        // of the file counts as a failure, and `out` may then be partly filled.
        ssize_t done = pread(fileno(bmp.file.get()), next, size, static_cast<off_t>(offset));
        if (done <= 0)
            return false;
        next += done;
        size -= static_cast<size_t>(done);
        offset += static_cast<uint64_t>(done);
    }
    return true;
}

bool write_at(const clv_bmp &bmp, const void *data, size_t size, uint64_t offset)
{
    auto *next = static_cast<const char *>(data);
    while (size > 0) {
        ssize_t done = pwrite(fileno(bmp.file.get()), next, size, static_cast<off_t>(offset));
        if (done <= 0) {
            LogPrint(LOG_TIME, "clv_bmp: ERROR write errno %d\n", errno);
            return false;
        }
        next += done;
        size -= static_cast<size_t>(done);
        offset += static_cast<uint64_t>(done);
    }
    return true;
}

// The first files of OS/2 have a header of their own: sizes of 16 bits, and nothing after the depth. The
// colours of their palettes take three bytes.
constexpr uint32_t OS2_INFO_SIZE = 12;

uint64_t palette_offset(const clv_bmp &bmp) { return 14 + uint64_t{bmp.info_size}; }

// Files without a palette of their own mean levels of grey.
std::vector<clv_bmp_color> gray_ramp(int bits)
{
    // One bit gives the levels 0 and 255, eight bits give 0 to 255 in steps of 1.
    int count = bits == 1 ? 2 : bits == 4 ? 16 : 256;
    int step = bits == 1 ? 255 : 256 / count;
    std::vector<clv_bmp_color> ramp;
    for (int i = 0; i < count; ++i) {
        auto level = static_cast<uint8_t>(i * step);
        ramp.push_back({level, level, level, 0});
    }
    return ramp;
}

bool read_palette(clv_bmp &bmp)
{
    if (bmp.bits > 8)
        return true;
    // The format lets a file leave out both counts when it has all the colours that its pixels can name.
    uint64_t most = uint64_t{1} << bmp.bits;
    const size_t size = bmp.info_size == OS2_INFO_SIZE ? 3 : 4;
    // Counts the colours that fit between the header and the pixels: with 40 bytes of info and
    // pixels at 118, (118 - 54) / 4 = 16. The maximum keeps the subtraction from wrapping if the
    // pixels are said to begin earlier. The smallest of the three counts is read, so a header that
    // claims 300 colours at 8 bits gets no more than 256.
    uint64_t room = (std::max<uint64_t>(bmp.data_offset, palette_offset(bmp)) - palette_offset(bmp)) / size;
    uint64_t count = std::min({bmp.colors_used ? bmp.colors_used : most, most, room});
    if (count == 0 || (bmp.colors_used == 0 && bmp.colors_important != 0)) {
        bmp.palette = gray_ramp(bmp.bits);
        return true;
    }
    std::vector<uint8_t> bytes(count * size);
    if (!read_at(bmp, bytes.data(), bytes.size(), palette_offset(bmp)))
        return false;
    for (size_t i = 0; i < bytes.size(); i += size)
        bmp.palette.push_back({bytes[i], bytes[i + 1], bytes[i + 2], 0});
    return true;
}

bool read_header(clv_bmp &bmp, clv_bmp_mode mode)
{
    char bytes[clv_bmp_header::SIZE];
    if (!read_at(bmp, bytes, sizeof bytes, 0))
        return false;
    // Replaces only the header part of the object; the open file stays in place for read_palette.
    static_cast<clv_bmp_header &>(bmp) = clv_bmp_parse_header({bytes, sizeof bytes});
    // An OS/2 file cannot be updated, because clv_bmp_write_header writes the longer layout and
    // would run over its palette. The magic number, the letters BM, is demanded only by
    // CLV_BMP_CHECK.
    const bool known = bmp.info_size >= 40 || (bmp.info_size == OS2_INFO_SIZE && mode != CLV_BMP_UPDATE);
    return (mode != CLV_BMP_CHECK || bmp.magic == 0x4d42) && known && bmp.width > 0 && bmp.height > 0 &&
           read_palette(bmp);
}

FILE *open_stream(const char *path, clv_bmp_mode mode)
{
    if (mode != CLV_BMP_WRITE)
        return mode == CLV_BMP_UPDATE ? fopen(path, "r+be") : regular_file_open(path);
    int fd = make_file(path, O_RDWR);
    return fd < 0 ? nullptr : fdopen(fd, "r+b");
}

uint64_t row_offset(const clv_bmp &bmp, int y)
{
    // Rows are normally stored from the bottom up: of 100 rows, row 0 is the last in the file, at
    // place 99.
    int stored = bmp.top_down ? y : bmp.height - 1 - y;
    return bmp.data_offset +
           static_cast<uint64_t>(stored) * clv_bmp_calc_line_size(static_cast<uint64_t>(bmp.width), bmp.bits);
}

} // namespace

clv_bmp_header clv_bmp_parse_header(std::string_view bytes)
{
    using namespace std::string_literals;
    std::string widened;
    // The 26 bytes of an OS/2 header are widened to the 30 that the common layout has up to the
    // depth: two zero bytes go behind the width and two behind the height. The info size stays 12,
    // by which read_palette knows the three-byte colours. All later fields lie past the end and
    // become 0, so the file counts as uncompressed.
    if (bytes.size() >= 26 && bytes.substr(14, 4) == "\x0c\0\0\0"s) {
        widened.append(bytes, 0, 20)
            .append("\0\0"s)
            .append(bytes, 20, 2)
            .append("\0\0"s)
            .append(bytes, 22, 4);
        bytes = widened;
    }
    clv_bmp_header header;
    size_t next = 0;
    visit_fields(header, [&](auto &field) {
        uint32_t value = 0;
        for (size_t i = 0; i < sizeof field; ++i, ++next)
            if (next < bytes.size())
                value |= static_cast<uint32_t>(static_cast<uint8_t>(bytes[next])) << (8 * i);
        field = static_cast<std::remove_reference_t<decltype(field)>>(value);
    });
    header.top_down = header.height < 0;
    // The smallest 32-bit number has no positive counterpart. It becomes 0, which read_header
    // refuses.
    if (header.top_down)
        header.height = header.height == std::numeric_limits<int32_t>::min() ? 0 : -header.height;
    return header;
}

std::string clv_bmp_gen_header(const clv_bmp_header &header)
{
    clv_bmp_header stored = header;
    if (header.top_down)
        stored.height = -header.height;
    std::string bytes;
    visit_fields(stored, [&](auto field) {
        for (size_t i = 0; i < sizeof field; ++i)
            bytes += static_cast<char>(static_cast<uint32_t>(field) >> (8 * i));
    });
    return bytes;
}

std::unique_ptr<clv_bmp> clv_bmp_open_file(const char *path, clv_bmp_mode mode)
{
    auto bmp = std::make_unique<clv_bmp>();
    bmp->file.reset(path ? open_stream(path, mode) : nullptr);
    if (!bmp->file) {
        LogPrint(LOG_TIME, "clv_bmp_open_file: unable to open(%d) >%s<\n", errno, path ? path : "");
        return {};
    }
    if (mode != CLV_BMP_WRITE && !read_header(*bmp, mode)) {
        LogPrint(LOG_TIME, "clv_bmp_open_file: ERROR: No bmp file >%s<\n", path);
        return {};
    }
    return bmp;
}

bool clv_bmp_is_supported(const clv_bmp_header &header)
{
    // Opening a file does not test this, so callers ask here before they read pixels, as loadBmp
    // does.
    constexpr uint16_t BITS[] = {1, 4, 8, 24, 32};
    return header.compression == 0 && std::ranges::find(BITS, header.bits) != std::end(BITS);
}

bool clv_bmp_read_line(clv_bmp &bmp, uint8_t *row, int y)
{
    uint64_t size = clv_bmp_calc_line_size(static_cast<uint64_t>(bmp.width), bmp.bits);
    // The caller's buffer must hold a whole line as clv_bmp_calc_line_size counts it. The bytes
    // arrive as stored: packed pixels, or blue before green and red.
    if (y >= 0 && y < bmp.height && size > 0 && read_at(bmp, row, size, row_offset(bmp, y)))
        return true;
    LogPrint(LOG_TIME, "clv_bmp_read_line: ERROR row %d of %d\n", y, bmp.height);
    return false;
}

bool clv_bmp_write_line(clv_bmp &bmp, const uint8_t *row, int y)
{
    uint64_t size = clv_bmp_calc_line_size(static_cast<uint64_t>(bmp.width), bmp.bits);
    return y >= 0 && y < bmp.height && size > 0 && write_at(bmp, row, size, row_offset(bmp, y));
}

bool clv_bmp_write_header(clv_bmp &bmp)
{
    std::string header = clv_bmp_gen_header(bmp);
    return write_at(bmp, header.data(), header.size(), 0) &&
           write_at(bmp, bmp.palette.data(), bmp.palette.size() * sizeof(clv_bmp_color), palette_offset(bmp));
}

// The stream is released first, so that the destructor does not close it a second time. The result
// of fclose counts because a late write error can show up there.
bool clv_bmp_close_file(std::unique_ptr<clv_bmp> bmp) { return bmp && fclose(bmp->file.release()) == 0; }

// ---- loading ----

namespace
{

clv_img_header image_header(const clv_bmp &bmp)
{
    return {.format = IMG_TYPE_BMP,
            .width = bmp.width,
            .height = bmp.height,
            .bits = bmp.bits,
            .palette = bmp.bits > 1 && bmp.bits <= 8,
            .x_dpi = img_dpi(bmp.x_per_meter, 0.0254),
            .y_dpi = img_dpi(bmp.y_per_meter, 0.0254)};
}

bool read_header(img_file &file, clv_img_header &header)
{
    auto bmp = clv_bmp_open_file(file.path.c_str(), CLV_BMP_CHECK);
    if (bmp)
        header = image_header(*bmp);
    return bmp != nullptr;
}

img_colors read_colors(const clv_bmp &bmp)
{
    img_colors colors(bmp.bits);
    for (size_t i = 0; i < std::min(colors.colors.size(), bmp.palette.size()); ++i) {
        const clv_bmp_color &color = bmp.palette[i];
        colors.colors[i] = static_cast<uint32_t>(color.red << 16 | color.green << 8 | color.blue);
    }
    return colors;
}

clv_img_load_error loadBmp(img_file &file, img_rows &rows)
{
    auto bmp = clv_bmp_open_file(file.path.c_str(), CLV_BMP_CHECK);
    if (!bmp)
        return CLV_IMG_LOAD_ERR_CORRUPT_BMP;
    if (!clv_bmp_is_supported(*bmp)) {
        LogPrint(LOG_TIME, "loadBmp: ERROR unsupported format, compression %u, %d bits\n", bmp->compression,
                 bmp->bits);
        return CLV_IMG_LOAD_ERR_FORMAT;
    }
    const clv_img_header header = image_header(*bmp);
    // The size that the header claims is tested against the file before rows.begin asks for
    // memory.
    if (!file.can_hold(header, 1))
        return CLV_IMG_LOAD_ERR_CORRUPT_BMP;
    const bool packed = bmp->bits <= 8;
    const img_colors colors = packed ? read_colors(*bmp) : img_colors(1);
    const clv_img_pixel type = packed ? colors.pixel_type() : CLV_IMG_RGB;
    if (!rows.begin(header, type))
        return CLV_IMG_LOAD_ERR_MEMORY;
    if (type == CLV_IMG_INDEXED)
        rows.image().palette = colors.colors;

    std::vector<uint8_t> line(clv_bmp_calc_line_size(static_cast<uint64_t>(bmp->width), bmp->bits));
    for (int y = 0; y < bmp->height; ++y) {
        if (!clv_bmp_read_line(*bmp, line.data(), y))
            return CLV_IMG_LOAD_ERR_CORRUPT_BMP;
        uint8_t *out = rows.next();
        if (packed)
            colors.expand(line.data(), out, bmp->width, type);
        // Turns blue, green, red into red, green, blue. At 32 bits the step is 4, so pixel 2 takes
        // bytes 10, 9 and 8, and its fourth byte, 11, is left out.
        for (int x = 0, step = bmp->bits / 8; !packed && x < bmp->width; ++x)
            for (int channel = 2; channel >= 0; --channel)
                *out++ = line[static_cast<size_t>(x * step + channel)];
        if (!rows.stored())
            return CLV_IMG_LOAD_ERR_STOPPED;
    }
    return CLV_IMG_LOAD_OK;
}

} // namespace

const img_reader bmp_reader = {read_header, loadBmp};
