/*
 * Has one page image made smaller by ImageMagick's convert, or finds that it suits as it is. The
 * image is first turned into one that convert reads rightly, then its header picks the arguments
 * for the output; an empty list ends the work and the caller gets an empty string. Otherwise
 * convert runs in the work folder under fixed file names, and its status, its log and the size of
 * its file together decide whether it worked. Because the names are fixed, a result has to be used
 * before the next call with the same folder.
 */
#include "pdfassemble_compr.h"

#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/disk_trouble.h"
#include "foundation/log.h"
#include "foundation/tool_path.h"
#include "image/clv_img_check.h"
#include "image/img_raster.h"
#include "image/tiff_rows.h"
#include "image/tiffassemble.h"
#include "job/page_picture.h"
#include "platform/process.h"

#include <filesystem>
#include <stdexcept>

namespace
{

using words = std::vector<std::string>;

// The last word of each list is the output file, so a list has to come at the end of the command.
// The prefix names the format, as the ending .tmp tells ImageMagick nothing.
const words BILEVEL = {"-compress",   "zip",    "-define", "tiff:predictor=1",
                       "-monochrome", "-depth", "1",       "tiff:compr.tmp"};
// Transparent pixels are laid on white, like paper, before the transparency is dropped.
const words GREY = {"-background",      "white",  "-alpha", "remove",        "-compress", "zip", "-define",
                    "tiff:predictor=1", "-depth", "8",      "tiff:compr.tmp"};
const words COLOUR = {"-background", "white", "-alpha", "remove", "-compress", "jpeg", "jpeg:compr.tmp"};
const words AS_IT_IS = {};

// 1 bit a pixel stays bilevel, 2 to 16 become grey at 8 bits, and above that JPEG is used: 8 gives
// GREY, 24 gives COLOUR.
const words &form_of(int bits) { return bits == 1 ? BILEVEL : bits <= 16 ? GREY : COLOUR; }

const words &form_of(const std::string &image, const clv_img_header &header, bool resample)
{
    // A JPEG is coded again only when its pixels change in number, since each pass loses some
    // detail.
    switch (header.format) {
    case IMG_TYPE_JFIF:
    case IMG_TYPE_JFXX:
    case IMG_TYPE_JPEG: return resample ? COLOUR : AS_IT_IS;
    case IMG_TYPE_TIFF:
    case IMG_TYPE_TIFF64: {
        // A TIFF that cannot be opened counts as not compressed and so goes on to convert.
        const clv_tiff tiff = clv_TIFFOpen(image.c_str(), "r");
        const int compression = tiff ? tiff_read_layout(tiff.get()).compression : COMPRESSION_NONE;
        const bool lossless = compression == COMPRESSION_DEFLATE || compression == COMPRESSION_CCITTFAX4;
        // A deflated page of 8 bits stays as it is, but one of 24 bits becomes a JPEG; with LZW
        // even a page of 1 bit is coded anew.
        const bool small = compression == COMPRESSION_JPEG || (lossless && header.bits <= 8);
        return small && !resample ? AS_IT_IS : form_of(header.bits);
    }
    case IMG_TYPE_BMP: return form_of(header.bits == 16 ? 24 : header.bits); // five bits a colour
    // A PNG is not made bilevel: 1 bit counts as 8 and gives GREY.
    case IMG_TYPE_PNG: return form_of(std::max(header.bits, 8));
    case IMG_TYPE_PNM_P4: return BILEVEL;
    case IMG_TYPE_PNM_P5: return GREY;
    case IMG_TYPE_PNM_P6: return COLOUR;
    default: return AS_IT_IS;
    }
}

// What ImageMagick can read as it is stored: it knows no PDF files here, mirrors some TIFF pages that are
// marked as lying on their side, sees Lab colours by another light, would keep printing inks, and would take
// a smaller copy that comes first.
page_file make_plain(const page_file &page, work_folder &work)
{
    // The TIFF made from the PDF goes through the same tests as any other page, hence the call to
    // itself.
    if (clv_read_img_format(page.image.c_str()) == IMG_TYPE_PDF) {
        const page_file tiff{work / "page.tif", page.info};
        if (tiffassemble({.sources = {page.image}, .output = tiff.image}) != TIFFASSEMBLE_OK)
            throw std::runtime_error("ERROR compress: read");
        return make_plain(tiff, work);
    }
    const clv_img_header header = clv_img_check_get_wh(page.image.c_str());
    const bool is_tiff = header.format == IMG_TYPE_TIFF || header.format == IMG_TYPE_TIFF64;
    const clv_tiff tiff = is_tiff ? clv_TIFFOpen(page.image.c_str(), "r") : nullptr;
    const bool is_lab = tiff && tiff_tag(tiff.get(), TIFFTAG_PHOTOMETRIC, uint16_t{0}) == PHOTOMETRIC_CIELAB;
    // The command reads source[0], the first image of the file, so a page that stands further back
    // has to be copied out.
    const bool is_behind_copy = tiff && TIFFCurrentDirectory(tiff.get()) > 0;
    if (!header.inks && !is_lab && !is_behind_copy && !(is_tiff && header.orientation != ORIENTATION_TOPLEFT))
        return page;
    const page_file plain{work / "plain.tmp", page.info};
    const img_raster_ptr picture =
        header.inks || is_lab ? img_raster_read_reduced(page.image, 1) : img_raster_read(page.image);
    if (!picture) // the log says why
        throw std::runtime_error("ERROR compress: read");
    if (!img_raster_write(*picture, plain.image))
        throw std::runtime_error("ERROR compress: copy");
    return plain;
}

} // namespace

