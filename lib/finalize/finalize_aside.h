#pragma once

#include "finalize/finalize_command.h"

#include <string>
#include <vector>

// What lies under the names that a program is about to write.
//
// A program that fails or is killed may leave half a file where a whole one was. So that one steps aside
// before the program begins: beside its place, hidden, with the job's place and the command's position in its
// name. Once the program's work is on the disk it goes. If it never comes to that, it gets its own name back:
// at once, or in the next run, or when the job is given up (finalize_leftovers.h).
class finalize_aside
{
public:
    finalize_aside(std::string command_file, const finalize_command &command)
        : command_file_(std::move(command_file)), files_(command.files()), at_(command.at)
    {
    }

    // For a program that makes the files anew. False: one cannot, and all have their names.
    bool move();
    // For one that changes them in place. After a run that was cut off, they are first what they were before
    // it.
    bool copy() const;

    void put_back() const;
    void put_back_copies() const; // for another try
    void forget() const;
    const std::vector<std::string> &moved() const { return moved_; } // the names that they have meanwhile

private:
    const std::string command_file_;
    const std::vector<std::string> files_;
    const int at_;
    std::vector<std::string> moved_;
};

std::string finalize_aside_name(const std::string &command_file, const std::string &file, int at);
// To its own name.
void finalize_return(const std::string &command_file, const std::string &aside, const std::string &file);
// The same where only the place of a job is known that is there no more. False: nothing had stepped aside.
bool finalize_return_after(const std::string &command_file, const std::string &file);
