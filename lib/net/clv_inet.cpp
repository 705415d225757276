#include "net/clv_inet.h"

#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "platform/descriptor.h"

#include <algorithm>
#include <arpa/inet.h>
#include <cerrno>
#include <condition_variable>
#include <cstring>
#include <fstream>
#include <ifaddrs.h>
#include <mutex>
#include <net/if.h>
#include <netdb.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sstream>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>
#include <utility>

using namespace std::chrono_literals;
using milliseconds = std::chrono::milliseconds;

// A stop shuts the socket down from its own thread, which wakes whoever waits on it. Only the owner closes
// it, so that its number never means another file meanwhile.
class clv_inet_socket
{
public:
    clv_inet_socket(int opened, const std::stop_token &stop)
        : socket_(opened), at_stop_(stop, shut_down{opened})
    {
    }

    int fd() const { return socket_.fd; }

private:
    struct shut_down {
        int fd;
        void operator()() const noexcept { shutdown(fd, SHUT_RDWR); }
    };
    descriptor socket_;
    std::stop_callback<shut_down> at_stop_; // gone before the socket is closed
};

clv_inet::clv_inet(std::string its_host, uint16_t its_port, std::stop_token its_stop)
    : host(std::move(its_host)), port(its_port), stop(std::move(its_stop))
{
}

