#include "scanner/clv_events.h"

#include "commands/activity.h"
#include "foundation/log.h"
#include "platform/gui_call.h"
#include "platform/stop.h"
#include "scanner/drx_command.h"
#include "scanner/drx_turn.h"

#include <exception>
#include <utility>

std::unique_ptr<clv_events> KVN_EVENTS;

namespace
{

constexpr std::chrono::milliseconds PAUSE{500}; // between two questions

// True when somebody wants a scan. The log tells when the scanner begins and ceases to answer.
bool ask(drx_req &req, int &last_result)
{
    int result = drx_open(req); // at once when the session is open
    if (result == DRX_OK)
        result = drx_events(req);
    if (std::exchange(last_result, result) != result)
        LogPrint(LOG_TIME, "clv_events: >%s< %s\n", drx_get_host(req).address.c_str(), drx_err_str(result));
    return result == DRX_OK && req.external_scan_request;
}

void tell(const clv_events::callback &scan_request, const std::stop_token &stop)
{
    LogPrint(LOG_TIME, "clv_events: scan request\n");
    try {
        if (scan_request)
            scan_request(stop);
    } catch (const std::exception &fault) {
        LogPrint(LOG_TIME, "clv_events: ERROR %s\n", fault.what());
    }
}

// Between two questions. True: no more of them.
bool pause(drx_req &req, const std::stop_token &stop)
{
    if (const auto turn = drx_get_host(req).turn; turn && !turn->ends_within(PAUSE, stop))
        return stop.stop_requested();
    drx_close(req); // somebody else of this program needs the scanner
    return stop_wait(stop, PAUSE);
}

void listen(drx_req &req, const clv_events::callback &scan_request, const std::stop_token &stop)
{
    const drx_stop_with stopped(req, stop);
    int last_result = -1;
    do {
        if (!ask(req, last_result))
            continue;
        drx_close(req); // whoever scans now needs a session
        tell(scan_request, stop);
        while (!stop_wait(stop, PAUSE) && activities() & ACTIVE_HOTKEY)
            ;
    } while (!pause(req, stop));
}

} // namespace

clv_events::~clv_events()
{
    thread.request_stop();
    if (thread.joinable())
        gui_call_while(this, [this] { thread.join(); });
}

void clv_events_set_callback(clv_events &events, clv_events::callback scan_request)
{
    events.scan_request = std::move(scan_request);
}

void clv_events_start(clv_events &events, const char *address, const char *proxy)
{
    events.thread.request_stop();
    auto req = drx_new_req();
    req->silent = req->listens = true;
    drx_set_host(*req, address);
    drx_set_proxy(*req, proxy);
    // The new thread waits for the last one: here that could take as long as a scan.
    events.thread = std::jthread([its = &events, last = std::move(events.thread), req,
                                  scan_request = events.scan_request](const std::stop_token &stop) mutable {
        const gui_caller caller(its);
        if (last.joinable())
            last.join();
        listen(*req, scan_request, stop); // until the stop, which also closes the session
    });
}

void clv_events_stop(clv_events &events) { events.thread.request_stop(); }
