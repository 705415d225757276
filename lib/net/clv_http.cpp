#include "net/clv_http.h"

#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "net/clv_http_pass.h"

#include <algorithm>
#include <utility>

namespace
{
constexpr int REDIRECTS = 20;
constexpr size_t LONGEST_LINE = 1 << 20; // of any reply that makes sense

std::string &agent()
{
    static std::string name;
    return name;
}
} // namespace

void clv_http_init(const char *name) { agent() = name ? name : ""; }
const std::string &clv_http_agent() { return agent(); }

std::string clv_http_target(const clv_http_req &req)
{
    const clv_url &url = req.url;
    std::string target = url.resource.empty() ? "/" : url.resource + url.par;
    if (!req.proxy || url.scheme != "http")
        return target;
    return "http://" + url.host + (url.port == 80 ? "" : ":" + std::to_string(url.port)) + target;
}

std::unique_ptr<clv_http_response> clv_http_do_req(const clv_http_req &req)
{
    clv_http_req pass = req;
    for (int redirects = 0;; ++redirects) {
        auto reply = req.use_curl ? clv_http_curl_pass(pass) : clv_http_own_pass(pass);
        if (reply->status == 404) {
            bool is_foreign =
                !req.server.empty() && !reply->server.empty() && !clv_str_same(req.server, reply->server);
            reply->status_text = is_foreign ? reply->server : pass.url.resource;
        }
        if (reply->status != 302 || reply->error != HTTP_ERR_NONE || redirects == REDIRECTS)
            return reply;
        LogPrint(LOG_TIME, "clv_http_do_req: redirect to >%s<\n", reply->location.c_str());
        if (reply->location.starts_with("http:///") || !clv_http_parse_url(reply->location, pass.url)) {
            reply->error = HTTP_ERR_INVALID_LOCATION;
            return reply;
        }
    }
}

void clv_http_response::begin_body()
{
    if (content_length)
        unread_ = unread_.substr(0, *content_length);
    received_ = unread_.size();
}

std::string_view clv_http_response::next_checked()
{
    if (error != HTTP_ERR_NONE || (content_length && received_ == *content_length))
        return {};
    std::string_view block = next_block();
    if (content_length)
        block = block.substr(0, *content_length - received_);
    received_ += block.size();
    if (block.empty() && error == HTTP_ERR_NONE && content_length) {
        LogPrint(LOG_TIME, "clv_http: ERROR the reply ended after %llu of %llu bytes\n",
                 static_cast<unsigned long long>(received_),
                 static_cast<unsigned long long>(*content_length));
        error = HTTP_ERR_INET_READ;
    }
    return block;
}

std::string_view clv_http_response::rec()
{
    return unread_.empty() ? next_checked() : std::exchange(unread_, {});
}

std::string_view clv_http_response::peek(size_t count)
{
    while (unread_.size() < count) {
        joined_ = std::string(unread_);
        std::string_view block = next_checked();
        joined_ += block;
        unread_ = joined_;
        if (block.empty())
            break;
    }
    return unread_;
}

bool clv_http_response::rec_line(std::string &line)
{
    line.clear();
    for (std::string_view block; line.size() < LONGEST_LINE && !(block = rec()).empty();) {
        size_t end = std::min(block.find('\n'), block.size());
        line += block.substr(0, end);
        if (end < block.size()) {
            unread_ = block.substr(end + 1);
            if (line.ends_with('\r'))
                line.pop_back();
            return true;
        }
    }
    return !line.empty() && error == HTTP_ERR_NONE;
}
