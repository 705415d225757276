#include "foundation/os_info.h"

#include <fstream>
#include <sys/utsname.h>

std::string get_os_string()
{
    std::string name = "Linux";
    std::ifstream release("/etc/os-release");
    for (std::string line; std::getline(release, line);)
        if (line.starts_with("PRETTY_NAME=")) {
            name = line.substr(12);
            if (name.size() > 1 && name.front() == '"')
                name = name.substr(1, name.size() - 2);
        }
    utsname system;
    if (uname(&system) == 0)
        name += std::string(", ") + system.sysname + " " + system.release + ", " + system.machine;
    return name;
}

void print_os(FILE *stream)
{
    fprintf(stream, "\n%s\n\n", get_os_string().c_str());
}
