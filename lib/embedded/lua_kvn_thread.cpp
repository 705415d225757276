/*
 * Runs Lua scripts on threads of their own and reports their end to the GUI thread.
 * lua_kvn_thread_exec marks the shared program as busy, starts a detached thread and returns; the
 * thread runs the script, clears the mark and hands over the error text, which is empty on
 * success. Interpreter and chunk stay in the program between runs, so a script's globals last as
 * long as its runner. They have no lock: `busy` lets one run at a time touch them. The runner's
 * destructor asks for a stop and has the interpreter closed on a further thread, for which it
 * waits two seconds at most.
 */
#include "embedded/lua_kvn_thread.h"

#include "commands/activity.h"
#include "commands/errand.h"
#include "embedded/lua_functions.h"
#include "embedded/lua_script.h"
#include "foundation/app_stop.h"
#include "foundation/clv_status_flag.h"
#include "foundation/log.h"
#include "platform/gui_call.h"
#include "platform/run_work.h"
#include "platform/worker.h"
#include "scanner/drx_encode.h"
#include "script/script_signal.h"

#include <chrono>
#include <condition_variable>
#include <future>
#include <mutex>
#include <optional>
#include <pthread.h>
#include <system_error>
#include <thread>

namespace
{

// What the runner shares with its thread, which goes on alone when a script does not end.
struct program {
    std::string source;
    lua_source kind;

    std::optional<lua_script> script; // of the thread that runs it
    // The compiled chunk in Lua's registry. It is loaded once, so later changes to the file are
    // not seen by this runner. If loading fails it stays LUA_NOREF, and the next run loads again.
    int chunk = LUA_NOREF;
    bool has_run = false; // so its functions are there

    // Guards `busy` and the replacing of `stop`. A run reads `stop` without it, as nobody replaces
    // it while `busy` is set.
    std::mutex mutex;
    std::condition_variable changed;
    bool busy = false;
    // Null until the first start, by which the destructor knows that there is nothing to end.
    std::shared_ptr<std::stop_source> stop;

    std::string run(const std::optional<std::string> &function);
    void wait()
    {
        std::unique_lock lock(mutex);
        changed.wait(lock, [this] { return !busy; });
    }
    void ended()
    {
        std::lock_guard lock(mutex);
        busy = false;
        changed.notify_all();
    }
};

// Leaves the chunk on the stack, or raises the message that Lua has put there. The "=" makes Lua
// use the name as it stands, so errors begin with "script:3:" and not with a piece of the source.
void load(lua_State *state, const program &its)
{
    if ((its.kind == LUA_FILE
             ? luaL_loadfile(state, its.source.c_str())
             : luaL_loadbuffer(state, its.source.data(), its.source.size(), "=script")) != LUA_OK)
        lua_error(state);
}

std::string program::run(const std::optional<std::string> &function)
{
    if (!script)
        script.emplace().run({}, lua_functions_add);
    return script->run(stop->get_token(), [&](lua_State *state) {
        if (chunk == LUA_NOREF) {
            load(state, *this);
            // Takes the chunk off the stack and keeps it from being collected between runs.
            chunk = luaL_ref(state, LUA_REGISTRYINDEX);
        }
        // Without a function the whole chunk runs each time. With one it runs only until it has
        // succeeded once, to define the functions: two starts of "job" run chunk, job, job.
        if (!function || !has_run) {
            lua_rawgeti(state, LUA_REGISTRYINDEX, chunk);
            lua_call(state, 0, 0);
            has_run = true;
        }
        if (function) {
            if (lua_getglobal(state, function->c_str()) != LUA_TFUNCTION)
                luaL_error(state, "%s: there is no function \"%s\"",
                           kind == LUA_FILE ? source.c_str() : "script", function->c_str());
            lua_call(state, 0, 0);
        }
    });
}

// False: there is no thread to be had.
bool start_thread(std::function<void()> work)
{
    try {
        // Detached, because joining would block for as long as a script refuses to end.
        std::thread([work = std::move(work)]() mutable {
            pthread_setname_np(pthread_self(), "lua-thread");
            work();
        }).detach();
        return true;
    } catch (const std::system_error &error) {
        LogPrint(LOG_TIME, "No thread for a script: %s\n", error.what());
        return false;
    }
}

} // namespace

