#include "platform/worker_pool.h"

#include "platform/gui_call.h"
#include "platform/run_work.h"

#include <system_error>

worker_pool::~worker_pool()
{
    {
        std::lock_guard lock(mutex_);
        ended_ = true; // no thread is made any more
    }
    changed_.notify_all();
    gui_call_while(this, [this] {
        for (std::thread &thread : threads_)
            thread.join();
    });
}

void worker_pool::run(std::function<void()> work)
{
    std::lock_guard lock(mutex_);
    waiting_.push_back(std::move(work));
    start_threads();
    changed_.notify_one();
}

// Few at a time, and each starts others: hundreds would take the caller, which may be the GUI thread, half a
// second.
void worker_pool::start_threads()
{
    constexpr size_t AT_A_TIME = 4;
    while (starting_ < AT_A_TIME && !ended_ && waiting_.size() > idle_ + starting_ && threads_.size() < most_)
        try {
            threads_.emplace_back([this] { serve(); });
            ++starting_;
        } catch (const std::system_error &) { // those that are there do it, or the next piece tries again
            return;
        }
}

void worker_pool::serve()
{
    const gui_caller its(this);
    std::unique_lock lock(mutex_);
    --starting_;
    for (;;) {
        ++idle_;
        changed_.wait(lock, [this] { return ended_ || !waiting_.empty(); });
        --idle_;
        if (ended_)
            return;
        std::function<void()> work = std::move(waiting_.front());
        waiting_.pop_front();
        start_threads();
        lock.unlock();
        run_work(work);
        work = nullptr; // whatever it holds goes now
        lock.lock();
    }
}
