/*
 * Copies, scales and cuts rectangles of pictures whose pixels have one byte or three. The work is
 * done by templates over that number of bytes, and the public functions only choose it.
 * clv_img_scale and clv_img_cut make a new picture, describe it and its source as areas and pick
 * the fitting function. An area only points into its bitmap, so the picture has to outlive it.
 */
#include "image/clv_bitblt.h"

#include "foundation/log.h"

#include <algorithm>
#include <cstring>
#include <vector>

// Positions and steps are fixed-point numbers: 65536 is one pixel.

namespace
{

// 64 bits wide, so that the products with it are, too: a side of 1 << 24 pixels is 2 to the power
// of 40 in these units.
constexpr int64_t ONE = 65536;

// Column and row count from the corner of the rectangle, not of the bitmap.
template <int channels>
uint8_t *pixel(const clv_bitmap_area &area, int64_t column, int64_t row)
{
    return area.pixels + static_cast<size_t>(area.y + row) * area.row_size +
           static_cast<size_t>(area.x + column) * channels;
}

// There is something to scale, and a place for it.
bool drawable(const clv_bitmap_area &source, const clv_bitmap_area &destination)
{
    bool both = source.pixels && destination.pixels && source.width > 0 && source.height > 0;
    // Only missing pixels or an empty source are logged. A destination without width or height is
    // passed over in silence.
    if (!both)
        LogPrint(LOG_TIME, "stretch_blt: WARNING: no %s\n", destination.pixels ? "source" : "destination");
    return both && destination.width > 0 && destination.height > 0;
}

// The source alone sets the size; width and height of the destination are not looked at. The two
// must not overlap, as memcpy does not allow it.
template <int channels>
void copy(const clv_bitmap_area &source, const clv_bitmap_area &destination)
{
    for (int y = 0; y < source.height; ++y)
        memcpy(pixel<channels>(destination, 0, y), pixel<channels>(source, 0, y),
               static_cast<size_t>(source.width) * channels);
}

template <int channels>
void bilinear(const clv_bitmap_area &source, const clv_bitmap_area &destination)
{
    if (!drawable(source, destination))
        return;
    // One less than the size, so that the right and lower neighbours stay inside the rectangle.
    // From 4 columns to 8 the step is 24576; the last pixel lies at 7 * 24576 = 172032, which is
    // column 2 and 160/256 of the way to column 3, the last there is.
    const int64_t x_step = (source.width - 1) * ONE / destination.width;
    const int64_t y_step = (source.height - 1) * ONE / destination.height;
    // A source of one column or row has no neighbour there, and gives it no weight.
    const size_t right = source.width > 1 ? channels : 0;
    const size_t below = source.height > 1 ? source.row_size : 0;
    for (int y = 0; y < destination.height; ++y) {
        const uint8_t *row = pixel<channels>(source, 0, y * y_step / ONE);
        const auto down = static_cast<unsigned>(y * y_step % ONE / 256);
        uint8_t *to = pixel<channels>(destination, 0, y);
        int64_t at = 0;
        for (int x = 0; x < destination.width; ++x, at += x_step) {
            const uint8_t *from = row + at / ONE * channels;
            const auto across = static_cast<unsigned>(at % ONE / 256);
            for (int i = 0; i < channels; ++i, ++from) {
                // The two weights in each direction add up to 256, hence the division by 65536 for
                // both. The largest sum, 255 * 65536, fits 32 bits.
                unsigned top = from[0] * (256 - across) + from[right] * across;
                unsigned bottom = from[below] * (256 - across) + from[below + right] * across;
                *to++ = static_cast<uint8_t>((top * (256 - down) + bottom * down) / 65536);
            }
        }
    }
}

// The source pixels that a destination pixel covers, wholly or in part, in one direction: none is left out,
// or hairlines would come and go with the scale.
struct span {
    int64_t begin, end;
};
// `end` is one past the last pixel. From 5 pixels to 2, the first covers 0 to 2 and the second 2
// to 4, so pixel 2 counts in both. A span has at least one pixel even when enlarging, which keeps
// the divisor in average() above 0.
span covered(int64_t index, int64_t source_size, int64_t destination_size)
{
    return {index * source_size / destination_size, ((index + 1) * source_size - 1) / destination_size + 1};
}

template <int channels>
void average(const clv_bitmap_area &source, const clv_bitmap_area &destination)
{
    if (!drawable(source, destination))
        return;
    std::vector<span> columns;
    for (int x = 0; x < destination.width; ++x)
        columns.push_back(covered(x, source.width, destination.width));
    // 32 bits are just enough for a source of CLV_IMG_LONGEST rows: 255 * 2^24 is still below
    // 2^32. Adding up columns needs the 64 bits of `total`.
    std::vector<uint32_t> sums(static_cast<size_t>(source.width) * channels); // of the covered rows
    for (int y = 0; y < destination.height; ++y) {
        const span rows = covered(y, source.height, destination.height);
        std::fill(sums.begin(), sums.end(), 0);
        // The rows are added up over the full width first; the columns then take their share from
        // these sums, so that pixels shared by two columns are not read from the picture again.
        for (int64_t row = rows.begin; row < rows.end; ++row) {
            const uint8_t *from = pixel<channels>(source, 0, row);
            for (size_t i = 0; i < sums.size(); ++i)
                sums[i] += from[i];
        }
        uint8_t *to = pixel<channels>(destination, 0, y);
        for (const span &column : columns) {
            uint64_t total[channels] = {};
            const uint32_t *sum = sums.data() + column.begin * channels;
            for (int64_t x = column.begin; x < column.end; ++x)
                for (int i = 0; i < channels; ++i)
                    total[i] += *sum++;
            // A pixel that is covered in part weighs as much as a whole one: 3 columns by 3 rows
            // are divided by 9.
            const auto count = static_cast<uint64_t>((column.end - column.begin) * (rows.end - rows.begin));
            for (int i = 0; i < channels; ++i)
                *to++ = static_cast<uint8_t>(total[i] / count);
        }
    }
}

} // namespace

