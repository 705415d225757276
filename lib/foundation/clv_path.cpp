/*
 * Works on the text of paths alone and never asks the disk. Joining strips the outer separators of
 * each later part and puts a '/' between; splitting cuts at the last separator of either kind. The
 * extension functions all rest on extension_of, whose result is the tail of the path it was given,
 * so its length tells how much to cut off.
 */
#include "foundation/clv_path.h"

#include "foundation/clv_str.h"

#include <algorithm>

namespace
{

constexpr std::string_view SEPARATORS = "/\\";

bool is_separator(char c) { return SEPARATORS.find(c) != std::string_view::npos; }

std::string_view without_outer_separators(std::string_view part)
{
    size_t first = part.find_first_not_of(SEPARATORS);
    if (first == std::string_view::npos)
        return {};
    return part.substr(first, part.find_last_not_of(SEPARATORS) + 1 - first);
}

// The extension with its point. A point that begins the file name only hides the file.
std::string_view extension_of(std::string_view path)
{
    // Without a separator npos + 1 wraps to 0, and the whole path is the file name. The cut keeps
    // the point of "a.d/file" from counting.
    std::string_view file = path.substr(path.find_last_of("/\\:") + 1);
    size_t point = file.rfind('.');
    return point == std::string_view::npos || point == 0 ? std::string_view() : file.substr(point);
}

} // namespace

std::string gen_path(std::initializer_list<std::string_view> parts)
{
    std::string path;
    for (const std::string_view &part : parts) {
        if (&part == parts.begin()) {
            path = part;
            if (!path.empty() && is_separator(path[0]))
                path[0] = '/';
        } else if (part.empty()) {
            break;
        } else {
            path += without_outer_separators(part);
        }
        // A part of nothing but separators adds nothing here, and an empty first part leaves the
        // path relative.
        if (!path.empty() && !is_separator(path.back()))
            path += '/';
    }
    // "/home/" and "/a/" have become "/home/a/" by now and lose the last '/'; "/" and "C:/" would
    // no longer name a root without theirs.
    bool is_root = path.size() < 2 || (path.size() == 3 && path[1] == ':');
    if (!is_root)
        path.pop_back();
    return path;
}

std::string clv_path_to_unix(std::string_view path)
{
    std::string text(path);
    clv_str_replace_char(text, '\\', '/');
    return text;
}

std::string clv_path_to_dos(std::string_view path)
{
    std::string text(path);
    clv_str_replace_char(text, '/', '\\');
    return text;
}

path_parts clv_split_path_file(std::string_view path)
{
    size_t separator = path.find_last_of(SEPARATORS);
    if (separator == std::string_view::npos)
        return {"./", std::string(path)};
    // At least one character is kept, so "/x" has the directory "/" and not an empty one.
    return {std::string(path.substr(0, std::max<size_t>(separator, 1))),
            std::string(path.substr(separator + 1))};
}

std::string clv_split_ext(std::string_view path)
{
    std::string_view own = extension_of(path);
    return own.empty() ? "extension" : std::string(own.substr(1));
}

std::string clv_del_file_ext(std::string_view path)
{
    return std::string(path.substr(0, path.size() - extension_of(path).size()));
}

std::string clv_del_cmp_file_ext(std::string_view path, std::string_view extension)
{
    std::string_view own = extension_of(path);
    return own.empty() || own.substr(1) != extension ? std::string(path) : clv_del_file_ext(path);
}

std::string clv_add_file_ext(std::string_view path, std::string_view extension)
{
    // With "png", "a.png" is cut and completed again, while "a.jpg" becomes "a.jpg.png".
    return clv_del_cmp_file_ext(path, extension).append(".").append(extension);
}

bool clv_if_ext(std::span<const std::string> extensions, std::string_view path)
{
    std::string_view own = extension_of(path);
    return !own.empty() && std::find(extensions.begin(), extensions.end(), own) != extensions.end();
}
