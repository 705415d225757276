#include "platform/at_once.h"

#include <atomic>
#include <exception>
#include <mutex>
#include <system_error>
#include <thread>
#include <vector>

void at_once(size_t count, const std::function<void(size_t)> &work)
{
    constexpr size_t THREADS = 8, FEW = 4; // for these, a thread takes longer to begin than they take
    std::atomic<size_t> next = 0;
    std::once_flag once;
    std::exception_ptr thrown;
    auto take_next = [&] {
        try {
            for (size_t i; (i = next++) < count;)
                work(i);
        } catch (...) {
            next = count; // the others end, too
            std::call_once(once, [&] { thrown = std::current_exception(); });
        }
    };
    {
        std::vector<std::jthread> others;
        try {
            while (count > FEW && others.size() + 1 < THREADS)
                others.emplace_back(take_next);
        } catch (const std::system_error &) { // fewer do it then
        }
        take_next();
    }
    if (thrown)
        std::rethrow_exception(thrown);
}
