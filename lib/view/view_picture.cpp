/*
 * Builds the halved copies of a loaded picture and paints the part of it that a window shows.
 * view_picture_new() fills `levels` once, the largest first, and both painting and searching rely
 * on that order. A paint clears what lies beside the page, picks the smallest level that needs no
 * enlarging, and then either copies each row or blends it: first two rows into one, then the
 * columns of that one.
 */
#include "view/view_picture.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace
{

constexpr int SMALLEST_LEVEL = 32; // pixels of the longer side; no page is shown smaller

// Each new pixel is the mean of two by two old ones, and adding 2 rounds it: 1, 2, 2, 2 give 9 >>
// 2 = 2. An odd last row or column is left out.
template <int SAMPLES>
void halve_rows(const clv_img &from, clv_img &to)
{
    for (int y = 0; y < to.height; ++y) {
        const uint8_t *a = from.row(2 * y), *b = from.row(2 * y + 1);
        uint8_t *out = to.row(y);
        for (int x = 0; x < to.width; ++x, a += 2 * SAMPLES, b += 2 * SAMPLES, out += SAMPLES)
            for (int i = 0; i < SAMPLES; ++i)
                out[i] = static_cast<uint8_t>((a[i] + a[i + SAMPLES] + b[i] + b[i + SAMPLES] + 2) >> 2);
    }
}

std::shared_ptr<clv_img> halve(const clv_img &image)
{
    auto half = clv_img_new(image.width / 2, image.height / 2, image.pixel_type);
    if (!half)
        return nullptr;
    if (image.pixel_type == CLV_IMG_GRAY)
        halve_rows<1>(image, *half);
    else
        halve_rows<3>(image, *half);
    return half;
}

// Where the pixels of the window lie in the picture, along one side: between two of them.
struct sample {
    int first, second; // pixels of the picture
    int share;         // of the second, in 256ths
};

// With step 2 and origin 0, window pixel 0 lies at 0.5: first 0, second 1, share 128. Clamping
// keeps both inside the picture; at its last pixel they are the same.
std::vector<sample> find_samples(int begin, int count, double origin, double step, int end)
{
    std::vector<sample> samples(static_cast<size_t>(count));
    for (int i = 0; i < count; ++i) {
        // The middle of the window's pixel, from the middle of the picture's first.
        const double at = std::clamp((begin + i + 0.5) * step + origin - 0.5, 0.0, end - 1.0);
        const int first = static_cast<int>(at);
        samples[static_cast<size_t>(i)] = {first, std::min(first + 1, end - 1),
                                           static_cast<int>((at - first) * 256)};
    }
    return samples;
}

// Two rows as one, and a byte more. All sums fit 16 bits, of which a processor adds many at once.
void blend_rows(const uint8_t *upper, const uint8_t *lower, int share, std::vector<uint8_t> &out, int count)
{
    // The byte more is for blend_rgb(), which reads four bytes for a pixel of three. The weights
    // add up to 256, so a sum is at most 255 * 256 = 65280. Values 100 and 200 with share 64 give
    // 32000 >> 8 = 125.
    out.resize(static_cast<size_t>(count) + 1);
    uint8_t *__restrict const row = out.data();
    const auto below = static_cast<uint16_t>(share), above = static_cast<uint16_t>(256 - share);
    for (int i = 0; i < count; ++i) {
        const auto sum = static_cast<uint16_t>(static_cast<uint16_t>(upper[i] * above) +
                                               static_cast<uint16_t>(lower[i] * below));
        row[i] = static_cast<uint8_t>(sum >> 8);
    }
}

void blend_gray(const uint8_t *row, const std::vector<sample> &columns, uint8_t *out)
{
    const int begin = columns.front().first;
    for (const sample &x : columns)
        *out++ = static_cast<uint8_t>(
            (row[x.first - begin] * (256 - x.share) + row[x.second - begin] * x.share) >> 8);
}

// The three colours of a pixel at once, each in a half of its own of a 32-bit number.
void blend_rgb(const uint8_t *row, const std::vector<sample> &columns, uint8_t *out)
{
    constexpr uint32_t EVEN = 0x00ff00ff;
    const int begin = columns.front().first;
    for (const sample &x : columns) {
        uint32_t a, b;
        std::memcpy(&a, row + (x.first - begin) * 3, 4);
        std::memcpy(&b, row + (x.second - begin) * 3, 4);
        const auto share = static_cast<uint32_t>(x.share), rest = 256 - share;
        // Each colour has 16 bits to itself, so no sum spills into its neighbour. The odd bytes
        // are shifted down before they are multiplied, which leaves their results in the right
        // place without shifting back. The fourth byte is dropped by the copy of three.
        const uint32_t even = (((a & EVEN) * rest + (b & EVEN) * share) >> 8) & EVEN;
        const uint32_t odd = ((a >> 8 & EVEN) * rest + (b >> 8 & EVEN) * share) & ~EVEN;
        const uint32_t pixel = even | odd;
        std::memcpy(out, &pixel, 3);
        out += 3;
    }
}

} // namespace

