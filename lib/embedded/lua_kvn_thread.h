#pragma once

#include <functional>
#include <memory>
#include <string>

// Runs a user's script on a thread of its own, as often as its owner likes. "signal-stop" ends all scripts,
// and ACTIVE_LUA (commands/activity.h) is set while one runs.
struct lua_kvn_thread;

enum lua_source { LUA_FILE = 1, LUA_TEXT = 2 };
std::shared_ptr<lua_kvn_thread> lua_kvn_thread_new(std::string source, lua_source kind);

// What has ended a script early, in the status line and in a message. Empty: nothing has.
void lua_kvn_tell(const std::string &error);

// Runs the script, or the function of that name, for which the script has run once before. `ended` is called
// on the GUI thread, unless the runner has gone by then. A runner that goes ends its script, for which it
// waits two seconds at most.
enum lua_start { LUA_STARTED = 0, LUA_BUSY = 2, LUA_NO_THREAD = 3 };
lua_start lua_kvn_thread_exec(lua_kvn_thread &runner, const char *function = nullptr,
                              std::function<void(const std::string &error)> ended = lua_kvn_tell);
// Until it has ended; calls of the script are served meanwhile.
void lua_kvn_thread_wait(lua_kvn_thread &runner);
