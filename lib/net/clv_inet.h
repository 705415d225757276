#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

// One TCP connection, to a server or accepted from a client. Every wait ends at once when a stop is asked
// for. Used by one thread at a time; only the stop comes from others.

enum clv_inet_err : int {
    CLV_INET_OK = 0,
    CLV_INET_STOPPED = 1,
    CLV_INET_SOCKET = 2,
    CLV_INET_CONNECT = 3,
    CLV_INET_CONNECT_TIMEOUT = 4, // also of an accept
    CLV_INET_UNKNOWN_HOST = 5,
    CLV_INET_READ = 6,
    CLV_INET_READ_TIMEOUT = 7,
    CLV_INET_WRITE = 8,
    CLV_INET_WRITE_TIMEOUT = 9,
    CLV_INET_ACCEPT = 10,
    CLV_INET_NO_HOST = 12,
};

class clv_inet_socket; // closes itself; shut down by a stop

struct clv_inet {
    using milliseconds = std::chrono::milliseconds;

    std::string host; // a name or an address; empty for one that only listens
    uint16_t port = 0;
    std::stop_token stop;
    milliseconds connect_timeout{4000};
    milliseconds send_timeout{2000}, receive_timeout{0}; // 0: a peer may take as long as it likes
    bool verbose = false;                                // the traffic goes to the log
    bool silent = false; // not even errors do: for one that tries the same again and again

    clv_inet_err error = CLV_INET_OK; // of the last connect, listen, accept or receive
    uint32_t local_address = 0;       // of our end, in network byte order
    uint32_t peer_address = 0;        // of the other one
    int64_t received = 0, sent = 0;   // bytes since the connection was made

    clv_inet(std::string its_host, uint16_t its_port, std::stop_token its_stop = {});
    clv_inet(const clv_inet &) = delete;
    clv_inet &operator=(const clv_inet &) = delete;

    // The rest is for the functions below.
    std::shared_ptr<clv_inet_socket> data, listener;
    std::string buffer; // the block received last
    std::string_view unread;
};

// Each closes what was open before. The result is also in `error`.
clv_inet_err clv_inet_connect(clv_inet &inet);
clv_inet_err clv_inet_listen(clv_inet &inet, uint16_t port); // 0 takes a free one: see inet.port
// Waits for one client, which becomes the connection; the listener goes on. 0 waits for ever.
clv_inet_err clv_inet_accept(clv_inet &inet, std::chrono::milliseconds timeout = {});
void clv_inet_close(clv_inet &inet);

// What has come and was not handed out yet, else the next block. Empty at the end, and then `error` tells
// whether the peer closed (0). Valid until the next call.
std::string_view clv_inet_rec(clv_inet &inet);
// All of the text, or an error. Leaves `error` alone, so that another thread may send while one reads.
clv_inet_err clv_inet_snd(clv_inet &inet, std::string_view text);

// The addresses of these machines, in network byte order; a name may have several. Names that no server
// knows, or tells in time, are left out. 0 waits as long as the system does.
std::vector<uint32_t> clv_inet_resolve(const std::vector<std::string> &hosts, const std::stop_token &stop,
                                       std::chrono::milliseconds timeout = {});

// Of a connection within this machine: the other end is a program of the same user.
bool clv_inet_is_own_user(const clv_inet &inet);

// This machine's address as other machines on its network know it; empty without a network.
std::string clv_inet_get_local_ip();
