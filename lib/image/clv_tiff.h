#pragma once

#include <cstdint>
#include <memory>
#include <tiffio.h>

struct tiff_close {
    void operator()(TIFF *tiff) const { TIFFClose(tiff); }
};
using clv_tiff = std::unique_ptr<TIFF, tiff_close>;

// Opens a TIFF file with libtiff's mode letters; what libtiff has to say goes to the process log. Null:
// it cannot be opened. What is read begins with the first page.
clv_tiff clv_TIFFOpen(const char *path, const char *mode);
// The same for a file that is open already, and stays open; `name` stands in messages.
clv_tiff clv_TIFFFdOpen(int fd, const char *name, const char *mode);

// Smaller copies of a page, for a quick look, and masks are no pages, unless there is nothing else.
bool tiff_is_page(TIFF *tiff);
// Cameras can write the page itself where few programs look, and only a smaller copy where all do. Such a
// file is not opened with the mode "r".
bool tiff_lacks_page(TIFF *tiff);
// Goes on to the next page.
enum tiff_step { TIFF_NEXT_PAGE, TIFF_NO_MORE_PAGES, TIFF_PAGE_DAMAGED };
tiff_step tiff_next_page(TIFF *tiff);
// The pages that the file holds beside the first one.
unsigned tiff_other_pages(TIFF *tiff);

// Faults that libtiff has found on this thread so far. After many of them it reads on and reports success: a
// fax that breaks off ends white, a JPEG picture grey.
unsigned clv_tiff_faults();

// The value of a tag, of exactly the type that libtiff has for it. The format's own default stands for one
// that is missing, then `otherwise`.
template <class type>
type tiff_tag(TIFF *tiff, uint32_t number, type otherwise)
{
    type value = otherwise;
    return TIFFGetFieldDefaulted(tiff, number, &value) ? value : otherwise;
}

// Writes the first page as a JPEG file of quality 95 with the same resolution. 0, or 1 and no file.
int clv_tiff2jpeg(const char *tiff_path, const char *jpeg_path);
