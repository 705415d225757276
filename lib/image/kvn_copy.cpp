/*
 * Copies a page file, if asked with an XMP packet put in or an extension added to its name.
 * copy_reader turns the command line into a kvn_copy: arguments first, then the checks of source,
 * directory and extra files, then plan, which relies on them all. The result is a recipe: new
 * first bytes, how many bytes of the source they replace, and bytes to follow it, so the source is
 * read again when the copy is written. Problems are thrown as failure and end in kvn_copy_read,
 * which adds them to the text for the user. main_clv_copy writes through replace_file, while
 * write_new fills a fresh file.
 */
#include "image/kvn_copy.h"

#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_str.h"
#include "foundation/meta.h"
#include "foundation/name_table.h"
#include "image/img_type.h"
#include "image/picture_packet.h"
#include "platform/replace_file.h"
#include "platform/share_with_group.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <memory>
#include <unistd.h>

namespace
{

// FILE_NAME stands in no option table: read_arguments takes it for a word that is the name of the
// source or destination.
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

// Options that take a value, with the words for the message when it is missing. An option without
// a row here reads no value, so the next word would be taken as an argument of its own.
constexpr name_id VALUES[] = {
    {"xmp", XMP},           {"info file", INFO_FILE}, {"xmp file", XMP_FILE}, {"tage file", TAG_FILE},
    {"par file", PAR_FILE},
};

// Used for the message alone. A format without a row, such as JP2, is reported as unknown and
// still copied.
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
    "Copies a page to its destination, with XMP metadata where the format takes it.\n\n"
    "Options:\n"
    "----------------------------------------\n"
    "-xmp meta-data-set\n"
    "-org-ext           - The name gets the extension of what the file really is\n"
    "-xmp-file file     - XMP packet for the copy of a JPEG, PNG or TIFF file\n"
    "-create-dir        - Create the directory of dst-file\n"
    "-par-file file     - Read the rest of the arguments from file\n";

constexpr char HELP_TEXT[] = "print help text";

// Ends the command; its line is told.
struct failure {
    std::string line;
    bool usage = false;
};

[[noreturn]] void wrong_arguments(const std::string &what) { throw failure{"copy-file: " + what, true}; }
[[noreturn]] void fail(const std::string &what) { throw failure{"kvn-copy: ERROR: " + what}; }

bool is_jpeg(int type) { return type == IMG_TYPE_JFIF || type == IMG_TYPE_JFXX || type == IMG_TYPE_JPEG; }

// Good for one read: the plan is moved out at the end. It keeps a reference to the caller's text,
// which must outlive it.
class copy_reader
{
public:
    explicit copy_reader(std::string &said) : said_(said) {}

    kvn_copy read(arg_cursor arguments)
    {
        read_arguments(std::move(arguments));
        if (verbose_)
            say("src-file: >%s<\ndst-file: >%s<\n", copy_.source.c_str(), copy_.destination.c_str());
        check_source();
        check_directory();
        // Must run before plan: it empties the path of a file that is not there, and plan takes an
        // empty path as no packet wanted.
        check_extra_file("xmp", xmp_file_);
        check_extra_file("tifftag", tag_file_);
        plan();
        return std::move(copy_);
    }

private:
    // The format is argument 2 because the hidden `this` counts as the first.
    [[gnu::format(printf, 2, 3)]] void say(const char *format, ...)
    {
        va_list arguments;
        va_start(arguments, format);
        said_ += clv_strdup_vprintf(format, arguments);
        va_end(arguments);
    }

    void read_file_name(const std::string &name);
    void read_arguments(arg_cursor arguments);
    void check_source() const;
    void check_directory() const;
    void check_extra_file(const char *kind, std::string &path);
    void plan();
    void put_packet_in(int type);

