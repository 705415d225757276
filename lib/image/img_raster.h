#pragma once

#include "image/clv_img.h"
#include "image/clv_tiff.h"

#include <array>
#include <memory>
#include <string>
#include <vector>

// A page as it is worked on, its samples as exact as in its file: a fax page stays black and white, and 16
// bits stay 16. Each step gives a new one, and leaves the old one as it is; null: no memory, or nothing would
// be left.
//
// Places count on the page, from the top left corner that it had when it was read or last turned by quarters.
// The raster knows where on it its first pixel lies: what a slant adds around the page moves nothing.
struct img_raster {
    int x = 0, y = 0; // of the first pixel
    int width = 0, height = 0;
    int bits = 8;             // of a sample in the file: 1, 8 or 16. In memory, 1 takes a byte, 0 or 255
    int samples = 1;          // a pixel
    int photometric = 0;      // as TIFF counts: what the samples mean
    int x_dpi = 0, y_dpi = 0; // 0: unknown
    std::shared_ptr<clv_img> memory; // its rows, whatever their pixels are
    std::shared_ptr<TIFF> file;      // whose texts it keeps; may be null
    bool has_own_colours = false;    // which the file's profile tells; else those of screens

    size_t pixel_size() const { return static_cast<size_t>(samples) * (bits == 16 ? 2 : 1); }
    uint8_t *row(int at) const { return memory->row(at); }
};
using img_raster_ptr = std::shared_ptr<const img_raster>;

struct img_raster_rect {
    int x = 0, y = 0, width = 0, height = 0;
};
struct img_raster_point {
    double x = 0, y = 0;
};
using img_raster_quad = std::array<img_raster_point, 4>;

// The first page of an image file. Null: it cannot be read; the log says why.
img_raster_ptr img_raster_read(const std::string &path);
// Scaled down, in 8 bits, each side to so small a part or a little less.
img_raster_ptr img_raster_read_reduced(const std::string &path, int part);
// As a BigTIFF file without compression. False: the disk did not take it.
bool img_raster_write(const img_raster &page, const std::string &path);

img_raster_ptr img_raster_rotate(const img_raster_ptr &page, double degrees); // clockwise, on white
img_raster_ptr img_raster_mirror(const img_raster_ptr &page, bool horizontal);

struct img_raster_patch {
    img_raster_rect area;
    std::string color; // "#rrggbb", or a name that Pango knows; black for others
};
img_raster_ptr img_raster_fill(const img_raster_ptr &page, const std::vector<img_raster_patch> &patches);
// The part of it that lies there. Without a width or height, up to the page's edge.
img_raster_ptr img_raster_crop(const img_raster_ptr &page, const img_raster_rect &area);
// As if the points `from` lay at `to`. With `area`, only what comes to lie there.
img_raster_ptr img_raster_rectify(const img_raster_ptr &page, const img_raster_quad &from,
                                  const img_raster_quad &to, const img_raster_rect *area = nullptr);
