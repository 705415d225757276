/*
 * A command that converts an image file, or writes a description of an image, of a colour profile
 * or of a checksum. main_convert_image() lets read_arguments() turn the command line into one job,
 * and run() picks exactly one task from it. Results go to standard output, to the output file, and
 * through info_keys into a custom info file that other programs may share. Whatever goes wrong is
 * thrown, as a failure or as a standard exception, and becomes a message and the return value 1 in
 * main_convert_image() alone.
 */
#include "job/convert_image.h"

#include "config/kvn_cfg.h"
#include "foundation/checksum.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "foundation/name_table.h"
#include "image/img_type.h"
#include "image/magick.h"
#include "job/page_picture.h"
#include "platform/replace_file.h"

#include <filesystem>
#include <lcms2.h>

namespace
{

// FILE_NAME is no option: read_arguments() passes it as the answer for a word that is not in the
// table below.
enum option {
    FILE_NAME,
    HELP,
    VERBOSE,
    PREFIX,
    IMAGE_NAME,
    IMAGE_FULL_PATH,
    PROFILE_INFO,
    INFO,
    INFO_FILE,
    CUSTOM_INFO_FILE,
    RESAMPLE,
    WATERMARK,
    WATERMARK_OPACITY,
    CHECKSUM,
    CHECKSUM_ONLY,
    CHECKSUM_FILE,
};

// An option that takes a value needs a row in TEXTS or INTEGERS, too, unless read_arguments() has
// a case for it. Without one, read_value() would pass over it in silence and its value would be
// read as a file name.
constexpr name_id OPTIONS[] = {
    {"-?", HELP},
    {"-h", HELP},
    {"-help", HELP},
    {"/?", HELP},
    {"/h", HELP},
    {"/help", HELP},
    {"-v", VERBOSE},
    {"-prefix", PREFIX},
    {"-image-name", IMAGE_NAME},
    {"-image-full-path", IMAGE_FULL_PATH},
    {"-profile-info", PROFILE_INFO},
    {"-info", INFO},
    {"-info-file", INFO_FILE},
    {"-custom-info-file", CUSTOM_INFO_FILE},
    {"-resample", RESAMPLE},
    {"-watermark", WATERMARK},
    {"-watermark-opacity", WATERMARK_OPACITY},
    {"-checksum", CHECKSUM},
    {"-checksum-only", CHECKSUM_ONLY},
    {"-checksum-file", CHECKSUM_FILE},
};

struct algorithm {
    const char *name, *extension;
    // Null for "none". Otherwise it gives the sum as text, and an empty text when the file could
    // not be read.
    std::string (*digest)(const char *path);
};
// "none" has to stay the first row: write_checksum() takes that one when no option named an
// algorithm. The rows are static, so a job can keep a pointer to one.
constexpr algorithm ALGORITHMS[] = {
    {"none", "", nullptr},
    {"MD5", "md5", clv_md5sum},
    {"SHA256", "sha256", clv_sha256sum},
    {"SHA512", "sha512", clv_sha512sum},
};

// Everything the command line asks for, with the defaults for what it leaves out. read_arguments()
// fills it, and the tasks only read it.
struct job {
    std::vector<std::string> files; // the image, then where it goes
    std::string prefix = "CustomFormat", name, full_path, profile, info_file, custom_info_file, watermark;
    std::string checksum_file;           // "on" in any case: wanted
    const algorithm *checksum = nullptr; // null: no option spoke of one
    int resample = 0, opacity = 50;      // dots per inch, 0: as it is; percent
    bool verbose = false, help = false, info = false, profile_info = false, checksum_only = false;

