#pragma once

#include <fcntl.h>
#include <gtest/gtest.h>
#include <spawn.h>
#include <string>

extern char **environ;

// Executes the job of a request file in a process of its own, which a test may kill.
inline pid_t start_exec(std::string request)
{
    std::string program = FINALIZE_EXEC;
    char *arguments[] = {program.data(), request.data(), nullptr};
    posix_spawn_file_actions_t silent;
    posix_spawn_file_actions_init(&silent);
    posix_spawn_file_actions_addopen(&silent, 1, "/dev/null", O_WRONLY, 0);
    pid_t pid = 0;
    EXPECT_EQ(posix_spawn(&pid, program.c_str(), &silent, nullptr, arguments, environ), 0);
    posix_spawn_file_actions_destroy(&silent);
    return pid;
}
