#pragma once

#include <condition_variable>
#include <cstddef>
#include <deque>
#include <functional>
#include <mutex>
#include <stop_token>
#include <thread>
#include <vector>

// Work that waits for others, such as machines on the network: many pieces at once, each on a thread, but
// never more than `most`. Each piece knows how it is stopped, and hands over what it brings (worker_show).
class worker_pool
{
public:
    explicit worker_pool(size_t most) : most_(most) {}
    ~worker_pool(); // begins nothing more, and waits for what runs; calls of other threads are served
                    // meanwhile
    worker_pool(const worker_pool &) = delete;
    worker_pool &operator=(const worker_pool &) = delete;

    void run(std::function<void()> work);

private:
    void serve(const std::stop_token &end);

    const size_t most_;
    std::mutex mutex_;
    std::condition_variable_any changed_;
    std::deque<std::function<void()>> waiting_;
    size_t idle_ = 0;
    std::vector<std::jthread> threads_; // made when needed; the last member: they use the others
};
