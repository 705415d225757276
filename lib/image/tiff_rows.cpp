/*
 * Gives and takes the rows of a page from top to bottom, whether the file holds scanlines, strips
 * or tiles. tiff_read_layout gathers the shape that both classes work from. The reader fills a
 * band, the rows that are coded together, and hands out pointers into it; the writer gathers rows
 * in such a band and writes it when it is full or the page ends. Neither can go back, and the
 * writer needs every row of the page, or its last band stays unwritten.
 */
#include "image/tiff_rows.h"

#include <algorithm>
#include <cstring>

namespace
{

// Row numbers are divided by this, so a chunk length of 0 must be ruled out before rows are read
// or written.
uint32_t band_length(const tiff_layout &layout) { return layout.row_by_row() ? 1 : layout.chunk_length; }

// The part of a row that a tile holds.
struct tile_part {
    uint64_t offset, size, tile_row;
};
// For 8-bit RGB, 100 pixels wide in tiles of 64, the tile at x = 64 starts at byte 64 * 24 / 8 =
// 192. Its own rows have 192 bytes, but only 300 - 192 = 108 of them belong to the page. Tile
// widths are multiples of 16 in TIFF, so each part starts on a whole byte.
tile_part part_of(const tiff_layout &layout, uint32_t x)
{
    const uint64_t pixel_bits = uint64_t{layout.bits} * (layout.separate() ? 1u : layout.samples);
    const uint64_t offset = x * pixel_bits / 8, tile_row = (layout.chunk_width * pixel_bits + 7) / 8;
    return {offset, std::min(tile_row, layout.row_size() - offset), tile_row};
}

} // namespace

tiff_layout tiff_read_layout(TIFF *tiff)
{
    tiff_layout layout;
    layout.width = tiff_tag(tiff, TIFFTAG_IMAGEWIDTH, uint32_t{0});
    layout.length = tiff_tag(tiff, TIFFTAG_IMAGELENGTH, uint32_t{0});
    layout.bits = tiff_tag(tiff, TIFFTAG_BITSPERSAMPLE, layout.bits);
    layout.samples = tiff_tag(tiff, TIFFTAG_SAMPLESPERPIXEL, layout.samples);
    layout.compression = tiff_tag(tiff, TIFFTAG_COMPRESSION, layout.compression);
    if (layout.compression == COMPRESSION_ADOBE_DEFLATE)
        layout.compression = COMPRESSION_DEFLATE;
    if (layout.has_predictor())
        layout.predictor = tiff_tag(tiff, TIFFTAG_PREDICTOR, layout.predictor);
    if (layout.compression == COMPRESSION_CCITTFAX3)
        layout.fax_options = tiff_tag(tiff, TIFFTAG_GROUP3OPTIONS, layout.fax_options);
    if (layout.compression == COMPRESSION_CCITTFAX4)
        layout.fax_options = tiff_tag(tiff, TIFFTAG_GROUP4OPTIONS, layout.fax_options);
    layout.fill_order = tiff_tag(tiff, TIFFTAG_FILLORDER, layout.fill_order);
    layout.planes = tiff_tag(tiff, TIFFTAG_PLANARCONFIG, layout.planes);
    layout.tiled = TIFFIsTiled(tiff) != 0;
    layout.chunk_width = layout.tiled ? tiff_tag(tiff, TIFFTAG_TILEWIDTH, uint32_t{0}) : layout.width;
    // A single strip is often marked by the largest 32-bit number. Cut down to the length, it
    // compares equal to a strip height that names the page's length.
    layout.chunk_length = layout.tiled
                              ? tiff_tag(tiff, TIFFTAG_TILELENGTH, uint32_t{0})
                              : std::min(tiff_tag(tiff, TIFFTAG_ROWSPERSTRIP, UINT32_MAX), layout.length);
    return layout;
}

// ---- reading ----

tiff_row_reader::tiff_row_reader(TIFF *tiff, const tiff_layout &layout, uint16_t plane, bool strict)
    : tiff_(tiff),
      layout_(layout),
      plane_(plane),
      strict_(strict),
      band_length_(band_length(layout)),
      band_(std::max<uint64_t>(layout.row_size() * band_length_, TIFFScanlineSize64(tiff))),
      tile_(layout.tiled ? TIFFTileSize64(tiff) : 0)
{
}

