#pragma once

#include "finalize/finalize_cmd_file.h"
#include "finalize/finalize_job_request.h"
#include "finalize/finalize_journal.h"
#include "finalize/kvn_copy.h"

#include <string>
#include <unordered_map>

// Which files belong to other jobs, for one that is about to write or remove them. Another job, perhaps
// another user's, may have deleted its pages since: then its files are all that there is of them.
//
// One of the same name is in the way only when it came after our job was asked for.
class finalize_others
{
public:
    finalize_others(const finalize_job_request &job, std::string capture_path, const finalize_head &head,
                    const finalize_journal &journal);

    // Other jobs may write there, too: neither into our job's own folders, nor a device.
    bool share(const std::string &file);
    // `unmarked`: so is a file then of which nobody knows whose it is.
    bool have(const std::string &file, bool unmarked);
    bool have_instead(const std::string &file); // of one that our job makes
    bool have_instead(const kvn_copy &page);

private:
    const finalize_job_request &job_;
    const std::string capture_path_;
    const finalize_head &head_;
    const finalize_journal &journal_;
    std::unordered_map<std::string, bool> is_shared_; // directories
};
