#include "image/magick.h"

#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "image/clv_img.h"
#include "image/clv_img_check.h"
#include "image/clv_img_load.h"
#include "image/clv_tiff.h"
#include "image/icc_profile.h"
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

enum format_colours { OF_SCREENS, BY_PROFILE, ALSO_INKS }; // what a file can hold

// Those that hold nothing but pixels: under the names that a file's first bytes have for ImageMagick, and as
// extensions. The others can be a program, a window, or a list of more files.
constexpr struct picture_format {
    const char *name;
    format_colours colours;
    bool is_opaque = false; // for most programs that read it
} PICTURE_FORMATS[] = {{"BMP", OF_SCREENS, true}, {"BMP2", OF_SCREENS, true}, {"BMP3", OF_SCREENS, true},
                       {"GIF", OF_SCREENS},       {"J2K", OF_SCREENS},        {"JP2", OF_SCREENS},
                       {"JPC", OF_SCREENS},       {"JPEG", ALSO_INKS, true},  {"JPG", ALSO_INKS, true},
                       {"PAM", OF_SCREENS},       {"PBM", OF_SCREENS, true},  {"PGM", OF_SCREENS, true},
                       {"PNG", BY_PROFILE},       {"PNM", OF_SCREENS, true},  {"PPM", OF_SCREENS, true},
                       {"PTIF", ALSO_INKS},       {"TIF", ALSO_INKS},         {"TIFF", ALSO_INKS},
                       {"TIFF64", ALSO_INKS},     {"WEBP", BY_PROFILE}};

const picture_format *picture_format_of(std::string_view name) // null: none of them
{
    const auto format = std::ranges::find_if(
        PICTURE_FORMATS, [&](const picture_format &known) { return clv_str_same(known.name, name); });
    return format == std::end(PICTURE_FORMATS) ? nullptr : format;
}

using file_ptr = std::unique_ptr<FILE, int (*)(FILE *)>;

struct magick_free {
    void operator()(void *memory) const { MagickRelinquishMemory(memory); }
    void operator()(ExceptionInfo *exception) const { DestroyExceptionInfo(exception); }
};
template <class type>
using magick_memory = std::unique_ptr<type, magick_free>;

constexpr const char *OPEN_FILE = "/proc/self/fd/", *NAMELESS_FILE = "fd:"; // which is copied once more

// An open file under a name that ImageMagick can only take for a file of this format.
std::string open_file_name(const std::string &format, FILE *file, const char *kind = OPEN_FILE)
{
    return format + ':' + kind + std::to_string(fileno(file));
}

// What ImageMagick says of such a file, with the name that the user knows.
std::string with_path(std::string text, const char *path)
{
    for (const std::string_view file : {OPEN_FILE, NAMELESS_FILE})
        if (const size_t begin = text.find(file); begin != std::string::npos)
            return text.replace(begin, text.find_first_not_of("0123456789", begin + file.size()) - begin,
                                path);
    return text;
}

// By its first bytes; empty for anything but a picture.
std::string format_of(FILE *file)
{
    unsigned char begin[64] = {};
    const size_t size = fread(begin, 1, sizeof begin, file);
    const magick_memory<ExceptionInfo> ignored(AcquireExceptionInfo());
    const MagicInfo *found = GetMagicInfo(begin, size, ignored.get());
    return found && picture_format_of(GetMagicName(found)) ? GetMagicName(found) : "";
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
    if (!picture_format_of(extension))
        throw magick_error("no picture can be written as " + extension);
    const size_t pages = MagickGetNumberImages(wand.get());
    if (pages > 1 && !GetMagickAdjoin(format))
        throw magick_error(extension + " files hold one page, not " + std::to_string(pages));
    return extension;
}

// Colours that the file could not tell become those of screens: other programs would take them for these.
void suit_colours(const magick_wand &wand, format_colours held)
{
    const bool inks = MagickGetImageColorspace(wand.get()) == CMYKColorspace;
    if (held == ALSO_INKS || (held == BY_PROFILE && !inks) || magick_profile(wand).empty())
        return;
    const std::string screen = icc_srgb();
    magick_check(wand, MagickSetImageRenderingIntent(wand.get(), RelativeIntent));
    GetImageFromMagickWand(wand.get())->black_point_compensation = MagickTrue;
    magick_check(wand, MagickProfileImage(wand.get(), "icc", screen.data(), screen.size()));
}

// Files that count per centimetre or metre round what was a whole number of dots per inch, and those that
// hold whole numbers would round it once more.
void count_per_inch(const magick_wand &wand)
{
    constexpr double CM_PER_INCH = 2.54;
    double x = 0, y = 0;
    magick_check(wand, MagickGetImageResolution(wand.get(), &x, &y));
    if (MagickGetImageUnits(wand.get()) != PixelsPerCentimeterResolution)
        return;
    magick_check(wand, MagickSetImageUnits(wand.get(), PixelsPerInchResolution));
    magick_check(
        wand, MagickSetImageResolution(wand.get(), std::round(x * CM_PER_INCH), std::round(y * CM_PER_INCH)));
}

