#include "foundation/log.h"
#include "net/clv_http_pass.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <curl/curl.h>
#include <dlfcn.h>
#include <mutex>
#include <utility>

// The same exchange through libcurl, which has https. It pushes what it receives; here the caller takes it,
// so that a large image never waits in memory.
namespace
{
using steady_clock = std::chrono::steady_clock;

int http_error(CURLcode code)
{
    constexpr struct {
        CURLcode curl;
        clv_http_err error;
    } ERRORS[] = {
        {CURLE_OK, HTTP_ERR_NONE},
        {CURLE_COULDNT_RESOLVE_HOST, HTTP_ERR_INET_UNKNOWN_HOST},
        {CURLE_COULDNT_RESOLVE_PROXY, HTTP_ERR_INET_UNKNOWN_HOST},
        {CURLE_COULDNT_CONNECT, HTTP_ERR_INET_CONNECT},
        {CURLE_SSL_CONNECT_ERROR, HTTP_ERR_INET_CONNECT},
        {CURLE_PEER_FAILED_VERIFICATION, HTTP_ERR_CERTIFICATE},
        {CURLE_SSL_CACERT_BADFILE, HTTP_ERR_CERTIFICATE},
        {CURLE_OPERATION_TIMEDOUT, HTTP_ERR_INET_CONNECT_TIMEOUT}, // no other time-out is set
        {CURLE_GOT_NOTHING, HTTP_ERR_INET_CLOSED},
        {CURLE_RECV_ERROR, HTTP_ERR_INET_READ},
        {CURLE_PARTIAL_FILE, HTTP_ERR_INET_READ},
        {CURLE_SEND_ERROR, HTTP_ERR_INET_WRITE},
        {CURLE_WEIRD_SERVER_REPLY, HTTP_ERR_INVALID_HEAD},
        {CURLE_UNSUPPORTED_PROTOCOL, HTTP_ERR_INVALID_HEAD}, // also a reply that is not HTTP
        {CURLE_URL_MALFORMAT, HTTP_ERR_PARSE_URL},
        {CURLE_ABORTED_BY_CALLBACK, HTTP_ERR_INTERUPTED},
    };
    auto found =
        std::find_if(std::begin(ERRORS), std::end(ERRORS), [&](auto &row) { return row.curl == code; });
    return found == std::end(ERRORS) ? HTTP_ERR_INET_UNKNOWN : found->error;
}

// libcurl brings some thirty other libraries: they are loaded with the first request that needs it, not with
// every program.
class curl_library
{
    struct symbol {
        void *address;
        template <class function>
        operator function *() const
        {
            return reinterpret_cast<function *>(address);
        }
    };
    symbol find(const char *name)
    {
        void *address = library_ ? dlsym(library_, name) : nullptr;
        if (!address && missing.empty())
            missing = dlerror();
        return {address};
    }
    void *const library_ = dlopen("libcurl.so.4", RTLD_NOW);

public:
    std::string missing; // what is, and why; empty: nothing

    decltype(curl_easy_cleanup) *easy_cleanup = find("curl_easy_cleanup");
    decltype(curl_easy_getinfo) *easy_getinfo = find("curl_easy_getinfo");
    decltype(curl_easy_header) *easy_header = find("curl_easy_header");
    decltype(curl_easy_init) *easy_init = find("curl_easy_init");
    decltype(curl_easy_pause) *easy_pause = find("curl_easy_pause");
    decltype(curl_easy_setopt) *easy_setopt = find("curl_easy_setopt");
    decltype(curl_easy_strerror) *easy_strerror = find("curl_easy_strerror");
    decltype(curl_global_init) *global_init = find("curl_global_init");
    decltype(curl_multi_add_handle) *multi_add_handle = find("curl_multi_add_handle");
    decltype(curl_multi_cleanup) *multi_cleanup = find("curl_multi_cleanup");
    decltype(curl_multi_info_read) *multi_info_read = find("curl_multi_info_read");
    decltype(curl_multi_init) *multi_init = find("curl_multi_init");
    decltype(curl_multi_perform) *multi_perform = find("curl_multi_perform");
    decltype(curl_multi_poll) *multi_poll = find("curl_multi_poll");
    decltype(curl_multi_remove_handle) *multi_remove_handle = find("curl_multi_remove_handle");
    decltype(curl_multi_wakeup) *multi_wakeup = find("curl_multi_wakeup");
};

class curl_response : public clv_http_response
{
public:
    curl_response(const curl_library &curl, const clv_http_req &req)
        : curl_(curl), stop_(req.stop), deadline_(req.deadline), silent_(req.silent)
    {
        auto set = [&](auto option, auto value) { curl_.easy_setopt(easy_.get(), option, value); };
        auto server_of = [](const clv_url &url) {
            return url.scheme + "://" + url.host + ":" + std::to_string(url.port);
        };
        set(CURLOPT_URL, (server_of(req.url) + "/").c_str());
        set(CURLOPT_REQUEST_TARGET, clv_http_target(req).c_str());
        set(CURLOPT_PROXY, req.proxy ? server_of(*req.proxy).c_str() : "");
        set(CURLOPT_PROTOCOLS_STR, "http,https");
        set(CURLOPT_HTTP_VERSION, long(CURL_HTTP_VERSION_1_0));
        set(CURLOPT_USERAGENT, clv_http_agent().c_str());
        set(CURLOPT_CONNECTTIMEOUT_MS, long(req.connect_timeout.count()));
        set(CURLOPT_NOSIGNAL, 1L);
        set(CURLOPT_QUICK_EXIT, 1L); // a stop does not wait for name servers
        set(CURLOPT_TCP_KEEPALIVE, 1L);
        set(CURLOPT_TCP_KEEPIDLE, 10L);
        set(CURLOPT_TCP_KEEPINTVL, 5L);
        set(CURLOPT_BUFFERSIZE, 65536L);
        set(CURLOPT_ERRORBUFFER, reason_.data());
        set(CURLOPT_WRITEFUNCTION, take);
        set(CURLOPT_WRITEDATA, static_cast<void *>(&block_));
        set(CURLOPT_HEADERFUNCTION, take_header);
        set(CURLOPT_HEADERDATA, static_cast<void *>(&is_head_whole_));
        if (req.reached) {
            set(CURLOPT_PREREQFUNCTION, reached);
            set(CURLOPT_PREREQDATA, static_cast<const void *>(&req.reached));
        }
        curl_.multi_add_handle(multi_.get(), easy_.get());
    }
    ~curl_response() override { curl_.multi_remove_handle(multi_.get(), easy_.get()); }

