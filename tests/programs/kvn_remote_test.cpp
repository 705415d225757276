/*
 * Checks kvn-remote from both ends. In the first test this process plays the main program: it sets
 * a signal hook, takes the program's name and turns the GLib main loop, while a second thread runs
 * kvn-remote against it. In the second test nobody has taken the name, so sending has to fail.
 */
#include "commands/app_running.h"
#include "commands/signal_hook.h"
#include "commands/user_talk.h"
#include "program_test.h"

#include <atomic>
#include <cstring>
#include <glib.h>
#include <thread>

using testing::ElementsAre;
using testing::HasSubstr;

class kvn_remote : public program_test
{
protected:
    kvn_remote() { setenv("XDG_RUNTIME_DIR", folder.path().c_str(), 1); }
    int remote(words arguments) { return run("kvn-remote", std::move(arguments)); }
};

TEST_F(kvn_remote, sends_a_command_to_the_main_program)
{
    std::vector<std::string> heard;
    signal_hook_set({[&](const char *signal, const char *message, int) {
                         heard.push_back(std::string(signal) + (message ? message : ""));
                         // The hook's result decides the exit status of kvn-remote, and the
                         // message given here has to appear in its output.
                         if (strcmp(signal, "signal-refused") != 0)
                             return 0;
                         user_message("Scan active");
                         return 1;
                     },
                     nullptr, [](const char *) { return true; }});
    ASSERT_FALSE(app_running("ClvKorvane", false));
    app_running_set_raise([] {});
    std::atomic<bool> done = false;
    // Only EXPECT may be used in this thread: a failing ASSERT would return before done is set,
    // and the loop below would never end.
    std::thread sender([&] {
        EXPECT_EQ(remote({"send-to-kvn", "signal-kvn-single-scan"}), 0);
        EXPECT_EQ(said, "send to kvn result=0 >signal-kvn-single-scan<\n");
        EXPECT_EQ(remote({"-log", "send-to-kvn", "signal-x \"file=a b\""}), 0);
        EXPECT_EQ(remote({"send-to-kvn", "signal-\xFF"}), 1);
        EXPECT_EQ(remote({"send-to-kvn", "signal-img-mng-delete-image", "ask=0"}), 1); // it would ask
        EXPECT_EQ(remote({"send-to-kvn", "signal-refused"}), 1);
        EXPECT_THAT(said, HasSubstr("Scan active"));
        done = true;
    });
    // Does not block, since after the last command no event might come to wake it and done would
    // go unseen.
    while (!done)
        g_main_context_iteration(nullptr, FALSE);
    sender.join();
    // Signal and message are joined without a gap, and the quotes are gone: "signal-x" and "file=a
    // b". The two other commands that failed never reached the hook.
    EXPECT_THAT(heard, ElementsAre("signal-kvn-single-scan", "signal-xfile=a b", "signal-refused"));
    EXPECT_THAT(read_text("kvn-remote.log"), HasSubstr("result=0 >signal-x \"file=a b\"<"));
}

TEST_F(kvn_remote, fails_without_a_receiver)
{
    EXPECT_EQ(remote({"send-to-kvn", "signal-a"}), 1);
    EXPECT_THAT(said, HasSubstr("does not run"));
    EXPECT_EQ(remote({"-log", "send-to-kvn"}), 1);
    // A log without its end would tell of a crash.
    EXPECT_THAT(read_text("kvn-remote.log"), testing::EndsWith("________EOF________"));
    const std::pair<words, const char *> WRONG[] = {{{}, "nothing to send"},
                                                    {{"-log"}, "nothing to send"},
                                                    {{"other"}, "unknown option >other<"},
                                                    {{"send-to-kvn", ""}, "no command"}};
    for (const auto &[arguments, says] : WRONG) {
        EXPECT_EQ(remote(arguments), 1) << says;
        EXPECT_THAT(said, HasSubstr(says));
    }
}