view_picture_ptr view_picture_new(std::shared_ptr<clv_img> image)
{
    if (!image)
        return nullptr;
    auto picture = std::make_shared<view_picture>();
    picture->size = {std::max(image->file_width, image->width), std::max(image->file_height, image->height)};
    picture->levels.push_back(std::move(image));
    // A page of 2480 x 3508 gets six smaller levels, down to 38 x 54. Without memory for a further
    // one the picture keeps those it has.
    for (;;) {
        const clv_img &last = *picture->levels.back();
        if (std::max(last.width, last.height) < 2 * SMALLEST_LEVEL || std::min(last.width, last.height) < 2)
            return picture;
        auto half = halve(last);
        if (!half)
            return picture;
        picture->levels.push_back(std::move(half));
    }
}

const std::shared_ptr<clv_img> &view_picture_small(const view_picture &picture, int side)
{
    // Searched from the smallest on; if even the largest is too small, it is returned all the
    // same. The reference lasts as long as `picture`.
    const auto is_large = [&](const auto &level) { return std::max(level->width, level->height) >= side; };
    const auto found = std::find_if(picture.levels.rbegin(), picture.levels.rend(), is_large);
    return found == picture.levels.rend() ? picture.levels.front() : *found;
}

void view_picture_paint(const view_picture &picture, const view_space &space, clv_img &window,
                        const view_area &area, uint8_t background)
{
    const int samples = window.bytes_per_pixel();
    const screen_point page_end =
        space.to_screen(full_point{double(space.full.width), double(space.full.height)});
    // Clamped to the area, with right and bottom not before left and top: a page outside the area
    // gives an empty range, and the area is just cleared.
    const int left = std::clamp(space.left, area.x, area.x + area.width);
    const int top = std::clamp(space.top, area.y, area.y + area.height);
    const int right = std::clamp(static_cast<int>(std::lround(page_end.x)), left, area.x + area.width);
    const int bottom = std::clamp(static_cast<int>(std::lround(page_end.y)), top, area.y + area.height);
    const auto clear = [&](int x, int y, int end) {
        std::memset(window.row(y) + x * samples, background, static_cast<size_t>((end - x) * samples));
    };
    for (int y = area.y; y < area.y + area.height; ++y) {
        const bool is_page = y >= top && y < bottom;
        clear(area.x, y, is_page ? left : area.x + area.width);
        if (is_page)
            clear(right, y, area.x + area.width);
    }
    if (left >= right || top >= bottom)
        return;

    // The smallest level that needs no enlarging.
    const clv_img *level = picture.levels.front().get();
    // The last level that passes wins, as they grow smaller. The 0.999 forgives the column lost in
    // halving an odd width: 1240 of 2481 at scale 2 make 2480, enough against 2478.5.
    for (const auto &smaller : picture.levels)
        if (smaller->width * space.scale >= space.full.width * 0.999)
            level = smaller.get();
    // Pixels of the level per pixel of the window: 1 for a level 620 wide of a page 2480 wide at
    // scale 4.
    const double step_x = space.scale * level->width / space.full.width;
    const double step_y = space.scale * level->height / space.full.height;
    const auto columns = find_samples(left - space.left, right - left,
                                      space.offset_x * level->width / space.full.width, step_x, level->width);
    const auto rows = find_samples(top - space.top, bottom - top,
                                   space.offset_y * level->height / space.full.height, step_y, level->height);
    // Pixel for pixel, when all columns lie on pixels of the picture or beside them in the same way.
    const bool is_copy =
        std::abs(step_x * (right - left) - (right - left)) < 0.5 && std::abs(step_y - 1) < 0.001;
    std::vector<uint8_t> blended;
    for (int y = top; y < bottom; ++y) {
        const sample &row = rows[static_cast<size_t>(y - top)];
        uint8_t *const out = window.row(y) + left * samples;
        if (is_copy) {
            // One start for the whole row, rounded to the nearer pixel and moved back if the run
            // would pass the right edge of the level.
            const int first = std::min(columns.front().first + (columns.front().share >= 128),
                                       level->width - (right - left));
            std::memcpy(out,
                        level->row(row.share >= 128 ? row.second : row.first) + std::max(first, 0) * samples,
                        static_cast<size_t>(std::min(right - left, level->width) * samples));
        } else {
            const int first = columns.front().first;
            blend_rows(level->row(row.first) + first * samples, level->row(row.second) + first * samples,
                       row.share, blended, (columns.back().second + 1 - first) * samples);
            (samples == 1 ? blend_gray : blend_rgb)(blended.data(), columns, out);
        }
    }
}

bool view_picture_is_coarse(const view_picture &picture, const view_space &space)
{
    // Up to 2 percent too few are let pass: for a page 2480 wide, 620 pixels are enough at scale 4
    // but coarse at scale 2.
    const int width = picture.loaded().width;
    return width < space.full.width && width * space.scale < space.full.width * 0.98;
}
