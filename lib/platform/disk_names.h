#pragma once

#include <string>

// What a disk makes of names, tried out where the files are to lie: in the last folder of the path that is
// there. No system tells it: a network may lead to any other one. Where nothing can be tried, the names are
// taken.
bool disk_takes(const std::string &folder, const std::string &name);
bool disk_minds_case(const std::string &folder); // "Deed" and "deed" are two files
