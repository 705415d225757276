#pragma once

#include <string>
#include <vector>

// Returns when everything written to these files is on the disk, and their names with them. Hundreds cost
// much less than one after the other; what other programs write to the disk is not waited for. False, with the
// reason in errno: a disk would not take something.
bool sync_files(const std::vector<std::string> &paths);

std::string directory_of(const std::string &path); // with the "/" at its end
