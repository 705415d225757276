/*
 * Opens an image file as a TIFF for reading. The format that img_file_open finds picks a
 * converter, which writes a page into a temporary file that is then opened again for reading; a
 * file without a converter goes straight to libtiff. On request, a page of CMYK inks is replaced
 * by one that colors2tiff makes.
 */
#include "image/tiff_source.h"

#include "foundation/disk_trouble.h"
#include "foundation/log.h"
#include "image/img2tiff.h"
#include "image/tiff_tags.h"

#include <cerrno>
#include <cstring>

namespace
{

using converter = tiffassemble_result (*)(img_file &, TIFF *);

// Null: the file can only be a TIFF file.
converter converter_of(int format)
{
    switch (format) {
    case IMG_TYPE_PNM_P4:
    case IMG_TYPE_PNM_P5:
    case IMG_TYPE_PNM_P6: return ppm2tiff;
    case IMG_TYPE_PNM_P1:
    case IMG_TYPE_PNM_P2:
    case IMG_TYPE_PNM_P3:
    case IMG_TYPE_PNM_TEST: return colors2tiff;
    case IMG_TYPE_JFIF:
    case IMG_TYPE_JFXX:
    case IMG_TYPE_JPEG: return jpeg2tiff;
    case IMG_TYPE_BMP: return bmp2tiff;
    case IMG_TYPE_PNG: return png2tiff;
    case IMG_TYPE_PDF: return pdf2tiff;
    default: return nullptr;
    }
}

// The page that the converter makes, in a file that is gone when it is closed. That one is big-endian, as the
// samples in a PDF file are.
tiff_source convert(img_file &file, converter convert_page)
{
    const std::unique_ptr<FILE, int (*)(FILE *)> temporary(tmpfile(), fclose);
    // The descriptor is used again after this page is closed, and the TIFF returned outlives
    // `temporary`. Both rely on clv_TIFFFdOpen giving a handle that does not depend on this FILE.
    clv_tiff page = temporary ? clv_TIFFFdOpen(fileno(temporary.get()), file.path.c_str(), "wb") : nullptr;
    if (!page) {
        LogPrint(0, "tiffassemble: ERROR: Open tmp image: %s\n", strerror(errno));
        return {nullptr, TIFFASSEMBLE_NO_SOURCE};
    }
    const tiffassemble_result result = convert_page(file, page.get());
    // The converter only fills the page, and its directory is written here. A converter's own
    // error code is passed on as it is.
    if (result != TIFFASSEMBLE_OK || !TIFFWriteDirectory(page.get())) {
        if (const std::string full = disk_full(P_tmpdir); !full.empty())
            LogPrint(0, "tiffassemble: ERROR: %s\n", full.c_str());
        return {nullptr, result == TIFFASSEMBLE_OK ? TIFFASSEMBLE_NO_SOURCE : result};
    }
    // Closing comes first, so that everything is in the file before it is read.
    page.reset();
    return {clv_TIFFFdOpen(fileno(temporary.get()), file.path.c_str(), "rc"), TIFFASSEMBLE_OK};
}

} // namespace

tiff_source openSrcImage(const char *path, tiff_inks inks)
{
    img_file file;
    if (!img_file_open(path, file)) {
        LogPrint(0, "tiffassemble: file %s: %s\n", path, strerror(errno));
        return {nullptr, TIFFASSEMBLE_NO_SOURCE};
    }
    LogPrint(0, "tiffassemble: image format %d %s >%s<\n", file.format, clv_get_img_ext(file.format), path);
    const converter convert_page = converter_of(file.format);
    tiff_source source = convert_page
                             ? convert(file, convert_page)
                             : tiff_source{clv_TIFFOpen(path, "rc"), TIFFASSEMBLE_OK}; // strips as they are
    if (inks == INKS_TO_RGB && source.tiff && tiff_lacks_page(source.tiff.get()))
        source.tiff.reset();
    // This also applies to a page that a converter has just made. colors2tiff starts from the
    // original file again, not from the temporary page.
    if (inks == INKS_TO_RGB && source.tiff && tiff_has_inks(source.tiff.get()))
        source = convert(file, colors2tiff);
    // Keeps the promise that a null TIFF comes with an error, also when libtiff could not open the
    // file.
    if (!source.tiff && source.result == TIFFASSEMBLE_OK)
        source.result = TIFFASSEMBLE_NO_SOURCE;
    return source;
}