uint8_t *tiff_row_reader::next()
{
    const uint32_t in_band = y_ % band_length_;
    const unsigned faults = clv_tiff_faults();
    // A band also counts as unreadable if the fault count rose while libtiff reported success.
    // When strict, y_ stays put, so another call tries the same band again; otherwise the rows go
    // out with whatever the band holds.
    if (in_band == 0 && (!read_band() || clv_tiff_faults() != faults) && strict_)
        return nullptr;
    ++y_;
    return band_.get() + in_band * layout_.row_size();
}

bool tiff_row_reader::read_band()
{
    if (layout_.row_by_row())
        return TIFFReadScanline(tiff_, band_.get(), y_, plane_) == 1;
    if (!layout_.tiled)
        return TIFFReadEncodedStrip(tiff_, TIFFComputeStrip(tiff_, y_, plane_), band_.get(),
                                    static_cast<tmsize_t>(layout_.row_size() * band_length_)) >= 0;
    // The lowest tiles may reach below the page: with 100 rows and tiles of 64, the second band
    // takes only 36.
    const uint32_t length = std::min(band_length_, layout_.length - y_);
    bool read = true;
    for (uint64_t x = 0; x < layout_.width; x += layout_.chunk_width) {
        const auto left = static_cast<uint32_t>(x);
        // The call stands before `&& read`, so the tiles after a bad one are still read, which a
        // reader that is not strict relies on.
        read = TIFFReadTile(tiff_, tile_.get(), left, y_, 0, plane_) >= 0 && read;
        const tile_part part = part_of(layout_, left);
        for (uint32_t i = 0; i < length; ++i)
            memcpy(band_.get() + i * layout_.row_size() + part.offset, tile_.get() + i * part.tile_row,
                   part.size);
    }
    return read;
}

// ---- writing ----

tiff_row_writer::tiff_row_writer(TIFF *tiff, const tiff_layout &layout, uint16_t plane)
    : tiff_(tiff),
      layout_(layout),
      plane_(plane),
      band_length_(band_length(layout)),
      band_(layout.row_by_row() ? 0 : layout.row_size() * band_length_),
      tile_(layout.tiled ? TIFFTileSize64(tiff) : 0)
{
}

bool tiff_row_writer::put(uint8_t *row)
{
    const uint32_t y = y_++;
    if (layout_.row_by_row())
        return TIFFWriteScanline(tiff_, row, y, plane_) == 1;
    const uint32_t in_band = y % band_length_;
    memcpy(band_.get() + in_band * layout_.row_size(), row, layout_.row_size());
    // Rows are only gathered until a band is complete, so a failure to write shows at its last
    // row. With 100 rows in bands of 64, row 63 writes 64 rows from 0, and row 99 writes 36 rows
    // from 99 - 35 = 64.
    return (in_band + 1 < band_length_ && y_ < layout_.length) || write_band(y - in_band, in_band + 1);
}

bool tiff_row_writer::write_band(uint32_t top, uint32_t length)
{
    // libtiff gives -1 when it cannot write, but 0 when it cannot code the pixels.
    if (!layout_.tiled)
        return TIFFWriteEncodedStrip(tiff_, TIFFComputeStrip(tiff_, top, plane_), band_.get(),
                                     static_cast<tmsize_t>(layout_.row_size() * length)) > 0;
    for (uint64_t x = 0; x < layout_.width; x += layout_.chunk_width) {
        const auto left = static_cast<uint32_t>(x);
        const tile_part part = part_of(layout_, left);
        // Whatever part of an edge tile lies outside the page is written as zeros, not as remains
        // of the tile before.
        memset(tile_.get(), 0, static_cast<size_t>(TIFFTileSize64(tiff_)));
        for (uint32_t i = 0; i < length; ++i)
            memcpy(tile_.get() + i * part.tile_row, band_.get() + i * layout_.row_size() + part.offset,
                   part.size);
        if (TIFFWriteTile(tiff_, tile_.get(), left, top, 0, plane_) <= 0)
            return false;
    }
    return true;
}
