#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Seconds since 1970 as local time in the format that file names, info files and lists use. It is English
// in every locale: %A weekday, %B month, %d %m %H %I %M %S with two digits, %Y, %s the second as it is,
// %u weekday from 1 (Monday) to 7. Any other conversion gives nothing.
std::string sprintf_date(std::string_view format, int64_t time);
