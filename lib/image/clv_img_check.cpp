#include "image/clv_img_check.h"

#include "foundation/log.h"
#include "image/img_reader.h"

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
