/*
 * Compares a bare Lua state with the program's own script runner on the same calculation, and then
 * times a script whose calls go through the runner with a window. That last benchmark drives
 * GLib's main loop until the script reports its end.
 */
#include "dialog/kvn_gtk.h"
#include "embedded/embedded_scripts.h"
#include "embedded/lua_kvn_thread.h"
#include "embedded/lua_script.h"

#include <benchmark/benchmark.h>

#include <lualib.h>

// Users' scripts beside the plain language: one that only calculates, and one that asks the main window
// 10,000 times. Wants a display: xvfb-run bench-embedded.

namespace
{

constexpr char CALCULATES[] = "local sum = 0 for i = 1, 2e7 do sum = sum + i % 7 end";

void plain_language(benchmark::State &state)
{
    for (auto _ : state) {
        // State and libraries are made anew in each round, as user_script makes a new lua_script.
        lua_State *lua = luaL_newstate();
        luaL_openlibs(lua);
        if (luaL_dostring(lua, CALCULATES))
            state.SkipWithError("failed");
        lua_close(lua);
    }
}
BENCHMARK(plain_language)->Unit(benchmark::kMillisecond);

void user_script(benchmark::State &state)
{
    for (auto _ : state) {
        lua_script script;
        // On failure luaL_dostring leaves its message on the stack, and lua_error raises it so
        // that run can return it. An empty text means success.
        if (!script.run({}, [](lua_State *lua) { luaL_dostring(lua, CALCULATES) ? lua_error(lua) : 0; })
                 .empty())
            state.SkipWithError("failed");
    }
}
BENCHMARK(user_script)->Unit(benchmark::kMillisecond);

void calls_of_the_window(benchmark::State &state)
{
    // The library may call this function several times while it settles the number of iterations;
    // the window is made once.
    static GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    embedded_init(window);
    for (auto _ : state) {
        const auto runner = lua_kvn_thread_new("for i = 1, 10000 do _KvnIfJobOpen() end", LUA_TEXT);
        bool ended = false;
        lua_kvn_thread_exec(*runner, nullptr, [&ended](const std::string &) { ended = true; });
        // The flag is captured by reference, so the loop must not be left before the callback has
        // set it.
        while (!ended)
            g_main_context_iteration(nullptr, TRUE);
    }
}
BENCHMARK(calls_of_the_window)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace

int main(int argc, char **argv)
{
    if (!kvn_gtk_init(&argc, &argv))
        return fprintf(stderr, "bench-embedded: there is no display\n"), 1;
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
