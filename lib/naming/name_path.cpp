#include "naming/name_path.h"

#include <algorithm>
#include <utility>

size_t name_path_invalid_at(std::string_view path)
{
    const auto ends_argument = [](unsigned char c) { return c < ' ' || c == '"' || c == 0x7f; };
    const auto found = std::ranges::find_if(path, ends_argument);
    if (found != path.end())
        return static_cast<size_t>(found - path.begin()) + 1;
    return path.ends_with('\\') ? path.size() : 0;
}

bool name_path_valid(std::string_view path)
{
    if (name_path_invalid_at(path))
        return false;
    for (size_t start = 0; start <= path.size();) {
        size_t end = std::min(path.find_first_of("/\\", start), path.size());
        if (path.substr(start, end - start) == "..")
            return false;
        start = end + 1;
    }
    return true;
}

std::string name_path_part(std::string_view value)
{
    std::string path, part;
    const auto end_part = [&] {
        if (part == "." || part == "..") // they would lead to another folder
            part.assign(part.size(), '_');
        if (part.size() > NAME_LONGEST_PART) {
            size_t end = NAME_LONGEST_PART;
            while (end > 0 && (part[end] & 0xC0) == 0x80) // half a character is none
                --end;
            part.resize(end);
        }
        path += part;
        part.clear();
    };
    bool is_blank = false; // line ends and the like: they separate words, and are nothing at the end
    for (const char c : value) {
        const auto code = static_cast<unsigned char>(c);
        if (code < ' ' || code == 0x7f) {
            is_blank = true;
            continue;
        }
        if (std::exchange(is_blank, false) && !part.empty() && !part.ends_with(' ') && c != ' ' && c != '/')
            part += ' ';
        if (c == '/') {
            end_part();
            path += c;
        } else {
            part += std::string_view(":?\"*<>|\\").find(c) == std::string_view::npos ? c : '_';
        }
    }
    end_part();
    if (path.find_first_not_of('/') == path.npos) // it would lead to the folder that holds all
        std::ranges::replace(path, '/', '_');
    return path;
}
