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
// So a finished name never holds half a file, and whatever a kill leaves goes with the folder. Only what was
// changed in place is put back.
class finalize_hidden
{
public:
    explicit finalize_hidden(const std::string &command_file);

    std::string folder_of(const std::string &file) const;
    std::string place_of(const std::string &file, const std::string &below = {}) const;
    bool open(const std::string &file, const std::string &below = {}); // makes the folders of the place
    void leave(const std::string &place);                              // whose file has gone
    void close();                                                      // once nothing is on its way there

private:
    const std::string name_;
    std::set<std::string> open_; // folders
};

// The files that a program changes where they are, as long as it may fail: as they were before.
class finalize_in_place
{
public:
    finalize_in_place(finalize_hidden &hidden, const finalize_command &command);
    bool keep(const finalize_job_request &job) const; // `job` may go on when all this ends
    void restore() const;                             // for another try
    void put_back() const;
    void forget() const;

private:
    finalize_hidden &hidden_;
    const std::vector<std::string> files_;
    const std::string below_;
};

// After a kill: nothing half is left, and the job can still go on.
void finalize_put_back(const std::string &capture_path);
// It is not gone on with. `keep_as`: where its command file goes; empty: it is removed.
void finalize_give_up(const std::string &capture_path, const std::string &keep_as = {});
