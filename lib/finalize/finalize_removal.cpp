/*
 * Takes a job's work directory out of the way by renaming it, and deletes the contents on a
 * background worker. The ending of the new name is the sole record of what is still to go: a pass
 * goes through the directories that have it, so a later pass completes one that was cut short.
 * start() makes such a pass for what earlier runs have left.
 */
#include "finalize/finalize_removal.h"

#include "config/kvn_env.h"
#include "finalize/finalize_marks.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"

#include <cerrno>
#include <cstring>
#include <glib.h>
#include <unistd.h>

namespace
{

constexpr char REMOVED[] = ".removed"; // the ending of what is to go

void delete_removed(const std::string &parent, const std::stop_token &stop)
{
    for (const std::string &name : dir_list(parent.c_str(), REMOVED)) {
        const std::string directory = gen_path({parent, name});
        for (const std::string &file : dir_list_rec(directory.c_str())) {
            // Asked before each file, so that a stop need not wait for a directory with thousands
            // of them.
            if (stop.stop_requested())
                return;
            unlink(gen_path({directory, file}).c_str());
        }
        del_dir(directory.c_str());
    }
}

} // namespace

void finalize_removal::start()
{
    background_.run(
        [parent = KVN_ENV.path_drx_tmp](const std::stop_token &stop) {
            finalize_marks_tidy();
            delete_removed(parent, stop);
        },
        [] {});
}

void finalize_removal::remove(const std::string &job_id)
{
    // No job's own name begins with a dot; and one that is removed again may find its last directory there.
    const std::string now = std::to_string(g_get_real_time());
    const std::string removed = gen_path({KVN_ENV.path_drx_tmp, "." + job_id + "-" + now + REMOVED});
    // Both names are in one directory, so nothing is copied. ENOENT means that the job has no work
    // directory, which is no error.
    if (rename(gen_path({KVN_ENV.path_drx_tmp, job_id}).c_str(), removed.c_str()) != 0) {
        if (errno != ENOENT)
            LogPrint(LOG_TIME, "finalize_removal: ERROR >%s< %s\n", removed.c_str(), strerror(errno));
        return;
    }
    background_.run(
        [parent = KVN_ENV.path_drx_tmp](const std::stop_token &stop) { delete_removed(parent, stop); },
        [] {});
}
