/*
 * Opens an image as a TIFF, whatever its format. A format that is_converted knows goes through
 * convert into a temporary TIFF; other files are opened directly.
 */
#include "foundation/tiff_source.h"

#include "foundation/clv_file.h"
#include "foundation/img2tiff.h"
#include "foundation/log.h"

#include <cerrno>
#include <cstring>

namespace
{

// The default branch is for the JPEG formats, which are read into memory whole.
tiffassemble_result convert(img_file &file, TIFF *out)
{
    switch (file.format) {
    case IMG_TYPE_PNM_P4:
    case IMG_TYPE_PNM_P5:
    case IMG_TYPE_PNM_P6: return ppm2tiff(file, out);
    case IMG_TYPE_BMP: return bmp2tiff(file, out);
    case IMG_TYPE_PNG: return png2tiff(file, out);
    case IMG_TYPE_PDF: return pdf2tiff(file.path.c_str(), out);
    default: {
        auto jpeg = clv_read_file(file.path.c_str());
        return jpeg ? jpeg2tiff(std::move(*jpeg), file.path.c_str(), out) : TIFFASSEMBLE_NO_SOURCE;
    }
    }
}

// Must agree with convert: a format listed only here would be treated as JPEG there.
bool is_converted(int format)
{
    switch (format) {
    case IMG_TYPE_PNM_P4:
    case IMG_TYPE_PNM_P5:
    case IMG_TYPE_PNM_P6:
    case IMG_TYPE_BMP:
    case IMG_TYPE_PNG:
    case IMG_TYPE_PDF:
    case IMG_TYPE_JFIF:
    case IMG_TYPE_JFXX:
    case IMG_TYPE_JPEG: return true;
    default: return false;
    }
}

} // namespace

tiff_source openSrcImage(const char *path)
{
    img_file file;
    if (!img_file_open(path, file)) {
        LogPrint(0, "tiffassemble: file %s: %s\n", path, strerror(errno));
        return {nullptr, TIFFASSEMBLE_NO_SOURCE};
    }
    LogPrint(0, "tiffassemble: image format %d %s >%s<\n", file.format, clv_get_img_ext(file.format), path);
    tiff_source source;
    if (!is_converted(file.format)) {
        source.tiff = clv_TIFFOpen(path, "rc"); // its strips as they are
    } else {
        // A file from tmpfile has no name to clean up and vanishes once closed.
        std::unique_ptr<FILE, int (*)(FILE *)> temporary(tmpfile(), fclose);
        clv_tiff page = temporary ? clv_TIFFFdOpen(fileno(temporary.get()), path, "wb") : nullptr;
        if (!page)
            LogPrint(0, "tiffassemble: ERROR: Open tmp image: %s\n", strerror(errno));
        source.result = page ? convert(file, page.get()) : TIFFASSEMBLE_NO_SOURCE;
        // The page must be complete and its writer closed before the same file is opened for
        // reading.
        if (source.result == TIFFASSEMBLE_OK && TIFFWriteDirectory(page.get())) {
            page.reset();
            source.tiff = clv_TIFFFdOpen(fileno(temporary.get()), path, "rc");
        }
    }
    // Covers a failed open or directory write, so a result of TIFFASSEMBLE_OK comes with an open
    // TIFF.
    if (!source.tiff && source.result == TIFFASSEMBLE_OK)
        source.result = TIFFASSEMBLE_NO_SOURCE;
    return source;
}
