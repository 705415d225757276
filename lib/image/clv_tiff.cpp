/*
 * Opens TIFF files through libtiff, walks their pages and turns the first page into a JPEG file.
 * Both ways of opening first install the log handlers, which also count faults for each thread.
 * Opening by path for reading moves the handle to the first directory that is a page, and the
 * functions that step to later pages or count them go on from there. The conversion takes its
 * pixels from clv_load_image, and only resolution and orientation from the TIFF handle.
 */
#include "image/clv_tiff.h"

#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "image/clv_img_check.h"
#include "image/clv_img_load.h"
#include "image/img_reader.h"
#include "image/tiff_io.h"
#include "platform/replace_file.h"

#include <algorithm>
#include <fcntl.h>
#include <jpeglib.h>
#include <mutex>
#include <string>
#include <unistd.h>

namespace
{

constexpr char ERROR[] = "TiffError", WARNING[] = "TiffWarning";

thread_local unsigned faults = 0;

template <const char *level>
void log_message(const char *module, const char *format, va_list arguments)
{
    const std::string message = clv_strdup_vprintf(format, arguments);
    // The level is compared as a pointer, which works because each handler is instantiated with
    // the array ERROR or WARNING itself. An error adds 1; a warning does so only if its text tells
    // of damage.
    faults += level == ERROR || clv_img_tells_damage(message);
    LogPrint(LOG_TIME, "%s%sloadTiff: %s, %s.\n", module ? module : "", module ? ": " : "", level,
             message.c_str());
}

void log_messages()
{
    static std::once_flag once;
    std::call_once(once, [] {
        TIFFSetErrorHandler(log_message<ERROR>);
        TIFFSetWarningHandler(log_message<WARNING>);
    });
}

// A file that somebody cuts short while it is mapped would end the program, so it is read instead.
std::string unmapped(std::string mode) { return mode.starts_with('r') ? mode + 'm' : mode; }

// Some programs put a smaller copy before the page. A file with nothing else has that for its page.
clv_tiff at_first_page(clv_tiff tiff)
{
    // With a copy and then a page, the handle ends on the second directory. With two copies and no
    // page it has run to the last one, so it is set back to directory 0.
    if (tiff && !tiff_is_page(tiff.get()) && tiff_next_page(tiff.get()) == TIFF_NO_MORE_PAGES)
        TIFFSetDirectory(tiff.get(), 0);
    return tiff;
}

} // namespace

clv_tiff clv_TIFFOpen(const char *path, const char *mode)
{
    log_messages();
    if (path && mode == std::string_view("r")) {
        clv_tiff tiff = at_first_page(tiff_read_blocks(path, "rm"));
        if (tiff && tiff_lacks_page(tiff.get()))
            tiff.reset();
        return tiff;
    }
    clv_tiff tiff(path ? TIFFOpen(path, unmapped(mode).c_str()) : nullptr);
    return *mode == 'r' ? at_first_page(std::move(tiff)) : std::move(tiff);
}

clv_tiff clv_TIFFFdOpen(int fd, const char *name, const char *mode)
{
    log_messages();
    // The duplicate shares its file position with the caller's descriptor, so going back to the
    // start moves the caller's position too.
    const int own = fcntl(fd, F_DUPFD_CLOEXEC, 0); // libtiff closes its descriptor
    if (own < 0 || lseek(own, 0, SEEK_SET) != 0)
        return {};
    return clv_tiff(TIFFFdOpen(own, name, unmapped(mode).c_str()));
}

bool tiff_is_page(TIFF *tiff)
{
    // The tag is a set of bits: 2, one page of several, still counts as a page, while 1 and 3 mean
    // a smaller copy.
    constexpr uint32_t OTHERS = FILETYPE_REDUCEDIMAGE | FILETYPE_MASK;
    return !(tiff_tag(tiff, TIFFTAG_SUBFILETYPE, uint32_t{0}) & OTHERS);
}

bool tiff_lacks_page(TIFF *tiff)
{
    uint16_t count = 0;
    uint64_t *places = nullptr;
    if (tiff_is_page(tiff) || !TIFFGetField(tiff, TIFFTAG_SUBIFD, &count, &places) || count == 0)
        return false;
    LogPrint(LOG_TIME, "loadTiff: ERROR: only a smaller copy of the page >%s<\n", TIFFFileName(tiff));
    return true;
}

tiff_step tiff_next_page(TIFF *tiff)
{
    while (!TIFFLastDirectory(tiff))
        if (!TIFFReadDirectory(tiff))
            return TIFF_PAGE_DAMAGED;
        else if (tiff_is_page(tiff))
            return TIFF_NEXT_PAGE;
    return TIFF_NO_MORE_PAGES;
}

