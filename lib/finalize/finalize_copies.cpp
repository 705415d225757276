/*
 * Copies pages to new files on a thread of its own, while callers of add and wait take copies from
 * the same queue. They all go through write_next, which holds the mutex except while it writes.
 * The byte count in ahead_ tells add when to help and wait when all is done.
 */
#include "finalize/finalize_copies.h"

#include "platform/run_work.h"

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <system_error>

void finalize_copies::add(const kvn_copy &page, const std::string &file)
{
    constexpr int64_t MOST_AHEAD = 128 << 20, LEAST = 4096; // an empty file takes its time, too
    std::error_code unknown;
    const auto bytes = std::filesystem::file_size(page.source, unknown);
    const int64_t size = std::max(unknown ? 0 : static_cast<int64_t>(bytes), LEAST);

    std::unique_lock lock(mutex_);
    waiting_.push_back({page, file, size});
    ahead_ += size;
    try {
        if (!writer_.joinable())
            writer_ = std::jthread([this](const std::stop_token &stop) { run(stop); });
    } catch (const std::system_error &) { // whoever waits writes them
    }
    changed_.notify_all();
    while (ahead_ > MOST_AHEAD && write_next(lock)) {
    }
}

void finalize_copies::run(const std::stop_token &stop)
{
    std::unique_lock lock(mutex_);
    // After a stop this still returns true while copies are queued, so the destructor's join lets
    // the queue run empty first.
    while (changed_.wait(lock, stop, [this] { return !waiting_.empty(); }))
        write_next(lock);
}

bool finalize_copies::write_next(std::unique_lock<std::mutex> &lock)
{
    if (waiting_.empty())
        return false;
    const copy next = std::move(waiting_.front());
    waiting_.pop_front();
    if (!error_) {
        lock.unlock();
        int error = EIO;
        run_work([&] { error = next.page.write_new(next.file) ? 0 : errno ? errno : EIO; });
        lock.lock();
        if (error && !error_) {
            error_ = error;
            failed_ = " >" + next.page.source + "< >" + next.page.destination + '<';
        }
    }
    // Counted down only after the write, since an empty queue does not mean that the last copy is
    // finished. Skipped copies count down too, or wait would never return.
    ahead_ -= next.size;
    changed_.notify_all();
    return true;
}

bool finalize_copies::wait()
{
    std::unique_lock lock(mutex_);
    while (write_next(lock)) {
    }
    changed_.wait(lock, [this] { return ahead_ == 0; });
    errno = error_;
    return !error_;
}
