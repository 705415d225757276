/*
 * Keeps one Lua state per object, runs work inside it and turns what goes wrong there into a text.
 * run() holds the stop token and the exit mark for the length of one call; a hook reads both and
 * raises an error when either is set, which unwinds to the protected call in run(). Functions
 * called from Lua find their object through the extra space of the state. run() clears the stack
 * at both ends, so it must not be entered again while it runs.
 */
#include "embedded/lua_script.h"

#include "scanner/drx_encode.h"
#include "script/signal_call.h"

#include <lualib.h>

#include <clocale>
#include <cstdio>
#include <new>
#include <utility>

namespace
{

constexpr int EVERY_CALL = LUA_MASKCALL | LUA_MASKRET | LUA_MASKCOUNT, NOW_AND_THEN = 1000;

// Texts and numbers, one after the other; the script writes its own line ends.
int l_kvn_print(lua_State *state)
{
    return lua_guard(state, [state] {
        for (int i = 1; i <= lua_gettop(state); ++i) {
            size_t size;
            const char *text = lua_tolstring(state, i, &size);
            // Null for nil, booleans and tables, which are left out.
            if (!text)
                continue;
            fwrite(text, 1, size, stdout);
            kvn_script_signal_send(
                {.name = "signal-intern-dbg-msg",
                 .message = drx_encode_querry_fmt_strdup('&', {{"cmd", "1"}, {"text", {text, size}}}).c_str(),
                 .origin = SIGNAL_FROM_SCRIPT});
        }
        fflush(stdout);
        return 0;
    });
}

int to_text(lua_State *state)
{
    luaL_tolstring(state, 1, nullptr);
    return 1;
}

// Numbers have a point, whatever the user's language writes: they go into commands and files.
class numbers_with_point
{
public:
    numbers_with_point() : before_(uselocale(ours_)) {}
    ~numbers_with_point()
    {
        // Back first: a locale must not be freed while the thread uses it.
        uselocale(before_);
        freelocale(ours_);
    }
    numbers_with_point(const numbers_with_point &) = delete;
    numbers_with_point &operator=(const numbers_with_point &) = delete;

private:
    // Members are made in the order of declaration, so `ours_` is there when the constructor
    // switches to it. It is the global locale with the numeric part replaced: "1.5", not "1,5".
    const locale_t ours_ = newlocale(LC_NUMERIC_MASK, "C", duplocale(LC_GLOBAL_LOCALE)), before_;
};

} // namespace

lua_script::lua_script() : state_(luaL_newstate())
{
    if (!state_)
        throw std::bad_alloc();
    *static_cast<lua_script **>(lua_getextraspace(state_)) = this; // coroutines get a copy, and the hook
    lua_sethook(state_, lua_kvn_lua_stop, LUA_MASKCOUNT, NOW_AND_THEN);
    run({}, [](lua_State *state) {
        luaL_openlibs(state);
        lua_register(state, "print", l_kvn_print);
        lua_getglobal(state, "os");
        lua_pushcfunction(state, exit);
        lua_setfield(state, -2, "exit");
        lua_getglobal(state, "debug");
        lua_pushnil(state); // there is one hook, and the stop needs it
        lua_setfield(state, -2, "sethook");
    });
}

lua_script::~lua_script() { lua_close(state_); }

std::string lua_script::run(const std::stop_token &stop, std::function<void(lua_State *state)> work)
{
    const numbers_with_point while_it_runs;
    stop_ = stop;
    exit_ = false;
    lua_settop(state_, 0);
    lua_pushcfunction(state_, to_text);
    // It has no captures, or it would not be a lua_CFunction; `work` comes as a light userdata
    // instead.
    lua_pushcfunction(state_, [](lua_State *state) {
        return lua_guard(state, [state] {
            const auto &asked = *static_cast<decltype(work) *>(lua_touserdata(state, 1));
            lua_settop(state, 0);
            asked(state);
            return 0;
        });
    });
    lua_pushlightuserdata(state_, &work);
    const bool failed = lua_pcall(state_, 1, 0, 1) != LUA_OK;
    std::string error;
    // After os.exit the error was only the means to get out, so the text stays empty.
    if (failed && !exit_)
        error = lua_type(state_, -1) == LUA_TSTRING ? lua_tostring(state_, -1) : "unknown error";
    lua_settop(state_, 0);
    stop_ = {};
    return error;
}

lua_script &lua_script::of(lua_State *state)
{
    return **static_cast<lua_script **>(lua_getextraspace(state));
}

void lua_script::end_when_stopped(lua_State *state) const
{
    if (!exit_ && !stop_.stop_requested())
        return;
    // A script that catches this one gets the next at once.
    lua_sethook(state, lua_kvn_lua_stop, EVERY_CALL, 1);
    lua_pushliteral(state, "interrupted by user!");
    lua_error(state);
}

void lua_script::lua_kvn_lua_stop(lua_State *state, lua_Debug *)
{
    of(state).end_when_stopped(state);
    // The hook with count 1 outlives the stopped run; its first event in the next run puts 1000
    // back.
    if (lua_gethookcount(state) != NOW_AND_THEN) // of a run that was stopped
        lua_sethook(state, lua_kvn_lua_stop, LUA_MASKCOUNT, NOW_AND_THEN);
}

int lua_script::exit(lua_State *state)
{
    of(state).exit_ = true;
    of(state).end_when_stopped(state);
    return 0;
}
