#include "platform/worker_pool.h"

#include "platform/gui_call.h"

#include <system_error>

worker_pool::~worker_pool()
{
    for (std::jthread &thread : threads_)
        thread.request_stop();
    gui_call_while([this] { threads_.clear(); });
}

void worker_pool::run(std::function<void()> work)
{
    std::lock_guard lock(mutex_);
    waiting_.push_back(std::move(work));
    if (waiting_.size() > idle_ && threads_.size() < most_)
        try {
            threads_.emplace_back([this](const std::stop_token &end) { serve(end); });
        } catch (const std::system_error &) { // those that are there do it, or the next piece tries again
        }
    changed_.notify_one();
}

void worker_pool::serve(const std::stop_token &end)
{
    std::unique_lock lock(mutex_);
    while (!end.stop_requested()) {
        ++idle_;
        const bool has_work = changed_.wait(lock, end, [this] { return !waiting_.empty(); });
        --idle_;
        if (!has_work || end.stop_requested())
            return;
        std::function<void()> work = std::move(waiting_.front());
        waiting_.pop_front();
        lock.unlock();
        work();
        work = nullptr; // whatever it holds goes now
        lock.lock();
    }
}
