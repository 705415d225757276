/*
 * Sends commands to a scanner one at a time and turns each reply into a result code. drx_request
 * takes the lock through drx_request_all, then drx_request_locked has make_request build the
 * request and evaluate read the reply. Threads share the busy flag and the stop source in drx_req:
 * a stop wakes those that wait for the lock and reaches the running request through its token. It
 * stays in force until drx_set_stop takes it back.
 */
#include "scanner/drx_req.h"

#include "foundation/clv_lex.h"
#include "foundation/log.h"
#include "net/clv_http.h"
#include "platform/stop.h"
#include "scanner/drx_status.h"

#include <algorithm>
#include <thread>

namespace
{
constexpr size_t LONGEST_URL = 2047; // that a scanner takes
constexpr const char *SERVER = "Dravex Technology";

std::atomic<bool> use_curl_global = false, use_https_global = false;

std::string text_of(const char *text) { return text ? text : ""; }

void replace(std::string &text, std::string_view word, std::string_view by)
{
    // Only the first occurrence is replaced; a text without the word stays as it is.
    if (size_t at = text.find(word); at != text.npos)
        text.replace(at, word.size(), by);
}

void log_speed_of(const drx_req &req, log_speed type, const std::string &text)
{
    if (!req.silent)
        LogSpeed(type, text.c_str());
}

bool needs_session(const drx_call &call)
{
    return std::string_view(call.target).find("$ID") != std::string::npos;
}

// Fills in the request, or says what is missing for it.
struct refusal {
    int code = DRX_OK;
    const char *reason = "";
};
refusal make_request(drx_req &req, const drx_call &call, clv_http_req &request)
{
    const drx_host &host = drx_get_host(req);
    request.stop = drx_stop_token(req);
    if (host.address.empty())
        return {DRX_API_ERR_NO_ADDR, "no host"};
    if (needs_session(call) && host.session_id.empty())
        return {DRX_API_ERR_NO_SESSION_ID, "no session id"};
    // A stop that comes after this check still arrives through the token in the request.
    if (request.stop.stop_requested())
        return {DRX_API_ERR_INTERUPTED, "stopped"};

    std::string url = host.address;
    while (url.ends_with('/')) // as it is copied from a browser
        url.pop_back();
    url += call.target;
    replace(url, "$BACK", req.side == DRX_BACK ? "-back" : "");
    log_speed_of(req, SPEED_URL, url + call.argument); // the session is nobody else's business
    replace(url, "$ID", host.session_id);
    // A protocol written in the address wins over use_https. The argument is not part of url yet,
    // so "://" in it does not count.
    if (url.find("://") == url.npos)
        url = std::string(drx_get_http_protocol(req)) + "://" + url;
    if (!clv_http_parse_url(url + call.argument, request.url))
        return {DRX_API_ERR_UNKNOWN_HOST, "not an address"};
    if (host.address.size() + request.url.resource.size() + request.url.par.size() > LONGEST_URL)
        return {DRX_API_ERR_URL_TO_LONG, "url to long"};
    if (!host.proxy.empty() && !clv_http_parse_url(host.proxy, request.proxy.emplace()))
        return {DRX_API_ERR_UNKNOWN_HOST, "not a proxy address"};
    request.server = SERVER;
    request.use_curl = req.use_curl || request.url.scheme == "https"; // which only libcurl has
    request.verbose = req.http_verbose;
    request.silent = req.silent;
    // Comes after the defaults so that it can change them, and before the check below, which must
    // see the content it adds.
    if (call.prepare)
        call.prepare(request);
    if (request.use_curl && !request.content.empty()) // it would ask without sending them
        return {DRX_API_ERR_CURL_NOT_IMPLEMENTED, "libcurl sends no files"};
    return {};
}

// A reply that came, or failed to.
int evaluate(drx_req &req, const drx_call &call, clv_http_response &reply)
{
    if (reply.status != 200 || reply.error != HTTP_ERR_NONE)
        return clv_http_to_drx(req, reply);
    int result = call.read ? call.read(reply) : drx_parse_status(req, reply, call.line);
    // The error was checked before the body was read, so the reply is asked once more for what
    // happened since.
    return result == DRX_OK ? clv_http_to_drx(req, reply) : result;
}
} // namespace

