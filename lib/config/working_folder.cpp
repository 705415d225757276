#include "config/working_folder.h"

#include "config/kvn_env.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"

#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <glib.h>
#include <unistd.h>

namespace
{

void remove_leftovers(const std::string &directory, const std::string &prefix)
{
    for (const std::string &name : dir_list(directory.c_str()))
        if (name.starts_with(prefix))
            if (const int owner = atoi(name.c_str() + prefix.size());
                owner > 0 && kill(owner, 0) != 0 && errno == ESRCH)
                del_dir(gen_path({directory, name}).c_str());
}

} // namespace

working_folder::working_folder(const std::string &name)
{
    const std::string &directory = KVN_ENV.path_drx_tmp;
    // Of this machine: others see nothing of its programs.
    const std::string prefix = name + '-' + g_get_host_name() + '-';
    remove_leftovers(directory, prefix);
    std::string path = gen_path({directory, prefix + std::to_string(getpid()) + "-XXXXXX"});
    if (mkdtemp(path.data()))
        path_ = path;
    else
        LogPrint(LOG_TIME, "working_folder: ERROR create >%s<: %s\n", path.c_str(), strerror(errno));
}

working_folder::~working_folder()
{
    if (!path_.empty())
        del_dir(path_.c_str());
}
