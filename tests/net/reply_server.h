#pragma once

#include "platform/stop.h"
#include "net/clv_inet.h"

#include <functional>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

// A scanner that says just what a test wants it to. One request a connection, one connection at a time.
class reply_server
{
public:
    // Gets the whole request and gives the whole reply. An empty reply leaves the client waiting.
    using handler = std::function<std::string(const std::string &request)>;

    explicit reply_server(handler handle) : handle_(std::move(handle))
    {
        clv_inet_listen(inet_, 0);
        thread_ = std::jthread([this] { run(); });
    }
    ~reply_server() { stop_.request_stop(); }

    std::string address() const { return "127.0.0.1:" + std::to_string(inet_.port); }
    std::vector<std::string> requests() // their first lines
    {
        std::lock_guard lock(mutex_);
        return requests_;
    }

private:
    void run()
    {
        while (clv_inet_accept(inet_) == CLV_INET_OK) {
            std::string request = receive();
            {
                std::lock_guard lock(mutex_);
                requests_.push_back(request.substr(0, request.find("\r\n")));
            }
            std::string reply = handle_(request);
            if (reply.empty())
                stop_wait(stop_.get_token(), std::chrono::minutes(1));
            clv_inet_snd(inet_, reply);
            inet_.data.reset();
        }
    }

    std::string receive()
    {
        std::string request;
        size_t size = 0; // with the body, when its length is known
        while (size == 0 || request.size() < size) {
            std::string_view block = clv_inet_rec(inet_);
            if (block.empty())
                break;
            request += block;
            size_t end = request.find("\r\n\r\n"), length = request.find("Content-Length: ");
            if (end != request.npos && length > end)
                break;
            if (end != request.npos) // the length of a form leaves out one line end
                size = end + 4 + std::stoul(request.substr(length + 16)) + 2;
        }
        return request;
    }

    handler handle_;
    std::stop_source stop_;
    clv_inet inet_{"", 0, stop_.get_token()};
    std::mutex mutex_;
    std::vector<std::string> requests_;
    std::jthread thread_;
};

inline std::string reply(const std::string &body, const std::string &type = "text/plain")
{
    return "HTTP/1.0 200 OK\r\nServer: Dravex Technology\r\nContent-Type: " + type +
           "\r\nContent-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body;
}
