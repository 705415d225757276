/*
 * Derives names from paths, with a hash in 16 hex digits where the text itself will not do.
 */
#include "platform/name_beside.h"

#include <climits>
#include <cstdio>
#include <functional>
#include <unistd.h>

std::string name_beside(const std::string &path, std::string_view before, std::string_view after)
{
    constexpr size_t LONGEST = 240; // of 255: programs that we call have endings of their own
    // Without a slash, npos + 1 wraps to 0: all of it is the name.
    const size_t at = path.rfind('/') + 1;
    std::string name = path.substr(at);
    // With "." and ".tmp", 235 bytes of name stay, and 236 become a hash.
    if (before.size() + name.size() + after.size() > LONGEST) {
        char number[17];
        snprintf(number, sizeof number, "%016zx", std::hash<std::string>()(name));
        name = number;
    }
    return path.substr(0, at).append(before).append(name).append(after);
}

std::string name_of_place(const std::string &path)
{
    char computer[HOST_NAME_MAX + 1] = "", name[17];
    gethostname(computer, sizeof computer - 1);
    snprintf(name, sizeof name, "%016zx", std::hash<std::string>()(computer + (':' + path)));
    return name;
}
