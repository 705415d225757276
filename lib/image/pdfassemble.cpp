/*
 * Writes a PDF document of one image a page to a FILE in a single pass, without going back. The
 * calls come in order: pdfassemble_start(), then for each page pdfassemble_new_page(), its data,
 * and pdfassemble_page_end() or pdfassemble_page_drop(), at last pdfassemble_finish(); expect()
 * throws when the state does not fit. pdf_objects counts the bytes and notes where objects begin,
 * for the table at the end. What is not known early comes later under a number fixed beforehand:
 * an image's length after its data, the page tree and catalog in pdfassemble_finish().
 */
#include "image/pdfassemble.h"

#include "foundation/checksum.h"
#include "foundation/clv_file.h"
#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "foundation/meta_data.h"
#include "image/icc_profile.h"

#include <algorithm>
#include <cerrno>
#include <cinttypes>
#include <cstdarg>
#include <cstring>
#include <iterator>
#include <map>
#include <utility>
#include <vector>

namespace
{

// The objects of every document come first, then six a page.
enum document_object : unsigned {
    CATALOG = 1,
    OUTLINES,
    STRUCT_TREE,
    MARK_INFO,
    PAGE_TREE,
    INFO,
    METADATA,
    // Numbers 8 and 9 stay unused, and pdf_objects::finish() lists them as free. FIRST_PAGE is
    // thus 12.
    SRGB_PROFILE = 10,
    OUTPUT_INTENTS,
    FIRST_PAGE,
    MOST_OBJECTS = 8'388'607 // that viewers accept
};
// Added to the first number of a page. One that starts at 12 has its PAGE object at 14 and its
// IMAGE_LENGTH at 17. PAGE_OBJECTS is the count of the others and has to stay last.
enum page_object : unsigned { CONTENT, COLOUR_SPACE, PAGE, RESOURCES, IMAGE, IMAGE_LENGTH, PAGE_OBJECTS };

// The table of objects has ten digits for a place in the file. Image data ends earlier, so that a document
// that has grown too long can still be finished without its last page.
constexpr uint64_t LAST_OFFSET = 9'999'999'999, LAST_IMAGE_BYTE = LAST_OFFSET - (64 << 20);

constexpr unsigned SMALLEST_PAGE = 3, LARGEST_PAGE = 14'400; // sides in points that viewers accept

// No list in a document has more than 8191 members. The page tree holds so many pages itself, and all others
// in branches of as many.
constexpr size_t PAGES_OF_BRANCH = 4096;

// `number` is what pdf_page::colour is compared with, and `bits` serves when the page names no
// depth itself.
constexpr struct colour_kind {
    int number;
    pdf_colour colour;
    char proc_set;
    int bits, samples;
} COLOURS[] = {
    {1, PDF_RGB, 'C', 8, 3},     {2, PDF_BILEVEL, 'B', 1, 1}, {3, PDF_BILEVEL, 'B', 1, 1},
    {6, PDF_PALETTE, 'I', 8, 1}, {8, PDF_BILEVEL, 'B', 1, 1}, {9, PDF_RGB, 'C', 8, 3},
    {10, PDF_SRGB, 'C', 8, 3},   {0, PDF_GREY, 'B', 8, 1}, // the last one serves every other number
};

// Indexed by pdf_page::filter, so the order has to follow those constants; coding() adds "Decode".
// The last one is Flate again, with a predictor.
constexpr const char *FILTERS[] = {"", "CCITTFax", "LZW", "Flate", "DCT", "RunLength", "Flate"};

// The file as PDF sees it: numbered objects, and a table at its end that tells where each begins.
class pdf_objects
{
public:
    explicit pdf_objects(FILE *out) : out_(out) {}

    uint64_t size() const { return size_; }

    // All output passes here, which keeps size_ equal to the place in the file. Bytes that
    // somebody else wrote to the same FILE would shift the offsets in the table.
    void put(const void *data, size_t size)
    {
        if (fwrite(data, 1, size, out_) != size || ferror(out_))
            write_error();
        size_ += size;
    }
    void put(std::string_view text) { put(text.data(), text.size()); }
    [[gnu::format(printf, 2, 3)]] void print(const char *format, ...)
    {
        va_list arguments;
        va_start(arguments, format);
        put(clv_strdup_vprintf(format, arguments));
        va_end(arguments);
    }

