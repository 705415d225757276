/*
 * Settles whose a request is and whether a program of that account is at work. The first is read
 * from two sources, the user named in the request and the uid that owns the file; the second from
 * a lock file per account, which counts as work while somebody else holds it. finalize_is_left and
 * finalize_find_left join the two answers to find running or paused jobs whose account has no
 * program left.
 */
#include "finalize/finalize_account.h"

#include "config/kvn_env.h"
#include "finalize/finalize_job_request.h"
#include "finalize/finalize_marker.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "platform/new_file_status.h"

#include <algorithm>
#include <array>
#include <glib.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

// Gives the uid as digits when the user database has no entry for it or the entry does not fit
// into the 4096 bytes, so the result is never empty.
static std::string name_of(uid_t user)
{
    std::array<char, 4096> room;
    passwd entry, *found = nullptr;
    return getpwuid_r(user, &entry, room.data(), room.size(), &found) == 0 && found ? found->pw_name
                                                                                    : std::to_string(user);
}

std::string finalize_account_of(const std::string &request_file)
{
    struct stat its;
    if (stat(request_file.c_str(), &its) != 0)
        return {};
    const std::string us = g_get_user_name(), named = finalize_request_user(request_file);
    // Another's name is believed without a look at the owner: it can only take a job away from us,
    // not make us run one.
    if (!named.empty() && named != us)
        return named;
    if (its.st_uid == geteuid())
        return us;
    // Some network disks show all files as one user's: there only the name tells.
    const auto our_next = new_file_status(clv_split_path_file(request_file).directory);
    // A file that names us under another uid is ours only if new_file_status reports that same uid
    // for this directory. Otherwise the owner decides, whatever name the request holds.
    return !named.empty() && our_next && our_next->st_uid == its.st_uid ? us : name_of(its.st_uid);
}

bool finalize_is_ours(const std::string &request_file)
{
    // Thousands may lie there: where the disk knows our files by their owner, most need not be read.
    struct stat its, lock;
    // Our queue lock serves as the sample: if it bears our uid, a request with another uid cannot
    // be ours. If the lock is missing or shows another uid, the request has to be read.
    if (stat(request_file.c_str(), &its) == 0 && its.st_uid != geteuid() &&
        stat(finalize_queue_lock(g_get_user_name()).c_str(), &lock) == 0 && lock.st_uid == geteuid())
        return false;
    return finalize_account_of(request_file) == g_get_user_name();
}

std::string finalize_queue_lock(const std::string &account)
{
    std::string name = "queue-lock-" + account;
    // A slash in the account name would point into another directory: `a/b` gives
    // `queue-lock-a-b`.
    std::ranges::replace(name, '/', '-');
    return gen_path({KVN_ENV.path_drx_finalize, name});
}

bool finalize_works(const std::string &account)
{
    const std::string lock = finalize_queue_lock(account);
    // Only HELD_BY_ANOTHER counts as work. A lock file that is missing, free or cannot be taken
    // gives false.
    return clv_exists(lock.c_str()) && file_lock().take(lock) == file_lock::HELD_BY_ANOTHER;
}

// The lock is tried last, and only for an active job of another account. On true, `turn` holds
// that account's queue lock, and the caller has to keep it for as long as he relies on the answer.
bool finalize_is_left(const std::string &job_id, file_lock &turn)
{
    if (!finalize_active(job_id))
        return false;
    const std::string account = finalize_account_of(finalize_request_file(job_id));
    return !account.empty() && account != g_get_user_name() &&
           turn.take(finalize_queue_lock(account)) == file_lock::LOCKED;
}

bool finalize_is_left(const std::string &job_id)
{
    // This lock ends with the call, so the answer holds for the moment only. Whoever acts on it
    // needs the form with `turn`.
    file_lock turn;
    return finalize_is_left(job_id, turn);
}

void finalize_find_left(std::map<std::string, finalize_status> &jobs)
{
    // We ourselves and the unknown account are entered as working, so their jobs keep their
    // status.
    std::map<std::string, bool> works = {{g_get_user_name(), true}, {"", true}}; // by account
    for (auto &[job_id, status] : jobs)
        if (status == FINALIZE_STATUS_RUNNING || status == FINALIZE_STATUS_PAUSE) {
            // Each account's lock is tried once: 500 running jobs of one colleague cost 500 looks
            // at requests but a single try of his lock.
            const auto [its, is_new] = works.try_emplace(finalize_account_of(finalize_request_file(job_id)));
            if (is_new)
                its->second = finalize_works(its->first);
            if (!its->second)
                status = FINALIZE_STATUS_WAIT;
        }
}
