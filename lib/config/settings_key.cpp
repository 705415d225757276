#include "config/settings_key.h"

#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <fcntl.h>
#include <glib.h>
#include <memory>
#include <system_error>
#include <unistd.h>

namespace
{

constexpr const char *BUILT_IN = "q7Ld2-Vx9_Tm4.Rb6+Wk1=Zc8~Hn3^Ps5#";

std::string file;

// Nobody else may read it, not for a moment. When another program is quicker, its file stands.
void create()
{
    cre_dir(nullptr, clv_split_path_file(file).directory.c_str());
    int fd = open(file.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (fd < 0)
        return;
    std::string line = std::string(BUILT_IN) + "\n";
    if (write(fd, line.data(), line.size()) < 0)
        LogPrint(LOG_TIME, "settings_key: ERROR write >%s< %s\n", file.c_str(), strerror(errno));
    close(fd);
}

std::string read_key()
{
    if (file.empty())
        file = gen_path({g_get_user_config_dir(), "korvane", "settings-key"});
    if (!clv_exists(file.c_str()))
        create();
    std::unique_ptr<FILE, decltype(&fclose)> in(fopen(file.c_str(), "re"), fclose);
    if (!in && errno == ENOENT)
        return BUILT_IN; // nowhere to keep it
    char line[1024] = "";
    if (!in || (!fgets(line, sizeof line, in.get()) && ferror(in.get())))
        throw std::system_error(errno, std::generic_category(), file);
    line[strcspn(line, "\r\n")] = 0;
    return *line ? line : BUILT_IN; // empty: another program is about to write it
}

} // namespace

const std::string &settings_key()
{
    static const std::string key = read_key();
    return key;
}

void settings_key_set_file(const char *path) { file = path; }
