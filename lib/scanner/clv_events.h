#pragma once

#include <functional>
#include <memory>
#include <stop_token>
#include <thread>

// An operator can start a scan with the scanner's own button. The listener keeps a session on the scanner,
// asks it twice a second whether somebody did, and calls back. Nobody needs to stop it before a scan: it
// gives way to every other session of this program, and listens on when that is closed (drx_turn.h).
struct clv_events {
    // On the listener's thread, which listens no further until it returns and no hotkey program runs any
    // more. The session is closed by then. `stop` ends what the call waits for: hand it to gui_call.
    using callback = std::function<void(const std::stop_token &stop)>;

    clv_events() = default;
    ~clv_events(); // stops and waits; on the GUI thread the listener's own calls are served meanwhile
    clv_events(const clv_events &) = delete;
    clv_events &operator=(const clv_events &) = delete;

    callback scan_request;
    std::jthread thread;
};

// The program's own, made at its start. Null unless global_prop.scanner_events is set.
extern std::unique_ptr<clv_events> KVN_EVENTS;

// Counts from the next start.
void clv_events_set_callback(clv_events &events, clv_events::callback scan_request);
// Listens to this scanner from now on, and no longer to the last one.
void clv_events_start(clv_events &events, const char *address, const char *proxy);
void clv_events_stop(clv_events &events); // does not wait