unsigned tiff_other_pages(TIFF *tiff)
{
    if (TIFFCurrentDirectory(tiff) == 0 && TIFFLastDirectory(tiff))
        return 0;
    // Whoever holds this file may have changed what it says of the page.
    const clv_tiff again = clv_TIFFOpen(TIFFFileName(tiff), "r");
    unsigned pages = 0;
    tiff_step step = again ? TIFF_NEXT_PAGE : TIFF_NO_MORE_PAGES;
    // A damaged page is counted too, but it ends the loop. Three good pages and a damaged fourth
    // give 3, as the first one is not counted.
    while (step == TIFF_NEXT_PAGE && (step = tiff_next_page(again.get())) != TIFF_NO_MORE_PAGES)
        ++pages;
    return pages;
}

unsigned clv_tiff_faults() { return faults; }

// ---- to JPEG ----

namespace
{

struct jpeg_encoder {
    jpeg_compress_struct info{};
    jpeg_error_mgr errors{};
    library_escape escape;

    jpeg_encoder()
    {
        info.err = jpeg_std_error(&errors);
        info.client_data = this;
        // libjpeg's own handler would end the program. This one jumps back instead, past all
        // destructors, so the code that runs inside `escape` must not own objects that need one.
        errors.error_exit = [](j_common_ptr common) {
            char text[JMSG_LENGTH_MAX];
            common->err->format_message(common, text);
            LogPrint(LOG_TIME, "clv_tiff2jpeg: ERROR %s\n", text);
            longjmp(static_cast<jpeg_encoder *>(common->client_data)->escape.place, 1);
        };
    }
    ~jpeg_encoder() { jpeg_destroy_compress(&info); }
};

// Fractions are cut off, but 118.11 dots per centimetre are 300 per inch.
uint16_t density(TIFF *tiff, uint32_t tag)
{
    float dots = 0;
    uint16_t unit = RESUNIT_INCH;
    TIFFGetFieldDefaulted(tiff, TIFFTAG_RESOLUTIONUNIT, &unit);
    if (unit == RESUNIT_NONE || !TIFFGetField(tiff, tag, &dots) || !(dots >= 1))
        return 300;
    // 118.11 * 2.54 is 299.9994, which the added 0.01 lifts over 300 before the cast cuts the
    // fraction off. The upper bound keeps the value within the 16 bits of the JPEG field.
    return static_cast<uint16_t>(std::min(dots * (unit == RESUNIT_CENTIMETER ? 2.54 : 1) + 0.01, 65535.0));
}

int write_jpeg(FILE *out, clv_img &image, uint16_t x_density, uint16_t y_density)
{
    jpeg_encoder encoder;
    jpeg_compress_struct &info = encoder.info;
    const bool gray = image.pixel_type == CLV_IMG_GRAY;
    const bool written = encoder.escape.run([&] {
        jpeg_create_compress(&info);
        jpeg_stdio_dest(&info, out);
        info.image_width = static_cast<JDIMENSION>(image.width);
        info.image_height = static_cast<JDIMENSION>(image.height);
        info.input_components = gray ? 1 : 3;
        info.in_color_space = gray ? JCS_GRAYSCALE : JCS_RGB;
        // The defaults depend on the input colour space and overwrite quality and density, so the
        // colour space is set before this call and the other two after it.
        jpeg_set_defaults(&info);
        jpeg_set_quality(&info, 95, TRUE);
        info.density_unit = 1; // dots per inch
        info.X_density = x_density;
        info.Y_density = y_density;
        jpeg_start_compress(&info, TRUE);
        while (info.next_scanline < info.image_height) {
            JSAMPROW row = image.row(static_cast<int>(info.next_scanline));
            jpeg_write_scanlines(&info, &row, 1);
        }
        jpeg_finish_compress(&info);
    });
    return written ? 0 : 1;
}

} // namespace

int clv_tiff2jpeg(const char *tiff_path, const char *jpeg_path)
{
    clv_tiff tiff = clv_TIFFOpen(tiff_path, "r");
    if (!tiff || !jpeg_path) {
        fprintf(stderr, "file open error >%s<\n", tiff_path ? tiff_path : "");
        return 1;
    }
    const clv_img_load_result page = clv_load_image(tiff_path);
    if (!page.image) {
        fprintf(stderr, "tiff2jpeg: ERROR %d cannot read >%s<\n", page.error, tiff_path);
        return 1;
    }
    uint16_t x = density(tiff.get(), TIFFTAG_XRESOLUTION), y = density(tiff.get(), TIFFTAG_YRESOLUTION);
    if (clv_img_lies_on_side(tiff_tag(tiff.get(), TIFFTAG_ORIENTATION, uint16_t{ORIENTATION_TOPLEFT})))
        std::swap(x, y);
    // The page is loaded completely before this point, so a TIFF file that cannot be read leaves
    // an existing JPEG file as it was.
    if (replace_file(jpeg_path, [&](FILE *out) { return write_jpeg(out, *page.image, x, y); }) == REPLACE_OK)
        return 0;
    fprintf(stderr, "cannot open %s\n", jpeg_path);
    return 1;
}
