#include "platform/data_path.h"

#include <filesystem>

std::string data_path(std::string_view name)
{
    std::error_code error;
    const auto program = std::filesystem::read_symlink("/proc/self/exe", error);
    return (program.parent_path().parent_path() / "share/korvane" / name).string();
}
