#pragma once

#include "net/clv_url.h"

#include <atomic>
#include <chrono>
#include <functional>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

// One HTTP exchange with a scanner. Two transports speak for it: the system's own client, plain HTTP/1.0 as
// scanners do, and libcurl, which also has https. What they hand over is the same.

enum clv_http_err : int {
    HTTP_ERR_NONE = 0,
    HTTP_ERR_INET_CONNECT = 3,
    HTTP_ERR_INET_CONNECT_TIMEOUT = 4,
    HTTP_ERR_INET_SOCKET = 5,
    HTTP_ERR_INET_UNKNOWN_HOST = 6,
    HTTP_ERR_INET_READ = 7, // also a body that ends before its Content-Length
    HTTP_ERR_INET_READ_TIMEOUT = 8,
    HTTP_ERR_INET_WRITE = 9,
    HTTP_ERR_INET_WRITE_TIMEOUT = 10,
    HTTP_ERR_INET_UNKNOWN = 11,
    HTTP_ERR_INTERUPTED = 12, // stopped
    HTTP_ERR_INVALID_HEAD = 14,
    HTTP_ERR_CONT_FILE_STAT = 15,
    HTTP_ERR_CONT_FILE_OPEN = 16,
    HTTP_ERR_CONT_FILE_READ = 17,
    HTTP_ERR_PARSE_URL = 41,
    HTTP_ERR_INET_CLOSED = 60, // the scanner hung up without a reply
    HTTP_ERR_INVALID_LOCATION = 63,
    HTTP_ERR_NO_CURL = 70,     // it is not installed: the status text says what is missing
    HTTP_ERR_CERTIFICATE = 71, // nobody vouches for the server's: the status text says why
};

struct clv_http_content {
    enum { TEXT, FILE } kind;
    std::string text; // or the file's path
};

struct clv_http_req {
    using milliseconds = std::chrono::milliseconds;

    clv_url url;
    std::optional<clv_url> proxy;
    const char *method = "GET";
    std::vector<std::string> headers;      // "Content-Type: text/plain"
    std::vector<clv_http_content> content; // sent one after the other
    std::string server; // the expected one: another's 404 gives its name as the status text
    milliseconds connect_timeout{4000};
    // When the whole reply must be there. None: a scan takes as long as it takes.
    std::optional<std::chrono::steady_clock::time_point> deadline;
    std::stop_token stop;
    // Called when the server has been reached, before it is asked anything. False: it is not asked.
    std::function<bool()> reached;
    bool use_curl = false;
    bool verbose = false, silent = false; // as in clv_inet
    std::atomic<int64_t> *sent = nullptr; // counts the bytes of files as they go
};

// The reply: its head has been read, its body is taken from here.
class clv_http_response
{
public:
    int status = 0;            // 0: no reply, and `error` says why
    int error = HTTP_ERR_NONE; // clv_http_err
    std::string status_text;   // of a 404: what was not found, or whose server said so
    std::string content_type;  // without parameters: "text/plain"
    std::string location, server;
    std::optional<uint64_t> content_length; // of the body, once that begins

    virtual ~clv_http_response() = default;

    // The next block of the body, valid until the next call. Empty at its end or on an error.
    std::string_view rec();
    // What comes next, in one piece of at least `count` bytes, or less when the body ends before. It stays
    // to be received.
    std::string_view peek(size_t count);
    // The next line without its end. False at the end of the body or on an error.
    bool rec_line(std::string &line);

protected:
    virtual std::string_view next_block() { return {}; } // empty: the end, or `error`
    void begin_body();                                   // the Content-Length counts from here

private:
    std::string_view next_checked();

    std::string joined_;      // of several blocks, for peek
    std::string_view unread_; // received and not handed out
    uint64_t received_ = 0;   // bytes of the body
};

// The name that every request gives as its User-Agent. Set at start-up.
void clv_http_init(const char *agent);
const std::string &clv_http_agent();

// Sends the request and reads the reply's head, following up to 20 redirects. Never null.
std::unique_ptr<clv_http_response> clv_http_do_req(const clv_http_req &req);
