#pragma once

#include "parameter_set.h"
#include "picture.h"

// What lies on the glass after a scan. It stays there: settings changed later give another picture of it.
struct scanned_sheet {
    int first_page = 0;       // the number on its first page; a book lies open at two
    bool second_half = false; // of a scan that is split into two pictures
};

// The pages that one side of a sheet shows under these settings.
int pages_of_a_side(const parameter_set &settings);

// The picture of one side, or its preview: size, resolution, colours, rotation and region as set.
picture scan_picture(const parameter_set &settings, const scanned_sheet &sheet, bool back, bool preview);

picture_format scan_format(const parameter_set &settings, bool preview);

// "left", "right" or "both": the pages of an open book that the picture holds.
const char *scanned_pages(const parameter_set &settings, const scanned_sheet &sheet);
