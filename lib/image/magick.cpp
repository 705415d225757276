#include "image/magick.h"

#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "platform/regular_file.h"
#include "platform/replace_file.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cmath>
#include <cstring>
#include <thread>

namespace
{

// Those that hold nothing but pixels: under the names that a file's first bytes have for ImageMagick, and as
// extensions. The others can be a program, a window, or a list of more files.
constexpr const char *PICTURE_FORMATS[] = {"BMP",  "BMP2", "BMP3", "GIF",  "J2K",    "JP2", "JPC",
                                           "JPEG", "JPG",  "PAM",  "PBM",  "PGM",    "PNG", "PNM",
                                           "PPM",  "PTIF", "TIF",  "TIFF", "TIFF64", "WEBP"};

bool is_picture_format(std::string_view name)
{
    return std::ranges::any_of(PICTURE_FORMATS,
                               [&](const char *format) { return clv_str_same(format, name); });
}

struct magick_free {
    void operator()(void *memory) const { MagickRelinquishMemory(memory); }
    void operator()(ExceptionInfo *exception) const { DestroyExceptionInfo(exception); }
};
template <class type>
using magick_memory = std::unique_ptr<type, magick_free>;

// An open file under a name that ImageMagick can only take for a file of this format.
std::string open_file_name(const std::string &format, FILE *file)
{
    return format + ":/proc/self/fd/" + std::to_string(fileno(file));
}

// What ImageMagick says of such a file, with the name that the user knows.
std::string with_path(std::string text, const char *path)
{
    constexpr std::string_view OPEN_FILE = "/proc/self/fd/";
    const size_t begin = text.find(OPEN_FILE);
    if (begin != std::string::npos)
        text.replace(begin, text.find_first_not_of("0123456789", begin + OPEN_FILE.size()) - begin, path);
    return text;
}

// By its first bytes; empty for anything but a picture.
std::string picture_format(FILE *file)
{
    unsigned char begin[64] = {};
    const size_t size = fread(begin, 1, sizeof begin, file);
    const magick_memory<ExceptionInfo> ignored(AcquireExceptionInfo());
    const MagicInfo *found = GetMagicInfo(begin, size, ignored.get());
    return found && is_picture_format(GetMagicName(found)) ? GetMagicName(found) : "";
}

std::string last_error(const magick_wand &wand)
{
    ExceptionType severity = UndefinedException;
    std::string text = magick_memory<char>(MagickGetException(wand.get(), &severity)).get();
    return text.empty() ? "the picture is damaged" : text;
}

// A picture of which a part is missing comes with no more than a warning, among others that mean nothing.
bool is_damage(ExceptionType severity, std::string_view text)
{
    constexpr std::string_view HARMLESS[] = {"extraneous bytes", "Invalid SOS parameters", "ICC marker",
                                             "Adobe"};
    return severity >= ErrorException ||
           (severity == CorruptImageWarning && std::ranges::none_of(HARMLESS, [&](std::string_view harmless) {
                return text.find(harmless) != text.npos;
            }));
}

// What is wrong with the pages that were read. Empty: they are whole.
std::string damage(const magick_wand &wand)
{
#if MagickLibVersion < 0x700 // each page keeps its own warnings
    for (const Image *page = GetFirstImageInList(GetImageFromMagickWand(wand.get())); page;
         page = GetNextImageInList(page)) {
        auto *warnings = static_cast<LinkedListInfo *>(page->exception.exceptions);
        ResetLinkedListIterator(warnings);
        while (const auto *warning = static_cast<const ExceptionInfo *>(GetNextValueInLinkedList(warnings)))
            if (warning->reason && is_damage(warning->severity, warning->reason))
                return warning->reason;
    }
#endif
    ExceptionType severity = UndefinedException;
    const magick_memory<char> text(MagickGetException(wand.get(), &severity));
    return is_damage(severity, text.get()) ? last_error(wand) : "";
}

// The name of the format that the path's extension stands for, else of the one that the pages came in.
std::string format_to_write(const magick_wand &wand, const char *path)
{
    const std::string extension = clv_split_ext(path);
    const magick_memory<ExceptionInfo> ignored(AcquireExceptionInfo());
    const MagickInfo *format = GetMagickInfo(extension.c_str(), ignored.get());
    if (!format)
        return magick_format(wand);
    if (!is_picture_format(extension))
        throw magick_error("no picture can be written as " + extension);
    const size_t pages = MagickGetNumberImages(wand.get());
    if (pages > 1 && !GetMagickAdjoin(format))
        throw magick_error(extension + " files hold one page, not " + std::to_string(pages));
    return extension;
}

} // namespace

