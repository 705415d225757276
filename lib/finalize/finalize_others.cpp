#include "finalize/finalize_others.h"

#include "finalize/finalize_maker.h"
#include "finalize/finalize_path.h"
#include "platform/sync_files.h"

#include <filesystem>
#include <utility>

finalize_others::finalize_others(const finalize_job_request &job, std::string capture_path,
                                 const finalize_head &head, const finalize_journal &journal)
    : job_(job), capture_path_(std::move(capture_path)), head_(head), journal_(journal)
{
}

bool finalize_others::share(const std::string &file)
{
    const std::string directory = directory_of(file);
    const auto [place, is_new] = is_shared_.try_emplace(directory);
    if (is_new)
        place->second = !finalize_path_holds(capture_path_, directory) &&
                        !finalize_path_holds(head_.kvn_tmp_dir, directory);
    std::error_code error;
    const auto type = std::filesystem::status(file, error).type();
    return place->second &&
           (type == std::filesystem::file_type::regular || type == std::filesystem::file_type::directory ||
            type == std::filesystem::file_type::not_found);
}

bool finalize_others::have(const std::string &file, bool unmarked)
{
    if (!job_.asked || journal_.has_used(file) || !share(file))
        return false;
    const finalize_maker maker = finalize_maker_of(file, job_);
    if (maker == MAKER_ANOTHER || maker == MAKER_THIS)
        return maker == MAKER_ANOTHER;
    return (maker == MAKER_NAMED || unmarked) && finalize_request_is_older(job_, file);
}

// Without a mark it may be what our own run before has made, which was killed.
bool finalize_others::have_instead(const std::string &file)
{
    return have(file, journal_.is_own(file) || !journal_.in_doubt());
}

// Or another job has made the same copy, of something that several bring along.
bool finalize_others::have_instead(const kvn_copy &page)
{
    const bool may_be_there = journal_.in_doubt() || !journal_.is_own(page.destination);
    return have(page.destination, true) &&
           (have(page.destination, false) || !may_be_there || !page.is_done());
}
