#pragma once

#include "embedded/lua_script.h"

#include <cstdint>
#include <optional>
#include <tuple>
#include <type_traits>
#include <utility>

// Makes a function of the language out of one of ours: lua_function<SettingsSet>. Its arguments are read and
// checked by their types, a std::stop_token is that of the script, and what it gives is given to the script:
// no text as nil, and 1 where it gives nothing. `Wait` is what the script waits for before it goes on.
//
// Numbers keep 64 bits where the function takes them; a larger one than it takes is an error of the script.

template <class Type>
std::remove_cvref_t<Type> lua_read(lua_State *state, int &index)
{
    using value = std::remove_cvref_t<Type>;
    if constexpr (std::is_same_v<value, std::stop_token>) {
        return lua_script::of(state).stop();
    } else if constexpr (std::is_floating_point_v<value>) {
        return luaL_checknumber(state, ++index);
    } else if constexpr (std::is_integral_v<value>) {
        const lua_Integer number = luaL_checkinteger(state, ++index);
        if (!std::in_range<value>(number))
            luaL_argerror(state, index, "number out of range");
        return static_cast<value>(number);
    } else {
        size_t size;
        const char *text = luaL_checklstring(state, ++index, &size);
        if constexpr (std::is_pointer_v<value>)
            return text;
        else
            return value(text, size);
    }
}

inline void lua_give(lua_State *state, int64_t number) { lua_pushinteger(state, number); }
inline void lua_give(lua_State *state, const std::optional<std::string> &text)
{
    if (text)
        lua_pushlstring(state, text->data(), text->size());
    else
        lua_pushnil(state);
}
inline void lua_give(lua_State *state, const std::string &text)
{
    lua_give(state, text.empty() ? std::nullopt : std::optional(text));
}

template <class First, class Second>
void lua_give(lua_State *state, const std::pair<First, Second> &both)
{
    lua_give(state, both.first);
    lua_give(state, both.second);
}

template <class Result, class... Arguments>
void lua_call_and_give(lua_State *state, Result (*function)(Arguments...))
{
    [[maybe_unused]] int index = 0; // some functions take nothing
    std::tuple<std::remove_cvref_t<Arguments>...> arguments{lua_read<Arguments>(state, index)...};
    if constexpr (std::is_void_v<Result>) {
        std::apply(function, arguments);
        lua_give(state, 1);
    } else {
        lua_give(state, std::apply(function, arguments));
    }
}

inline int lua_go_on(const std::stop_token &) { return 0; }

template <auto Function, int (*Wait)(const std::stop_token &stop) = lua_go_on>
int lua_function(lua_State *state)
{
    return lua_guard(state, [state, before = lua_gettop(state)] {
        lua_call_and_give(state, Function);
        const lua_script &script = lua_script::of(state);
        Wait(script.stop());
        script.end_when_stopped(state);
        return lua_gettop(state) - before;
    });
}
