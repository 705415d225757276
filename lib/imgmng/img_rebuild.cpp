/*
 * Builds a job's file list anew from its trace, where there is one, and from the image files on
 * disk. img_list_rebuild does this under a lock in a second list, "file-list-new": it replays the
 * trace, lets add_pages append the images that are still unknown, and commits. Only then are the
 * old list and trace put aside and the new list renamed into place. That order lets a later call
 * finish the work if a program ends in between.
 */
#include "imgmng/img_rebuild.h"

#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "image/img_type.h"
#include "imgmng/img_files.h"
#include "imgmng/img_transaction.h"
#include "platform/file_lock.h"
#include "platform/replace_file.h"
#include "scan/clv_log_file.h"
#include "scan/file_list.h"
#include "scan/file_list_files.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <ctime>
#include <set>
#include <thread>

namespace
{

img_list_head new_head()
{
    img_list_head head = {};
    for (const auto &[field, name] : {std::pair(&img_list_head::script_dir, "script"),
                                      {&img_list_head::preview_dir, "previews"},
                                      {&img_list_head::image_dir, "images"},
                                      {&img_list_head::info_dir, "info"},
                                      {&img_list_head::thumbnail_dir, "thumbnails"},
                                      {&img_list_head::special_dir, "special"}})
        strcpy(head.*field, name);
    return head;
}

img_list_entry entry_of(const img_paths &paths, const std::string &id)
{
    img_list_entry entry = {};
    img_list_set_id(entry, id);
    entry.disp = 1;
    for (const img_file_kind &kind : IMG_FILE_KINDS) {
        const std::string file = paths.file(kind, id);
        if (!clv_exists(file.c_str()))
            continue;
        entry.flags |= kind.flag;
        // A negative result, for a format that cannot be told, is stored as 0.
        if (kind.flag == IMAGE_PRESENT)
            entry.format = std::max(clv_read_img_format(file.c_str()), 0);
    }
    if (img_zones_read(img_put_place(paths, PUT_VIRTUAL_RESCAN_FILE, id)).since)
        entry.flags |= ZONES_UNREAD;
    // The highest version found decides, even if lower ones are missing: a file for version 3
    // makes the current one 4.
    for (int version = 0; version < IMG_VERSIONS; ++version)
        if (clv_exists(paths.file(IMAGE_FILE, id, version).c_str()))
            entry.version = version + 1;
    return entry;
}

// Each page gets the slot that its id names, if that was never given: older programs would put the next new
// page there, in its files.
bool add_pages(file_list &list, const img_paths &paths, const std::vector<std::string> &ids)
{
    std::set<std::string> known;
    file_list_foreach(list, 0, [&](int, const std::string &data) {
        known.insert(img_list_text(img_list_record<img_list_entry>(data).image));
        return 0;
    });
    std::vector<int> between; // slots that no page has
    for (const std::string &id : ids) {
        if (known.contains(id))
            continue;
        // "0002/0015" gives 2 * 1000 + 15 = 2015. Turning that back into an id must give the same
        // text, which sorts out names that merely look alike.
        const int wanted = atoi(id.c_str()) * 1000 + atoi(id.c_str() + id.find('/') + 1);
        if (wanted < 1 || img_mng_gen_file_id(wanted) != id)
            continue; // no list has ever had it
        const img_list_entry entry = entry_of(paths, id);
        int slot;
        // Appending goes on until the wanted slot is reached. If the last slot given was 11 and 14
        // is wanted, 12 and 13 are fillers that are deleted at the end. If the wanted slot was
        // given before, the first append already lies beyond it and the page stays there.
        while ((slot = file_list_append(list, img_list_data(entry))) < wanted) {
            if (slot < 0)
                return false;
            between.push_back(slot);
        }
    }
    return std::ranges::all_of(between, [&](int slot) { return file_list_del(list, slot) == 0; });
}

// A trace that only had what comes from now on could not bring the list back once more.
bool begin_trace(const std::string &list)
{
    const auto text = clv_read_file(list.c_str());
    const int64_t now = time(nullptr);
    // The new trace opens with the whole text of the list as a LOG_HEAD record, stamped with the
    // current time.
    return text && replace_file(clv_log_file_trace(list).c_str(), [&](FILE *out) {
                       return clv_log_file_put(out, {{LOG_HEAD, 0, *text}},
                                               {reinterpret_cast<const char *>(&now), sizeof now})
                                  ? 0
                                  : 1;
                   }) == REPLACE_OK;
}

// Its head came with its pages.
bool is_whole(const std::string &path)
{
    const auto list = clv_exists(path.c_str()) ? file_list_open(path.c_str()) : nullptr;
    return list && !file_list_get_head_data(*list).empty();
}

} // namespace

