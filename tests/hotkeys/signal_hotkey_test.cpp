/*
 * Runs small hotkey programs and checks which signals they send, and in which order. Handlers
 * added by listen() write into the shared list heard. run() starts a program, and finish() turns
 * the main loop until the program has ended, then hands the list over and leaves it empty for the
 * next run. Around this, the tests stop programs from inside a handler, let signals fail, hold a
 * scan open or start a second program.
 */
#include "hotkeys/signal_hotkey_run.h"

#include "commands/activity.h"
#include "platform/gui_call.h"
#include "script/script_signal.h"
#include "script/signal_program.h"

#include <gmock/gmock.h>
#include <thread>

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

std::vector<std::string> heard;
using handler = std::function<void()>;

// Notes the signal before it acts, so a signal that stops the program is itself in the list. A
// message is set off by a colon, so an empty one ("x:") differs from none ("x"). The handler keeps
// the pointer name, which must therefore stay valid, as string literals do.
void listen(const char *name, handler act = {})
{
    kvn_script_signal_add(nullptr, nullptr, nullptr, name, [name, act](const script_signal_call &call) {
        heard.push_back(name + std::string(call.message ? ":" : "") + (call.message ? call.message : ""));
        if (act)
            act();
        return 0;
    });
}

std::vector<std::string> finish()
{
    // Events may still be waiting when the program has ended, so both have to be over.
    while (activities() & ACTIVE_HOTKEY || g_main_context_pending(nullptr))
        g_main_context_iteration(nullptr, FALSE);
    return std::exchange(heard, {});
}

std::vector<std::string> run(const char *program)
{
    EXPECT_EQ(signal_hotkey_execute_str(program), 0);
    return finish();
}

// The text must parse, as the null for a faulty one would be dereferenced here.
std::vector<std::string> names(const char *text)
{
    std::vector<std::string> all;
    for (const hotkey_cmd &command : signal_hotkey_get_cmds(*signal_hotkey_parse_str(nullptr, text)))
        all.push_back(hotkey_cmd_print(command));
    return all;
}

const handler stop = signal_hotkey_set_stop;

} // namespace

TEST(signal_hotkey, reads_back_what_it_prints)
{
    // The comment, the wait and the signal without quotes do not come back. The backslash before
    // "new" is no line break: it is kept and printed doubled, while the double one at the end is
    // read as one and printed as two again.
    const char *const text = "repeat // comment\n signal \"a\\\"b\" \"C:\\new\\\\\"; until 3; pause \"x\"\n"
                             "interuptable on; wait scan_ready; signal unquoted; catch_break";
    const auto printed = names(text);
    EXPECT_THAT(printed, ElementsAre("repeat;", "signal \"a\\\"b\" \"C:\\\\new\\\\\";", "until 3;",
                                     "pause \"x\";", "interuptable on;", "catch_break;"));
    // What was printed is read once more and must give the same statements.
    std::string again;
    for (const std::string &statement : printed)
        again += statement;
    EXPECT_EQ(names(again.c_str()), printed);
    EXPECT_EQ(hotkey_cmd_print({CMD_PAUSE, "pause", "Turn the page"}), "pause \"Turn the page\";");
    // An until without its repeat makes the whole program fail, not just that statement.
    EXPECT_EQ(signal_hotkey_parse_str(nullptr, "signal \"a\" until 3"), nullptr);
}

TEST(signal_hotkey, repeats_as_often_as_it_says)
{
    listen("x");
    // Three from the first loop and one from the second, whose until has no number: it runs once.
    EXPECT_EQ(run("repeat signal \"x\" until 3 repeat signal \"x\" \"once\" until").size(), 4u);
    EXPECT_EQ(run("repeat try signal \"x\" catch until 20").size(), 20u);
    // The inner loop sends twice in each of three rounds, which makes six. Its count has to start
    // again in every round.
    const auto program = signal_hotkey_parse_str(nullptr, "repeat repeat signal \"x\" until 2 until 3");
    for (int round = 0; round < 2; ++round) { // each run counts anew
        signal_hotkey_thread_start(program);
        EXPECT_EQ(finish().size(), 6u);
    }
}

