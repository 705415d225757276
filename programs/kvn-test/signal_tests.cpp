#include "test_row.h"

#include "embedded/lua_kvn_thread.h"
#include "embedded/lua_script.h"
#include "foundation/clv_time.h"
#include "foundation/log.h"
#include "script/script_signal.h"

// Signals, hotkeys and users' scripts.

namespace
{

constexpr char RULE[] = "--------------------------------------------------------------";

void print_added(const char *title)
{
    printf("%s\n%s\n", title, RULE);
    kvn_script_signal_send("signal-script-print-added-signals");
    puts(RULE);
}

// Handlers that go away and send on while they run, and those that hear only what is sent to their group.
int main_signal_test(int, char **)
{
    static char first[] = "signal-test-01", second[] = "signal-test-02", third[] = "signal-test-03";
    static char one[] = "01", two[] = "02";
    const clv_time watch;
    printf("Send signal test loop %d\n\n", 0);

    // Each takes itself out, and sends the next.
    char *const chain[] = {first, second, third};
    for (size_t i = 0; i < std::size(chain); ++i) {
        char *const name = chain[i], *const next = i + 1 < std::size(chain) ? chain[i + 1] : nullptr;
        kvn_script_signal_add(nullptr, name, nullptr, name, [name, next](const script_signal_call &) {
            printf("        %s\n", name);
            kvn_script_signal_rem(name, name);
            return next ? kvn_script_signal_send(next) : 0;
        });
    }
    const auto print_name = [](const script_signal_call &call) {
        printf("        %s\n", call.name);
        return 0;
    };
    kvn_script_signal_add(nullptr, one, nullptr, "signal-test-04-01", print_name);
    kvn_script_signal_add(nullptr, two, nullptr, "signal-test-04-01", print_name);
    kvn_script_signal_add(nullptr, one, nullptr, "signal-test-04-02", print_name);
    for (const char *name : {first, first, second, third})
        kvn_script_signal_send(name);
    puts("Send signal end--------------------------------");
    printf("loops = %d time = %ld\n", 1, static_cast<long>(clv_time_get_runtime_sec(watch)));

    print_added("Added Signals");
    kvn_script_signal_rem_obj(one);
    kvn_script_signal_rem_obj(two);
    print_added("Remove Dst");

    const auto print_object = [](const script_signal_call &call) {
        printf("        signal-test-04-02 %s >%s<\n", static_cast<const char *>(call.object), call.message);
        return 0;
    };
    kvn_script_signal_add(nullptr, one, "g1", "signal-test-01-01-group", print_object);
    kvn_script_signal_add(nullptr, two, "g2", "signal-test-01-01-group", print_object);
    for (const char *group : {"g1", "g2"})
        kvn_script_signal_send({.name = "signal-test-01-01-group", .message = group, .group = group});
    kvn_script_signal_rem_obj(one);
    kvn_script_signal_rem_obj(two);
    return 0;
}

int main_signal_cfg_write(int argc, char **argv)
{
    if (argc < 2)
        return usage();
    const int result = script_signal_cfg_write(argv[1]);
    if (result != 0)
        fprintf(stderr, "unable to write >%s<\n", argv[1]);
    return result;
}

int main_python(int, char **)
{
    debug_printf(__func__, __LINE__, "<<<<<<<<<< Python auskommentiert\n");
    return 0;
}

int main_lua_comp(int, char **)
{
    constexpr char TEXT[] = "\n\n  -- Init Lua Test String\nfunction test_string()\n"
                            "  print(\"  Lua Test String\")\nend\n\n";
    const auto text = [&TEXT] { return lua_kvn_thread_new(TEXT, LUA_TEXT); };
    const auto file = [] { return lua_kvn_thread_new("test.lua", LUA_FILE); };
    const auto run = [](lua_kvn_thread &runner, const char *function) {
        if (lua_kvn_thread_exec(runner, function) == LUA_STARTED)
            lua_kvn_thread_wait(runner);
    };
    const auto five_times = [](int number, const std::function<void()> &test) {
        debug_printf("main_lua_comp", __LINE__, ">>>>>>>>>> Entry Test %d\n", number);
        for (int i = 0; i < 5; ++i) {
            printf("Loop %02d ========\n", i);
            test();
        }
        debug_printf("main_lua_comp", __LINE__, "<<<<<<<<<< Exit  Test %d\n", number);
    };
    five_times(1, [&] {
        run(*text(), "test_string");
        run(*file(), "test_file");
    });
    const auto one_text = text(), one_file = file();
    five_times(2, [&] { run(*one_text, "test_string"); });
    five_times(3, [&] { run(*one_file, "test_file"); });
    return 0;
}

// The interpreter alone, made and ended again and again.
int main_lua_loop(int, char **)
{
    for (int i = 0; i < 100; ++i) {
        auto script = std::make_unique<lua_script>();
        script->run({}, [](lua_State *state) {
            if (luaL_loadfile(state, "./test.lua") == LUA_OK)
                lua_call(state, 0, 0);
        });
        debug_printf(__func__, __LINE__, "before\n");
        script = nullptr;
        debug_printf(__func__, __LINE__, "after\n");
    }
    return 0;
}

constexpr test_row ROWS[] = {
    {"signal-test", CONSOLE, main_signal_test},
    {"signal-cfg-write", CONSOLE, main_signal_cfg_write},
    {"signal-hotkey", CONSOLE},
    {"hotkey-parse", CONSOLE},
    {"hotkey-translate", CONSOLE},
    {"hotkey-db", WINDOW},
    {"midi", CONSOLE},
    {"lua", CONSOLE, main_lua_comp},
    {"lua-loop", CONSOLE, main_lua_loop},
    {"tcl", CONSOLE},
    {"python", CONSOLE, main_python},
};

} // namespace

const std::span<const test_row> SIGNAL_TESTS = ROWS;