struct lua_kvn_thread {
    std::shared_ptr<program> its = std::make_shared<program>();
    // Stopped when the runner goes, for the callbacks that are still on their way to the GUI
    // thread.
    std::stop_source gone;

    ~lua_kvn_thread();
};

lua_kvn_thread::~lua_kvn_thread()
{
    gone.request_stop();
    {
        // The lock must be released before the wait below, since the running thread needs it to
        // clear `busy`.
        std::lock_guard lock(its->mutex);
        if (!its->stop) // it was never started
            return;
        its->stop->request_stop();
    }
    // The script's own clean-up runs when its interpreter ends, and may take its time, too.
    const auto end = std::make_shared<std::promise<void>>();
    const std::future<void> over = end->get_future();
    // Holds the program by a shared pointer of its own, so that it outlives the runner if the
    // script does not end in time. The interpreter is closed only after the run is over, as both
    // use it.
    const bool started = start_thread([end, its = its] {
        const gui_caller caller(its.get());
        its->wait();
        its->script.reset();
        end->set_value();
    });
    // Without the thread nobody would fulfil the promise, and the wait would only run out.
    if (started)
        gui_call_while(its.get(), [&over] {
            if (over.wait_for(std::chrono::seconds(2)) != std::future_status::ready)
                LogPrint(LOG_TIME, "A script does not end, and is left alone\n");
        });
}

std::shared_ptr<lua_kvn_thread> lua_kvn_thread_new(std::string source, lua_source kind)
{
    const auto runner = std::make_shared<lua_kvn_thread>();
    runner->its->source = std::move(source);
    runner->its->kind = kind;
    return runner;
}

lua_start lua_kvn_thread_exec(lua_kvn_thread &runner, const char *function,
                              std::function<void(const std::string &error)> ended)
{
    const std::shared_ptr<program> its = runner.its;
    kvn_script_signal_init(); // "signal-stop" is heard
    {
        // Test and mark happen under one lock, so that two callers cannot both start a run.
        std::lock_guard lock(its->mutex);
        if (its->busy) {
            LogPrint(LOG_TIME, "%s: thread ist running\n", __func__);
            return LUA_BUSY;
        }
        its->busy = true;
        // New for each run, because a stop source that was stopped once stays stopped.
        its->stop = app_stop_new();
    }
    // These captures are evaluated on the calling thread. The script thus counts as active before
    // its thread gets going, and the errand is that of the caller.
    const bool started =
        start_thread([its, active = std::make_shared<running>(ACTIVE_LUA), ended = std::move(ended),
                      gone = runner.gone.get_token(), whose = errand_of_program(),
                      name = function ? std::optional<std::string>(function) : std::nullopt]() mutable {
            const gui_caller caller(its.get());
            std::string error = "unknown"; // where it has thrown
            {
                const errand_turn turn(std::exchange(whose, nullptr));
                run_work([&] { error = its->run(name); });
            }
            // Given up before the end is reported, so that a callback which looks at activities()
            // no longer finds this run.
            active = nullptr;
            if (!error.empty())
                LogPrint(LOG_TIME | LOG_STDERR, "error running >%s<\n", error.c_str());
            // Before the callback, which may start the same runner again, as that of job_program
            // does; it would get LUA_BUSY otherwise.
            its->ended();
            if (ended)
                worker_show(gone, [ended = std::move(ended), error] { ended(error); });
        });
    // The mark must go here too, or later starts would find the runner busy and waits for it would
    // not return. `ended` is not called in this case: the caller has the result.
    if (!started)
        its->ended();
    return started ? LUA_STARTED : LUA_NO_THREAD;
}

// An empty text means success and sends nothing, so callers can pass on the result of a run
// unchecked.
void lua_kvn_tell(const std::string &error)
{
    const std::string flags = std::to_string(CLV_STATUS_TELL_INFO);
    if (!error.empty())
        kvn_script_signal_send(
            {.name = "signal-kvn-status-line",
             .message = drx_encode_querry_fmt_strdup('&', {{"msg", error}, {"flags", flags}}).c_str(),
             .origin = SIGNAL_FROM_SCRIPT});
}

// Waits without a limit, unlike the destructor, and asks for no stop. It returns at once if
// nothing runs.
void lua_kvn_thread_wait(lua_kvn_thread &runner)
{
    gui_call_while(runner.its.get(), [its = runner.its] { its->wait(); });
}
