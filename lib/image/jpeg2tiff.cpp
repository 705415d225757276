/*
 * Puts a JPEG picture into a TIFF page as one JPEG-coded strip, without decoding its pixels.
 * read_segments walks the markers, keeps what a decoder needs and notes size, sampling, colours,
 * density and profile. Where coding or sampling does not suit TIFF, recode rewrites the
 * coefficients through libjpeg and its result is read again. Refusals are thrown as runtime_error,
 * which the string overload turns into a log line and TIFFASSEMBLE_NO_SOURCE.
 */
#include "foundation/clv_file.h"
#include "foundation/log.h"
#include "image/img2tiff.h"
#include "image/img_jpeg.h"

#include <algorithm>
#include <array>
#include <jpeglib.h>
#include <stdexcept>

namespace
{

[[noreturn]] void refuse(const std::string &reason) { throw std::runtime_error(reason); }

// ---- the file's segments ----

enum jpeg_marker {
    SOF0 = 0xc0, // and the next 15, but for these three
    DHT = 0xc4,
    JPG = 0xc8,
    DAC = 0xcc,
    SOS = 0xda,
    APP0 = 0xe0, // and the next 15
    APP2 = 0xe2,
    APP14 = 0xee,
    COM = 0xfe
};

struct jpeg_file {
    std::string data; // without the segments that only applications need
    int width = 0, height = 0, samples = 0;
    std::array<int, 4> sampling = {}; // of each component: 0x21 is 2 x 1
    bool plain = false;               // one scan, coded in the way that every reader knows
    bool rgb = false;                 // red, green and blue as they are
    int density_unit = 0;             // 1: inch, 2: cm, 0: the densities only tell the shape of a pixel
    int x_density = 0, y_density = 0;
    std::string icc_profile;
};

// Gives 0 past the end, so callers can ask for fixed places in a short segment without checking
// its length.
int byte(std::string_view text, size_t at) { return at < text.size() ? static_cast<uint8_t>(text[at]) : 0; }
int word(std::string_view text, size_t at) { return byte(text, at) << 8 | byte(text, at + 1); }

// Places count from the marker's 0xff: precision at 4, height at 5, width at 7, number of
// components at 9. Three bytes for each component follow, name first and sampling second: names at
// 10, 13, 16, samplings at 11, 14, 17, 20.
void read_frame(std::string_view segment, jpeg_file &file)
{
    file.height = word(segment, 5);
    file.width = word(segment, 7);
    file.samples = byte(segment, 9);
    file.plain = byte(segment, 1) <= SOF0 + 1;
    for (size_t i = 0; i < file.sampling.size(); ++i)
        file.sampling[i] = byte(segment, 11 + 3 * i);
    const bool rgb_names = byte(segment, 10) == 'R' && byte(segment, 13) == 'G' && byte(segment, 16) == 'B';
    file.rgb = file.samples == 3 && rgb_names;
    if (byte(segment, 4) != 8 || file.width == 0 || file.height == 0)
        refuse("no 8-bit picture");
}

jpeg_file read_segments(const std::string &jpeg)
{
    using namespace std::string_view_literals;
    constexpr auto END = "\xff\xd9"sv;

    jpeg_file file;
    bool jfif = false;
    int transform = -1; // of the colours, where Adobe's programs have noted it
    file.data = jpeg.substr(0, 2);
    for (size_t at = 2;;) {
        while (byte(jpeg, at) == 0xff && byte(jpeg, at + 1) == 0xff)
            ++at;
        const int marker = byte(jpeg, at + 1);
        // The length counts its own two bytes but not the marker: 16 makes a segment of 18 bytes.
        const size_t end = at + 2 + static_cast<size_t>(word(jpeg, at + 2));
        // A length below 2 would end the segment inside its own head, and substr(4) below would
        // throw out_of_range, which the catch for runtime_error does not take.
        if (byte(jpeg, at) != 0xff || end > jpeg.size() || end < at + 4)
            refuse("damaged data");
        const std::string_view segment(&jpeg[at], end - at);
        if (marker == SOS) {
            // A scan with fewer components than the frame means that more scans follow, so the end
            // is then sought from the back of the file.
            file.plain = file.plain && byte(segment, 4) == file.samples;
            // Within a scan, nothing else looks like the end.
            const size_t last = file.plain ? jpeg.find(END, end) : jpeg.rfind(END);
            // The search from the back can hit an end mark before the scan, such as that of a
            // thumbnail. No samples means that no frame came first.
            if (last == std::string::npos || last < end || file.samples == 0)
                refuse("the data ends too early");
            file.data.append(jpeg, at, last + END.size() - at);
            break;
        }
        if (marker == APP0 && segment.substr(4).starts_with("JFIF\0"sv)) {
            jfif = true;
            file.density_unit = byte(segment, 11);
            file.x_density = word(segment, 12);
            file.y_density = word(segment, 14);
        } else if (marker == APP2 && segment.substr(4).starts_with("ICC_PROFILE\0"sv)) {
            file.icc_profile += segment.substr(std::min<size_t>(18, segment.size())); // one part of it
        } else if (marker == APP14 && segment.substr(4).starts_with("Adobe")) {
            transform = byte(segment, 15);
        } else if (marker >= SOF0 && marker < SOF0 + 16 && marker != DHT && marker != JPG && marker != DAC) {
            read_frame(segment, file);
        }
        if (!(marker >= APP0 && marker < APP0 + 16) && marker != COM)
            file.data += segment;
        at = end;
    }
    // JFIF rules out RGB. Without it Adobe's note decides, 0 meaning untransformed; component
    // names count where there is no such note.
    file.rgb = !jfif && (transform < 0 ? file.rgb : transform == 0 && file.samples == 3);
    return file;
}

// ---- what TIFF readers cannot take as it is ----

// They expect the colours to be sampled once where the brightness is sampled one, two or four times.
bool suits_tiff(const jpeg_file &file)
{
    if (file.samples == 1)
        return file.sampling[0] == 0x11;
    const bool known = file.rgb ? file.sampling[0] == 0x11 : (file.sampling[0] & 0x88) == 0;
    return known && file.sampling[1] == 0x11 && file.sampling[2] == 0x11;
}

// The same picture, each coefficient as it was, in one plain scan.
std::string recode(const std::string &jpeg)
{
    // Zeroed, because the destroy calls below also run when an error strikes before both are
    // created.
    jpeg_decompress_struct in{};
    jpeg_compress_struct out{};
    jpeg_error_mgr errors;
    library_escape escape;
    in.err = out.err = jpeg_std_error(&errors);
    in.client_data = out.client_data = &escape;
    // libjpeg's own handler would end the process. The jump skips destructors, so the lambda below
    // must not hold C++ objects that need one.
    errors.error_exit = [](j_common_ptr common) {
        longjmp(static_cast<library_escape *>(common->client_data)->place, 1);
    };
    // Negative levels are warnings about damaged data; they are counted and not printed.
    errors.emit_message = [](j_common_ptr common, int level) { common->err->num_warnings += level < 0; };
    unsigned char *data = nullptr;
    unsigned long size = 0;
    const bool done = escape.run([&] {
        jpeg_create_decompress(&in);
        jpeg_create_compress(&out);
        jpeg_mem_src(&in, reinterpret_cast<const unsigned char *>(jpeg.data()), jpeg.size());
        jpeg_read_header(&in, TRUE);
        jvirt_barray_ptr *coefficients = jpeg_read_coefficients(&in);
        jpeg_copy_critical_parameters(&in, &out);
        // Components that are all sampled alike are sampled once.
        const int horizontal = out.comp_info[out.num_components - 1].h_samp_factor;
        const int vertical = out.comp_info[out.num_components - 1].v_samp_factor;
        // With 2 x 2 for all three, each becomes 1 x 1. With 2 x 2, 1 x 1, 1 x 1 the divisor is 1
        // and nothing changes.
        for (int i = 0; i < out.num_components; ++i) {
            out.comp_info[i].h_samp_factor /= horizontal;
            out.comp_info[i].v_samp_factor /= vertical;
        }
        jpeg_mem_dest(&out, &data, &size);
        // This only registers the arrays; jpeg_finish_compress reads them. They belong to `in`,
        // which must live until then.
        jpeg_write_coefficients(&out, coefficients);
        jpeg_finish_compress(&out);
    });
    // After a warning libjpeg goes on with made-up data, so that counts as damage too.
    const bool damaged = !done || errors.num_warnings > 0;
    std::string recoded(reinterpret_cast<char *>(data), damaged ? 0 : size);
    if (done) // else libjpeg may have put another in its place, without telling
        free(data);
    // Both must be released before refuse throws.
    jpeg_destroy_compress(&out);
    jpeg_destroy_decompress(&in);
    if (damaged)
        refuse("damaged data");
    return recoded;
}

} // namespace

