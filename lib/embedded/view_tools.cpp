/*
 * Loads the Lua files of the open job's tool folder, each into an interpreter of its own, and
 * calls the function found there for an area of a picture. load_tools() makes the list on first
 * demand and keeps it in `loaded` until view_tools_forget() drops it. call() makes a picture,
 * view_tools_get_list() gives the names, and both share that list. `loading` is taken before
 * `mutex`, not the other way round, and `mutex` is not held while a script runs.
 */
#include "embedded/view_tools.h"

#include "config/kvn_cfg_job_dir.h"
#include "dialog/wait_for.h"
#include "embedded/lua_script.h"
#include "foundation/app_stop.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"
#include "imgmng/virtual_rescan.h"
#include "script/script_module.h"
#include "script/script_signal.h"
#include "view/tool.h"

#include <algorithm>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>

namespace
{

constexpr std::string_view PREFIX = "ViewTool";

struct view_tool {
    std::string name; // without the prefix
    std::mutex call;  // one at a time
    lua_script script;
};
// Whoever calls one holds it, so that another job may be opened meanwhile.
using view_tools = std::vector<std::shared_ptr<view_tool>>;

struct job_tools {
    std::string folder;
    view_tools tools;
};

std::mutex loading;              // while scripts run: never taken on the GUI thread, which they may need
std::mutex mutex;                // of the next two
std::optional<job_tools> loaded; // nothing: nobody has asked yet
unsigned jobs = 0;               // opened so far

std::string folder_in(const std::string &job_files) { return gen_path({job_files, "embedded/view-tools"}); }

std::optional<view_tools> known_tools(const std::string &folder)
{
    std::lock_guard lock(mutex);
    // The copy shares the tools, so they stay alive for the caller after the lock is gone, even if
    // the job changes.
    return loaded && loaded->folder == folder ? std::optional(loaded->tools) : std::nullopt;
}

// The first one by its name; a script should have no more.
void find_function(lua_State *state, std::string &name)
{
    lua_pushglobaltable(state);
    for (lua_pushnil(state); lua_next(state, -2); lua_pop(state, 1)) {
        // The type is tested first, since lua_tostring would turn a number key into a text in
        // place and confuse lua_next.
        if (lua_type(state, -2) != LUA_TSTRING || !lua_isfunction(state, -1))
            continue;
        const std::string_view key = lua_tostring(state, -2);
        // A bare `ViewTool` is no tool. With `ViewToolDeskew` and `ViewToolCrop` in one file the
        // name becomes "Crop", in whatever order the table gives them.
        if (key.size() > PREFIX.size() && key.starts_with(PREFIX))
            if (const std::string_view own = key.substr(PREFIX.size()); name.empty() || own < name)
                name = own;
    }
}

std::shared_ptr<view_tool> load_tool(const std::string &path, const std::stop_token &stop)
{
    const auto tool = std::make_shared<view_tool>();
    const std::string error = tool->script.run(stop, [&](lua_State *state) {
        if (luaL_loadfile(state, path.c_str()) != LUA_OK)
            lua_error(state);
        lua_call(state, 0, 0);
        find_function(state, tool->name);
    });
    if (!error.empty())
        LogPrint(LOG_TIME | LOG_STDERR, "Error(1) load >%s<\n", error.c_str());
    return error.empty() && !tool->name.empty() ? tool : nullptr;
}

view_tools load_tools(const std::string &folder, const std::stop_token &stop)
{
    std::lock_guard one_at_a_time(loading);
    // Another thread may have loaded them while this one waited for `loading`.
    if (const auto known = known_tools(folder))
        return *known;
    std::optional<job_tools> before; // its clean-up may take its time: without the lock
    std::unique_lock lock(mutex);
    const unsigned number = jobs;
    lock.unlock();
    job_tools its{folder, {}};
    std::vector<std::string> files = dir_list(folder.c_str(), ".lua");
    // If two files define the same function, call() takes the first, which is thus the same one
    // each time.
    std::ranges::sort(files);
    for (const std::string &file : files)
        if (const auto tool = load_tool(gen_path({folder, file}), stop))
            its.tools.push_back(tool);
    lock.lock();
    // If `number` is 3 and `jobs` is 4 by now, view_tools_forget() came in between: the caller
    // still gets this list, but it is not kept, and the next one loads again.
    if (number == jobs && !stop.stop_requested()) // else some may be missing
        before = std::exchange(loaded, its);
    return its.tools;
}

// The user's stop reaches it, and that of the rescan that wants the picture.
std::string call(const std::string &job_files, const std::string &function, const drx_area &area,
                 const std::string &source, const std::string &result, const std::stop_token &rescan_stop)
{
    const auto stop = app_stop_new();
    // Runs at once if the rescan has been stopped already. It refers to `stop`, which is declared
    // earlier and so outlives it.
    const std::stop_callback with_rescan(rescan_stop, [&stop] { stop->request_stop(); });
    const view_tools tools = load_tools(folder_in(job_files), stop->get_token());
    const auto found = std::ranges::find(tools, function, [](const auto &tool) { return tool->name; });
    if (found == tools.end())
        return "There is no function " + (std::string(PREFIX) + function);
    view_tool &tool = **found;
    // run() clears the stack and the stop token of the script, so two calls must not overlap.
    std::lock_guard one_at_a_time(tool.call);
    return tool.script.run(stop->get_token(), [&](lua_State *state) {
        lua_getglobal(state, (std::string(PREFIX) + function).c_str());
        for (const int number : {area.x, area.y, area.w, area.h})
            lua_pushinteger(state, number);
        for (const std::string *path : {&source, &result})
            lua_pushlstring(state, path->data(), path->size());
        lua_call(state, 6, 0);
    });
}

} // namespace

void view_tools_init()
{
    kvn_script_signal_init(); // "signal-stop" is heard
    embedded_exec_view_tool = call;
    tool_embedded_functions = view_tools_get_list;
}

void view_tools_forget()
{
    std::lock_guard lock(mutex);
    ++jobs;
    // The list is moved into the thread and destroyed there. A tool that call() still holds lives
    // on until that call lets go of it.
    if (auto its = std::exchange(loaded, {}); its && !its->tools.empty())
        std::thread([its = std::move(its)] {}).detach(); // their clean-up may take its time
}

std::vector<std::string> view_tools_get_list()
{
    const std::string job = script_module_get_job_capture_path(),
                      folder = job.empty() ? "" : folder_in(kvn_cfg_gen_job_files_path(job.c_str()));
    auto tools = folder.empty() ? view_tools() : known_tools(folder);
    if (!tools)
        wait_for([&](const std::stop_token &stop) { tools = load_tools(folder, stop); });
    std::vector<std::string> names;
    for (const auto &tool : tools.value_or(view_tools()))
        names.push_back(tool->name);
    return names;
}
