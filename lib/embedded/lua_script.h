#pragma once

#include <lauxlib.h>
#include <lua.h>

#include <functional>
#include <stop_token>
#include <string>

// The interpreter of a user's script, for one thread at a time. It has the standard functions of the
// language, but `os.exit` ends the script, not the program, and what `print` writes is also seen in the debug
// panels.
//
// A stop ends whatever the script does, also where it catches errors. Only a call that does not come back,
// such as os.execute, goes on until it does.
class lua_script
{
public:
    lua_script();
    ~lua_script();
    lua_script(const lua_script &) = delete; // its functions know where it is
    lua_script &operator=(const lua_script &) = delete;

    // Errors of the language end `work` as exceptions do. The text of the error; empty: none.
    std::string run(const std::stop_token &stop, std::function<void(lua_State *state)> work);

    // For the functions that a script calls.
    static lua_script &of(lua_State *state);
    const std::stop_token &stop() const { return stop_; }
    void end_when_stopped(lua_State *state) const; // does not return then

private:
    static void lua_kvn_lua_stop(lua_State *state, lua_Debug *);
    static int exit(lua_State *state);

    lua_State *state_;
    std::stop_token stop_;
    bool exit_ = false; // it has called os.exit
};

// Other exceptions must not pass through the interpreter.
template <class Work>
int lua_guard(lua_State *state, Work work)
{
    try {
        return work();
    } catch (const std::exception &error) {
        return luaL_error(state, "%s", error.what());
    }
}
