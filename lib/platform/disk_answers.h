#pragma once

#include <chrono>
#include <stop_token>
#include <string>

// False: whoever touches this path now would have to wait, mostly for a server that is off. Looks at it for
// that long; as long as the look has not come back, the next one is answered by it, and need not wait again.
bool disk_answers(const std::string &path, std::chrono::milliseconds time = std::chrono::seconds(1),
                  const std::stop_token &stop = {});
