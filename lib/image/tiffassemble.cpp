/*
 * Builds a TIFF page by page from a list of sources, or adds them to an existing one. Control
 * starts in tiffassemble(), which opens the dark image, refuses an output that is itself a page,
 * and has replace_file() hand a stream to write_pages(). That one fetches each source through
 * open_source(), which also fills in a missing resolution, and copies one directory of it to the
 * output. The first failure ends the run, and its code travels back through both functions to the
 * caller.
 */
#include "image/tiffassemble.h"

#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"
#include "image/img2tiff.h"
#include "image/page_tests.h"
#include "image/tiff_source.h"
#include "platform/replace_file.h"
#include "platform/share_with_group.h"

#include <cerrno>
#include <cinttypes>
#include <cstring>
#include <filesystem>
#include <sys/stat.h>

namespace
{

// A resolution of 1 or less counts as none, and so does a unit of "none". A missing unit tag means
// inch: 300 without a unit passes, 1 with inches does not. Only the horizontal value is looked at.
bool tiff_tells_size(TIFF *page)
{
    return tiff_tag(page, TIFFTAG_XRESOLUTION, 0.0f) > 1 &&
           tiff_tag(page, TIFFTAG_RESOLUTIONUNIT, uint16_t{RESUNIT_INCH}) != RESUNIT_NONE;
}

tiff_source open_source(const tiffassemble_job &job, const std::string &name)
{
    // Documents show their colours alike everywhere. Other pages than the first are taken as they are.
    const tiff_inks inks = job.directory_offset ? INKS_AS_STORED : INKS_TO_RGB;
    // Only a TIFF keeps the resolution it has. For other formats the values of the header are set
    // even if the opened handle has some already. It has to happen before the page is copied,
    // since the copy is made from this handle.
    const auto tell_size = [&](tiff_source &source, const std::string &image) {
        clv_img_header page = job.header ? job.header(image, name) : clv_img_header();
        const bool is_tiff = page.format == IMG_TYPE_TIFF || page.format == IMG_TYPE_TIFF64;
        if (is_tiff && tiff_tells_size(source.tiff.get()))
            return;
        // The header's two values change places when the page lies on its side: 300 by 150 dpi is
        // then set as 150 by 300.
        const int lies = tiff_tag(source.tiff.get(), TIFFTAG_ORIENTATION, uint16_t{ORIENTATION_TOPLEFT});
        if (clv_img_lies_on_side(lies))
            std::swap(page.x_dpi, page.y_dpi);
        tiff_set_resolution(source.tiff.get(), page.x_dpi, page.y_dpi);
    };
    std::string path = name;
    if (!job.capture_dir.empty()) {
        path = gen_path({job.capture_dir_tmp, "recover", name});
        if (!job.capture_dir_tmp.empty() && clv_exists(path.c_str())) {
            LogPrint(0, "tiffassemble: try open recover >%s<\n", path.c_str());
            // A recovered file that cannot be opened is no failure yet: the handle ends with this
            // block, and the search goes on in "images".
            if (tiff_source source = openSrcImage(path.c_str(), inks); source.tiff) {
                tell_size(source, path);
                return source;
            }
            LogPrint(0, "tiffassemble: no recover, open image instead >%s<\n", name.c_str());
        }
        path = gen_path({job.capture_dir, "images", name});
    }
    tiff_source source = openSrcImage(path.c_str(), inks);
    if (source.tiff)
        tell_size(source, path);
    else
        LogPrint(0, "tiffassemble: Error(-3) open >%s<\n", path.c_str());
    return source;
}

// A dark image, once opened, serves all pages.
tiff_source open_bias(const std::string &path)
{
    // The handle must be tested first, since the other tests use it. A file without the samples
    // tag has one sample by default, so it passes as monochrome.
    tiff_source bias = openSrcImage(path.c_str());
    uint16_t samples = 1;
    if (!bias.tiff)
        bias.result = TIFFASSEMBLE_NO_BIAS;
    else if (TIFFIsTiled(bias.tiff.get()))
        LogPrint(0, "Bias image must be organized in strips\n");
    else if (TIFFGetFieldDefaulted(bias.tiff.get(), TIFFTAG_SAMPLESPERPIXEL, &samples); samples != 1)
        LogPrint(0, "Bias image must be monochrome\n");
    else
        return bias;
    // An image that opened but failed a test gets a code of its own, so that the caller can tell
    // it from one that could not be opened.
    if (bias.tiff)
        bias.result = TIFFASSEMBLE_WRONG_BIAS;
    LogPrint(0, "tiffassemble: Error(-%d) exit\n", bias.result);
    return bias;
}

tiffassemble_result page_failed(const std::string &name, FILE *out)
{
    // The size logged is that of the output so far, not of the page named. It is 0 if fstat()
    // fails, because the struct starts zeroed.
    struct stat file = {};
    fstat(fileno(out), &file);
    LogPrint(0, "tiffassemble: Error return -11 >%s< image size %" PRId64 "\n", name.c_str(),
             static_cast<int64_t>(file.st_size));
    return TIFFASSEMBLE_PAGE_FAILED;
}

tiffassemble_result write_pages(const tiffassemble_job &job, TIFF *bias, FILE *out)
{
    // The old pages are first copied into the new stream, and libtiff then appends to that copy,
    // so the existing file is not written to here.
    if (job.append && clv_exists(job.output.c_str()) && clv_copy_to_stream(job.output.c_str(), out) != 0)
        return TIFFASSEMBLE_NO_OUTPUT;
    const std::string mode = (job.append ? "a" : "w") + job.mode;
    // libtiff works on the descriptor and knows nothing of the stream's buffer. Without the flush,
    // copied pages could still be in that buffer when libtiff looks for them.
    clv_tiff output =
        fflush(out) == 0 ? clv_TIFFFdOpen(fileno(out), job.output.c_str(), mode.c_str()) : nullptr;
    if (!output) {
        LogPrint(0, "tiffassemble: Error(-2) open  >%s<\n", job.output.c_str());
        return TIFFASSEMBLE_NO_OUTPUT;
    }

    std::unique_ptr<FILE, int (*)(FILE *)> status(
        job.total && !job.status_file.empty() ? make_stream(job.status_file) : nullptr, fclose);
    tiff_page_settings settings = job.page;
    page_tests tests;
    int position = 0, page_number = job.sources.size() == 1 ? -1 : 0;
    for (const std::string &name : job.sources) {
        if (status) {
            fprintf(status.get(), "pos=%d total=%d\n", position, job.total);
            fflush(status.get());
        }
        tiff_source source = open_source(job, name);
        if (!source.tiff)
            return source.result;
        const unsigned others = tiff_other_pages(source.tiff.get());
        std::error_code not_there;
        // Only one page of each source is taken, so writing over a source would drop its others.
        // Files are compared, not names, so a link to the output is found too. An output that does
        // not exist yet sets the error code and counts as different.
        if (others && !job.append &&
            std::filesystem::equivalent(TIFFFileName(source.tiff.get()), job.output, not_there)) {
            LogPrint(0, "tiffassemble: ERROR: the other pages of >%s< would be lost\n", name.c_str());
            return TIFFASSEMBLE_NO_OUTPUT;
        }
        if (job.directory_offset && !TIFFSetSubDirectory(source.tiff.get(), job.directory_offset)) {
            LogPrint(0, "tiffassemble: Error, setting subdirectory at %#x\n", job.directory_offset);
            return TIFFASSEMBLE_USAGE;
        }
        if (others && !job.directory_offset)
            LogPrint(0, "tiffassemble: WARNING: the first page of >%s< is taken, %u stay out\n", name.c_str(),
                     others);
        // Once a source is tiled, the setting stays on for those after it: strips, tiles, strips
        // gives off, on, on.
        if (!settings.tiled)
            settings.tiled = TIFFIsTiled(source.tiff.get()) != 0;
        const page_copy copied = copy_directory(source.tiff.get(), output.get(), settings, page_number, bias);
        if (!copied || !TIFFWriteDirectory(output.get()))
            return page_failed(name, out);
        // The source moves into the tests and must not be used below. A failure is reported under
        // the name that the tests give back.
        if (copied == PAGE_AS_CODED)
            if (const std::string failed = tests.add(std::move(source.tiff), name); !failed.empty())
                return page_failed(failed, out);
        // Three sources thus write pos=0, pos=2 and pos=4, while the total stays as the job gave
        // it.
        position += 2; // as the readers of the status file have always counted
    }
    // The tests can still name a failed page here, so success is not certain before this call.
    const std::string failed = tests.finish();
    return failed.empty() ? TIFFASSEMBLE_OK : page_failed(failed, out);
}

} // namespace

