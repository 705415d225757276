/*
 * Reads the program's own path from /proc and goes up two levels, from /opt/bin/prog to /opt, for
 * data files.
 */
#include "platform/data_path.h"

#include <filesystem>

std::string program_path()
{
    std::error_code error;
    return std::filesystem::read_symlink("/proc/self/exe", error);
}

std::string data_path(std::string_view name)
{
    return (std::filesystem::path(program_path()).parent_path().parent_path() / "share/korvane" / name)
        .string();
}
