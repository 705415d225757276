#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <vector>

// The files that a naming script may write to: those it opened and those a caller lent it, such as the
// command file of finalize. A script holds them as plain numbers (NAME_PTR), so every number is looked up
// here before it is used; one that is no file of this script, or was closed, finds nothing.
class name_files
{
public:
    int64_t own(FILE *file);  // closed here, at the latest with the script; 0 for null
    int64_t lend(FILE *file); // stays the caller's; 0 for null
    FILE *get(int64_t handle) const;
    // Closes an own file, forgets a lent one. 0, or EOF when not all could be written.
    int close(int64_t handle);

private:
    struct entry {
        int64_t handle;
        std::unique_ptr<FILE, int (*)(FILE *)> file;
    };
    int64_t add(FILE *file, int (*closer)(FILE *));

    std::vector<entry> open_;
    int64_t last_ = 0; // never used again, so that an old number cannot reach a new file
};
