/*
 * Turns a command line into a tiffassemble_job and runs it, to make one output from the pages of
 * several inputs. read_arguments() fills the job from the options; main_tiffassemble() then looks
 * up the XMP and tag files, puts their contents into the settings that the pages share, and hands
 * the job to tiffassemble(). A wrong option is thrown as usage_error and ends with the usage text,
 * while a later runtime_error ends in the log. The helpers that read option values return a good
 * value or throw, so their callers check nothing.
 */
#include "config/kvn_cfg.h"
#include "foundation/app_signal.h"
#include "foundation/clv_args.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"
#include "foundation/meta.h"
#include "foundation/min_lex.h"
#include "image/tiffassemble.h"
#include "job/page_picture.h"
#include "platform/keep_memory.h"

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstring>
#include <stdexcept>
#include <unistd.h>

namespace
{

// The getopt string in read_arguments() and the table COMPRESSIONS have to be changed together
// with this text.
constexpr const char *USAGE =
    "usage: tiffassemble [options] input... output\n"
    "Each input becomes a page of the output: TIFF, JPEG, PNG, BMP, PNM, or a PDF file with one image.\n"
    "What no option changes stays as it is.\n"
    "\n"
    " -a              append to the output\n"
    " -o offset       take the page at this offset in each input\n"
    " -p contig       samples of a pixel side by side\n"
    " -p separate     samples in planes of their own\n"
    " -s              write strips\n"
    " -t              write tiles\n"
    " -i              go on when pixels cannot be read\n"
    " -b file         subtract this dark image from every page\n"
    " -,=c            accepted, without effect\n"
    " -r rows         rows per strip; -1: one strip\n"
    " -w width        tile width\n"
    " -l length       tile length\n"
    " -f lsb2msb      lowest bit first\n"
    " -f msb2lsb      highest bit first\n"
    " -B, -L          big-endian, little-endian\n"
    " -M, -C          no memory-mapped file, no strip chopping\n"
    " -c none, packbits, lzw[:opts], zip[:opts], jpeg[:opts], jbig, g3[:opts], g4\n"
    "                 compress the pixels so\n"
    "\n"
    "Group 3: 1d, 2d (coding), fill (line ends on whole bytes), such as -c g3:2d:fill\n"
    "JPEG:    quality from 0 to 100, r (colours as they are), such as -c jpeg:r:50\n"
    "LZW and Deflate: predictor, such as -c lzw:2\n"
    "\n"
    " -D folder       capture folder of a job: inputs are names in its folder \"images\"\n"
    " -d folder       its temporary capture folder: \"recover\" and \"info\" are looked up first\n"
    " -X file         XMP packet for every page\n"
    " -I file         settings file with text tags for every page\n"
    " -S file         status file, one line a page\n"
    " -T total        number of pages that it tells; without it there is no status file\n"
    " -u folder, -z text  accepted, without effect\n";

// Tells mistakes on the command line from other failures, so that only they print the usage. With
// an empty text, as for -h, no error message follows it.
struct usage_error : std::runtime_error {
    using std::runtime_error::runtime_error;
};
// Does not return, so one_of() can end with it and number() can go on to use its value.
[[noreturn]] void refuse(const char *what, const std::string &value)
{
    throw usage_error(std::string(what) + " cannot be >" + value + '<');
}

// The text tags that a tag file can set.
struct text_tag {
    const char *key;
    uint32_t tag;
};
// read_texts() looks up each key; one that the file lacks sets no tag.
constexpr text_tag TEXT_TAGS[] = {
    {"TagDocumentName", TIFFTAG_DOCUMENTNAME},
    {"TagImageDescription", TIFFTAG_IMAGEDESCRIPTION},
    {"TagMake", TIFFTAG_MAKE},
    {"TagModel", TIFFTAG_MODEL},
    {"TagSoftware", TIFFTAG_SOFTWARE},
    {"TagDateTime", TIFFTAG_DATETIME},
    {"TagArtist", TIFFTAG_ARTIST},
    {"TagHostComputer", TIFFTAG_HOSTCOMPUTER},
    {"TagCopyright", TIFFTAG_COPYRIGHT},
};

// ---- the value of -c ----

constexpr struct compression {
    const char *name;
    uint16_t number;
    bool has_options; // after colons
} COMPRESSIONS[] = {
    {"none", COMPRESSION_NONE, false},    {"packbits", COMPRESSION_PACKBITS, false},
    {"jpeg", COMPRESSION_JPEG, true},     {"g3", COMPRESSION_CCITTFAX3, true},
    {"g4", COMPRESSION_CCITTFAX4, false}, {"lzw", COMPRESSION_LZW, true},
    {"zip", COMPRESSION_DEFLATE, true},   {"jbig", COMPRESSION_JBIG, true},
};

// Takes the whole text as a number from 0 to most, or throws. strtoul() alone would skip blanks
// and accept a sign, turning -1 into a huge value, so the first character must be a digit. *end
// catches a tail as in 12x, errno a number too big for unsigned long. Base 0 also reads 0x10 as 16
// and 010 as 8.
uint32_t number(const char *what, const std::string &text, uint32_t most, int base = 10)
{
    char *end = nullptr;
    errno = 0;
    const unsigned long value = strtoul(text.c_str(), &end, base);
    if (text.empty() || !isdigit(static_cast<unsigned char>(text[0])) || *end || errno || value > most)
        refuse(what, text);
    return static_cast<uint32_t>(value);
}

// Changes bits in place, one option at a time: 1d and 2d undo each other, so the later one counts,
// and fill is independent of both.
void read_g3_option(const std::string &option, uint32_t &bits)
{
    if (option == "1d")
        bits &= ~uint32_t{GROUP3OPT_2DENCODING};
    else if (option == "2d")
        bits |= GROUP3OPT_2DENCODING;
    else if (option == "fill")
        bits |= GROUP3OPT_FILLBITS;
    else
        refuse("an option of g3", option);
}

void read_compression(const std::string &text, tiff_page_settings &page)
{
    constexpr uint32_t BEST_QUALITY = 100, LAST_PREDICTOR = PREDICTOR_FLOATINGPOINT;
    const std::vector<std::string> options = min_lex_split_str_by_sep(text.c_str(), ':');
    // "lzw:2" is no name in the table, but its first part is, and that row allows options. "g4:2d"
    // matches neither way and is refused.
    auto row = std::ranges::find_if(COMPRESSIONS, [&](const compression &known) {
        return text == known.name || (known.has_options && !options.empty() && options[0] == known.name);
    });
    if (row == std::end(COMPRESSIONS))
        refuse("-c", text);
    page.compression = row->number;

    // Part 0 is the name. The first g3 option creates g3_options, so a bare g3 leaves it as it
    // was. For compressions other than g3 and jpeg each part is a predictor, and the last one
    // counts.
    for (size_t i = 1; i < options.size(); ++i)
        if (page.compression == COMPRESSION_CCITTFAX3)
            read_g3_option(options[i], page.g3_options ? *page.g3_options : page.g3_options.emplace(0));
        else if (page.compression != COMPRESSION_JPEG)
            page.predictor = static_cast<uint16_t>(number("a predictor", options[i], LAST_PREDICTOR));
        else if (options[i] == "r")
            page.jpeg_raw_colours = true;
        else
            page.jpeg_quality = static_cast<uint16_t>(number("a quality", options[i], BEST_QUALITY));
}

// ---- options ----

template <class value>
value one_of(const char *what, const char *text, std::initializer_list<std::pair<const char *, value>> known)
{
    for (const auto &[name, meaning] : known)
        if (strcmp(text, name) == 0)
            return meaning;
    refuse(what, text);
}

uint32_t size(const char *what, const char *text) { return number(what, text, UINT32_MAX); }

// The job, and the names of two files whose contents main_tiffassemble() has yet to put into
// job.page.
struct command {
    tiffassemble_job job;
    std::string xmp_file, tag_file;
};

// Options take effect in their order, so where two touch the same field the later one wins: after
// -w 256 -s, tiled is false.
command read_arguments(int argc, char **argv)
{
    command wanted;
    tiffassemble_job &job = wanted.job;
    tiff_page_settings &page = job.page;
    // getopt keeps its place in this global; without the reset, a second call in one process would
    // go on where the first had stopped.
    optind = 1;
    // The leading plus sign ends the options at the first input: in "a.tif -a b.tif" the -a counts
    // as an input. A colon follows each option that takes a value, the comma included.
    for (int option; (option = getopt(argc, argv, "+,:b:c:f:l:o:z:p:r:u:w:T:S:d:D:X:I:aistBLMCh")) != -1;)
        switch (option) {
        case ',':
            if (*optarg != '=')
                refuse("-,", optarg);
            break;
        case 'a': job.append = true; break;
        case 'b':
            // A second dark image leaves the program on the spot with status 2, without the usage
            // text.
            if (!job.bias.empty()) {
                fputs("Only 1 bias image may be specified\n", stderr);
                LogPrint(0, "tiffassemble: Error(-1) exit\n");
                exit(2);
            }
            job.bias = optarg;
            break;
        case 'c': read_compression(optarg, page); break;
        case 'f':
            page.fill_order = one_of<uint16_t>(
                "-f", optarg, {{"lsb2msb", FILLORDER_LSB2MSB}, {"msb2lsb", FILLORDER_MSB2LSB}});
            break;
        case 'i': page.ignore_read_errors = true; break;
        // A tile size switches tiles on by itself, so -t is not needed with it.
        case 'l':
            page.tiled = true;
            page.tile_length = size("-l", optarg);
            break;
        case 'w':
            page.tiled = true;
            page.tile_width = size("-w", optarg);
            break;
        // Base 0 lets the offset be written in hex, such as 0x1a0.
        case 'o': job.directory_offset = number("-o", optarg, UINT32_MAX, 0); break;
        case 'p':
            page.planes = one_of<uint16_t>(
                "-p", optarg, {{"separate", PLANARCONFIG_SEPARATE}, {"contig", PLANARCONFIG_CONTIG}});
            break;
        case 'r':
            // -1 has to be caught before size(), which refuses a sign.
            page.rows_per_strip =
                strcmp(optarg, "-1") == 0 ? tiff_page_settings::WHOLE_PAGE : size("-r", optarg);
            break;
        case 's': page.tiled = false; break;
        case 't': page.tiled = true; break;
        // The letters add up in the order of the options: -B -M appends "bm".
        case 'B': job.mode += 'b'; break;
        case 'L': job.mode += 'l'; break;
        case 'M': job.mode += 'm'; break;
        case 'C': job.mode += 'c'; break;
        case 'D': job.capture_dir = optarg; break;
        case 'd': job.capture_dir_tmp = optarg; break;
        case 'S': job.status_file = optarg; break;
        // The limit keeps the cast to int from changing the value.
        case 'T': job.total = static_cast<int>(number("-T", optarg, INT_MAX)); break;
        case 'X': wanted.xmp_file = optarg; break;
        case 'I': wanted.tag_file = optarg; break;
        // Both take a value, which has to be consumed here or it would count as the first input.
        case 'u':
        case 'z': break;
        case 'h': throw usage_error("");
        default: throw usage_error("see above"); // getopt has said what
        }
    // A single name would be an input without an output. With "a b c", a and b are the sources and
    // c is the output.
    if (argc - optind < 2)
        throw usage_error(argc == optind ? "No input files given" : "No output file given");
    job.sources.assign(argv + optind, argv + argc - 1);
    job.output = argv[argc - 1];
    return wanted;
}

// ---- the files that all pages share ----

// The file itself, or the one of that name that the job has in its "info" folder. Empty: neither.
std::string find_file(const std::string &name, const std::string &capture_dir_tmp, const char *kind)
{
    // No name means that the option was not given, which is no error.
    if (name.empty()) {
        LogPrint(0, "tiffassemble: no %s file\n", kind);
        return {};
    }
    LogPrint(0, "tiffassemble: check %s file(1) >%s<\n", kind, name.c_str());
    if (clv_exists(name.c_str()))
        return name;
    LogPrint(0, "tiffassemble: INFO(1) no %s file %s\n", kind, name.c_str());
    const std::string path = capture_dir_tmp.empty() ? "" : gen_path({capture_dir_tmp, "info", name});
    if (!path.empty() && clv_exists(path.c_str()))
        return path;
    LogPrint(0, "tiffassemble: INFO(2) no %s file %s\n", kind, path.c_str());
    // With -d a file that is in neither place is only logged, and the pages go without it;
    // otherwise the program ends here.
    if (capture_dir_tmp.empty()) // a job may have none
        throw std::runtime_error("no " + std::string(kind) + " file >" + name + '<');
    return {};
}

// False: the tag file cannot be read.
bool read_texts(const std::string &path, tiff_page_settings &page)
{
    LogPrint(0, "tiffassemble: Open info file: >%s<\n", path.c_str());
    auto file = kvn_cfg_read(path.c_str());
    if (!file) {
        LogPrint(0, "ERROR: Open info file: >%s<\n", path.c_str());
        return false;
    }
    // Created even if no key is found, so an empty set of texts differs from having had no tag
    // file.
    page.texts.emplace();
    for (const text_tag &row : TEXT_TAGS) {
        int result = KVN_CFG_OK;
        std::string text = kvn_cfg_id_get_str(file->root, row.key, nullptr, &result);
        // The result code decides, not the text, so a key with an empty text still sets its tag.
        if (result == KVN_CFG_OK)
            page.texts->emplace(row.tag, std::move(text));
    }
    return true;
}

int main_tiffassemble(int argc, char **argv)
try {
    const std::string version = TIFFGetVersion();
    LogPrint(0, "tiffassemble: entry TIFFVersion >%s<\n", version.c_str());
    command wanted;
    try {
        wanted = read_arguments(argc, argv);
    } catch (const usage_error &error) {
        fputs(USAGE, stderr);
        if (*error.what())
            fprintf(stderr, "\ntiffassemble: ERROR: %s\n", error.what());
        return TIFFASSEMBLE_USAGE;
    }
    tiffassemble_job &job = wanted.job;
    if (std::string path = find_file(wanted.xmp_file, job.capture_dir_tmp, "xmp"); !path.empty()) {
        auto packet = clv_read_file(path.c_str());
        if (!packet) {
            LogPrint(0, "tiffassemble: ERROR: read xmp file >%s<\n", path.c_str());
            return TIFFASSEMBLE_PAGE_FAILED;
        }
        // Without -d a file that is not XMP ends the program; with -d its contents go on to
        // meta_xmp_for() all the same.
        if (!meta_is_xmp(*packet) && job.capture_dir_tmp.empty())
            throw std::runtime_error("no xmp file >" + path + '<');
        job.page.xmp = meta_xmp_for(packet->c_str(), "image/tiff"); // a zero ends it
    }
    if (std::string path = find_file(wanted.tag_file, job.capture_dir_tmp, "tag"); !path.empty())
        if (!read_texts(path, job.page))
            return TIFFASSEMBLE_PAGE_FAILED;
    // For an image and a name, the function asks page_picture_header() with the file of that name
    // in the folder's "info". It holds its own copy of the folder and so does not depend on job.
    if (!job.capture_dir.empty())
        job.header = [folder = job.capture_dir](const std::string &image, const std::string &name) {
            return page_picture_header(image, gen_path({folder, "info", name}));
        };
    return tiffassemble(job);
} catch (const std::runtime_error &error) {
    // A file that find_file() misses without -d ends here. The result is that of a usage error,
    // but the usage is not printed.
    LogPrint(0, "tiffassemble: ERROR: %s\n", error.what());
    return TIFFASSEMBLE_USAGE;
}

} // namespace

int main(int argc, char **argv)
{
    app_clean_on_signal();
    keep_memory();
    // Opened before the arguments are handled, since main_tiffassemble() logs from its first lines
    // on.
    LogOpen(nullptr, LOG_TO_STDOUT, "tiffassemble");
    return run_with_arguments(argc, argv, main_tiffassemble);
}
