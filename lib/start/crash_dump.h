#pragma once

#include <string>

// When the program crashes, the calls that led there go into this file. Then it ends as it would have
// without.
void crash_dump_install(const std::string &file);
