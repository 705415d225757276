#pragma once

#include "commands/activity.h"
#include "commands/awaited.h"
#include "image/img_type.h"
#include "parameters/drx_scan_par.h"
#include "scanner/drx_req.h"

#include <thread>
#include <variant>

// The scan engine: takes one scanner through a whole job, on a thread of its own. Each image leaves up to
// five files, numbered in the order of scanning: 00007.preview, 00007.thumbnail, 00007.image, 00007.pdf and
// 00007.info. Whoever wants to follow, keep or end a scan puts functions into the callback table.
//
//     auto engine = drx_scan_new("192.0.2.10", nullptr);
//     drx_scan_set_callback(*engine, DRX_AFTER_IMAGE_FUNC, [](drx_scan_engine &now) {
//         return gui_call([&] { show(now.image.path); }, drx_scan_stop_token(now)) ? 0 : 1;
//     });
//     drx_scan_add_par_scan(*engine, "dpi:300+colormode:grayscale");
//     drx_scan_start(*engine, 1, DRX_SCAN | DRX_SCAN_IMAGE | DRX_SCAN_INFO);

// What a run does.
enum drx_scan_mode : unsigned {
    DRX_SCAN = 0x1,           // scans. Without it the last scan is fetched again, as the settings now ask
    DRX_SCAN_IMAGE = 0x2,     // fetches the image,
    DRX_SCAN_PREVIEW = 0x4,   // the preview,
    DRX_SCAN_THUMBNAIL = 0x8, // and the preview once more under this name
    DRX_SCAN_INFO = 0x20,     // writes an info file for each image
    DRX_SCAN_KVN = 0x40,      // with the file format "pdf", fetches a TIFF as the image beside the PDF
    DRX_SCAN_FIRST_PAR_SCAN = 0x80, // these four are for the log
    DRX_SCAN_CHECK_THUMBNAIL = 0x100,
    DRX_SCAN_CHECK_PREVIEW = 0x200,
    DRX_SCAN_CHECK_IMAGE = 0x400,
    DRX_SCAN_PROGRESS = 0x800,    // calls DRX_PROGRESS_FUNC
    DRX_SCAN_EVENTS = 0x1000,     // waits before each scan until its button is pressed on the scanner
    DRX_SCAN_CONTINUOUS = 0x2000, // scans on until a scanner that feeds itself has no more sheets
};

// The steps that call back, and wait for the answer. Other than 0 it ends the run, except before a file, for
// what is ready, and where it says otherwise. An error_code that the callback has set is then reported.
enum drx_scan_callback_type : int {
    DRX_BEFORE_IMAGE_FUNC = 0,
    DRX_AFTER_IMAGE_FUNC = 1, // the answer becomes the error
    DRX_BEFORE_PREVIEW_FUNC = 2,
    DRX_AFTER_PREVIEW_FUNC = 3,
    DRX_BEFORE_THUMBNAIL_FUNC = 4,
    DRX_AFTER_THUMBNAIL_FUNC = 5,
    DRX_BEFORE_SPECIAL_FUNC = 6, // the PDF
    DRX_AFTER_SPECIAL_FUNC = 7,
    DRX_ERROR_FUNC = 8,  // error_code tells which; the run ends in any case
    DRX_STATUS_FUNC = 9, // status_code tells which. Only answers to STARTED and WAITING count
    DRX_DEBUG_FUNC = 10, // `differences` holds what the scanner made of the settings
    DRX_START_FUNC = 11,
    DRX_STOP_FUNC = 12,           // the run is over; a new one may be started here
    DRX_SCAN_SEQ_START_FUNC = 13, // a scan with all its images
    DRX_SCAN_SEQ_END_FUNC = 14,
    DRX_INFO_FUNC = 15,      // the answer does not matter, but the next one's
    DRX_SEQ_START_FUNC = 16, // one image with all its files
    DRX_SEQ_END_FUNC = 17,
    DRX_WARNING_FUNC = 18,     // error_code
    DRX_BATCH_DELAY_FUNC = 19, // once a second between two scans or images: status_code seconds are left
    DRX_BATCH_START_DELAY_FUNC = 20, // the same before the first scan
    DRX_AFTER_CHECK_IMAGE_FUNC = 21, // sizes and resolution are known
    DRX_AFTER_CHECK_PREVIEW_FUNC = 22,
    DRX_AFTER_CHECK_THUMBNAIL_FUNC = 23,
    DRX_PROGRESS_FUNC = 24,    // for each block of a download
    DRX_AFTER_INFO_FUNC = 26,  // after DRX_INFO_FUNC
    DRX_SET_PAR = 27,          // before a scan's settings are sent
    DRX_SCAN_BEFORE_SCAN = 28, // between these two a soft stop works
    DRX_SCAN_AFTER_SCAN = 29,
    DRX_SCAN_CALLBACKS = 31
};

