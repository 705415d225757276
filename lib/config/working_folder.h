#pragma once

#include <string>

// A folder of its holder's own among the temporary files of the home, which other programs and machines may
// share: their files have the same names. It goes with its holder; what a program that was killed has left,
// with the next one of that name.
class working_folder
{
public:
    explicit working_folder(const std::string &name);
    ~working_folder();
    working_folder(const working_folder &) = delete;
    working_folder &operator=(const working_folder &) = delete;

    const std::string &path() const { return path_; } // empty: it could not be made

private:
    std::string path_;
};
