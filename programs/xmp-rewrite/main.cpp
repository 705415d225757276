/*
 * Turns the command line into a job and carries it out on one PDF document. read_arguments
 * collects the wishes, and rewrite locks the file, finds the old packet, lets plan work out the
 * new texts and writes them only once they are known to fit. Every refusal along the way is thrown
 * as finished; main catches it, prints its line and returns its code. The order in rewrite
 * matters: lock, checks, plan, the part behind the end, the packet, and last the version.
 */
#include "foundation/app_signal.h"
#include "foundation/clv_args.h"
#include "foundation/clv_file.h"
#include "foundation/meta.h"
#include "foundation/name_table.h"
#include "image/pdf_info.h"
#include "platform/descriptor.h"
#include "platform/file_lock.h"
#include "xmp_packet.h"

#include <cstring>
#include <fcntl.h>

// Replaces the XMP packet inside a PDF document. Nothing else in the file moves, so that the new packet has
// to fit into the old one. What the document says of itself elsewhere is changed behind its end.

namespace
{

// OTHER is the fallback for a word that OPTIONS lacks, and ends in the default branch of
// read_arguments.
enum option { OTHER, HELP, TEST, CHECK, TEST_DATA, PATCH, PDF_FILE, XMP_FILE, VERSION_1_7, FIRMWARE };

// Options that set a value of the packet are missing here on purpose: xmp_packet::has_option knows
// them, so a new one belongs in its table.
constexpr name_id OPTIONS[] = {
    {"-?", HELP},
    {"-h", HELP},
    {"-help", HELP},
    {"-test", TEST},
    {"-check", CHECK},
    {"-test-data", TEST_DATA},
    {"-patch", PATCH},
    {"-pdf-file", PDF_FILE},
    {"-xmp-file", XMP_FILE},
    {"-v-1-7", VERSION_1_7},
    {"-fw-version", FIRMWARE},
};

// These are the exit status of the process, so a new number would change what callers see. Too
// long and not written have two codes each: 6 and 7 when the packet came from options alone, 9 and
// 10 with -xmp-file.
enum exit_code {
    DONE = 0,
    WRONG_ARGUMENTS = 1,
    NO_PDF = 2, // cannot be opened, or changed, or is something else
    NO_START_MARKER = 4,
    NO_END_MARKER = 5,
    PACKET_TOO_LONG = 6,
    PACKET_NOT_WRITTEN = 7,
    NO_XMP_FILE = 8,
    XMP_FILE_TOO_LONG = 9,
    XMP_FILE_NOT_WRITTEN = 10,
};

constexpr const char *USAGE =
    R"(Changes the metadata of a PDF document. What is not named stays; an empty text takes it out.

xmp-rewrite --cmd-line-file file - read option from file.
xmp-rewrite [-patch yes|no] -pdf-file file -xmp-file file
xmp-rewrite [-patch yes|no] -pdf-file file options

options:
  -patch         yes|no      - no: the metadata stays
  -pdf-file      file        - PDF file
  -xmp-file      file        - XMP packet that takes the place of the document's

  -title         string      - Document title
  -author        string
  -description   string
  -subject       string
  -rights        string
  -webstatement  string
  -keywords      string
  -copyright     string      - Terms of use
  -creator       string      - Program that made the pages; without -author, the author
  -mac           string      - New document id that ends in it
  -producer      string      - Program that made the document
  -marked        True|False  - Protected by copyright
  -devicename    string      - Scanner, in place of -creator
  -fw-version    string      - Accepted, without effect
  -v-1-7         yes|no      - Say that the file is PDF 1.7
)";

// An empty xmp_file means that the document's own packet is the one to be changed.
struct job {
    std::string pdf_file, xmp_file;
    xmp_packet packet;
    bool patch = true, version_1_7 = false, test = false;
};

// Ends the program; its line was not printed yet.
struct finished {
    // DONE occurs as well: -check ends this way, with the packet as its line.
    exit_code code;
    std::string line;
};

// It throws and never returns, so the HELP case needs no break.
[[noreturn]] void usage(const std::string &error = "")
{
    throw finished{WRONG_ARGUMENTS, error + "xmp-rewrite usage\n" + USAGE};
}

