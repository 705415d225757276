#pragma once

#include <optional>
#include <string>
#include <string_view>

// Bytes as text of letters, digits, '+' and '/', and back.
std::string str_base8_to_base64(std::string_view bytes);
std::optional<std::string> str_base64_to_base8(std::string_view text); // nothing: another character in it