    // Both need at least one file, which run() makes sure of. With a single file they give the
    // same one, so a description or checksum of it goes under its own name.
    const std::string &input() const { return files.front(); }
    const std::string &output() const { return files.back(); }
};

// The value that follows an option, and the number that tells users which one was missing.
template <class type>
struct value_option {
    // Points to the member of job to fill, so one loop in read_value() serves all options of a
    // type.
    int option, number;
    type job::*value;
    // For texts: an empty value is accepted instead of ending the command, as if the option had
    // not been given.
    bool can_be_empty = false;
};
constexpr value_option<std::string> TEXTS[] = {
    {PREFIX, 1071, &job::prefix},
    {IMAGE_NAME, 1038, &job::name, true},
    {IMAGE_FULL_PATH, 1046, &job::full_path, true},
    {PROFILE_INFO, 1025, &job::profile},
    {INFO_FILE, 1055, &job::info_file, true},
    {CUSTOM_INFO_FILE, 1063, &job::custom_info_file},
    {WATERMARK, 1087, &job::watermark},
    {CHECKSUM_FILE, 1144, &job::checksum_file},
};
constexpr value_option<int> INTEGERS[] = {
    {RESAMPLE, 1079, &job::resample},
    {WATERMARK_OPACITY, 1094, &job::opacity},
};

constexpr const char *USAGE = "kvn-convert infile [options] outfile\n"
                              "--------------------------------------\n"
                              "kvn-convert -info -custom-info-file file infile\n"
                              "--------------------------------------\n"
                              "kvn-convert -profile-info profile_file -custom-info-file file\n"
                              "--------------------------------------\n"
                              "kvn-convert -checksum-only algorithm infile\n"
                              "--------------------------------------\n"
                              "options:\n"
                              "-resample #     - new dpi value\n"
                              "-watermark file - Watermark image\n"
                              "-watermark-opacity percent - Watermark opacity in Percent\n"
                              "-checksum algorithm - algorithm := none|MD5|SHA256|SHA512\n"
                              "-checksum-only algorithm - Generate only checksum\n"
                              "-checksum-file on|off - Create checksum file\n";

// Ends the command: a line for the user, perhaps with the usage after it.
struct failure {
    std::string line;
    bool usage = false;
};

// Throws for an unknown name, so the result is never null. That matters to run(), which looks into
// the algorithm without a test when only a checksum is wanted.
const algorithm *algorithm_of(const std::string &name)
{
    for (const algorithm &row : ALGORITHMS)
        if (clv_str_same(name, row.name))
            return &row;
    throw failure{"ERROR no such checksum >" + name + "<: none, MD5, SHA256 or SHA512\n"};
}

// Only the row of this option takes a word from the arguments, since the comparison comes first in
// each condition. The message carries the number of that row.
void read_value(arg_cursor &arguments, int option, job &wanted)
{
    for (const auto &row : TEXTS)
        if (row.option == option && (argv_get_str(arguments, wanted.*row.value) != ARGV_OK ||
                                     ((wanted.*row.value).empty() && !row.can_be_empty)))
            throw failure{clv_strdup_printf("ERORR(%d) get string\n", row.number), true};
    for (const auto &row : INTEGERS)
        if (row.option == option && argv_get_int(arguments, wanted.*row.value) != ARGV_OK)
            throw failure{clv_strdup_printf("ERORR(%d) get integer\n", row.number), true};
}

void read_file_name(arg_cursor &arguments, job &wanted)
{
    std::string name;
    argv_get_str(arguments, name);
    // A word with a leading dash passes as a file if it has a dot or exists: "-page.tif" is taken
    // as a name, while "-resampel" is reported as a mistyped option.
    if (name.empty() || (name[0] == '-' && name.find('.') == name.npos && !clv_exists(name.c_str())))
        throw failure{"ERROR no option or file >" + name + "<\n", true};
    if (wanted.files.size() == 2)
        throw failure{clv_strdup_printf("ERORR(1176) ARG_NOT_FOUND(2) >%s<\n", name.c_str()), true};
    printf(wanted.files.empty() ? "Infile  >%s<\n" : "Outfile >%s<\n", name.c_str());
    wanted.files.push_back(std::move(name));
}

// Goes through the words once and checks afterwards what depends on several options, so that their
// order does not matter: "-checksum-file on" may stand before "-checksum MD5".
job read_arguments(arg_cursor arguments)
{
    job wanted;
    // Help ends the reading; what follows it is not looked at any more.
    while (arguments.left() && !wanted.help) {
        const int option = check_argv_str_to_num(arguments, OPTIONS, FILE_NAME);
        switch (option) {
        case FILE_NAME: read_file_name(arguments, wanted); break;
        case HELP: wanted.help = true; break;
        case VERBOSE: wanted.verbose = true; break;
        case INFO: wanted.info = true; break;
        case CHECKSUM:
        case CHECKSUM_ONLY: {
            std::string name;
            if (argv_get_str(arguments, name) != ARGV_OK)
                throw failure{"ERORR(1105) get string\n", true};
            wanted.checksum = algorithm_of(name);
            // Once set it stays, whatever follows: "-checksum-only MD5 -checksum SHA256" still
            // makes only a checksum, but with SHA256, as the last name wins.
            wanted.checksum_only |= option == CHECKSUM_ONLY;
            break;
        }
        // The profile option sets its flag and takes a value as well, so it shares this way with
        // the plain value options.
        default: wanted.profile_info |= option == PROFILE_INFO; read_value(arguments, option, wanted);
        }
    }
    const bool off = clv_str_same(wanted.checksum_file, "off");
    if (!wanted.checksum_file.empty() && !off && !clv_str_same(wanted.checksum_file, "on"))
        throw failure{"ERROR -checksum-file is on or off, not >" + wanted.checksum_file + "<\n"};
    // "off" is fine without an algorithm, since then nothing is to be written.
    if (!wanted.checksum && !wanted.checksum_file.empty() && !off)
        throw failure{"ERROR -checksum-file needs -checksum\n"};
    if (wanted.opacity > 100)
        throw failure{"ERROR -watermark-opacity goes up to 100\n"};
    return wanted;
}

// The custom info file, and the job's keys in it. Other keys stay.
class info_keys
{
public:
    // Opens what is there, so that write() brings its other keys back along with the new ones. The
    // folder is made first, for a file in a new place. Callers have to see to it that a path was
    // given. With the default prefix the key "dpi" becomes "CustomFormat_dpi".
    explicit info_keys(const job &wanted) : path_(wanted.custom_info_file), prefix_(wanted.prefix + "_")
    {
        cre_dir(nullptr, std::filesystem::path(path_).parent_path().c_str());
        file_ = kvn_cfg_new(path_.empty() ? nullptr : path_.c_str(), LOCK_MODE_NONE);
        if (!file_ || file_->read_error)
            fail();
    }