// Options take effect in their order. -test-data sets every value of the packet, so it overrides
// those before it and is overridden by those behind it.
job read_arguments(arg_cursor arguments)
{
    job wanted;
    auto value = [&] {
        std::string text;
        if (argv_get_str(arguments, text) != ARGV_OK)
            usage("xmp-rewrite: ERROR: " + arguments.last + " without a value\n");
        return text;
    };
    auto is_yes = [&] {
        const std::string text = value();
        if (text != "yes" && text != "no")
            usage("xmp-rewrite: ERROR: " + arguments.last + " takes yes or no, not >" + text + "<\n");
        return text == "yes";
    };
    while (arguments.left()) {
        const int option = check_argv_str_to_num(arguments, OPTIONS, OTHER);
        // These options are not in OPTIONS, so the cursor has to be moved past the name here
        // before the value is read; the cases below do without that step.
        if (xmp_packet::has_option(arguments.last)) {
            ++arguments.next;
            wanted.packet.set(arguments.last, value());
            continue;
        }
        switch (option) {
        case HELP: usage();
        case TEST: wanted.test = true; break;
        // Starts from no packet at all and ends at once, so that no document is needed and later
        // options are not read.
        case CHECK: wanted.packet.set_test_values(); throw finished{DONE, wanted.packet.change("")};
        case TEST_DATA: wanted.packet.set_test_values(); break;
        case PDF_FILE: wanted.pdf_file = value(); break;
        case XMP_FILE: wanted.xmp_file = value(); break;
        case PATCH:
            wanted.patch = is_yes();
            if (!wanted.patch)
                printf("xmp-rewrite: patch off\n");
            break;
        case VERSION_1_7:
            wanted.version_1_7 = is_yes();
            printf("xmp-rewrite: patch to 1.7 -> %s\n", wanted.version_1_7 ? "yes" : "no");
            break;
        // The value still has to be taken off the line, or the loop would read it as the next
        // option.
        case FIRMWARE: value(); break;
        default: usage("Option Not Found >" + arguments.last + "<\n");
        }
    }
    return wanted;
}

// Where the text next begins, from `start` on; -1: nowhere.
int64_t file_find_string(int file, int64_t start, std::string_view text)
{
    std::string block(1 << 20, '\0');
    for (;;) {
        const ssize_t size = pread(file, block.data(), block.size(), start);
        // Fewer bytes than the text has cannot hold it. The cast keeps the comparison signed, so
        // that a failed read, -1, ends the search here too.
        if (size < static_cast<ssize_t>(text.size()))
            return -1;
        const size_t found = std::string_view(block.data(), static_cast<size_t>(size)).find(text);
        if (found != std::string::npos)
            return start + static_cast<int64_t>(found);
        // The last bytes are read again, one fewer than the text has, to find it across the border
        // of two blocks. For the 10 bytes of "/ByteRange" a full block of 1048576 moves the start
        // by 1048567.
        start += size - static_cast<ssize_t>(text.size()) + 1;
    }
}

bool file_has(int file, int64_t at, std::string_view text)
{
    // A file that ends too early gives a short read, which counts as a different text.
    std::string there(text.size(), '\0');
    return pread(file, there.data(), there.size(), at) == static_cast<ssize_t>(text.size()) && there == text;
}

bool write_at(int file, int64_t at, std::string_view text)
{
    while (!text.empty()) { // a disk that gets full takes a part, and tells why at the next one
        const ssize_t size = pwrite(file, text.data(), text.size(), at);
        if (size <= 0)
            return false;
        text.remove_prefix(static_cast<size_t>(size));
        at += size;
    }
    // Success means that the bytes are on the disk, not just handed over. That is what makes the
    // order of the two writes in rewrite hold even if the machine stops between them.
    return fsync(file) == 0;
}

// All of it or nothing: a part would hide the whole document.
bool append(int file, std::string_view text)
{
    // The old length is kept to cut the file back to it when a write or its fsync fails. An empty
    // text counts as written.
    const off_t end = lseek(file, 0, SEEK_END);
    if (text.empty() || write_at(file, end, text))
        return true;
    if (ftruncate(file, end) != 0)
        printf("xmp-rewrite: ERROR: the end of the document is damaged\n");
    return false;
}

// The size of text is the room for a new packet, since the end marker behind it stays where it is.
struct place {
    int64_t start;
    std::string text;
};

