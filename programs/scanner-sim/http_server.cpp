/*
 * Answers HTTP requests on the loopback address, one for each connection, and can slow, halve or
 * break off its replies as the handler asks. One thread accepts connections and starts a detached
 * thread for each, which reads the request, calls the handler, sends the reply and closes. The set
 * of open connections and the stopping flag are shared under one mutex. The destructor first ends
 * the accepting and then waits until that set is empty, because the detached threads use the
 * object up to their last step.
 */
#include "http_server.h"

#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "foundation/name_table.h"

#include <algorithm>
#include <arpa/inet.h>
#include <chrono>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <optional>
#include <sys/sendfile.h>
#include <sys/socket.h>
#include <system_error>
#include <unistd.h>

namespace
{

constexpr size_t LONGEST_HEAD = 64 * 1024;
constexpr size_t LONGEST_BODY = 256 * 1024 * 1024; // firmware is the largest thing sent to a scanner

constexpr name_id REASONS[] = {
    {"OK", 200},        {"Moved Temporarily", 302},     {"Bad Request", 400},        {"Unauthorized", 401},
    {"Not Found", 404}, {"Internal Server Error", 500}, {"Service Unavailable", 503}};

// The value of a header line, whatever the case of its name; empty when there is none.
std::string header(std::string_view head, std::string_view name)
{
    // The search starts behind the first line end, so the request line is never taken for a
    // header.
    for (size_t at = head.find('\n'); at != head.npos; at = head.find('\n', at + 1)) {
        std::string_view line = head.substr(at + 1);
        line = line.substr(0, line.find('\r'));
        // The colon has to follow the name at once, so a longer name with the same beginning does
        // not match.
        if (line.size() > name.size() && line[name.size()] == ':' &&
            clv_str_same(line.substr(0, name.size()), name))
            return clv_str_trim(line.substr(name.size() + 1));
    }
    return "";
}

// False when the client has closed or the connection failed; the data stays as it was.
bool receive_more(int socket, std::string &data)
{
    char block[64 * 1024];
    ssize_t count = recv(socket, block, sizeof block, 0);
    if (count > 0)
        data.append(block, static_cast<size_t>(count));
    return count > 0;
}

// The body as far as it has come with the head.
std::optional<http_request> read_head(int socket, int port, size_t &length)
{
    std::string data;
    size_t end;
    while ((end = data.find("\r\n\r\n")) == data.npos)
        if (data.size() > LONGEST_HEAD || !receive_more(socket, data))
            return {};
    // The line end of the last header stays in the head, and all four characters go from the data,
    // which then begins with the body.
    std::string head = data.substr(0, end + 2);
    data.erase(0, end + 4);

    size_t blank = head.find(' ');
    // "GET /a?b=1 HTTP/1.0" gives the target "/a?b=1", later split into the path "/a" and the
    // query "b=1". Without a blank, blank + 1 wraps round to 0, and the test further down refuses
    // the request.
    std::string target = head.substr(blank + 1, head.find_first_of(" \r", blank + 1) - blank - 1);
    if (target.starts_with("http://")) // as it comes to a proxy
        target.erase(0, std::min(target.find('/', 7), target.size()));
    size_t question = std::min(target.find('?'), target.size());
    // Without this header the text is empty and the length 0: no body is waited for.
    length = strtoul(header(head, "Content-Length").c_str(), nullptr, 10);
    if (blank == head.npos || length > LONGEST_BODY)
        return {};
    return http_request{head.substr(0, blank), target.substr(0, question),
                        target.substr(std::min(question + 1, target.size())), data,
                        "127.0.0.1:" + std::to_string(port)};
}

// send may take only a part, hence the loop. MSG_NOSIGNAL turns a client that has gone into a
// plain false, where SIGPIPE would end the program.
bool send_all(int socket, std::string_view data)
{
    while (!data.empty()) {
        ssize_t count = send(socket, data.data(), data.size(), MSG_NOSIGNAL);
        if (count <= 0)
            return false;
        data.remove_prefix(static_cast<size_t>(count));
    }
    return true;
}

size_t body_size(const http_reply &reply)
{
    if (!reply.file)
        return reply.text.size();
    // What is still in the buffer of the FILE has to reach the descriptor, as lseek and sendfile
    // see only that.
    fflush(reply.file.get());
    return static_cast<size_t>(lseek(fileno(reply.file.get()), 0, SEEK_END));
}

bool send_part(int socket, const http_reply &reply, size_t from, size_t to)
{
    if (!reply.file)
        return send_all(socket, std::string_view(reply.text).substr(from, to - from));
    // sendfile moves "at" on by what it has sent and leaves the file's own position alone, which
    // body_size has put at the end.
    for (off_t at = static_cast<off_t>(from); at < static_cast<off_t>(to);)
        if (sendfile(socket, fileno(reply.file.get()), &at, to - static_cast<size_t>(at)) <= 0)
            return false;
    return true;
}

// Small web servers write a head as they make it: whoever reads gets the lines one by one, and with the last
// one, which is empty, the body begins.
bool send_lines(int socket, std::string_view head)
{
    int on = 1;
    // Otherwise the system may hold small pieces back and send several lines together.
    setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    while (!head.empty()) {
        const std::string_view line = head.substr(0, head.find('\n') + 1);
        // MSG_MORE holds the empty line back until the first bytes of the body can go with it.
        if (line == "\r\n")
            return send(socket, line.data(), line.size(), MSG_NOSIGNAL | MSG_MORE) > 0;
        if (!send_all(socket, line))
            return false;
        head.remove_prefix(line.size());
        std::this_thread::sleep_for(std::chrono::microseconds(200));
    }
    return false; // no head is without it
}

void send_reply(int socket, const http_reply &reply, bool sends_lines)
{
    size_t size = body_size(reply);
    std::string head = clv_strdup_printf("HTTP/1.0 %d %s\r\nServer: %s\r\nContent-Type: %s\r\n"
                                         "Content-Length: %zu\r\nConnection: close\r\n",
                                         reply.status, trans_id_str(REASONS, reply.status, "Unknown"),
                                         reply.server.c_str(), reply.type.c_str(), size);
    if (!reply.location.empty())
        head += "Location: " + reply.location + "\r\n";
    if (!(sends_lines ? send_lines : send_all)(socket, head + "\r\n"))
        return;
    // The head has promised the full size by now: of 1000 bytes, every end but WHOLE sends 500.
    size_t end = reply.end == http_reply::WHOLE ? size : size / 2;
    // Twenty steps a second: a rate of 100 gives 5120 bytes every 50 milliseconds. Without a rate
    // one step takes all, and with nothing to send the loop does not run, so a step of 0 does no
    // harm.
    size_t step = reply.kilobytes_a_second ? static_cast<size_t>(reply.kilobytes_a_second) * 1024 / 20 : end;
    for (size_t at = 0; at < end; at += step) {
        if (!send_part(socket, reply, at, std::min(at + step, end)))
            return;
        if (reply.kilobytes_a_second)
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
}

// Reads what the client still sends until it has closed too: closing over unread bytes would reset the
// connection, and the client would lose the end of the reply.
void wait_for_the_client_to_close(int socket)
{
    char rest[4096];
    while (recv(socket, rest, sizeof rest, 0) > 0)
        ;
}

} // namespace

http_server::http_server(int port, handler handle, std::function<http_manners()> manners)
    : handle_(std::move(handle)), manners_(std::move(manners))
{
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<uint16_t>(port));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    int on = 1;
    listener_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    setsockopt(listener_, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    if (listener_ < 0 || bind(listener_, reinterpret_cast<sockaddr *>(&address), size) != 0 ||
        listen(listener_, SOMAXCONN) != 0 ||
        getsockname(listener_, reinterpret_cast<sockaddr *>(&address), &size) != 0) {
        // Kept before close, which may change errno.
        int reason = errno;
        close(listener_);
        throw std::system_error(reason, std::generic_category(), "listen");
    }
    // With port 0 the system picks a free one, and getsockname has put its number into the
    // address.
    port_ = ntohs(address.sin_port);
    acceptor_ = std::thread([this] { accept_connections(); });
}

http_server::~http_server()
{
    {
        // Set under the lock, so that a thread about to wait in read_body cannot miss it; the call
        // wakes those that wait already.
        std::lock_guard lock(mutex_);
        stopping_ = true;
        end_.notify_all();
    }
    shutdown(listener_, SHUT_RDWR); // wakes accept
    acceptor_.join();
    close(listener_);
    // Replies that are on their way may still arrive; then everything is cut.
    std::unique_lock lock(mutex_);
    // The first round ends only the reading and gives replies up to five seconds, the second cuts
    // both directions. The lock is held during shutdown, so serve cannot close one of these
    // descriptors meanwhile.
    for (int how : {SHUT_RD, SHUT_RDWR}) {
        for (int connection : connections_)
            shutdown(connection, how);
        connection_ended_.wait_for(lock, std::chrono::seconds(5), [this] { return connections_.empty(); });
    }
    // Without a time limit, since a thread that is still running would use a destroyed object.
    connection_ended_.wait(lock, [this] { return connections_.empty(); });
}

void http_server::accept_connections()
{
    for (;;) {
        int connection = accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC);
        std::unique_lock lock(mutex_);
        // Tested after accept, so a connection that arrives at the last moment is closed here and
        // gets no thread.
        if (stopping_) {
            if (connection >= 0)
                close(connection);
            return;
        }
        if (connection < 0) { // a client that is gone again, or no descriptor left for now
            lock.unlock();
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
            continue;
        }
        // Entered before its thread starts and under the lock, so the destructor sees every
        // connection that is being served.
        connections_.insert(connection);
        std::thread([this, connection] { serve(connection); }).detach();
    }
}

