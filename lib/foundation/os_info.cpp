/*
 * Describes the running system from GLib's release data and the kernel's uname.
 */
#include "foundation/os_info.h"

#include <cstring>
#include <glib.h>
#include <memory>
#include <sys/utsname.h>

static std::string describe()
{
    // Null when the system gives no such name; "Linux" then stands in.
    std::unique_ptr<char, decltype(&g_free)> name(g_get_os_info(G_OS_INFO_KEY_PRETTY_NAME), g_free);
    utsname kernel;
    uname(&kernel);
    return std::string(name ? name.get() : "Linux") + ", " + kernel.sysname + " " + kernel.release + ", " +
           kernel.machine;
}

const std::string &get_os_string()
{
    // Built on the first call and kept until the process ends.
    static const std::string text = describe();
    return text;
}
