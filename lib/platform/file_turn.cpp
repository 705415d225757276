/*
 * Tries a lock every few milliseconds until it is taken, fails for another reason, or ten seconds
 * are over.
 */
#include "platform/file_turn.h"

#include "platform/name_beside.h"

#include <chrono>
#include <thread>

file_turn::file_turn(const std::string &path) : file_turn(name_beside(path, ".", ".lock"), &file_lock::take)
{
}

file_turn::file_turn(const std::string &locked, file_lock::result (file_lock::*take)(const std::string &))
{
    constexpr std::chrono::milliseconds PAUSE{5}, LONGEST{10000};
    file_lock::result result;
    for (auto waited = PAUSE;
         (result = (lock_.*take)(locked)) == file_lock::HELD_BY_ANOTHER && waited < LONGEST; waited += PAUSE)
        std::this_thread::sleep_for(PAUSE);
    // Any failure but HELD_BY_ANOTHER, CANNOT_OPEN included, lets the caller go on.
    is_ours_ = result != file_lock::HELD_BY_ANOTHER;
}