tiffassemble_result tiffassemble(const tiffassemble_job &job)
try {
    tiff_source bias;
    // Without a dark image the handle stays null, and write_pages() gets that null. A bad one ends
    // the job before the output is touched.
    if (!job.bias.empty() && (bias = open_bias(job.bias)).result != TIFFASSEMBLE_OK)
        return bias.result;

    LogPrint(0, "tiffassemble: open dst file >%s<\n", job.output.c_str());
    if (img_is_page(job.output.c_str(), {IMG_TYPE_TIFF, IMG_TYPE_TIFF64})) {
        LogPrint(0, "tiffassemble: ERROR: the output is a page >%s<\n", job.output.c_str());
        return TIFFASSEMBLE_NO_OUTPUT;
    }
    cre_dir(nullptr, std::filesystem::path(job.output).parent_path().c_str());
    std::optional<tiffassemble_result> result; // none: it did not come to the pages
    const replace_result written = replace_file(job.output.c_str(), [&](FILE *out) {
        result = write_pages(job, bias.tiff.get(), out);
        return *result;
    });
    if (written == REPLACE_OK)
        LogPrint(0, "tiffassemble: close dst file >%s<\n", job.output.c_str());
    else if (!result)
        LogPrint(0, "tiffassemble: Error(-2) open  >%s<: %s\n", job.output.c_str(), strerror(errno));
    else if (result == TIFFASSEMBLE_OK) // the disk said no, at the very end
        LogPrint(0, "tiffassemble: ERROR: write >%s<: %s\n", job.output.c_str(), strerror(errno));
    // Three endings are told apart. If the callback never ran, the result is 2. If all pages were
    // written but the file could not be put in place, it is 11. Otherwise the code of
    // write_pages() stands.
    return result == TIFFASSEMBLE_OK && written != REPLACE_OK ? TIFFASSEMBLE_PAGE_FAILED
                                                              : result.value_or(TIFFASSEMBLE_NO_OUTPUT);
} catch (const std::exception &error) {
    LogPrint(0, "tiffassemble: ERROR: %s\n", error.what());
    return TIFFASSEMBLE_PAGE_FAILED;
}
