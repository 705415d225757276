#pragma once

#include <cstdint>
#include <string>

// Why nothing can be kept in a folder now, for the user: it cannot be reached, or its disk knows no locks.
// Empty: it is neither.
std::string disk_trouble(std::string folder);

// That the disk of a folder is full, for the user. Empty: more bytes than `needed` are free.
std::string disk_full(const std::string &folder, int64_t needed = 1 << 20);
