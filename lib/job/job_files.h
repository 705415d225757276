#pragma once

#include "config/working_folder.h"

#include <map>
#include <string>
#include <vector>

// A copy of the files of a job, or of a template, to work on. Windows and commands change it as they like;
// what they made takes the place of the old files in one step, or not at all.
class job_files
{
public:
    const std::string &path() const { return folder_.path(); } // empty: it could not be made
    std::string file(const char *name) const;

    bool load(const std::string &directory); // false: it is not there, or cannot be read
    // What others have changed in the directory since it was loaded stays, unless it was changed here too.
    // False, logged: everything there is as before.
    bool store(const std::string &directory) const;
    // All files, by their names in the folder; none: they cannot be read.
    std::map<std::string, std::string> read() const;

private:
    const working_folder folder_{"job-files"}; // of its own, so that two windows never mix their jobs
    std::string source_;
    std::map<std::string, std::string> loaded_;
};

// Files, by their paths, in folders that no program knows yet: nobody can meet half of them, so they are
// synced once, together with what else `paths` names. False: not all are on the disk.
bool job_files_write_new(const std::map<std::string, std::string> &texts,
                         std::vector<std::string> paths = {});
// Puts a folder with these files in the place of the old one, in one step. False, logged: the old one stays.
bool job_files_replace(const std::string &directory, const std::map<std::string, std::string> &texts);