// ---- start and end ----

int drx_init(const char *name)
{
    clv_http_init(name);
    return 0;
}

void drx_de_init() { LogPrint(LOG_TIME, "drx_de_init:\n"); }

void drx_set_use_curl_global(bool on) { use_curl_global = on; }
void drx_set_use_https_global(bool on) { use_https_global = on; }

drx_req::drx_req() : use_curl(use_curl_global), use_https(use_https_global)
{
    hosts[1].address = "127.0.0.1:8080"; // where a virtual scanner listens
}

std::shared_ptr<drx_req> drx_new_req() { return std::make_shared<drx_req>(); }

// ---- where to ----

void drx_set_host(drx_req &req, const char *address)
{
    req.hosts[0].address = text_of(address);
    if (!req.hosts[0].address.empty())
        drx_script_record(req, drx_script_line("host", {req.hosts[0].address}));
}

void drx_set_proxy(drx_req &req, const char *proxy)
{
    req.hosts[0].proxy = text_of(proxy);
    if (!req.hosts[0].proxy.empty())
        drx_script_record(req, drx_script_line("proxy", {req.hosts[0].proxy}));
}

void drx_add_host(drx_req &req, const char *address, const char *proxy, int index)
{
    // Throws std::out_of_range for an index outside 0 to 5; a negative one becomes a huge size_t.
    drx_host &host = req.hosts.at(size_t(index));
    host.address = text_of(address);
    host.proxy = text_of(proxy);
}

int drx_change_host(drx_req &req, int index)
{
    // drx_get_host indexes without a check and relies on this one.
    if (req.hosts.at(size_t(index)).address.empty())
        return DRX_API_ERR_UNKNOWN_HOST;
    req.current_host = index;
    return DRX_OK;
}

const drx_host &drx_get_host(const drx_req &req) { return req.hosts[size_t(req.current_host)]; }

void drx_set_side_id(drx_req &req, int side)
{
    req.side = side;
    drx_script_record(req, side == DRX_BACK ? "back" : "front");
}

const char *drx_get_http_protocol(const drx_req &req) { return req.use_https ? "https" : "http"; }

// ---- stops ----

void drx_set_stop(drx_req &req, bool stop)
{
    if (stop)
        LogPrint(LOG_TIME, "drx_set_stop: 1\n");
    // A stop source cannot be reset, so taking a stop back puts a new one in its place; tokens
    // handed out before stay stopped. While the owner's token is stopped, nothing is taken back.
    std::unique_lock lock(req.mutex);
    if (stop) {
        // The copy shares the stop state and keeps it alive if another thread replaces req.stop
        // after the unlock.
        std::stop_source source = req.stop;
        lock.unlock(); // those who wait for the stop may want the lock at once
        source.request_stop();
    } else if (req.stop.stop_requested() && !req.owner.stop_requested())
        req.stop = std::stop_source();
}

void drx_stop(drx_req &req) { drx_set_stop(req, true); }
bool drx_get_stop(drx_req &req) { return drx_stop_token(req).stop_requested(); }

std::stop_token drx_stop_token(drx_req &req)
{
    // Fetch a new token after a stop was taken back: the old one belongs to the source that was
    // replaced.
    std::lock_guard lock(req.mutex);
    return req.stop.get_token();
}

drx_stop_with::drx_stop_with(drx_req &req, const std::stop_token &stop) : req_(req), stop_(stop)
{
    // Must come before the owner is set: with a token that is already stopped, an old stop could
    // no longer be taken back.
    drx_set_stop(req, false);
    {
        std::lock_guard lock(req.mutex);
        req.owner = stop;
    }
    // Not under the mutex, since the callback may run right here and drx_stop locks it.
    at_stop_.emplace(stop, [&req] { drx_stop(req); }); // at once when it has been asked for
}

