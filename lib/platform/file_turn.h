#pragma once

#include "platform/file_lock.h"

// Whoever puts something new in a path's place waits for the one who is at it, up to ten seconds.
class file_turn
{
public:
    explicit file_turn(const std::string &path);
    // For a file in a folder of the user's, to be replaced: a kill leaves no lock file there.
    static file_turn at_file(const std::string &path) { return {path, &file_lock::take_itself}; }
    bool is_ours() const { return is_ours_; } // also where the file system knows no locks

private:
    file_turn(const std::string &locked, file_lock::result (file_lock::*take)(const std::string &));

    file_lock lock_;
    bool is_ours_;
};