    // Notes the place before the object's first byte. Numbers may come in any sequence: the list
    // grows to the highest, and gaps hold 0.
    void begin(unsigned number)
    {
        if (size_ > LAST_OFFSET)
            throw pdfassemble_error("PDFASSEMBLE: the document is too long for PDF");
        offsets_.resize(std::max<size_t>(offsets_.size(), number + 1));
        offsets_[number] = size_;
        print("%u 0 obj\r\n", number);
    }
    [[gnu::format(printf, 3, 4)]] void object(unsigned number, const char *format, ...)
    {
        begin(number);
        va_list arguments;
        va_start(arguments, format);
        put(clv_strdup_vprintf(format, arguments));
        va_end(arguments);
        put("\r\nendobj\r\n");
    }
    // For data that is in memory as a whole, whose length can stand in front of it. An image goes
    // through begin() instead.
    void stream(unsigned number, const char *entries, std::string_view data)
    {
        begin(number);
        print("<<\r\n%s  /Length %zu\r\n>>\r\nstream\r\n", entries, data.size());
        put(data);
        put("\r\nendstream\r\nendobj\r\n");
    }

    void finish(const std::string &trailer)
    {
        const uint64_t start = size_;
        // Rows of this table have 20 bytes, line end included, since readers reckon the place of a
        // row from its number. Object 0 heads the free ones.
        print("xref\r\n0 %zu\r\n0000000000 65535 f\r\n", offsets_.size());
        for (size_t number = 1; number < offsets_.size(); ++number)
            print("%010" PRIu64 " %s\r\n", offsets_[number], offsets_[number] ? "00000 n" : "65535 f");
        print("trailer\r\n<<\r\n  /Size %zu\r\n%s>>\r\nstartxref\r\n%" PRIu64 "\r\n%%%%EOF\r\n",
              offsets_.size(), trailer.c_str(), start);
        // Data may still wait in the FILE's buffer, and an error such as a full disk can show as
        // late as this.
        if (fflush(out_) != 0)
            write_error();
    }

private:
    [[noreturn]] static void write_error()
    {
        throw pdfassemble_error(std::string("pdfassemble: ERROR writing the document: ") + strerror(errno));
    }

