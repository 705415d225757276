/*
 * Checks with real processes that a name has one running program behind it: a second start gets
 * told so and can bring the first to the front, and a command text sent to it ends up in a signal
 * or script hook. The other processes are forked early and held back until run() lets them work,
 * while this process keeps its main loop turning to answer them. Their exit status carries the
 * result back, and the hooks of the fixture record what arrived in heard.
 */
#include "commands/app_running.h"
#include "commands/signal_hook.h"
#include "commands/user_talk.h"

#include "temp_folder.h"

#include <csignal>
#include <glib.h>
#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

using testing::ElementsAre;

namespace
{

// Another program, as it is at its start, that waits for its turn.
class other_program
{
public:
    // The fork happens here and not in run(), so the child keeps a copy of this process as it was
    // at construction. Whatever the test does later, such as taking a name, is unknown to it.
    explicit other_program(const std::function<int()> &work)
    {
        if (pipe(turn_) != 0)
            abort();
        child_ = fork();
        if (child_ != 0)
            return;
        char byte;
        // _exit keeps the child from returning into the test body and from running the destructors
        // of the copied fixture. 99 stands for a read that gave no byte.
        _exit(read(turn_[0], &byte, 1) == 1 ? work() : 99);
    }

    // Its exit status. This program serves meanwhile.
    int run()
    {
        int status;
        // The one byte is the terminating null of the literal; only its arrival counts.
        if (write(turn_[1], "", 1) != 1)
            return -1;
        // WNOHANG is needed because the child may be waiting for an answer that only this main
        // loop can give. A blocking waitpid would leave both waiting for each other.
        while (waitpid(child_, &status, WNOHANG) == 0)
            g_main_context_iteration(nullptr, FALSE);
        // Works off what the child left behind, so that its effects are there before the test
        // looks at them.
        while (g_main_context_iteration(nullptr, FALSE)) {
        }
        // A child ended by a signal gives -1. A child that itself returns -1 shows up as 255,
        // since an exit status has eight bits.
        return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }

private:
    int turn_[2];
    pid_t child_;
};

class app_running_test : public testing::Test
{
protected:
    app_running_test()
    {
        setenv("XDG_RUNTIME_DIR", folder.path().c_str(), 1);
        // An entry reads "1 signal-a" for a null message but "1 signal-a ><" for an empty one, so
        // the tests can tell the two apart. The 7 returned for a refusal differs from the 3 that
        // the sender is expected to get.
        signal_hook_set({[this](const char *signal, const char *message, int origin) {
                             heard.push_back(std::to_string(origin) + " " + signal +
                                             (message ? " >" + std::string(message) + "<" : ""));
                             if (signal == std::string("signal-refused"))
                                 user_message("Not now");
                             return signal == std::string("signal-refused") ? 7 : 0;
                         },
                         [this](const char *name, const char *message) {
                             heard.push_back("script " + std::string(name) + " >" + message + "<");
                             return name == std::string("gone")      ? REMOTE_NOT_PRESSED
                                    : name == std::string("refused") ? REMOTE_FAILED
                                                                     : REMOTE_PRESSED;
                         },
                         [](const char *signal) { return signal != std::string("signal-unknown"); },
                         [this](const char *signal) { return signal && waits > 0 && waits-- > 0; }});
    }

    temp_folder folder;
    std::vector<std::string> heard;
    // Each time the fourth hook says yes it uses one up, and at 0 it keeps saying no.
    int waits = 0; // how often a command comes too early
};

} // namespace

TEST_F(app_running_test, a_second_start_brings_the_first_to_the_front)
{
    // All four are forked before this process takes the name, so none inherits that knowledge.
    other_program early([] { return app_running("ClvKorvane", true); }),
        quiet([] { return app_running("ClvKorvane", false); }),
        second([] { return app_running("ClvKorvane", true); }),
        another([] { return app_running("ClvQuickScan", true); });
    int raised = 0;
    EXPECT_FALSE(app_running("ClvKorvane", true));
    EXPECT_FALSE(app_running("ClvKorvane", true)); // that is this program itself
    EXPECT_EQ(early.run(), 1);                     // there is no window yet
    app_running_set_raise([&] { ++raised; });
    // The second argument decides: with false the start is still told that the program runs, but
    // raised stays 0.
    EXPECT_EQ(quiet.run(), 1);
    EXPECT_EQ(raised, 0);
    EXPECT_EQ(second.run(), 1);
    EXPECT_EQ(raised, 1);
    EXPECT_EQ(another.run(), 0);
    EXPECT_EQ(raised, 1);
}