// The document's packet, up to its end marker.
place find_packet(int pdf, const std::string &path)
{
    const pdf_metadata metadata = pdf_metadata_of(path);
    std::string text(metadata.size, '\0');
    // A failed read leaves an empty text, so that the search below ends with NO_START_MARKER.
    text.resize(
        static_cast<size_t>(std::max<ssize_t>(0, pread(pdf, text.data(), text.size(), metadata.start))));
    // Prints the offset in the file but returns the one in text: with metadata at 5000 and a
    // marker 12 bytes into it, 5012 is printed and 12 returned. A missing marker prints -1.
    const auto find = [&](const char *told, std::string_view marker, size_t from) {
        const size_t at = text.find(marker, from);
        const int64_t place = at == text.npos ? -1 : metadata.start + static_cast<int64_t>(at);
        printf("xmp-rewrite-pdf: %s = %lld\n", told, static_cast<long long>(place));
        return at;
    };
    const size_t start = find("Pos(start)", "<?xpacket begin", 0);
    if (start == text.npos)
        throw finished{NO_START_MARKER, "file-find-str: start marker not found >" + path + "<\n"};
    // Searching from the start marker on passes over an earlier end marker and keeps end - start
    // from going below zero.
    const size_t end = find("Pos(end)  ", "<?xpacket end", start);
    if (end == text.npos)
        throw finished{NO_END_MARKER, "file-find-str: end marker not found >" + path + "<\n"};
    printf("xmp-rewrite-pdf: size       = %zu\n", end - start);
    return {metadata.start + static_cast<int64_t>(start), text.substr(start, end - start)};
}

std::string read_xmp_file(const std::string &path)
{
    auto text = clv_read_file(path.c_str());
    if (!text)
        throw finished{NO_XMP_FILE, "file-find-str: unable to open file >" + path + "<\n"};
    if (!meta_is_xmp(*text))
        throw finished{NO_XMP_FILE, "file-find-str: no xmp file >" + path + "<\n"};
    // The document's end marker stays: with a second one the next packet would find less room.
    text->resize(std::min(text->size(), text->rfind("<?xpacket end")));
    // This counts without the end marker. Where the file has none, rfind gave npos and min kept
    // the whole text.
    printf("xmp-rewrite-pdf: len        = %zu\n", text->size());
    return *text;
}

struct change {
    std::string packet, behind; // the new packet, and what follows the document's end
};

// Works out both texts before anything is written. The packet comes from the file or the document,
// and the options are then applied on top of it.
change plan(const job &wanted, int pdf, const std::string &old)
{
    const bool from_file = !wanted.xmp_file.empty();
    std::string packet = from_file ? read_xmp_file(wanted.xmp_file) : old;
    // Without values the packet must not go through change, which would put an empty one in place
    // of a packet that lacks the closing RDF tag.
    if (wanted.packet.has_values())
        packet = wanted.packet.change(std::move(packet));
    std::map<std::string, std::string> entries = wanted.packet.info();
    // emplace leaves existing entries alone, so an option wins over the file. That includes an
    // empty one: after -title "" the Title of the file does not come back.
    for (const meta_item &item : from_file ? meta_info_of(packet) : std::vector<meta_item>())
        entries.emplace(item.name, item.value);
    const std::optional<std::string> info = pdf_info_update(wanted.pdf_file, entries);
    if (!info)
        printf("xmp-rewrite: WARNING: some viewers still show the older metadata\n");
    // In a document of PDF/A both say the same, also when it was made, and nothing else makes one of it.
    const bool differs = !info || (from_file && file_find_string(pdf, 0, "/Info") >= 0);
    // The last argument is true only if the old packet names pdfaid:part and the two places agree.
    // With -xmp-file, a "/Info" anywhere in the document is enough to make it false.
    packet = meta_xmp_for(packet, "application/pdf", old.find("pdfaid:part") != old.npos && !differs);
    // Blanks that filled up the room in an earlier run must not count as length. With 4000 bytes
    // of room and 3000 of text, 200 more still fit; with the filling they would make 4200.
    packet.resize(packet.find_last_not_of(" \t\r\n") + 1);
    return {packet, info.value_or("")};
}

