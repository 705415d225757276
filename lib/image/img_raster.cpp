/*
 * Reads a page into memory, turns, mirrors, fills, crops or straightens it, and writes it as TIFF.
 * Reading keeps the file's own samples where they are simple enough and otherwise takes the
 * converted picture. The editing steps leave their input as it is and give back a new raster, the
 * same page where nothing changes, or null on failure. A raster carries its place, x and y, along,
 * so areas and points are meant in page coordinates and must be shifted by that place before they
 * address memory. Pages of 1 bit are held as one byte per pixel, 0 or 255, and packed again on
 * writing.
 */
#include "image/img_raster.h"

#include "foundation/log.h"
#include "image/clv_img_load.h"
#include "image/img2tiff.h"
#include "image/tiff_rows.h"
#include "image/tiff_source.h"
#include "image/tiff_tags.h"
#include "platform/at_once.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstring>
#include <functional>
#include <limits>
#include <numbers>
#include <optional>
#include <pango/pango.h>
#include <utility>

namespace
{

// As `like`, of another size, its pixels not set.
std::shared_ptr<img_raster> raster_new(const img_raster &like, int64_t width, int64_t height)
{
    // The copy brings along place, resolution, colour meaning and the open source file. Its memory
    // is replaced at once, so the pixels of `like` are not shared.
    auto made = std::make_shared<img_raster>(like);
    // The block is a grey picture as wide as a row has bytes: 100 pixels of three 16-bit samples
    // make it 600 wide.
    made->memory = clv_img_new(width * static_cast<int64_t>(like.pixel_size()), height, CLV_IMG_GRAY);
    made->width = static_cast<int>(width);
    made->height = static_cast<int>(height);
    return made->memory ? made : nullptr;
}

// Several processors take the rows, some at a time.
template <class work>
void each_band(int height, work rows)
{
    // A height of 130 gives three bands: 0 to 64, 64 to 128 and 128 to 130. As bands may run side
    // by side, `rows` must write to nothing but the rows it is given.
    constexpr int BAND = 64;
    at_once(static_cast<size_t>((height + BAND - 1) / BAND), [&](size_t band) {
        const int top = static_cast<int>(band) * BAND;
        rows(top, std::min(top + BAND, height));
    });
}

// ---- colours ----

// A pixel of that colour as the page has it.
std::vector<uint8_t> pixel_of(const img_raster &page, const PangoColor &color)
{
    std::vector<uint16_t> values(static_cast<size_t>(page.samples),
                                 UINT16_MAX); // what lies over all is opaque
    const uint16_t colors[] = {color.red, color.green, color.blue};
    if (page.samples < 3) {
        // The weights add up to 1000, so white stays 65535, and the sums fit an int.
        const auto gray =
            static_cast<uint16_t>((299 * color.red + 587 * color.green + 114 * color.blue) / 1000);
        values[0] = page.photometric == PHOTOMETRIC_MINISWHITE ? static_cast<uint16_t>(~gray) : gray;
    } else {
        // Inks take light away, so they are the complement: pure red becomes 0, 65535, 65535 and
        // no black.
        const bool inks = page.photometric == PHOTOMETRIC_SEPARATED;
        for (size_t i = 0; i < 3; ++i)
            values[i] = inks ? static_cast<uint16_t>(~colors[i]) : colors[i];
        if (inks && page.samples > 3)
            values[3] = 0; // the three make any colour, black too
    }
    std::vector<uint8_t> pixel;
    // The 16-bit values are narrowed to what the raster holds: both bytes in the machine's order,
    // the high byte, or for 1 bit 255 from 32768 up and 0 below.
    for (const uint16_t value : values)
        if (page.bits == 16)
            pixel.insert(pixel.end(), {reinterpret_cast<const uint8_t *>(&value)[0],
                                       reinterpret_cast<const uint8_t *>(&value)[1]});
        else
            pixel.push_back(static_cast<uint8_t>(page.bits == 1 ? (value >> 15) * 255 : value >> 8));
    return pixel;
}

std::vector<uint8_t> white_of(const img_raster &page)
{
    return pixel_of(page, {UINT16_MAX, UINT16_MAX, UINT16_MAX});
}

// The size of `pixel` is also the step from one pixel to the next, so it must be exactly one pixel
// of the page.
void fill_row(uint8_t *row, int count, const std::vector<uint8_t> &pixel)
{
    for (int i = 0; i < count; ++i, row += pixel.size())
        memcpy(row, pixel.data(), pixel.size());
}

// ---- pixels that change their places ----

template <size_t size>
struct pixel_bytes {
    // Plain bytes need no alignment and leave no padding, so a row can be treated as an array of
    // these and a pixel moves by one assignment.
    uint8_t bytes[size];
};

// Calls `work` with the type that holds a pixel of the page.
template <class function>
void with_pixels(const img_raster &page, function work)
{
    // One to four samples of one byte give 1 to 4, of two bytes 2, 4, 6 or 8; the last is left to
    // the default.
    switch (page.pixel_size()) {
    case 1: return work(pixel_bytes<1>());
    case 2: return work(pixel_bytes<2>());
    case 3: return work(pixel_bytes<3>());
    case 4: return work(pixel_bytes<4>());
    case 6: return work(pixel_bytes<6>());
    default: return work(pixel_bytes<8>());
    }
}

// A quarter to the right, in squares that stay in the processor's cache.
template <class pixel>
void turn_right(const img_raster &from, const img_raster &to)
{
    // Every step in x reads another row of the source. Going through 64 columns for all rows of a
    // band before moving on uses the same 64 source rows again and again.
    constexpr int SIDE = 64;
    each_band(to.height, [&](int top, int bottom) {
        for (int left = 0; left < to.width; left += SIDE)
            for (int y = top; y < bottom; ++y) {
                // The left column of the result is the bottom row of the source: with a source 2
                // high, out[0] comes from row 1 and out[1] from row 0.
                auto *out = reinterpret_cast<pixel *>(to.row(y));
                for (int x = left; x < std::min(left + SIDE, to.width); ++x)
                    out[x] = reinterpret_cast<const pixel *>(from.row(from.height - 1 - x))[y];
            }
    });
}

// With both flags set this is a half turn. The result is separate memory, as the copying reads and
// writes different rows at once and must not overlap.
img_raster_ptr mirror(const img_raster &page, bool across, bool down)
{
    const auto made = raster_new(page, page.width, page.height);
    if (!made)
        return {};
    with_pixels(page, [&]<class pixel>(pixel) {
        each_band(page.height, [&](int top, int bottom) {
            for (int y = top; y < bottom; ++y) {
                const auto *from = reinterpret_cast<const pixel *>(page.row(down ? page.height - 1 - y : y));
                auto *out = reinterpret_cast<pixel *>(made->row(y));
                across ? std::reverse_copy(from, from + page.width, out) : std::copy_n(from, page.width, out);
            }
        });
    });
    return made;
}

// Quarters count to the right and must be 0 to 3. For 0 the caller gets the very same page, not a
// copy.
img_raster_ptr turn(const img_raster_ptr &page, int quarters)
{
    if (quarters == 0)
        return page;
    if (quarters == 2)
        return mirror(*page, true, true);
    auto turned = raster_new(*page, page->height, page->width);
    if (!turned)
        return {};
    // Width and height have changed places, so the place and the two resolutions must follow.
    std::swap(turned->x, turned->y);
    std::swap(turned->x_dpi, turned->y_dpi);
    with_pixels(*page, [&]<class pixel>(pixel) { turn_right<pixel>(*page, *turned); });
    // Three quarters are made of one quarter and a half turn, so turn_right is the one routine
    // that exchanges rows and columns.
    return quarters == 1 ? turned : turn(turned, 2);
}

// As TIFF counts how a picture lies in its file.
img_raster_ptr set_upright(const img_raster_ptr &page, int orientation)
{
    // The four orientations that lie on their side are first turned; two of them are upright then,
    // the other two still need the mirror below.
    const img_raster_ptr turned =
        clv_img_lies_on_side(orientation) ? turn(page, orientation == ORIENTATION_LEFTBOT ? 3 : 1) : page;
    // If the turn found no memory, this picks the default branch, which hands the null on without
    // touching it.
    switch (turned ? orientation : ORIENTATION_TOPLEFT) {
    case ORIENTATION_TOPRIGHT:
    case ORIENTATION_LEFTTOP: return mirror(*turned, true, false);
    case ORIENTATION_BOTRIGHT: return mirror(*turned, true, true);
    case ORIENTATION_BOTLEFT:
    case ORIENTATION_RIGHTBOT: return mirror(*turned, false, true);
    default: return turned;
    }
}

// ---- pixels between pixels ----

// Where a place of the result comes from: (a x + b y + c, d x + e y + f) / (g x + h y + i).
struct projection {
    // The defaults of the last three make the depth 1 everywhere, which suits a plain rotation
    // that gives six numbers.
    double a, b, c, d, e, f, g = 0, h = 0, i = 1;

