/*
 * Tells file formats by their first bytes, and maps format numbers to names and extensions.
 * clv_read_img_format takes up to 32 bytes from a file and hands them to clv_get_img_format, which
 * walks MAGICS; TYPES then answers by number. Both tables are constant, so nothing is kept between
 * calls.
 */
#include "image/img_type.h"

#include "foundation/log.h"
#include "platform/regular_file.h"

#include <array>
#include <cerrno>
#include <cstdio>
#include <memory>

namespace
{

using namespace std::string_view_literals;

struct type_row {
    const char *name, *extension;
};
// A row's place is its img_type number, so the order must follow the enum; a row put in between
// would shift all below it.
constexpr type_row TYPES[] = {
    // by number
    {"IMG_TYPE_NONE", "unknown"},
    {"IMG_TYPE_PNM_P4", "pbm"},
    {"IMG_TYPE_PNM_P5", "pgm"},
    {"IMG_TYPE_PNM_P6", "ppm"},
    {"IMG_TYPE_JFIF", "jpg"},
    {"IMG_TYPE_JFXX", "jpg"},
    {"IMG_TYPE_JPEG", "jpg"},
    {"IMG_TYPE_TIFF", "tif"},
    {"IMG_TYPE_BMP", "bmp"},
    {"IMG_TYPE_PNM_TEST", "clv"},
    {"IMG_TYPE_PDF", "pdf"},
    {"IMG_TYPE_PNM_P1", "pbm"},
    {"IMG_TYPE_PNM_P2", "pgm"},
    {"IMG_TYPE_PNM_P3", "ppm"},
    {"IMG_TYPE_PNG", "png"},
    {"IMG_TYPE_JP2", "jp2"},
    {"IMG_TYPE_PLACEHOLDER", "placeholder"},
    {"IMG_TYPE_ZIP", "kvn.zip"},
    {"IMG_TYPE_TIFF64", "tif"},
};

struct magic_row {
    size_t offset;
    std::string_view bytes;
    img_type type;
};
// JFIF and JFXX files also begin with ff d8, so their rows stand before the plain JPEG one. sv
// keeps the zero byte at the end of their bytes, where a bare literal would stop short.
constexpr magic_row MAGICS[] = {
    // the first match counts
    {0, "PT", IMG_TYPE_PNM_TEST},
    {0, "P1", IMG_TYPE_PNM_P1},
    {0, "P2", IMG_TYPE_PNM_P2},
    {0, "P3", IMG_TYPE_PNM_P3},
    {0, "P4", IMG_TYPE_PNM_P4},
    {0, "P5", IMG_TYPE_PNM_P5},
    {0, "P6", IMG_TYPE_PNM_P6},
    {0, "II*", IMG_TYPE_TIFF},
    {0, "II+", IMG_TYPE_TIFF64},
    {0, "MM", IMG_TYPE_TIFF},
    {0, "BM", IMG_TYPE_BMP},
    {0, "%PDF", IMG_TYPE_PDF},
    {0, "\x89PNG\r\n\x1a\n", IMG_TYPE_PNG},
    {6, "JFIF\0"sv, IMG_TYPE_JFIF},
    {6, "JFXX\0"sv, IMG_TYPE_JFXX},
    {0, "\xff\xd8", IMG_TYPE_JPEG},
    {4, "jP  ", IMG_TYPE_JP2},
    {0, "PK\3\4", IMG_TYPE_ZIP},
    {0, "PK\5\6", IMG_TYPE_ZIP},
    {0, "PK\7\x8", IMG_TYPE_ZIP},
};

bool known(int type) { return type >= 0 && type < static_cast<int>(std::size(TYPES)); }

} // namespace

img_type clv_get_img_format(std::string_view begin)
{
    // The size is tested first, since substr throws for an offset beyond the end.
    for (const magic_row &row : MAGICS)
        if (begin.size() > row.offset && begin.substr(row.offset).starts_with(row.bytes))
            return row.type;
    LogPrint(LOG_TIME, "clv_get_img_format: WARNING IMG_TYPE_NONE, %zu bytes\n", begin.size());
    LogPrintData(LOG_TIME, begin.data(), begin.size());
    return IMG_TYPE_NONE;
}

// Gives -1 if the file does not open, but IMG_TYPE_NONE for one that opens and matches nothing,
// such as an empty one. known turns -1 away, so it never becomes an index.
int clv_read_img_format(const char *path)
{
    std::unique_ptr<FILE, int (*)(FILE *)> file(path ? regular_file_open(path) : nullptr, fclose);
    if (!file) {
        LogPrint(LOG_TIME, "clv_read_img_format: ERROR %d open >%s<\n", errno, path ? path : "");
        return -1;
    }
    std::array<char, 32> begin;
    return clv_get_img_format({begin.data(), fread(begin.data(), 1, begin.size(), file.get())});
}

const char *clv_get_img_ext(int type) { return known(type) ? TYPES[type].extension : "unknown"; }

void clv_print_img_type(int type) { printf("%2d:%s\n", type, known(type) ? TYPES[type].name : "Unknown"); }