drx_stop_with::~drx_stop_with()
{
    // Also waits for a callback that is running on another thread, so no stop from the token can
    // follow.
    at_stop_.reset();
    if (stop_.stop_requested())
        drx_close(req_);
    {
        // The owner goes first, or drx_set_stop below would refuse to take the stop back.
        std::lock_guard lock(req_.mutex);
        req_.owner = {};
    }
    drx_set_stop(req_, false);
}

void drx_briefly(drx_req &req, const std::function<void()> &request, std::chrono::milliseconds patience)
{
    // When request returns early, the jthread's destructor ends this wait and joins. When the
    // patience runs out, the connection is left stopped.
    std::jthread watch([&](const std::stop_token &done) {
        if (!stop_wait(done, patience))
            drx_stop(req);
    });
    request();
}

drx_lock::drx_lock(drx_req &req) : req_(req)
{
    std::unique_lock lock(req.mutex);
    // With a stop already asked for, this still succeeds if nobody is busy, because wait then
    // returns the condition. The close in ~drx_stop_with needs that. The mutex is free again
    // during the request, so that others can stop it; a thread that already has the lock would
    // wait here for itself.
    has_it_ = req.ready.wait(lock, req.stop.get_token(), [&] { return !req.is_busy; });
    if (has_it_)
        req.is_busy = true;
}

drx_lock::~drx_lock()
{
    if (!has_it_)
        return;
    std::lock_guard lock(req_.mutex);
    req_.is_busy = false;
    req_.ready.notify_one();
}

// ---- requests ----

int drx_request_locked(drx_req &req, const drx_call &call)
{
    log_speed_of(req, SPEED_ENTRY, call.name);
    // Cleared even if the request is then refused, so that no old texts of the scanner go with the
    // new result.
    req.err_typ = DRX_NO_ERROR;
    req.status1.clear();
    req.status2.clear();
    clv_http_req request;
    if (refusal refused = make_request(req, call, request); refused.code != DRX_OK) {
        log_speed_of(req, SPEED_ERROR, std::string(call.name) + ": " + refused.reason);
        return req.result = refused.code;
    }
    // Refused requests do not get this far and leave no script line.
    if (!call.record.empty())
        drx_script_record(req, call.record);

    // drx_receive_blocks only adds to this, so each request has to start it at zero.
    req.bytes_received = 0;
    req.asks_preview = call.asks_preview;
    req.result = evaluate(req, call, *clv_http_do_req(request));
    log_speed_of(req, SPEED_EXIT, call.name);
    if (req.result != DRX_OK && !req.silent)
        LogPrint(LOG_TIME, "%s: %d %s >%s< >%s<\n", call.name, req.result, drx_err_str(req.result),
                 req.status1.c_str(), req.status2.c_str());
    return req.result;
}

int drx_request_all(drx_req &req, const char *name, const std::function<int()> &exchanges, bool reopen)
{
    drx_lock lock(req);
    // req.result is not touched here, as another request may be running and own it.
    if (!lock) {
        LogPrint(LOG_TIME, "%s: lock failed\n", name);
        return DRX_API_ERR_LOCK_FAILED;
    }
    // May run a second time from its beginning after a reopen, so it must bear repeating. There is
    // no third try: a second DRX_ERR_SESSION_ID goes to the caller.
    int result = exchanges();
    if (result != DRX_ERR_SESSION_ID || !reopen || !req.reopen)
        return result;
    if (!req.silent)
        LogPrint(LOG_TIME, "%s: reopen\n", name);
    // drx_open would wait for the lock that is held here.
    result = drx_open_locked(req);
    return result == DRX_OK ? exchanges() : result;
}

int drx_request(drx_req &req, const drx_call &call)
{
    // A target without $ID would gain nothing from a new session, so it is not sent again.
    return drx_request_all(
        req, call.name, [&] { return drx_request_locked(req, call); }, needs_session(call));
}

// ---- the session as a script ----

std::string drx_script_line(const char *command, std::initializer_list<std::string_view> texts)
{
    std::string line = command;
    for (std::string_view text : texts)
        lex_write_strh(line, text);
    return line;
}

void drx_script_record(drx_req &req, const std::string &words)
{
    if (!req.silent)
        LogPrint(LOG_TIME, "DRX_SCRIPT: %s\n", words.c_str());
}
