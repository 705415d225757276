#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

// What a pixel of a picture in memory is.
enum clv_img_pixel : int {
    CLV_IMG_RGB = 1,     // three bytes: red, green, blue
    CLV_IMG_GRAY = 3,    // one byte: 0 black, 255 white
    CLV_IMG_INDEXED = 4, // as CLV_IMG_RGB; the file had a palette
};

// A picture in memory, its rows from top to bottom. Readers make it, views and tools share it.
struct clv_img {
    int width = 0, height = 0;
    clv_img_pixel pixel_type = CLV_IMG_RGB;
    size_t row_size = 0; // bytes from row to row
    std::unique_ptr<uint8_t[]> pixels;

    int x_resolution = 300, y_resolution = 300; // dots per inch of the picture in its file
    int format = 0;                             // img_type of that file; 0: none
    int file_width = 0, file_height = 0;        // its size there: more than here when loaded to fit
    int file_dpi = 0;                           // that resolution, where the file says it; 0: it does not
    int kind = 0;                               // 2 preview, 3 image: kept for the view that shows it
    std::vector<uint32_t> palette;              // 0x00RRGGBB, of CLV_IMG_INDEXED

    int bytes_per_pixel() const { return pixel_type == CLV_IMG_GRAY ? 1 : 3; }
    uint64_t data_size() const { return uint64_t{row_size} * static_cast<uint64_t>(height); }
    uint8_t *row(int y) { return pixels.get() + row_size * static_cast<size_t>(y); }
    const uint8_t *row(int y) const { return pixels.get() + row_size * static_cast<size_t>(y); }
};

constexpr int CLV_IMG_LONGEST = 1 << 24; // pixels a side: 700 metres at 600 dpi

// The pixels are not cleared. Null, logged, for a side below 1 or above CLV_IMG_LONGEST, and for a picture
// that would take more than half of the computer's memory: filling it would end the program.
std::shared_ptr<clv_img> clv_img_new(int64_t width, int64_t height, clv_img_pixel pixel_type);

// How pictures lie in TIFF files, and in JPEG files of cameras: 1 upright, 3 upside down, 6 and 8 on one
// side, the others mirrored.
constexpr bool clv_img_lies_on_side(int orientation) { return orientation >= 5 && orientation <= 8; }
// The picture as it is meant to be seen. Null: no memory, or there is none.
std::shared_ptr<clv_img> clv_img_set_upright(const std::shared_ptr<clv_img> &image, int orientation);

// The bytes of a row of 1, 2, 4, 8, 16, 24 or 32 bits a pixel, padded to a multiple of 2, 4 or 8 bytes;
// other alignments pad nothing. 0 for any other depth.
uint64_t clv_img_calc_line_size(uint64_t width, int bits, int alignment);

// ---- rows ----

// Bits, the leftmost in the highest place, as bytes.
void clv_img_bit_to_gray(const uint8_t *bits, uint8_t *out, uint8_t set, uint8_t clear, size_t count);
void clv_img_row_rgb_to_gray(const uint8_t *rgb, uint8_t *out, size_t count);
void clv_img_bgr_to_rgb(uint8_t *row, size_t count); // and back
// Left to right; rows of 1 or 8 bits a pixel.
void MiscMirrorLine(uint8_t *row, size_t width, int bits);
