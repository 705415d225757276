#pragma once

#include "scanner/drx_err.h"
#include "scanner/drx_info.h"

#include <array>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>

struct clv_http_req;
struct clv_http_response;

// A connection to one scanner: its address, the session it gave us, and what it said last. Threads may share
// one: requests take turns under the request lock, and a stop ends the running one and those that wait.

enum drx_side : int { DRX_FRONT = 0, DRX_BACK = 1 };
enum drx_policy : unsigned { DRX_POLICY_NO_WATERMARK = 1 };
enum drx_customer_flags : unsigned { DRX_CUSTOMER_IGNORE_148 = 1 }; // the scanner's warning 148
enum drx_err_typ : int { DRX_NO_ERROR = 0, DRX_IS_ERROR = 1, DRX_IS_WARNING = 2 };

class drx_turn;

struct drx_host {
    std::string address, proxy; // "192.0.2.10:8080"; empty: none
    std::string session_id;     // empty: none
    bool is_open = false;
    std::shared_ptr<drx_turn> turn; // of the session

    void session_ended();
};

// The last image or preview.
struct drx_image_values {
    int64_t size = 0;                            // bytes received
    int width = 0, height = 0;                   // as the scanner announced them
    int received_width = 0, received_height = 0; // as the file has them
    int dpi = 0, ppi = 0;
};

struct drx_req {
    // ---- settings; change them while no request runs ----
    bool use_curl, use_https; // https needs libcurl. New connections take the defaults below
    bool reopen = true;       // when the scanner has forgotten the session, open another one and go on
    bool listens = false;     // its session gives way to those of other connections
    bool http_verbose = false;
    bool silent = false;         // leaves nothing in the log: for one that asks the same again and again
    unsigned policy = 0;         // drx_policy
    unsigned customer_flags = 0; // drx_customer_flags
    std::string home_path, par_check_file;
    // Called for every block of a download, on the thread that runs it. Must not ask the scanner anything.
    std::function<void(drx_req &)> progress;
    std::array<drx_host, 6> hosts;
    int current_host = 0;
    int side = DRX_FRONT; // drx_set_side_id

    // ---- the last request; read them after it ----
    int result = 0;             // what it returned
    int err_typ = DRX_NO_ERROR; // drx_err_typ
    int status_code = 0;        // the scanner's own number, also where `result` has none for it
    int status_typ = DRX_NO_ERROR;
    std::string status1, status2; // the scanner's texts for the user
    drx_scanner_info info;
    drx_image_values preview, image;
    int images = 0; // that wait
    std::string side_text;
    int pages_code = 1; // 1 both, 2 left, 3 right
    std::string pages = "both";
    int splitting = 1; // 1 none, 2 automatic, 3 left, 4 right
    int scan_mode = 0; // 1 the scanner waits, 2 it scans at once
    bool document = false;
    std::string event; // "ExternalScanRequest" and the like
    bool external_scan_request = false, foot_pedal = false;
    int image_type = 0;                                             // img_type of the last download
    int transfer_seconds = 0;                                       // of the last download
    bool check_tiff_truncated = false, patch_bmp_file_size = false; // by firmware
    bool asks_preview = false;                                      // the request that runs

    // ---- any thread may look at these ----
    std::atomic<int64_t> bytes_received = 0, bytes_sent = 0;

    drx_req();

    // The rest is for the functions below.
    std::mutex mutex; // guards what follows; a request holds `is_busy` instead
    std::condition_variable_any ready;
    bool is_busy = false;
    std::stop_source stop;
    std::stop_token owner; // once this is asked to stop, no stop is taken back
};

// Before the first request and after the last. `name` goes to the scanners: "Korvane 64Bit - 6.02.43".
int drx_init(const char *name);
void drx_de_init();
void drx_set_use_curl_global(bool on); // for connections made from now on
void drx_set_use_https_global(bool on);

std::shared_ptr<drx_req> drx_new_req();

// ---- where to ----

void drx_set_host(drx_req &req, const char *address); // of entry 0, "host"
void drx_set_proxy(drx_req &req, const char *proxy);
void drx_add_host(drx_req &req, const char *address, const char *proxy, int index);
int drx_change_host(drx_req &req, int index);     // DRX_API_ERR_UNKNOWN_HOST: it has no address
const drx_host &drx_get_host(const drx_req &req); // the current one
void drx_set_side_id(drx_req &req, int side);
const char *drx_get_http_protocol(const drx_req &req);

