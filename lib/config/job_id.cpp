#include "config/job_id.h"

#include "config/kvn_home.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "platform/descriptor.h"
#include "platform/file_lock.h"
#include "platform/share_with_group.h"

#include <algorithm>
#include <cstring>
#include <ctime>
#include <fcntl.h>
#include <mutex>

// A job id is the time in seconds. Jobs that are made faster than that, by any program that works in the same
// home, get the seconds that follow: the last one lies in a file there.

std::string clv_kvn_create_job_id()
{
    static std::mutex mutex;
    static uint32_t last = 0;
    std::lock_guard guard(mutex);

    const std::string path = gen_path({kvn_get_home(), ".last-job-id"});
    const descriptor file(make_file(path, O_RDWR));
    uint32_t in_file = 0;
    if (file.fd < 0 || !file_lock_wait(file.fd) || pread(file.fd, &in_file, sizeof in_file, 0) < 0)
        clv_error((path + ": " + strerror(errno)).c_str());
    last = std::max({last + 1, in_file + 1, static_cast<uint32_t>(time(nullptr))});
    if (file.fd >= 0 && pwrite(file.fd, &last, sizeof last, 0) != sizeof last)
        clv_error((path + ": " + strerror(errno)).c_str());
    return clv_strdup_printf("%10u", last);
}

std::string clv_kvn_extract_job_id(const char *path_or_name)
{
    const std::string path = path_or_name ? path_or_name : "";
    const std::string name = path.substr(path.find_last_of("/:\\") + 1);
    return name.size() > 2 ? name.substr(0, name.rfind('.')) : "";
}
