#include "scanner/drx_image.h"

#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "image/clv_img_check.h"
#include "net/clv_http.h"
#include "scanner/bmp_turner.h"
#include "scanner/drx_receive.h"
#include "scanner/drx_status.h"

#include <algorithm>

namespace
{
constexpr int64_t TIFF_LARGEST = 4294967294;    // its offsets have 32 bits
constexpr int64_t TIFF_SUSPICIOUS = 4200000000; // near enough to that to have been cut
constexpr int JPEG_HIGHEST = 65498;             // lines that a scanner puts into one

int warn(drx_req &req, int code)
{
    LogPrint(LOG_TIME, "drx_image: the scanner has cut the image: %d\n", code);
    req.status_typ = req.err_typ = DRX_IS_WARNING;
    return code;
}

// Images can be larger than their format allows. The scanner then ends them early.
int check_if_cut(drx_req &req, drx_image_values &image)
{
    if (req.image_type == IMG_TYPE_TIFF && image.size > TIFF_LARGEST)
        return DRX_API_ERR_TIFF_TOO_LARGE;
    if (req.image_type == IMG_TYPE_TIFF && req.check_tiff_truncated && image.size > TIFF_SUSPICIOUS &&
        image.height > image.received_height) {
        image.height = image.received_height;
        return warn(req, DRX_API_WARN_TIFF_TRUNCATED);
    }
    bool is_jpeg = req.image_type >= IMG_TYPE_JFIF && req.image_type <= IMG_TYPE_JPEG;
    return is_jpeg && image.height > JPEG_HIGHEST ? warn(req, DRX_API_WARN_JPEG_TRUNCATED) : DRX_OK;
}

int receive_file(drx_req &req, clv_http_response &reply, const char *path)
{
    std::string head(reply.peek(clv_bmp_header::SIZE).substr(0, clv_bmp_header::SIZE));
    req.image_type = clv_get_img_format(head);
    drx_file file(path);
    if (!file.is_open())
        return DRX_API_ERR_FILE_OPEN;

    std::optional<bmp_turner> turner;
    if (req.image_type == IMG_TYPE_BMP)
        turner = bmp_turner::for_image(reply);
    int result = drx_receive_blocks(req, reply, [&](std::string_view block) {
        return turner ? turner->store(block, file) : file.write(block);
    });
    const bool is_whole = turner                           ? turner->is_complete()
                          : req.image_type == IMG_TYPE_BMP ? bmp_is_whole(head, req.bytes_received)
                                                           : req.bytes_received > 0;
    if (result == DRX_OK && !is_whole)
        result = DRX_API_ERR_NOT_ENOUGH_IMAGE_DATA;
    if (result == DRX_OK && req.image_type == IMG_TYPE_BMP && !turner && req.patch_bmp_file_size &&
        !file.write_at(bmp_mended_header(head, req.bytes_received), 0))
        result = DRX_API_ERR_WRITE_FILE;
    if (!file.close() && result == DRX_OK)
        result = DRX_API_ERR_WRITE_FILE;
    return result;
}

bool begins_with(std::string_view text, std::string_view word)
{
    return clv_str_same(text.substr(0, word.size()), word);
}

int receive_image(drx_req &req, clv_http_response &reply, const char *path, drx_image_values &image)
{
    const std::string &type = reply.content_type;
    if (drx_is_status_reply(reply))
        return drx_refusal(req, reply);
    if (!type.empty() && !begins_with(type, "image") && !begins_with(type, "application")) {
        drx_parse_status(req, reply); // for the scanner's texts
        return DRX_API_ERR_CT_IMAGE_REQUIRED;
    }
    if (int failed = receive_file(req, reply, path))
        return failed;
    clv_img_header header = clv_img_check_get_wh(path);
    image.size = req.bytes_received;
    image.received_width = header.width;
    image.received_height = header.height;
    const int cut = check_if_cut(req, image);
    // A scanner need not tell the length of what it sends. When that breaks off, only the picture shows it.
    if (cut == DRX_OK && !reply.content_length && image.size < TIFF_SUSPICIOUS &&
        !clv_img_check_is_whole(path))
        return DRX_API_ERR_NOT_ENOUGH_IMAGE_DATA;
    return cut;
}

// What differs between image and preview.
struct command {
    const char *name;
    const char *target;
    const char *record;
    drx_image_values drx_req::*values;
};
constexpr command IMAGE = {"drx_image_to_file", "/cgi/image$BACK?$ID", "image", &drx_req::image};
constexpr command PREVIEW = {"drx_preview_to_file", "/cgi/preview$BACK?$ID", "preview", &drx_req::preview};

const char *watermark(const drx_req &req) { return req.policy & DRX_POLICY_NO_WATERMARK ? "+-nowm" : ""; }

int fetch_to_file(drx_req &req, const command &what, const char *path)
{
    if (!path)
        return DRX_API_ERR_NULL_POINTER;
    return drx_request(req, {.name = what.name,
                             .target = what.target,
                             .argument = watermark(req),
                             .record = what.record,
                             .read = [&](clv_http_response &reply) {
                                 return receive_image(req, reply, path, req.*what.values);
                             }});
}

} // namespace

int drx_scan(drx_req &req)
{
    return drx_request(req, {.name = "drx_scan", .target = "/cgi/scan?$ID", .record = "scan"});
}

int drx_image_to_file(drx_req &req, const char *path) { return fetch_to_file(req, IMAGE, path); }
int drx_preview_to_file(drx_req &req, const char *path) { return fetch_to_file(req, PREVIEW, path); }
