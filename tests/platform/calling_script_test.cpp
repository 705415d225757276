/*
 * Follows a forked child through running, a group of its own and death, and checks which process
 * group counts as its script.
 */
#include "platform/calling_script.h"

#include <csignal>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

TEST(calling_script, is_the_group_of_a_command_that_nobody_has_typed)
{
    const pid_t command = fork();
    if (command == 0)
        for (;;)
            pause();
    EXPECT_EQ(calling_script(command), getpgrp());
    EXPECT_TRUE(script_runs(getpgrp()));
    setpgid(command, command); // as a shell does it at its prompt
    EXPECT_EQ(calling_script(command), 0);
    EXPECT_TRUE(script_runs(command));
    kill(command, SIGKILL);
    siginfo_t ended;
    // Leaves the child unreaped, so its number still exists although it no longer runs; only
    // waitpid below removes it.
    waitid(P_PID, static_cast<id_t>(command), &ended, WEXITED | WNOWAIT); // some parents never ask
    EXPECT_FALSE(script_runs(command));
    EXPECT_EQ(calling_script(command), command) << "was killed while it waited";
    waitpid(command, nullptr, 0);
    EXPECT_FALSE(script_runs(command));
    EXPECT_EQ(calling_script(command), command);
}
