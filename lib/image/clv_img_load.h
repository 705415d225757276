#pragma once

#include "image/clv_img.h"
#include "image/img_type.h"

#include <functional>
#include <memory>
#include <stop_token>
#include <string>

// Image files as pictures in memory: JPEG, TIFF (its first page), PNG, BMP and PNM.

enum clv_img_load_error {
    CLV_IMG_LOAD_OK = 0,
    CLV_IMG_LOAD_ERR_OPEN = 1,
    CLV_IMG_LOAD_ERR_FORMAT = 2, // unknown, or a kind of it that nobody reads
    CLV_IMG_LOAD_ERR_MEMORY = 3,
    CLV_IMG_LOAD_ERR_IMAGE_PTR = 4, // no file name
    CLV_IMG_LOAD_ERR_LOAD = 5,      // damaged PNG or PNM data
    CLV_IMG_LOAD_ERR_STOPPED = 6,
    CLV_IMG_LOAD_ERR_ACCESS = 7,
    CLV_IMG_LOAD_ERR_PNM_HEAD = 8,
    CLV_IMG_LOAD_ERR_PNM_SIZE = 9,
    CLV_IMG_LOAD_ERR_PDF = 10, // PDF files are for an external viewer
    CLV_IMG_LOAD_ERR_CORRUPT_JPEG = 11,
    CLV_IMG_LOAD_ERR_CORRUPT_TIFF = 12,
    CLV_IMG_LOAD_ERR_CORRUPT_BMP = 14,
};

struct clv_img_load_options {
    // Not 0: the picture is scaled down, its proportions kept, until it fits; it is never enlarged. Much
    // faster, and needs far less memory, than loading all of it.
    int fit_width = 0, fit_height = 0;
    std::stop_token stop = {}; // looked at after every row
    std::function<void(int percent)> progress = {};
};

struct clv_img_load_result {
    std::shared_ptr<clv_img> image; // null: see the error
    clv_img_load_error error = CLV_IMG_LOAD_OK;
};

clv_img_load_result clv_load_image(const char *path, const clv_img_load_options &options = {});
// The first that exists of "<base>.pbm", "<base>.jpg" and all the other extensions.
clv_img_load_result misc_load_image_try_all(const char *base, const clv_img_load_options &options = {});

// ---- on a thread of its own, one picture at a time ----

class clv_img_load;

// Called on the loading thread. The token tells that nobody waits for this load any more: hand it to
// gui_call, and a picture that was given up never reaches the screen.
struct clv_img_load_events {
    std::function<void(int percent, const std::stop_token &)> progress = {};
    std::function<void(const clv_img_load_result &, const std::stop_token &)> finish =
        {}; // always comes last
};

// Its end gives up a running load and waits for the thread, so it may not end inside an event.
std::shared_ptr<clv_img_load> clv_img_load_new();
// 0, or 1 while another load is running. The options' stop and progress play no part.
int clv_img_load_start(clv_img_load &loader, const char *path, clv_img_load_events events,
                       const clv_img_load_options &options = {});
// Gives up the running load: no event begins any more, and the next load can start at once.
void clv_img_load_stop(clv_img_load &loader);
// Ends it early: its finish event comes, with CLV_IMG_LOAD_ERR_STOPPED unless the picture was complete.
void clv_img_load_cancel(clv_img_load &loader);
// From the start until the finish event has returned, or the load was given up. Any thread may ask.
bool clv_img_load_busy(const clv_img_load &loader);
