#pragma once

#include "bin_path.h"
#include "platform/process.h"

#include <filesystem>
#include <string>

// A program as a command of finalize finds it: ours, else one on the PATH.
inline std::string installed_program(const std::string &name)
{
    std::string ours = bin_path(name);
    return std::filesystem::exists(ours) ? ours : name;
}

inline bool is_installed(const char *name)
{
    return process_run({installed_program(name), "--version"}, {"", "/dev/null"}).end !=
           process_end::not_started;
}
