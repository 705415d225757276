#pragma once

#include <optional>
#include <string>

// What users' scripts read from the result of a dialog that they have opened: "name=value" pairs joined by
// '&'. Names are compared without regard to case. From any thread.

std::optional<std::string> DialogRetGetStr(const char *result, const char *key); // nothing: no such name
int DialogRetGetInt(const char *result, const char *key);                        // 0: none, or no number
