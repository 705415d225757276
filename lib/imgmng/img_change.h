#pragma once

#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <sys/stat.h>
#include <vector>

// Changes of a job's files that come into force with the commit of its page list, whatever stops the program:
//
// 1. A file that will be replaced or removed is first linked into "tmp/undo-N", and is there on the disk.
//    N is the number that the list's head gets with the commit.
// 2. New files are written in "tmp" and take their places by renaming; all are synced.
// 3. The list is committed. Then "undo-N" goes.
//
// A change that is given up puts the old files back. So does whoever opens the job next, when N is above the
// number in the list's head; else that commit was the last word, and the folder is only removed.
class img_change
{
public:
    img_change(std::string capture_directory, int number);
    ~img_change() { give_up(); }
    img_change(const img_change &) = delete;
    img_change &operator=(const img_change &) = delete;

    // These places may be filled, changed and emptied from now on. Only one that a new page fills, and where
    // nothing is, needs none of this.
    bool save(const std::vector<std::string> &places);

    // Each returns false with the reason in the log, and the place as it was.
    bool copy(const std::string &file, const std::string &place);
    bool link(const std::string &file, const std::string &place); // nothing may ever write into the file
    bool take(const std::string &file, const std::string &place); // comes back when the change is given up
    bool write(std::string_view text, const std::string &place);
    bool rename(const std::string &from_place, const std::string &to_place);
    bool remove(const std::string &place);
    void written(const std::string &place); // by somebody else

    // A name for a file that is still being made. The file goes with this object, or when the job is opened.
    std::string work_file(const char *name);

    // To be called before the list is committed. `others`: files that this leaves alone, but without which it
    // must not happen. False: the disk would not take it.
    bool sync(const std::vector<std::string> &others);
    void keep();    // the list is committed
    void give_up(); // puts everything back, unless keep() came first

    // What an earlier program left. The caller holds the lock of the list, whose head has this number.
    static bool recover(const std::string &capture_directory, int number);

private:
    bool make_below(const std::string &folder) const;
    bool make_folder_of(const std::string &place);
    bool put(const std::string &file, const std::string &place, bool as_link);

    const std::string capture_, undo_, new_;
    struct taken_file {
        std::string file, place;
        std::optional<struct stat> copied; // from another disk, where it still is
    };
    std::set<std::string> saved_, added_; // added: where nothing was
    std::vector<taken_file> taken_;
    std::set<std::string> work_files_;
    bool open_ = true;
};
