#include "net/clv_http.h"
#include "platform/stop.h"
#include "scanner/drx_req.h"
#include "scanner/drx_turn.h"

#include <atomic>
#include <list>
#include <thread>

using namespace std::chrono_literals;

namespace
{
using steady_clock = std::chrono::steady_clock;
using request = std::function<void(drx_req &own)>;

drx_host &current(drx_req &req) { return req.hosts[size_t(req.current_host)]; }

int ask(drx_req &own, drx_call call, const std::function<bool()> &reached = {})
{
    constexpr auto PATIENCE = 1min;
    call.prepare = [&](clv_http_req &http) {
        http.reached = reached;
        http.deadline = steady_clock::now() + PATIENCE;
    };
    return drx_request_locked(own, call);
}

void ask_to_open(drx_req &own, const std::stop_token &stop)
{
    drx_host &host = current(own);
    std::atomic<bool> is_reached = false;
    const auto begins = [&] { return is_reached = true, !stop.stop_requested() && host.turn->begins(); };
    const std::stop_callback not_there(stop, [&] { // so it has no session that would have to be closed
        if (!is_reached)
            drx_stop(own);
    });
    host.is_open =
        ask(own, {.name = "drx_open", .target = "/cgi/drxopen", .record = "open"}, begins) == DRX_OK;
}

void ask_to_close(drx_req &own)
{
    const int result = ask(own, {.name = "drx_close", .target = "/cgi/drxclose?$ID", .record = "close"});
    const bool is_cut_off = (result >= DRX_API_ERR_CONNECT && result <= DRX_API_ERR_TCPIP_READ_TIMEOUT) ||
                            result == DRX_API_ERR_CONNECT_TIMEOUT ||
                            result == DRX_API_ERR_SOCKET_GRACEFULLY_CLOSED;
    current(own).is_open = is_cut_off; // then the scanner may not even have heard it
    if (!is_cut_off)
        current(own).session_id.clear();
}

void close_once_it_answers(drx_req &own)
{
    const auto end = steady_clock::now() + DRX_AFTER_A_CRASH;
    do
        ask_to_close(own);
    while (current(own).is_open && steady_clock::now() < end && !stop_wait(drx_stop_token(own), 1s));
}

// These requests go on when whoever waits for them is stopped: a scanner whose answer nobody takes keeps a
// session that nobody can close, and serves nobody. Each has a thread and a connection of its own.
class errands
{
public:
    // False: stopped. A session that is open in the end is closed without the caller.
    bool run(const std::shared_ptr<drx_req> &own, const request &ask, const std::stop_token &stop)
    {
        const auto held = std::make_shared<errand>(); // others may clear the list before we wake
        errand &now = *held;
        std::unique_lock lock(mutex_);
        all_.remove_if([](const auto &each) { return each->is_over; });
        all_.push_back(held);
        now.thread = std::jthread([this, &now, own, ask](const std::stop_token &end) {
            {
                const std::stop_callback at_end(end, [&own] { drx_stop(*own); });
                ask(*own);
                if (tell(now, &errand::is_answered) && current(*own).is_open)
                    close_once_it_answers(*own);
            }
            tell(now, &errand::is_over);
        });
        now.is_left = !changed_.wait(lock, stop, [&now] { return now.is_answered; });
        return !now.is_left;
    }

    void leave_session(const std::shared_ptr<drx_req> &own)
    {
        std::stop_source at_once;
        at_once.request_stop();
        run(
            own, [](drx_req &) {}, at_once.get_token());
    }

    // Waits for all, but not for a scanner that has ceased to answer.
    void end()
    {
        constexpr auto PATIENCE = 5s;
        std::unique_lock lock(mutex_);
        while (!all_.empty()) {
            const auto first = all_.front();
            changed_.wait_until(lock, first->begun + PATIENCE, [&first] { return first->is_over; });
            all_.remove(first);
            lock.unlock();
            first->thread = {}; // stops it, and waits for that
            lock.lock();
        }
    }

private:
    struct errand {
        const steady_clock::time_point begun = steady_clock::now();
        bool is_answered = false, is_left = false, is_over = false;
        std::jthread thread;
    };

