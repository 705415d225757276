#include "finalize/finalize_removal.h"

#include "config/kvn_env.h"
#include "finalize/finalize_marks.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"
#include "platform/run_work.h"

#include <cerrno>
#include <cstring>
#include <glib.h>
#include <system_error>
#include <unistd.h>

namespace
{

constexpr char REMOVED[] = ".removed"; // the ending of what is to go

} // namespace

void finalize_removal::start()
{
    try {
        thread_ = std::jthread([this, parent = KVN_ENV.path_drx_tmp](const std::stop_token &stop) {
            run_work([&] { run(parent, stop); });
        });
    } catch (const std::system_error &error) {
        LogPrint(LOG_TIME, "finalize_removal: ERROR no thread: %s\n", error.what());
    }
}

void finalize_removal::remove(const std::string &job_id)
{
    // No job's own name begins with a dot; and one that is removed again may find its last directory there.
    const std::string now = std::to_string(g_get_real_time());
    const std::string removed = gen_path({KVN_ENV.path_drx_tmp, "." + job_id + "-" + now + REMOVED});
    if (rename(gen_path({KVN_ENV.path_drx_tmp, job_id}).c_str(), removed.c_str()) != 0) {
        if (errno != ENOENT)
            LogPrint(LOG_TIME, "finalize_removal: ERROR >%s< %s\n", removed.c_str(), strerror(errno));
        return;
    }
    {
        std::lock_guard lock(mutex_);
        has_work_ = true;
    }
    changed_.notify_one();
}

void finalize_removal::run(const std::string &parent, const std::stop_token &stop)
{
    finalize_marks_tidy();
    std::unique_lock lock(mutex_);
    while (changed_.wait(lock, stop, [this] { return has_work_; })) {
        has_work_ = false;
        lock.unlock();
        for (const std::string &name : dir_list(parent.c_str(), REMOVED)) {
            const std::string directory = gen_path({parent, name});
            for (const std::string &file : dir_list_rec(directory.c_str())) {
                if (stop.stop_requested())
                    return;
                unlink(gen_path({directory, file}).c_str());
            }
            del_dir(directory.c_str());
        }
        lock.lock();
    }
}
