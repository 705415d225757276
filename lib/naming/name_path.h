#pragma once

#include <string>
#include <string_view>

// Whether a path may stand in the commands that scripts print for finalize: it holds no double quote or
// control character, which would end it there, no backslash at its end, and no "..", which would leave the
// job's directories. Names are made from bar codes and index fields, so every path is asked.
bool name_path_valid(std::string_view path);
// Where the first of those characters stands, from 1; 0: there is none.
size_t name_path_invalid_at(std::string_view path);

// A value as part of a path or file name: without what disks elsewhere cannot hold. A '/' still makes a
// folder.
constexpr size_t NAME_LONGEST_PART = 200; // bytes between two '/': a number and an ending must fit behind it
std::string name_path_part(std::string_view value);