std::string pdfassemble_compr(const page_file &page, const compr_settings &settings, work_folder &work)
{
    if (!settings.compr && !settings.resample)
        return {};
    LogPrint(0, "pdfassemble: compr=%d resample=%d >%s<\n", settings.compr, settings.resample,
             page.image.c_str());
    const page_file image = make_plain(page, work);
    // Read from the plain image and not from the page, because the copy can differ in format and
    // depth.
    const clv_img_header header = page_picture_header(image.image, image.info);
    const words &form = form_of(image.image, header, settings.resample > 0);
    if (form.empty())
        return {};
    if (!clv_img_check_is_whole(image.image.c_str())) // ImageMagick does not always tell
        throw std::runtime_error("ERROR compress: damaged");

    // ImageMagick finds a meaning in many characters of a file name, so it works on plain names in a folder
    // of its own.
    const std::string source = work / "source", target = work / "compr.tmp";
    // An earlier page may have left both: an old source would stop the new link, and an old
    // compr.tmp could pass for the new result.
    std::filesystem::remove(source);
    std::filesystem::remove(target);
    std::error_code no_links; // on some network drives
    // The path is made absolute because a relative one would be looked up from the folder of the
    // link.
    std::filesystem::create_symlink(std::filesystem::absolute(image.image), source, no_links);
    if (no_links && clv_copy_file(image.image.c_str(), source.c_str()) != 0)
        throw std::runtime_error("ERROR compress: copy");

    // The name "source" has no ending, so the prefix has to tell the format.
    words command = {tool_path(settings.converter, "convert"),
                     std::string(clv_get_img_ext(header.format)) + ":source[0]"};
    auto add = [&](const words &more) { command.insert(command.end(), more.begin(), more.end()); };
    // An image without a resolution counts as 300 dpi, and a missing y follows x: 200 and 0 give
    // 200x200.
    const int x_dpi = header.x_dpi ? header.x_dpi : 300, y_dpi = header.y_dpi ? header.y_dpi : x_dpi;
    add({"-units", "PixelsPerInch", "-density", clv_strdup_printf("%dx%d", x_dpi, y_dpi)});
    // The new size is reckoned from the density set before: from 300 dpi, 150 leaves half the
    // pixels each way.
    if (const std::string dpi = std::to_string(settings.resample); settings.resample > 0)
        add({"-resample", dpi, "-density", dpi});
    add(form);

    std::error_code missing;
    const std::string log = work / "compr.log";
    // Removed first, so that what is read below was said by this run.
    std::filesystem::remove(log);
    const process_result result =
        process_run(command, {.directory = work.path(), .log_file = log, .stop = settings.stop});
    const std::string said = clv_read_file(log.c_str()).value_or("");
    LogPrint(0, "%s", said.c_str());
    // On an error file_size returns the largest number and not 0, so a missing file shows only in
    // the error code, which has to be tested after the call.
    if (!result.ok() || clv_img_tells_damage(said) || std::filesystem::file_size(target, missing) == 0 ||
        missing) {
        const std::string full = disk_full(clv_split_path_file(work.path()).directory);
        throw std::runtime_error(clv_strdup_printf("ERROR compress %d", result.status) +
                                 (full.empty() ? "" : ' ' + full));
    }
    return target;
}
