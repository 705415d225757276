#pragma once

#include <functional>
#include <stop_token>

// The calling thread is the GUI thread from now on: it owns the default GLib main context, and work
// from other threads waits until it serves that. Called once, before any thread is started.
void gui_call_begin();

// Runs `work` on the GUI thread and waits for its end. True when it ran; false when a stop or the end
// of the program came first, and then it never will, and nothing touches what it captured. An exception
// from `work` comes out here.
//
// Called on the GUI thread, the work runs at once. So it does on the calling thread of a program that
// has no GUI thread, one call at a time.
bool gui_call(const std::function<void()> &work, const std::stop_token &stop = {});

// The same for work that waits for the user: a stop ends the wait for it even when it has begun, and it goes
// on alone. So it owns all that it uses. Without this, a window could not go while a worker of its own asks.
bool gui_ask(std::function<void()> work, const std::stop_token &stop);

// Runs `work` once the GUI thread's main loop comes to it, and does not wait. Calls of one priority, which is
// GLib's, keep their order.
void gui_post(std::function<void()> work, int priority = 0);

// As long as this lives, its thread works for that object, such as a window.
class gui_caller
{
public:
    explicit gui_caller(const void *works_for);
    ~gui_caller();
    gui_caller(const gui_caller &) = delete;
    gui_caller &operator=(const gui_caller &) = delete;

    bool works_for(const void *whom) const;

private:
    const void *const works_for_;
    const gui_caller *const outer_;
};

// Runs `wait`, which waits for threads that work for `whom`. On the GUI thread, their calls are served
// meanwhile, and nothing else: they can finish what needs the GUI, while no window acts on a click, and no
// other program's step begins in the middle of a window's end.
void gui_call_while(const void *whom, const std::function<void()> &wait);

// The GUI thread stops serving: every waiting and every later call of another thread returns false.
void gui_call_end();
