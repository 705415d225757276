/*
 * Tests pages in a queue of asynchronous tasks and takes their results oldest first.
 */
#include "image/page_tests.h"

#include "image/tiff_page.h"

#include <algorithm>
#include <thread>

std::string page_tests::add(clv_tiff page, const std::string &name)
{
    const size_t most = 2 * std::max(std::thread::hardware_concurrency(), 1u);
    // A full queue waits for its oldest task, so `most` limits the pages held at once: 16 for 8
    // hardware threads.
    std::string failed = running_.size() == most ? take() : "";
    running_.push_back(std::async(std::launch::async, [page = std::move(page), name] {
        return tiff_page_test(page.get()) ? "" : name;
    }));
    return failed;
}

std::string page_tests::finish()
{
    std::string failed;
    while (!running_.empty() && failed.empty())
        failed = take();
    return failed;
}

std::string page_tests::take()
{
    std::string failed = running_.front().get();
    running_.pop_front();
    return failed;
}
