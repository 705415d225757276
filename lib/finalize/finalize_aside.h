#pragma once

#include <string>
#include <vector>

// What lies under the names that a program is about to write.
//
// A program that fails or is killed may leave half a file where a whole one was. So that one steps aside
// before the program begins: beside its place, hidden, with the command's position in its name. Once the
// program's work is on the disk it goes. If it never comes to that, it gets its own name back: at once, or in
// the next run, or when the job is given up, for which the job notes where it is (finalize_note_aside).
class finalize_aside
{
public:
    finalize_aside(std::string command_file, std::vector<std::string> files, int at)
        : command_file_(std::move(command_file)), files_(std::move(files)), at_(at)
    {
    }

    // For a program that makes the files anew. False: none was there.
    bool move() const;
    // For one that changes them in place. After a run that was cut off, they are first what they were before
    // it.
    bool copy() const;

    void put_back() const;
    void put_back_copies() const; // for another try
    void forget() const;
    std::vector<std::string> names() const; // that they have meanwhile

private:
    std::string name_of(const std::string &file) const;

    const std::string command_file_;
    const std::vector<std::string> files_;
    const int at_;
};