    double depth(double x, double y) const { return g * x + h * y + i; } // above 0 in front of the horizon
    img_raster_point operator()(double x, double y) const
    {
        const double w = depth(x, y);
        return {(a * x + b * y + c) / w, (d * x + e * y + f) / w};
    }
};

// Takes each point of `from` to the one of `to`. Nothing: three of them lie in a line.
std::optional<projection> project(const img_raster_quad &from, const img_raster_quad &to)
{
    // Eight unknowns, as the ninth is fixed at 1. A pair of points gives two equations, from u *
    // (g x + h y + 1) = a x + b y + c and the same for v.
    constexpr int SIZE = 8;
    double rows[SIZE][SIZE + 1] = {};
    for (size_t i = 0; i < from.size(); ++i) {
        const auto [x, y] = from[i];
        const auto [u, v] = to[i];
        // For (2, 3) going to (5, 7), row_x is 2, 3, 1, 0, 0, 0, -10, -15 and the right side 5.
        const double row_x[] = {x, y, 1, 0, 0, 0, -x * u, -y * u, u},
                     row_y[] = {0, 0, 0, x, y, 1, -x * v, -y * v, v};
        std::copy(std::begin(row_x), std::end(row_x), rows[2 * i]);
        std::copy(std::begin(row_y), std::end(row_y), rows[2 * i + 1]);
    }
    for (int i = 0; i < SIZE; ++i) {
        // The largest number left in the column becomes the divisor, which keeps rounding errors
        // small. If even that is nearly 0, the equations have no single solution.
        int best = i;
        for (int j = i + 1; j < SIZE; ++j)
            if (std::fabs(rows[j][i]) > std::fabs(rows[best][i]))
                best = j;
        if (std::fabs(rows[best][i]) < 1e-9)
            return {};
        std::swap(rows[i], rows[best]);
        // The factor is taken before the inner loop changes rows[j][i]. Columns left of i are 0 in
        // the pivot row already, so k can start at i.
        for (int j = 0; j < SIZE; ++j)
            if (const double factor = rows[j][i] / rows[i][i]; j != i)
                for (int k = i; k <= SIZE; ++k)
                    rows[j][k] -= factor * rows[i][k];
    }
    double all[SIZE + 1];
    // The rows were cleared above and below the diagonal but not scaled, so the division is still
    // due.
    for (int i = 0; i < SIZE; ++i)
        all[i] = rows[i][SIZE] / rows[i][i];
    all[SIZE] = 1;
    // Changing the sign of all nine numbers leaves the mapping the same but turns the depth
    // around. The first point is thus put in front of the horizon, as callers test for a depth
    // above 0.
    if (all[6] * from[0].x + all[7] * from[0].y + 1 < 0)
        std::ranges::transform(all, all, std::negate());
    return projection{all[0], all[1], all[2], all[3], all[4], all[5], all[6], all[7], all[8]};
}

// The curve of Catmull and Rom through four neighbours keeps letters sharp.
struct curve {
    // Weights are worked out once for 256 places between two pixels, each taken at the middle of
    // its step. The four add up to 1, so even areas keep their level; halfway they are about
    // -0.06, 0.56, 0.56 and -0.06.
    static constexpr int STEPS = 256;
    float weights[STEPS][4];

