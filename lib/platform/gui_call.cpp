/*
 * Carries work from other threads to the GUI thread and brings its end or its exception back. A
 * call goes both to GLib's main context and into the waiting list: the main loop serves the first,
 * gui_call_while the second, and its state, changed under the mutex, lets just one of them run it.
 * The thread that asked sleeps on `changed` until the work is done, a stop is requested or
 * gui_call_end is called.
 */
#include "platform/gui_call.h"

#include "platform/errand.h"

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <exception>
#include <glib.h>
#include <memory>
#include <mutex>
#include <thread>
#include <utility>

namespace
{

// One call that waits for the GUI thread. The waiting thread, the GLib source and the list below share it:
// whichever the GUI thread serves first runs it.
struct waiting_call {
    const gui_caller *from;
    errand_ptr whose;
    std::function<void()> work;
    std::stop_token stop;
    enum { WAITING, RUNNING, DONE, GIVEN_UP } state = WAITING;
    std::exception_ptr thrown;
};

// Never destroyed: whoever waits here still does while the program ends.
auto &mutex = *new std::mutex;
auto &changed = *new std::condition_variable_any;
std::thread::id gui_thread; // no thread: a console program
bool ended = false;
auto &waiting = *new std::deque<std::shared_ptr<waiting_call>>; // for a GUI thread that waits itself

// Recursive, so that work may itself use gui_call on its thread without locking itself out.
auto &without_gui = *new std::recursive_mutex;

thread_local const gui_caller *caller = nullptr;

void run_call(const std::shared_ptr<waiting_call> &call)
{
    // Widgets that the work holds on to are let go on this thread, and without the lock.
    std::function<void()> dropped;
    {
        std::lock_guard lock(mutex);
        std::erase(waiting, call);
        if (call->state != waiting_call::WAITING) // it has given up
            return;
        if (ended || call->stop.stop_requested()) { // it is about to
            dropped.swap(call->work);
            return;
        }
        call->state = waiting_call::RUNNING;
    }
    try {
        const errand_turn turn(call->whose);
        call->work();
    } catch (...) {
        call->thrown = std::current_exception();
    }
    // Emptied before DONE is told: the caller may return then, and what the captures refer to may
    // go with it.
    call->work = nullptr;
    call->whose = nullptr;
    std::lock_guard lock(mutex);
    call->state = waiting_call::DONE;
    changed.notify_all();
}

gboolean serve_call(gpointer data)
{
    run_call(*static_cast<std::shared_ptr<waiting_call> *>(data));
    return G_SOURCE_REMOVE;
}

void forget_call(gpointer data) { delete static_cast<std::shared_ptr<waiting_call> *>(data); }

bool run_on_gui_thread(std::function<void()> work, const std::stop_token &stop, bool owns_all)
{
    std::unique_lock lock(mutex);
    // Looked at before `ended` and the stop, so work on the GUI thread runs in spite of either.
    // The lock goes first, as the work may come in here again.
    if (gui_thread == std::this_thread::get_id()) {
        lock.unlock();
        work();
        return true;
    }
    if (ended || stop.stop_requested())
        return false;
    if (gui_thread == std::thread::id()) {
        lock.unlock();
        std::lock_guard one_at_a_time(without_gui);
        work();
        return true;
    }

    auto call = std::make_shared<waiting_call>();
    // An object of the waiting thread, not owned. It is read only through the list, which the call
    // leaves before this function returns.
    call->from = caller;
    call->whose = errand_now();
    call->work = std::move(work);
    call->stop = stop;
    waiting.push_back(call);
    changed.notify_all();
    g_main_context_invoke_full(nullptr, G_PRIORITY_DEFAULT, serve_call, new std::shared_ptr(call),
                               forget_call);

    changed.wait(lock, stop, [&] { return call->state == waiting_call::DONE || ended; });
    // The work has not begun: GIVEN_UP, set under the lock, makes a later serve_call return
    // without running it.
    if (call->state == waiting_call::WAITING) {
        call->state = waiting_call::GIVEN_UP;
        std::erase(waiting, call);
        return false;
    }
    if (call->state == waiting_call::RUNNING && owns_all)
        return false;
    // Work that has begun uses the caller's variables: it is waited for, whatever has been asked.
    changed.wait(lock, [&] { return call->state == waiting_call::DONE; });
    if (call->thrown)
        std::rethrow_exception(call->thrown);
    return true;
}

} // namespace

void gui_call_begin()
{
    // Without an owner of the context, g_main_context_invoke_full could run the work on the thread
    // that calls it, which already holds the mutex that run_call locks.
    g_main_context_acquire(nullptr);
    std::lock_guard lock(mutex);
    gui_thread = std::this_thread::get_id();
    ended = false;
}

bool gui_call(const std::function<void()> &work, const std::stop_token &stop)
{
    return run_on_gui_thread(work, stop, false);
}

bool gui_ask(std::function<void()> work, const std::stop_token &stop)
{
    return run_on_gui_thread(std::move(work), stop, true);
}

// Priority 0 is G_PRIORITY_DEFAULT, the one that calls from other threads use too.
void gui_post(std::function<void()> work, int priority)
{
    struct posted {
        std::function<void()> work;
        errand_ptr whose;
    };
    g_idle_add_full(
        priority,
        [](gpointer data) -> gboolean {
            const posted &its = *static_cast<posted *>(data);
            const errand_turn turn(its.whose);
            its.work();
            return G_SOURCE_REMOVE;
        },
        new posted{std::move(work), errand_now()}, [](gpointer data) { delete static_cast<posted *>(data); });
}

gui_caller::gui_caller(const void *works_for) : works_for_(works_for), outer_(std::exchange(caller, this)) {}
gui_caller::~gui_caller() { caller = outer_; }

// Walks outward: with a gui_caller for a dialog made inside one for a window, both give true.
bool gui_caller::works_for(const void *whom) const
{
    return works_for_ == whom || (outer_ && outer_->works_for(whom));
}

void gui_call_while(const void *whom, const std::function<void()> &wait)
{
    std::unique_lock lock(mutex);
    if (gui_thread != std::this_thread::get_id()) {
        lock.unlock();
        return wait();
    }
    bool over = false;
    // This new thread has no gui_caller, so a gui_call made by `wait` itself is not served here
    // unless `wait` makes one for `whom`.
    std::jthread waiter([&] {
        wait();
        std::lock_guard at_end(mutex);
        over = true;
        changed.notify_all();
    });
    const auto next = [&] {
        return std::ranges::find_if(
            waiting, [whom](const auto &each) { return each->from && each->from->works_for(whom); });
    };
    for (;;) {
        changed.wait(lock, [&] { return over || next() != waiting.end(); });
        // Calls that are there go first, even when the wait is over.
        if (next() == waiting.end())
            break;
        // A copy, since run_call erases the entry in the list.
        std::shared_ptr<waiting_call> call = *next();
        lock.unlock();
        run_call(call);
        lock.lock();
    }
    lock.unlock(); // the waiter may still hold it for a moment
}

void gui_call_end()
{
    std::lock_guard lock(mutex);
    // gui_call still waits for work that has begun.
    ended = true;
    changed.notify_all();
}
