#include "platform/one_instance.h"

#include "platform/descriptor.h"
#include "platform/file_lock.h"

#include <algorithm>
#include <cstring>
#include <fcntl.h>
#include <glib-unix.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <utility>

namespace
{

// Sockets of this kind keep texts apart: each send is one receive.
constexpr int KIND = SOCK_SEQPACKET | SOCK_CLOEXEC;

bool is_ours(const std::string &folder)
{
    struct stat found;
    return lstat(folder.c_str(), &found) == 0 && S_ISDIR(found.st_mode) && found.st_uid == geteuid() &&
           (found.st_mode & 022) == 0;
}

// A folder that only this user can enter. Programs started by a service or by another user's shell have no
// or a foreign XDG_RUNTIME_DIR, and must meet the others all the same. Empty: there is none; see errno.
std::string runtime_folder()
{
    const std::string user = std::to_string(geteuid());
    const char *session = getenv("XDG_RUNTIME_DIR");
    std::string folder = "/tmp/korvane-" + user;
    for (const std::string &place : {std::string(session ? session : ""), "/run/user/" + user})
        if (is_ours(place)) {
            folder = place + "/korvane";
            break;
        }
    if (mkdir(folder.c_str(), 0700) != 0 && errno != EEXIST)
        return {};
    if (is_ours(folder))
        return folder;
    errno = EPERM;
    return {};
}

std::optional<sockaddr_un> address_of(const std::string &path)
{
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    if (path.size() >= sizeof address.sun_path) {
        errno = ENAMETOOLONG;
        return {};
    }
    memcpy(address.sun_path, path.c_str(), path.size());
    return address;
}

int connect_to(int fd, const sockaddr_un &address)
{
    return connect(fd, reinterpret_cast<const sockaddr *>(&address), sizeof address);
}

bool send_to(int fd, const std::string &name, const std::string &text)
{
    const std::string folder = runtime_folder();
    const auto address = address_of(folder + "/" + name);
    return !folder.empty() && address && connect_to(fd, *address) == 0 &&
           send(fd, text.data(), text.size(), MSG_NOSIGNAL) == static_cast<ssize_t>(text.size());
}

std::optional<int> process_of_this_user(int fd) // nothing: the other end is another user's
{
    ucred peer{};
    socklen_t size = sizeof peer;
    if (getsockopt(fd, SOL_SOCKET, SO_PEERCRED, &peer, &size) != 0 || peer.uid != geteuid())
        return {};
    return peer.pid;
}

std::optional<std::string> receive_from(int fd) // nothing: the other end has closed
{
    const ssize_t size = recv(fd, nullptr, 0, MSG_PEEK | MSG_TRUNC);
    std::string text(static_cast<size_t>(std::max<ssize_t>(size, 0)), '\0');
    if (text.empty() || recv(fd, text.data(), text.size(), 0) != size)
        return {};
    return text;
}

using shared_receiver = std::shared_ptr<one_instance::receiver>; // empty once the name is released

struct connection {
    std::shared_ptr<descriptor> socket;
    int process;
    shared_receiver receive;
};

template <class T>
void forget(gpointer data)
{
    delete static_cast<T *>(data);
}

gboolean receive_text(int fd, GIOCondition, gpointer data)
{
    const connection &from = *static_cast<connection *>(data);
    const one_instance::receiver receive = *from.receive; // it may release the name
    const auto text = receive_from(fd);
    if (!text || !receive) // it only looked whether somebody is here; or nobody is any more
        return G_SOURCE_REMOVE;
    const auto answer = [to = from.socket](const std::string &what) {
        send(to->fd, what.data(), what.size(), MSG_NOSIGNAL);
    };
    if (const std::string now = receive(*text, {from.process, answer}); !now.empty())
        answer(now);
    return G_SOURCE_REMOVE;
}

gboolean accept_sender(int fd, GIOCondition, gpointer data)
{
    const int peer = accept4(fd, nullptr, nullptr, SOCK_CLOEXEC | SOCK_NONBLOCK);
    if (peer < 0)
        return G_SOURCE_CONTINUE;
    const auto process = process_of_this_user(peer);
    auto from = new connection{std::make_shared<descriptor>(peer), process.value_or(0),
                               *static_cast<shared_receiver *>(data)};
    if (process)
        g_unix_fd_add_full(G_PRIORITY_DEFAULT, peer, G_IO_IN, receive_text, from, forget<connection>);
    else
        delete from;
    return G_SOURCE_CONTINUE;
}

} // namespace

one_instance::result one_instance::take(const std::string &name, receiver receive)
{
    release();
    const std::string folder = runtime_folder();
    const std::string path = folder + "/" + name;
    const auto address = address_of(path);
    if (folder.empty() || !address)
        return NOT_POSSIBLE;

    // Of several that start at once, one after the other looks whether somebody listens.
    const descriptor lock(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (lock.fd < 0 || !file_lock_wait(lock.fd))
        return NOT_POSSIBLE;
    const descriptor probe(socket(AF_UNIX, KIND | SOCK_NONBLOCK, 0));
    if (connect_to(probe.fd, *address) == 0 || errno == EAGAIN) // busy, but there
        return HELD_BY_ANOTHER;
    if (errno == ECONNREFUSED) // its holder was killed
        unlink(path.c_str());

    const int fd = socket(AF_UNIX, KIND | SOCK_NONBLOCK, 0);
    if (fd < 0)
        return NOT_POSSIBLE;
    if (bind(fd, reinterpret_cast<const sockaddr *>(&*address), sizeof *address) != 0 ||
        chmod(path.c_str(), 0600) != 0 || listen(fd, SOMAXCONN) != 0) {
        const int error = errno;
        close(fd);
        errno = error;
        return NOT_POSSIBLE;
    }
    fd_ = fd;
    path_ = path;
    receive_ = std::make_shared<receiver>(std::move(receive));
    source_ = g_unix_fd_add_full(G_PRIORITY_DEFAULT, fd, G_IO_IN, accept_sender,
                                 new shared_receiver(receive_), forget<shared_receiver>);
    return HELD;
}

void one_instance::release()
{
    if (fd_ < 0)
        return;
    unlink(path_.c_str()); // while it still listens: nobody else has taken the name
    g_source_remove(source_);
    *receive_ = nullptr;
    close(fd_);
    fd_ = -1;
}

std::optional<std::string> one_instance_ask(const std::string &name, const std::string &text)
{
    const descriptor to(socket(AF_UNIX, KIND, 0));
    return send_to(to.fd, name, text) ? receive_from(to.fd) : std::nullopt;
}

bool one_instance_tell(const std::string &name, const std::string &text)
{
    constexpr int PATIENCE = 1000; // milliseconds
    const descriptor to(socket(AF_UNIX, KIND | SOCK_NONBLOCK, 0));
    pollfd answer{to.fd, POLLIN, 0};
    return send_to(to.fd, name, text) && (poll(&answer, 1, PATIENCE) == 0 || receive_from(to.fd));
}
