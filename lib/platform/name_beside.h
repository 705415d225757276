#pragma once

#include <string>
#include <string_view>

// The path of a file that goes with another one: for "folder/page", "." and ".tmp" it is "folder/.page.tmp".
// Where the name leaves no room for them, a short one stands in its place, always the same.
std::string name_beside(const std::string &path, std::string_view before, std::string_view after);

// A short text for a path of this computer, always the same, and another one for the same path on others: they
// may share a disk.
std::string name_of_place(const std::string &path);
