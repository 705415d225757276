#pragma once

#include <string_view>

// Whether a path may stand in the commands that scripts print for finalize: it holds no double quote or
// control character, which would end it there, no backslash at its end, and no "..", which would leave the
// job's directories. Names are made from bar codes and index fields, so every path is asked.
bool name_path_valid(std::string_view path);
