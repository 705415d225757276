#include "foundation/disk_trouble.h"

#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "platform/disk_answers.h"
#include "platform/file_lock.h"

#include <filesystem>
#include <utility>

// The first folder on the way there that is missing: it names the disk, and not what lies deep in it.
static std::string first_missing(std::filesystem::path folder)
{
    while (folder.has_relative_path() && !clv_is_dir(folder.parent_path().c_str()))
        folder = folder.parent_path();
    return folder;
}

std::string disk_trouble(std::string folder)
{
    const char *text = nullptr;
    if (!clv_is_dir(folder.c_str())) {
        folder = first_missing(folder);
        text = lang_get_string_fmt("common", "The folder %s cannot be reached. Is its disk connected?");
    } else if (file_lock().take(folder + "/.locks") == file_lock::NO_LOCKS)
        text = lang_get_string_fmt("common",
                                   "The disk with the folder %s knows no file locks, and no jobs can be "
                                   "kept there. It has to be mounted with them.");
    return text ? clv_strdup_printf(text, clv_str_valid(folder).c_str()) : "";
}

bool disk_may_be_away(const std::string &folder)
{
    const std::filesystem::path around = std::filesystem::path(first_missing(folder)).parent_path();
    std::error_code unknown;
    return !clv_is_dir(folder.c_str()) && (std::filesystem::is_empty(around, unknown) || unknown);
}

std::string disk_silent(const std::string &folder, std::chrono::milliseconds time,
                        const std::stop_token &stop)
{
    return disk_answers(folder, time, stop)
               ? ""
               : clv_strdup_printf(lang_get_string_fmt("common",
                                                       "The disk with the folder %s does not answer. "
                                                       "Is its server on?"),
                                   clv_str_valid(folder).c_str());
}

std::string disk_full(const std::string &folder, int64_t needed)
{
    const std::string there = existing_dir(folder);
    std::error_code error;
    const auto space = std::filesystem::space(there, error);
    if (error || space.capacity == 0 || std::cmp_greater(space.available, needed)) // 0: it does not say
        return {};
    return clv_strdup_printf(
        lang_get_string_fmt("common", "The disk with the folder %s is full: %d MB free."),
        clv_str_valid(there).c_str(), static_cast<int>(space.available >> 20));
}
