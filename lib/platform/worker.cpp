/*
 * Runs pieces of work one after the other on a single thread, which the first add starts. The
 * queue is shared under mutex_, but serve releases it while a piece works; works_ stands for the
 * piece that has left the queue, so that wait counts it too.
 */
#include "platform/worker.h"

#include "platform/gui_call.h"

worker::~worker()
{
    stop();
    thread_.request_stop();
    if (thread_.joinable())
        gui_call_while(this, [this] { thread_.join(); });
}

// The fresh source is in place before the old one is stopped, so pieces added later carry a token
// that still lets them work.
void worker::stop() { std::exchange(given_up_, std::stop_source()).request_stop(); }

void worker::wait()
{
    gui_call_while(this, [this] {
        std::unique_lock lock(mutex_);
        changed_.wait(lock, [this] { return waiting_.empty() && !works_; });
    });
}

void worker::add(piece next)
{
    {
        std::lock_guard lock(mutex_);
        waiting_.push_back(std::move(next));
    }
    changed_.notify_all();
    if (!thread_.joinable())
        thread_ = std::jthread([this](const std::stop_token &end) { serve(end); });
}

void worker::serve(const std::stop_token &end)
{
    const gui_caller its(this);
    std::unique_lock lock(mutex_);
    // After a stop this still returns true while pieces are queued. The destructor has called
    // stop() before, so they pass through here quickly, with their work skipped.
    while (changed_.wait(lock, end, [this] { return !waiting_.empty(); })) {
        piece next = std::move(waiting_.front());
        waiting_.pop_front();
        works_ = true;
        lock.unlock();
        {
            const errand_turn turn(next.whose);
            next.work(next.stop);
        }
        next = {}; // whatever it holds goes now, not with the next piece
        lock.lock();
        works_ = false;
        changed_.notify_all();
    }
}

void worker_show(const std::stop_token &stop, std::function<void()> show)
{
    gui_post([stop, show = std::move(show)] {
        if (!stop.stop_requested())
            show();
    });
}
