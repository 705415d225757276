#include "platform/name_beside.h"

#include <cstdio>
#include <functional>

std::string name_beside(const std::string &path, std::string_view before, std::string_view after)
{
    constexpr size_t LONGEST = 240; // of 255: programs that we call have endings of their own
    const size_t at = path.rfind('/') + 1;
    std::string name = path.substr(at);
    if (before.size() + name.size() + after.size() > LONGEST) {
        char number[17];
        snprintf(number, sizeof number, "%016zx", std::hash<std::string>()(name));
        name = number;
    }
    return path.substr(0, at).append(before).append(name).append(after);
}
