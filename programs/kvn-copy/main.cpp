#include "foundation/app_signal.h"
#include "foundation/clv_args.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "image/img_type.h"
#include "platform/replace_file.h"

#include <cerrno>
#include <cstring>
#include <filesystem>

// Copies one page to its destination, a JPEG file perhaps with an XMP packet put in.

namespace
{

enum option { FILE_NAME, HELP, XMP, INFO_FILE, XMP_FILE, TAG_FILE, CREATE_DIR, PAR_FILE, ORG_EXT, VERBOSE };

constexpr name_id OPTIONS[] = {
    {"-xmp", XMP},
    {"-info-file", INFO_FILE},
    {"-xmp-file", XMP_FILE},
    {"-tag-file", TAG_FILE},
    {"-create-dir", CREATE_DIR},
    {"-par-file", PAR_FILE},
    {"-org-ext", ORG_EXT},
    {"-v", VERBOSE},
    {"-verbose", VERBOSE},
    {"-help", HELP},
    {"/h", HELP},
    {"-h", HELP},
};

constexpr name_id VALUES[] = {
    {"xmp", XMP},           {"info file", INFO_FILE}, {"xmp file", XMP_FILE}, {"tage file", TAG_FILE},
    {"par file", PAR_FILE},
};

constexpr name_id IMAGE_TYPES[] = {
    {"pnm p1", IMG_TYPE_PNM_P1},
    {"pnm p2", IMG_TYPE_PNM_P2},
    {"pnm p3", IMG_TYPE_PNM_P3},
    {"pnm p4", IMG_TYPE_PNM_P4},
    {"pnm p5", IMG_TYPE_PNM_P5},
    {"pnm p6", IMG_TYPE_PNM_P6},
    {"pnm test", IMG_TYPE_PNM_TEST},
    {"jfif jfxx jpeg", IMG_TYPE_JFIF},
    {"jfif jfxx jpeg", IMG_TYPE_JFXX},
    {"jfif jfxx jpeg", IMG_TYPE_JPEG},
    {"tiff", IMG_TYPE_TIFF},
    {"tiff", IMG_TYPE_TIFF64},
    {"bmp", IMG_TYPE_BMP},
    {"png", IMG_TYPE_PNG},
    {"pdf", IMG_TYPE_PDF},
};

constexpr const char *USAGE =
    "Usage:\n"
    "----------------------------------------\n"
    "kvn-copy [options] src-file dst-file\n\n"
    "Options:\n"
    "----------------------------------------\n"
    "-xmp meta-data-set\n"
    "-org-ext           - Das format des images wird ermittelt und die enstprechenden file extension wird "
    "gesetzt\n"
    "-xmp-file file     - XMP packet for the copy of a JPEG file\n"
    "-create-dir        - Create the directory of dst-file\n"
    "-par-file file     - Read the rest of the arguments from file\n";

struct job {
    std::string source, destination, xmp_file, tag_file;
    bool create_directory = false, append_extension = false, verbose = false;
};

// Ends the program after its line was printed.
struct failure {
    std::string line;
    bool usage = false;
};

[[noreturn]] void wrong_arguments(const std::string &what) { throw failure{"copy-file: " + what, true}; }
[[noreturn]] void fail(const std::string &what) { throw failure{"kvn-copy: ERROR: " + what}; }

void read_file_name(const std::string &name, job &wanted)
{
    const bool is_source = wanted.source.empty();
    if (!is_source && !wanted.destination.empty())
        wrong_arguments("ERROR argument not found");
    (is_source ? wanted.source : wanted.destination) = name;
    printf("copy-file: %s file name >%s<\n", is_source ? "src" : "dst", name.c_str());
}

job read_arguments(arg_cursor arguments)
{
    job wanted;
    if (arguments.left() < 2)
        wrong_arguments("ERROR missing arguments");
    while (arguments.left()) {
        const int option = check_argv_str_to_num(arguments, OPTIONS, FILE_NAME);
        std::string value;
        const char *value_name = trans_id_str(VALUES, option, nullptr);
        if ((value_name || option == FILE_NAME) && argv_get_str(arguments, value) != ARGV_OK)
            wrong_arguments(std::string("ERROR missing ") + value_name + " name");
        switch (option) {
        case HELP: wrong_arguments("print help text");
        case XMP_FILE: wanted.xmp_file = value; break;
        case TAG_FILE: wanted.tag_file = value; break;
        case CREATE_DIR: wanted.create_directory = true; break;
        case ORG_EXT: wanted.append_extension = true; break;
        case VERBOSE: wanted.verbose = true; break;
        case PAR_FILE:
            if (auto rest = gen_argv_from_file(value.c_str()))
                arguments = arg_cursor(std::move(*rest));
            else
                fail("open par file >" + value + "<: " + strerror(errno));
            break;
        case FILE_NAME: read_file_name(value, wanted); break;
        default: break; // the metadata set and the info file are for readers of the command line
        }
    }
    if (wanted.source.empty() || wanted.destination.empty())
        wrong_arguments("ERROR missing src and dst file name");
    return wanted;
}

void check_source(const job &wanted)
{
    const std::string file = "src file >" + wanted.source + "<";
    if (!clv_exists(wanted.source.c_str()))
        fail(file + " does not exist");
    if (!(clv_access(wanted.source.c_str()) & CLV_READ))
        fail(file + " no read access");
}

void check_directory(const job &wanted)
{
    const std::string directory = clv_split_path_file(wanted.destination).directory;
    const std::string name = "dst directory >" + directory + "<";
    if (wanted.create_directory && cre_dir(nullptr, directory.c_str()) != CRE_DIR_OK)
        throw failure{"kvn-copy: ERROR: create " + name};
    if (!clv_is_dir(directory.c_str()))
        fail(name + " does not exist");
    if (!(clv_access(directory.c_str()) & CLV_WRITE))
        fail(name + " no write access");
}

// A file that is not there counts as not given.
void check_extra_file(const char *kind, std::string &path)
{
    const std::string file = std::string(kind) + " file >" + path + "<";
    if (path.empty()) {
        printf("kvn-copy: no %s file\n", kind);
    } else if (!clv_exists(path.c_str())) {
        printf("kvn-copy: INFO: %s no exist\n", file.c_str());
        path.clear();
    } else if (!(clv_access(path.c_str()) & CLV_READ)) {
        fail(file + " no read access");
    }
}

// The place in a JPEG file right after its APP0 segment, and the one that may extend it. 0: it has none.
int64_t end_of_app0(const char *path)
{
    constexpr unsigned char MARKER = 0xFF, APP0 = 0xE0, START_OF_SCAN = 0xDA;
    const std::unique_ptr<FILE, int (*)(FILE *)> file(fopen(path, "rbe"), fclose);
    int64_t end = 0, at = 2;
    unsigned char head[4]; // marker and length of a segment
    while (file && fseeko(file.get(), at, SEEK_SET) == 0 && fread(head, 1, sizeof head, file.get()) == 4 &&
           head[0] == MARKER && head[1] != START_OF_SCAN) {
        if (head[1] == MARKER) { // segments may have any number of these before them
            ++at;
            continue;
        }
        at += 2 + (head[2] << 8 | head[3]);
        if (head[1] == APP0)
            end = at;
        else if (end)
            break;
    }
    return end;
}

// An APP1 segment that holds the packet.
std::string xmp_segment(const std::string &packet)
{
    constexpr std::string_view NAMESPACE("http://ns.adobe.com/xap/1.0/\0", 29);
    constexpr size_t LONGEST = 0xFFFF - 2 - NAMESPACE.size();
    if (packet.size() > LONGEST)
        fail("xmp file has " + std::to_string(packet.size()) + " bytes, a JPEG file holds " +
             std::to_string(LONGEST));
    const size_t length = 2 + NAMESPACE.size() + packet.size();
    std::string segment = "\xFF\xE1";
    segment += static_cast<char>(length >> 8);
    segment += static_cast<char>(length);
    return segment.append(NAMESPACE) + packet;
}

// As clv_copy_file.
int copy_with_xmp(const job &wanted)
{
    const char *source = wanted.source.c_str();
    const auto packet = clv_read_file(wanted.xmp_file.c_str());
    if (!packet)
        throw failure{"jpeg_copy: ERROR read xmp file >" + wanted.xmp_file + "<"};
    const int64_t place = end_of_app0(source);
    if (!place || packet->empty()) {
        printf("kvn-copy: INFO: %s, copied without xmp\n", place ? "empty xmp file" : "no APP0 segment");
        return clv_copy_file(source, wanted.destination.c_str());
    }
    const auto begin = clv_read_file(source, 0, place);
    if (!begin || begin->size() != static_cast<size_t>(place))
        return 1;
    const std::string text = *begin + xmp_segment(*packet);
    const replace_result result = replace_file(wanted.destination.c_str(), [&](FILE *out) {
        return fwrite(text.data(), 1, text.size(), out) == text.size()
                   ? clv_copy_to_stream(source, out, place)
                   : 1;
    });
    return result == REPLACE_OK ? 0 : result == REPLACE_NOT_WRITTEN ? 1 : -1;
}

void copy(job wanted)
{
    const int type = clv_read_img_format(wanted.source.c_str());
    const char *type_name = trans_id_str(IMAGE_TYPES, type, nullptr);
    printf("kvn-copy: %s%s\n", type_name ? "Image type " : "INFO: Type unknown, copy anyway",
           type_name ? type_name : "");
    const bool is_jpeg = type == IMG_TYPE_JFIF || type == IMG_TYPE_JFXX || type == IMG_TYPE_JPEG;
    const bool with_xmp = is_jpeg && !wanted.xmp_file.empty();
    if (wanted.append_extension && !with_xmp) {
        printf("kvn-copy: append extension >%s<\n", clv_get_img_ext(type));
        wanted.destination += std::string(".") + clv_get_img_ext(type);
        printf("kvn-copy: dst >%s<\n", wanted.destination.c_str());
    }
    std::error_code ignored;
    if (std::filesystem::equivalent(wanted.source, wanted.destination, ignored))
        fail("writing dst file >" + wanted.destination + "< would destroy the src file");

    const int result =
        with_xmp ? copy_with_xmp(wanted) : clv_copy_file(wanted.source.c_str(), wanted.destination.c_str());
    if (result != 0)
        throw failure{clv_strdup_printf("kvn-copy: ERROR %s >%s< to >%s<: %s", result < 0 ? "open" : "copy",
                                        wanted.source.c_str(), wanted.destination.c_str(), strerror(errno))};
    printf("kvn-copy: READY\n");
}

} // namespace

int main(int argc, char **argv)
{
    app_clean_on_signal();
    try {
        job wanted = read_arguments(arg_cursor(argc, argv));
        if (wanted.verbose)
            printf("src-file: >%s<\ndst-file: >%s<\n", wanted.source.c_str(), wanted.destination.c_str());
        check_source(wanted);
        check_directory(wanted);
        check_extra_file("xmp", wanted.xmp_file);
        check_extra_file("tifftag", wanted.tag_file);
        copy(std::move(wanted));
        return 0;
    } catch (const failure &failure) {
        printf("%s\n%s", failure.line.c_str(), failure.usage ? USAGE : "");
        return 1;
    }
}
