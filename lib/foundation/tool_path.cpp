/*
 * Picks the program file to start for a tool, and hands back a bare name where the PATH is to
 * decide.
 */
#include "foundation/tool_path.h"

#include "foundation/clv_path.h"
#include "platform/data_path.h"

#include <filesystem>
#include <unistd.h>

std::string tool_path(const std::string &setting, const char *name)
{
    if (!setting.empty()) // a path stays right when the tool is started in another folder
        return setting.find('/') == setting.npos ? setting : std::filesystem::absolute(setting).string();
    const std::string beside = std::filesystem::path(program_path()).replace_filename(name);
    return access(beside.c_str(), X_OK) == 0 ? beside : name;
}

std::string tool_path_of(const std::string &program)
{
    // "kvn-copy.exe" is looked up as "kvn-copy"; a name with a slash skips the lookup.
    const std::string name = clv_del_cmp_file_ext(program, "exe");
    return name.find('/') == name.npos ? tool_path("", name.c_str()) : name;
}
