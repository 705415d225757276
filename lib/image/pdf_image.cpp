/*
 * Takes the picture out of a PDF file of one page and describes it as pdfassemble_new_page() wants
 * it, with data coded as JPEG, Group 4 or Flate. read_image() leads: it sets the sizes, then
 * read_colours() settles depth, palette and polarity, and read_data() fetches the samples, relying
 * on what both left in the pdf_image. JPEG data passes as it is unless its samples have to change,
 * as those of inks do; then it is decoded, converted and packed anew. What does not fit ends in
 * refuse(), whose exception image_via_pdfimages() turns into a message and an empty result.
 */
#include "image/pdf_image.h"

#include "image/clv_img.h"
#include "image/icc_profile.h"
#include "image/img_inks.h"
#include "image/img_jpeg.h"
#include "image/pdf_content.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <functional>
#include <qpdf/Pl_Count.hh>
#include <qpdf/Pl_Discard.hh>
#include <qpdf/Pl_Flate.hh>
#include <qpdf/Pl_Function.hh>
#include <qpdf/Pl_String.hh>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFPageDocumentHelper.hh>
#include <stdexcept>

namespace
{

[[noreturn]] void refuse(const std::string &reason) { throw std::runtime_error(reason); }

// A missing key comes from getKey() as a null object, so an absent or mistyped entry ends as
// `otherwise`. That is where callers put the default, such as 1728 for /Columns.
double number(QPDFObjectHandle object, double otherwise)
{
    return object.isNumber() ? object.getNumericValue() : otherwise;
}

// A filter often has no parameters at all.
QPDFObjectHandle parameter(QPDFObjectHandle parameters, const char *key)
{
    return parameters.isDictionary() ? parameters.getKey(key) : QPDFObjectHandle::newNull();
}

bool flag(QPDFObjectHandle object) { return object.isBool() && object.getBoolValue(); }

// ---- how it is coded ----

struct coding {
    std::vector<std::string> filters; // from the first that undoes one to the last
    std::vector<QPDFObjectHandle> parameters;
};

// /Filter may be a name, an array of names or missing. Missing, it makes a list of one null
// object, which is no name, so that no filter is recorded.
coding coding_of(QPDFObjectHandle dictionary)
{
    coding all;
    QPDFObjectHandle filter = dictionary.getKey("/Filter"), parameters = dictionary.getKey("/DecodeParms");
    for (auto &item : filter.isArray() ? filter.getArrayAsVector() : std::vector{filter})
        if (item.isName())
            all.filters.push_back(item.getName());
    // Parameters belong to filters by position. Filling up with nulls, or cutting, gives both
    // lists the same length, which lets coded_data() and read_data() use back() and pop_back() on
    // both alike.
    all.parameters = parameters.isArray() ? parameters.getArrayAsVector() : std::vector{parameters};
    all.parameters.resize(all.filters.size(), QPDFObjectHandle::newNull());
    return all;
}

// The stream's data with all filters undone but the last one, whose work it is to make an image.
std::string coded_data(QPDFObjectHandle stream, coding how)
{
    // Needs at least one filter; read_data() calls this once it has seen the last one's name. Of
    // /FlateDecode and /DCTDecode the first stays in the list, and what comes out is the JPEG file
    // itself.
    how.filters.pop_back();
    how.parameters.pop_back();
    QPDFObjectHandle filters = QPDFObjectHandle::newArray();
    for (const std::string &name : how.filters)
        filters.appendItem(QPDFObjectHandle::newName(name));
    // libqpdf decodes by what the stream's dictionary says, so the shortened list has to be in
    // there before the data is piped. This changes the document in memory alone.
    stream.getDict().replaceKey("/Filter", filters);
    stream.getDict().replaceKey("/DecodeParms", QPDFObjectHandle::newArray(how.parameters));

    std::string data;
    Pl_String out("image", nullptr, data);
    bool decoded = true;
    // `decoded` tells whether libqpdf could undo the filters that are left. With none left there
    // was nothing to undo, and the data is right as it lies there.
    if (!stream.pipeStreamData(&out, &decoded, 0, qpdf_dl_specialized) || (!decoded && !how.filters.empty()))
        refuse("its image data cannot be read");
    return data;
}

// Changes the next samples of an image, however many come at once.
using sample_change = std::function<std::string(std::string_view samples)>;

// Any other data, with all filters undone, as Flate data without a predictor. Of the pixels themselves, which
// can be many, only a few are ever in memory.
std::string flate_data(QPDFObjectHandle stream, const coding &how, uint64_t size, const sample_change &change)
{
    // Data with Flate as its one filter and no predictor already has the wanted form, and its
    // coded bytes can be copied. The list is compared first, so that parameters[0] exists when it
    // is read.
    const bool as_it_is = !change && how.filters == std::vector<std::string>{"/FlateDecode"} &&
                          number(parameter(how.parameters[0], "/Predictor"), 1) == 1;
    std::string data;
    Pl_String out("image", nullptr, data);
    Pl_Flate deflate("image", &out, Pl_Flate::a_deflate);
    // Pl_Function has no next pipeline here: the changed samples reach the deflater by this call,
    // not through the chain.
    Pl_Function changed("image", nullptr, [&](const unsigned char *samples, size_t count) {
        deflate.writeString(change({reinterpret_cast<const char *>(samples), count}));
    });
    // Data that is copied as it is still gets decoded once, into nothing, so that its pixels are
    // counted.
    Pl_Discard nowhere;
    Pipeline *const next = as_it_is ? static_cast<Pipeline *>(&nowhere) : &deflate;
    // The counter stands before the change, because `size` is reckoned in samples as the stream
    // holds them: four bytes a pixel for inks, though three come out.
    Pl_Count pixels("image", change ? &changed : next);
    bool decoded = true;
    // A change needs real pixels, so that even a lossy filter such as JPEG is undone. Without a
    // change, lossy data is left alone and then refused below.
    if (!stream.pipeStreamData(&pixels, &decoded, 0, change ? qpdf_dl_all : qpdf_dl_specialized))
        refuse("its image data cannot be read");
    if (!decoded && !how.filters.empty())
        refuse("its image is coded as " + how.filters.back().substr(1));
    // More data than the size asks for is accepted, less is not.
    if (static_cast<uint64_t>(pixels.getCount()) < size)
        refuse("its image data ends too early");
    // The second pass takes the raw bytes, without undoing any filter.
    if (as_it_is)
        stream.pipeStreamData(&out, nullptr, 0, qpdf_dl_none);
    // The end of the data stops at Pl_Function, so the deflater has to be told by hand, or its
    // last block would be lacking. Without a change the end reaches it through the counter.
    if (change)
        deflate.finish();
    return data;
}

// ---- its colours ----

// The samples of a pixel; 0: colours that are neither grey nor red, green and blue, nor inks.
int channels_of(QPDFObjectHandle space)
{
    // A space is a bare name, or an array that begins with one. Anything else gives an empty name,
    // and so 0 channels.
    const std::string name = space.isArray() && space.getArrayNItems() > 0 ? space.getArrayItem(0).getName()
                             : space.isName()                              ? space.getName()
                                                                           : "";
    // The profile's stream tells its number of samples in /N. Other numbers than 1, 3 and 4 have
    // no counterpart among the page's colours and give 0.
    if (name == "/ICCBased" && space.getArrayNItems() > 1 && space.getArrayItem(1).isStream()) {
        const auto count = static_cast<int>(number(space.getArrayItem(1).getDict().getKey("/N"), 0));
        return count == 1 || count == 3 || count == 4 ? count : 0;
    }
    return name == "/DeviceGray" || name == "/CalGray" ? 1
           : name == "/DeviceRGB" || name == "/CalRGB" ? 3
           : name == "/DeviceCMYK"                     ? 4
                                                       : 0;
}

// A colour space that tells its colours in numbers, without a profile.
std::string calibrated_profile(QPDFObjectHandle numbers, bool grey)
{
    // Replaces the values for which the document has a number; the others keep what
    // icc_calibration starts with.
    const auto read = [&](const char *key, auto &into) {
        QPDFObjectHandle list = numbers.getKey(key);
        for (size_t i = 0; list.isArray() && i < std::size(into); ++i)
            into[i] = number(list.getArrayItem(static_cast<int>(i)), into[i]);
    };
    icc_calibration colours;
    read("/WhitePoint", colours.white);
    read("/Matrix", colours.primaries);
    // /Gamma is one number for grey, but a list of three for red, green and blue.
    if (grey)
        colours.gamma[0] = number(numbers.getKey("/Gamma"), 1);
    else
        read("/Gamma", colours.gamma);
    const std::string profile = icc_calibrated(colours, grey ? 1 : 3);
    if (profile.empty())
        refuse("its image has colours of an unknown kind");
    return profile;
}

// The second item of the array decides: a dictionary holds the numbers of a calibrated space, a
// stream is an ICC profile. A space that is just a name has neither and gives an empty text.
std::string profile_of(QPDFObjectHandle space)
{
    if (!space.isArray() || space.getArrayNItems() < 2)
        return {};
    QPDFObjectHandle kind = space.getArrayItem(0), content = space.getArrayItem(1);
    if (content.isDictionary())
        return calibrated_profile(content, kind.isNameAndEquals("/CalGray"));
    std::string profile;
    Pl_String out("profile", nullptr, profile);
    if (content.isStream())
        content.pipeStreamData(&out, nullptr, 0, qpdf_dl_specialized);
    return profile;
}

// What becomes of the inks of such a space.
sample_change inks_to_rgb(QPDFObjectHandle space, bool inverted)
{
    // std::function can be copied, and its copies share this one converter. With `inverted`, a
    // sample of 0 stands for all of the ink instead of none.
    const auto inks =
        std::make_shared<img_inks>(profile_of(space), img_inks::pixels{.zero_is_all = inverted});
    // Data comes in pieces that may end within a pixel. Of 10 bytes, 8 become two pixels of 3
    // bytes, and the other 2 wait in `rest` for the next call.
    return [inks, rest = std::string()](std::string_view samples) mutable {
        rest += samples;
        const size_t count = rest.size() / 4;
        std::string colours(count * 3, '\0');
        inks->convert(reinterpret_cast<const uint8_t *>(rest.data()),
                      reinterpret_cast<uint8_t *>(colours.data()), static_cast<int>(count));
        rest.erase(0, count * 4);
        return colours;
    };
}

// Flipping all bits turns a sample into the most minus itself at any depth: 0x30, the 4-bit
// samples 3 and 0, becomes 0xCF, which is 12 and 15. Bits that fill up a row flip too, but belong
// to no pixel.
std::string invert(std::string_view samples)
{
    std::string inverted(samples);
    for (char &each : inverted)
        each = static_cast<char>(~each);
    return inverted;
}

// An indexed space is an array of four: its name, the space of its colours, the highest index and
// the table, which is a string or a stream.
std::vector<pdf_palette_entry> palette_of(QPDFObjectHandle space, int bits)
{
    int channels = space.getArrayNItems() == 4 ? channels_of(space.getArrayItem(1)) : 0;
    if (channels == 0)
        refuse("its image has colours of an unknown kind");
    QPDFObjectHandle table = space.getArrayItem(3);
    std::string bytes;
    if (table.isString())
        bytes = table.getStringValue();
    else if (table.isStream()) {
        Pl_String out("palette", nullptr, bytes);
        table.pipeStreamData(&out, nullptr, 0, qpdf_dl_specialized);
    }
    const double last = number(space.getArrayItem(2), 0);
    // Keeps the number of colours between 1 and what the depth can address: a highest index of 300
    // at 4 bits gives min(300, 15) + 1 = 16.
    const auto count = static_cast<size_t>(std::min<double>(std::max(last, 0.0), (1 << bits) - 1) + 1);
    // A table that is too short is filled up with zeros, a longer one is cut, so that the loop
    // below finds whole colours.
    bytes.resize(count * static_cast<size_t>(channels));
    if (channels == 4) {
        bytes = inks_to_rgb(space.getArrayItem(1), false)(bytes);
        channels = 3;
    }
    std::vector<pdf_palette_entry> palette;
    for (size_t i = 0; i < bytes.size(); i += static_cast<size_t>(channels)) {
        // With one channel, min() leads all three levels to the same byte, which makes a grey.
        auto level = [&](int channel) {
            return static_cast<uint8_t>(bytes[i + static_cast<size_t>(std::min(channel, channels - 1))]);
        };
        palette.push_back({.blue = level(2), .green = level(1), .red = level(0), .unused = 0});
    }
    return palette;
}

bool is_gray(const pdf_palette_entry &color, uint8_t level)
{
    return color.red == level && color.green == level && color.blue == level;
}

// Whether the samples of all colours count from the most down to 0.
bool counts_down(QPDFObjectHandle decode, double most)
{
    // Without a usable /Decode the samples count up, as PDF has it by default.
    if (!decode.isArray() || decode.getArrayNItems() < 2)
        return false;
    const std::vector<QPDFObjectHandle> ends = decode.getArrayAsVector();
    const bool down = number(ends[0], 0) > number(ends[1], 0);
    // The first pair sets the direction and the others have to follow it in full: [1 0 1 0 1 0]
    // counts down, [0 1 0 1 0 1] up, while [0 0.5] or a mixed list is refused. An end that is no
    // number becomes -1, which fits neither.
    for (size_t i = 0; i < ends.size(); ++i)
        if (number(ends[i], -1) != ((i % 2 == 0) == down ? most : 0))
            refuse("its image has colours that the page changes");
    return down;
}

// `samples` is the count per pixel in the stream, before any change; read_data() needs it for the
// length of a row.
struct pixel_kind {
    int samples = 1;
    sample_change change = nullptr; // into what a page can hold
};

// Sets colours, depth and what 0 stands for.
pixel_kind read_colours(QPDFObjectHandle dictionary, QPDFObjectHandle space, pdf_image &image)
{
    pdf_page &page = image.page;
    // A mask has one bit a sample whatever its dictionary says, and its colour space is not looked
    // at.
    const bool mask = flag(dictionary.getKey("/ImageMask"));
    page.bits = mask ? 1 : static_cast<int>(number(dictionary.getKey("/BitsPerComponent"), 8));
    if (page.bits != 1 && page.bits != 2 && page.bits != 4 && page.bits != 8 && page.bits != 16)
        refuse("its image has " + std::to_string(page.bits) + " bits a sample");

    // An indexed space of 16 bits is not taken here; channels_of() does not know its name, and so
    // it is refused further down.
    const bool indexed = !mask && space.isArray() && space.getArrayNItems() > 0 &&
                         space.getArrayItem(0).isNameAndEquals("/Indexed") && page.bits <= 8;
    // The /Decode of an indexed image counts in indices, up to 15 at 4 bits, that of others from 0
    // to 1.
    const bool inverted = counts_down(dictionary.getKey("/Decode"), indexed ? (1 << page.bits) - 1 : 1);
    if (indexed) {
        image.palette = palette_of(space, page.bits);
        image.icc_profile = profile_of(space.getArrayItem(1));
        if (inverted) { // the last colour is number 0
            // Reversal needs the table at its full size. At 2 bits, the colours A, B, C become A,
            // B, C, 0 and then 0, C, B, A: sample 0 now finds what index 3 held.
            image.palette.resize(size_t{1} << page.bits);
            std::ranges::reverse(image.palette);
        }
        const auto &colors = image.palette;
        const bool black_first = colors.size() == 2 && is_gray(colors[0], 0) && is_gray(colors[1], 255);
        const bool white_first = colors.size() == 2 && is_gray(colors[0], 255) && is_gray(colors[1], 0);
        // A table of just black and white says no more than a bilevel image does. Without it the
        // image counts as PDF_BILEVEL, which read_data() demands of fax data.
        if (page.bits == 1 && (black_first || white_first)) {
            page.white_is_zero = white_first;
            image.palette.clear();
        }
        // Has to follow the last change to image.palette, whose colours it shows.
        page.palette = image.palette;
        page.colour = image.palette.empty() ? PDF_BILEVEL : PDF_PALETTE;
        return {};
    }
    const int channels = mask ? 1 : channels_of(space);
    // inks_to_rgb() takes four bytes for a pixel, so inks at another depth are refused.
    if (channels == 0 || (channels == 4 && page.bits != 8))
        refuse("its image has colours of an unknown kind");
    page.colour = channels > 1 ? PDF_RGB : page.bits == 1 ? PDF_BILEVEL : PDF_GREY;
    // One channel that counts down is told by this flag and keeps its data. Three channels have no
    // such flag and get invert() instead; inks are turned by their converter.
    page.white_is_zero = inverted && channels == 1;
    // The profile of the inks is used up in the conversion. It must not go with the image, which
    // is RGB afterwards.
    if (channels == 4)
        return {4, inks_to_rgb(space, inverted)};
    if (page.colour != PDF_BILEVEL)
        image.icc_profile = profile_of(space);
    return {channels, inverted && channels == 3 ? invert : sample_change()};
}

// ---- the page ----

void read_size(const pdf_picture &picture, QPDFObjectHandle unit, pdf_image &image)
{
    pdf_page &page = image.page;
    page.user_unit = number(unit, 1);
    // Put this way round, the test refuses a value that is not a number, too.
    if (!(page.user_unit > 0))
        refuse("it has no size");
    page.orientation = picture.orientation;
    page.width = static_cast<unsigned>(std::lround(picture.width));
    page.height = static_cast<unsigned>(std::lround(picture.height));
    // The picture's width and height are those of the upright page, but image_width counts along
    // the data's rows. For data of 1654 x 2339 that lies on its side on a page of 842 x 595,
    // across is 595: 1654 * 72 / 595 gives about 200 dpi.
    const bool on_side = clv_img_lies_on_side(picture.orientation);
    const double across = on_side ? picture.height : picture.width,
                 down = on_side ? picture.width : picture.height;
    image.x_dpi = page.image_width * 72 / (across * page.user_unit);
    image.y_dpi = page.image_height * 72 / (down * page.user_unit);
}

// The file around a JPEG picture can say that it has red, green and blue as they are. The picture then says
// it, too, unless it knows better further on.
void mark_as_rgb(std::string &jpeg)
{
    const size_t start = JPEG_START.size();
    const auto byte = [&](size_t at) { return at < jpeg.size() ? static_cast<uint8_t>(jpeg[at]) : 0; };
    // The length of the segment has its high byte first and counts its own two bytes but not the
    // two of the marker: 00 10 takes out 2 + 16 = 18 bytes. Past the end of the data byte() gives
    // 0.
    if (byte(start + 1) == 0xe0) // a head that would mean other colours
        jpeg.erase(start, 2 + static_cast<size_t>(byte(start + 2) << 8 | byte(start + 3)));
    jpeg.insert(std::min(start, jpeg.size()), JPEG_RGB_MARK);
}

// Comes after read_colours(), for it reads the page's depth, colour and white_is_zero. JPEG and
// Group 4 data keep their coding; all else goes through flate_data(), a JPEG whose samples must
// change included.
void read_data(QPDFObjectHandle stream, pdf_image &image, const pixel_kind &pixels)
{
    pdf_page &page = image.page;
    // Read before coded_data() rewrites these entries of the dictionary.
    const coding how = coding_of(stream.getDict());
    const std::string last = how.filters.empty() ? "" : how.filters.back();
    if (last == "/DCTDecode" && !pixels.change) {
        page.filter = PDF_DCT;
        image.data = coded_data(stream, how);
        // The mark that ends a JPEG file is looked for from the back, since other bytes may follow
        // it. Data that was cut off has none.
        if (image.data.rfind("\xff\xd9") == std::string::npos)
            refuse("its image data ends too early");
        if (pixels.samples == 3 && number(parameter(how.parameters.back(), "/ColorTransform"), 1) == 0)
            mark_as_rgb(image.data);
    } else if (last == "/CCITTFaxDecode") {
        const QPDFObjectHandle fax = how.parameters.back();
        // Group 4 is a negative /K; the default of 0 is another kind. Coded rows tell nothing of
        // their length, so /Columns has to agree with the image.
        if (number(parameter(fax, "/K"), 0) >= 0 || flag(parameter(fax, "/EncodedByteAlign")) ||
            number(parameter(fax, "/Columns"), 1728) != page.image_width || page.colour != PDF_BILEVEL)
            refuse("its fax image is not of the Group 4 kind");
        // Two ways to swap black and white cancel each other below. With neither a /Decode that
        // counts down nor /BlackIs1, false == false gives true, and with both, too; with just one
        // of them the result is false.
        page.filter = PDF_G4;
        // A fax coder calls white 0, PDF makes it a 1 unless told otherwise.
        page.white_is_zero = page.white_is_zero == flag(parameter(fax, "/BlackIs1"));
        image.data = coded_data(stream, how);
    } else {
        page.filter = PDF_FLATE;
        // Rows end on whole bytes: 101 pixels of one bit take (101 + 7) / 8 = 13. Reckoned in 64
        // bits, as the width alone can reach 31.
        const uint64_t row =
            (uint64_t{page.image_width} * static_cast<unsigned>(pixels.samples * page.bits) + 7) / 8;
        image.data = flate_data(stream, how, row * page.image_height, pixels.change);
    }
}

pdf_image read_image(const char *path)
{
    QPDF pdf;
    pdf.setSuppressWarnings(true);
    pdf.processFile(path);
    auto pages = QPDFPageDocumentHelper(pdf).getAllPages();
    if (pages.size() != 1)
        refuse("it has " + std::to_string(pages.size()) + " pages, not one");
    const pdf_picture picture = pdf_picture_of(pages[0]);
    // Text behind the picture is no reason to refuse the page, but whoever runs this learns that
    // it gets lost.
    if (picture.has_text)
        fprintf(stderr, "WARNING: the text behind the picture of \"%s\" stays out\n", path);
    // The stream still reads from `pdf`, so its data has to be taken out before this function
    // ends.
    QPDFObjectHandle stream = picture.stream;

    pdf_image image;
    // The range is checked before the cast, as a double outside of it has no defined value as
    // unsigned.
    auto side = [&](const char *key) {
        const double pixels = number(stream.getDict().getKey(key), 0);
        if (!(pixels >= 1 && pixels <= INT32_MAX))
            refuse("its image has no size");
        return static_cast<unsigned>(pixels);
    };
    image.page.image_width = side("/Width");
    image.page.image_height = side("/Height");
    read_size(picture, pages[0].getObjectHandle().getKey("/UserUnit"), image);
    // read_colours() is an argument and so has run by the time read_data() starts and looks at the
    // page.
    read_data(stream, image, read_colours(stream.getDict(), picture.colours, image));
    return image;
}

} // namespace

// Errors of libqpdf arrive here as well as those of refuse(), since both derive from
// std::exception.
std::optional<pdf_image> image_via_pdfimages(const char *path)
{
    try {
        return read_image(path);
    } catch (const std::exception &error) {
        fprintf(stderr, "ERROR: \"%s\" is not the picture of one page: %s\n", path, error.what());
        return {};
    }
}

// Takes the number that the root of the page tree states, without counting the pages; a document
// that cannot be opened gives 0.
size_t pdf_page_count(const char *path)
{
    try {
        QPDF pdf;
        pdf.setSuppressWarnings(true);
        pdf.processFile(path);
        return pdf.getRoot().getKey("/Pages").getKey("/Count").getUIntValueAsUInt(); // no page is read
    } catch (const std::exception &) {
        return 0;
    }
}
