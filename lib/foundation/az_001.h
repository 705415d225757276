#pragma once

#include <string>
#include <string_view>

// Makes a settings value unreadable at a glance: two characters for each of its bytes, none of which needs
// escaping in a settings line. This keeps no secret from anybody who has the key.
std::string az_001_encrypt(std::string_view key, std::string_view value);
std::string az_001_decrypt(std::string_view key, std::string_view text);
