#pragma once

#include <string>
#include <vector>

// Returns when everything written to these files is on the disk, and their names with them. Hundreds cost
// little more than one: a disk that is ours is synced as a whole. So it is for a path that is not there,
// since nobody knows what was written in its place. False, with the reason in errno: a disk would not take
// something.
bool sync_files(const std::vector<std::string> &paths);
