#include "foundation/app_stop.h"

#include <array>
#include <chrono>
#include <mutex>
#include <thread>
#include <unistd.h>

static std::mutex mutex;
// Never destroyed: signals still arrive while the program ends.
static auto &slots = *new std::array<std::weak_ptr<std::stop_source>, 128>;

std::shared_ptr<std::stop_source> app_stop_new()
{
    std::lock_guard lock(mutex);
    auto first = slots[0].lock(); // held, since its last holder may let go at any moment
    for (std::weak_ptr<std::stop_source> &slot : slots)
        if (slot.expired()) {
            auto source = std::make_shared<std::stop_source>();
            slot = source;
            return source;
        }
    return first;
}

void app_stop_set()
{
    // Whoever is woken may take a slot at once.
    std::array<std::weak_ptr<std::stop_source>, 128> taken;
    {
        std::lock_guard lock(mutex);
        taken = slots;
    }
    for (const std::weak_ptr<std::stop_source> &slot : taken)
        if (auto source = slot.lock())
            source->request_stop();
}

void app_end_for_certain()
{
    static std::once_flag once;
    std::call_once(once, [] {
        std::thread([] {
            std::this_thread::sleep_for(std::chrono::seconds(30));
            _exit(1); // without a word: the log may lie on that disk
        }).detach();
    });
}
