#pragma once

#include "platform/data_path.h"

#include <filesystem>
#include <string>

// One of the programs that were built together with this test; without a name the folder that they lie in.
inline std::string bin_path(const std::string &program = "")
{
    return std::filesystem::path(program_path()).parent_path().parent_path() / "bin" / program;
}
