#pragma once

#include "platform/descriptor.h"

#include <arpa/inet.h>
#include <string>
#include <sys/socket.h>
#include <thread>

// Whether a server of this test, once it listens, answers a statement of another machine. `own` is our own
// network address: a connection from there to the loopback address looks like one.
inline bool answers_other_machine(uint16_t port, const std::string &own, const std::string &statement)
{
    const descriptor fd(socket(AF_INET, SOCK_STREAM, 0));
    sockaddr_in from{}, to{};
    from.sin_family = to.sin_family = AF_INET;
    from.sin_addr.s_addr = inet_addr(own.c_str());
    to.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    to.sin_port = htons(port);
    if (bind(fd.fd, reinterpret_cast<sockaddr *>(&from), sizeof from) != 0)
        return false;
    while (connect(fd.fd, reinterpret_cast<sockaddr *>(&to), sizeof to) != 0)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    send(fd.fd, statement.data(), statement.size(), MSG_NOSIGNAL);
    char byte;
    return recv(fd.fd, &byte, 1, 0) == 1;
}