enum drx_scan_status : int {
    DRX_SCAN_STATUS_READY = 0,
    DRX_SCAN_STATUS_STARTED = 1,
    DRX_SCAN_STATUS_OPEN = 2,
    DRX_SCAN_STATUS_SET_PAR = 3,
    DRX_SCAN_STATUS_SCAN = 4,
    DRX_SCAN_STATUS_THUMBNAIL = 6, // and one more when it is there; so with the next two
    DRX_SCAN_STATUS_PREVIEW = 8,
    DRX_SCAN_STATUS_IMAGE = 10,
    DRX_SCAN_STATUS_CLOSE = 12,
    DRX_SCAN_STATUS_END = 13,
    DRX_SCAN_STATUS_WAITING = 15, // for the start button or a document
    DRX_SCAN_STATUS_CHECK_THUMBNAIL = 18,
    DRX_SCAN_STATUS_CHECK_PREVIEW = 19,
    DRX_SCAN_STATUS_CHECK_IMAGE = 20,
    DRX_SCAN_STATUS_CHECK_SETTINGS = 22,
};

enum drx_scan_result : int {
    DRX_SCAN_OK = 0,
    DRX_SCAN_NO_THREAD = 1,
    DRX_SCAN_RUNNING = 100, // refused: a run is active
    DRX_SCAN_BAD_ARGUMENT = 101,
    DRX_SCAN_NO_HOST = 102,
    DRX_SCAN_NO_DIRECTORY = 103,
    DRX_SCAN_NO_CALLBACK = 104,
};

// The kinds of files, as drx_scan_set_capture_dir takes them.
enum drx_scan_kind : unsigned {
    DRX_SCAN_KIND_IMAGE = 1,
    DRX_SCAN_KIND_PREVIEW = 2,
    DRX_SCAN_KIND_THUMBNAIL = 4,
    DRX_SCAN_KIND_INFO = 8,
    DRX_SCAN_KIND_SPECIAL = 16,
};

enum drx_scan_flags : unsigned {
    DRX_SCAN_REFRESH_VIEWER = 0x1, // the scanner's own screen shows each scan
    DRX_SCAN_NO_CHECK_W_H = 0x2,
};

enum drx_scan_split_mode : int {
    DRX_SPLIT_OFF = 0,
    DRX_SPLIT_LEFT,
    DRX_SPLIT_RIGHT,
    DRX_SPLIT_AUTO,
    DRX_SPLIT_MULTI
};

// A file of the current image.
struct drx_scan_file : drx_image_values {
    std::string path;
    int type = IMG_TYPE_NONE; // as its first bytes say
    int transfer_time = 0;    // seconds
};

struct drx_scan_engine;
using drx_scan_callback = std::function<int(drx_scan_engine &engine)>;

struct drx_scan_engine {
    // ---- for callbacks, and for everyone while no run is active ----
    std::shared_ptr<drx_req> drx; // the connection
    unsigned mode = 0;            // drx_scan_mode; callbacks may change it
    int status_code = 0;
    int error_code = 0;
    int status_typ = 0; // of the last step that failed, with its texts for the user
    std::string status1, status2;

    drx_scan_file image, preview, thumbnail, special, info;
    int format = IMG_TYPE_NONE; // PDF also for the images that come with one
    int image_number = 0;       // in the names of the next files
    int image_count = 0;        // of this run; callbacks may change it
    int side = DRX_FRONT;
    int scan_time = 0;   // seconds since 1970
    int split_count = 0; // images that are still to come from a split scan, with the current one
    int split_page = 0;  // 1 left, 2 right, 0 both
    int image_par_set = 0;
    bool has_sheet = false;               // the scanner has taken in a sheet that has not wholly come
    std::string settings;                 // of the scanner, as it last told them
    std::vector<std::string> differences; // between those and ours, for DRX_DEBUG_FUNC

    drx_scan_engine() = default;
    drx_scan_engine(const drx_scan_engine &) = delete;
    // Stops a run and waits until its stop callback has returned. Not for callbacks.
    ~drx_scan_engine();

    // ---- the rest belongs to the functions below ----
    struct {
        std::string capture_dir, tmp_dir = "./", prefix, rescan_image;
        unsigned capture_kinds = 0;
        int image_wait = 0, batch_wait = 0, batch_start_wait = 0; // seconds
        unsigned flags = 0;
        activity_kind activity = ACTIVE_SCAN;
        std::string job;
        bool pedantic = false, check_settings = true, check_w_h = false, is_unattended = false;
        std::vector<std::pair<std::string, std::variant<int, std::string>>> info_lines;
        drx_scan_par scan_list, list_list, image_list, front_list, back_list;
    } config;
    std::atomic<int> scan_count = 0;
    size_t next_scan_par = 0; // in the scan list, which goes on from run to run
    bool owns_session = false, needs_info = true;
    drx_scan_callback callbacks[DRX_SCAN_CALLBACKS];

    std::atomic<bool> busy = false;
    std::mutex stopping; // guards the stops, and that the connection is stopped for no other reason
    std::stop_source stop;
    bool is_running = false, is_scanning = false, is_closing = false;
    running active;
    std::atomic<bool> soft_stop = false;
    awaited<bool> batch_stop = false; // ends the wait for the next scan, too
    std::jthread thread;
};

