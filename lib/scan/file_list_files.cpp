/*
 * Moves, copies and removes the files of one page list together. Rename and backup both end in
 * transfer(), which settles a journal at the target name, then holds the source open as a
 * list_file, so that its journal is applied and its lock kept until the files have moved. The
 * trace goes before the list and is undone when the list fails to follow. Unlinking opens the list
 * in the same way first.
 */
#include "scan/file_list_files.h"

#include "foundation/clv_file.h"
#include "foundation/clv_lock.h"
#include "foundation/log.h"
#include "platform/stop.h"
#include "scan/file_list_journal.h"

#include <ctime>
#include <sys/stat.h>

namespace
{

// A journal can only wait here for the list of this name. It belongs into it, or to nobody.
bool settle_journal(const char *path)
{
    list_file list(path);
    // Without a journal whole() is true even for a list that does not exist, so the unlink is
    // reached only for a journal whose list cannot be opened. An open list that could not take its
    // journal gives false.
    return list.whole() || (!list.is_open() && clv_unlink(clv_log_file_journal(path).c_str()) == 0);
}

int copy_file(const char *from, const char *to) { return clv_copy_file(from, to); }

int transfer(const char *name, const char *from, const char *to, bool copy, bool with_trace)
{
    if (!from || !to) {
        LogPrint(LOG_TIME, "%s ERROR: no %s name\n", name, from ? "new" : "old");
        return 1;
    }
    if (!settle_journal(to))
        return 1;
    auto act = copy ? copy_file : clv_rename;
    const std::string trace = clv_log_file_trace(from), new_trace = clv_log_file_trace(to);
    list_file list(from); // keeps others out
    if (!list.whole() || (with_trace && act(trace.c_str(), new_trace.c_str()) != 0)) {
        LogPrint(LOG_TIME, "%s ERROR: %s to %s\n", name, trace.c_str(), new_trace.c_str());
        return 1;
    }
    if (act(from, to) == 0)
        return 0;
    LogPrint(LOG_TIME, "%s ERROR: %s to %s\n", name, from, to);
    // A copy left the old trace in place, so the new one just goes; a renamed trace has to get its
    // old name back.
    if (with_trace)
        copy ? clv_unlink(new_trace.c_str()) : clv_rename(new_trace.c_str(), trace.c_str());
    return 1;
}

} // namespace

int file_list_exist(const char *path)
{
    struct stat status;
    return path && stat(path, &status) == 0 && S_ISREG(status.st_mode);
}

int file_list_read_write(const char *path)
{
    struct stat status;
    return path && stat(path, &status) == 0 && (status.st_mode & (S_IRUSR | S_IWUSR));
}

int file_list_rename(const char *from, const char *to)
{
    return transfer("file_list_rename", from, to, false, true);
}

int file_list_backup(const char *path, bool copy)
{
    if (!clv_exists(path))
        return 0;
    time_t now = time(nullptr);
    tm day;
    char text[32];
    strftime(text, sizeof text, "%Y-%m-%d-%H-%M-%S", localtime_r(&now, &day));
    std::string backup = std::string(path) + "-" + text + "-bak";
    // transfer() counts a trace that fails to move as a failure, so it is asked for only when it
    // exists.
    return transfer("file_list_backup", path, backup.c_str(), copy,
                    clv_exists(clv_log_file_trace(path).c_str()));
}

int file_list_unlink(const char *path)
{
    if (!path)
        return 1;
    list_file list(path); // a change that is under way comes to its end
    // The journal goes first: without its list it would wait for the next one of that name.
    return clv_unlink(clv_log_file_journal(path).c_str()) == 0 && clv_unlink(path) == 0 &&
                   clv_unlink(clv_log_file_trace(path).c_str()) == 0
               ? 0
               : 1;
}

bool file_list_hold(const std::string &path, clv_lock &lock, const std::stop_token &stop)
{
    constexpr std::chrono::milliseconds PAUSE{5};
    // Asks again after each pause, so that a stop is noticed between two attempts.
    while (lock.take(path.c_str(), LOCK_MODE_WRITE) == LOCK_ERR_LOCKED)
        if (stop_wait(stop, PAUSE))
            return false;
    return true;
}
