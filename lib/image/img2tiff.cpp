/*
 * Fills pages of an open TIFF file from PNM files, from PDF files and from pictures that
 * clv_load_image can decode. The tags come first and the pixels after them, since the rows or the
 * strip have to match the layout that tiff_begin_page sets. PNM samples of 1, 8 or 16 bits are
 * copied row by row, and the data of a PDF goes in still compressed. PNM files with other maximum
 * values go to colors2tiff, which stores the decoded picture with 8 bits per sample.
 */
#include "image/img2tiff.h"

#include "foundation/log.h"
#include "image/clv_img_load.h"
#include "image/img_pnm.h"
#include "image/tiff_rows.h"
#include "image/tiff_tags.h"

#include <bit>
#include <cmath>

void tiff_begin_page(TIFF *out, const tiff_page_format &format)
{
    // The layout has to be complete before the first row or strip is written: libtiff refuses to
    // change width, depth or compression after that.
    TIFFSetField(out, TIFFTAG_IMAGEWIDTH, static_cast<uint32_t>(format.width));
    TIFFSetField(out, TIFFTAG_IMAGELENGTH, static_cast<uint32_t>(format.length));
    TIFFSetField(out, TIFFTAG_SAMPLESPERPIXEL, format.samples);
    TIFFSetField(out, TIFFTAG_BITSPERSAMPLE, format.bits);
    TIFFSetField(out, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(out, TIFFTAG_PHOTOMETRIC, format.photometric);
    TIFFSetField(out, TIFFTAG_COMPRESSION, format.compression);
    // This comes last because the default strip size is worked out from the width, depth, samples
    // and compression set above.
    TIFFSetField(out, TIFFTAG_ROWSPERSTRIP,
                 format.one_strip ? static_cast<uint32_t>(format.length) : TIFFDefaultStripSize(out, 0));
}

void tiff_set_resolution(TIFF *out, double x_dpi, double y_dpi)
{
    // One unknown value drops both, so a page never gets a resolution in one direction only.
    // Otherwise 299.72 is stored as 300.
    if (x_dpi < 1 || y_dpi < 1)
        return;
    TIFFSetField(out, TIFFTAG_XRESOLUTION, std::round(x_dpi));
    TIFFSetField(out, TIFFTAG_YRESOLUTION, std::round(y_dpi));
    TIFFSetField(out, TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
}

void tiff_set_profile(TIFF *out, const std::string &icc_profile)
{
    uint32_t size = 0;
    const void *known = nullptr;
    if (!icc_profile.empty() && !TIFFGetField(out, TIFFTAG_ICCPROFILE, &size, &known))
        TIFFSetField(out, TIFFTAG_ICCPROFILE, static_cast<uint32_t>(icc_profile.size()), icc_profile.data());
}

// ---- PNM ----

tiffassemble_result ppm2tiff(img_file &file, TIFF *out)
{
    FILE *in = file.stream.get();
    clv_pnm_header pnm;
    // One line feed ends the header. After anything else it is open where the pixels begin.
    if (clv_pnm_get_header(in, pnm) != CLV_PNM_OK || fseek(in, -1, SEEK_CUR) != 0 || getc(in) != '\n') {
        LogPrint(0, "%s: Not a PPM file.\n", file.path.c_str());
        return TIFFASSEMBLE_NO_PNM;
    }
    const bool fax = pnm.format == IMG_TYPE_PNM_P4, deep = !fax && pnm.maximum == UINT16_MAX;
    // TIFF samples use the full range of their bits. With a maximum of 100, white would be stored
    // as 100 of 255 and look dark, so such files take the way through the decoded picture. The
    // maximum means nothing for P4.
    if (!fax && !deep && pnm.maximum != UINT8_MAX)
        return colors2tiff(file, out);
    const int samples = pnm.format == IMG_TYPE_PNM_P6 ? 3 : 1;
    const tiff_page_format page = {.width = pnm.width,
                                   .length = pnm.height,
                                   .bits = fax    ? 1
                                           : deep ? 16
                                                  : 8,
                                   .samples = samples,
                                   .photometric = fax            ? PHOTOMETRIC_MINISWHITE
                                                  : samples == 3 ? PHOTOMETRIC_RGB
                                                                 : PHOTOMETRIC_MINISBLACK,
                                   .compression = COMPRESSION_PACKBITS,
                                   .one_strip = fax};
    tiff_begin_page(out, page);
    std::vector<uint8_t> row;
    for (int y = 0; y < pnm.height; ++y) {
        // Rows are padded to whole bytes: a fax row of 10 pixels takes (10 + 7) / 8 = 2 bytes, a
        // deep RGB row of 10 pixels 10 * 16 * 3 / 8 = 60.
        row.resize(static_cast<size_t>((page.width * page.bits * samples + 7) / 8));
        if (fread(row.data(), 1, row.size(), in) != row.size()) {
            LogPrint(0, "%s: scanline %d: Read error.\n", file.path.c_str(), y);
            return TIFFASSEMBLE_NO_SOURCE;
        }
        // PNM stores 16-bit samples with the high byte first, while libtiff expects them in the
        // machine's own order.
        if constexpr (std::endian::native == std::endian::little)
            if (deep)
                TIFFSwabArrayOfShort(reinterpret_cast<uint16_t *>(row.data()),
                                     static_cast<tmsize_t>(row.size() / 2));
        if (TIFFWriteScanline(out, row.data(), static_cast<uint32_t>(y)) != 1)
            return TIFFASSEMBLE_NO_SOURCE;
    }
    return TIFFASSEMBLE_OK;
}

// ---- kinds of pixels that few programs know ----

namespace
{

// What was small stays small, and loses nothing more.
int lossless_compression(const img_file &file, TIFF *source)
{
    // Without a TIFF source, only JPEG files count as small and get LZW. A TIFF page keeps its
    // compression if it has none or one with a predictor; others become LZW, so that no coding
    // with losses is applied a second time.
    if (!source)
        return img_reader_of(file.format) == &jpeg_reader ? COMPRESSION_LZW : COMPRESSION_NONE;
    const tiff_layout layout = tiff_read_layout(source);
    return layout.compression == COMPRESSION_NONE || layout.has_predictor() ? layout.compression
                                                                            : COMPRESSION_LZW;
}

} // namespace

tiffassemble_result colors2tiff(img_file &file, TIFF *out)
{
    const std::shared_ptr<clv_img> image = clv_load_image(file.path.c_str()).image;
    if (!image)
        return TIFFASSEMBLE_NO_SOURCE;
    const bool is_tiff = file.format == IMG_TYPE_TIFF || file.format == IMG_TYPE_TIFF64;
    // Stays null for other kinds of files, which then have no texts to copy and get their
    // compression by their format.
    const clv_tiff source = is_tiff ? clv_TIFFOpen(file.path.c_str(), "r") : nullptr;
    const int samples = image->bytes_per_pixel();
    tiff_begin_page(out, {.width = image->width,
                          .length = image->height,
                          .samples = samples,
                          .photometric = samples == 3 ? PHOTOMETRIC_RGB : PHOTOMETRIC_MINISBLACK,
                          .compression = lossless_compression(file, source.get())});
    const clv_img_header header = clv_img_check_get_wh(file.path.c_str());
    tiff_set_resolution(out, header.x_dpi, header.y_dpi);
    if (source)
        tiff_copy_texts(source.get(), out);
    for (int y = 0; y < image->height; ++y)
        if (TIFFWriteScanline(out, image->row(y), static_cast<uint32_t>(y)) != 1)
            return TIFFASSEMBLE_NO_SOURCE;
    return TIFFASSEMBLE_OK;
}

// ---- PDF ----

tiffassemble_result pdf2tiff(img_file &file, TIFF *out)
{
    const char *path = file.path.c_str();
    std::optional<pdf_image> image = image_via_pdfimages(path);
    if (!image)
        return TIFFASSEMBLE_NO_SOURCE;
    const pdf_page &page = image->page;
    // Orientation, resolution and profile are set before the branch, so that they hold for JPEG
    // data too. jpeg2tiff relies on this order for data that has no resolution of its own.
    TIFFSetField(out, TIFFTAG_ORIENTATION, page.orientation);
    tiff_set_resolution(out, image->x_dpi, image->y_dpi);
    tiff_set_profile(out, image->icc_profile);
    if (page.filter == PDF_DCT)
        return jpeg2tiff(image->data, path, out, page.white_is_zero);

    const bool palette = page.colour == PDF_PALETTE, rgb = page.colour == PDF_RGB;
    tiff_begin_page(out, {.width = page.image_width,
                          .length = page.image_height,
                          .bits = page.bits,
                          .samples = rgb ? 3 : 1,
                          .photometric = palette              ? PHOTOMETRIC_PALETTE
                                         : rgb                ? PHOTOMETRIC_RGB
                                         : page.white_is_zero ? PHOTOMETRIC_MINISWHITE
                                                              : PHOTOMETRIC_MINISBLACK,
                          .compression = page.filter == PDF_G4 ? COMPRESSION_CCITTFAX4 : COMPRESSION_DEFLATE,
                          .one_strip = true});
    if (palette)
        tiff_set_colors(out, page.bits, image->palette);
    // The bytes are stored without decoding them, so the compression, depth and colours set above
    // must describe them exactly. The data is one piece, hence a single strip with number 0 for
    // all rows. A return value other than the size means that writing failed.
    const auto size = static_cast<tmsize_t>(image->data.size());
    return TIFFWriteRawStrip(out, 0, image->data.data(), size) == size ? TIFFASSEMBLE_OK
                                                                       : TIFFASSEMBLE_NO_SOURCE;
}