// What shines through is white paper. Else it would be black, or whatever colour lies unseen beneath.
void lay_on_paper(const magick_wand &wand)
{
    const std::unique_ptr<PixelWand, PixelWand *(*)(PixelWand *)> white(NewPixelWand(), DestroyPixelWand);
    PixelSetColor(white.get(), "white");
    magick_check(wand, MagickSetImageBackgroundColor(wand.get(), white.get()));
    for (const AlphaChannelType step : {RemoveAlphaChannel, DeactivateAlphaChannel})
        magick_check(wand, MagickSetImageAlphaChannel(wand.get(), step));
}

// ---- Lab ----

bool has_lab(const char *path)
{
    const clv_tiff tiff = clv_TIFFOpen(path, "r");
    while (tiff && tiff_tag(tiff.get(), TIFFTAG_PHOTOMETRIC, uint16_t{0}) != PHOTOMETRIC_CIELAB)
        if (!TIFFReadDirectory(tiff.get()))
            return false;
    return tiff != nullptr;
}

// As red, green and blue: ImageMagick sees such pages by another light than they are meant for.
void read_lab(const magick_wand &wand, const char *path)
{
    const clv_tiff tiff = clv_TIFFOpen(path, "r");
    const auto page = tiff && !tiff_other_pages(tiff.get()) ? clv_load_image(path).image : nullptr;
    if (!page)
        throw magick_error(std::string("no single page of whole Lab numbers: ") + path);
    const auto width = static_cast<size_t>(page->width), height = static_cast<size_t>(page->height);
    std::string pixels; // without gaps between the rows
    for (int y = 0; y < page->height; ++y)
        pixels.append(reinterpret_cast<const char *>(page->row(y)), width * 3);
    MagickWand *const image = wand.get();
    magick_check(wand, MagickConstituteImage(image, width, height, "RGB", CharPixel, pixels.data()));
    magick_check(wand, MagickSetImageFormat(image, "TIFF"));
    magick_check(wand, MagickSetImageUnits(image, PixelsPerInchResolution));
    magick_check(wand, MagickSetImageResolution(image, page->x_resolution, page->y_resolution));
}

// ---- how TIFF pages lie ----

constexpr size_t NO_PLACE = 0;

// Where the current page notes how it lies.
size_t place_of_orientation(TIFF *tiff, FILE *file)
{
    const bool big = TIFFIsBigTIFF(tiff), high_first = TIFFIsBigEndian(tiff);
    const auto number = [&](size_t at, size_t size) {
        uint8_t bytes[8] = {};
        size_t value = 0;
        if (fseeko(file, static_cast<off_t>(at), SEEK_SET) != 0 || fread(bytes, 1, size, file) != size)
            return value;
        for (size_t i = 0; i < size; ++i)
            value = value << 8 | bytes[high_first ? i : size - 1 - i];
        return value;
    };
    const size_t list = TIFFCurrentDirOffset(tiff), head = big ? 8 : 2, entry = big ? 20 : 12;
    for (size_t i = 0, count = std::min<size_t>(number(list, head), UINT16_MAX); i < count; ++i)
        if (const size_t at = list + head + i * entry; number(at, 2) == TIFFTAG_ORIENTATION)
            return at + entry - (big ? 8 : 4);
    return NO_PLACE;
}

struct tiff_picture {
    int orientation;
    bool is_page;
};

std::vector<tiff_picture> tiff_pictures(TIFF *tiff)
{
    const tdir_t first_page = TIFFCurrentDirectory(tiff);
    std::vector<tiff_picture> all;
    TIFFSetDirectory(tiff, 0);
    do
        all.push_back(
            {tiff_tag(tiff, TIFFTAG_ORIENTATION, uint16_t{ORIENTATION_TOPLEFT}), tiff_is_page(tiff)});
    while (TIFFReadDirectory(tiff));
    all[std::min<size_t>(first_page, all.size() - 1)].is_page = true;
    return all;
}