    // Not closed here; it stays with the caller.
    FILE *out_;
    uint64_t size_ = 0;
    std::vector<uint64_t> offsets_; // by object number; 0: not used
};

// Without a palette the page gets a cube of 6 x 6 x 6 colours with blue counting fastest: number
// 37 has blue 0x33, green 0 and red 0x33. From 216 on the colours start over.
std::string indexed_colours(std::span<const pdf_palette_entry> palette, const std::string &base)
{
    pdf_palette_entry cube[256];
    if (palette.empty()) {
        auto level = [](int step) { return static_cast<uint8_t>(step % 6 * 0x33); };
        for (int i = 0; i < 256; ++i)
            cube[i] = {level(i), level(i / 6), level(i / 36), 0};
        palette = cube;
    }
    // The space names its highest index, not the number of colours.
    std::string space = "[/Indexed " + base + " " + std::to_string(palette.size() - 1) + " <";
    for (const pdf_palette_entry &entry : palette)
        space += clv_strdup_printf("%02X%02X%02X ", entry.red, entry.green, entry.blue);
    return space + "> ]";
}

// What tells a viewer which sample is black, and how the data is coded. A fax coder counts white as 0, and so
// does whoever calls a fax image white_is_zero.
std::string coding(const pdf_page &page, const colour_kind &kind)
{
    std::string lines;
    if (page.filter == PDF_G4)
        lines = clv_strdup_printf("  /DecodeParms\r\n  <<\r\n    /K -1\r\n    /Columns %u\r\n%s  >>\r\n",
                                  page.image_width, page.white_is_zero ? "" : "    /BlackIs1 true\r\n");
    else if (page.filter == PDF_PNG)
        lines = clv_strdup_printf(
            "  /DecodeParms << /Predictor 15 /Colors %d /BitsPerComponent %d /Columns %u >>\r\n",
            kind.samples, page.bits ? page.bits : kind.bits, page.image_width);
    // Fax data has had its polarity told by /BlackIs1; a /Decode on top would turn it round again.
    // Grey needs the entry just when it counts down.
    if (page.filter != PDF_G4 &&
        (kind.colour == PDF_BILEVEL || (kind.colour == PDF_GREY && page.white_is_zero)))
        lines += page.white_is_zero ? "  /Decode [1 0]\r\n" : "  /Decode [0 1]\r\n";
    if (page.filter != PDF_RAW)
        lines += std::string("  /Filter /") + FILTERS[page.filter] + "Decode\r\n";
    return lines;
}

// The search leaves out the last row, and its end, which stands for nothing found, is that very
// row: an unlisted number such as 5 becomes grey.
const colour_kind &kind_of(int number)
{
    return *std::find_if(std::begin(COLOURS), std::end(COLOURS) - 1,
                         [&](const colour_kind &kind) { return kind.number == number; });
}

// Called before the page's first byte is written, so that an image refused here leaves the
// document ready for another page. The size of a unit is tested in the positive and negated, which
// refuses a value that is not a number as well.
void check_page(const pdf_page &page, int bits)
{
    constexpr int DEPTHS[] = {1, 2, 4, 8, 16};
    if (page.image_width == 0 || page.image_height == 0 || page.palette.size() > 256 ||
        std::find(std::begin(DEPTHS), std::end(DEPTHS), bits) == std::end(DEPTHS) ||
        (page.filter == PDF_G4 && bits != 1) || !(page.user_unit >= 0.001 && page.user_unit <= 75'000))
        throw pdfassemble_error(clv_strdup_printf("pdfassemble_new_page(): no such image: %u x %u, %d bits",
                                                  page.image_width, page.image_height, bits));
}

} // namespace

// The document while it is being written. The public functions work on these fields directly, and
// `now` tells which of them may be called.
class pdfassemble
{
public:
    explicit pdfassemble(FILE *out) : file(out) {}

    enum class state { between_pages, in_page, finished };
    void expect(state wanted, const char *message) const
    {
        if (now != wanted)
            throw pdfassemble_error(message);
    }

    pdf_objects file;
    state now = state::between_pages;
    // The first number not yet given away. Pages take six at once, profiles and branches of the
    // page tree one each.
    unsigned next_object = FIRST_PAGE;
    std::vector<unsigned> pages;    // their objects
    std::vector<unsigned> branches; // of the page tree

    // Where the data of the open image begins; end_image() gets its length from this.
    uint64_t image_start = 0;
    uint64_t row_size = 0; // of an image that is not coded, else 0
    unsigned rows = 0;
    std::unique_ptr<char[]> block; // of pdfassemble_write_file

    std::string icc_profile;                               // of pages without their own; may be empty
    // Keyed by the bytes of the profile as the page gave it, so that pages with the same one share
    // an object. std::less<> allows a lookup by string_view without a copy.
    std::map<std::string, unsigned, std::less<>> profiles; // those in the document, with their objects
    // Decides in pdfassemble_finish() whether the document needs an output intent with the sRGB
    // profile.
    bool device_colour_used = false;
    bool pdf_a = true; // no page so far keeps it from being PDF/A-1B

    std::vector<meta_item> meta;
    std::string xmp; // a ready packet; empty: made from the items
};
using state = pdfassemble::state;

std::shared_ptr<pdfassemble> pdfassemble_start(FILE *out, std::string icc_profile)
{
    auto pdf = std::make_shared<pdfassemble>(out);
    // Just a profile for three samples can serve as the default of RGB pages. Another one is
    // reported and left out, and the document goes on without it.
    if (icc_samples(icc_profile) == 3)
        pdf->icc_profile = std::move(icc_profile);
    else if (!icc_profile.empty())
        LogPrint(LOG_TIME | LOG_STDOUT, "pdfassemble: WARNING: the ICC profile is not for RGB: not used\n");
    // The bytes above 127 in the second line mark the file as binary for programs that pass it on.
    // Offsets count from here, so `out` should stand at its beginning.
    pdf->file.put("%PDF-1.7\r\n%\x80\x81\x82\x83\r\n");
    return pdf;
}

// Matrices that put the unit square, upon which PDF draws an image, onto itself in the eight
// orientations. Number 6 has x' = y and y' = 1 - x, which brings the upper left corner to the
// upper right. A number outside 1 to 8 counts as 1.
pdf_place pdf_place_of(int orientation)
{
    constexpr pdf_place PLACES[] = {{1, 0, 0, 1, 0, 0},  {-1, 0, 0, 1, 1, 0},  {-1, 0, 0, -1, 1, 1},
                                    {1, 0, 0, -1, 0, 1}, {0, -1, -1, 0, 1, 1}, {0, -1, 1, 0, 0, 1},
                                    {0, 1, 1, 0, 0, 0},  {0, 1, -1, 0, 1, 0}};
    return PLACES[orientation >= 1 && orientation <= 8 ? orientation - 1 : 0];
}

// What the samples of such a page look like, as PDF tells it.
static std::string colour_space(pdfassemble &pdf, const pdf_page &page, const colour_kind &kind)
{
    // A palette image has one sample a pixel, but its colours have three, and it is these that a
    // profile has to match.
    const int samples = kind.colour == PDF_PALETTE ? 3 : kind.samples;
    const bool can_have = kind.colour != PDF_BILEVEL && kind.colour != PDF_SRGB;
    // The page's own profile is taken if it fits the number of samples. The document's profile
    // steps in for RGB alone; grey and palette images without a fitting one are left with device
    // colours.
    const std::string_view profile = !can_have                                  ? ""
                                     : icc_samples(page.icc_profile) == samples ? page.icc_profile
                                     : kind.colour == PDF_RGB ? std::string_view(pdf.icc_profile)
                                                              : "";
    std::string space = samples == 3 ? "/DeviceRGB" : "/DeviceGray";
    if (profile.empty()) {
        pdf.device_colour_used = true;
    } else {
        auto known = pdf.profiles.find(profile);
        if (known == pdf.profiles.end()) {
            // Takes its number before the page's six, so pdfassemble_new_page() must call this
            // before it reads next_object for them.
            known = pdf.profiles.emplace(profile, pdf.next_object++).first;
            const std::string written = icc_to_version_2(profile);
            // PDF/A-1 allows ICC profiles of version 2, so one that is still newer after the
            // conversion ends the claim for the whole document.
            pdf.pdf_a = pdf.pdf_a && icc_version(written) < 3;
            pdf.file.stream(
                known->second,
                clv_strdup_printf("  /N %d\r\n  /Alternate %s\r\n", samples, space.c_str()).c_str(), written);
        }
        space = clv_strdup_printf("[/ICCBased %u 0 R]", known->second);
    }
    return kind.colour == PDF_PALETTE ? indexed_colours(page.palette, space) : space;
}

// Checks first, then writes the page's objects and leaves the image's stream open for
// pdfassemble_write_data().
void pdfassemble_new_page(pdfassemble &pdf, const pdf_page &page)
{
    pdf.expect(state::between_pages, pdf.now == state::in_page
                                         ? "pdfassemble_new_page(): page already in progress"
                                         : "pdfassemble_new_page(): the document is finished");
    if (pdf.next_object + PAGE_OBJECTS >= MOST_OBJECTS)
        throw pdfassemble_error("PDFASSEMBLE: object index too high");
    const colour_kind &kind = kind_of(page.colour);
    const int bits = page.bits ? page.bits : kind.bits;
    check_page(page, bits);

    // What is larger than viewers accept is told in larger units.
    const unsigned unit = std::max(page.width, page.height) / (LARGEST_PAGE + 1) + 1;
    // A side of 20,000 points gives a unit of 20000 / 14401 + 1 = 2 and becomes 10,000, while
    // /UserUnit doubles; up to 14,400 the unit is 1. Sides that are too short are raised to 3.
    const unsigned width = std::max(page.width / unit, SMALLEST_PAGE);
    const unsigned height = std::max(page.height / unit, SMALLEST_PAGE);
    const size_t index = pdf.pages.size(), branch = index / PAGES_OF_BRANCH;
    // Pages 0 to 4095 hang on the tree itself. Index 4096 is the first of branch 1 and creates it;
    // if that page is dropped, the next one has the same index and finds the branch there.
    if (branch > pdf.branches.size())
        pdf.branches.push_back(pdf.next_object++);
    const std::string space = colour_space(pdf, page, kind);
    const unsigned parent = branch ? pdf.branches.back() : unsigned{PAGE_TREE}, first = pdf.next_object;

    pdf_objects &file = pdf.file;
    const pdf_place at = pdf_place_of(page.orientation);
    // The matrix for the unit square is stretched to the page, x by the width and y by the height.
    // For orientation 6 on 595 x 842 that gives 0 -842 595 0 0 842.
    file.stream(first + CONTENT, "",
                clv_strdup_printf("q %.0f %.0f %.0f %.0f %.0f %.0f cm /IMG%zu Do Q", width * at.a,
                                  height * at.b, width * at.c, height * at.d, width * at.e, height * at.f,
                                  index));
    file.object(first + COLOUR_SPACE, "%s", space.c_str());
    file.object(first + PAGE,
                "<<\r\n/Type /Page\r\n/Parent %u 0 R\r\n/MediaBox [0 0 %u %u]\r\n"
                "/CropBox [0 0 %u %u]\r\n/Resources %u 0 R\r\n/Contents %u 0 R\r\n/UserUnit %s\r\n>>",
                parent, width, height, width, height, first + RESOURCES, first + CONTENT,
                clv_ftoa(page.user_unit * unit, 4).c_str());
    file.object(first + RESOURCES,
                "<<\r\n  /ProcSet [/PDF /Image%c]\r\n  /XObject\r\n  <<\r\n    /IMG%zu %u 0 R\r\n  >>\r\n>>",
                kind.proc_set, index, first + IMAGE);
    // Begun but not ended: the data follows in later calls. Its length is still unknown, so
    // /Length refers to an object that end_image() writes.
    file.begin(first + IMAGE);
    file.print("<<\r\n  /Type /XObject\r\n  /Subtype /Image\r\n  /Name /IMG%zu\r\n  /Width %u\r\n"
               "  /Height %u\r\n  /Length %u 0 R\r\n  /BitsPerComponent %d\r\n  /ColorSpace %u 0 R\r\n%s"
               ">>\r\nstream\r\n",
               index, page.image_width, page.image_height, first + IMAGE_LENGTH, bits, first + COLOUR_SPACE,
               coding(page, kind).c_str());

    // PDF/A-1 permits neither LZW nor 16 bits a sample. Once cleared, the flag stays so.
    pdf.pdf_a = pdf.pdf_a && page.filter != PDF_LZW && bits <= 8;
    // Taken right behind the line "stream", where the data starts.
    pdf.image_start = file.size();
    pdf.row_size = page.filter == PDF_RAW ? (uint64_t{page.image_width} * kind.samples * bits + 7) / 8 : 0;
    pdf.rows = page.image_height;
    // The page's numbers are given away at once. end_image() and pdfassemble_page_end() count back
    // from here, so nothing may take a number while a page is open.
    pdf.next_object += PAGE_OBJECTS;
    pdf.now = state::in_page;
}

void pdfassemble_write_data(pdfassemble &pdf, const void *data, size_t size)
{
    pdf.expect(state::in_page, "pdfassemble_write_data(): call pdfassemble_new_page() before this one");
    // Compares with the room that is left instead of adding, so that no sum can wrap round. When
    // this throws, the page is still open and can be dropped; the 64 MiB behind the limit leave
    // room for the end of the document.
    if (size > LAST_IMAGE_BYTE - std::min(pdf.file.size(), LAST_IMAGE_BYTE))
        throw pdfassemble_error("PDFASSEMBLE: the document is too long for PDF");
    pdf.file.put(data, size);
}

void pdfassemble_write_file(pdfassemble &pdf, FILE *from)
{
    constexpr size_t BLOCK = 1 << 18;
    // A block of 256 KiB, made at the first use and kept for later pages.
    if (!pdf.block)
        pdf.block = std::make_unique<char[]>(BLOCK);
    while (size_t size = fread(pdf.block.get(), 1, BLOCK, from))
        pdfassemble_write_data(pdf, pdf.block.get(), size);
    // fread() gives 0 at the end of the file as well as on an error, and only ferror() tells them
    // apart.
    if (ferror(from))
        throw pdfassemble_error(std::string("pdfassemble: ERROR reading a page: ") + strerror(errno));
}

static void end_image(pdfassemble &pdf)
{
    // Measured before the closing lines, which do not belong to the data.
    const uint64_t size = pdf.file.size() - pdf.image_start;
    pdf.file.put("\r\nendstream\r\nendobj\r\n");
    pdf.file.object(pdf.next_object - PAGE_OBJECTS + IMAGE_LENGTH, "%" PRIu64, size);
    pdf.now = state::between_pages;
}

void pdfassemble_page_end(pdfassemble &pdf)
{
    pdf.expect(state::in_page, "pdfassemble_page_end(): call pdfassemble_new_page() before this one");
    // Uncoded data must have all its rows: 100 rows of 13 bytes need 1300. For coded data row_size
    // is 0 and nothing is compared. When this throws, the page stays open, and
    // pdfassemble_page_drop() can end it.
    if (pdf.row_size && (pdf.file.size() - pdf.image_start) / pdf.row_size < pdf.rows)
        throw pdfassemble_error("pdfassemble_page_end(): the image is shorter than its size says");
    end_image(pdf);
    // It is this entry that makes it a page of the document, as the page tree is built from the
    // list.
    pdf.pages.push_back(pdf.next_object - PAGE_OBJECTS + PAGE);
}

// The image is closed properly, so that the file stays readable, but the page does not enter the
// list: its objects remain in the file without being shown. Does nothing when no page is open.
void pdfassemble_page_drop(pdfassemble &pdf)
{
    if (pdf.now == state::in_page)
        end_image(pdf);
}

void pdfassemble_add_meta_item(pdfassemble &pdf, meta_item item) { pdf.meta.push_back(std::move(item)); }

// A packet set here takes precedence over the items when XMP is written. False means that the file
// gave no text.
bool pdfassemble_set_xmp_file(pdfassemble &pdf, const char *path)
{
    pdf.xmp = clv_read_file(path).value_or("");
    return !pdf.xmp.empty();
}

static void write_page_tree(pdfassemble &pdf)
{
    const std::span<const unsigned> pages = pdf.pages;
    // /Count tells the pages below a node, not its direct members: the root names all pages,
    // though its list holds at most 4096 of them and then the branches.
    const auto write = [&](unsigned number, const std::string &parent, size_t count,
                           std::initializer_list<std::span<const unsigned>> kids) {
        pdf.file.begin(number);
        pdf.file.print("<<\r\n  /Type /Pages\r\n%s  /Count %zu\r\n  /Kids\r\n  [\r\n", parent.c_str(), count);
        for (const auto &some : kids)
            for (unsigned kid : some)
                pdf.file.print("  %u 0 R\n", kid);
        pdf.file.put("  ]\r\n>>\r\nendobj\r\n");
    };
    // A page that was dropped may have left one without any.
    const auto branches = std::span<const unsigned>(pdf.branches)
                              .first(pages.empty() ? 0 : (pages.size() - 1) / PAGES_OF_BRANCH);
    write(PAGE_TREE, "", pages.size(), {pages.first(std::min(pages.size(), PAGES_OF_BRANCH)), branches});
    for (size_t i = 0; i < branches.size(); ++i) {
        // Branch i + 1 has the pages from (i + 1) * 4096 on. Of 5000 pages, the tree holds 4096
        // and its one branch the other 904.
        const auto rest = pages.subspan((i + 1) * PAGES_OF_BRANCH);
        const auto own = rest.first(std::min(rest.size(), PAGES_OF_BRANCH));
        write(branches[i], clv_strdup_printf("  /Parent %u 0 R\r\n", PAGE_TREE), own.size(), {own});
    }
}

// Writes what depends on all pages: the page tree, the metadata, which names PDF/A or not, and the
// catalog that refers to both.
void pdfassemble_finish(pdfassemble &pdf)
{
    pdf.expect(state::between_pages, pdf.now == state::in_page
                                         ? "pdfassemble_finish(): call pdfassemble_page_end() before this one"
                                         : "pdfassemble_finish(): Something went terribly wrong here");
    pdf_objects &file = pdf.file;

    write_page_tree(pdf);

    // The packet is settled before the catalog is written, because the catalog mentions it just
    // when there is one. A ready packet is adapted to this document; otherwise the items make one,
    // if there is something in them for XMP.
    if (!pdf.xmp.empty())
        pdf.xmp = meta_xmp_for(std::move(pdf.xmp), "application/pdf", pdf.pdf_a);
    else if (meta_has_data(pdf.meta, META_TO_XMP))
        pdf.xmp = meta_output_xmp(pdf.meta, pdf.pdf_a);
    const std::string metadata = pdf.xmp.empty() ? "" : clv_strdup_printf("  /Metadata %u 0 R\r\n", METADATA);
    const std::string intents =
        pdf.device_colour_used ? clv_strdup_printf("  /OutputIntents %u 0 R\r\n", OUTPUT_INTENTS) : "";
    file.object(CATALOG,
                "<<\r\n  /Type /Catalog\r\n  /Outlines %u 0 R\r\n  /StructTreeRoot %u 0 R\r\n"
                "  /MarkInfo %u 0 R\r\n  /Pages %u 0 R\r\n%s%s>>",
                OUTLINES, STRUCT_TREE, MARK_INFO, PAGE_TREE, metadata.c_str(), intents.c_str());
    file.object(OUTLINES, "<<\r\n  /Type /Outlines\r\n  /Count 0\r\n>>");
    file.object(STRUCT_TREE, "<<\r\n  /Type /StructTreeRoot\r\n>>");
    file.object(MARK_INFO, "<<\r\n  /Marked true\r\n>>");
    file.object(INFO, "<<\r\n%s>>", meta_output_pdf(pdf.meta).c_str());
    if (!pdf.xmp.empty())
        file.stream(METADATA, "  /Type /Metadata\r\n  /Subtype /XML\r\n", pdf.xmp);
    // Device colours mean nothing exact by themselves, and the output intent ties them to sRGB.
    // Its condition has to be that of `intents` above, or the catalog would refer to an object
    // that does not exist.
    if (pdf.device_colour_used) {
        file.stream(SRGB_PROFILE, "  /N 3\r\n", icc_srgb());
        file.object(OUTPUT_INTENTS,
                    "[\r\n<<\r\n  /Info (sRGB IEC61966-2.1)\r\n  /S /GTS_PDFA1\r\n"
                    "  /OutputConditionIdentifier (Custom sRGB)\r\n"
                    "  /OutputCondition (sRGB color profile, XYZ black point = 0)\r\n"
                    "  /DestOutputProfile %u 0 R\r\n  /Type /OutputIntent\r\n"
                    "  /RegistryName (http://www.color.org)\r\n>>\r\n]",
                    SRGB_PROFILE);
    }

    // The date and a fresh UUID make the identifier differ from one run to the next. Both halves
    // are equal in a new document; the second is meant to change when a file is updated.
    const std::string id =
        pdfassemble_calc_md5sum((pdfassemble_date(time(nullptr)) + meta_data_gen_uuid()).c_str());
    file.finish(clv_strdup_printf("  /Root %u 0 R\r\n  /Info %u 0 R\r\n  /ID [ <%s> <%s> ]\r\n", CATALOG,
                                  INFO, id.c_str(), id.c_str()));
    // From here on expect() turns away new pages, data and a second finish.
    pdf.now = state::finished;
}
