#pragma once

#include <condition_variable>
#include <cstddef>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

// Work that waits for others, such as machines on the network: many pieces at once, each on a thread, but
// never more than `most`. Each piece knows how it is stopped, and hands over what it brings (worker_show).
class worker_pool
{
public:
    explicit worker_pool(size_t most) : most_(most) {}
    ~worker_pool(); // begins nothing more, and waits for what runs, whose calls are served meanwhile
    worker_pool(const worker_pool &) = delete;
    worker_pool &operator=(const worker_pool &) = delete;

    void run(std::function<void()> work);

private:
    void start_threads(); // with the mutex
    void serve();

    const size_t most_;
    std::mutex mutex_; // guards what follows
    std::condition_variable changed_;
    std::deque<std::function<void()>> waiting_;
    size_t idle_ = 0, starting_ = 0;
    bool ended_ = false;
    std::vector<std::thread> threads_; // made when needed
};
