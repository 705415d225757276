#include "finalize/finalize_others.h"

#include "finalize/finalize_claim.h"
#include "finalize/finalize_maker.h"
#include "finalize/finalize_path.h"
#include "foundation/clv_path.h"
#include "platform/sync_files.h"

#include <filesystem>
#include <utility>

finalize_others::finalize_others(const finalize_job_request &job, std::string capture_path,
                                 const finalize_head &head, finalize_journal &journal)
    : job_(job),
      capture_path_(std::move(capture_path)),
      command_file_(gen_path({capture_path_, FINALIZE_JOB_FILE})),
      head_(head),
      journal_(journal)
{
}

void finalize_others::go_on() { returned_ = finalize_read_returned(command_file_.c_str()); }

// A file, not a device or a folder, where they may write, too.
bool finalize_others::may_write_to(const std::string &file)
{
    if (!job_.asked)
        return false;
    const std::string directory = directory_of(file);
    const auto [place, is_new] = is_shared_.try_emplace(directory);
    if (is_new)
        place->second = !finalize_path_holds(capture_path_, directory) &&
                        !finalize_path_holds(head_.kvn_tmp_dir, directory);
    std::error_code error;
    const auto type = std::filesystem::status(file, error).type();
    return place->second &&
           (type == std::filesystem::file_type::regular || type == std::filesystem::file_type::not_found);
}

bool finalize_others::is_claimed(const std::string &file) const
{
    return !finalize_claimed_by(file, job_, command_file_).empty();
}

bool finalize_others::have(const std::string &file, bool unmarked)
{
    return !journal_.has_used(file) && (is_claimed(file) || have_made(file, unmarked));
}

bool finalize_others::have_made(const std::string &file, bool unmarked)
{
    if (journal_.has_used(file) || !may_write_to(file))
        return false;
    const finalize_maker maker = finalize_maker_of(file, job_);
    if (maker == MAKER_ANOTHER || maker == MAKER_THIS)
        return maker == MAKER_ANOTHER;
    // Where our own run before has only given a file its name back, it has not come since.
    return (maker == MAKER_NAMED || unmarked) &&
           finalize_request_is_older(job_, file, returned_.contains(file));
}

// Our own run before, when it was killed, may have made the same copy; or another job has, of something that
// several bring along.
bool finalize_others::have(const kvn_copy &page)
{
    const bool may_be_there = journal_.in_doubt() || !journal_.is_own(page.destination);
    return have(page.destination, true) &&
           (have(page.destination, false) || !may_be_there || !page.is_done());
}

// What only changes a file that is no job's own, such as a register, is not in the way of others.
bool finalize_others::leave(const std::string &file, bool in_place)
{
    if (!may_write_to(file) || (in_place && !journal_.is_own(file)))
        return true;
    const finalize_claimed claimed = journal_.claim(file);
    if (claimed == CLAIM_RETURNED)
        returned_.insert(file);
    // What carries no mark may be our own, from a run that was killed.
    const bool may_be_own =
        in_place || claimed == CLAIM_AGAIN || (!journal_.is_own(file) && journal_.in_doubt());
    if (claimed != CLAIM_ANOTHERS && !have(file, !may_be_own))
        return true;
    journal_.release(file);
    return false;
}

std::string finalize_others::who_has(const std::string &file) const
{
    const std::string maker = finalize_claimed_by(file, job_, command_file_);
    return maker.empty() ? finalize_maker_name(file) : maker;
}
