#pragma once

#include <string>

// A folder for the files that a page needs on its way into the document, made when the first is asked for and
// gone with its owner. Runs that share a -tmp-path never meet in it.
class work_folder
{
public:
    explicit work_folder(std::string parent) : parent_(std::move(parent)) {}
    ~work_folder();
    work_folder(const work_folder &) = delete;
    work_folder &operator=(const work_folder &) = delete;

    // Absolute; in the system's own folder for such things when there is no room in the parent. Throws
    // std::runtime_error when it cannot be made.
    const std::string &path();
    std::string operator/(const std::string &name) { return path() + "/" + name; }

private:
    std::string parent_, path_;
};
