#pragma once

#include "http_server.h"
#include "parameter_set.h"
#include "scan_picture.h"

#include <chrono>
#include <condition_variable>
#include <map>
#include <mutex>

// A scanner as its clients know it: the commands below /cgi/, one session at a time, its settings and the
// sheet on its glass. Beside it lies what only a simulation has: controls that make it misbehave.
class scanner
{
public:
    explicit scanner(std::function<void()> switch_off);

    http_reply answer(const http_request &request); // on any thread
    http_manners manners();

    // The scanner's own panel: "start", "stop", "pedal", "forget" (the session), or controls such as
    // "fault:paperjam+fault_count:1". False: nothing that it knows.
    bool press(std::string_view what);

    void end(); // wakes every command that is waiting

private:
    struct call {
        std::string name, argument; // the argument without the session
        bool back;                  // the other side of the sheet
        const http_request &request;
        std::unique_lock<std::mutex> &lock; // held, unless a command lets go of it
        bool finds_in_use;                  // when it comes in: a session that is closing still counts
    };
    struct command {
        const char *name;
        http_reply (scanner::*run)(call &);
        bool needs_session;
    };
    static const command COMMANDS[];

    http_reply run(const command &found, call &now);
    const struct scanner_fault &strike(const std::string &command);
    value_pairs set_controls(const value_pairs &pairs);
    bool press_locked(std::string_view what);
    bool is_in_use() const; // for those who want a session

    http_reply open(call &), close(call &), info(call &), scan(call &), image(call &), set(call &),
        get(call &), check(call &), events(call &), send_command(call &), shut_down(call &), reboot(call &),
        reset(call &), upload(call &), download(call &), show(call &), accept(call &);

    std::function<void()> switch_off_;
    std::mutex mutex_; // guards all that follows
    std::condition_variable changed_;
    parameter_set controls_;
    parameter_set sides_[2] = {parameter_set(SCANNER_PARAMETERS), parameter_set(SCANNER_PARAMETERS)};
    std::map<std::string, std::string> files_; // by name, as uploaded

    using clock = std::chrono::steady_clock;
    std::string session_;        // empty: none
    bool reserved_ = false;      // it has done more than listen for events
    clock::time_point last_use_; // of the session
    clock::time_point ready_at_; // ahead while the scanner boots

    scanned_sheet sheet_;
    bool on_glass_ = true; // there is a picture to fetch
    int next_page_ = 1;
    int halves_left_ = 0;  // of a split scan
    int sheets_taken_ = 0; // from the tray
    int scans_ = 0;        // a new scan ends the wait of an older one
    bool moving_ = false;  // the camera is over the sheet
    bool enough_ = false;  // its picture is to end where the camera is now

    std::string event_;                 // for the next poll
    bool start_ = false, stop_ = false; // pressed
    bool ending_ = false;
    int strikes_ = 0; // occasions for the fault that is set
};
