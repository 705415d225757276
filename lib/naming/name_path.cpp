#include "naming/name_path.h"

#include <algorithm>

bool name_path_valid(std::string_view path)
{
    auto ends_argument = [](unsigned char c) { return c < ' ' || c == '"' || c == 0x7f; };
    if (std::ranges::any_of(path, ends_argument) || path.ends_with('\\'))
        return false;
    for (size_t start = 0; start <= path.size();) {
        size_t end = std::min(path.find_first_of("/\\", start), path.size());
        if (path.substr(start, end - start) == "..")
            return false;
        start = end + 1;
    }
    return true;
}