void http_server::read_body(int socket, std::string &body, size_t length, int flash_time)
{
    if (flash_time > 0) { // what waits in between is not in the flash memory either
        const int small = 64 * 1024;
        setsockopt(socket, SOL_SOCKET, SO_RCVBUF, &small, sizeof small);
    }
    while (body.size() < length) {
        const bool was_first_half = body.size() < length / 2;
        if (!receive_more(socket, body))
            return;
        // True once at most, when the body passes its middle: of 1000 bytes, at the block that
        // reaches 500. If half came with the head there is no pause. The destructor can cut the
        // wait short.
        if (was_first_half && body.size() >= length / 2) {
            std::unique_lock lock(mutex_);
            end_.wait_for(lock, std::chrono::milliseconds(flash_time), [this] { return stopping_; });
        }
    }
}

// Runs in a thread for each connection and calls manners_ and handle_ without the lock, so both
// have to bear calls at the same time. A body that breaks off early still goes to the handler, as
// far as it came.
void http_server::serve(int socket)
{
    const http_manners manners = manners_();
    size_t length = 0;
    if (std::optional<http_request> request = read_head(socket, port_, length)) {
        read_body(socket, request->body, length, manners.flash_time);
        http_reply reply;
        try {
            reply = handle_(*request);
        } catch (const std::exception &error) { // no memory for a picture, for instance
            LogPrint(LOG_TIME, "ERROR %s\n", error.what());
            reply.status = 500;
        }
        LogPrint(LOG_TIME, "%s %s%s%s %d\n", request->method.c_str(), request->path.c_str(),
                 request->query.empty() ? "" : "?", request->query.c_str(), reply.status);
        if (reply.end != http_reply::SILENT && reply.end != http_reply::GONE)
            send_reply(socket, reply, manners.sends_lines);
        if (reply.end == http_reply::RESET || reply.end == http_reply::GONE) {
            // Lingering for 0 seconds makes close drop what is unsent and reset the connection, so
            // the client sees an error and no orderly end.
            linger at_once{1, 0};
            setsockopt(socket, SOL_SOCKET, SO_LINGER, &at_once, sizeof at_once);
        } else {
            // Tells the client that the reply is over. After SILENT the connection stays open
            // without a word until the client gives up or the server stops.
            if (reply.end != http_reply::SILENT)
                shutdown(socket, SHUT_WR);
            wait_for_the_client_to_close(socket);
        }
    }
    // Closing and erasing go together under the lock: the system may give the same number to the
    // next connection at once, and its entry would be erased instead. The notice is also given
    // under the lock, as the destructor may finish as soon as the set is empty.
    std::lock_guard lock(mutex_);
    close(socket);
    connections_.erase(socket);
    connection_ended_.notify_all();
}
