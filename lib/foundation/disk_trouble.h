#pragma once

#include <string>

// Why nothing can be kept in a folder now, for the user: it cannot be reached, or its disk knows no locks.
// Empty: it is neither.
std::string disk_trouble(std::string folder);