magick_wand magick_new()
{
    MagickWandGenesis(); // does nothing the second time
    magick_wand wand(NewMagickWand());
    if (!wand)
        throw magick_error("error NewMagickWand");
    return wand;
}

void magick_check(const magick_wand &wand, MagickBooleanType result)
{
    if (!result)
        throw magick_error(last_error(wand));
}

void magick_read(const magick_wand &wand, const char *path, magick_pages pages)
{
    const std::unique_ptr<FILE, int (*)(FILE *)> file(regular_file_open(path), fclose);
    if (!file)
        throw magick_error(std::string(path) + ": " + strerror(errno));
    const std::string format = picture_format(file.get());
    if (format.empty())
        throw magick_error(std::string("no picture of a known format: ") + path);
    const std::string name = open_file_name(format, file.get()) + (pages == MAGICK_FIRST_PAGE ? "[0]" : "");
    const bool read = MagickReadImage(wand.get(), name.c_str());
    const std::string reason = read ? damage(wand) : last_error(wand);
    if (!reason.empty())
        throw magick_error(with_path(reason, path));
    MagickSetFirstIterator(wand.get());
}

void magick_write(const magick_wand &wand, const char *path)
{
    const std::string format = format_to_write(wand, path);
    MagickSetFirstIterator(wand.get());
    magick_check(wand, MagickSetImageFormat(wand.get(), format.c_str()));
    bool written = true;
    // Into our own stream, which remembers every error: the TIFF coder overlooks some.
    auto write = [&](FILE *out) {
        written = MagickWriteImagesFile(wand.get(), out);
        return written ? 0 : 1;
    };
    if (replace_file(path, write) != REPLACE_OK)
        throw magick_error(written ? std::string(path) + ": " + strerror(errno)
                                   : with_path(last_error(wand), path));
}

void magick_clean()
{
#if MagickLibVersion < 0x700 // the later one keeps this to itself
    // Other threads still work: they get no more files, and what one has just begun goes the second time.
    MagickSetResourceLimit(DiskResource, 0);
    for (const int pause : {5, 0}) { // ms
        AsynchronousResourceComponentTerminus();
        std::this_thread::sleep_for(std::chrono::milliseconds(pause));
    }
#endif
}

std::string magick_format(const magick_wand &wand)
{
    return magick_memory<char>(MagickGetImageFormat(wand.get())).get();
}

void magick_resample(const magick_wand &wand, double dpi)
{
    constexpr double CM_PER_INCH = 2.54;
    double x = 0, y = 0;
    magick_check(wand, MagickGetImageResolution(wand.get(), &x, &y));
    const ResolutionType units = MagickGetImageUnits(wand.get());
    // Files that count per centimetre or metre round what was a whole number of dots per inch.
    auto own = [&](double dots) {
        const double per_inch =
            std::round(units == PixelsPerCentimeterResolution ? dots * CM_PER_INCH : dots);
        return units == UndefinedResolution || per_inch < 1 ? 300 : per_inch;
    };
    magick_check(wand, MagickSetImageUnits(wand.get(), PixelsPerInchResolution));
    magick_check(wand, MagickSetImageResolution(wand.get(), own(x), own(y)));
#if MagickLibVersion < 0x700
    magick_check(wand, MagickResampleImage(wand.get(), dpi, dpi, SplineFilter, 1.0));
#else
    magick_check(wand, MagickResampleImage(wand.get(), dpi, dpi, SplineFilter));
#endif
}

std::vector<size_t> magick_channel_depths(const magick_wand &wand, size_t count)
{
#if MagickLibVersion < 0x700
    constexpr size_t CHANNELS[] = {RedChannel, GreenChannel, BlueChannel, BlackChannel};
    const magick_memory<ChannelStatistics> statistics(MagickGetImageChannelStatistics(wand.get()));
#else
    constexpr size_t CHANNELS[] = {RedPixelChannel, GreenPixelChannel, BluePixelChannel, BlackPixelChannel};
    const magick_memory<ChannelStatistics> statistics(MagickGetImageStatistics(wand.get()));
#endif
    std::vector<size_t> depths;
    for (size_t i = 0; statistics && i < count; ++i)
        depths.push_back(statistics.get()[CHANNELS[i]].depth);
    return depths;
}
