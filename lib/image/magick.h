#pragma once

// ImageMagick 6 or 7, the same to our code. Whoever includes this links kvn-magick. Programs call
// magick_limits() first.
#if __has_include(<MagickWand/MagickWand.h>)
#include <MagickWand/MagickWand.h>
#else
#include <wand/MagickWand.h>
#endif

#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

struct magick_delete {
    void operator()(MagickWand *wand) const { DestroyMagickWand(wand); }
};
using magick_wand = std::unique_ptr<MagickWand, magick_delete>; // the pages of one image file

// Thrown by every function here, with ImageMagick's own text where there is one.
struct magick_error : std::runtime_error {
    using std::runtime_error::runtime_error;
};

magick_wand magick_new();

// For the result of a call on the wand: throws when it said no.
void magick_check(const magick_wand &wand, MagickBooleanType result);

enum magick_pages { MAGICK_ALL_PAGES, MAGICK_FIRST_PAGE }; // a page can take 100 MB of memory

// Reads an image file and stands at its first page. The first bytes tell the format, and only formats
// that hold nothing but pixels are read: ImageMagick sees no name that it could take for a format, an option
// or a list of files, and no file that it would have to run. Throws for damaged pictures too.
void magick_read(const magick_wand &wand, const char *path, magick_pages pages = MAGICK_ALL_PAGES);

// Writes all pages in the format that the path's extension names, else in the one they came in. The file is
// replaced whole or not at all. Colours that the format cannot tell become those of screens.
void magick_write(const magick_wand &wand, const char *path);

// Removes ImageMagick's temporary files, which hold pixels for which there is no memory: gigabytes. For a
// program that a signal is about to end; others lose them with their pictures.
void magick_clean();

std::string magick_format(const magick_wand &wand); // that the current page came in, by ImageMagick's name

std::string magick_profile(const magick_wand &wand); // ICC, of the current page; empty: none

// The current page as it is meant to be seen, however it lay in its file.
void magick_set_upright(const magick_wand &wand);

// Scales the current page to so many dots per inch. One that doesn't say its own has 300.
void magick_resample(const magick_wand &wand, double dpi);

// The bits that the first `count` channels of the current page need. Empty: unknown.
std::vector<size_t> magick_channel_depths(const magick_wand &wand, size_t count);
