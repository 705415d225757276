#pragma once

#include <netinet/in.h>
#include <stdexcept>
#include <sys/socket.h>

// A port that is this test's until its process ends, also while nobody listens there: of the tests that run
// beside it, some always look for a free one.
inline uint16_t own_port()
{
    const int holder = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0), on = 1; // it never listens
    setsockopt(holder, SOL_SOCKET, SO_REUSEADDR, &on,
               sizeof on); // others may, if they ask for this very port
    sockaddr_in at{};
    socklen_t size = sizeof at;
    at.sin_family = AF_INET;
    if (bind(holder, reinterpret_cast<sockaddr *>(&at), size) != 0 ||
        getsockname(holder, reinterpret_cast<sockaddr *>(&at), &size) != 0)
        throw std::runtime_error("no free port");
    return ntohs(at.sin_port);
}
