/*
 * Judges directories by where their paths lead, not by how they are written: real_path follows
 * links first, and finalize_path_holds then compares what is left. Both checks rest on that
 * comparison, and the one for emptying a directory first makes the one for writing to it.
 */
#include "finalize/finalize_path.h"

#include "finalize/finalize_err.h"
#include "foundation/log.h"
#include "naming/name_path.h"

#include <algorithm>
#include <filesystem>
#include <glib.h>

namespace
{

// Links followed as far as the path exists, and no separator at its end.
std::filesystem::path real_path(const std::string &path)
{
    std::error_code error;
    std::filesystem::path real =
        std::filesystem::weakly_canonical(std::filesystem::absolute(path, error), error);
    if (error)
        real = std::filesystem::path(path).lexically_normal();
    // A separator at the end would count as an empty last component, and "/a/b/" would not hold
    // "/a/b/c".
    return real.has_filename() ? real : real.parent_path();
}

} // namespace

bool finalize_path_holds(const std::string &directory, const std::string &path)
{
    const std::filesystem::path outer = real_path(directory), inner = real_path(path);
    // Whole components are compared: "/a/b" holds "/a/b/c" and itself, but not "/a/bc".
    return std::ranges::mismatch(outer, inner).in1 == outer.end();
}

int finalize_check_finalize_path(const char *path)
{
    int error = 0;
    if (!path || *path != '/' || name_path_invalid_at(path) || real_path(path) == "/")
        error = FINALIZE_ERR_PATH;
    else if (finalize_path_holds(path, g_get_home_dir()))
        error = FINALIZE_ERR_SYSTEM_PATH;
    if (error)
        LogPrint(LOG_TIME, "finalize_check_finalize_path: invalid path >%s<\n", path ? path : "");
    return error;
}

int finalize_check_empty_path(const std::string &path, const std::string &capture_path)
{
    if (int error = finalize_check_finalize_path(path.c_str()))
        return error;
    // Asked both ways, since emptying a directory above the pages would take them along.
    const bool apart = !finalize_path_holds(path, capture_path) && !finalize_path_holds(capture_path, path);
    return apart ? 0 : FINALIZE_ERR_PATH;
}

bool finalize_path_too_long(const std::string &path)
{
    constexpr long LONGEST = 259; // characters
    return g_utf8_strlen(path.c_str(), -1) > LONGEST;
}
