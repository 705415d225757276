#include "image/clv_img_check.h"

#include "foundation/log.h"
#include "image/img_reader.h"

#include <limits>

clv_img_header clv_img_check_get_wh(const char *path)
{
    img_file file;
    clv_img_header header;
    const img_reader *reader = path && img_file_open(path, file) ? img_reader_of(file.format) : nullptr;
    if (reader && reader->header(file, header)) {
        header.format = file.format;
        return header;
    }
    LogPrint(LOG_TIME, "clv_img_check_get_wh: ERROR: %s >%s<\n", clv_get_img_ext(file.format),
             path ? path : "");
    return {};
}

int clv_img_check(const char *path)
{
    img_file file;
    if (!path || !img_file_open(path, file))
        return -1;
    if (file.format != IMG_TYPE_TIFF || file.size <= std::numeric_limits<uint32_t>::max())
        return 0;
    LogPrint(LOG_TIME, "clv_img_check: ERROR >%s< has %llu bytes\n", path,
             static_cast<unsigned long long>(file.size));
    return CLV_IMG_TIFF_TOO_LARGE;
}
