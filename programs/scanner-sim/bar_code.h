#pragma once

#include <string>
#include <string_view>

// The bars and gaps of a Code 128 of printable ASCII, each as wide as its digit says, a bar first.
std::string bar_code(std::string_view text);
