/*
 * Starts Lua scripts through a runner, waits until its end callback brings the error text, and
 * compares that text and what was printed. An empty error means that the script ended well.
 * Printed text and stop requests travel as signals, so the tests listen for the one and send the
 * other. The cases cover what a runner keeps between calls, how errors name their place, and how a
 * script is ended that would not end by itself.
 */
#include "embedded/lua_kvn_thread.h"

#include "commands/activity.h"
#include "config/kvn_env.h"
#include "dialog/user.h"
#include "platform/data_path.h"
#include "script/script_signal.h"
#include "temp_folder.h"
#include "user_locale.h"

#include <gmock/gmock.h>

#include <chrono>

using testing::HasSubstr;

namespace
{

// What scripts print, as the debug panels hear it.
struct printed {
    std::string text;

    printed()
    {
        kvn_script_signal_add(nullptr, this, nullptr, "signal-intern-dbg-msg", [this](const auto &call) {
            std::string one;
            call.read({msg_request::str("text", one)});
            text += one;
            return 0;
        });
    }
    ~printed() { kvn_script_signal_rem_obj(this); }
    // The handler is bound to this object's address, so a copy would hear nothing.
    printed(const printed &) = delete;
    printed &operator=(const printed &) = delete;
};

// Runs it to its end and gives its error.
std::string run(lua_kvn_thread &runner, const char *function = nullptr)
{
    // An empty error is a result too, so the optional is needed to tell "ended well" from "not
    // ended".
    std::optional<std::string> result;
    EXPECT_EQ(lua_kvn_thread_exec(runner, function,
                                  [&](const std::string &error) {
                                      result = error;
                                      // A callback of one's own has to pass the error on itself;
                                      // the test of the error texts looks for it on the status
                                      // line as well.
                                      lua_kvn_tell(error);
                                  }),
              LUA_STARTED);
    EXPECT_TRUE(wait_until([&] { return result.has_value(); }));
    return result.value_or("not ended");
}

std::string run(const std::string &text)
{
    // The runner has to live until the script has ended, and run() returns only then.
    const auto runner = lua_kvn_thread_new(text, LUA_TEXT);
    return run(*runner);
}

// Besides being the expected ending, its address is the key for adding and removing a handler
// below, which is why it is not const.
char STOPPED[] = "interrupted by user!";

} // namespace

TEST(lua_kvn_thread, runs_a_file_once_and_then_its_functions)
{
    const temp_folder folder;
    const printed out;
    // print puts nothing between its values and leaves out nil and true, so this line gives "1a &
    // ".
    const std::string path = folder.file("a.lua", "print(1, 'a', nil, true, ' & ')\n"
                                                  "count = (count or 0) + 1\n"
                                                  "function job() print('job', count) end\n");
    const auto runner = lua_kvn_thread_new(path, LUA_FILE);
    EXPECT_EQ(run(*runner, "job"), "");
    EXPECT_EQ(out.text, "1a & job1");
    // The runner keeps its globals and does not run the file again: count is still 1.
    EXPECT_EQ(run(*runner, "job"), "");
    EXPECT_EQ(out.text, "1a & job1job1");
    // Without a function name the file itself runs once more, which raises count to 2 for the next
    // job().
    EXPECT_EQ(run(*runner), "");
    EXPECT_EQ(run(*runner, "job"), "");
    EXPECT_EQ(out.text, "1a & job1job11a & job2");
    EXPECT_THAT(run(*runner, "jib"), HasSubstr("there is no function \"jib\""));
}

// Commands are made of them: "zoom=37,5" would be another one.
TEST(lua_kvn_thread, numbers_have_a_point_in_every_language)
{
    const temp_folder folder;
    ASSERT_TRUE(use_locale(folder, "de_DE"));
    const printed out;
    // Each of Lua's ways between number and text is tried: joining, string.format and tonumber.
    // German writes a decimal comma, which would spoil all three.
    EXPECT_EQ(run("print('zoom=' .. 37.5, ' ', string.format('%.1f', 0.5), ' ', tonumber('1.5') + 1)"), "");
    EXPECT_EQ(out.text, "zoom=37.5 0.5 2.5");
}

TEST(lua_kvn_thread, an_error_says_where)
{
    std::string status;
    kvn_script_signal_add(nullptr, &status, nullptr, "signal-kvn-status-line", [&](const auto &call) {
        call.read({msg_request::str("msg", status)});
        return 0;
    });
    const struct {
        const char *text, *error;
    } CASES[] = {
        {"\nx = = 1", "script:2: unexpected symbol near '='"},
        {"\n\nlocal a = nil; a.b = 1", "script:3: attempt to index a nil value (local 'a')"},
        {"error({})", "table: "},
        {"error(setmetatable({}, {__tostring = function() return 'mine' end}))", "mine"},
        {"_SettingsSet('dpi')",
         "script:1: bad argument #2 to '_SettingsSet' (string expected, got no value)"},
        {"_KvnMiscSleep(2^40)", "script:1: bad argument #1 to '_KvnMiscSleep' (number out of range)"},
        {"_DialogRetGetInt(nil, 'a')", "string expected, got nil"},
    };
    for (const auto &row : CASES) {
        EXPECT_THAT(run(row.text), HasSubstr(row.error));
        EXPECT_THAT(status, HasSubstr(row.error));
    }
    // The runner is made even for a file that is not there; the error comes only when it runs.
    const auto missing = lua_kvn_thread_new("/nowhere.lua", LUA_FILE);
    EXPECT_THAT(run(*missing), HasSubstr("cannot open /nowhere.lua"));
    kvn_script_signal_rem_obj(&status);
}