// ---- sessions ----

// A stop ends the wait for each of these at once, and leaves no session behind: what the scanner is about to
// open, or has not closed yet, is closed without the caller, and whoever opens the next one waits for that.

// Waits for its turn: drx_turn.h. At once 0 when one is open.
int drx_open(drx_req &req);
int drx_open_locked(drx_req &req); // always a new one; the caller holds the request lock
int drx_close(drx_req &req);       // also 0 when the scanner has closed it by itself
void drx_set_id(drx_req &req, const char *id);
void drx_end_sessions(); // for the very end of a program: waits some seconds for those that are left

// A scanner that is in use is asked again for so long, and `in_use` called each time. When a program has
// crashed, its session ends by itself.
int drx_open_within(drx_req &req, std::chrono::seconds patience, const std::function<void()> &in_use);
constexpr std::chrono::seconds DRX_AFTER_A_CRASH(32);

// ---- stops ----

// Ends the running request within milliseconds (DRX_API_ERR_INTERUPTED) and those that wait for their turn
// (DRX_API_ERR_LOCK_FAILED). Further requests are refused until drx_set_stop(req, false).
void drx_stop(drx_req &req);
void drx_set_stop(drx_req &req, bool stop);
bool drx_get_stop(drx_req &req);
std::stop_token drx_stop_token(drx_req &req); // for waits between requests: stop_wait
// While it lives, the connection stops with the token; so does what otherwise is sent even after a stop. At
// its end the stop is taken back, and a session that it has left open is closed.
class drx_stop_with
{
public:
    drx_stop_with(drx_req &req, const std::stop_token &stop);
    ~drx_stop_with();
    drx_stop_with(const drx_stop_with &) = delete;
    drx_stop_with &operator=(const drx_stop_with &) = delete;

private:
    drx_req &req_;
    const std::stop_token stop_;
    std::optional<std::stop_callback<std::function<void()>>> at_stop_;
};
// For what the scanner is still told after a stop: nobody stops that again if it has ceased to answer.
void drx_briefly(drx_req &req, const std::function<void()> &request,
                 std::chrono::milliseconds patience = std::chrono::seconds(5));

// ---- requests ----

// A command of the scanner's interface.
struct drx_call {
    const char *name; // of the operation, for the logs
    // "/cgi/get$BACK?$ID+": $ID stands for the session, which it then needs, and $BACK for "-back" on the
    // back side. The argument follows, with blanks and control characters encoded.
    const char *target;
    std::string argument = {};
    std::string record = {};   // the words of the scanner script for it: "get dpi"
    bool asks_preview = false; // the size in the reply is that of the preview

    // Takes the reply's lines up to the status line. Else the connection reads them (drx_parse_status_line).
    // A result other than 0 ends the request with it.
    std::function<int(const std::string &line)> line = {};
    // Takes the whole body instead of the status parser. The result ends the request.
    std::function<int(clv_http_response &reply)> read = {};
    std::function<void(clv_http_req &request)> prepare = {}; // the last word on what is sent
};

// Waits for the request lock, sends, and returns the result. When the scanner has forgotten the session, a
// new one is opened and the request is sent once more.
int drx_request(drx_req &req, const drx_call &call);
// One exchange, nothing else: for callers that hold the lock.
int drx_request_locked(drx_req &req, const drx_call &call);
// The same lock and second try around several exchanges.
int drx_request_all(drx_req &req, const char *name, const std::function<int()> &exchanges,
                    bool reopen = true);

// Takes the request lock, or gives up when the connection is stopped.
class drx_lock
{
public:
    explicit drx_lock(drx_req &req);
    ~drx_lock();
    drx_lock(const drx_lock &) = delete;
    drx_lock &operator=(const drx_lock &) = delete;
    explicit operator bool() const { return has_it_; }

private:
    drx_req &req_;
    bool has_it_;
};

// ---- the session as a script ----

// Every request leaves its script line ("DRX_SCRIPT: open") in the log, from which a script can be made
// again.
std::string drx_script_line(const char *command, std::initializer_list<std::string_view> texts);
void drx_script_record(drx_req &req, const std::string &words);