// With a connection, its session stays open after a run. Else the engine makes one of its own, and opens and
// closes a session for each run.
std::unique_ptr<drx_scan_engine> drx_scan_new(const char *host, const char *proxy,
                                              std::shared_ptr<drx_req> connection = nullptr);

// ---- runs ----

// The first file gets this number; -1 goes on with the engine's own.
int drx_scan_start(drx_scan_engine &engine, int image_number, unsigned mode);
bool drx_scan_busy(const drx_scan_engine &engine);
// Until no run is active. The GUI thread serves the callbacks' calls meanwhile.
void drx_scan_wait(drx_scan_engine &engine);

// Each returns at once.
void drx_scan_stop(drx_scan_engine &engine);       // ends the run, whatever it is doing
void drx_scan_soft_stop(drx_scan_engine &engine);  // ends the scan that the scanner is at; the run goes on
void drx_scan_batch_stop(drx_scan_engine &engine); // the scan that is at work is the last one

// For a stop callback that has done all: the next command may come now, not when the callback has returned.
void drx_scan_over(drx_scan_engine &engine);

// What this program has scanned last with the scanner of that address, as a number that no other scan has;
// also a scan that was stopped. Without DRX_SCAN, a run is of that sheet. 0: nothing yet.
unsigned drx_scan_newest(const std::string &address);

// For what callbacks wait for: a stop ends that too.
std::stop_token drx_scan_stop_token(drx_scan_engine &engine);

// The text, a colon, and what the scanner said about the last failure.
std::string drx_scan_build_status_text(const drx_scan_engine &engine, const char *text);

// ---- settings: each returns DRX_SCAN_RUNNING and changes nothing while a run is active ----

int drx_scan_set_callback(drx_scan_engine &engine, int type, drx_scan_callback callback);

int drx_scan_set_host(drx_scan_engine &engine, const char *host);
int drx_scan_set_proxy(drx_scan_engine &engine, const char *proxy);
int drx_scan_set_customer_flags(drx_scan_engine &engine, unsigned flags); // more of drx_customer_flags
// What the program is doing from a start until its stop callback has returned, and for which job (`running`).
int drx_scan_set_activity(drx_scan_engine &engine, activity_kind activity, const std::string &job);

// Files of these kinds (drx_scan_kind) go there, all others into the temporary directory. "": all do.
int drx_scan_set_capture_dir(drx_scan_engine &engine, const char *directory, unsigned kinds);
int drx_scan_set_tmp_dir(drx_scan_engine &engine, const char *directory);
int drx_scan_set_prefix(drx_scan_engine &engine, const char *prefix); // of the files' names
// Lines for every info file.
int drx_scan_set_info(drx_scan_engine &engine, const char *name, std::variant<int, std::string> value);
int drx_scan_clr_info(drx_scan_engine &engine);

void drx_scan_set_scan_count(drx_scan_engine &engine, int count); // of a batch. At any time; for the next run
int drx_scan_set_image_wait(drx_scan_engine &engine, int seconds);        // between the images of a scan
int drx_scan_set_batch_wait(drx_scan_engine &engine, int seconds);        // between the scans of a batch
int drx_scan_set_batch_start_wait(drx_scan_engine &engine, int seconds);  // before them
int drx_scan_set_rescan_image(drx_scan_engine &engine, const char *path); // a file that the scanner reads

int drx_scan_set_flags(drx_scan_engine &engine, unsigned flags); // drx_scan_flags
int drx_scan_clr_flags(drx_scan_engine &engine, unsigned flags);
// A setting that the scanner refuses is an error; so is one that it changes
// (DRX_API_ERR_SCANNER_PAR_DIFFER), and an image of another size than announced
// (DRX_API_ERR_IMAGE_W_H_DIFFER).
int drx_scan_set_pedantic(drx_scan_engine &engine, bool on);       // off at first
int drx_scan_set_check_settings(drx_scan_engine &engine, bool on); // on
int drx_scan_set_check_w_h(drx_scan_engine &engine, bool on);      // off

// ---- parameter strings, or "parameter" blocks (drx_scan_par.h) ----

int drx_scan_add_par_scan(drx_scan_engine &engine, const char *text);  // one for each scan, in turn
int drx_scan_add_par_list(drx_scan_engine &engine, const char *text);  // all for every scan, after that one
int drx_scan_add_par_image(drx_scan_engine &engine, const char *text); // an image of every scan for each
// Without those: an image for each front string, or a single one; with duplex, its back side after each.
int drx_scan_add_par_image_front(drx_scan_engine &engine, const char *text);
int drx_scan_add_par_image_back(drx_scan_engine &engine, const char *text);
int drx_scan_del_par_all(drx_scan_engine &engine);
int drx_scan_reset(drx_scan_engine &engine); // the same, and the scanner's own settings as after switching on