    // True: whoever waited for it has left.
    bool tell(errand &now, bool errand::*step)
    {
        std::lock_guard lock(mutex_);
        now.*step = true;
        changed_.notify_all();
        return now.is_left;
    }

    std::mutex mutex_; // guards all of them
    std::condition_variable_any changed_;
    std::list<std::shared_ptr<errand>> all_;
};

errands &all_errands()
{
    static errands all;
    return all;
}

// Takes the session with it.
std::shared_ptr<drx_req> errand_of(drx_req &req)
{
    auto own = drx_new_req();
    own->use_curl = req.use_curl;
    own->use_https = req.use_https;
    own->http_verbose = req.http_verbose;
    own->silent = req.silent;
    own->customer_flags = req.customer_flags;
    own->hosts[0] = current(req);
    current(req).session_id.clear();
    current(req).session_ended();
    return own;
}

// Who is stopped meanwhile has no session any more.
int run_errand(drx_req &req, const request &ask)
{
    const auto turn = current(req).turn;
    const auto own = errand_of(req);
    req.err_typ = DRX_NO_ERROR;
    req.status1.clear();
    req.status2.clear();
    if (!all_errands().run(own, ask, drx_stop_token(req))) {
        if (turn)
            turn->ends();
        return req.result = DRX_API_ERR_INTERUPTED;
    }
    current(req) = own->hosts[0];
    if (!own->hosts[0].is_open)
        current(req).session_ended();
    req.err_typ = own->err_typ;
    req.status_code = own->status_code;
    req.status_typ = own->status_typ;
    req.status1 = own->status1;
    req.status2 = own->status2;
    return req.result = own->result;
}

int open_in_turn(drx_req &req, const std::string &address)
{
    current(req).session_ended();
    const auto turn = std::make_shared<drx_turn>(address, req.listens ? drx_turn::LISTENER : drx_turn::OTHER);
    const std::stop_token stop = drx_stop_token(req);
    if (!turn->comes(stop))
        return req.result = stop.stop_requested() ? DRX_API_ERR_INTERUPTED : DRX_ERR_IN_USE;
    current(req).turn = turn;
    return run_errand(req, [stop](drx_req &own) { ask_to_open(own, stop); });
}
} // namespace

void drx_host::session_ended()
{
    is_open = false;
    turn.reset();
}

int drx_open(drx_req &req)
{
    drx_lock lock(req);
    if (!lock)
        return DRX_API_ERR_LOCK_FAILED;
    return drx_get_host(req).is_open ? DRX_OK : drx_open_locked(req);
}

int drx_open_locked(drx_req &req)
{
    // Whoever is there may know the scanner by another name.
    const bool can_wait = !req.listens && drx_turn::can_wait();
    const int result = open_in_turn(req, drx_get_host(req).address);
    return result == DRX_ERR_IN_USE && can_wait ? open_in_turn(req, drx_turn::EVERYWHERE) : result;
}

int drx_open_within(drx_req &req, std::chrono::seconds patience, const std::function<void()> &in_use)
{
    const auto end = steady_clock::now() + patience;
    int result;
    while ((result = drx_open(req)) == DRX_ERR_IN_USE && steady_clock::now() < end) {
        in_use();
        if (stop_wait(drx_stop_token(req), 500ms))
            break;
    }
    return result;
}

int drx_close(drx_req &req)
{
    const auto close = [&]() -> int {
        const drx_host &host = drx_get_host(req);
        if (!host.is_open)
            return DRX_OK;
        if (host.turn)
            host.turn->ends();
        const int result = run_errand(req, ask_to_close);
        if (host.is_open)
            all_errands().leave_session(errand_of(req));
        return result == DRX_ERR_SESSION_ID ? req.result = DRX_OK : result; // then it is closed
    };
    return drx_request_all(req, "drx_close", close, false);
}

void drx_set_id(drx_req &req, const char *id) { current(req).session_id = id ? id : ""; }

void drx_end_sessions() { all_errands().end(); }
