#include "foundation/clv_lock.h"

#include "foundation/clv_file.h"
#include "foundation/log.h"
#include "platform/name_beside.h"

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <ctime>
#include <glib.h>
#include <unistd.h>
#include <utility>

namespace
{

// For a person who wonders who keeps a file busy. Nothing reads it, so a failure is passed over.
void write_control_file(const std::string &path, const std::string &lock_file, lock_mode mode)
{
    unlink(path.c_str()); // a crashed program's, or a link into a file of ours
    FILE *out = fopen(path.c_str(), "wxe");
    if (!out)
        return;
    fprintf(out, "host = \"%s\"\nuser = \"%s\"\nfile = \"%s\"\nmode = 0x%08x\ntime = %lld\n",
            g_get_host_name(), g_get_user_name(), lock_file.c_str(), static_cast<unsigned>(mode),
            static_cast<long long>(time(nullptr)));
    fclose(out);
}

} // namespace

// Who tries again and again fills no log.
clv_lock_error clv_lock::failed(const char *file, clv_lock_error error)
{
    if (std::exchange(last_error_, error) != error)
        LogPrint(LOG_TIME, "clv_lock_file: ERROR %d >%s< %s\n", error, file, strerror(errno));
    return error;
}

clv_lock_error clv_lock::take(const char *file, lock_mode mode)
{
    if (locked_)
        return LOCK_ERR_NONE;
    if (!clv_exists(file))
        return failed(file ? file : "", LOCK_ERR_NO_FILE);
    if (!(clv_access(file) & CLV_READ))
        return failed(file, LOCK_ERR_NO_READ);

    std::string lock_file = name_beside(file, "", "-lock");
    if (mode == LOCK_MODE_NONE && !clv_exists(lock_file.c_str())) {
        locked_ = true;
        return LOCK_ERR_NONE;
    }
    switch (lock_.take(lock_file)) {
    case file_lock::LOCKED: break;
    case file_lock::HELD_BY_ANOTHER: return failed(file, LOCK_ERR_LOCKED);
    case file_lock::NO_LOCKS: // disk_trouble says so
    case file_lock::CANNOT_OPEN: return failed(file, LOCK_ERR_OPEN_LOCK_FILE);
    case file_lock::CANNOT_CREATE: return failed(file, LOCK_ERR_CREATE_LOCK_FILE);
    }
    locked_ = true;
    control_ = name_beside(lock_file, "", "-ctrl");
    write_control_file(control_, lock_file, mode);
    return LOCK_ERR_NONE;
}

void clv_lock::release()
{
    // The control file goes first: once the lock is free, the name belongs to the next holder.
    if (lock_.held())
        unlink(control_.c_str());
    lock_.release();
    locked_ = false;
}