    curve()
    {
        for (int i = 0; i < STEPS; ++i) {
            const float t = (static_cast<float>(i) + 0.5f) / STEPS, t2 = t * t, t3 = t2 * t;
            const float row[] = {(-t3 + 2 * t2 - t) / 2, (3 * t3 - 5 * t2 + 2) / 2,
                                 (-3 * t3 + 4 * t2 + t) / 2, (t3 - t2) / 2};
            std::copy(std::begin(row), std::end(row), weights[i]);
        }
    }
};

template <class sample, int samples>
void read_between(const img_raster &from, double x, double y, sample *out)
{
    // Built on the first call, which C++ guards when several threads arrive together.
    static const curve through;
    // x and y count from pixel centres and can go down to -0.5, so floor is needed: -0.5 gives -1,
    // where a cast would give 0.
    const int left = static_cast<int>(std::floor(x)), top = static_cast<int>(std::floor(y));
    // For a tiny negative x the difference can round to 1 and the index to 256; the remainder
    // keeps it inside the table.
    const float *across = through.weights[static_cast<int>((x - left) * curve::STEPS) % curve::STEPS];
    const float *down = through.weights[static_cast<int>((y - top) * curve::STEPS) % curve::STEPS];
    int columns[4];
    // Beyond the edge the border pixel is repeated: with left at -1 the columns are 0, 0, 0 and 1.
    for (int i = 0; i < 4; ++i)
        columns[i] = std::clamp(left + i - 1, 0, from.width - 1) * samples;
    float sums[samples] = {};
    // Four rows are blended across first, then their sums down, sample by sample.
    for (int j = 0; j < 4; ++j) {
        const auto *row =
            reinterpret_cast<const sample *>(from.row(std::clamp(top + j - 1, 0, from.height - 1)));
        for (int s = 0; s < samples; ++s) {
            float sum = 0;
            for (int i = 0; i < 4; ++i)
                sum += across[i] * static_cast<float>(row[columns[i] + s]);
            sums[s] += down[j] * sum;
        }
    }
    constexpr auto most = static_cast<float>(std::numeric_limits<sample>::max());
    // Negative weights can carry a sum past either end, so it is clamped before the cast. Adding
    // 0.5 rounds, and 255.5 still becomes 255.
    for (int s = 0; s < samples; ++s)
        out[s] = static_cast<sample>(std::clamp(sums[s], 0.0f, most) + 0.5f);
}

// Works backwards: for a pixel of the result, `source` tells where on the page it comes from, so
// no pixel is left unset. `white` must be one pixel of this sample type and count.
template <class sample, int samples>
void warp_rows(const img_raster &from, const img_raster &to, const projection &source,
               const std::vector<uint8_t> &white)
{
    each_band(to.height, [&](int top, int bottom) {
        for (int y = top; y < bottom; ++y) {
            auto *out = reinterpret_cast<sample *>(to.row(y));
            for (int x = 0; x < to.width; ++x, out += samples) {
                // The middle of the pixel in page coordinates, not its corner; read_between gets
                // the half taken off again, since it counts from centres.
                const double at_x = to.x + x + 0.5, at_y = to.y + y + 0.5;
                // On the horizon this divides by 0. The point is not used then, because the depth
                // test below fails.
                const img_raster_point at = source(at_x, at_y);
                const double left = at.x - from.x, above = at.y - from.y;
                // Behind the horizon there is no page.
                if (source.depth(at_x, at_y) > 0 && left >= 0 && above >= 0 && left < from.width &&
                    above < from.height)
                    read_between<sample, samples>(from, left - 0.5, above - 0.5, out);
                else
                    memcpy(out, white.data(), white.size());
            }
        }
    });
}

img_raster_ptr warp(const img_raster &page, const projection &source, const img_raster_rect &area)
{
    const auto made = raster_new(page, area.width, area.height);
    if (!made)
        return {};
    // warp_rows reads the place to find its page coordinates, so it must be set before the rows
    // are made.
    made->x = area.x;
    made->y = area.y;
    const std::vector<uint8_t> white = white_of(page);
    // Sample type and count become template arguments, so the inner loops have fixed lengths.
    // Pages of 1 bit go as bytes and may get grey values in between; write_rows later keeps their
    // top bit, which cuts at 128.
    const auto with_samples = [&]<class sample>(sample) {
        switch (page.samples) {
        case 1: return warp_rows<sample, 1>(page, *made, source, white);
        case 2: return warp_rows<sample, 2>(page, *made, source, white);
        case 3: return warp_rows<sample, 3>(page, *made, source, white);
        default: return warp_rows<sample, 4>(page, *made, source, white);
        }
    };
    page.bits == 16 ? with_samples(uint16_t()) : with_samples(uint8_t());
    return made;
}

// Around the points, in whole pixels; not more for what a calculation rounds.
img_raster_rect around(const img_raster_quad &points)
{
    // Without it an edge calculated as 100.0000001 would round up to 101 and add a white column.
    constexpr double ROUNDED = 1e-3;
    const auto [left, right] = std::ranges::minmax(points, {}, &img_raster_point::x);
    const auto [top, bottom] = std::ranges::minmax(points, {}, &img_raster_point::y);
    const int x = static_cast<int>(std::floor(left.x + ROUNDED)),
              y = static_cast<int>(std::floor(top.y + ROUNDED));
    return {x, y, static_cast<int>(std::ceil(right.x - ROUNDED)) - x,
            static_cast<int>(std::ceil(bottom.y - ROUNDED)) - y};
}

// What the area and the page share; below 1 wide or high: nothing.
img_raster_rect common(const img_raster_rect &area, const img_raster &page)
{
    const int left = std::max(area.x, page.x), top = std::max(area.y, page.y);
    // In 64 bits, because a crop to the far edge passes INT_MAX as width, and adding x could
    // overflow an int.
    const int64_t right = std::min(int64_t{area.x} + area.width, int64_t{page.x} + page.width),
                  bottom = std::min(int64_t{area.y} + area.height, int64_t{page.y} + page.height);
    return {left, top, static_cast<int>(std::max<int64_t>(right - left, 0)),
            static_cast<int>(std::max<int64_t>(bottom - top, 0))};
}

img_raster_quad corners(const img_raster &page)
{
    // Clockwise from the top left. Right and bottom are outer edges, not the last pixels: a page
    // 10 wide at 0 ends at 10.
    const double left = page.x, top = page.y, right = left + page.width, bottom = top + page.height;
    return {{{left, top}, {right, top}, {right, bottom}, {left, bottom}}};
}

// ---- files ----

// Pages whose samples can be worked on as they are.
bool is_plain(TIFF *tiff, const tiff_layout &page, int photometric)
{
    const bool gray = photometric == PHOTOMETRIC_MINISWHITE || photometric == PHOTOMETRIC_MINISBLACK;
    const bool colors = photometric == PHOTOMETRIC_RGB || photometric == PHOTOMETRIC_SEPARATED;
    // What fails here, such as palettes, separate planes, floating-point samples or 4 bits, is
    // left to read_colors. One bit needs a single sample, since its bits are spread out to one
    // byte per pixel.
    return !page.separate() &&
           tiff_tag(tiff, TIFFTAG_SAMPLEFORMAT, uint16_t{SAMPLEFORMAT_UINT}) == SAMPLEFORMAT_UINT &&
           ((gray && page.samples <= 2) || (colors && page.samples >= 3 && page.samples <= 4)) &&
           (page.bits == 8 || page.bits == 16 || (page.bits == 1 && page.samples == 1));
}

// The tags say what its samples mean, JPEG data said so itself.
int colors_of(TIFF *tiff, const tiff_layout &page)
{
    const int photometric = tiff_tag(tiff, TIFFTAG_PHOTOMETRIC, uint16_t{PHOTOMETRIC_MINISWHITE});
    if (page.compression != COMPRESSION_JPEG || photometric != PHOTOMETRIC_YCBCR)
        return photometric;
    // Makes libtiff hand out RGB instead of YCbCr. It must be set before the first row is decoded,
    // and the returned meaning must match it.
    TIFFSetField(tiff, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
    return PHOTOMETRIC_RGB;
}

std::shared_ptr<img_raster> read_samples(TIFF *tiff)
{
    const tiff_layout page = tiff_read_layout(tiff);
    const int photometric = colors_of(tiff, page);
    if (!is_plain(tiff, page, photometric) || page.width > CLV_IMG_LONGEST)
        return {};
    // Carries just the format; raster_new adds size and memory.
    img_raster like;
    like.bits = page.bits;
    like.samples = page.samples;
    like.photometric = photometric;
    auto raster = raster_new(like, page.width, page.length);
    if (!raster)
        return {};
    tiff_row_reader rows(tiff, page, 0, true);
    for (int y = 0; y < raster->height; ++y) {
        const uint8_t *row = rows.next();
        if (!row)
            return {};
        // A set bit becomes 255 and a clear one 0, whichever of them is black; the photometric
        // value still tells that.
        if (page.bits == 1)
            clv_img_bit_to_gray(row, raster->row(y), 255, 0, page.width);
        else
            memcpy(raster->row(y), row, page.row_size());
    }
    return raster;
}

// Palettes, planes and the like, as views show them.
std::shared_ptr<img_raster> read_colors(const std::string &path, const clv_img_load_options &options = {})
{
    const std::shared_ptr<clv_img> image = clv_load_image(path.c_str(), options).image;
    if (!image)
        return {};
    // The raster shares the loaded picture instead of copying its pixels. Resolution is left to
    // the caller.
    auto raster = std::make_shared<img_raster>();
    raster->width = image->width;
    raster->height = image->height;
    raster->samples = image->bytes_per_pixel();
    raster->photometric = raster->samples == 1 ? PHOTOMETRIC_MINISBLACK : PHOTOMETRIC_RGB;
    raster->memory = image;
    return raster;
}

bool write_rows(const img_raster &page, TIFF *out)
{
    // One byte more than width / 8, so that a last, partly filled byte has room.
    std::vector<uint8_t> bits(static_cast<size_t>(page.width) / 8 + 1);
    for (int y = 0; y < page.height; ++y) {
        uint8_t *row = page.row(y);
        if (page.bits == 1) {
            // The bits are added with |=, so those of the row before must go first. Pixel 10 lands
            // in byte 1 as 0x80 >> 2 = 0x20.
            std::ranges::fill(bits, uint8_t{0});
            for (int x = 0; x < page.width; ++x)
                bits[static_cast<size_t>(x / 8)] |= static_cast<uint8_t>((row[x] & 0x80) >> x % 8);
            row = bits.data();
        }
        if (TIFFWriteScanline(out, row, static_cast<uint32_t>(y)) != 1)
            return false;
    }
    return true;
}

} // namespace

img_raster_ptr img_raster_read(const std::string &path)
try {
    const std::shared_ptr<TIFF> file(openSrcImage(path.c_str()).tiff);
    // No TIFF handle, an unsuitable layout or an unreadable row leads to the second way,
    // read_colors.
    std::shared_ptr<img_raster> page = file ? read_samples(file.get()) : nullptr;
    const bool as_it_is = page != nullptr;
    if (!page)
        page = read_colors(path);
    if (!page) {
        LogPrint(LOG_TIME, "img_raster_read: ERROR cannot read >%s<\n", path.c_str());
        return {};
    }
    const clv_img_header header = clv_img_check_get_wh(path.c_str());
    // Keeps the source open as long as the page or a raster made from it lives; img_raster_write
    // takes texts and the colour profile from there.
    page->file = file;
    page->has_own_colours = as_it_is;
    if (!as_it_is) {
        page->x_dpi = header.x_dpi;
        page->y_dpi = header.y_dpi;
        return page;
    }
    const bool on_side = clv_img_lies_on_side(header.orientation), is_pdf = header.format == IMG_TYPE_NONE;
    // Where the header names no format, the resolution comes from the TIFF tags, rounded to whole
    // dots.
    const auto dots = [&](uint32_t tag, int known) {
        return is_pdf ? static_cast<int>(std::lround(tiff_tag(file.get(), tag, 0.0f))) : known;
    };
    // For a page on its side the header's values are exchanged here, and turn() exchanges them
    // back, so the upright page ends with those of the header. Hence set_upright must come last.
    page->x_dpi = dots(TIFFTAG_XRESOLUTION, on_side ? header.y_dpi : header.x_dpi);
    page->y_dpi = dots(TIFFTAG_YRESOLUTION, on_side ? header.x_dpi : header.y_dpi);
    return set_upright(page, tiff_tag(file.get(), TIFFTAG_ORIENTATION, uint16_t{ORIENTATION_TOPLEFT}));
} catch (const std::bad_alloc &) {
    LogPrint(LOG_TIME, "img_raster_read: ERROR no memory for >%s<\n", path.c_str());
    return {};
}

img_raster_ptr img_raster_read_reduced(const std::string &path, int part)
{
    const clv_img_header header = clv_img_check_get_wh(path.c_str());
    // `part` divides and must not be 0. A width of 2480 and a part of 4 ask for 620; a side
    // shorter than `part` would give 0 and is raised to 1.
    const auto page = read_colors(path, {.fit_width = std::max(header.width / part, 1),
                                         .fit_height = std::max(header.height / part, 1)});
    if (page) {
        // Fewer pixels on the same paper: 300 dots become 75 for a part of 4.
        page->x_dpi = header.x_dpi / part;
        page->y_dpi = header.y_dpi / part;
    }
    return page;
}

bool img_raster_write(const img_raster &page, const std::string &path)
{
    constexpr size_t STRIP = 1 << 20;
    const clv_tiff out = clv_TIFFOpen(path.c_str(), "w8");
    if (!out)
        return false;
    tiff_begin_page(out.get(), {.width = page.width,
                                .length = page.height,
                                .bits = page.bits,
                                .samples = page.samples,
                                .photometric = page.photometric});
    // Strips of about 1 MiB as held in memory: rows of 600 bytes give 1747 + 1. The added row
    // keeps the number above 0 for very long rows. Tags like this one must be set before the first
    // row is written.
    TIFFSetField(out.get(), TIFFTAG_ROWSPERSTRIP, static_cast<uint32_t>(STRIP / page.memory->row_size + 1));
    tiff_set_resolution(out.get(), page.x_dpi, page.y_dpi);
    // The last sample is opacity here. Four samples of another kind are four inks and get no such
    // tag.
    if (page.samples == 2 || (page.samples == 4 && page.photometric == PHOTOMETRIC_RGB)) {
        const uint16_t opacity = EXTRASAMPLE_UNASSALPHA;
        TIFFSetField(out.get(), TIFFTAG_EXTRASAMPLES, 1, &opacity);
    }
    if (page.file) {
        tiff_copy_texts(page.file.get(), out.get());
        // A profile describes the file's own samples and would be wrong for converted ones.
        if (page.has_own_colours)
            cpTag(page.file.get(), out.get(), TIFFTAG_ICCPROFILE);
    }
    // Rows may still wait in libtiff's buffer, so a failing flush counts as a failed write as
    // well.
    return write_rows(page, out.get()) && TIFFFlush(out.get());
}

img_raster_ptr img_raster_rotate(const img_raster_ptr &page, double degrees)
{
    constexpr double FULL = 360, EXACT = 1e-6;
    // Infinity or NaN could not be cast to an int below.
    if (!std::isfinite(degrees))
        return {};
    // The nearest quarter is done exactly, leaving a slant of at most 45 degrees: 100 is one
    // quarter and 10 degrees, -100 is three quarters to the right and -10.
    const double quarters = std::round(degrees / 90), slant = degrees - quarters * 90;
    // fmod keeps even huge angles within an int, and the added 4 lifts negative quarters: -1
    // becomes 3.
    const img_raster_ptr turned = turn(page, (static_cast<int>(std::fmod(quarters, 4)) + 4) % 4);
    // Without a slant the pixels were just moved, so nothing is blurred by resampling.
    if (!turned || std::fabs(slant) < EXACT)
        return turned;
    const double angle = slant * 2 * std::numbers::pi / FULL, cosine = std::cos(angle),
                 sine = std::sin(angle);
    const double x = turned->x + turned->width / 2.0,
                 y = turned->y + turned->height / 2.0; // stays where it is
    // The turned corners tell how large the result must be to hold the whole page; what lies
    // outside the page turns white.
    img_raster_quad points = corners(*turned);
    for (img_raster_point &at : points)
        at = {x + (at.x - x) * cosine - (at.y - y) * sine, y + (at.x - x) * sine + (at.y - y) * cosine};
    // The opposite rotation about the same centre, as warp asks where a pixel comes from.
    const projection back = {cosine, sine,   x - x * cosine - y * sine,
                             -sine,  cosine, y + x * sine - y * cosine};
    return warp(*turned, back, around(points));
}

img_raster_ptr img_raster_mirror(const img_raster_ptr &page, bool horizontal)
{
    // Horizontal exchanges left and right, otherwise top and bottom change places. The page must
    // not be null.
    return mirror(*page, horizontal, !horizontal);
}

img_raster_ptr img_raster_fill(const img_raster_ptr &page, const std::vector<img_raster_patch> &patches)
{
    const auto made = raster_new(*page, page->width, page->height);
    if (!made)
        return {};
    // Copied as one block with the ends of the rows, so both pictures need the same row size.
    memcpy(made->row(0), page->row(0), std::min(made->memory->data_size(), page->memory->data_size()));
    for (const auto &[area, color] : patches) {
        // An unknown colour is logged and its patch still painted, in the black set here. Later
        // patches cover earlier ones.
        PangoColor parsed = {};
        if (!pango_color_parse(&parsed, color.c_str()))
            LogPrint(LOG_TIME, "img_raster_fill: unknown colour >%s<\n", color.c_str());
        const std::vector<uint8_t> pixel = pixel_of(*page, parsed);
        // Cut to the page first, so that a patch partly or wholly outside writes nothing beyond
        // the rows.
        const img_raster_rect part = common(area, *page);
        for (int y = 0; y < part.height; ++y)
            fill_row(made->row(part.y - page->y + y) + static_cast<size_t>(part.x - page->x) * pixel.size(),
                     part.width, pixel);
    }
    return made;
}

img_raster_ptr img_raster_crop(const img_raster_ptr &page, const img_raster_rect &area)
{
    // A width or height of 0 or less means up to the far edge: on a page 100 wide at 0, x = 90
    // with width 0 gives 10 columns.
    const img_raster_rect part = common(
        {area.x, area.y, area.width > 0 ? area.width : INT_MAX, area.height > 0 ? area.height : INT_MAX},
        *page);
    if (part.width == page->width && part.height == page->height)
        return page;
    // An area beside the page ends in null, just as lack of memory does.
    const auto made =
        part.width > 0 && part.height > 0 ? raster_new(*page, part.width, part.height) : nullptr;
    if (!made)
        return {};
    // The piece keeps its place on the old page, so later areas can go on using the same
    // coordinates.
    made->x = part.x;
    made->y = part.y;
    const size_t size = page->pixel_size();
    for (int y = 0; y < part.height; ++y)
        memcpy(made->row(y), page->row(part.y - page->y + y) + static_cast<size_t>(part.x - page->x) * size,
               size * static_cast<size_t>(part.width));
    return made;
}

img_raster_ptr img_raster_rectify(const img_raster_ptr &page, const img_raster_quad &from,
                                  const img_raster_quad &to, const img_raster_rect *area)
{
    // `back` is what warp needs; `there` finds where the corners of the page end up.
    const std::optional<projection> back = project(to, from), there = project(from, to);
    if (!back || !there)
        return {};
    // A side that runs toward the horizon would never end.
    img_raster most = *page;
    // Room for one page on every side: a page 100 wide at 0 may reach from -100 to 200. The pixels
    // of this copy are not used, just its rectangle.
    most.x -= page->width;
    most.y -= page->height;
    most.width *= 3;
    most.height *= 3;
    // Stays in force when no area is given and a corner lies on or behind the horizon, since such
    // a corner has no usable place in the result.
    img_raster_rect made = {most.x, most.y, most.width, most.height};
    img_raster_quad points = corners(*page);
    if (area) {
        made = common(*area, most);
    } else if (std::ranges::all_of(points, [&](auto at) { return there->depth(at.x, at.y) > 0; })) {
        for (img_raster_point &at : points) {
            at = (*there)(at.x, at.y);
            // Clamped while still double, as a corner close to the horizon may land too far away
            // for an int.
            at = {std::clamp(at.x, double(most.x), double(most.x) + most.width),
                  std::clamp(at.y, double(most.y), double(most.y) + most.height)};
        }
        made = around(points);
    }
    return made.width > 0 && made.height > 0 ? warp(*page, *back, made) : nullptr;
}