clv_bitmap_area clv_img_area(clv_img &image) { return clv_img_area(image, 0, 0, image.width, image.height); }

clv_bitmap_area clv_img_area(clv_img &image, int x, int y, int width, int height)
{
    return {image.pixels.get(), image.row_size, x, y, width, height};
}

void clv_bitblt_08(const clv_bitmap_area &source, const clv_bitmap_area &destination)
{
    copy<1>(source, destination);
}
void clv_bitblt_24(const clv_bitmap_area &source, const clv_bitmap_area &destination)
{
    copy<3>(source, destination);
}

void clv_bitblt_24_to_8(const clv_bitmap_area &source, const clv_bitmap_area &destination)
{
    for (int y = 0; y < source.height; ++y)
        clv_img_row_rgb_to_gray(pixel<3>(source, 0, y), pixel<1>(destination, 0, y),
                                static_cast<size_t>(source.width));
}

void clv_stretch_blt_8_bi_lin(const clv_bitmap_area &source, const clv_bitmap_area &destination)
{
    bilinear<1>(source, destination);
}
void clv_stretch_blt_24_bi_lin(const clv_bitmap_area &source, const clv_bitmap_area &destination)
{
    bilinear<3>(source, destination);
}
void clv_stretch_blt_8_convolut(const clv_bitmap_area &source, const clv_bitmap_area &destination)
{
    average<1>(source, destination);
}
void clv_stretch_blt_24_convolut(const clv_bitmap_area &source, const clv_bitmap_area &destination)
{
    average<3>(source, destination);
}

std::shared_ptr<clv_img> clv_img_scale(clv_img &image, int width, int height)
{
    auto scaled = clv_img_new(width, height, image.pixel_type);
    if (!scaled)
        return {};
    scaled->x_resolution = image.x_resolution;
    scaled->y_resolution = image.y_resolution;
    scaled->format = image.format;
    // clv_img_new has put the new size here, but these fields tell of the file, which scaling does
    // not change.
    scaled->file_width = image.file_width;
    scaled->file_height = image.file_height;
    scaled->file_dpi = image.file_dpi;
    scaled->kind = image.kind;
    scaled->palette = image.palette;

    const bool gray = image.pixel_type == CLV_IMG_GRAY;
    // Reducing one direction below half is enough to average both. From 1000 to 500 is still
    // bilinear, to 499 no longer.
    const bool reduce = image.width / 2 > width || image.height / 2 > height;
    const auto stretch = reduce ? gray ? clv_stretch_blt_8_convolut : clv_stretch_blt_24_convolut
                         : gray ? clv_stretch_blt_8_bi_lin
                                : clv_stretch_blt_24_bi_lin;
    stretch(clv_img_area(image), clv_img_area(*scaled));
    return scaled;
}

std::shared_ptr<clv_img> clv_img_cut(clv_img &image, int x, int y, int width, int height, bool gray)
{
    const int left = std::clamp(x, 0, image.width), top = std::clamp(y, 0, image.height);
    // Taken from the x and y asked for, not from the clamped ones, so the part gets smaller
    // instead of moving: x = -10 with a width of 50 leaves columns 0 to 39. In 64 bits the sum
    // cannot overflow.
    const int64_t right = std::min(int64_t{x} + width, int64_t{image.width}),
                  bottom = std::min(int64_t{y} + height, int64_t{image.height});
    const bool was_gray = image.pixel_type == CLV_IMG_GRAY;
    const auto part =
        right > left && bottom > top
            ? clv_img_new(right - left, bottom - top, gray || was_gray ? CLV_IMG_GRAY : CLV_IMG_RGB)
            : nullptr;
    if (!part)
        return {};
    // clv_img_new pads rows to 4 bytes: a grey row of 5 pixels takes 8, and here 5 again. This has
    // to come before clv_img_area copies the row size for the blit.
    part->row_size = static_cast<size_t>(part->width * part->bytes_per_pixel());
    part->x_resolution = image.x_resolution;
    part->y_resolution = image.y_resolution;
    // The source's type is asked first: a grey picture has one byte a pixel, and
    // clv_bitblt_24_to_8 would read three.
    const auto blit = was_gray ? clv_bitblt_08 : gray ? clv_bitblt_24_to_8 : clv_bitblt_24;
    blit(clv_img_area(image, left, top, part->width, part->height), clv_img_area(*part));
    return part;
}
