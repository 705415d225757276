#include "config/working_folder.h"

#include "config/kvn_env.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"

#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <glib.h>
#include <sstream>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace
{

constexpr std::string_view UNIQUE = "-XXXXXX"; // at the end of each name
constexpr char NOBODY[] = "0";                 // in place of the holder

// Of this machine: others see nothing of its programs.
std::string prefix_of(const std::string &name) { return name + '-' + g_get_host_name() + '-'; }

// "4711.90210": its number and when it began. After a power failure the numbers are soon in use again.
std::string holder(pid_t process)
{
    constexpr int STATE = 3, START = 22; // fields; the name before them may hold blanks
    std::ifstream file("/proc/" + std::to_string(process) + "/stat");
    std::string line, start;
    std::getline(file, line);
    std::istringstream fields(line.substr(line.rfind(')') + 1));
    for (int field = STATE; field <= START; ++field)
        fields >> start;
    return std::to_string(process) + '.' + start;
}

// `name`: what follows the prefix.
bool is_left(const std::string &name)
{
    if (name.size() <= UNIQUE.size())
        return false;
    const std::string its_holder = name.substr(0, name.size() - UNIQUE.size());
    if (its_holder.find_first_not_of("0123456789.") != its_holder.npos) // another machine's
        return false;
    const pid_t process = atoi(its_holder.c_str());
    if (its_holder == NOBODY || (process > 0 && kill(process, 0) != 0 && errno == ESRCH))
        return true;
    return its_holder.find('.') != its_holder.npos && its_holder != holder(process);
}

bool is_ours(const std::string &path)
{
    struct stat found;
    return lstat(path.c_str(), &found) == 0 && S_ISDIR(found.st_mode) && found.st_uid == geteuid();
}

std::string make_folder(const std::string &name)
{
    std::string path =
        gen_path({KVN_ENV.path_drx_tmp, prefix_of(name) + holder(getpid()) + std::string(UNIQUE)});
    if (mkdtemp(path.data()))
        return path;
    LogPrint(LOG_TIME, "working_folder: ERROR create >%s<: %s\n", path.c_str(), strerror(errno));
    return "";
}

} // namespace

working_folder::working_folder(const std::string &name)
{
    take_over(name); // and removes it
    path_ = make_folder(name);
}

working_folder::working_folder(working_folder &&other) noexcept : path_(std::exchange(other.path_, {})) {}

working_folder::~working_folder()
{
    if (!path_.empty())
        del_dir(path_.c_str());
}

void working_folder::leave()
{
    const std::string path = std::exchange(path_, {}), own = holder(getpid());
    if (path.empty())
        return;
    const size_t unique = path.size() - UNIQUE.size();
    rename(path.c_str(), (path.substr(0, unique - own.size()) + NOBODY + path.substr(unique)).c_str());
}

working_folder working_folder::of_path(std::string path)
{
    working_folder folder;
    folder.path_ = std::move(path);
    return folder;
}

working_folder working_folder::keep(const std::string &name) { return of_path(make_folder(name)); }

std::vector<working_folder> working_folder::take_over(const std::string &name)
{
    const std::string directory = KVN_ENV.path_drx_tmp, prefix = prefix_of(name);
    std::vector<working_folder> taken;
    for (const std::string &each : dir_list(directory.c_str())) {
        const std::string left = gen_path({directory, each});
        if (!each.starts_with(prefix) || !is_left(each.substr(prefix.size())) || !is_ours(left))
            continue;
        const std::string own =
            gen_path({directory, prefix + holder(getpid()) + each.substr(each.size() - UNIQUE.size())});
        if (rename(left.c_str(), own.c_str()) == 0) // of several who want it, one succeeds
            taken.push_back(of_path(own));
    }
    return taken;
}
