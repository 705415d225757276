#pragma once

#include <optional>
#include <string>
#include <sys/stat.h>

// How the disk of a folder describes a file that is made there now: a file server's clock may be minutes
// apart from ours, and some disks show all files as one user's. Nothing: none can be made.
std::optional<struct stat> new_file_status(const std::string &folder);