TEST_F(app_running_test, a_program_that_crashes_at_this_moment_can_be_started_again)
{
    // The child reports over this pipe that it got the name, which app_running says with false,
    // hence 'y'. Without waiting for it, the parent might ask first.
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    const pid_t crashes = fork();
    if (crashes == 0) {
        [[maybe_unused]] const ssize_t ignored =
            write(ready[1], app_running("ClvKorvane", true) ? "n" : "y", 1);
        // For these 100 ms the child holds the name but never turns a main loop, so the parent
        // most likely asks an owner that is alive and silent. SIGKILL then ends it with no chance
        // to clean up.
        usleep(100'000);
        raise(SIGKILL);
    }
    char byte;
    ASSERT_EQ(read(ready[0], &byte, 1), 1);
    ASSERT_EQ(byte, 'y');
    EXPECT_FALSE(app_running("ClvKorvane", true));
    app_running_end();
    waitpid(crashes, nullptr, 0);
}

TEST_F(app_running_test, command_texts_become_signals)
{
    // An empty signal means that no hook may be called. In the "http send-signal" form the first &
    // ends the name and the rest is the message, so signal-a&b=1&c=2 gives signal-a with b=1&c=2.
    // Expected are 0 for done, 2 for unknown or not understood and 3 for refused.
    const struct {
        const char *text, *signal;
        int result = 0;
    } CASES[] = {
        {"signal-a", "1 signal-a"},
        {"signal-a b=1&c=2", "1 signal-a >b=1&c=2<"},
        {"signal-a \"file=/a b/ü.tif\"", "1 signal-a >file=/a b/ü.tif<"},
        {"http send-signal signal-a&b=1&c=2", "1 signal-a >b=1&c=2<"},
        {"http send-signal signal-a ignored", "1 signal-a ><"},
        {"signal-unknown", "1 signal-unknown", 2},
        {"http send-signal signal-unknown", "1 signal-unknown ><", 2},
        {"http script-remote name&b=1", "script name >b=1<"},
        {"http script-remote gone", "script gone ><", 2},
        {"http script-remote refused", "script refused ><", 3},
        {"signal-refused", "1 signal-refused", 3},
        {"http other signal-a", "", 2},
        {"signal-a /a b/ü.tif", "", 2}, // its message would need quotes
        {"", "", 2},
    };
    ASSERT_FALSE(app_running("ClvKorvane", false));
    EXPECT_EQ(other_program([] { return app_command_send("ClvKorvane", "signal-a"); }).run(), 1)
        << "no window yet";
    // The command was turned away before it reached a hook, not kept for later.
    EXPECT_TRUE(heard.empty());
    app_running_set_raise([] {});
    for (const auto &[text, signal, result] : CASES) {
        heard.clear();
        EXPECT_EQ(other_program([&] { return app_command_send("ClvKorvane", text); }).run(), result) << text;
        EXPECT_EQ(heard, *signal ? std::vector<std::string>{signal} : std::vector<std::string>{}) << text;
    }
    // Nobody holds this name. The call runs in this process, so -1 is seen directly and not as an
    // exit status.
    EXPECT_EQ(app_command_send("ClvQuickScan", "signal-a"), -1);

    heard.clear();
    // Three times the command is told to wait; the sender must still get 0 and the signal must
    // come just once.
    waits = 3;
    EXPECT_EQ(other_program([] { return app_command_send("ClvKorvane", "signal-a"); }).run(), 0);
    EXPECT_THAT(heard, ElementsAre("1 signal-a")) << "once, when its turn has come";
}

TEST_F(app_running_test, the_end_of_the_session_closes_the_program)
{
    app_running_set_raise([] {});
    for (int signal : {SIGTERM, SIGHUP}) {
        heard.clear();
        raise(signal);
        // The hook need not run inside raise(), so the loop turns, blocking, until it has. Origin
        // is 0 here, while commands from another process come with 1.
        while (heard.empty())
            g_main_context_iteration(nullptr, TRUE);
        EXPECT_THAT(heard, ElementsAre("0 signal-kvn-exit >quick<"));
    }
}
