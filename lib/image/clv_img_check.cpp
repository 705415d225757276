/*
 * Answers questions about image files without building a picture of them. The header comes from
 * the reader that belongs to the file's format, and is turned to the upright picture here. Whether
 * a file is whole is judged by each format's own means: an end mark, the places of its parts, its
 * size, or reading it through.
 */
#include "image/clv_img_check.h"

#include "foundation/clv_file.h"
#include "foundation/log.h"
#include "image/clv_tiff.h"
#include "image/img_bmp.h"
#include "image/img_jpeg.h"
#include "image/img_reader.h"

#include <algorithm>
#include <filesystem>

namespace
{

// The mark stands behind the document; little may follow it.
bool pdf_is_whole(const char *path, uint64_t size)
{
    constexpr uint64_t TAIL = 64 * 1024;
    // A file shorter than TAIL is read from its start; without std::min the unsigned difference
    // would wrap.
    const auto tail = clv_read_file(path, static_cast<int64_t>(size - std::min(size, TAIL)));
    return tail && tail->find("%%EOF") != tail->npos;
}

bool jpeg_is_whole(const char *path)
{
    img_file file;
    return img_file_open(path, file) && jpeg_read_picture(file.stream.get(), [](std::string_view) {});
}

// Parts of a told length, up to the one that ends the picture.
bool png_is_whole(std::string_view file)
{
    // START is the signature; FRAME is length, name and checksum around the data of a part. A
    // first part of 13 bytes puts the next at 8 + 12 + 13 = 33. The end mark counts only with its
    // full 12 bytes.
    constexpr size_t START = 8, FRAME = 12;
    const auto byte = [&](size_t at) { return uint32_t{static_cast<uint8_t>(file[at])}; };
    for (size_t at = START; at + FRAME <= file.size();
         at += FRAME + (byte(at) << 24 | byte(at + 1) << 16 | byte(at + 2) << 8 | byte(at + 3)))
        if (file.substr(at + 4, 4) == "IEND")
            return true;
    return false;
}

bool tiff_is_whole(const char *path, uint64_t size)
{
    constexpr uint64_t PADDING = 4; // some count it
    const clv_tiff tiff = clv_TIFFOpen(path, "r");
    if (!tiff)
        return false;
    const uint32_t parts =
        TIFFIsTiled(tiff.get()) ? TIFFNumberOfTiles(tiff.get()) : TIFFNumberOfStrips(tiff.get());
    // A strip of 500 bytes at 1000 ends at 1500: a file of 1496 bytes still passes, one of 1495
    // does not.
    for (uint32_t i = 0; i < parts; ++i)
        if (TIFFGetStrileOffset(tiff.get(), i) + TIFFGetStrileByteCount(tiff.get(), i) > size + PADDING)
            return false;
    return true;
}

bool has_rows(const char *path, uint64_t size)
{
    const clv_img_header header = clv_img_check_get_wh(path);
    // At 100 pixels of 24 bits a row takes 300 bytes, so 50 rows need 15000. An unreadable header
    // gives 0, which counts as not whole.
    const auto row = (uint64_t(header.width) * uint64_t(header.bits) + 7) / 8;
    return row > 0 && size / row >= uint64_t(header.height);
}

} // namespace

clv_img_header clv_img_check_get_wh(const char *path)
{
    img_file file;
    clv_img_header header;
    const img_reader *reader = path && img_file_open(path, file) ? img_reader_of(file.format) : nullptr;
    if (reader && reader->header(file, header)) {
        header.format = file.format;
        // Only the sizes are exchanged; `orientation` still tells how the picture lies in the
        // file.
        if (clv_img_lies_on_side(header.orientation)) {
            std::swap(header.width, header.height);
            std::swap(header.x_dpi, header.y_dpi);
        }
        return header;
    }
    LogPrint(LOG_TIME, "clv_img_check_get_wh: ERROR: %s >%s<\n", clv_get_img_ext(file.format),
             path ? path : "");
    // A fresh header, since the reader may have filled in part of the other before it failed.
    return {};
}

bool clv_img_check_is_whole(const char *path)
{
    std::error_code error;
    const uint64_t size = std::filesystem::file_size(path, error);
    if (error)
        return false;
    switch (clv_read_img_format(path)) {
    case IMG_TYPE_JFIF:
    case IMG_TYPE_JFXX:
    case IMG_TYPE_JPEG: return jpeg_is_whole(path);
    // A file that cannot be read becomes an empty text, in which no end mark is found.
    case IMG_TYPE_PNG: return png_is_whole(clv_read_file(path).value_or(""));
    case IMG_TYPE_PDF: return pdf_is_whole(path, size);
    case IMG_TYPE_TIFF:
    case IMG_TYPE_TIFF64: return tiff_is_whole(path, size);
    case IMG_TYPE_BMP: {
        const auto bmp = clv_bmp_open_file(path, CLV_BMP_CHECK);
        // The size of run-length coded data does not follow from width and height, so a header
        // that opens is enough there.
        return bmp && (bmp->compression != 0 || has_rows(path, size));
    }
    case IMG_TYPE_PNM_P4:
    case IMG_TYPE_PNM_P5:
    case IMG_TYPE_PNM_P6: return has_rows(path, size);
    default: return true;
    }
}

bool clv_img_tells_damage(std::string_view message)
{
    // The first letter is left out to match "Premature" and "premature" alike.
    constexpr std::string_view WORDS[] = {"remature", "Line length mismatch", "bad Huffman code",
                                          "instead of RST"};
    return std::ranges::any_of(WORDS,
                               [&](std::string_view words) { return message.find(words) != message.npos; });
}
