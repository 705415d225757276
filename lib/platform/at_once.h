#pragma once

#include <cstddef>
#include <functional>

// Calls `work` for every number below `count`, some at once, and returns when all are done. For what waits
// for a disk, which answers many almost as fast as one, and for what several processors can share. An
// exception from `work` comes out here, once nothing runs any more.
void at_once(size_t count, const std::function<void(size_t)> &work);
