/*
 * Carries an image from file bytes to an upright picture, doing the work that formats have in
 * common. img_file_open finds the format from the first bytes, img_reader_of picks its reader, and
 * can_hold tells whether the file is large enough for the size it claims. A reader calls begin
 * once, then for each row next, to learn where to put it, and stored, to count it; finish comes
 * last. The place of a row follows from that count, so rows must come in order.
 */
#include "image/img_reader.h"

#include "foundation/clv_file.h"
#include "image/clv_bitblt.h"
#include "image/icc_profile.h"
#include "platform/regular_file.h"

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <sys/stat.h>

// Counts in double, since the product can exceed an int. Up to 16,777,216 pixels pass whatever the
// file's size. Beyond that, 10000 by 10000 pixels of 1 bit need 12,500,000 bytes, so with an
// expansion of 64 the file must have at least 195,313.
bool img_file::can_hold(const clv_img_header &header, double expansion) const
{
    constexpr double HARMLESS = 16 << 20;
    const double pixels = static_cast<double>(header.width) * header.height;
    return pixels <= HARMLESS || pixels * header.bits / 8 <= static_cast<double>(size) * expansion;
}

// ---- rows ----

img_rows::size img_rows::fit(const clv_img_header &header) const
{
    return clv_img_lies_on_side(header.orientation) ? size{options_.fit_height, options_.fit_width}
                                                    : size{options_.fit_width, options_.fit_height};
}

// The larger ratio counts, as begin scales by the tighter limit: 5000 by 3000 into 1600 by 1600
// gives 3.125 and 1.875, so 3. A side of 0 sets no limit.
int img_rows::reduction(const clv_img_header &header) const
{
    const size wanted = fit(header);
    double width = wanted.width > 0 ? double(header.width) / wanted.width : 1;
    double height = wanted.height > 0 ? double(header.height) / wanted.height : 1;
    return static_cast<int>(std::max({width, height, 1.0}));
}

// Works out the final size from the header, and that of image_ from the rows that come. Averaging
// whole pixels gets near the final size, and finish scales the rest: 5000 by 3000 into 1600 by
// 1600 shall end as 1600 by 960, so reduction_ is 3 and image_ 1667 by 1000.
bool img_rows::begin(const clv_img_header &header, clv_img_pixel pixel_type, int width, int height)
{
    if (header.width > CLV_IMG_LONGEST || header.height > CLV_IMG_LONGEST)
        return false;
    const size wanted = fit(header);
    double scale = 1;
    if (wanted.width > 0)
        scale = std::min(scale, double(wanted.width) / header.width);
    if (wanted.height > 0)
        scale = std::min(scale, double(wanted.height) / header.height);
    orientation_ = header.orientation;
    // At least 1, or a long thin picture would make the division for reduction_ one by 0.
    fit_width_ = std::max(1, static_cast<int>(std::lround(header.width * scale)));
    fit_height_ = std::max(1, static_cast<int>(std::lround(header.height * scale)));

    width_ = width;
    height_ = height;
    reduction_ = std::max(1, std::min(width / fit_width_, height / fit_height_));
    image_ = clv_img_new((width - 1) / reduction_ + 1, (height - 1) / reduction_ + 1, pixel_type);
    if (!image_)
        return false;
    image_->file_width = header.width;
    image_->file_height = header.height;
    image_->file_dpi = header.x_dpi;
    image_->format = header.format;
    image_->x_resolution = header.x_dpi ? header.x_dpi : image_->x_resolution;
    image_->y_resolution = header.y_dpi ? header.y_dpi : image_->y_resolution;
    if (reduction_ > 1) {
        row_.resize(static_cast<size_t>(width) * static_cast<size_t>(image_->bytes_per_pixel()));
        sums_.assign(row_.size(), 0);
    }
    return true;
}

bool img_rows::stored()
{
    if (reduction_ > 1)
        add_row();
    ++y_;
    int percent = static_cast<int>(int64_t{100} * y_ / height_);
    if (percent != percent_ && options_.progress)
        options_.progress(percent);
    percent_ = percent;
    return !stopped();
}

// Adds the row to sums_ and, at the end of a band of reduction_ rows, writes their averages as one
// row. The last band and column may be smaller, so count is what is really there: 10 rows reduced
// by 4 make bands of 4, 4 and 2.
void img_rows::add_row()
{
    for (size_t i = 0; i < row_.size(); ++i)
        sums_[i] += row_[i];
    const int rows = y_ % reduction_ + 1;
    if (rows < reduction_ && y_ + 1 < height_)
        return;
    const int channels = image_->bytes_per_pixel();
    uint8_t *out = image_->row(y_ / reduction_);
    for (int x = 0; x < width_; x += reduction_) {
        const int columns = std::min(reduction_, width_ - x);
        const auto count = static_cast<uint64_t>(columns) * static_cast<uint64_t>(rows);
        for (int channel = 0; channel < channels; ++channel) {
            uint64_t total = count / 2; // rounds
            for (int i = 0; i < columns; ++i)
                total += sums_[static_cast<size_t>((x + i) * channels + channel)];
            *out++ = static_cast<uint8_t>(total / count);
        }
    }
    std::fill(sums_.begin(), sums_.end(), 0);
}