TEST(signal_hotkey, goes_on_behind_the_catch_when_it_is_stopped)
{
    for (const char *name : {"a", "b", "save"})
        listen(name);
    // The two scan signals stop the program just as "stop" does, but what follows differs by name,
    // as the table shows.
    for (const char *const stops : {"stop", "signal-kvn-single-scan", "signal-kvn-batch-scan"})
        listen(stops, stop);
    // A stop leaves the loop or block and goes on behind the next catch that belongs to it, even
    // one without a try. After that, a loop of 2 still runs twice, but one of 1000000 sends "a"
    // just once. catch_break goes to the catch without any stop.
    struct {
        const char *program;
        std::vector<std::string> sent;
    } const cases[] = {
        {"signal \"stop\" signal \"a\"", {"stop"}},
        {"try signal \"stop\" signal \"a\" catch signal \"save\"", {"stop", "save"}},
        {"repeat signal \"stop\" until 1000000 catch signal \"save\"", {"stop", "save"}},
        // Not back into what was stopped, but other loops run.
        {"repeat try signal \"stop\" catch signal \"a\" until 5 signal \"b\"", {"stop", "a", "b"}},
        {"try signal \"stop\" catch repeat signal \"a\" until 2 signal \"b\"", {"stop", "a", "a", "b"}},
        {"try signal \"stop\" catch repeat signal \"a\" until 1000000", {"stop", "a"}},
        // Later blocks are stepped over.
        {"try signal \"stop\" catch signal \"a\" try signal \"b\" catch signal \"save\"", {"stop", "a"}},
        {"try try signal \"stop\" catch signal \"a\" try signal \"b\" catch catch signal \"save\"",
         {"stop", "a", "save"}},
        // A block that has ended does not catch any more.
        {"try signal \"a\" catch signal \"stop\" signal \"b\"", {"a", "stop"}},
        // A recorded page, and a scan that goes on until somebody stops it.
        {"signal \"signal-kvn-single-scan\"; catch; signal \"a\";", {"signal-kvn-single-scan"}},
        {"signal \"signal-kvn-batch-scan\"; catch; signal \"a\";", {"signal-kvn-batch-scan", "a"}},
        {"try signal \"a\" catch_break signal \"b\" catch signal \"save\"", {"a", "save"}},
    };
    for (const auto &one : cases)
        EXPECT_EQ(run(one.program), one.sent) << one.program;
    // Nothing may be left over from the stopped programs.
    EXPECT_EQ(activities(), 0u);
    EXPECT_EQ(signal_hotkey_get_interuptable(), -1);
}

// "Scan, delete" would take the page before.
TEST(signal_hotkey, does_not_go_on_without_the_page_that_it_asked_for)
{
    signal_hotkey_thread_init(nullptr);
    // Both handlers return 1, with different results: after the marked image the program goes on
    // to "delete", after the scan it goes to the catch.
    for (const char *const fails : {"signal-kvn-single-scan", "signal-img-mng-goto-next-marked-image"})
        kvn_script_signal_add(nullptr, nullptr, nullptr, fails, [](const auto &) { return 1; });
    kvn_script_signal_add(nullptr, nullptr, nullptr, "refused", [](const auto &) { return 0; }, nullptr,
                          {.beside = ACTIVE_HOTKEY, .refuse = [](const char *) {}});
    for (const char *const name : {"delete", "tidy"})
        listen(name);
    EXPECT_THAT(run("signal \"signal-img-mng-goto-next-marked-image\" signal \"delete\""),
                ElementsAre("delete"));
    EXPECT_THAT(run("try signal \"signal-kvn-single-scan\" signal \"delete\" catch signal \"tidy\""),
                ElementsAre("tidy"));
    // Must live until the run is over: while this other activity lasts, "refused" is turned down
    // and the program ends before "delete".
    const running finder(ACTIVE_LUA);
    EXPECT_THAT(run("signal \"refused\" signal \"delete\""), IsEmpty());
}

TEST(signal_hotkey, waits_for_the_end_of_a_scan)
{
    // The handler holds references to both, so each round starts the kind set in window, and the
    // scan lasts until the test empties the variable.
    activity_kind window = ACTIVE_SCAN;
    running scan;
    listen("scan", [&] { scan = running(window); });
    listen("next");
    for (const activity_kind each : {ACTIVE_SCAN, ACTIVE_QUICK_SCAN, ACTIVE_SCAN_TOOL, ACTIVE_PAGES}) {
        window = each;
        heard.clear();
        ASSERT_EQ(signal_hotkey_execute_str("signal \"scan\" signal \"next\""), 0);
        while (heard.empty())
            g_main_context_iteration(nullptr, TRUE);
        // Turns the main loop for 50 ms (50,000 microseconds), so that a "next" sent too early
        // would show up.
        for (const gint64 end = g_get_monotonic_time() + 50'000; g_get_monotonic_time() < end;)
            g_main_context_iteration(nullptr, FALSE);
        EXPECT_THAT(heard, ElementsAre("scan"));
        // Ends the scan, and the program may go on.
        scan = {};
        EXPECT_THAT(finish(), ElementsAre("scan", "next"));
    }
}

TEST(signal_hotkey, a_new_program_follows_the_old_one)
{
    signal_hotkey_thread_init({});
    // Starts a program from within a running one. The old one is stopped, so "old" is not sent,
    // but its catch still runs, and "save" comes before "new".
    listen("start new", [] { signal_program_run("signal \"new\""); });
    for (const char *name : {"old", "save", "new"})
        listen(name);
    EXPECT_THAT(run("try signal \"start new\" signal \"old\" catch signal \"save\""),
                ElementsAre("start new", "save", "new"));
    // One that waits for its turn is stopped, too.
    listen("start and stop", [] {
        signal_program_run("signal \"new\"");
        signal_program_stop();
    });
    EXPECT_THAT(run("signal \"start and stop\" signal \"old\""), ElementsAre("start and stop"));
    EXPECT_EQ(activities(), 0u);
}

TEST(signal_hotkey, a_stop_does_not_wait_for_the_user)
{
    // Stands in for the question of a pause. The wait has to return although nobody answers,
    // because the stop is already set, and "next" must not follow.
    signal_hotkey_thread_init([](const char *text) {
        heard.push_back(text);
        signal_hotkey_set_stop(); // by another window, while the question is open
        signal_hotkey_wait();
    });
    listen("next");
    EXPECT_THAT(run("pause \"Turn\" signal \"next\""), ElementsAre("Turn"));
}