tiffassemble_result jpeg2tiff(const std::string &jpeg, const char *name, TIFF *out, bool white_is_zero)
try {
    jpeg_file file = read_segments(jpeg);
    if (!jpeg_data_is_whole(jpeg))
        refuse("damaged data");
    if (file.samples != 1 && file.samples != 3)
        refuse("wrong colorspace");
    if (!file.plain || !suits_tiff(file)) {
        // Only data and sampling come from the second reading: the profile is not carried through
        // recode, and colours and density are judged by the original's segments.
        jpeg_file recoded = read_segments(recode(jpeg));
        file.data = std::move(recoded.data);
        file.sampling = recoded.sampling;
        if (!suits_tiff(file))
            refuse("wrong colorspace");
    }
    // The refusals in this function all come before this call, so a refused file has begun no
    // page.
    tiff_begin_page(out, {.width = file.width,
                          .length = file.height,
                          .samples = file.samples,
                          .photometric = file.samples == 3 ? (file.rgb ? PHOTOMETRIC_RGB : PHOTOMETRIC_YCBCR)
                                         : white_is_zero   ? PHOTOMETRIC_MINISWHITE
                                                           : PHOTOMETRIC_MINISBLACK,
                          .compression = COMPRESSION_JPEG,
                          .one_strip = true});
    if (file.samples == 3 && !file.rgb) {
        float range[] = {0, 255, 128, 255, 128, 255}; // what JPEG means is not what TIFF assumes
        // The high half is horizontal, the low half vertical: 0x21 gives 2 and 1.
        TIFFSetField(out, TIFFTAG_YCBCRSUBSAMPLING, file.sampling[0] >> 4, file.sampling[0] & 15);
        TIFFSetField(out, TIFFTAG_REFERENCEBLACKWHITE, range);
    }
    tiff_set_profile(out, file.icc_profile);
    float known = 0;
    // The picture's own density comes first, then a resolution already set in `out`, then 300. A
    // density of 118 per cm becomes 299.72 per inch.
    const double per_inch = file.density_unit == 2 ? 2.54 : 1;
    if (file.density_unit != 0 && file.x_density > 0 && file.y_density > 0)
        tiff_set_resolution(out, file.x_density * per_inch, file.y_density * per_inch);
    else if (!TIFFGetField(out, TIFFTAG_XRESOLUTION, &known))
        tiff_set_resolution(out, 300, 300);
    const auto size = static_cast<tmsize_t>(file.data.size());
    return TIFFWriteRawStrip(out, 0, file.data.data(), size) == size ? TIFFASSEMBLE_OK
                                                                     : TIFFASSEMBLE_NO_SOURCE;
} catch (const std::runtime_error &error) {
    LogPrint(0, "jpeg2tiff: ERROR %s >%s<\n", error.what(), name);
    return TIFFASSEMBLE_NO_SOURCE;
}

// Pictures with inks go to colors2tiff; for the others the orientation is set before the string
// overload begins the page.
tiffassemble_result jpeg2tiff(img_file &file, TIFF *out)
{
    clv_img_header header;
    if (jpeg_reader.header(file, header) && header.inks)
        return colors2tiff(file, out);
    TIFFSetField(out, TIFFTAG_ORIENTATION, header.orientation);
    const auto jpeg = clv_read_file(file.path.c_str());
    return jpeg ? jpeg2tiff(*jpeg, file.path.c_str(), out) : TIFFASSEMBLE_NO_SOURCE;
}