std::vector<std::string> dir_list_image_top(const std::string &directory)
{
    constexpr size_t DIGITS = 4; // versions and companions have longer names
    std::vector<std::string> ids;
    for (const std::string &block : dir_list(directory.c_str())) {
        const std::string folder = gen_path({directory, block});
        if (block.size() != DIGITS || !clv_is_dir(folder.c_str()))
            continue;
        for (const std::string &name : dir_list(folder.c_str()))
            if (name.size() == DIGITS && file_list_exist(gen_path({folder, name}).c_str()))
                ids.push_back(block + '/' + name);
    }
    // add_pages needs ascending ids, since slots only grow. With four digits in both halves, the
    // order of the text is that of the numbers.
    std::ranges::sort(ids);
    return ids;
}

img_rebuild_result img_list_rebuild(const std::string &capture, bool if_missing)
{
    constexpr std::chrono::milliseconds PAUSE{5};
    const std::string path = gen_path({capture, "file-list"}), made = path + "-new",
                      trace = clv_log_file_trace(path);
    file_lock lock; // the one that clv_lock takes, which needs a list
    // With `if_missing`, waiting also ends as soon as somebody else has made the list. The check
    // behind the loop is needed as well, because the list may have appeared just before the lock
    // was obtained.
    while (lock.take(path + "-lock") == file_lock::HELD_BY_ANOTHER &&
           !(if_missing && clv_exists(path.c_str())))
        std::this_thread::sleep_for(PAUSE);
    if (if_missing && clv_exists(path.c_str()))
        return {};
    const auto failed = [&](const char *error) {
        LogPrint(LOG_TIME, "img_list_rebuild: %s >%s<\n", error, path.c_str());
        file_list_unlink(made.c_str());
        return img_rebuild_result{error};
    };
    const std::vector<std::string> ids = dir_list_image_top(gen_path({capture, "images"}));

    // A program that ended here had put the old list and its trace aside already.
    const bool goes_on = !clv_exists(path.c_str()) && !clv_exists(trace.c_str()) && is_whole(made);
    // A list that is taken up again already has its pages. add_pages skips known ids, so nothing
    // is added twice.
    std::shared_ptr<file_list> list =
        goes_on ? file_list_open(made.c_str())
                : file_list_create(made.c_str(), sizeof(img_list_head), sizeof(img_list_entry));
    if (!list)
        return failed(lang_get_string("img_mng", "ERROR: create Image list"));
    const bool traced = clv_exists(trace.c_str()) && clv_file_list_re_construct(trace, made) == 0;
    if (traced && !begin_trace(made))
        return failed(lang_get_string("img_mng", "ERROR: create Image list"));
    // Opened anew, because the replay worked on the path and not through this handle.
    list = file_list_open(made.c_str());
    if (list && traced && file_list_get_head_data(*list).empty()) // a trace of nothing
        list = file_list_create(made.c_str(), sizeof(img_list_head), sizeof(img_list_entry));
    if (!list)
        return failed(lang_get_string("img_mng", "ERROR: create Image list"));

    // Head and pages go into one commit. A list left by a run that ended earlier has no head, and
    // is_whole turns it down.
    file_list_begin(*list);
    // The head comes before img_paths, which takes the names of the directories from it.
    if (file_list_get_head_data(*list).empty())
        file_list_set_head_data(*list, img_list_data(new_head()));
    const img_paths paths(capture, img_list_record<img_list_head>(file_list_get_head_data(*list)));
    if (!add_pages(*list, paths, ids) || file_list_commit(*list) == FILE_LIST_UNWRITTEN)
        return failed(lang_get_string("img_mng", "ERROR: create Image list"));
    const int pages = file_list_used(*list);
    list.reset();

    // A trace without its list is kept as well.
    std::string kept = trace + "-bak";
    // Tries "-bak", "-bak-2", "-bak-3" and so on until a name is free, so no earlier trace is
    // overwritten.
    for (int number = 2; clv_exists(kept.c_str()); ++number)
        kept = trace + "-bak-" + std::to_string(number);
    // If this ends after the list was moved but before the trace was, the next call replays the
    // trace again. Once both have been moved, it goes on with the finished list. For that reason a
    // failure here does not go through failed(), which would delete that list.
    if (file_list_backup(path.c_str(), false) != 0 ||
        (clv_exists(trace.c_str()) && clv_rename(trace.c_str(), kept.c_str()) != 0) ||
        file_list_rename(made.c_str(), path.c_str()) != 0)
        return {
            lang_get_string("img_mng", "ERROR: Create file list bakup")}; // the next call goes on from here
    return {nullptr, pages};
}