    void read_head()
    {
        first_ = receive();
        long code = 0;
        const char *type = nullptr;
        curl_off_t length = -1;
        curl_.easy_getinfo(easy_.get(), CURLINFO_RESPONSE_CODE, &code);
        curl_.easy_getinfo(easy_.get(), CURLINFO_CONTENT_TYPE, &type);
        curl_.easy_getinfo(easy_.get(), CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &length);
        status = int(code);
        if (type)
            content_type = std::string(type, strcspn(type, "; \t"));
        if (length >= 0)
            content_length = uint64_t(length);
        location = header("Location");
        server = header("Server");
    }

protected:
    std::string_view next_block() override { return first_.empty() ? receive() : std::exchange(first_, {}); }

private:
    // One block at a time: libcurl keeps the next until receive() asks for it.
    static size_t take(const char *data, size_t, size_t count, void *block)
    {
        auto &text = *static_cast<std::string *>(block);
        if (!text.empty())
            return CURL_WRITEFUNC_PAUSE;
        text.assign(data, count);
        return count;
    }

    // The last line of a head is empty.
    static size_t take_header(const char *line, size_t, size_t count, void *is_whole)
    {
        *static_cast<bool *>(is_whole) = *line == '\r' || *line == '\n';
        return count;
    }

    static int reached(void *asks, char *, char *, int, int)
    {
        return (*static_cast<const std::function<bool()> *>(asks))() ? CURL_PREREQFUNC_OK
                                                                     : CURL_PREREQFUNC_ABORT;
    }

    std::string header(const char *name)
    {
        curl_header *found = nullptr;
        return curl_.easy_header(easy_.get(), name, 0, CURLH_HEADER, -1, &found) == CURLHE_OK ? found->value
                                                                                              : "";
    }

    // Runs the transfer until something has come. Empty: its end, or `error`.
    std::string_view receive()
    {
        std::stop_callback wake(stop_, [this] { curl_.multi_wakeup(multi_.get()); });
        for (block_.clear();;) {
            if (stop_.stop_requested())
                return fail(HTTP_ERR_INTERUPTED);
            if (deadline_ && steady_clock::now() >= *deadline_)
                return fail(HTTP_ERR_INET_READ_TIMEOUT);
            curl_.easy_pause(easy_.get(), CURLPAUSE_CONT); // gives what libcurl has kept
            if (block_.empty() && is_running_)
                curl_.multi_perform(multi_.get(), &is_running_);
            if (!block_.empty())
                return block_;
            if (!is_running_)
                return fail(result());
            curl_.multi_poll(multi_.get(), nullptr, 0, 100, nullptr);
        }
    }

    std::string_view fail(int code)
    {
        error = code;
        return {};
    }

    int result()
    {
        int left;
        CURLMsg *message = curl_.multi_info_read(multi_.get(), &left);
        if (!message || message->data.result == CURLE_OK)
            return is_head_whole_ ? HTTP_ERR_NONE : HTTP_ERR_INET_READ;
        const int code = http_error(message->data.result);
        const std::string reason = reason_[0] ? reason_.data() : curl_.easy_strerror(message->data.result);
        if (!silent_)
            LogPrint(LOG_TIME, "clv_http: ERROR %s\n", reason.c_str());
        if (code == HTTP_ERR_CERTIFICATE)
            status_text = reason;
        return code;
    }

    const curl_library &curl_;
    std::stop_token stop_;
    std::optional<steady_clock::time_point> deadline_;
    bool silent_;
    int is_running_ = 1;
    bool is_head_whole_ = false;
    std::string block_;
    std::array<char, CURL_ERROR_SIZE> reason_{}; // of a failure
    std::string_view first_;                     // came with the head
    std::unique_ptr<CURLM, decltype(curl_multi_cleanup) *> multi_{curl_.multi_init(), curl_.multi_cleanup};
    std::unique_ptr<CURL, decltype(curl_easy_cleanup) *> easy_{curl_.easy_init(), curl_.easy_cleanup};
};
} // namespace

std::unique_ptr<clv_http_response> clv_http_curl_pass(const clv_http_req &req)
{
    static const curl_library curl;
    if (!curl.missing.empty()) {
        auto none = std::make_unique<clv_http_response>();
        none->error = HTTP_ERR_NO_CURL;
        none->status_text = curl.missing;
        return none;
    }
    static std::once_flag started;
    std::call_once(started, [] { curl.global_init(CURL_GLOBAL_DEFAULT); });
    auto response = std::make_unique<curl_response>(curl, req);
    response->read_head();
    return response;
}
