#pragma once

#include "finalize/finalize_command.h"
#include "finalize/finalize_job_request.h"

#include <set>
#include <string>
#include <vector>

// What a job has not finished lies in a hidden folder of its own, beside the files that it will be:
//
//   <name>              a copy or a text (finalize_journal.h)
//   <at>/<name>         what the program of the command at that position makes (finalize_new_files.h)
//   <at>.before/<name>  what a program that changes this file in place has found; a folder: nothing
//
// So a finished name never holds half a file. These folders go when the run ends. After a kill, a list of
// them beside the job's request tells where they are, also once somebody has deleted the job. Only what was
// changed in place is put back.
class finalize_hidden
{
public:
    finalize_hidden(const std::string &command_file, const std::string &job_id);
    ~finalize_hidden() { close(); }
    finalize_hidden(const finalize_hidden &) = delete;
    finalize_hidden &operator=(const finalize_hidden &) = delete;

    std::string place_of(const std::string &file, const std::string &below = {}) const;
    bool open(const std::string &file, const std::string &below = {}); // makes the folders of the place
    bool sync_list();                                                  // see finalize_in_place
    void close();                                                      // once nothing is on its way there

private:
    std::string folder_of(const std::string &file) const;

    const std::string name_, list_;
    std::set<std::string> open_; // folders
    bool is_list_synced_ = true;
};

// The files that a program changes where they are, as long as it may fail: as they were before.
class finalize_in_place
{
public:
    // `job` may go on when all this ends.
    finalize_in_place(finalize_hidden &hidden, const finalize_command &command,
                      const finalize_job_request &job);
    bool keep() const;
    void put_back() const;
    void forget() const;

private:
    finalize_hidden &hidden_;
    const std::vector<std::string> files_;
    const std::string below_;
    const finalize_job_request &job_;
};

// After a kill: nothing half is left, and the job can still go on. False: a program of that run does not end.
bool finalize_put_back(const std::string &job_id, const std::string &capture_path);
// It is not gone on with. `keep_as`: where its command file goes; empty: it is removed.
void finalize_give_up(const std::string &job_id, const std::string &capture_path,
                      const std::string &keep_as = {});
