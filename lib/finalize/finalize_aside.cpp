#include "finalize/finalize_aside.h"

#include "finalize/finalize_cmd_file.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "platform/name_beside.h"
#include "platform/sync_files.h"

#include <algorithm>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <unistd.h>

std::string finalize_aside_name(const std::string &command_file, const std::string &file, int at)
{
    return name_beside(file, ".", ".tmp-" + name_of_place(command_file) + '-' + std::to_string(at));
}

void finalize_return(const std::string &command_file, const std::string &aside, const std::string &file)
{
    if (rename(aside.c_str(), file.c_str()) == 0)
        finalize_note_returned(command_file.c_str(), file);
}

bool finalize_return_after(const std::string &command_file, const std::string &file)
{
    const std::string start = finalize_aside_name(command_file, file, 0), directory = directory_of(file);
    const std::string name = start.substr(directory.size(), start.size() - directory.size() - 1);
    int first = INT_MAX; // what was there before all that job's commands
    for (const std::string &each : dir_list(directory.c_str()))
        if (each.starts_with(name))
            first = std::min(first, atoi(each.c_str() + name.size()));
    return first != INT_MAX &&
           rename(finalize_aside_name(command_file, file, first).c_str(), file.c_str()) == 0;
}

std::vector<std::string> finalize_aside::names() const
{
    std::vector<std::string> names;
    for (const std::string &file : files_)
        names.push_back(finalize_aside_name(command_file_, file, at_));
    return names;
}

bool finalize_aside::move() const
{
    bool was_there = false;
    for (const std::string &file : files_) {
        const std::string name = finalize_aside_name(command_file_, file, at_);
        if (!clv_exists(
                name.c_str())) { // else from the run before, and what has the file's name is half a file
            std::error_code error;
            if (!std::filesystem::is_regular_file(file, error)) // no device
                continue;
            rename(file.c_str(), name.c_str());
        }
        was_there = true;
    }
    return was_there;
}

bool finalize_aside::copy() const
{
    put_back();
    for (const std::string &file : files_)
        if (clv_exists(file.c_str()) &&
            clv_copy_file(file.c_str(), finalize_aside_name(command_file_, file, at_).c_str()) != 0)
            return false;
    return true;
}

void finalize_aside::put_back() const
{
    for (const std::string &file : files_)
        finalize_return(command_file_, finalize_aside_name(command_file_, file, at_), file);
}

void finalize_aside::put_back_copies() const
{
    for (const std::string &file : files_)
        if (const std::string name = finalize_aside_name(command_file_, file, at_); clv_exists(name.c_str()))
            clv_copy_file(name.c_str(), file.c_str());
}

void finalize_aside::forget() const
{
    for (const std::string &file : files_)
        unlink(finalize_aside_name(command_file_, file, at_).c_str());
}
