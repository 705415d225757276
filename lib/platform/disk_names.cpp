/*
 * Tries names by making folders with them inside a temporary folder, which the destructor of trial
 * removes with all that is in it.
 */
#include "platform/disk_names.h"

#include <cstdlib>
#include <filesystem>

namespace fs = std::filesystem;

namespace
{

// A folder for one trial.
class trial
{
public:
    explicit trial(const std::string &folder)
    {
        std::error_code error;
        fs::path there = folder;
        // For "/a/b/c" with only "/a" there, the trial is made in "/a".
        while (there.has_relative_path() && !fs::is_directory(there, error))
            there = there.parent_path();
        std::string made = there / ".name-XXXXXX";
        if (mkdtemp(made.data()))
            path_ = made;
    }
    ~trial()
    {
        std::error_code error;
        if (!path_.empty())
            fs::remove_all(path_, error);
    }
    trial(const trial &) = delete;
    trial &operator=(const trial &) = delete;

    bool takes(const std::string &name) const
    {
        std::error_code error;
        return path_.empty() || fs::create_directory(path_ / name, error);
    }

private:
    fs::path path_;
};

} // namespace

bool disk_takes(const std::string &folder, const std::string &name) { return trial(folder).takes(name); }

bool disk_minds_case(const std::string &folder)
{
    const trial both(folder);
    // The order matters: "a" has to be there before "A" can collide with it on a disk that ignores
    // case.
    return !both.takes("a") || both.takes("A"); // create_directory: false also for one that is there
}
