#pragma once

#include "finalize/finalize_command.h"

#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

// What a run that was cut off has left beside the files of its job, all of it hidden: documents that had
// stepped aside for new ones (finalize_aside.h), claims (finalize_claim.h), and copies that had not got their
// names yet (finalize_journal.h). The commands tell how each is called: no power failure can take a note of
// it.
class finalize_leftovers
{
public:
    explicit finalize_leftovers(std::string command_file);

    void remove(const finalize_command &finished); // what it has made counts
    // It does not: what was there before has its name back. Later commands come first, since several may have
    // written the same file.
    void put_back(const finalize_command &unfinished, const std::string &job_name);
    void release(const std::string &file);
    bool has_claim(const std::string &file); // any job's

private:
    const std::unordered_set<std::string> &hidden_beside(const std::string &file);
    bool is_there(const std::string &hidden);

    const std::string command_file_, copies_end_;
    // The hidden files of each directory at its first look: thousands are asked for, and few are there.
    std::unordered_map<std::string, std::unordered_set<std::string>> hidden_;
};

// Before somebody decides what becomes of the files that exist: the job can still go on.
void finalize_put_back(const std::string &capture_path);
// The job is not gone on with, and all is as it was before what it has not finished. `keep_as`: where its
// command file goes; empty: it is removed.
void finalize_give_up(const std::string &capture_path, const std::string &keep_as = {});