// Each of these would go on for ever.
TEST(lua_kvn_thread, a_stop_always_ends_it)
{
    // The first two scripts send the stop themselves, the others print and are stopped from
    // outside. A stop arrives as an error, so scripts that catch errors in a loop, sleep, or spin
    // inside a coroutine must be hit again until they have ended.
    for (const char *text : {
             "_ScriptSignalSend('', 'signal-stop', '') while true do end",
             "_ScriptSignalSend('', 'signal-stop', '')"
             "while true do pcall(function() while true do end end) end",
             "print('stop') while true do pcall(function() while true do end end) end",
             "print('stop') while true do pcall(_KvnMiscSleep, 1000) end",
             "print('stop') while true do pcall(coroutine.wrap(function() while true do end end)) end",
             "print('stop') local f = coroutine.wrap(function() while true do coroutine.yield() end end)"
             "while true do f() end",
             "debug.sethook() print('stop') while true do end",
         }) {
        kvn_script_signal_add(nullptr, &STOPPED, nullptr, "signal-intern-dbg-msg", [](const auto &) {
            // The 50 ms let the script get from its print into its endless part. The "& 0" makes
            // the result FALSE, so the timer fires only once.
            g_timeout_add(
                50, [](gpointer) { return gboolean(kvn_script_signal_send("signal-stop") & 0); }, nullptr);
            return 0;
        });
        const std::string error = run(text);
        // The call to debug.sethook fails by itself, so this script ends before it prints and no
        // stop is sent.
        if (strstr(text, "sethook"))
            EXPECT_THAT(error, HasSubstr("sethook")) << "a script cannot take the stop away";
        else
            EXPECT_THAT(error, testing::EndsWith(STOPPED)) << text;
        // Left in place, the handlers would add up and each print would start several timers.
        kvn_script_signal_rem_obj(&STOPPED);
    }
}

TEST(lua_kvn_thread, a_stop_does_not_reach_the_next_start)
{
    const auto runner =
        lua_kvn_thread_new("function job() end function ever() while true do end end", LUA_TEXT);
    EXPECT_EQ(run(*runner, "job"), "");
    EXPECT_EQ(lua_kvn_thread_exec(*runner, "ever"), LUA_STARTED);
    // A runner has one call at a time: a second one is refused, not queued.
    EXPECT_EQ(lua_kvn_thread_exec(*runner, "job"), LUA_BUSY);
    EXPECT_TRUE(activities() & ACTIVE_LUA);
    kvn_script_signal_send("signal-stop");
    lua_kvn_thread_wait(*runner);
    EXPECT_FALSE(activities() & ACTIVE_LUA);
    // Nothing is running now, so this stop must be forgotten and not end the next call.
    kvn_script_signal_send("signal-stop");
    EXPECT_EQ(run(*runner, "job"), "");
}

TEST(lua_kvn_thread, os_exit_ends_the_script_alone)
{
    const printed out;
    // The pcall cannot catch the exit: "b" is not printed, the error is empty, and the test
    // program goes on.
    EXPECT_EQ(run("print('a') pcall(os.exit, 1) print('b')"), "");
    EXPECT_EQ(out.text, "a");
}

TEST(lua_kvn_thread, a_runner_that_goes_does_not_wait_for_a_call_without_end)
{
    using clock = std::chrono::steady_clock;
    const auto start = clock::now();
    auto runner = lua_kvn_thread_new("while true do end", LUA_TEXT);
    lua_kvn_thread_exec(*runner);
    // Letting go of the runner has to end the running loop; no stop signal is sent here.
    runner = nullptr;
    const auto stopped = clock::now();
    EXPECT_LT(stopped - start, std::chrono::seconds(20));

    // While os.execute waits, no Lua code runs that could notice a stop, so the runner has to
    // leave the call behind. The sleep has its output channels closed and does not hold those of
    // the test open.
    runner = lua_kvn_thread_new("print('asleep') os.execute('exec sleep 60 >&- 2>&-')", LUA_TEXT);
    bool ended = false;
    const printed out;
    lua_kvn_thread_exec(*runner, nullptr, [&](const auto &) { ended = true; });
    // Only now is the script known to have come as far as the sleep.
    EXPECT_TRUE(wait_until([&] { return out.text == "asleep"; }));
    runner = nullptr;
    EXPECT_LT(clock::now() - stopped, std::chrono::seconds(20));
    // The end callback refers to local variables, and it must not be called for a runner that has
    // gone.
    EXPECT_FALSE(ended);
}

TEST(lua_kvn_thread, offers_its_functions_under_friendlier_names_too)
{
    KVN_ENV.path_lua_kvn_lib = data_path("lib/lua/lua-kvn-lib.lua");
    const printed out;
    EXPECT_EQ(
        run("dofile(kvn_lib) print(DialogRetGetInt('a=4&b=5', 'B'), _DialogRetGetStr('a=4', 'c') == nil)"),
        "");
    EXPECT_EQ(out.text, "5");
}
