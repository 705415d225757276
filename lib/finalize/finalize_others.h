#pragma once

#include "finalize/finalize_cmd_file.h"
#include "finalize/finalize_job_request.h"
#include "finalize/finalize_journal.h"
#include "finalize/kvn_copy.h"

#include <set>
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
                    finalize_journal &journal);

    void go_on(); // behind an earlier run of this job

    // `unmarked`: so is a file then of which nobody knows whose it is.
    bool have(const std::string &file, bool unmarked);
    bool have(const kvn_copy &page); // its destination
    // The same for one that our job has finished, where nobody is just making it.
    bool have_made(const std::string &file, bool unmarked);
    // The file to our job, before a program makes it or changes it in place: then none takes the name
    // meanwhile. False: it is another's.
    bool leave(const std::string &file, bool in_place);
    std::string who_has(const std::string &file) const; // the job's name; empty: unknown

private:
    bool may_write_to(const std::string &file);
    bool is_claimed(const std::string &file) const;

    const finalize_job_request &job_;
    const std::string capture_path_, command_file_;
    const finalize_head &head_;
    finalize_journal &journal_;
    std::unordered_map<std::string, bool> is_shared_; // directories
    std::set<std::string> returned_;                  // see finalize_note_returned
};