void rewrite(const job &wanted)
{
    const bool from_file = !wanted.xmp_file.empty();
    const descriptor pdf(open(wanted.pdf_file.c_str(), O_RDWR | O_CLOEXEC));
    if (pdf.fd < 0)
        throw finished{NO_PDF, "file-find-str: unable to open file >" + wanted.pdf_file + "<\n"};
    file_lock_wait(pdf.fd); // two that add to its end at once would spoil it
    // Reading starts only behind the lock, so that offsets found from here on still hold at the
    // time of writing for all who take the same lock.
    if (!file_has(pdf.fd, 0, "%PDF-"))
        throw finished{NO_PDF, "file-find-str: no PDF file >" + wanted.pdf_file + "<\n"};
    // This stands before both kinds of change, so a signed document is refused for -v-1-7 alone as
    // well.
    if (file_find_string(pdf.fd, 0, "/ByteRange") >= 0)
        throw finished{NO_PDF,
                       "xmp-rewrite: ERROR: a change would end the signature of >" + wanted.pdf_file + "<\n"};
    // Throwing here keeps a failed step from being followed by the next. A failure of -v-1-7 alone
    // is reported as PACKET_NOT_WRITTEN.
    auto must = [&](bool be_written) {
        if (!be_written)
            throw finished{from_file ? XMP_FILE_NOT_WRITTEN : PACKET_NOT_WRITTEN,
                           std::string("file-find-str: error write patch ") + strerror(errno) + "\n"};
    };
    // With -patch no the values and the file are ignored, but the version below is still changed.
    if (wanted.patch && (from_file || wanted.packet.has_values())) {
        const place old = find_packet(pdf.fd, wanted.pdf_file);
        auto [packet, behind] = plan(wanted, pdf.fd, old.text);
        const size_t length = packet.size();
        // Nothing has been written yet, so a refusal leaves the document as it was. A packet of
        // exactly the old size fits.
        if (length > old.text.size())
            throw finished{from_file ? XMP_FILE_TOO_LONG : PACKET_TOO_LONG,
                           "file-find-str: error xmp file to big\n"};
        packet.resize(old.text.size(), ' '); // nothing of the old packet stays
        app_stop_on_signal();                // between the two the document would say both
        // The end goes first because append can take its part back: if it fails, the old packet is
        // still in place. An overwritten packet could not be restored that way.
        must(append(pdf.fd, behind));
        must(write_at(pdf.fd, old.start, packet));
        printf("xmp-rewrite-pdf: written    = %zu\n", length);
    }
    // Offset 5 is right behind "%PDF-", which was checked above, so "%PDF-1.4" becomes "%PDF-1.7"
    // and no byte moves.
    if (wanted.version_1_7)
        must(write_at(pdf.fd, 5, "1.7"));
}

// The option is recognised only as the first word. The words of the file then take the place of
// the whole command line, and what follows the file name is not read.
arg_cursor read_command_line(int argc, char **argv)
{
    arg_cursor arguments(argc, argv);
    if (strcmp(arguments.peek(), "--cmd-line-file") != 0)
        return arguments;
    ++arguments.next;
    const std::string file = arguments.peek();
    printf("xmp-rewrite: InputFile >%s<\n", file.c_str());
    auto words = gen_argv_from_file(file.c_str());
    if (!words)
        throw finished{WRONG_ARGUMENTS, "xmp-rewrite: ERROR: open InputFile >" + file + "<\n"};
    return arg_cursor(std::move(*words));
}

} // namespace

int main(int argc, char **argv)
{
    exit_code code = DONE;
    // Set once the arguments are accepted, so that usage errors, -check and -test print no line
    // with the exit code.
    bool rewriting = false;
    try {
        const job wanted = read_arguments(read_command_line(argc, argv));
        if (wanted.test)
            return DONE;
        if (wanted.pdf_file.empty())
            usage("xmp-rewrite: ERROR: no -pdf-file\n");
        // -patch no by itself passes: rewrite then opens and checks the document and changes
        // nothing.
        if (wanted.patch && !wanted.packet.has_values() && wanted.xmp_file.empty() && !wanted.version_1_7)
            usage("xmp-rewrite: ERROR: nothing to change\n");
        rewriting = true;
        rewrite(wanted);
    } catch (const finished &end) {
        fputs(end.line.c_str(), stdout);
        code = end.code;
    }
    if (rewriting)
        printf("xmp-rewrite exit code %d\n", code);
    return code;
}
