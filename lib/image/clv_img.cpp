/*
 * Makes pictures in memory, turns them upright and converts single rows. clv_img_new sets size,
 * row length and memory together, and clv_img_set_upright gets its target from it, then fills in
 * what it knows about the file. The row functions know nothing of pictures: they take bare
 * pointers, and the caller answers for the room behind them.
 */
#include "image/clv_img.h"

#include "foundation/log.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <new>
#include <sys/mman.h>
#include <unistd.h>

namespace
{

// Touching a fresh page of memory costs the system more than filling it with pixels costs us, so it is asked
// for few large ones: a fax page loads several times faster.
void use_large_pages(uint8_t *pixels, uint64_t size)
{
    constexpr uintptr_t PAGE = 4096;
    // An address 16 bytes behind the start of a page gives 4080, one at the start gives 0. madvise
    // takes only whole page addresses.
    const uintptr_t skip = -reinterpret_cast<uintptr_t>(pixels) % PAGE; // to where a page begins
    // Also keeps size - skip from wrapping below 0. The call is a mere hint: if it fails, the
    // memory works as before.
    if (size > skip + PAGE)
        madvise(pixels + skip, (size - skip) / PAGE * PAGE, MADV_HUGEPAGE);
}

} // namespace

std::shared_ptr<clv_img> clv_img_new(int64_t width, int64_t height, clv_img_pixel pixel_type)
{
    // Worked out at the first call and kept: half of the physical memory, in bytes.
    static const uint64_t most =
        static_cast<uint64_t>(sysconf(_SC_PHYS_PAGES)) * static_cast<uint64_t>(sysconf(_SC_PAGESIZE)) / 2;

    // Tested while still 64 bits wide, before the casts to int below could cut a large value down
    // to a harmless one.
    if (width < 1 || height < 1 || width > CLV_IMG_LONGEST || height > CLV_IMG_LONGEST) {
        LogPrint(LOG_TIME, "clv_img_new: ERROR size %lldx%lld\n", static_cast<long long>(width),
                 static_cast<long long>(height));
        return {};
    }
    auto image = std::make_shared<clv_img>();
    image->width = image->file_width = static_cast<int>(width);
    image->height = image->file_height = static_cast<int>(height);
    image->pixel_type = pixel_type;
    image->row_size = clv_img_calc_line_size(static_cast<uint64_t>(width), 8 * image->bytes_per_pixel(), 4);
    // Too large a picture and a failed allocation both leave `pixels` null, and so share the
    // message below.
    if (image->data_size() <= most)
        image->pixels.reset(new (std::nothrow) uint8_t[image->data_size()]);
    if (!image->pixels) {
        LogPrint(LOG_TIME, "clv_img_new: ERROR not enough memory for %dx%d\n", image->width, image->height);
        return {};
    }
    // Comes before the first pixel is written, as the large pages only help with memory that is
    // not yet touched.
    use_large_pages(image->pixels.get(), image->data_size());
    return image;
}

std::shared_ptr<clv_img> clv_img_set_upright(const std::shared_ptr<clv_img> &image, int orientation)
{
    constexpr int BLOCK = 64; // pixels a side, that stay in the processor's cache
    // An upright picture, an unknown orientation and null come back as they are: the result is
    // then the same object, not a copy.
    if (!image || orientation < 2 || orientation > 8)
        return image;
    const bool on_side = clv_img_lies_on_side(orientation);
    // These tell where in the source a pixel of the target comes from. With orientation 6, a
    // source 3 wide and 2 high becomes 2 wide and 3 high; target (0, 0) takes column 0 of row 1,
    // so the lower left corner goes to the upper left, a quarter turn clockwise.
    const bool from_right = orientation == 2 || orientation == 3 || orientation == 7 || orientation == 8;
    const bool from_below = orientation == 3 || orientation == 4 || orientation == 6 || orientation == 7;
    const int last_x = image->width - 1, last_y = image->height - 1;
    auto upright = on_side ? clv_img_new(image->height, image->width, image->pixel_type)
                           : clv_img_new(image->width, image->height, image->pixel_type);
    if (!upright)
        return {};
    const auto size = static_cast<size_t>(image->bytes_per_pixel());
    // With a picture on its side, each step along a target row is a step to another source row.
    // Blocks keep the rows in use few enough to stay in the cache.
    for (int top = 0; top < upright->height; top += BLOCK)
        for (int left = 0; left < upright->width; left += BLOCK)
            for (int y = top; y < std::min(top + BLOCK, upright->height); ++y)
                for (int x = left; x < std::min(left + BLOCK, upright->width); ++x) {
                    const int column = on_side ? y : x, row = on_side ? x : y;
                    const uint8_t *from = image->row(from_below ? last_y - row : row) +
                                          size * static_cast<size_t>(from_right ? last_x - column : column);
                    std::copy_n(from, size, upright->row(y) + size * static_cast<size_t>(x));
                }
    upright->x_resolution = on_side ? image->y_resolution : image->x_resolution;
    upright->y_resolution = on_side ? image->x_resolution : image->y_resolution;
    upright->file_width = on_side ? image->file_height : image->file_width;
    upright->file_height = on_side ? image->file_width : image->file_height;
    // Stays 0 if the file told no resolution, even though x_resolution has a value then.
    upright->file_dpi = image->file_dpi ? upright->x_resolution : 0;
    upright->format = image->format;
    upright->kind = image->kind;
    upright->palette = image->palette;
    return upright;
}

