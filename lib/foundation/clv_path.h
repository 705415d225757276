#pragma once

#include <initializer_list>
#include <span>
#include <string>
#include <string_view>

// Paths are UTF-8 texts with '/' between their parts; '\' is understood wherever a path comes in.

// Joins the parts with one '/' between each two. An empty part after the first ends the path there.
std::string gen_path(std::initializer_list<std::string_view> parts);

std::string clv_path_to_unix(std::string_view path); // every '\' as '/'
std::string clv_path_to_dos(std::string_view path);  // every '/' as '\'

struct path_parts {
    std::string directory; // without its last separator; "./" when the path is a bare name
    std::string file;      // empty when the path ends in a separator
};
path_parts clv_split_path_file(std::string_view path);

// What follows the last point of the file name; "extension" of a name that has none.
std::string clv_split_ext(std::string_view path);
// Without the extension of its file name. With one given: only when it is that.
std::string clv_del_file_ext(std::string_view path);
std::string clv_del_cmp_file_ext(std::string_view path, std::string_view extension);
// With exactly that extension at its end, added only when it is not there yet.
std::string clv_add_file_ext(std::string_view path, std::string_view extension);
// The file name has one of these extensions, given with their points.
bool clv_if_ext(std::span<const std::string> extensions, std::string_view path);