    void set(const char *name, const char *text)
    {
        check(kvn_cfg_id_set_str(file_->root, prefix_ + name, text));
    }
    void set(const char *name, const std::string &text) { set(name, text.c_str()); }
    void set(const char *name, int value) { check(kvn_cfg_id_set_int(file_->root, prefix_ + name, value)); }
    // For widths, depths and the like, which fit an int. The size of a file may not, and goes to
    // the overload below: 3 GiB are 3221225472 bytes, more than the 2147483647 of an int.
    void set(const char *name, size_t value) { set(name, static_cast<int>(value)); }
    void set(const char *name, int64_t value)
    {
        check(kvn_cfg_id_set_int64(file_->root, prefix_ + name, value));
    }
    // To be called last: what is set before goes into the file with this call, and a task that
    // throws earlier leaves it out.
    void write() { check(kvn_cfg_write(*file_)); }

private:
    std::string path_, prefix_;
    std::shared_ptr<kvn_cfg> file_;

    [[noreturn]] void fail() const { throw failure{"kvn-convert:unable to open >" + path_ + "<\n"}; }
    // Turns each result other than 0 into an exception, so that the tasks can set one key after
    // the other without looking at results.
    void check(int result) const
    {
        if (result != 0)
            fail();
    }
};

// ---- the four jobs ----

void write_profile_info(const job &wanted)
{
    constexpr struct {
        const char *name;
        cmsInfoType kind;
    } KEYS[] = {
        {"profile_description", cmsInfoDescription},
        {"profile_manufacturer", cmsInfoManufacturer},
        {"profile_model", cmsInfoModel},
        {"profile_copyright", cmsInfoCopyright},
    };
    if (wanted.profile.empty() || wanted.custom_info_file.empty())
        throw failure{"kvn-convert-image: ERROR(1209) profile or custom info file missing\n", true};
    // Closes the profile on every way out, also when info_keys throws. Null stands for the profile
    // "off".
    std::unique_ptr<void, decltype(&cmsCloseProfile)> profile(nullptr, cmsCloseProfile);
    if (!clv_str_same(wanted.profile, "off")) {
        profile.reset(cmsOpenProfileFromFile(wanted.profile.c_str(), "r"));
        if (!profile)
            throw failure{"kvn-convert:unable to open >" + wanted.profile + "<\n"};
    }
    info_keys keys(wanted);
    // Each key is set in any case, with a null text when there is no profile or when it does not
    // tell.
    for (const auto &[name, kind] : KEYS) {
        char text[256] = "";
        const bool read =
            profile && cmsGetProfileInfoASCII(profile.get(), kind, "en", "US", text, sizeof text) > 0;
        keys.set(name, read ? text : nullptr);
    }
    keys.set("profile_version", profile ? clv_ftoa(cmsGetProfileVersion(profile.get()), 1).c_str() : nullptr);
    keys.write();
}

// Of that file, under the name of the output.
void write_checksum(const job &wanted, const std::string &of)
{
    const algorithm &checksum = wanted.checksum ? *wanted.checksum : *ALGORITHMS;
    const std::filesystem::path output = wanted.output();
    // "none" gives "0" here, which only gets into the custom info file: the line for the user and
    // the checksum file both need an algorithm.
    const std::string digest = checksum.digest ? checksum.digest(of.c_str()) : "0";
    if (digest.empty())
        throw failure{"convert_image_checksum: ERROR read file>" + of + "<\n"};
    const bool has_file = checksum.digest && clv_str_same(wanted.checksum_file, "on");
    // The name of the algorithm's extension is added to the full output name, so out.tif and
    // out.png in one folder keep separate files. The text has the digest, a blank, a star and the
    // name without its folder.
    if (has_file) {
        const std::string path = wanted.output() + "." + checksum.extension;
        cre_dir(nullptr, output.parent_path().c_str()); // the output itself may come later
        if (replace_file(path.c_str(), digest + " *" + output.filename().string()) != REPLACE_OK)
            throw failure{"convert_image_checksum: ERROR Create checksum file>" + path + "<\n"};
    }
    if (checksum.digest)
        printf("%s *%s\n", digest.c_str(), output.filename().c_str());
    if (wanted.custom_info_file.empty()) {
        // Without an info file or a checksum file the printed line is the whole result, so a
        // failed write has to fail the command. The cause goes to standard error, and the
        // exception carries no text.
        if (fflush(stdout) != 0 && !has_file) { // it is nowhere else
            perror("convert_image_checksum: ERROR write");
            throw failure{};
        }
        return;
    }
    // Opened anew here, so whoever has set other keys in the same file must have written them
    // before.
    info_keys keys(wanted);
    keys.set("checksum_algorithm", checksum.name);
    keys.set("checksum", digest);
    keys.write();
}

// How many channels the picture has, and how many of them have their depth in the info file.
struct channels {
    size_t all, described;
};
// Ink has four channels, grey one, RGB three, and in these the depth of each is listed. In any
// other colour space only the first is described, and the alpha channel counts: such a picture has
// 4 with alpha, 3 without.
channels channels_of(const magick_wand &image)
{
    switch (MagickGetImageColorspace(image.get())) {
    case CMYKColorspace: return {4, 4};
    case GRAYColorspace:
    case LinearGRAYColorspace: return {1, 1};
    case RGBColorspace:
    case sRGBColorspace: return {3, 3};
    default: return {MagickGetImageAlphaChannel(image.get()) ? size_t{4} : size_t{3}, 1};
    }
}

// Describes the first page of the input. A second file name is optional, need not exist, and only
// lends its name for the extension and the checksum.
void write_image_info(const job &wanted)
{
    if (wanted.custom_info_file.empty())
        throw failure{"ERROR -info needs -custom-info-file\n", true};
    printf("kvn-convert-image: get image infos\n");
    const magick_wand image = magick_new();
    magick_read(image, wanted.input().c_str(), MAGICK_FIRST_PAGE);
    MagickWand *const page = image.get();

    info_keys keys(wanted);
    keys.set("prefix", wanted.prefix);
    if (!wanted.name.empty())
        keys.set("name", wanted.name);
    if (!wanted.full_path.empty())
        keys.set("full_path", wanted.full_path);
    keys.set("colorspace", convert_image_get_colorspace_str(MagickGetImageColorspace(page)));
    const channels channels = channels_of(image);
    std::string depths;
    // Joined with blanks, so three channels of eight bits give "8 8 8".
    for (size_t depth : magick_channel_depths(image, channels.described))
        depths += (depths.empty() ? "" : " ") + std::to_string(depth);
    // The number of channels is only told together with their depths.
    if (!depths.empty()) {
        keys.set("bits_per_channels", depths);
        keys.set("samples_per_pixel", channels.all);
    }
    keys.set("format", magick_format(image));
    // A name without an extension says nothing about the kind of file, so then the content of the
    // input decides.
    keys.set("ext", std::filesystem::path(wanted.output()).has_extension()
                        ? clv_split_ext(wanted.output())
                        : clv_get_img_ext(clv_read_img_format(wanted.input().c_str()))); // a page of a job
    double x = 0, y = 0;
    magick_check(image, MagickGetImageResolution(page, &x, &y));
    int unit = MagickGetImageUnits(page);
    // Converted so that the keys named dpi hold dots per inch: 118.11 per centimetre times 2.54
    // are 300.
    if (unit == PixelsPerCentimeterResolution) { // of PNG and BMP files; nobody expects that of "dpi"
        unit = PixelsPerInchResolution;
        x *= 2.54;
        y *= 2.54;
    }
    keys.set("dpi_unit", convert_image_get_dpi_unit_str(unit));
    // If one direction is missing, both are taken from the page's header and info file, so that
    // they come from the same source.
    if (x < 1 || y < 1) { // a kind of file that cannot tell
        const clv_img_header known = page_picture_header(wanted.input(), wanted.info_file);
        x = known.x_dpi;
        y = known.y_dpi;
    }
    keys.set("dpi", clv_ftoa(x, 0));
    keys.set("dpi_x", clv_ftoa(x, 0));
    keys.set("dpi_y", clv_ftoa(y, 0));
    keys.set("image_height", MagickGetImageHeight(page));
    keys.set("image_width", MagickGetImageWidth(page));
    // Throws if the file has vanished since it was read; main_convert_image() catches that.
    keys.set("image_size", static_cast<int64_t>(std::filesystem::file_size(wanted.input())));
    keys.set("compression", convert_image_get_compression_str(MagickGetImageCompression(page)));
    keys.set("compr_quality", MagickGetImageCompressionQuality(page));
    keys.set("bits_per_sample", MagickGetImageDepth(page));
    keys.set("endian", convert_image_get_endian_str(MagickGetImageEndian(page)));
    keys.set("orientation", static_cast<int>(MagickGetImageOrientation(page)));
    keys.set("photometric_interpretation", 2);
    // Has to come before the checksum: write_checksum() opens the same file again, and writing
    // these keys after it would bring back a state without the checksum.
    keys.write();
    write_checksum(wanted, wanted.input());
}

void print_parameters(const job &wanted)
{
    const name_text texts[] = {
        {"in              ", wanted.input().c_str()},          {"out             ", wanted.output().c_str()},
        {"info_file       ", wanted.info_file.c_str()},        {"image_full_path ", wanted.full_path.c_str()},
        {"custom_info_file", wanted.custom_info_file.c_str()}, {"prefix          ", wanted.prefix.c_str()},
        {"watermark       ", wanted.watermark.c_str()},
    };
    // Parameters that were not given are empty and left out. The texts point into `wanted`, which
    // outlives the loop.
    for (const auto &[name, text] : texts)
        if (*text)
            printf("kvn-convert-image: %s >%s<\n", name, text);
    if (wanted.resample)
        printf("kvn-convert-image: resample         >%d<\n", wanted.resample);
}

// Works on the page at which the iterator of `image` stands. convert() calls it once for each page
// with the same watermark, whose colours are converted to suit the page each time.
void add_watermark(const magick_wand &image, const magick_wand &watermark, int percent)
{
    // The colour profile is fetched before the strip, which removes it with all other metadata,
    // and put back after it. Without it the numbers of the pixels would lose their meaning.
    const std::string args = std::to_string(percent) + "%\n", profile = magick_profile(image);
    magick_check(image, MagickStripImage(image.get()));
    if (!profile.empty())
        magick_check(image, MagickSetImageProfile(image.get(), "icc", profile.data(), profile.size()));
    // Dissolve takes its strength from this setting: 50% lets half of the watermark show over the
    // page.
    magick_check(image, MagickSetImageArtifact(image.get(), "compose:args", args.c_str()));
    // ImageMagick mixes the numbers of ink and of light.
    const bool ink = MagickGetImageColorspace(image.get()) == CMYKColorspace;
    magick_check(watermark,
                 MagickTransformImageColorspace(watermark.get(), ink ? CMYKColorspace : sRGBColorspace));
    magick_check(
        image, MagickCompositeImageGravity(image.get(), watermark.get(), DissolveCompositeOp, CenterGravity));
}

// Converts all pages of the input into one output file. Nothing is written before the last page is
// done, so an error on the way leaves the output as it was.
void convert(const job &wanted)
{
    if (wanted.verbose)
        print_parameters(wanted);
    const magick_wand image = magick_new(), watermark = magick_new();
    magick_read(image, wanted.input().c_str());
    if (!wanted.watermark.empty()) {
        // Only the first page of the file serves as watermark. Its alpha channel is switched off,
        // so that the given percentage alone decides how strongly it shows.
        magick_read(watermark, wanted.watermark.c_str(), MAGICK_FIRST_PAGE);
        magick_check(watermark, MagickStripImage(watermark.get()));
        magick_check(watermark, MagickSetImageAlphaChannel(watermark.get(), DeactivateAlphaChannel));
    }
    // After the reset the first call of MagickNextImage() goes to the first page, so none is
    // passed over.
    MagickResetIterator(image.get());
    while (MagickNextImage(image.get())) {
        // Upright first, or the watermark would be turned along with the page. The resampling
        // comes last and scales both together: a mark of 600 pixels on a page of 2400 becomes 300
        // on 1200 when 600 dpi are brought to 300, and covers the same part.
        magick_set_upright(image);
        if (!wanted.watermark.empty())
            add_watermark(image, watermark, wanted.opacity);
        if (wanted.resample)
            magick_resample(image, wanted.resample);
    }
    magick_write(image, wanted.output().c_str());
    // Only now does the output exist with its final content. This also holds for "none", which is
    // noted in the custom info file if there is one.
    if (wanted.checksum)
        write_checksum(wanted, wanted.output());
}

// The order decides when several tasks are asked for: a profile comes before all others and needs
// no image, then a checksum alone, then the description, then the conversion. "-checksum-only
// none" together with -info falls through to the description, which notes the checksum as "none"
// itself. The pointer to the algorithm is set whenever checksum_only is.
void run(const job &wanted)
{
    if (wanted.profile_info)
        write_profile_info(wanted);
    else if (!wanted.files.empty() && wanted.checksum_only && (wanted.checksum->digest || !wanted.info))
        write_checksum(wanted, wanted.input());
    else if (!wanted.files.empty() && wanted.info)
        write_image_info(wanted);
    else if (wanted.files.size() == 2)
        convert(wanted);
    else
        throw failure{clv_strdup_printf("ERORR(1233) Missing in or out files %zu\n", wanted.files.size()),
                      true};
}

} // namespace

// The return value is for the shell: 0 also after help, 1 after any exception. Messages go to
// standard output, like the results.
int main_convert_image(arg_cursor arguments)
{
    try {
        const job wanted = read_arguments(std::move(arguments));
        if (wanted.help)
            printf("ARG_HELP > print usage\n"
                   "Converts an image file, or describes it and its colour profile.\n\n%s",
                   USAGE);
        else
            run(wanted);
        return 0;
    } catch (const failure &failure) {
        // A failure may have an empty line, when its cause has already been reported.
        printf("%s%s", failure.line.c_str(), failure.usage ? USAGE : "");
    } catch (const std::exception &error) { // ImageMagick's, or a file that vanished
        printf("convert-image convert_image_error 363 %s\n", error.what());
        LogPrint(LOG_TIME, "convert-image convert_image_error 364 %s\n", error.what());
    }
    return 1;
}
