/*
 * Puts files out of a command's way before it writes and brings them back if it fails. The name
 * put aside follows from the command file, the file and the command's position alone, so a later
 * run finds it again without any notes. move() or copy() comes first, then put_back() to undo or
 * forget() to make the new state final. finalize_return_after does the undoing for a job of which
 * only the command file's path is known.
 */
#include "finalize/finalize_aside.h"

#include "finalize/finalize_cmd_file.h"
#include "finalize/finalize_maker.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "platform/name_beside.h"
#include "platform/sync_files.h"

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <set>
#include <unistd.h>

std::string finalize_aside_name(const std::string &command_file, const std::string &file, int at)
{
    return name_beside(file, ".", ".tmp-" + name_of_place(command_file) + '-' + std::to_string(at));
}

// The rename replaces whatever half file has the name by then. Where nothing was put aside it
// fails, and nothing is noted, so callers need not check first.
void finalize_return(const std::string &command_file, const std::string &aside, const std::string &file)
{
    if (rename(aside.c_str(), file.c_str()) == 0)
        finalize_note_returned(command_file.c_str(), file);
}

bool finalize_return_after(const std::string &command_file, const std::string &file)
{
    const std::string start = finalize_aside_name(command_file, file, 0), directory = directory_of(file);
    // Cuts the final 0 off the name for position 0. What is left ends in a hyphen, and the digits
    // after it are the position: `-12` is read as 12.
    const std::string name = start.substr(directory.size(), start.size() - directory.size() - 1);
    // Sorted as numbers, so that 9 comes before 10; sorted as names, 10 would be taken for the
    // first.
    std::set<int> all;
    for (const std::string &each : dir_list(directory.c_str()))
        if (each.starts_with(name))
            all.insert(atoi(each.c_str() + name.size()));
    // The first is what was there before all that job's commands.
    if (all.empty() ||
        rename(finalize_aside_name(command_file, file, *all.begin()).c_str(), file.c_str()) != 0)
        return false;
    // The later ones hold states that the job's own commands had made, so they go. The first has
    // just been renamed, and its unlink finds nothing.
    for (const int at : all)
        unlink(finalize_aside_name(command_file, file, at).c_str());
    return true;
}

bool finalize_aside::move()
{
    for (const std::string &file : files_) {
        const std::string name = finalize_aside_name(command_file_, file, at_);
        // Else from the run before, and what has the file's name is half a file.
        if (!clv_exists(name.c_str())) {
            std::error_code error;
            if (!std::filesystem::is_regular_file(file, error)) // no device
                continue;
            if (rename(file.c_str(), name.c_str()) != 0) {
                // put_back() makes system calls of its own that may change errno, and the caller
                // is to see why the rename failed.
                const int reason = errno;
                put_back();
                errno = reason;
                return false;
            }
        }
        // Also holds names left by an earlier run, but none for a file that did not exist or is
        // not a regular one.
        moved_.push_back(name);
    }
    return true;
}

bool finalize_aside::copy() const
{
    // A copy from a run that was cut off is the only whole original. Without this step the half
    // changed file would be copied over it.
    put_back();
    for (const std::string &file : files_) {
        const std::string name = finalize_aside_name(command_file_, file, at_);
        if (!clv_exists(file.c_str()))
            continue;
        if (clv_copy_file(file.c_str(), name.c_str()) != 0)
            return false;
        finalize_mark_copy(file, name);
    }
    return true;
}

void finalize_aside::put_back() const
{
    for (const std::string &file : files_)
        finalize_return(command_file_, finalize_aside_name(command_file_, file, at_), file);
}

// Copies back instead of renaming, so the original stays aside and a third or fourth try can start
// from it too.
void finalize_aside::put_back_copies() const
{
    for (const std::string &file : files_)
        if (const std::string name = finalize_aside_name(command_file_, file, at_); clv_exists(name.c_str()))
            clv_copy_file(name.c_str(), file.c_str());
}

// From here on there is no way back, so the new files have to be safely on the disk before.
void finalize_aside::forget() const
{
    for (const std::string &file : files_)
        unlink(finalize_aside_name(command_file_, file, at_).c_str());
}
