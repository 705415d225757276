#include "imgmng/img_change.h"

#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"
#include "imgmng/img_files.h"
#include "platform/at_once.h"
#include "platform/replace_file.h"
#include "platform/share_with_group.h"
#include "platform/sync_files.h"

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <fcntl.h>
#include <ranges>
#include <unistd.h>
#include <utility>

namespace
{

constexpr char UNDO[] = "undo-", NEW[] = "new-"; // folders of old files, and new files before they are whole
constexpr char FREE[] = ".free";                 // the ending of a place where nothing was

bool failed(const char *what, const std::string &path)
{
    LogPrint(LOG_TIME, "img_change: ERROR %s >%s< %s\n", what, path.c_str(), strerror(errno));
    return false;
}

// To a name that nobody else uses. It is synced later, with all others.
bool copy_file(const std::string &file, const std::string &to)
{
    FILE *out = make_stream(to);
    const bool copied = out && clv_copy_to_stream(file.c_str(), out) == 0;
    if (out && fclose(out) == 0 && copied)
        return true;
    const int error = errno;
    clv_unlink(to.c_str()); // it takes room that others may need
    errno = error;
    return false;
}

bool exists(const std::string &path) { return access(path.c_str(), F_OK) == 0; }

// The producer may have written its next page there.
bool is_still(const std::string &path, const struct stat &old)
{
    struct stat now;
    return stat(path.c_str(), &now) == 0 && now.st_ino == old.st_ino && now.st_size == old.st_size &&
           now.st_mtim.tv_sec == old.st_mtim.tv_sec && now.st_mtim.tv_nsec == old.st_mtim.tv_nsec;
}

// Every old file goes back to its place, and what was new there goes. It may be cut off and begun again.
bool put_back(const std::string &capture, const std::string &undo)
{
    std::vector<std::string> places;
    for (const std::string &name : dir_list_rec(undo.c_str())) {
        const std::string saved = gen_path({undo, name});
        const bool was_free = name.ends_with(FREE);
        const std::string place =
            gen_path({capture, was_free ? name.substr(0, name.size() - strlen(FREE)) : name});
        if (was_free ? clv_unlink(place.c_str()) != 0 : rename(saved.c_str(), place.c_str()) != 0)
            return failed("put back", place);
        places.push_back(place);
    }
    // A file that never left its place is still linked here: a rename between two names of one file does
    // nothing.
    if (!sync_files(places) || del_dir(undo.c_str()) != 0)
        return failed("put back", undo);
    return sync_files({gen_path({capture, "tmp"})}); // or it would come back with a power failure
}

} // namespace

img_change::img_change(std::string capture_directory, int number)
    : capture_(std::move(capture_directory)),
      undo_(gen_path({capture_, "tmp", UNDO + std::to_string(number)})),
      new_(gen_path({capture_, "tmp", NEW + std::to_string(number)}))
{
}

std::string img_change::work_file(const char *name) { return *work_files_.insert(new_ + '-' + name).first; }

void img_change::give_up()
{
    if (std::exchange(open_, false)) {
        for (const taken_file &taken :
             taken_ | std::views::reverse) // a producer may use one name for all pages
            if (!exists(taken.file))
                ::rename(taken.place.c_str(), taken.file.c_str());
        for (const std::string &place : added_)
            clv_unlink(place.c_str());
        if (!saved_.empty())
            put_back(capture_, undo_);
    }
    for (const std::string &file : std::exchange(work_files_, {}))
        clv_unlink(file.c_str());
}

// Not the job's own folder: its disk may be away, and the empty mount point stays so.
bool img_change::make_below(const std::string &folder) const
{
    return cre_dir(capture_.c_str(), folder.substr(capture_.size()).c_str()) == CRE_DIR_OK;
}

bool img_change::save(const std::vector<std::string> &places)
{
    const size_t known = saved_.size();
    std::set<std::string> written = {undo_};
    for (const std::string &place : places) {
        if (saved_.contains(place) || added_.contains(place))
            continue;
        std::string kept = undo_ + place.substr(capture_.size());
        for (std::string folder = clv_split_path_file(kept).directory; written.insert(folder).second;)
            folder = clv_split_path_file(folder).directory;
        make_below(clv_split_path_file(kept).directory);
        if (exists(place)) {
            // A copy cut off half way must not be taken for the old file.
            clv_unlink(new_.c_str());
            if (::link(place.c_str(), kept.c_str()) != 0 &&
                (!copy_file(place, new_) || !sync_files({new_}) || ::rename(new_.c_str(), kept.c_str()) != 0))
                return failed("save", place);
        } else {
            kept += FREE;
            const int file = make_file(kept, O_WRONLY);
            if (file < 0)
                return failed("save", place);
            close(file);
        }
        written.insert(kept);
        saved_.insert(place);
    }
    return saved_.size() == known || sync_files({written.begin(), written.end()}) || failed("save", undo_);
}

