#include "tiff_jpeg.h"

#include <algorithm>
#include <optional>
#include <stdexcept>

namespace
{

using namespace std::string_literals;

enum jpeg_marker { SOF0 = 0xc0, SOF1 = 0xc1, DHT = 0xc4, SOF15 = 0xcf, SOS = 0xda, DRI = 0xdd };
constexpr size_t MARK = 2; // the size of the mark at the start of a JPEG file, and of that at its end

size_t byte(const std::string &text, size_t at)
{
    return at < text.size() ? static_cast<uint8_t>(text[at]) : 0;
}
std::string word(size_t value) { return {static_cast<char>(value >> 8), static_cast<char>(value)}; }

// One strip is a JPEG file of its own.
struct jpeg_strip {
    std::string head;                 // all segments before the coded pixels; the height is 0
    size_t frame = std::string::npos; // where, among them, the one with the size begins,
    size_t scan = 0;                  // and the last
    std::string coded;                // the pixels
};

std::optional<jpeg_strip> take_apart(const std::string &data)
{
    jpeg_strip strip;
    for (size_t at = MARK; byte(data, at) == 0xff;) {
        const size_t marker = byte(data, at + 1), size = 2 + (byte(data, at + 2) << 8 | byte(data, at + 3));
        if (marker == SOF0 || marker == SOF1)
            strip.frame = at - MARK;
        else if ((marker > SOF1 && marker <= SOF15 && marker != DHT) || marker == DRI)
            return {}; // coded in another way than row by row, or already in pieces
        if (marker == SOS) {
            const size_t start = at + size, end = data.rfind("\xff\xd9");
            if (strip.frame == std::string::npos || end == data.npos || end < start)
                return {};
            strip.head = data.substr(MARK, start - MARK);
            strip.head.replace(strip.frame + 5, 2, "\0\0"s);
            strip.scan = at - MARK;
            strip.coded = data.substr(start, end - start);
            return strip;
        }
        at += size;
    }
    return {};
}

// Whole blocks of pixels are coded together. The number of those in a strip; 0: it does not end with one.
size_t blocks_in(const jpeg_strip &strip, const tiff_layout &layout)
{
    const size_t components = byte(strip.head, strip.frame + 9);
    size_t width = 8, height = 8;
    for (size_t i = 0; components > 1 && i < components; ++i) {
        const size_t sampling = byte(strip.head, strip.frame + 11 + 3 * i);
        width = std::max(width, 8 * (sampling >> 4));
        height = std::max(height, 8 * (sampling & 15));
    }
    return layout.chunk_length % height ? 0
                                        : (layout.width + width - 1) / width * (layout.chunk_length / height);
}

// What TIFF keeps apart from the strips: the tables that they share, and red, green and blue as they are.
std::string shared_head(TIFF *tiff)
{
    uint16_t photometric = 0;
    uint32_t size = 0;
    const char *tables = nullptr;
    std::string head;
    if (TIFFGetField(tiff, TIFFTAG_PHOTOMETRIC, &photometric) && photometric == PHOTOMETRIC_RGB)
        head = JPEG_RGB_MARK;
    if (TIFFGetField(tiff, TIFFTAG_JPEGTABLES, &size, &tables) && size > 2 * MARK)
        head.append(tables + MARK, size - 2 * MARK);
    return head;
}

} // namespace

std::string tiff_read_strip(TIFF *tiff, uint32_t strip)
{
    const uint64_t size = TIFFGetStrileByteCount(tiff, strip);
    if (size == 0 || size > TIFFGetSizeProc(tiff)(TIFFClientdata(tiff)))
        throw std::runtime_error("do_tiff_image: ERROR: damaged strip");
    std::string data(size, '\0');
    const auto wanted = static_cast<tmsize_t>(size);
    if (TIFFReadRawStrip(tiff, strip, data.data(), wanted) != wanted)
        throw std::runtime_error("do_tiff_image: ERROR: read strip");
    return data;
}

std::string tiff_jpeg(TIFF *tiff, const tiff_layout &layout)
{
    constexpr size_t LARGEST = 65535;
    const std::string END = "\xff\xd9";
    const uint32_t count = TIFFNumberOfStrips(tiff);
    if (layout.tiled || layout.separate() || layout.length > LARGEST)
        return {};
    std::string jpeg = JPEG_START + shared_head(tiff);
    if (count == 1)
        return jpeg + tiff_read_strip(tiff, 0).substr(MARK);

    // A JPEG file can tell that its coder started afresh after so many blocks: as it did with every strip.
    std::string head;
    for (uint32_t i = 0; i < count; ++i) {
        const std::optional<jpeg_strip> strip = take_apart(tiff_read_strip(tiff, i));
        if (!strip || (i > 0 && strip->head != head))
            return {};
        if (i == 0) {
            const size_t blocks = blocks_in(*strip, layout);
            if (blocks == 0 || blocks > LARGEST)
                return {};
            head = strip->head;
            std::string whole = head;
            whole.replace(strip->frame + 5, 2, word(layout.length));
            whole.insert(strip->scan, "\xff\xdd\0\4"s + word(blocks));
            jpeg += whole;
        } else {
            jpeg += {'\xff', static_cast<char>(0xd0 + (i - 1) % 8)};
        }
        jpeg += strip->coded;
    }
    return jpeg + END;
}
