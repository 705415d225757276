#pragma once

#include <cstdint>
#include <string>
#include <string_view>

struct name_script;

// Numbers and dates as scripts write them.

std::string int2roman(int value);              // from 1 to 3899; else "error"
std::string int2letter(int value, bool upper); // a to z, aa, ab ... from 1 to 1,000,000; else "error"

// A moment in local time, in the format of sprintf_date but for %s. Where the script has a string variable
// "monday" or "oktober", its text stands for that day or month. Scripts keep times in 32 bits, which reach
// to 2106 when they are read without a sign.
std::string name_gen_date_str(const name_script &script, std::string_view format, uint32_t time);
