#include "foundation/os_info.h"

#include "foundation/log.h"

#include <cerrno>
#include <cstring>
#include <glib.h>
#include <memory>
#include <sys/statvfs.h>
#include <sys/utsname.h>
#include <unistd.h>

static std::string describe()
{
    std::unique_ptr<char, decltype(&g_free)> name(g_get_os_info(G_OS_INFO_KEY_PRETTY_NAME), g_free);
    utsname kernel;
    uname(&kernel);
    return std::string(name ? name.get() : "Linux") + ", " + kernel.sysname + " " + kernel.release + ", " +
           kernel.machine;
}

const std::string &get_os_string()
{
    static const std::string text = describe();
    return text;
}

void print_free_disk_space(const char *module, const char *path)
{
    struct statvfs disk;
    if (statvfs(path, &disk) != 0)
        LogPrint(LOG_TIME, "%s: no disk info for >%s<: %s\n", module, path, strerror(errno));
    else
        LogPrint(LOG_TIME, "%s: >%s< has %.1f of %.1f GB free\n", module, path,
                 1e-9 * static_cast<double>(disk.f_bavail) * static_cast<double>(disk.f_frsize),
                 1e-9 * static_cast<double>(disk.f_blocks) * static_cast<double>(disk.f_frsize));
}

bool IsUserAdmin() { return geteuid() == 0; }
