#pragma once

#include <string>
#include <string_view>
#include <vector>

// Whether a path may stand in the commands that scripts print for finalize: it holds no double quote or
// control character, which would end it there, no backslash at its end, and no "..", which would leave the
// job's directories. Names are made from bar codes and index fields, so every path is asked.
bool name_path_valid(std::string_view path);
// Where the first of those characters stands, from 1; 0: there is none.
size_t name_path_invalid_at(std::string_view path);

// A value as part of a path or file name: without what disks elsewhere cannot hold. A '/' still makes a
// folder. A longer part is cut, and ends with a checksum then.
constexpr size_t NAME_LONGEST_PART = 200; // bytes between two '/': a number and an ending must fit behind it
std::string name_path_part(std::string_view value);

// Where a value stands in a path that has been put together, in bytes.
struct name_path_value {
    size_t begin, end;
};
// Values that each have room may be too long together. The longest ones give way: what else stands in a name,
// such as its number, stays, and no two names become the same. `ending`: bytes that will follow.
void name_path_shorten(std::string &path, const std::vector<name_path_value> &values, size_t ending);

// A folder's or file's name as every disk takes it, also where a point at the end or "aux" has a meaning of
// its own. The ending of a file may still follow.
std::string name_path_everywhere(std::string_view name, bool is_file);
