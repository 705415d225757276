#pragma once

#include "image/clv_tiff.h"

#include <cstdint>
#include <cstdlib>
#include <memory>
#include <new>

// How the pixels of a TIFF page lie in the file. Pages of the same layout can share their data as it is.
struct tiff_layout {
    uint32_t width = 0, length = 0;
    uint16_t bits = 1, samples = 1;
    uint16_t compression = COMPRESSION_NONE; // never the second number that Deflate has
    uint16_t predictor = PREDICTOR_NONE;
    uint32_t fax_options = 0;
    uint16_t fill_order = FILLORDER_MSB2LSB;
    uint16_t planes = PLANARCONFIG_CONTIG;
    bool tiled = false;
    uint32_t chunk_width = 0, chunk_length = 0; // of a tile, or a strip

    bool operator==(const tiff_layout &) const = default;

    // Samples may be stored as differences to their neighbours.
    bool has_predictor() const
    {
        return compression == COMPRESSION_LZW || compression == COMPRESSION_DEFLATE ||
               compression == COMPRESSION_LZMA || compression == COMPRESSION_ZSTD;
    }

    // Red, green and blue, say, each on its own.
    bool separate() const { return planes == PLANARCONFIG_SEPARATE && samples > 1; }
    // libtiff reads and writes each row by itself. Anything else goes chunk by chunk.
    bool row_by_row() const { return !tiled && !separate() && compression != COMPRESSION_JBIG; }
    uint16_t plane_count() const { return separate() ? samples : uint16_t{1}; }
    uint64_t row_size() const // in bytes; of one plane
    {
        return (uint64_t{width} * bits * (separate() ? 1u : samples) + 7) / 8;
    }
};
tiff_layout tiff_read_layout(TIFF *tiff);

// Memory of the system's zeros: what a damaged header makes too large costs nothing until it is filled.
class tiff_buffer
{
public:
    explicit tiff_buffer(uint64_t size) : bytes_(static_cast<uint8_t *>(calloc(size ? size : 1, 1)), free)
    {
        if (!bytes_)
            throw std::bad_alloc();
    }
    uint8_t *get() const { return bytes_.get(); }

private:
    std::unique_ptr<uint8_t, void (*)(void *)> bytes_;
};

// The rows of a page, or of one of its planes, from top to bottom, whatever they are cut up into.
class tiff_row_reader
{
public:
    // Unless it is `strict`, rows that cannot be read come as far as they could.
    tiff_row_reader(TIFF *tiff, const tiff_layout &layout, uint16_t plane, bool strict);
    uint8_t *next(); // the caller's until the next call; null: it cannot be read

private:
    bool read_band();

    TIFF *tiff_;
    tiff_layout layout_;
    uint16_t plane_;
    bool strict_;
    uint32_t band_length_; // rows that are read at once
    tiff_buffer band_, tile_;
    uint32_t y_ = 0;
};

// Takes them in the same order. The page's tags must be set before.
class tiff_row_writer
{
public:
    tiff_row_writer(TIFF *tiff, const tiff_layout &layout, uint16_t plane);
    bool put(uint8_t *row); // may turn its bytes around

private:
    bool write_band(uint32_t top, uint32_t length);

    TIFF *tiff_;
    tiff_layout layout_;
    uint16_t plane_;
    uint32_t band_length_;
    tiff_buffer band_, tile_;
    uint32_t y_ = 0;
};
