#pragma once

#include "scanner/ask_scanner.h"
#include "scanner/kvn_scanner_cfg.h"

#include <atomic>
#include <optional>
#include <stop_token>
#include <string>

enum device_action : int {
    DEVICE_REFRESH = 1, // asks it for its information
    DEVICE_WAKE_UP = 2,
    DEVICE_SHUTDOWN = 3,
    DEVICE_REBOOT = 4,
    DEVICE_UPDATE_REBOOT = 5,
    DEVICE_UPDATE_SHUTDOWN = 11,
};

struct device_outcome {
    std::string status;         // for the user
    std::optional<bool> is_on;  // none: it is not known
    scanner_answer answer = {}; // of a refresh
};

// Something that is done with one scanner, at both of its addresses.
class device_task
{
public:
    const device_action action;
    const kvn_scanner_cfg scanner; // as it is when the task begins

    device_task(device_action its_action, kvn_scanner_cfg its_scanner, std::string firmware)
        : action(its_action), scanner(std::move(its_scanner)), firmware_(std::move(firmware))
    {
    }
    device_outcome run(); // on a worker
    // From any thread:
    void stop() { stop_.request_stop(); } // ends it within moments
    std::string status() const;           // what it is doing

private:
    device_outcome refresh();
    device_outcome wake_up();
    device_outcome switch_off();
    bool at_each_address(const std::function<bool()> &ask);

    const std::string firmware_;
    std::stop_source stop_;
    drx_req req_;
    enum { NONE, RUNS, SUCCEEDED, FAILED };
    std::atomic<int> upload_ = NONE;
};
