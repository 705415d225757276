#pragma once

#include <cstdint>
#include <optional>
#include <string>

// What the info file beside an image says: who scanned it, where, when and how. What it leaves out has a
// default; a scan setting that the scanner does not have is empty.
struct image_info {
    std::string file_id; // "0000/0012", from the path
    std::string capture_user, kvn_capture_user, user_name, user_text, masking_name;
    std::string workstation_id, local_host;
    std::string scanner_id, scanner_host_name, scanner_device_name, scanner_address, proxy, firmware_version;
    int device_type = 0, sub_device_type = 0, device_class = 0;
    int64_t scan_time = 0; // seconds since 1970
    int side = 0, split_page = 0, split_mode = 0, pages = 0;
    int scan_count_front = 0, scan_count_back = 0;         // images of the same sheet that came before
    int image_size = 0, image_width = 0, image_height = 0; // bytes and pixels
    int preview_size = 0, preview_width = 0, preview_height = 0;
    int thumbnail_size = 0, thumbnail_width = 0, thumbnail_height = 0;
    std::string format; // the files' extension
    int format_id = 0;  // img_type

    std::string settings; // the value string of the scan, and what stands in it
    std::string colormode, dpi, sharpen, gamma, fileformat, jpeg_quality, tiff_compr, pdf_compr;
};

// All defaults when there is no such file or it is damaged. Nothing for a path that no image can have.
std::optional<image_info> image_info_read(const char *path);