    std::string &said_;
    kvn_copy copy_;
    std::string xmp_file_, tag_file_;
    bool create_directory_ = false, append_extension_ = false, verbose_ = false;
};

// The first name becomes the source, the second the destination, a third is an error. An empty
// name must be refused, since an empty source means here that none was given yet.
void copy_reader::read_file_name(const std::string &name)
{
    if (name.empty()) // such as a variable of a script that was never set
        wrong_arguments("ERROR a file without a name");
    const bool is_source = copy_.source.empty();
    if (!is_source && !copy_.destination.empty())
        wrong_arguments("ERROR argument not found");
    (is_source ? copy_.source : copy_.destination) = name;
    say("copy-file: %s file name >%s<\n", is_source ? "src" : "dst", name.c_str());
}

void copy_reader::read_arguments(arg_cursor arguments)
{
    // Two names need at least two words. With fewer, a lone help option is told apart from a
    // mistake.
    if (arguments.left() < 2)
        wrong_arguments(check_argv_str_to_num(arguments, OPTIONS, FILE_NAME) == HELP
                            ? HELP_TEXT
                            : "ERROR missing arguments");
    while (arguments.left()) {
        const int option = check_argv_str_to_num(arguments, OPTIONS, FILE_NAME);
        std::string value;
        // Null for an option that takes no value.
        const char *value_name = trans_id_str(VALUES, option, nullptr);
        if ((value_name || option == FILE_NAME) && argv_get_str(arguments, value) != ARGV_OK)
            wrong_arguments(std::string("ERROR missing ") + value_name + " name");
        switch (option) {
        // Needs no break: wrong_arguments throws, so asking for help also ends the command without
        // a copy.
        case HELP: wrong_arguments(HELP_TEXT);
        case XMP_FILE: xmp_file_ = value; break;
        case TAG_FILE: tag_file_ = value; break;
        case CREATE_DIR: create_directory_ = true; break;
        case ORG_EXT: append_extension_ = true; break;
        case VERBOSE: verbose_ = true; break;
        case PAR_FILE:
            // The file's words replace the cursor, so whatever followed on the command line is
            // dropped. What was read before stays in force.
            if (auto rest = gen_argv_from_file(value.c_str()))
                arguments = arg_cursor(std::move(*rest));
            else
                fail("open par file >" + value + "<: " + strerror(errno));
            break;
        case FILE_NAME: read_file_name(value); break;
        default: break; // the metadata set and the info file are for readers of the command line
        }
    }
    if (copy_.source.empty() || copy_.destination.empty())
        wrong_arguments("ERROR missing src and dst file name");
}

void copy_reader::check_source() const
{
    const std::string file = "src file >" + copy_.source + "<";
    if (!clv_exists(copy_.source.c_str()))
        fail(file + " does not exist");
    if (!(clv_access(copy_.source.c_str()) & CLV_READ))
        fail(file + " no read access");
}

void copy_reader::check_directory() const
{
    const std::filesystem::path path = copy_.destination;
    // A bare name such as page.tif has no parent path; the current directory is checked for it.
    const std::string directory = path.has_parent_path() ? path.parent_path().string() : ".";
    const std::string name = "dst directory >" + directory + "<";
    // Comes before the two checks below, so that they judge the directory just made.
    if (create_directory_ && cre_dir(nullptr, directory.c_str()) != CRE_DIR_OK)
        throw failure{"kvn-copy: ERROR: create " + name};
    if (!clv_is_dir(directory.c_str()))
        fail(name + " does not exist");
    if (!(clv_access(directory.c_str()) & CLV_WRITE))
        fail(name + " no write access");
}

// A file that is not there counts as not given.
void copy_reader::check_extra_file(const char *kind, std::string &path)
{
    const std::string file = std::string(kind) + " file >" + path + "<";
    if (path.empty()) {
        say("kvn-copy: no %s file\n", kind);
    } else if (!clv_exists(path.c_str())) {
        say("kvn-copy: INFO: %s no exist\n", file.c_str());
        path.clear();
    } else if (!(clv_access(path.c_str()) & CLV_READ)) {
        fail(file + " no read access");
    }
}

void copy_reader::plan()
{
    const int type = clv_read_img_format(copy_.source.c_str());
    const char *type_name = trans_id_str(IMAGE_TYPES, type, nullptr);
    say("kvn-copy: %s%s\n", type_name ? "Image type " : "INFO: Type unknown, copy anyway",
        type_name ? type_name : "");
    // Added behind the whole name, even if it has an extension already. A JPEG file that is to get
    // a packet keeps its name as given.
    if (append_extension_ && (!is_jpeg(type) || xmp_file_.empty())) {
        say("kvn-copy: append extension >%s<\n", clv_get_img_ext(type));
        copy_.destination += std::string(".") + clv_get_img_ext(type);
        say("kvn-copy: dst >%s<\n", copy_.destination.c_str());
    }
    // A destination that does not exist yet is the usual case and sets this error, with false as
    // the result. The comparison is of files, not names, so links to the source are found too; it
    // must follow the change of name above.
    std::error_code ignored;
    if (std::filesystem::equivalent(copy_.source, copy_.destination, ignored))
        fail("writing dst file >" + copy_.destination + "< would destroy the src file");
    if (!xmp_file_.empty())
        put_packet_in(type);
}

// ---- the XMP packet of a JPEG file ----

constexpr std::string_view XMP_NAMESPACE("http://ns.adobe.com/xap/1.0/\0", 29);
// The lengths are given because the texts hold zero bytes, at which a plain C string would end.
constexpr std::string_view EXIF("Exif\0\0", 6);
constexpr std::string_view XMP_MORE("http://ns.adobe.com/xmp/extension/\0",
                                    35); // what one segment cannot hold

// An APP1 segment that holds the packet.
std::string xmp_segment(const std::string &packet)
{
    // The length field has two bytes and counts itself: 65535 - 2 - 29 leaves 65504 bytes for the
    // packet.
    constexpr size_t LONGEST = 0xFFFF - 2 - XMP_NAMESPACE.size();
    if (packet.size() > LONGEST)
        fail("xmp file has " + std::to_string(packet.size()) + " bytes, a JPEG file holds " +
             std::to_string(LONGEST));
    // A packet of 1000 bytes gives 1031, which is 0x0407 and is stored as 04 07, high byte first.
    const size_t length = 2 + XMP_NAMESPACE.size() + packet.size();
    std::string segment = "\xFF\xE1";
    segment += static_cast<char>(length >> 8);
    segment += static_cast<char>(length);
    return segment.append(XMP_NAMESPACE) + packet;
}

// The segments of a JPEG file up to its picture, without the packet that it has.
struct jpeg_head {
    // Stands in for the first `size` bytes of the file. The two lengths differ once an old packet
    // has been left out.
    std::string segments;
    int64_t size = 0; // in the file
    size_t place = 0; // of a new packet: after the APP0 segments, else after Exif data, else at the start
};

// Goes from segment to segment until the scan begins or something does not fit. `size` grows only
// by what was read whole, so the rest, odd or cut off, is later copied from the file as it is.
jpeg_head read_jpeg_head(const char *path)
{
    constexpr unsigned char MARKER = 0xFF, APP0 = 0xE0, APP1 = 0xE1, START_OF_SCAN = 0xDA;
    constexpr size_t BEGIN = 4; // marker and length of a segment
    const std::unique_ptr<FILE, int (*)(FILE *)> file(fopen(path, "rbe"), fclose);
    jpeg_head head;
    head.segments.resize(2);
    if (!file || fread(head.segments.data(), 1, 2, file.get()) != 2)
        return {};
    head.size = 2;
    std::string segment(BEGIN, '\0');
    size_t without_app0 = head.segments.size();
    while (fread(segment.data(), 1, BEGIN, file.get()) == BEGIN) {
        const auto byte = [&](size_t at) { return static_cast<unsigned char>(segment[at]); };
        if (byte(0) != MARKER || byte(1) == START_OF_SCAN)
            break;
        // A fill byte: one byte is kept and the file is set back to the next, since four were
        // read. For FF FF E1 the next round begins at the second FF.
        if (byte(1) == MARKER) { // segments may have any number of these before them
            head.segments += segment[0];
            fseeko(file.get(), ++head.size, SEEK_SET);
            continue;
        }
        const size_t size = 2 + static_cast<size_t>(byte(2) << 8 | byte(3));
        // A length below 2 would cut the segment shorter than its own head, and substr(BEGIN)
        // could then throw.
        segment.resize(std::max(size, BEGIN));
        if (fread(&segment[BEGIN], 1, segment.size() - BEGIN, file.get()) != segment.size() - BEGIN)
            break;
        const std::string_view content = std::string_view(segment).substr(BEGIN);
        const size_t at = head.segments.size();
        // The extension segments belong to the old packet, so they go with it.
        const bool is_packet =
            byte(1) == APP1 && (content.starts_with(XMP_NAMESPACE) || content.starts_with(XMP_MORE));
        if (!is_packet)
            head.segments += segment;
        // The place moves on only while APP0 segments follow one another. A first one of 18 bytes
        // sets it to 20; a second that begins at 20 moves it behind itself, a later one after
        // other segments does not.
        if (byte(1) == APP0 && (!head.place || head.place == at))
            head.place = head.segments.size();
        if (content.starts_with(EXIF))
            without_app0 = head.segments.size();
        // Counts a packet that was left out too; that is what keeps it out of the copy.
        head.size += static_cast<int64_t>(segment.size());
        segment.resize(BEGIN);
    }
    // 0 means that there was no APP0 segment. Without Exif data either, this is 2, right behind
    // the start marker.
    if (!head.place)
        head.place = without_app0;
    return head;
}

// Fills head, head_size and tail only when a packet found its place. On the early returns they
// stay empty and 0, which makes a plain copy.
void copy_reader::put_packet_in(int type)
{
    const auto packet = clv_read_file(xmp_file_.c_str());
    if (!packet)
        throw failure{"jpeg_copy: ERROR read xmp file >" + xmp_file_ + "<"};
    if (packet->empty())
        return say("kvn-copy: INFO: empty xmp file, copied without xmp\n");
    const char *const source = copy_.source.c_str();
    std::optional<picture_packet> with_packet;
    if (is_jpeg(type)) {
        jpeg_head head = read_jpeg_head(source);
        // Too long a packet ends the command here, in xmp_segment, rather than giving a copy
        // without it.
        head.segments.insert(head.place, xmp_segment(meta_xmp_for(*packet, "image/jpeg")));
        with_packet = {std::move(head.segments), head.size};
    } else if (type == IMG_TYPE_PNG) {
        with_packet = png_with_packet(source, meta_xmp_for(*packet, "image/png"));
    } else if (type == IMG_TYPE_TIFF || type == IMG_TYPE_TIFF64) {
        with_packet = tiff_with_packet(source, meta_xmp_for(*packet, "image/tiff"));
    }
    // Reached by formats that have no branch above, and by PNG or TIFF files for which no packet
    // could be made.
    if (!with_packet)
        return say("kvn-copy: INFO: no place for xmp, copied without\n");
    copy_.head = std::move(with_packet->head);
    copy_.head_size = with_packet->head_size;
    copy_.tail = std::move(with_packet->tail);
}

} // namespace

