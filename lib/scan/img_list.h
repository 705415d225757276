#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>

// The records of a job's page list, as its file (file_list.h) holds them: the head as the list's head data,
// an entry as the data of each page. Integers are little-endian. Texts end with a 0 and are padded with more.

enum img_list_head_flags : uint32_t {
    PRUNE_RUNNING = 0x1,
    FINALIZE_RUNNING = 0x2,
    ABORT_LOCK = 0x4,
    VIRTUAL_RESCAN_RUNNING = 0x8, // seen when a list is opened: it needs a check
    PAGES_UNREAD = 0x10,          // some may have ZONES_UNREAD
};

struct img_list_head {
    int32_t dirty;
    uint32_t flags; // img_list_head_flags
    int32_t script_mtime, trans_count;
    int32_t reserved_16, reserved_20;
    int32_t version; // 600; 0: just created
    int32_t reserved_28;
    int32_t cnt_scan_front, cnt_deleted_front, cnt_insert_deleted_front, cnt_replace_scan_front;
    int32_t cnt_scan_back, cnt_deleted_back, cnt_insert_deleted_back, cnt_replace_scan_back;
    int32_t cnt_replace_placeholder, cnt_insert_deleted_placeholder, cnt_deleted_placeholder, cnt_placeholder;
    int32_t cnt_image_imported;
    char job[128], script[128];
    // The folders of the capture directory: "script", "previews" and so on
    char script_dir[128], preview_dir[128], image_dir[128], info_dir[128], thumbnail_dir[128],
        special_dir[128];
    char reserved_1108[128];
};
static_assert(sizeof(img_list_head) == 1236);

// The counters by their names, which are also those of the naming scripts' variables.
struct img_list_counter {
    const char *name;
    int32_t img_list_head::*count;
};
inline constexpr img_list_counter IMG_LIST_COUNTERS[] = {
    {"cnt_scan_front", &img_list_head::cnt_scan_front},
    {"cnt_deleted_front", &img_list_head::cnt_deleted_front},
    {"cnt_insert_deleted_front", &img_list_head::cnt_insert_deleted_front},
    {"cnt_replace_scan_front", &img_list_head::cnt_replace_scan_front},
    {"cnt_scan_back", &img_list_head::cnt_scan_back},
    {"cnt_deleted_back", &img_list_head::cnt_deleted_back},
    {"cnt_insert_deleted_back", &img_list_head::cnt_insert_deleted_back},
    {"cnt_replace_scan_back", &img_list_head::cnt_replace_scan_back},
    {"cnt_placeholder", &img_list_head::cnt_placeholder},
    {"cnt_insert_deleted_placeholder", &img_list_head::cnt_insert_deleted_placeholder},
    {"cnt_deleted_placeholder", &img_list_head::cnt_deleted_placeholder},
    {"cnt_replace_placeholder", &img_list_head::cnt_replace_placeholder},
    {"cnt_image_imported", &img_list_head::cnt_image_imported},
};

enum img_list_entry_flags : uint32_t {
    IMAGE_PRESENT = 0x1,
    PREVIEW_PRESENT = 0x2,
    DST_PRESENT = 0x4,
    THUMBNAIL_PRESENT = 0x8,
    INFO_PRESENT = 0x10,
    SPECIAL_PRESENT = 0x20,
    CMD_FILE_PRESENT = 0x40,
    PLACEHOLDER_PRESENT = 0x80,
    MESSAGE_PRESENT = 0x100,
    ORIGINAL_IMAGE_PRESENT = 0x400,
    VIRTUAL_RESCAN_PRESENT = 0x1000,
    DONE_PRESENT = 0x2000, // of a message
    TODO_PRESENT = 0x4000,
    SCANNED_IMAGE_PRESENT = 0x8000,
    IMPORTED_IMAGE_PRESENT = 0x10000,
    MASKED_IMAGE_PRESENT = 0x20000,
    ZONES_UNREAD = 0x40000, // its index values wait for what is read from it (lib/imgmng/img_zones.h)
};

struct img_list_entry {
    int32_t reserved_0;
    uint32_t flags; // img_list_entry_flags
    int32_t format; // IMG_TYPE
    int32_t disp;   // 1: a file of the page has arrived
    int32_t side;   // 0: front
    int32_t split_group, split_page, split_count;
    int32_t group;
    uint32_t scan_time;
    int32_t mark;    // 0x1: by the operator
    int32_t version; // of the newest virtual rescan
    // The change of the job that brought its picture, as trans_count: all pages of a sheet have the same.
    // Negative: it was not scanned. 0: unknown, as in older lists.
    int32_t brought_by;
    char reserved_52[48];
    // The page's file id, "0000/0001", which names its file in every folder
    char thumbnail[128], preview[128], image[128], special[128], info_file[128];
    char dst[256]; // the user's name of the page in lists of older versions
};
static_assert(sizeof(img_list_entry) == 996);

// All files of the page have this name.
inline void img_list_set_id(img_list_entry &entry, const std::string &id)
{
    for (auto field : {&img_list_entry::thumbnail, &img_list_entry::preview, &img_list_entry::image,
                       &img_list_entry::special, &img_list_entry::info_file})
        strncpy(entry.*field, id.c_str(), sizeof(entry.*field) - 1);
}

// Such an id, "0000/0001", and not the path to something else that a damaged list may hold.
inline bool img_list_is_id(std::string_view id)
{
    constexpr const char *DIGITS = "0123456789";
    const size_t slash = id.find_first_not_of(DIGITS);
    return slash != id.npos && slash > 0 && id[slash] == '/' && slash + 1 < id.size() &&
           id.find_first_not_of(DIGITS, slash + 1) == id.npos;
}

// A record from the list's data; what a shorter one lacks is 0.
template <typename record>
record img_list_record(std::string_view data)
{
    record out = {};
    memcpy(&out, data.data(), std::min(data.size(), sizeof out));
    return out;
}
template <typename record>
std::string_view img_list_data(const record &from)
{
    return {reinterpret_cast<const char *>(&from), sizeof from};
}
template <size_t size>
std::string img_list_text(const char (&field)[size])
{
    return {field, strnlen(field, size)};
}
