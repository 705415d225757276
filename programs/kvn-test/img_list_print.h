#pragma once

#include "foundation/name_table.h"
#include "scan/img_list.h"

#include <cstdio>

// The records of a job's page list as text, for people who look for a fault in one.

inline constexpr name_id IMG_LIST_FLAG_NAMES[] = {
    {"image", IMAGE_PRESENT},         {"preview", PREVIEW_PRESENT}, {"dst", DST_PRESENT},
    {"thumbnail", THUMBNAIL_PRESENT}, {"info", INFO_PRESENT},       {"special", SPECIAL_PRESENT},
    {"cmd_file", CMD_FILE_PRESENT},   {"message", MESSAGE_PRESENT},
};

void img_list_print_head(const img_list_head &head, FILE *out);

enum img_list_print_mask : unsigned { IMG_LIST_PRINT_FLAGS = 1, IMG_LIST_PRINT_ALL = 4 }; // neither: nothing
void img_list_print_entry(const img_list_entry &entry, unsigned mask, FILE *out);
