#pragma once

#include <string>
#include <vector>

// A folder of its holder's own among the temporary files of the home, which other programs and machines may
// share: their files have the same names. It goes with its holder; what a program that was killed has left,
// with the next one of that name.
class working_folder
{
public:
    explicit working_folder(const std::string &name);
    working_folder(working_folder &&other) noexcept;
    ~working_folder();
    working_folder(const working_folder &) = delete;

    // For files that must outlive a kill: nothing that others have left goes with this one.
    static working_folder keep(const std::string &name);
    // All that is left of this user's, the caller's own now, and nobody else's.
    static std::vector<working_folder> take_over(const std::string &name);
    void leave(); // for whoever takes it over

    const std::string &path() const { return path_; } // empty: it could not be made

private:
    working_folder() = default;
    static working_folder of_path(std::string path);
    std::string path_;
};
