/*
 * Finds out why a folder cannot be used and puts it into a translated sentence for the user; an
 * empty text means that no trouble was found. A missing disk is recognised by comparing a table of
 * expected mounts with /proc/self/mounts, a missing folder by climbing to the nearest parent that
 * exists. The checks keep no state between calls and can be made one by one.
 */
#include "foundation/disk_trouble.h"

#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "platform/disk_answers.h"
#include "platform/file_lock.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <mntent.h>
#include <set>
#include <utility>

// The first folder on the way there that is missing: it names the disk, and not what lies deep in it.
static std::string first_missing(std::filesystem::path folder)
{
    // With only "/mnt" there, "/mnt/a/b/c" is shortened to "/mnt/a". The root has no relative part
    // and ends the climb.
    while (folder.has_relative_path() && !clv_is_dir(folder.parent_path().c_str()))
        folder = folder.parent_path();
    return folder;
}

static const char *unreachable()
{
    // Still a format: the caller has to fill in its one %s.
    return lang_get_string_fmt("common", "The folder %s cannot be reached. Is its disk connected?");
}

std::string disk_trouble(std::string folder)
{
    if (std::string missing = disk_missing(folder); !missing.empty())
        return missing;
    const char *text = nullptr;
    // Asked only after disk_missing, which can name the disk's own place. The lock is tried last,
    // as it needs a folder that exists; a lock held by another is no trouble, since it shows that
    // locks work.
    if (!clv_is_dir(folder.c_str())) {
        folder = first_missing(folder);
        text = unreachable();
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
    // An empty parent looks like a mount point without its disk; one with other content suggests
    // that only the folder is missing. A parent that cannot be read counts as away, and is_empty
    // has to run before unknown is looked at.
    return !clv_is_dir(folder.c_str()) && (std::filesystem::is_empty(around, unknown) || unknown);
}

// Where the disks of a table have their places.
static std::set<std::filesystem::path> places_of_disks(const char *table)
{
    std::set<std::filesystem::path> places;
    const std::unique_ptr<FILE, int (*)(FILE *)> list(setmntent(table, "re"), endmntent);
    mntent entry;
    std::array<char, 4096> room;
    // The entry's texts lie in room, which the next round overwrites; insert makes a path of its
    // own from them. A table that cannot be opened gives an empty set.
    while (list && getmntent_r(list.get(), &entry, room.data(), room.size()))
        places.insert(entry.mnt_dir);
    return places;
}

std::string disk_missing(const std::string &folder, const char *table)
{
    const std::set<std::filesystem::path> mounted = places_of_disks("/proc/self/mounts");
    std::error_code unknown;
    const std::filesystem::path wanted =
        std::filesystem::weakly_canonical(folder, unknown); // links may lead there
    for (const std::filesystem::path &named : places_of_disks(table)) {
        std::error_code none; // such as the place of a swap disk
        const std::filesystem::path place = std::filesystem::canonical(named, none);
        // Compared part by part, so "/mnt/a" is above "/mnt/a/b" but not above "/mnt/ab".
        const bool is_above = !none && std::ranges::mismatch(place, wanted).in1 == place.end();
        // A place that holds something is not reported, even when nothing is mounted there.
        if (is_above && !mounted.contains(place) && std::filesystem::is_empty(place, none))
            return clv_strdup_printf(unreachable(), clv_str_valid(named.string()).c_str());
    }
    return {};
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
    // cmp_greater compares by value, though one side is unsigned and the other signed. Exactly as
    // much space as needed still counts as full.
    if (error || space.capacity == 0 || std::cmp_greater(space.available, needed)) // 0: it does not say
        return {};
    // Shifting by 20 divides by 1048576 and rounds down: 5500000 bytes are told as 5 MB.
    return clv_strdup_printf(
        lang_get_string_fmt("common", "The disk with the folder %s is full: %d MB free."),
        clv_str_valid(there).c_str(), static_cast<int>(space.available >> 20));
}
