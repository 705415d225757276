/*
 * Adds our folder to ImageMagick's search path in the environment, after folders already set
 * there, and does nothing if it is already listed.
 */
#include "image/magick_limits.h"

#include "platform/data_path.h"

#include <cstdlib>

void magick_limits()
{
    constexpr const char *VARIABLE = "MAGICK_CONFIGURE_PATH";
    const std::string ours = data_path("magick");
    const char *set = getenv(VARIABLE);
    std::string folders = set ? set : "";
    if (folders.find(ours) != std::string::npos) // by the program that started this one
        return;
    folders += (folders.empty() ? "" : ":") + ours;
    setenv(VARIABLE, folders.c_str(), 1);
}