// Writes head, the source from head_size on, then tail. Empty parts pass, as fwrite returns 0 for
// them, and a failed copy hands on its own result.
int kvn_copy::write(FILE *out) const
{
    if (fwrite(head.data(), 1, head.size(), out) != head.size())
        return 1;
    const int result = clv_copy_to_stream(source.c_str(), out, head_size);
    return result == 0 && fwrite(tail.data(), 1, tail.size(), out) != tail.size() ? 1 : result;
}

bool kvn_copy::write_new(const std::string &file) const
{
    // O_EXCL would refuse a file that is still there.
    unlink(file.c_str()); // from a run that was cut off
    std::unique_ptr<FILE, int (*)(FILE *)> out(make_stream(file, O_EXCL), fclose);
    if (out && write(out.get()) == 0 && fflush(out.get()) == 0) {
        // Starts the writing to disk without waiting for it; a length of 0 means up to the end.
        // The fflush above must come first, as this sees only what has left the stream's buffer.
        sync_file_range(fileno(out.get()), 0, 0, SYNC_FILE_RANGE_WRITE); // while the next one is written
        // Closing can report a late write error, so its result counts. release keeps the pointer
        // from closing the stream again.
        if (fclose(out.release()) == 0)
            return true;
    }
    // unlink may change errno, which is to tell why the writing failed.
    const int error = errno;
    unlink(file.c_str());
    errno = error;
    return false;
}

std::optional<kvn_copy> kvn_copy_read(arg_cursor arguments, std::string &said)
{
    try {
        return copy_reader(said).read(std::move(arguments));
    } catch (const failure &failure) {
        // Added behind the messages collected so far, so the caller sees how far it got.
        // Exceptions of other types pass through.
        said += failure.line + '\n' + (failure.usage ? USAGE : "");
        return {};
    }
}

int main_clv_copy(arg_cursor arguments)
{
    std::string said;
    const auto copy = kvn_copy_read(std::move(arguments), said);
    fputs(said.c_str(), stdout);
    if (!copy)
        return 1;
    // The writer's result tells replace_file whether the copy is complete.
    const replace_result result =
        replace_file(copy->destination.c_str(), [&copy](FILE *out) { return copy->write(out); });
    if (result == REPLACE_OK) {
        printf("kvn-copy: READY\n");
        return 0;
    }
    // errno must still be that of replace_file, so no call that could change it belongs in
    // between.
    printf("kvn-copy: ERROR %s >%s< to >%s<: %s\n", result == REPLACE_NOT_WRITTEN ? "copy" : "open",
           copy->source.c_str(), copy->destination.c_str(), strerror(errno));
    return 1;
}
