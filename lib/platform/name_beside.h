#pragma once

#include <string>
#include <string_view>

// The path of a file that goes with another one: for "folder/page", "." and ".tmp" it is "folder/.page.tmp".
// Where the name leaves no room for them, a short one stands in its place, always the same.
std::string name_beside(const std::string &path, std::string_view before, std::string_view after);
