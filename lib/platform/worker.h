#pragma once

#include "platform/errand.h"
#include "platform/run_work.h"

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <optional>
#include <stop_token>
#include <thread>
#include <type_traits>
#include <utility>

// Work that a window gives away so that it never waits itself: one piece after the other, on a thread of the
// worker's own. What a piece brings is shown on the GUI thread, unless it was given up by then.
//
//     worker background; // a member of the window
//     background.run([path](const std::stop_token &stop) { return clv_load_image(path, {.stop = stop}); },
//                    [this](const clv_img_load_result &picture) { show(picture); });
//
// The work has copies of all that it needs, since its window may go meanwhile; only what shows may use the
// window. A widget calls stop() on "destroy", which may come long before its members end.
//
// An exception that the work lets out is told by itself. `show` then gets a failure: the number 1, as the
// result or in its `error`, else an empty result.
//
// What may end the window, such as a question to the user, belongs into what shows, never into a gui_call of
// the work: each would wait for the other.
class worker
{
public:
    worker() = default;
    ~worker(); // gives up all, and waits for the running piece, whose calls are served meanwhile
    worker(const worker &) = delete;
    worker &operator=(const worker &) = delete;

    template <class Work, class Show>
    void run(Work work, Show show);
    // Gives up what runs and what waits, and does not wait itself: nothing of it is shown any more. What is
    // run from now on comes after the running piece has noticed.
    void stop();
    void wait(); // until nothing runs; its calls are served meanwhile

private:
    struct piece {
        std::function<void(const std::stop_token &stop)> work;
        std::stop_token stop;
        errand_ptr whose = errand_now();
    };
    void add(piece next);
    void serve(const std::stop_token &end);

    std::stop_source given_up_;
    std::mutex mutex_;
    std::condition_variable_any changed_;
    std::deque<piece> waiting_;
    bool works_ = false;
    std::jthread thread_; // from the first piece on; the last member: it uses the others
};

// From a piece of work, for what it brings on the way, such as its progress: `show` runs on the GUI thread,
// unless the work was given up by then.
void worker_show(const std::stop_token &stop, std::function<void()> show);

template <class Result>
Result worker_failure()
{
    Result result{};
    if constexpr (std::is_same_v<Result, int>)
        result = 1;
    else if constexpr (requires { result.error; })
        result.error = static_cast<decltype(result.error)>(1);
    return result;
}

template <class Work, class Show>
void worker::run(Work work, Show show)
{
    // Whatever `show` has captured ends on the GUI thread: it may hold widgets.
    add({[work = std::move(work), show = std::move(show)](const std::stop_token &stop) mutable {
             if constexpr (std::is_void_v<std::invoke_result_t<Work, const std::stop_token &>>) {
                 if (!stop.stop_requested())
                     run_work([&] { work(stop); });
                 worker_show(stop, std::move(show));
             } else {
                 using result_type = std::invoke_result_t<Work, const std::stop_token &>;
                 std::optional<result_type> result;
                 if (!stop.stop_requested() && !run_work([&] { result = work(stop); }))
                     result = worker_failure<result_type>();
                 worker_show(stop, [show = std::move(show), result = std::move(result)]() mutable {
                     show(std::move(*result));
                 });
             }
         },
         given_up_.get_token()});
}
