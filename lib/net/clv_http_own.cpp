#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "net/clv_http_pass.h"
#include "net/clv_inet.h"
#include "platform/descriptor.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <fcntl.h>

// The system's own client: plain HTTP/1.0, one connection a request.
namespace
{
using namespace std::chrono_literals;
using milliseconds = std::chrono::milliseconds;
using steady_clock = std::chrono::steady_clock;

int http_error(clv_inet_err error)
{
    constexpr clv_http_err BY_SOCKET_ERROR[] = {
        HTTP_ERR_NONE,
        HTTP_ERR_INTERUPTED,
        HTTP_ERR_INET_SOCKET,
        HTTP_ERR_INET_CONNECT,
        HTTP_ERR_INET_CONNECT_TIMEOUT,
        HTTP_ERR_INET_UNKNOWN_HOST,
        HTTP_ERR_INET_READ,
        HTTP_ERR_INET_READ_TIMEOUT,
        HTTP_ERR_INET_WRITE,
        HTTP_ERR_INET_WRITE_TIMEOUT,
    };
    return size_t(error) < std::size(BY_SOCKET_ERROR) ? BY_SOCKET_ERROR[error] : HTTP_ERR_INET_UNKNOWN;
}

class own_response : public clv_http_response
{
public:
    explicit own_response(const clv_http_req &req)
        : inet_(req.proxy ? req.proxy->host : req.url.host, req.proxy ? req.proxy->port : req.url.port,
                req.stop),
          deadline_(req.deadline)
    {
        inet_.connect_timeout = req.connect_timeout;
        inet_.send_timeout = 0ms; // a scanner writes firmware as it comes, and may stand still for long
        inet_.verbose = req.verbose;
        inet_.silent = req.silent;
    }

    void run(const clv_http_req &req)
    {
        if (req.url.scheme != "http") {
            LogPrint(LOG_TIME, "clv_http: ERROR only libcurl speaks %s\n", req.url.scheme.c_str());
            error = HTTP_ERR_PARSE_URL;
            return;
        }
        error = http_error(clv_inet_connect(inet_));
        if (error == HTTP_ERR_NONE && req.reached && !req.reached())
            error = HTTP_ERR_INTERUPTED;
        if (error == HTTP_ERR_NONE)
            error = send(req);
        if (error == HTTP_ERR_NONE)
            read_head();
    }

protected:
    std::string_view next_block() override
    {
        if (deadline_) {
            inet_.receive_timeout = duration_cast<milliseconds>(*deadline_ - steady_clock::now());
            if (inet_.receive_timeout <= 0ms) {
                error = HTTP_ERR_INET_READ_TIMEOUT;
                return {};
            }
        }
        std::string_view block = clv_inet_rec(inet_);
        error = http_error(inet_.error);
        return block;
    }

private:
    int send(const clv_http_req &req)
    {
        std::string text = std::string(req.method) + " " + clv_http_target(req) + " HTTP/1.0\r\n";
        if (!clv_http_agent().empty())
            text += "User-Agent: " + clv_http_agent() + "\r\n";
        text += "Host: " + req.url.host + "\r\n";
        for (const std::string &header : req.headers)
            text += header + "\r\n";
        text += "\r\n";
        for (const clv_http_content &part : req.content)
            if (part.kind == clv_http_content::TEXT)
                text += part.text;
            else if (int failed = http_error(clv_inet_snd(inet_, text)))
                return failed;
            else if ((failed = send_file(part.text.c_str(), req.sent)))
                return failed;
            else
                text = "\r\n"; // the end of a file within a form
        return http_error(clv_inet_snd(inet_, text));
    }

    int send_file(const char *path, std::atomic<int64_t> *sent)
    {
        descriptor file(open(path, O_RDONLY | O_CLOEXEC));
        if (file.fd < 0)
            return HTTP_ERR_CONT_FILE_OPEN;
        std::array<char, 65536> block;
        for (;;) {
            ssize_t count = read(file.fd, block.data(), block.size());
            if (count <= 0)
                return count == 0 ? HTTP_ERR_NONE : HTTP_ERR_CONT_FILE_READ;
            if (int failed = http_error(clv_inet_snd(inet_, {block.data(), size_t(count)})))
                return failed;
            if (sent)
                *sent += count;
        }
    }

    void read_head()
    {
        std::string line;
        if (!rec_line(line)) {
            if (error == HTTP_ERR_NONE)
                error = HTTP_ERR_INET_CLOSED;
            return;
        }
        int code = status_of(line);
        if (code == 0) {
            LogPrint(LOG_TIME, "clv_http: ERROR not a status line >%.100s<\n", line.c_str());
            error = HTTP_ERR_INVALID_HEAD;
            return;
        }
        bool is_whole;
        while ((is_whole = rec_line(line)) && !line.empty())
            take_header(line);
        if (!is_whole && error == HTTP_ERR_NONE)
            error = HTTP_ERR_INET_READ;
        if (error == HTTP_ERR_NONE) {
            status = code;
            content_length = length_;
            begin_body();
        }
    }

    // "HTTP/1.0 200 OK"; 0 for anything else.
    static int status_of(std::string_view line)
    {
        int code = 0;
        size_t blank = line.find_first_of(" \t");
        if (!clv_str_same(line.substr(0, 5), "HTTP/") || blank == line.npos)
            return 0;
        line.remove_prefix(std::min(line.find_first_not_of(" \t", blank), line.size()));
        std::from_chars(line.data(), line.data() + line.size(), code);
        return code >= 100 && code <= 999 ? code : 0;
    }

    void take_header(const std::string &line)
    {
        size_t colon = line.find(':');
        if (colon == line.npos)
            return;
        std::string_view name(line.data(), colon);
        std::string value = clv_str_trim(std::string_view(line).substr(colon + 1));
        if (clv_str_same(name, "Content-Type"))
            content_type = clv_str_trim(std::string_view(value).substr(0, value.find(';')));
        else if (clv_str_same(name, "Location"))
            location = value;
        else if (clv_str_same(name, "Server"))
            server = value;
        else if (clv_str_same(name, "Content-Length")) {
            uint64_t length;
            if (std::from_chars(value.data(), value.data() + value.size(), length).ec == std::errc())
                length_ = length;
        }
    }

    clv_inet inet_;
    std::optional<uint64_t> length_; // of the body: the head's own bytes do not count
    const std::optional<steady_clock::time_point> deadline_;
};
} // namespace

std::unique_ptr<clv_http_response> clv_http_own_pass(const clv_http_req &req)
{
    auto response = std::make_unique<own_response>(req);
    response->run(req);
    return response;
}
