/*
 * Loads an image file through the reader of its format and reports either a picture or an error
 * code. load() does the steps and stops at the first that fails; clv_load_image adds the timing,
 * the log line and the handling of exhausted memory.
 */
#include "image/clv_img_load.h"

#include "foundation/clv_time.h"
#include "foundation/log.h"
#include "image/img_reader.h"

#include <cerrno>
#include <new>

namespace
{

clv_img_load_result load(const char *path, const clv_img_load_options &options)
{
    if (!path || !*path)
        return {{}, CLV_IMG_LOAD_ERR_IMAGE_PTR};
    img_file file;
    // errno has to be read right here, before another call can change it.
    if (!img_file_open(path, file))
        return {{}, errno == EACCES ? CLV_IMG_LOAD_ERR_ACCESS : CLV_IMG_LOAD_ERR_OPEN};
    if (file.format == IMG_TYPE_PDF)
        return {{}, CLV_IMG_LOAD_ERR_PDF};
    const img_reader *reader = img_reader_of(file.format);
    if (!reader)
        return {{}, CLV_IMG_LOAD_ERR_FORMAT};
    img_rows rows(options);
    if (clv_img_load_error error = reader->load(file, rows))
        return {{}, error};
    auto image = rows.finish();
    return {image, image ? CLV_IMG_LOAD_OK : CLV_IMG_LOAD_ERR_MEMORY};
}

} // namespace

clv_img_load_result clv_load_image(const char *path, const clv_img_load_options &options)
{
    const clv_time watch;
    clv_img_load_result result;
    // If memory runs out midway, `result` has not been assigned yet, so its image stays empty.
    try {
        result = load(path, options);
    } catch (const std::bad_alloc &) {
        result.error = CLV_IMG_LOAD_ERR_MEMORY;
    }
    const char *const what = result.image                               ? "OK"
                             : result.error == CLV_IMG_LOAD_ERR_STOPPED ? "stopped"
                                                                        : "ERROR";
    LogPrint(LOG_TIME, "clv_load_image: %s %d >%s< runtime %f\n", what, result.error, path ? path : "",
             clv_time_get_runtime_sec(watch));
    return result;
}

clv_img_load_result misc_load_image_try_all(const char *base, const clv_img_load_options &options)
{
    clv_img_load_result result{{}, CLV_IMG_LOAD_ERR_IMAGE_PTR};
    for (int type = IMG_TYPE_PNM_P4; base && type <= IMG_TYPE_TIFF64; ++type) {
        result = clv_load_image((std::string(base) + "." + clv_get_img_ext(type)).c_str(), options);
        // Only a file that cannot be opened leads on to the next extension. One that is there but
        // damaged or forbidden ends the search with its own error.
        if (result.error != CLV_IMG_LOAD_ERR_OPEN)
            break;
    }
    return result;
}
