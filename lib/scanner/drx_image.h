#pragma once

#include "scanner/drx_req.h"

// Scans, and fetches what was scanned.

int drx_scan(drx_req &req); // DRX_ERR_TIMEOUT: nobody pressed start or laid a document; ask again

// The image or preview of the current side, written to the file as it arrives. The client mends what scanners
// leave to it: BMP files that are upside down or have a wrong size. Images that the scanner had to cut are
// kept: DRX_API_WARN_TIFF_TRUNCATED, DRX_API_WARN_JPEG_TRUNCATED. After any other error what came is in the
// file.
int drx_image_to_file(drx_req &req, const char *path);
int drx_preview_to_file(drx_req &req, const char *path);