uint64_t clv_img_calc_line_size(uint64_t width, int bits, int alignment)
{
    constexpr int DEPTHS[] = {1, 2, 4, 8, 16, 24, 32};
    if (std::find(std::begin(DEPTHS), std::end(DEPTHS), bits) == std::end(DEPTHS))
        return 0;
    uint64_t unit = alignment == 2 || alignment == 4 || alignment == 8 ? static_cast<uint64_t>(alignment) : 1;
    // Ten pixels of 1 bit need 2 bytes, and 4 with an alignment of 4.
    uint64_t bytes = (width * static_cast<uint64_t>(bits) + 7) / 8;
    return (bytes + unit - 1) / unit * unit;
}

void clv_img_bit_to_gray(const uint8_t *bits, uint8_t *out, uint8_t set, uint8_t clear, size_t count)
{
    static_assert(std::endian::native == std::endian::little);
    // Eight pixels at a time: each byte of `spread` has one of the bits in its highest place, the leftmost
    // pixel's in the lowest byte.
    for (; count >= 8; count -= 8, ++bits, out += 8) {
        // The byte 0xa0, pixels 0 and 2, gives 0x800080, and the mask 0xff00ff.
        const uint64_t spread = *bits * 0x8040201008040201u & 0x8080808080808080u;
        const uint64_t mask = (spread >> 7) * 0xff;
        // Each byte starts as `clear`; where the mask is 0xff, the exclusive or with set ^ clear
        // turns it into `set`.
        const uint64_t pixels = clear * 0x0101010101010101u ^ (mask & (set ^ clear) * 0x0101010101010101u);
        memcpy(out, &pixels, 8);
    }
    // Up to seven pixels are left. If there are none, `bits` is not read, as it may point behind
    // the row by now.
    for (size_t i = 0; i < count; ++i)
        out[i] = *bits & (0x80 >> i) ? set : clear;
}

void clv_img_row_rgb_to_gray(const uint8_t *rgb, uint8_t *out, size_t count)
{
    // The weights add up to 1000, so white stays 255; pure red becomes 76.
    for (size_t i = 0; i < count; ++i, rgb += 3)
        out[i] = static_cast<uint8_t>((299u * rgb[0] + 587u * rgb[1] + 114u * rgb[2]) / 1000);
}

void clv_img_bgr_to_rgb(uint8_t *row, size_t count)
{
    for (; count > 0; --count, row += 3)
        std::swap(row[0], row[2]);
}

void MiscMirrorLine(uint8_t *row, size_t width, int bits)
{
    if (bits == 8)
        std::reverse(row, row + width);
    if (bits != 1)
        return;
    auto mask = [](size_t x) { return static_cast<uint8_t>(0x80 >> (x % 8)); };
    // Pairs are exchanged from the outside in; the middle pixel of an odd width and the padding
    // bits stay. In a row of 10, pixel 0 goes with pixel 9, which is 0x40 of the second byte.
    for (size_t left = 0; left < width / 2; ++left) {
        size_t right = width - 1 - left;
        // The two masks may differ, so the bits are compared as true or false. If they differ,
        // flipping both exchanges them.
        bool swap = !(row[left / 8] & mask(left)) != !(row[right / 8] & mask(right));
        if (swap) {
            row[left / 8] ^= mask(left);
            row[right / 8] ^= mask(right);
        }
    }
}
