/*
 * Copies one page of a TIFF file into another, and tests whether a page can be decoded.
 * copy_directory settles the output's layout first and compares it with the source's: if they
 * match and nothing else asks for new pixels, the coded strips or tiles move over unread.
 * Otherwise one reader per source plane decodes rows, and one writer per output plane codes them
 * again. Layout, colours and the other tags go in before the first pixel, as libtiff needs them to
 * code it. Writing the finished directory is left to the caller.
 */
#include "image/tiff_page.h"

#include "foundation/log.h"
#include "image/tiff_rows.h"
#include "image/tiff_tags.h"

#include <algorithm>
#include <vector>

namespace
{

// ---- tags ----

constexpr uint32_t OF_YCBCR[] = {TIFFTAG_YCBCRCOEFFICIENTS, TIFFTAG_YCBCRSUBSAMPLING,
                                 TIFFTAG_YCBCRPOSITIONING, TIFFTAG_REFERENCEBLACKWHITE};
constexpr uint32_t OF_FAX[] = {TIFFTAG_BADFAXLINES, TIFFTAG_CLEANFAXDATA, TIFFTAG_CONSECUTIVEBADFAXLINES};
constexpr uint32_t OF_EXIF[] = {37510, 36868, 36867}; // UserComment, DateTimeDigitized, DateTimeOriginal

// The source's tags go in first and the values from the settings after them, so that a later one
// replaces what was copied.
void set_tags(TIFF *source, TIFF *output, const tiff_page_settings &settings, bool same_colours,
              int &page_number)
{
    std::vector<uint32_t> unwanted;
    if (!same_colours)
        unwanted.assign(std::begin(OF_YCBCR), std::end(OF_YCBCR));
    if (settings.texts)
        unwanted.insert(unwanted.end(), std::begin(OF_EXIF), std::end(OF_EXIF));
    tiff_copy_tags(source, output, unwanted);

    // With page_number at 3 this page gets 3 and the next one 4; the 0 says that the total is not
    // known. A source without a PageNumber gets none and uses up no number.
    uint16_t page, pages;
    if (TIFFGetField(source, TIFFTAG_PAGENUMBER, &page, &pages)) {
        if (page_number < 0)
            TIFFSetField(output, TIFFTAG_PAGENUMBER, page, pages);
        else
            TIFFSetField(output, TIFFTAG_PAGENUMBER, page_number++, 0);
    }
    if (settings.texts)
        for (const auto &[tag, text] : *settings.texts)
            TIFFSetField(output, tag, text.c_str());
    if (!settings.xmp.empty())
        TIFFSetField(output, TIFFTAG_XMLPACKET, static_cast<uint32_t>(settings.xmp.size()),
                     settings.xmp.data());
}

// ---- layout ----

bool is_fax(uint16_t compression)
{
    return compression == COMPRESSION_CCITTFAX3 || compression == COMPRESSION_CCITTFAX4;
}

// Sets everything that tells how the pixels lie in the output.
tiff_layout set_layout(TIFF *output, const tiff_layout &source, const tiff_page_settings &settings)
{
    tiff_layout page = source;
    page.compression = settings.compression.value_or(source.compression);
    // tiff_read_layout folds the two Deflate numbers in the same way; otherwise equal pages would
    // compare as different and be coded anew.
    if (page.compression == COMPRESSION_ADOBE_DEFLATE)
        page.compression = COMPRESSION_DEFLATE;
    page.predictor = page.has_predictor() ? settings.predictor.value_or(source.predictor) : PREDICTOR_NONE;
    // The option bits mean different things in the two fax codings, so a Group 4 page that becomes
    // Group 3 starts from 0 unless the settings give some. A Group 4 page that stays so keeps its
    // own.
    if (page.compression == COMPRESSION_CCITTFAX3)
        page.fax_options =
            settings.g3_options.value_or(source.compression == page.compression ? source.fax_options : 0);
    else if (page.compression != source.compression)
        page.fax_options = 0;
    page.fill_order = settings.fill_order.value_or(source.fill_order);
    page.planes = settings.planes.value_or(source.planes);
    page.tiled = settings.tiled.value_or(source.tiled);

    TIFFSetField(output, TIFFTAG_IMAGEWIDTH, page.width);
    TIFFSetField(output, TIFFTAG_IMAGELENGTH, page.length);
    TIFFSetField(output, TIFFTAG_BITSPERSAMPLE, page.bits);
    TIFFSetField(output, TIFFTAG_SAMPLESPERPIXEL, page.samples);
    // The compression has to come before the predictor and the fax options, since libtiff adds
    // those tags only with the codec that owns them.
    TIFFSetField(output, TIFFTAG_COMPRESSION, page.compression);
    TIFFSetField(output, TIFFTAG_FILLORDER, page.fill_order);
    TIFFSetField(output, TIFFTAG_PLANARCONFIG, page.planes);
    if (page.predictor != PREDICTOR_NONE)
        TIFFSetField(output, TIFFTAG_PREDICTOR, page.predictor);
    if (page.fax_options && is_fax(page.compression))
        TIFFSetField(
            output, page.compression == COMPRESSION_CCITTFAX3 ? TIFFTAG_GROUP3OPTIONS : TIFFTAG_GROUP4OPTIONS,
            page.fax_options);

    if (page.tiled) {
        page.chunk_width = settings.tile_width ? settings.tile_width : source.tiled ? source.chunk_width : 0;
        page.chunk_length = settings.tile_length ? settings.tile_length
                            : source.tiled       ? source.chunk_length
                                                 : 0;
        // libtiff fills in sizes that are still 0 and rounds others up to the multiple of 16 that
        // TIFF demands: 100 becomes 112. It changes `page` itself, so the layout returned matches
        // the tags.
        TIFFDefaultTileSize(output, &page.chunk_width, &page.chunk_length);
        TIFFSetField(output, TIFFTAG_TILEWIDTH, page.chunk_width);
        TIFFSetField(output, TIFFTAG_TILELENGTH, page.chunk_length);
        return page;
    }
    page.chunk_width = page.width;
    page.chunk_length = settings.rows_per_strip ? settings.rows_per_strip
                        : source.tiled          ? TIFFDefaultStripSize(output, 0)
                                                : source.chunk_length;
    // A JPEG source's strip height stays when nobody changes it, even if it is no multiple of 16:
    // rounding would make the layouts differ and force the page to be coded anew. Otherwise JPEG
    // strips of 20 rows on a longer page become (20 + 15) / 16 * 16 = 32.
    const bool same_strips =
        source.compression == COMPRESSION_JPEG && page.chunk_length == source.chunk_length;
    if (page.compression == COMPRESSION_JPEG && !same_strips && page.chunk_length < page.length)
        page.chunk_length = (page.chunk_length + 15) / 16 * 16; // JPEG codes up to 16 rows at a time
    if (page.compression == COMPRESSION_JBIG)                   // which knows only whole pages
        page.chunk_length = page.length;
    // WHOLE_PAGE ends as the page's length here, just as tiff_read_layout reports strips that
    // reach beyond the page.
    page.chunk_length = std::min(page.chunk_length, page.length);
    TIFFSetField(output, TIFFTAG_ROWSPERSTRIP, page.chunk_length);
    return page;
}

// ---- pixels as they are coded ----

bool failed(TIFF *tiff, const char *what, uint32_t number)
{
    LogPrint(0, "tiffassemble: ERROR: %s Error, can't %s %u\n", TIFFFileName(tiff), what, number);
    return false;
}

// No codec touches the bytes, so both pages must agree in compression, fill order, chunk size and
// byte order. copy_directory makes sure of that before it calls this.
bool copy_chunks(TIFF *source, TIFF *output)
{
    uint32_t tables_size;
    void *tables;
    if (TIFFGetField(source, TIFFTAG_JPEGTABLES, &tables_size, &tables))
        TIFFSetField(output, TIFFTAG_JPEGTABLES, tables_size, tables);

    const bool tiled = TIFFIsTiled(source) != 0;
    // No chunk is longer than its file. A byte count beyond that is refused before memory is taken
    // for it.
    const uint64_t file_size = TIFFGetSizeProc(source)(TIFFClientdata(source));
    const uint32_t count = tiled ? TIFFNumberOfTiles(source) : TIFFNumberOfStrips(source);
    std::vector<uint8_t> data;
    for (uint32_t i = 0; i < count; ++i) {
        const uint64_t promised = TIFFGetStrileByteCount(source, i);
        if (promised > file_size)
            return failed(source, "read strip", i);
        if (data.size() < promised)
            data.resize(promised);
        const auto size = static_cast<tmsize_t>(promised);
        if ((tiled ? TIFFReadRawTile(source, i, data.data(), size)
                   : TIFFReadRawStrip(source, i, data.data(), size)) != size)
            return failed(source, "read strip", i);
        if ((tiled ? TIFFWriteRawTile(output, i, data.data(), size)
                   : TIFFWriteRawStrip(output, i, data.data(), size)) != size)
            return failed(output, "write strip", i);
    }
    return true;
}

// ---- pixels that are coded anew ----

template <class sample>
void subtract(uint8_t *row, const uint8_t *bias, uint32_t width)
{
    auto *values = reinterpret_cast<sample *>(row);
    auto *dark = reinterpret_cast<const sample *>(bias);
    // The result stops at 0: a dark value of 30 takes 200 down to 170 and 20 to 0, where a byte
    // would wrap round to a bright 246.
    for (uint32_t x = 0; x < width; ++x)
        values[x] = values[x] > dark[x] ? static_cast<sample>(values[x] - dark[x]) : sample{0};
}

// Works in place. The width serves as the number of samples because bias_fault admits just one a
// pixel; it also admits only 8, 16 and 32 bits, so the last branch means 32.
void subtract_bias(uint8_t *row, const uint8_t *bias, const tiff_layout &page)
{
    if (page.bits == 8)
        subtract<uint8_t>(row, bias, page.width);
    else if (page.bits == 16)
        subtract<uint16_t>(row, bias, page.width);
    else
        subtract<uint32_t>(row, bias, page.width);
}

// Null, or why the dark image does not suit the page.
const char *bias_fault(const tiff_layout &page, const tiff_layout &bias)
{
    if (page.samples != 1)
        return "Can't bias it as it has >1 Sample/Pixel";
    if (page.width != bias.width || page.length != bias.length || page.bits != bias.bits)
        return "Bias image is not the same size";
    return page.bits == 8 || page.bits == 16 || page.bits == 32 ? nullptr
                                                                : "No support for biasing such pixels";
}

// One pixel's samples side by side become a row of each plane, or the other way round; of a byte each.
void regroup(std::vector<uint8_t *> &rows, std::vector<std::vector<uint8_t>> &out, uint32_t width)
{
    // The side with several rows is the one in planes. With three planes and a width of 2, rows[0]
    // holds R0 G0 B0 R1 G1 B1, and plane 1 takes places 0 * 3 + 1 and 1 * 3 + 1: G0 and G1.
    const size_t planes = std::max(rows.size(), out.size());
    for (size_t plane = 0; plane < planes; ++plane)
        for (size_t x = 0; x < width; ++x)
            if (out.size() > 1)
                out[plane][x] = rows[0][x * planes + plane];
            else
                out[0][x * planes + plane] = rows[plane][x];
    rows.clear();
    for (auto &row : out)
        rows.push_back(row.data());
}

// Planes take turns on the same TIFF handle. That works because separate planes are read and
// written in whole strips or tiles, not as scanlines, and each reader and writer keeps a band of
// its own.
bool copy_rows(TIFF *source, const tiff_layout &from, TIFF *output, const tiff_layout &to, TIFF *bias,
               bool strict)
{
    std::vector<tiff_row_reader> readers;
    for (uint16_t plane = 0; plane < from.plane_count(); ++plane)
        readers.emplace_back(source, from, plane, strict);
    std::optional<tiff_row_reader> dark;
    if (bias)
        dark.emplace(bias, tiff_read_layout(bias), uint16_t{0}, strict);
    std::vector<tiff_row_writer> writers;
    for (uint16_t plane = 0; plane < to.plane_count(); ++plane)
        writers.emplace_back(output, to, plane);

    std::vector<std::vector<uint8_t>> regrouped;
    if (readers.size() != writers.size())
        regrouped.assign(writers.size(), std::vector<uint8_t>(to.row_size()));
    std::vector<uint8_t *> rows;
    for (uint32_t y = 0; y < from.length; ++y) {
        rows.clear();
        for (tiff_row_reader &reader : readers)
            rows.push_back(reader.next());
        const uint8_t *dark_row = dark ? dark->next() : nullptr;
        if (std::find(rows.begin(), rows.end(), nullptr) != rows.end() || (dark && !dark_row))
            return failed(source, "read scanline", y);
        if (dark)
            subtract_bias(rows[0], dark_row, from);
        if (!regrouped.empty())
            regroup(rows, regrouped, from.width);
        for (size_t plane = 0; plane < writers.size(); ++plane)
            if (!writers[plane].put(rows[plane]))
                return failed(output, "write scanline", y);
    }
    return true;
}

// Null, or why these pixels cannot be coded anew.
const char *copy_fault(TIFF *source, const tiff_layout &from, const tiff_layout &to, TIFF *bias)
{
    // regroup moves single bytes, so samples of another depth would be torn apart. Pages of one
    // sample do not count as separate.
    if (from.separate() != to.separate() && from.bits != 8)
        return "Cannot handle different planar configuration w/ bits/sample != 8";
    // libtiff would write a part of the bits, or none.
    if (to.compression == COMPRESSION_JBIG && (to.bits != 1 || to.samples != 1 || to.tiled))
        return "JBIG holds only whole pages in black and white";
    uint16_t photometric = 0, horizontal = 1, vertical = 1;
    TIFFGetField(source, TIFFTAG_PHOTOMETRIC, &photometric);
    // Without the tag, libtiff answers 2 by 2, so such a page is refused too unless it is JPEG.
    // Subsampled values lie in blocks, which the plain rows of tiff_layout do not describe.
    TIFFGetFieldDefaulted(source, TIFFTAG_YCBCRSUBSAMPLING, &horizontal, &vertical);
    if (photometric == PHOTOMETRIC_YCBCR && from.compression != COMPRESSION_JPEG && horizontal * vertical > 1)
        return "Don't know how to copy/convert image";
    return bias ? bias_fault(from, tiff_read_layout(bias)) : nullptr;
}

// Sets the colours of the output. What JPEG holds in its own colours comes out as red, green and blue, and
// goes in again the same way. True: they are the source's.
bool set_colours(TIFF *source, const tiff_layout &from, TIFF *output, const tiff_layout &to,
                 const tiff_page_settings &settings, bool as_it_is)
{
    uint16_t photometric;
    if (!TIFFGetField(source, TIFFTAG_PHOTOMETRIC, &photometric))
        return true;
    uint16_t colours = photometric;
    if (!as_it_is && from.compression == COMPRESSION_JPEG && !from.separate() &&
        colours == PHOTOMETRIC_YCBCR) {
        // This must happen before a reader is made, as the mode can change the size of the
        // scanlines that the reader measures.
        TIFFSetField(source, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
        colours = PHOTOMETRIC_RGB;
    }
    const bool jpeg = !as_it_is && to.compression == COMPRESSION_JPEG;
    // A YCbCr JPEG page coded anew as JPEG goes to RGB and back, so its colours count as the
    // source's. Coded as Deflate it stays RGB, and an RGB page made into JPEG becomes YCbCr: both
    // give false, and set_tags then leaves out the YCbCr tags.
    const bool convert =
        jpeg && colours == PHOTOMETRIC_RGB && !to.separate() && to.samples == 3 && !settings.jpeg_raw_colours;
    if (convert)
        colours = PHOTOMETRIC_YCBCR;
    TIFFSetField(output, TIFFTAG_PHOTOMETRIC, colours);
    if (jpeg) {
        TIFFSetField(output, TIFFTAG_JPEGQUALITY, settings.jpeg_quality);
        TIFFSetField(output, TIFFTAG_JPEGCOLORMODE, convert ? JPEGCOLORMODE_RGB : JPEGCOLORMODE_RAW);
    }
    return colours == photometric;
}

} // namespace

page_copy copy_directory(TIFF *source, TIFF *output, const tiff_page_settings &settings, int &page_number,
                         TIFF *bias)
{
    constexpr uint64_t LARGEST = uint64_t{1} << 42; // bytes; keeps all sums below within 64 bits
    const tiff_layout from = tiff_read_layout(source);
    // Zeros are ruled out first, as the length is a divisor here. Dividing the limit instead of
    // multiplying the size keeps the test itself from overflowing.
    if (!from.width || !from.length || !from.chunk_width || !from.chunk_length ||
        from.row_size() > LARGEST / from.length) {
        LogPrint(0, "tiffassemble: ERROR: %s: no page has such a size\n", TIFFFileName(source));
        return PAGE_FAILED;
    }
    const tiff_layout to = set_layout(output, from, settings);
    // Samples of more than 8 bits lie in the byte order of their file, so raw chunks fit only a
    // file of the same order.
    const bool same_byte_order = from.bits <= 8 || TIFFIsBigEndian(source) == TIFFIsBigEndian(output);
    // Subtracting a dark image and passing over read errors both need decoded rows. JPEG named in
    // the settings is coded anew even from JPEG, since the quality asked for would have no effect
    // otherwise.
    const bool as_it_is = from == to && same_byte_order && !bias && !settings.ignore_read_errors &&
                          !(to.compression == COMPRESSION_JPEG && settings.compression) &&
                          to.compression != COMPRESSION_OJPEG;
    const char *fault = as_it_is ? nullptr : copy_fault(source, from, to, bias);
    // The output's directory already holds the layout tags by now, so after a failure it is not an
    // empty one.
    if (fault) {
        LogPrint(0, "tiffassemble: ERROR: %s: %s\n", TIFFFileName(source), fault);
        return PAGE_FAILED;
    }
    const bool same_colours = set_colours(source, from, output, to, settings, as_it_is);
    set_tags(source, output, settings, same_colours, page_number);
    if (is_fax(from.compression) && is_fax(to.compression))
        for (uint32_t tag : OF_FAX)
            cpTag(source, output, tag);
    if (as_it_is)
        return copy_chunks(source, output) ? PAGE_AS_CODED : PAGE_FAILED;
    return copy_rows(source, from, output, to, bias, !settings.ignore_read_errors) ? PAGE_DECODED
                                                                                   : PAGE_FAILED;
}

bool tiff_page_test(TIFF *page)
{
    const tiff_layout layout = tiff_read_layout(page);
    if (!TIFFIsCODECConfigured(layout.compression)) // nobody here can tell
        return true;
    if (layout.compression == COMPRESSION_JPEG && !layout.separate())
        TIFFSetField(page, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB); // libtiff has no rows otherwise
    if (is_fax(layout.compression)) // nobody needs the pixels, and drawing them takes long
        TIFFSetField(
            page, TIFFTAG_FAXFILLFUNC, +[](unsigned char *, uint32_t *, uint32_t *, uint32_t) {});
    // A strict reader fails at the first row of a band. For strips or tiles that are read whole,
    // the number logged is therefore where the band begins, not the damaged row itself.
    for (uint16_t plane = 0; plane < layout.plane_count(); ++plane) {
        tiff_row_reader rows(page, layout, plane, true);
        for (uint32_t y = 0; y < layout.length; ++y)
            if (!rows.next())
                return failed(page, "read scanline", y);
    }
    return true;
}
