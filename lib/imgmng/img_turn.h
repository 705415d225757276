#pragma once

#include "imgmng/img_store.h"

#include <memory>
#include <optional>
#include <stop_token>

class clv_lock;

// Who has it is the only one who changes the job, of all threads and programs that have it open. It ends with
// this object.
class img_turn
{
public:
    // Null: another one has it, a program for more than a moment. With `wait` it waits for its end, or until
    // that is asked to stop.
    static std::unique_ptr<img_turn> take(const img_store &store,
                                          const std::optional<std::stop_token> &wait = {});
    // For what nobody waits for, such as the search for a job's files. It comes after all others of this
    // program, who are never refused for it but wait: as soon as is_wanted() tells of one, it ends.
    static std::unique_ptr<img_turn> take_aside(const img_store &store,
                                                const std::optional<std::stop_token> &wait = {});
    ~img_turn();
    img_turn(const img_turn &) = delete;
    img_turn &operator=(const img_turn &) = delete;

    bool is_wanted() const { return store_.wanted_by_ > 0; }

private:
    img_turn(const img_store &store, std::unique_ptr<clv_lock> lock);
    static std::unique_ptr<img_turn> take(const img_store &store, img_store::turn_holder as,
                                          const std::optional<std::stop_token> &wait);

    const img_store &store_;
    std::unique_ptr<clv_lock> lock_;
};