namespace
{
using steady_clock = std::chrono::steady_clock;

clv_inet_err fail(const clv_inet &inet, clv_inet_err error, const char *why)
{
    if (inet.stop.stop_requested())
        return CLV_INET_STOPPED;
    if (!inet.silent)
        LogPrint(LOG_TIME, "clv_inet: ERROR %d %s:%d: %s\n", error, inet.host.c_str(), inet.port, why);
    return error;
}

// Until the socket is ready for `events`. `time` 0 waits for ever. False: it was not, within the time.
bool wait_for(int fd, short events, milliseconds time)
{
    auto end = steady_clock::now() + time;
    for (;;) {
        auto left = std::chrono::ceil<milliseconds>(end - steady_clock::now()).count();
        pollfd what{fd, events, 0};
        int count = poll(&what, 1, time == 0ms ? -1 : int(std::clamp<int64_t>(left, 0, INT32_MAX)));
        if (count > 0 || (count < 0 && errno != EINTR))
            return true; // an error shows in the call that follows
        if (count == 0)
            return false;
    }
}

std::vector<uint32_t> ask_name_server(const std::string &host)
{
    addrinfo wanted{}, *found = nullptr;
    wanted.ai_family = AF_INET;
    wanted.ai_socktype = SOCK_STREAM;
    if (getaddrinfo(host.c_str(), nullptr, &wanted, &found) != 0)
        return {};
    std::vector<uint32_t> addresses;
    for (const addrinfo *each = found; each; each = each->ai_next)
        addresses.push_back(reinterpret_cast<sockaddr_in *>(each->ai_addr)->sin_addr.s_addr);
    freeaddrinfo(found);
    return addresses;
}

// `which` end: getsockname or getpeername.
uint32_t address_of(int fd, decltype(getsockname) which)
{
    sockaddr_in address{};
    socklen_t size = sizeof address;
    which(fd, reinterpret_cast<sockaddr *>(&address), &size);
    return address.sin_addr.s_addr;
}

// A scanner that is switched off in the middle of a reply sends nothing more, not even an end: the system
// asks for a sign of life after some seconds of silence.
void keep_alive(int fd)
{
    constexpr struct {
        int level, option, value;
    } OPTIONS[] = {{SOL_SOCKET, SO_KEEPALIVE, 1},
                   {IPPROTO_TCP, TCP_KEEPIDLE, 10},
                   {IPPROTO_TCP, TCP_KEEPINTVL, 5},
                   {IPPROTO_TCP, TCP_KEEPCNT, 4},
                   {IPPROTO_TCP, TCP_NODELAY, 1}};
    for (auto [level, option, value] : OPTIONS)
        setsockopt(fd, level, option, &value, sizeof value);
}

// The bytes as they went over the line, readable.
void trace(const char *direction, std::string_view bytes)
{
    std::string text;
    for (unsigned char byte : bytes) {
        constexpr std::string_view SPECIAL = "\r\n\t\a", LETTERS = "rnta";
        if (size_t at = SPECIAL.find(char(byte)); at != SPECIAL.npos)
            text.append({'\\', LETTERS[at]});
        else if (byte < 32)
            text.append({'\\', "0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]});
        else
            text += char(byte);
    }
    constexpr size_t WIDTH = 100;
    for (size_t at = 0; at < text.size(); at += WIDTH)
        LogPrint(0, "%s ->%s<-\n", at == 0 ? direction : "        ", text.substr(at, WIDTH).c_str());
}

void begin_connection(clv_inet &inet)
{
    keep_alive(inet.data->fd());
    inet.local_address = address_of(inet.data->fd(), getsockname);
    inet.peer_address = address_of(inet.data->fd(), getpeername);
    inet.unread = {};
    inet.received = inet.sent = 0;
}

std::shared_ptr<clv_inet_socket> new_socket(const clv_inet &inet)
{
    int fd = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    return fd < 0 ? nullptr : std::make_shared<clv_inet_socket>(fd, inet.stop);
}

clv_inet_err connect_to(clv_inet &inet)
{
    if (inet.host.empty())
        return fail(inet, CLV_INET_NO_HOST, "no host name");
    const std::vector<uint32_t> addresses = clv_inet_resolve({inet.host}, inet.stop);
    if (addresses.empty())
        return fail(inet, CLV_INET_UNKNOWN_HOST, "unknown host");
    inet.data = new_socket(inet);
    if (!inet.data)
        return fail(inet, CLV_INET_SOCKET, strerror(errno));

    sockaddr_in to{};
    to.sin_family = AF_INET;
    to.sin_port = htons(inet.port);
    to.sin_addr.s_addr = addresses.front();
    if (connect(inet.data->fd(), reinterpret_cast<sockaddr *>(&to), sizeof to) != 0) {
        if (errno != EINPROGRESS)
            return fail(inet, CLV_INET_CONNECT, strerror(errno));
        // A stop before the connect has found nothing to shut down.
        if (!inet.stop.stop_requested() && !wait_for(inet.data->fd(), POLLOUT, inet.connect_timeout))
            return fail(inet, CLV_INET_CONNECT_TIMEOUT, "no answer");
        socklen_t size = sizeof errno;
        getsockopt(inet.data->fd(), SOL_SOCKET, SO_ERROR, &errno, &size);
        if (errno != 0)
            return fail(inet, CLV_INET_CONNECT, strerror(errno));
    }
    if (inet.stop.stop_requested())
        return CLV_INET_STOPPED;
    begin_connection(inet);
    return CLV_INET_OK;
}

clv_inet_err listen_at(clv_inet &inet, uint16_t port)
{
    inet.port = port;
    inet.listener = new_socket(inet);
    if (!inet.listener)
        return fail(inet, CLV_INET_SOCKET, strerror(errno));
    int fd = inet.listener->fd(), on = 1;
    setsockopt(fd, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    sockaddr_in at{};
    socklen_t size = sizeof at;
    at.sin_family = AF_INET;
    at.sin_port = htons(port);
    if (bind(fd, reinterpret_cast<sockaddr *>(&at), sizeof at) != 0 || listen(fd, 1) != 0 ||
        getsockname(fd, reinterpret_cast<sockaddr *>(&at), &size) != 0)
        return fail(inet, CLV_INET_SOCKET, strerror(errno));
    inet.port = ntohs(at.sin_port);
    return CLV_INET_OK;
}

clv_inet_err accept_one(clv_inet &inet, milliseconds timeout)
{
    if (!inet.listener)
        return CLV_INET_SOCKET;
    for (;;) {
        if (inet.stop.stop_requested())
            return CLV_INET_STOPPED;
        if (!wait_for(inet.listener->fd(), POLLIN, timeout))
            return CLV_INET_CONNECT_TIMEOUT;
        int fd = accept4(inet.listener->fd(), nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
        if (fd >= 0) {
            inet.data = std::make_shared<clv_inet_socket>(fd, inet.stop);
            begin_connection(inet);
            return CLV_INET_OK;
        }
        if (errno != EAGAIN && errno != EINTR && errno != ECONNABORTED)
            return fail(inet, CLV_INET_ACCEPT, strerror(errno));
    }
}

clv_inet_err receive_block(clv_inet &inet)
{
    constexpr size_t BLOCK = 64 * 1024;
    if (!inet.data)
        return CLV_INET_READ;
    inet.buffer.resize(BLOCK);
    for (;;) {
        if (inet.stop.stop_requested())
            return CLV_INET_STOPPED;
        ssize_t count = recv(inet.data->fd(), inet.buffer.data(), BLOCK, 0);
        if (count >= 0) {
            inet.unread = {inet.buffer.data(), size_t(count)};
            inet.received += count;
            if (inet.verbose && count > 0)
                trace("RECEIVE ", inet.unread);
            // The end that a stop makes is not the peer's.
            return count == 0 && inet.stop.stop_requested() ? CLV_INET_STOPPED : CLV_INET_OK;
        }
        if (errno != EAGAIN && errno != EINTR)
            return fail(inet, CLV_INET_READ, strerror(errno));
        if (!wait_for(inet.data->fd(), POLLIN, inet.receive_timeout))
            return fail(inet, CLV_INET_READ_TIMEOUT, "no answer");
    }
}
} // namespace

clv_inet_err clv_inet_connect(clv_inet &inet)
{
    inet.data.reset();
    inet.error = connect_to(inet);
    if (inet.error != CLV_INET_OK)
        inet.data.reset();
    return inet.error;
}

clv_inet_err clv_inet_listen(clv_inet &inet, uint16_t port)
{
    clv_inet_close(inet);
    inet.error = listen_at(inet, port);
    if (inet.error != CLV_INET_OK)
        inet.listener.reset();
    return inet.error;
}

clv_inet_err clv_inet_accept(clv_inet &inet, milliseconds timeout)
{
    inet.data.reset();
    return inet.error = accept_one(inet, timeout);
}

void clv_inet_close(clv_inet &inet)
{
    inet.data.reset();
    inet.listener.reset();
}

std::string_view clv_inet_rec(clv_inet &inet)
{
    inet.error = CLV_INET_OK;
    if (inet.unread.empty())
        inet.error = receive_block(inet);
    return std::exchange(inet.unread, {});
}

clv_inet_err clv_inet_snd(clv_inet &inet, std::string_view text)
{
    if (!inet.data)
        return CLV_INET_WRITE;
    if (inet.verbose)
        trace("SEND    ", text);
    while (!text.empty()) {
        if (inet.stop.stop_requested())
            return CLV_INET_STOPPED;
        ssize_t count = send(inet.data->fd(), text.data(), text.size(), MSG_NOSIGNAL);
        if (count >= 0) {
            text.remove_prefix(size_t(count));
            inet.sent += count;
        } else if (errno != EAGAIN && errno != EINTR)
            return fail(inet, CLV_INET_WRITE, strerror(errno));
        else if (!wait_for(inet.data->fd(), POLLOUT, inet.send_timeout))
            return fail(inet, CLV_INET_WRITE_TIMEOUT, "no answer");
    }
    return CLV_INET_OK;
}

// A name server that does not answer keeps its caller for many seconds, and nothing ends that. So each
// question has a thread of its own, which is left behind by a stop.
std::vector<uint32_t> clv_inet_resolve(const std::vector<std::string> &hosts, const std::stop_token &stop,
                                       milliseconds timeout)
{
    struct questions {
        std::mutex mutex;
        std::condition_variable_any answered;
        size_t open = 0;
        std::vector<uint32_t> addresses;
    };
    auto asked = std::make_shared<questions>();
    std::unique_lock lock(asked->mutex);
    for (const std::string &host : hosts) {
        if (in_addr address; inet_aton(host.c_str(), &address)) {
            asked->addresses.push_back(address.s_addr);
            continue;
        }
        ++asked->open;
        std::thread([asked, host] {
            const std::vector<uint32_t> found = ask_name_server(host);
            std::lock_guard answer(asked->mutex);
            asked->addresses.insert(asked->addresses.end(), found.begin(), found.end());
            --asked->open;
            asked->answered.notify_all();
        }).detach();
    }
    const auto all = [&] { return asked->open == 0; };
    if (timeout == 0ms)
        asked->answered.wait(lock, stop, all);
    else
        asked->answered.wait_for(lock, stop, timeout, all);
    return asked->addresses;
}

bool clv_inet_is_own_user(const clv_inet &inet)
{
    // As the system's tables have an end of a connection; in the one of IPv6 more stands before it.
    const auto end_of = [&inet](auto which) {
        sockaddr_in address{};
        socklen_t size = sizeof address;
        which(inet.data->fd(), reinterpret_cast<sockaddr *>(&address), &size);
        return clv_strdup_printf("%08X:%04X", address.sin_addr.s_addr, ntohs(address.sin_port));
    };
    const std::string its = end_of(getpeername), own = end_of(getsockname);
    for (const char *table : {"/proc/net/tcp", "/proc/net/tcp6"}) {
        std::ifstream lines(table);
        for (std::string line; std::getline(lines, line);) {
            std::istringstream words(line);
            std::string number, local, remote, skipped;
            uid_t user = 0;
            words >> number >> local >> remote >> skipped >> skipped >> skipped >> skipped >> user;
            if (words && local.ends_with(its) && remote.ends_with(own))
                return user == geteuid();
        }
    }
    return false;
}

std::string clv_inet_get_local_ip()
{
    ifaddrs *all = nullptr;
    if (getifaddrs(&all) != 0)
        return {};
    std::unique_ptr<ifaddrs, void (*)(ifaddrs *)> owner(all, freeifaddrs);
    for (const ifaddrs *each = all; each; each = each->ifa_next)
        if (each->ifa_addr && each->ifa_addr->sa_family == AF_INET && each->ifa_flags & IFF_RUNNING &&
            !(each->ifa_flags & IFF_LOOPBACK)) {
            char text[INET_ADDRSTRLEN];
            return inet_ntop(AF_INET, &reinterpret_cast<sockaddr_in *>(each->ifa_addr)->sin_addr, text,
                             sizeof text);
        }
    return {};
}