// ImageMagick turns some pages by itself, and does not say so. It gets them as if they were upright. Null:
// the file as it is will do.
file_ptr lay_upright(const char *path, std::vector<tiff_picture> &pictures)
{
    const clv_tiff tiff = clv_TIFFOpen(path, "r");
    if (!tiff)
        throw magick_error(std::string("no page that can be read: ") + path);
    pictures = tiff_pictures(tiff.get());
    if (std::ranges::all_of(pictures, [](auto &each) { return each.orientation == ORIENTATION_TOPLEFT; }))
        return {nullptr, fclose};
    file_ptr copy(tmpfile(), fclose);
    if (!copy || clv_copy_to_stream(path, copy.get()) != 0)
        throw magick_error(std::string(path) + ": " + strerror(errno));
    const uint8_t upright[] = {TIFFIsBigEndian(tiff.get()) ? uint8_t{0} : uint8_t{1},
                               TIFFIsBigEndian(tiff.get()) ? uint8_t{1} : uint8_t{0}};
    for (size_t page = 0; page < pictures.size(); ++page)
        if (const size_t place = TIFFSetDirectory(tiff.get(), static_cast<tdir_t>(page))
                                     ? place_of_orientation(tiff.get(), copy.get())
                                     : NO_PLACE) {
            fseeko(copy.get(), static_cast<off_t>(place), SEEK_SET);
            fwrite(upright, 1, sizeof upright, copy.get());
        }
    if (fflush(copy.get()) != 0 || fseeko(copy.get(), 0, SEEK_SET) != 0)
        throw magick_error(std::string(path) + ": " + strerror(errno));
    return copy;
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
    const file_ptr file(regular_file_open(path), fclose);
    if (!file)
        throw magick_error(std::string(path) + ": " + strerror(errno));
    const std::string format = format_of(file.get());
    if (format.empty())
        throw magick_error(std::string("no picture of a known format: ") + path);
    if (format == "JPEG" && !clv_img_check_is_whole(path)) // of several warnings, only the first is told
        throw magick_error(std::string("damaged: ") + path);
    if (format.starts_with("TIFF") && pages == MAGICK_ALL_PAGES && has_lab(path))
        return read_lab(wand, path);
    std::vector<tiff_picture> pictures;
    const file_ptr upright =
        format.starts_with("TIFF") ? lay_upright(path, pictures) : file_ptr(nullptr, fclose);
    const size_t first =
        static_cast<size_t>(std::ranges::find_if(pictures, &tiff_picture::is_page) - pictures.begin());
    if (pages == MAGICK_FIRST_PAGE && !pictures.empty())
        pictures = {pictures[first]};
    const std::string name = (upright ? open_file_name(format, upright.get(), NAMELESS_FILE)
                                      : open_file_name(format, file.get())) +
                             (pages == MAGICK_FIRST_PAGE ? '[' + std::to_string(first) + ']' : "");
    const bool read = MagickReadImage(wand.get(), name.c_str());
    const std::string reason = read ? damage(wand) : last_error(wand);
    if (!reason.empty())
        throw magick_error(with_path(reason, path));
    for (size_t page = std::min(pictures.size(), MagickGetNumberImages(wand.get())); page-- > 0;) {
        MagickSetIteratorIndex(wand.get(), static_cast<ssize_t>(page));
        if (upright) {
            MagickSetImageFilename(wand.get(), ""); // else it would be written there
            MagickSetImageOrientation(wand.get(), static_cast<OrientationType>(pictures[page].orientation));
        }
        if (!pictures[page].is_page)
            MagickRemoveImage(wand.get());
    }
    MagickSetFirstIterator(wand.get());
}

void magick_write(const magick_wand &wand, const char *path)
{
    const std::string format = format_to_write(wand, path);
    MagickResetIterator(wand.get());
    const picture_format *const row = picture_format_of(format);
    while (MagickNextImage(wand.get())) {
        count_per_inch(wand);
        suit_colours(wand, row ? row->colours : OF_SCREENS);
        if (row && row->is_opaque && MagickGetImageAlphaChannel(wand.get()))
            lay_on_paper(wand);
    }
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

std::string magick_profile(const magick_wand &wand)
{
    size_t size = 0;
    const magick_memory<unsigned char> profile(MagickGetImageProfile(wand.get(), "icc", &size));
    return profile ? std::string(reinterpret_cast<const char *>(profile.get()), size) : "";
}

void magick_set_upright(const magick_wand &wand)
{
    double x = 0, y = 0;
    magick_check(wand, MagickGetImageResolution(wand.get(), &x, &y));
    const bool on_side = clv_img_lies_on_side(MagickGetImageOrientation(wand.get()));
    magick_check(wand, MagickAutoOrientImage(wand.get()));
    if (on_side && x != y)
        magick_check(wand, MagickSetImageResolution(wand.get(), y, x));
}

std::string magick_format(const magick_wand &wand)
{
    return magick_memory<char>(MagickGetImageFormat(wand.get())).get();
}

void magick_resample(const magick_wand &wand, double dpi)
{
    count_per_inch(wand);
    double x = 0, y = 0;
    magick_check(wand, MagickGetImageResolution(wand.get(), &x, &y));
    const ResolutionType units = MagickGetImageUnits(wand.get());
    const auto own = [&](double dots) {
        const double whole = std::round(dots);
        return units == UndefinedResolution || whole < 1 ? 300 : whole;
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