// Turning comes last, since fit_width_ and fit_height_ are measured as the picture lies in the
// file.
std::shared_ptr<clv_img> img_rows::finish()
{
    icc_apply(icc_profile_, *image_);
    const bool fits = image_->width == fit_width_ && image_->height == fit_height_;
    return clv_img_set_upright(fits ? image_ : clv_img_scale(*image_, fit_width_, fit_height_), orientation_);
}

// ---- colours ----

void img_colors::set_gray(bool zero_is_black)
{
    // Spreads the levels evenly: two bits give 0, 85, 170 and 255. The factor copies a level into
    // red, green and blue.
    for (size_t i = 0; i < colors.size(); ++i) {
        size_t level = i * 255 / (colors.size() - 1);
        colors[i] = static_cast<uint32_t>(zero_is_black ? level : 255 - level) * 0x010101;
    }
}

clv_img_pixel img_colors::pixel_type() const
{
    bool gray = std::all_of(colors.begin(), colors.end(),
                            [](uint32_t color) { return color == (color & 0xff) * 0x010101; });
    return gray ? CLV_IMG_GRAY : CLV_IMG_INDEXED;
}

// Takes pixels from the high bits down: at 2 bits, shift goes 6, 4, 2, 0, then the next byte
// begins. Types other than CLV_IMG_GRAY get three bytes a pixel, so CLV_IMG_INDEXED rows hold
// colours, not indexes.
void img_colors::expand(const uint8_t *packed, uint8_t *out, int width, clv_img_pixel pixel_type) const
{
    if (bits_ == 1 && pixel_type == CLV_IMG_GRAY) {
        clv_img_bit_to_gray(packed, out, static_cast<uint8_t>(colors[1]), static_cast<uint8_t>(colors[0]),
                            static_cast<size_t>(width));
        return;
    }
    const unsigned mask = (1u << bits_) - 1;
    int shift = 8;
    for (int x = 0; x < width; ++x) {
        shift -= bits_;
        const uint32_t color = colors[*packed >> shift & mask];
        if (shift == 0) {
            shift = 8;
            ++packed;
        }
        if (pixel_type != CLV_IMG_GRAY) {
            *out++ = static_cast<uint8_t>(color >> 16);
            *out++ = static_cast<uint8_t>(color >> 8);
        }
        *out++ = static_cast<uint8_t>(color);
    }
}

// ---- files ----

const img_reader *img_reader_of(int format)
{
    switch (format) {
    case IMG_TYPE_JFIF:
    case IMG_TYPE_JFXX:
    case IMG_TYPE_JPEG: return &jpeg_reader;
    case IMG_TYPE_TIFF:
    case IMG_TYPE_TIFF64: return &tiff_reader;
    case IMG_TYPE_PNG: return &png_reader;
    case IMG_TYPE_BMP: return &bmp_reader;
    case IMG_TYPE_PNM_P1:
    case IMG_TYPE_PNM_P2:
    case IMG_TYPE_PNM_P3:
    case IMG_TYPE_PNM_P4:
    case IMG_TYPE_PNM_P5:
    case IMG_TYPE_PNM_P6:
    case IMG_TYPE_PNM_TEST: return &pnm_reader;
    default: return nullptr;
    }
}

bool img_is_page(const char *document, std::initializer_list<int> formats)
{
    // A file that does not open gives -1, which has no reader and so is no page. PDF has no reader
    // either, but counts.
    const int there = clv_exists(document) ? clv_read_img_format(document) : IMG_TYPE_NONE;
    return (img_reader_of(there) || there == IMG_TYPE_PDF) &&
           std::ranges::find(formats, there) == formats.end();
}

bool img_file_open(const char *path, img_file &file)
{
    file.path = path;
    file.stream.reset(regular_file_open(path));
    struct stat status;
    if (!file.stream || fstat(fileno(file.stream.get()), &status) != 0)
        return false;
    file.size = static_cast<uint64_t>(status.st_size);
    char begin[32];
    file.format = clv_get_img_format({begin, fread(begin, 1, sizeof begin, file.stream.get())});
    rewind(file.stream.get());
    return true;
}

int img_dpi(double dots, double per_inch)
{
    // 118.11 dots per centimetre times 2.54 is 299.9994, so 300. NaN fails the comparisons and
    // gives 0.
    double dpi = std::round(dots * per_inch);
    return dpi >= 1 && dpi <= 1000000 ? static_cast<int>(dpi) : 0;
}
