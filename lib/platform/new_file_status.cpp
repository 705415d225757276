/*
 * Makes a file in the folder, unlinks it at once and reads its status through the descriptor still
 * open.
 */
#include "platform/new_file_status.h"

#include "platform/descriptor.h"

#include <cstdlib>

std::optional<struct stat> new_file_status(const std::string &folder)
{
    std::string name = folder + "/.korvane-XXXXXX";
    const descriptor file(mkstemp(name.data()));
    struct stat status;
    if (file.fd < 0 || unlink(name.c_str()) != 0 || fstat(file.fd, &status) != 0)
        return {};
    return status;
}
