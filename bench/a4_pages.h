#pragma once

#include "image/clv_tiff.h"
#include "temp_folder.h"

#include <vector>

// Scanned A4 pages for benchmarks: a colour JPEG file of 300 dpi, and a Group 4 TIFF file of 600 dpi.

// Lines of letters, about as dense as print, on paper with some grain.
inline int paper(int x, int y, int dpi)
{
    const int line = dpi / 6, letter = dpi / 20, stroke = dpi / 100 + 1;
    unsigned grain = static_cast<unsigned>(x) * 2654435761u ^ static_cast<unsigned>(y) * 2246822519u;
    grain = (grain ^ grain >> 15) * 2654435761u >> 28;
    const unsigned shape = static_cast<unsigned>(x / letter * 7919 + y / line * 104729) >> 2;
    const bool text = x > dpi && y > dpi && y % line < line / 2 && shape % 6 != 0 &&
                      (x % letter < stroke || (y + static_cast<int>(shape)) % (line / 4) < stroke);
    return static_cast<int>(text ? 30 + grain : 235 + grain);
}

// The page as a TIFF file: colour at 300 dpi, or Group 4 at 600.
inline void write_page(const char *path, bool color)
{
    const int dpi = color ? 300 : 600, width = dpi * 210 * 10 / 254, height = dpi * 297 * 10 / 254;
    clv_tiff tiff = clv_TIFFOpen(path, "w");
    TIFFSetField(tiff.get(), TIFFTAG_IMAGEWIDTH, width);
    TIFFSetField(tiff.get(), TIFFTAG_IMAGELENGTH, height);
    TIFFSetField(tiff.get(), TIFFTAG_BITSPERSAMPLE, color ? 8 : 1);
    TIFFSetField(tiff.get(), TIFFTAG_SAMPLESPERPIXEL, color ? 3 : 1);
    TIFFSetField(tiff.get(), TIFFTAG_PHOTOMETRIC, color ? PHOTOMETRIC_RGB : PHOTOMETRIC_MINISWHITE);
    TIFFSetField(tiff.get(), TIFFTAG_COMPRESSION, color ? COMPRESSION_NONE : COMPRESSION_CCITTFAX4);
    TIFFSetField(tiff.get(), TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    for (int y = 0; y < height; ++y) {
        std::vector<uint8_t> row(static_cast<size_t>(width) * 3);
        for (int x = 0; x < width; ++x) {
            const int level = paper(x, y, dpi);
            if (!color)
                row[static_cast<size_t>(x / 8)] |= static_cast<uint8_t>(level < 128 ? 0x80 >> x % 8 : 0);
            for (int i = 0; color && i < 3; ++i)
                row[static_cast<size_t>(x * 3 + i)] = static_cast<uint8_t>(level - i * 10 * x / width);
        }
        TIFFWriteScanline(tiff.get(), row.data(), static_cast<uint32_t>(y));
    }
}

// One of each, gone with this object.
struct a4_pages {
    temp_folder folder;
    std::string jpeg = folder / "page.jpg", fax = folder / "page.tif";

    a4_pages()
    {
        const std::string color = folder / "color.tif";
        write_page(color.c_str(), true);
        clv_tiff2jpeg(color.c_str(), jpeg.c_str());
        write_page(fax.c_str(), false);
    }
};