bool img_change::make_folder_of(const std::string &place)
{
    const std::string folder = clv_split_path_file(place).directory;
    return exists(folder) ||
           (make_below(folder) && img_mng_cre_dir_and_warn(folder, true) == 0 && sync_files({folder})) ||
           failed("create", folder);
}

bool img_change::put(const std::string &file, const std::string &place, bool as_link)
{
    if (!make_folder_of(place))
        return false;
    written(place);
    clv_unlink(new_.c_str());
    if (!(as_link && ::link(file.c_str(), new_.c_str()) == 0) &&
        !copy_file(file, new_)) // some disks have none
        return failed("copy", file);
    const bool placed = ::rename(new_.c_str(), place.c_str()) == 0 ||
                        (errno == EXDEV && clv_copy_file(new_.c_str(), place.c_str()) == 0);
    if (!placed)
        failed("rename", place);
    clv_unlink(new_.c_str()); // still there when both were one file
    return placed;
}

bool img_change::copy(const std::string &file, const std::string &place) { return put(file, place, false); }

bool img_change::link(const std::string &file, const std::string &place) { return put(file, place, true); }

bool img_change::take(const std::string &file, const std::string &place)
{
    if (!make_folder_of(place))
        return false;
    written(place);
    taken_file taken = {file, place, {}};
    if (::rename(file.c_str(), place.c_str()) != 0) {
        struct stat status;
        if (errno != EXDEV || stat(file.c_str(), &status) != 0 || !copy(file, place))
            return failed("move", file);
        taken.copied = status;
    }
    share_file(place);
    taken_.push_back(std::move(taken));
    return true;
}

bool img_change::write(std::string_view text, const std::string &place)
{
    written(place);
    return (replace_file(new_.c_str(), text) == REPLACE_OK && ::rename(new_.c_str(), place.c_str()) == 0) ||
           failed("write", place);
}

bool img_change::rename(const std::string &from_place, const std::string &to_place)
{
    if (!make_folder_of(to_place))
        return false;
    written(to_place);
    return ::rename(from_place.c_str(), to_place.c_str()) == 0 || failed("rename", from_place);
}

bool img_change::remove(const std::string &place) { return clv_unlink(place.c_str()) == 0; }

void img_change::written(const std::string &place)
{
    if (!saved_.contains(place))
        added_.insert(place);
}

bool img_change::sync(const std::vector<std::string> &others)
{
    std::vector<std::string> places = others;
    places.insert(places.end(), saved_.begin(), saved_.end());
    places.insert(places.end(), added_.begin(), added_.end());
    return sync_files(places) || failed("sync", capture_);
}

void img_change::keep()
{
    open_ = false;
    for (const std::string &file : std::exchange(work_files_, {}))
        clv_unlink(file.c_str());
    for (const taken_file &taken : taken_)
        if (taken.copied && is_still(taken.file, *taken.copied))
            clv_unlink(taken.file.c_str());
    if (saved_.empty())
        return;
    // Some disks take a millisecond or more to take back the room of each.
    const std::vector<std::string> places(saved_.begin(), saved_.end());
    at_once(places.size(),
            [&](size_t i) { clv_unlink((undo_ + places[i].substr(capture_.size())).c_str()); });
    del_dir(undo_.c_str());
}

bool img_change::recover(const std::string &capture, int number)
{
    const std::string tmp = gen_path({capture, "tmp"});
    for (const std::string &name : dir_list(tmp.c_str())) {
        const std::string undo = gen_path({tmp, name});
        if (name.starts_with(NEW) || name.starts_with(std::string(".") + NEW)) // hidden: half written
            clv_unlink(undo.c_str());
        if (!name.starts_with(UNDO))
            continue;
        if (atoi(name.c_str() + strlen(UNDO)) > number) {
            LogPrint(LOG_TIME, "img_change: >%s< was cut off, its old files come back\n", undo.c_str());
            if (!put_back(capture, undo))
                return false;
        } else {
            del_dir(undo.c_str());
        }
    }
    return true;
}
