#include "platform/file_turn.h"

#include "platform/name_beside.h"

#include <chrono>
#include <thread>

file_turn::file_turn(const std::string &path)
{
    constexpr std::chrono::milliseconds PAUSE{5}, LONGEST{10000};
    const std::string file = name_beside(path, ".", ".lock");
    file_lock::result result;
    for (auto waited = PAUSE; (result = lock_.take(file)) == file_lock::HELD_BY_ANOTHER && waited < LONGEST;
         waited += PAUSE)
        std::this_thread::sleep_for(PAUSE);
    is_ours_ = result != file_lock::HELD_BY_ANOTHER;
}
