/*
 * Reads a job's commands again to decide whether a finished one whose files are gone can be
 * repeated. look_back() must come first: it notes for each path the last command that dealt with
 * it. fate_of() has to be asked in command order, since a MAKE_AGAIN affects later commands that
 * change the same files in place.
 */
#include "finalize/finalize_past.h"

#include "finalize/finalize_command_reader.h"

#include <algorithm>
#include <vector>

// The commands behind the position that remove files belong to the past: they may have run too.
int finalize_past::look_back(const std::string &capture_path, int recorded, std::string &message)
{
    finalize_command_reader reader(capture_path);
    if (int error = reader.open(message))
        return error;
    for (;;) {
        finalize_command command;
        if (int error = reader.next(command, message))
            return error;
        const std::vector<std::string> files = command.files();
        // With 40 recorded, a 41 that removes its source is still noted, while a 42 that only
        // writes a file ends the search.
        if (command.ends() ||
            (command.at > recorded && !command.removes_source && !files.empty() && command.word != CMD_START))
            return 0;
        if (command.word == CMD_START)
            reader.images = file_list_open(command.target.c_str());
        // Noted before the files below, so a path that the same command also writes counts as
        // written.
        if (command.removes_source)
            last_[command.source] = {command.at, true};
        for (const std::string &path : files)
            last_[path] = {command.at, false};
    }
}

bool finalize_past::happened_later(const std::string &path, int at) const
{
    const auto found = last_.find(path);
    return found != last_.end() && found->second.at > at;
}

// It, or a directory that held it.
bool finalize_past::removed_later(const std::string &path, int at) const
{
    // "/a/b/c.tif" is looked up as itself, then as "/a/b" and "/a"; the root is left out.
    for (size_t end = path.size(); end != path.npos && end > 0; end = path.rfind('/', end - 1)) {
        const auto found = last_.find(path.substr(0, end));
        if (found != last_.end() && found->second.removed && found->second.at > at)
            return true;
    }
    return false;
}

finalize_past::fate finalize_past::fate_of(const finalize_command &finished,
                                           const std::function<bool(const std::string &)> &is_gone)
{
    const std::vector<std::string> files = finished.files();
    const bool is_missing = std::ranges::any_of(files, [&](const std::string &path) {
        return finished.changes_in_place() ? made_again_.contains(path)
                                           : is_gone(path) && !removed_later(path, finished.at);
    });
    if (!is_missing || finished.call.no_dst_check)
        return THERE;

    std::vector<std::string> inputs = finished.call.arguments;
    inputs.insert(inputs.end(), {finished.call.source, finished.source});
    // For a command at 10 that needs a.tif, a write or removal of a.tif at 15 means LOST; if the
    // last was at 5, it can be made again. Files that the command writes itself are not counted.
    const bool is_other = std::ranges::any_of(inputs, [&](const std::string &path) {
        return std::ranges::find(files, path) == files.end() && happened_later(path, finished.at);
    });
    if (is_other)
        return LOST;
    made_again_.insert(files.begin(), files.end());
    return MAKE_AGAIN;
}
