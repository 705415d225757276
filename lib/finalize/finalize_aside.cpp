#include "finalize/finalize_aside.h"

#include "finalize/finalize_cmd_file.h"
#include "foundation/clv_file.h"
#include "platform/name_beside.h"

#include <cstdio>
#include <filesystem>
#include <unistd.h>

std::string finalize_aside::name_of(const std::string &file) const
{
    return name_beside(file, ".", ".tmp" + std::to_string(at_));
}

std::vector<std::string> finalize_aside::names() const
{
    std::vector<std::string> names;
    for (const std::string &file : files_)
        names.push_back(name_of(file));
    return names;
}

bool finalize_aside::move() const
{
    bool was_there = false;
    for (const std::string &file : files_) {
        const std::string name = name_of(file);
        if (!clv_exists(
                name.c_str())) { // else from the run before, and what has the file's name is half a file
            std::error_code error;
            if (!std::filesystem::is_regular_file(file, error)) // no device
                continue;
            finalize_note_aside(command_file_.c_str(), file, name);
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
        if (const std::string name = name_of(file); clv_exists(file.c_str())) {
            if (clv_copy_file(file.c_str(), name.c_str()) != 0)
                return false;
            finalize_note_aside(command_file_.c_str(), file, name);
        }
    return true;
}

void finalize_aside::put_back() const
{
    for (const std::string &file : files_)
        rename(name_of(file).c_str(), file.c_str());
}

void finalize_aside::put_back_copies() const
{
    for (const std::string &file : files_)
        if (const std::string name = name_of(file); clv_exists(name.c_str()))
            clv_copy_file(name.c_str(), file.c_str());
}

void finalize_aside::forget() const
{
    for (const std::string &file : files_)
        unlink(name_of(file).c_str());
}
