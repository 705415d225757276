#pragma once

#include "platform/file_lock.h"

// Whoever puts something new in a path's place waits for the one who is at it, up to ten seconds.
class file_turn
{
public:
    explicit file_turn(const std::string &path);
    bool is_ours() const { return is_ours_; } // also where the file system knows no locks

private:
    file_lock lock_;
    bool is_ours_;
};
