#pragma once

#include <condition_variable>
#include <cstdio>
#include <functional>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <thread>

struct http_request {
    std::string method, path, query; // the query without its "?", escapes as they were sent
    std::string body;                // bounded by the server
    std::string server;              // who was asked: "127.0.0.1:8080"
};

// What goes back, and the ways in which a connection can go wrong on purpose.
struct http_reply {
    int status = 200;
    std::string type = "text/plain";
    std::string text;           // the body, or
    std::shared_ptr<FILE> file; // the body, whole
    std::string location;       // of a redirect
    std::string server = "Dravex Technology";

    enum ending {
        WHOLE,
        CUT,    // the connection ends after half of the body
        RESET,  // or is reset there
        SILENT, // nothing comes until the client gives up
        GONE,   // closed at once, as by a scanner that is starting
    } end = WHOLE;
    int kilobytes_a_second = 0; // 0: as fast as it goes
};

// What real devices do to those who talk with them.
struct http_manners {
    bool sends_lines = false; // each line of a reply's head in a packet of its own
    int flash_time = 0;       // milliseconds that it takes nothing more, halfway through an upload
};

// As much of HTTP/1.0 as a scanner speaks, on the loopback interface: one request a connection, each on
// a thread of its own.
class http_server
{
public:
    using handler = std::function<http_reply(const http_request &)>;

    // Port 0 takes a free one. Throws std::system_error when the port cannot be had.
    http_server(int port, handler handle, std::function<http_manners()> manners);
    ~http_server(); // cuts every connection and waits until the handlers have returned

    int port() const { return port_; }

private:
    void accept_connections();
    void serve(int socket);
    void read_body(int socket, std::string &body, size_t length, int flash_time);

    handler handle_;
    std::function<http_manners()> manners_; // asked for each connection
    int listener_;
    int port_;
    std::mutex mutex_;
    std::condition_variable connection_ended_, end_;
    std::set<int> connections_;
    bool stopping_ = false;
    std::thread acceptor_; // the last member: it uses all others
};
