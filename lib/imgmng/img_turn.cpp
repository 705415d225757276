/*
 * Settles who may change a job in two steps: an atomic in the shared store decides between the
 * threads of this program, then a write lock on the list's file between programs. Callers of the
 * public take count themselves in wanted_by_ while they try, which holds back take_aside and tells
 * its holder to end. The destructor gives both steps back.
 */
#include "imgmng/img_turn.h"

#include "foundation/clv_lock.h"
#include "platform/stop.h"

#include <thread>

img_turn::img_turn(const img_store &store, std::unique_ptr<clv_lock> lock)
    : store_(store), lock_(std::move(lock))
{
}

std::unique_ptr<img_turn> img_turn::take(const img_store &store, const std::optional<std::stop_token> &wait)
{
    ++store.wanted_by_;
    auto turn = take(store, img_store::HELD, wait);
    --store.wanted_by_;
    return turn;
}

std::unique_ptr<img_turn> img_turn::take_aside(const img_store &store,
                                               const std::optional<std::stop_token> &wait)
{
    return take(store, img_store::HELD_ASIDE, wait);
}

std::unique_ptr<img_turn> img_turn::take(const img_store &store, img_store::turn_holder as,
                                         const std::optional<std::stop_token> &wait)
{
    constexpr std::chrono::milliseconds PAUSE{5};
    // Another program mostly needs it for less: nobody is refused for that.
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(1);
    const auto let_go = [&store] {
        store.holder_ = img_store::NOBODY;
        store.holder_.notify_all();
    };
    auto lock = std::make_unique<clv_lock>();
    for (;;) {
        auto holder = img_store::NOBODY;
        const bool may_begin = as == img_store::HELD || store.wanted_by_ == 0;
        // A failed exchange puts the present holder into `holder`, a successful one leaves NOBODY
        // there. So for HELD, NOBODY further down means that this thread won the atomic but found
        // the file locked elsewhere.
        if (may_begin && store.holder_.compare_exchange_strong(holder, as)) {
            const clv_lock_error error = lock->take(file_list_path(*store.list).c_str(), LOCK_MODE_WRITE);
            if (error == LOCK_ERR_NONE)
                return std::unique_ptr<img_turn>(new img_turn(store, std::move(lock)));
            let_go();
            if (error != LOCK_ERR_LOCKED)
                return nullptr;
        } else if (as == img_store::HELD && holder == img_store::HELD_ASIDE) {
            store.holder_.wait(holder);
            continue;
        }
        const bool is_elsewhere = as == img_store::HELD && holder == img_store::NOBODY;
        if (!wait && is_elsewhere && std::chrono::steady_clock::now() < end)
            std::this_thread::sleep_for(PAUSE);
        else if (!wait || stop_wait(*wait, PAUSE))
            return nullptr;
    }
}

img_turn::~img_turn()
{
    // The file lock goes first: were the atomic free before it, another thread could win that and
    // find the file still locked by its own program.
    lock_.reset();
    store_.holder_ = img_store::NOBODY;
    store_.holder_.notify_all();
}
