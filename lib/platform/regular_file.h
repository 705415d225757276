#pragma once

#include <cstdio>
#include <memory>
#include <stop_token>
#include <string>
#include <vector>

// Opens a file to be read, as open and fopen do. What only has a file's name, such as a named pipe or a
// device, may never answer: it is refused, with EINVAL, and a directory with EISDIR.
int regular_file_descriptor(const char *path);
FILE *regular_file_open(const char *path);

// Looks whether the disks of these files answer, which one of a machine that has gone may never do: no call
// that waits for it can be ended.
class answering_files
{
public:
    explicit answering_files(std::vector<std::string> paths);
    ~answering_files();
    answering_files(const answering_files &) = delete;
    answering_files &operator=(const answering_files &) = delete;

    // Waits for the file of this number, and those before it. False: a stop came first. Afterwards the file
    // may still be none.
    bool wait(size_t number, const std::stop_token &stop);

private:
    struct look;
    const std::shared_ptr<look> look_;
};
