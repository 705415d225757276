#pragma once

#include <string>
#include <string_view>

std::string program_path(); // of the running program; empty: the system does not tell

// Where a file of the project's data folder lies, such as data_path("magick/policy.xml"). The folder is found
// from the running program's own place: ../share/korvane beside the folder that holds the program. An
// installation puts it there, and the build folder has a link there.
std::string data_path(std::string_view name);
