#pragma once

#include "image/clv_img_check.h"
#include "image/clv_img_load.h"

#include <csetjmp>
#include <cstdio>
#include <memory>
#include <vector>

// What the image file readers share, and what else takes image files apart.

// An open image file, at its first byte.
struct img_file {
    std::string path;
    std::unique_ptr<FILE, int (*)(FILE *)> stream{nullptr, fclose};
    uint64_t size = 0;
    int format = IMG_TYPE_NONE;

    // The pixels that the header promises can come from a file of this size, if a byte of it becomes at
    // most `expansion` bytes of samples. Keeps a few hostile bytes from claiming all memory.
    bool can_hold(const clv_img_header &header, double expansion) const;
};

// Takes the rows that a reader decodes, from top to bottom, and makes the picture of them: whole, or
// reduced on the way to what the caller wants to see.
class img_rows
{
public:
    explicit img_rows(const clv_img_load_options &options) : options_(options) {}

    // By how much the picture may shrink before it is smaller than wanted. A reader that can shrink while
    // decoding saves the time; its rows are then smaller than the header says.
    int reduction(const clv_img_header &header) const;

    // False: no memory.
    bool begin(const clv_img_header &header, clv_img_pixel pixel_type)
    {
        return begin(header, pixel_type, header.width, header.height);
    }
    bool begin(const clv_img_header &header, clv_img_pixel pixel_type, int width, int height);
    clv_img &image() { return *image_; }
    void set_profile(std::string icc_profile) { icc_profile_ = std::move(icc_profile); } // of the rows

    uint8_t *next() { return reduction_ > 1 ? row_.data() : image_->row(y_); } // where the next row belongs
    bool stored(); // it is there. False: stop reading
    bool stopped() const { return options_.stop.stop_requested(); }

    std::shared_ptr<clv_img> finish(); // upright. Null: no memory

private:
    struct size {
        int width, height;
    };
    size fit(const clv_img_header &header) const; // what the picture shall fit into, as it lies in the file
    void add_row();

    const clv_img_load_options &options_;
    std::shared_ptr<clv_img> image_;
    int width_ = 0, height_ = 0; // of the rows that come
    int y_ = 0;                  // rows that came
    int fit_width_ = 0, fit_height_ = 0;
    int orientation_ = 1;
    int reduction_ = 1;          // each pixel is the average of so many columns and rows
    std::vector<uint8_t> row_;   // the next row, when it is to be reduced
    std::vector<uint32_t> sums_; // of the last rows
    int percent_ = 0;
    std::string icc_profile_;
};

// The colours that 1, 2, 4 or 8 bits a pixel stand for.
class img_colors
{
public:
    explicit img_colors(int bits) : colors(size_t{1} << bits), bits_(bits) {}

    std::vector<uint32_t> colors; // 0x00RRGGBB

    void set_gray(bool zero_is_black);
    clv_img_pixel pixel_type() const; // CLV_IMG_GRAY unless there is a colour among them
    void expand(const uint8_t *packed, uint8_t *out, int width, clv_img_pixel pixel_type) const;

private:
    int bits_;
};

// libjpeg and libpng give up by jumping out of their functions. `step` calls them and nothing else, since
// the jump skips destructors; an error handler then does longjmp(place, 1).
struct library_escape {
    jmp_buf place;

    template <class calls>
    bool run(calls step)
    {
        if (setjmp(place))
            return false;
        step();
        return true;
    }
};

// One file format. All start at the file's first byte. The header tells of the picture as it lies in the
// file.
struct img_reader {
    bool (*header)(img_file &file, clv_img_header &header);
    clv_img_load_error (*load)(img_file &file, img_rows &rows);
    std::string (*profile)(img_file &file) = nullptr; // its ICC profile; null: the format has none
};
extern const img_reader jpeg_reader, tiff_reader, png_reader, bmp_reader, pnm_reader;

const img_reader *img_reader_of(int format); // null: none
// Who forgets to name a document, and gives only its pages, names one of them. True: a page lies there, and
// no earlier document of such a format.
bool img_is_page(const char *document, std::initializer_list<int> formats);
// Opens the file and looks at its first bytes. False: errno says why.
bool img_file_open(const char *path, img_file &file);
// The file's resolution in dots per inch, rounded; 0 for one that makes no sense.
int img_dpi(double dots, double per_inch);
