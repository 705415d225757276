#pragma once

#include <functional>
#include <sys/wait.h>
#include <unistd.h>

// Runs `test` as a user without any rights, and gives what it returned; -1 when it crashed. Only root can.
inline int as_other_user(const std::function<int()> &test, uid_t user = 65534)
{
    const pid_t child = fork();
    if (child == 0)
        _exit(setgid(user) == 0 && setuid(user) == 0 ? test() : 99);
    int status = 0;
    waitpid(child, &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}
