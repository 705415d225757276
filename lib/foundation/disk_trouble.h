#pragma once

#include <chrono>
#include <cstdint>
#include <stop_token>
#include <string>

// Why nothing can be kept in a folder now, for the user: it cannot be reached, or its disk knows no locks.
// Empty: it is neither.
std::string disk_trouble(std::string folder);

// A folder that is missing, and all that was around it, too: its disk may come back. Else somebody has
// removed it.
bool disk_may_be_away(const std::string &folder);

// That the disk which belongs there, by this table, is not mounted: what is written now would vanish below it.
// Empty: it is, or there is none.
std::string disk_missing(const std::string &folder, const char *table = "/etc/fstab");

// That its disk does not answer, such as that of a server which is off; as disk_answers looks at it.
std::string disk_silent(const std::string &folder, std::chrono::milliseconds time = std::chrono::seconds(1),
                        const std::stop_token &stop = {});

// That the disk of a folder is full, for the user. Empty: more bytes than `needed` are free.
std::string disk_full(const std::string &folder, int64_t needed = 1 << 20);
