/*
 * Brings an opened job up to date and looks for files that its pages lack, while people may be
 * working in the same job. Conversion and repair take a turn through img_turn::take_aside and let
 * go of it when is_wanted() tells that somebody waits. img_list_check() converts first and then
 * repairs, anew whenever a repair was interrupted. The version numbers and the rescan flag in the
 * list's head change only after the last page, so work that was broken off is done again the next
 * time. The presence check looks twice, first without a turn and then with one.
 */
#include "imgmng/img_check.h"

#include "config/kvn_cfg.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "imgmng/img_work.h"
#include "platform/file_turn.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <set>

namespace
{

constexpr int CURRENT_VERSION = 600, CURRENT_HEAD_VERSION = 2;
constexpr uint32_t NEEDED = IMAGE_PRESENT | PREVIEW_PRESENT | INFO_PRESENT;

bool exists(const std::string &path) { return clv_exists(path.c_str()); }

// The info file of a page that lacks what older versions kept in the list. Empty: it has it, or there is
// none.
std::string to_convert(const img_paths &paths, int slot, const img_list_entry &entry)
{
    // A missing format_id is the only sign that a page still has to be converted. convert() sets
    // it, so finished pages are passed over when an interrupted conversion starts anew.
    const std::string path = paths.file(INFO_FILE, img_page_id(slot, entry));
    const auto info = exists(path) ? kvn_cfg_read(path.c_str()) : nullptr;
    return info && !info->root.child("format_id") ? path : "";
}

// Writes into the info files of a job what older versions kept in the list. People work there meanwhile.
void convert(const std::shared_ptr<img_store> &store, const std::stop_token &stop)
{
    constexpr size_t AT_ONCE = 32; // keep other programs waiting for some 50 ms
    std::vector<int> slots;
    // This walk holds no turn and only gathers candidates; each is looked at again before it is
    // written.
    if (file_list_foreach(*store->list, 0, [&](int slot, const std::string &data) {
            if (!to_convert(store->paths, slot, img_list_record<img_list_entry>(data)).empty())
                slots.push_back(slot);
            return stop.stop_requested() ? 1 : 0;
        }) != 0)
        return;
    // `done` outlives the turns: with 70 slots and nobody waiting, the rounds end at 32, 64 and
    // 70. A round that ends early is continued at the same slot. Without candidates the first
    // round only sets the version.
    for (size_t done = 0;;) {
        const auto work = img_work::begin(store, img_turn::take_aside(*store, stop));
        if (!work)
            return;
        for (const size_t end = std::min(done + AT_ONCE, slots.size()); done < end && !work->is_wanted();
             ++done) {
            const img_list_entry entry = work->entry(slots[done]);
            // Held from the second look until the file is written, or text typed in between would
            // be overwritten with what was read before.
            const file_turn typing(work->paths.file(INFO_FILE, img_page_id(slots[done], entry)));
            const std::string path = to_convert(work->paths, slots[done], entry);
            const auto info = path.empty() ? nullptr : kvn_cfg_open(path.c_str(), LOCK_MODE_NONE);
            // A file with a read error is left alone: writing it back would lose what could not be
            // read.
            if (!info || info->read_error)
                continue;
            kvn_cfg_id_set_int(info->root, "format_id", entry.format);
            kvn_cfg_write(*info);
        }
        if (done < slots.size())
            continue;
        // Only after the last slot, since this number keeps img_list_check() from converting
        // again.
        work->head.version = CURRENT_VERSION;
        work->commit(0);
        return;
    }
}

// The numbers of the versions that pages have files of, by their ids.
std::map<std::string, std::set<int>> versions_on_disk(const img_paths &paths)
{
    std::map<std::string, std::set<int>> versions;
    // Behind the first minus exactly two characters must follow: "12-03" is version 3 of the id
    // "12". The "12-03.before-repair" that restore() leaves is too long and does not count.
    for (const img_file_kind &kind : IMG_FILE_KINDS)
        if (kind.flag & NEEDED)
            for (const std::string &name : dir_list_rec(paths.folder(kind.folder).c_str()))
                if (const size_t minus = name.find('-'); minus != name.npos && name.size() == minus + 3)
                    versions[name.substr(0, minus)].insert(atoi(name.c_str() + minus + 1));
    return versions;
}

// The first version above or at the entry's count, which an interrupted rescan has left; or, where a file is
// missing, the newest of all; -1: none.
int version_to_restore(const img_paths &paths, const std::string &id, const img_list_entry &entry,
                       const std::set<int> &versions)
{
    if (versions.empty())
        return -1;
    // Older versions are numbered from 0, and the entry counts them. With a count of 2 the files 0
    // and 1 are expected, while a file 2 is one that the entry does not know of.
    const auto left = versions.lower_bound(entry.version);
    if (left != versions.end())
        return *left;
    // Only what the entry claims to have can be missing. With a count of 3, the files 0 and 2 and
    // no current image, the page comes back from 2.
    for (const img_file_kind &kind : IMG_FILE_KINDS)
        if (kind.flag & NEEDED & entry.flags && !exists(paths.file(kind, id)))
            return *versions.rbegin();
    return -1;
}

// What the page has now stays beside it: in jobs of older versions it may be a page that took the place of
// another one, whose versions were left.
bool restore(img_work &work, const std::string &id, int version)
{
    for (const img_file_kind &kind : IMG_FILE_KINDS) {
        const std::string old = work.paths.file(kind, id, version), now = work.paths.file(kind, id);
        if (!kind.has_versions || !exists(old))
            continue;
        // Both places are saved before the first rename, or they could not be put back. The
        // current file leaves its place first, because the second rename would overwrite it.
        if (!work.files.save({old, now}) ||
            (exists(now) && !work.files.rename(now, old + ".before-repair")) || !work.files.rename(old, now))
            return false;
    }
    return true;
}

// None: somebody else wants the job, or it is to stop; then nothing has happened.
std::optional<std::vector<img_check_entry>> repair(img_work &work, const std::stop_token &stop)
{
    std::vector<img_check_entry> problems;
    auto versions = versions_on_disk(work.paths);
    std::vector<int> slots;
    file_list_foreach(work.list, 0, [&](int slot, const std::string &) {
        slots.push_back(slot);
        return 0;
    });
    for (const int slot : slots) {
        if (stop.stop_requested() || work.is_wanted())
            return {};
        img_list_entry entry = work.entry(slot);
        const std::string id = img_page_id(slot, entry);
        const int version = version_to_restore(work.paths, id, entry, versions[id]);
        if (version >= 0) {
            LogPrint(LOG_TIME, "img_list_check: page %d comes back from version %d\n", slot, version);
            // A failure ends the check with a value, not with none, or img_list_check() would try
            // the same again and again. The commit below is not reached.
            if (!restore(work, id, version))
                return problems;
            // The version that is now the current one no longer counts as an older one: with a
            // count of 3 and version 2 restored, 0 and 1 are left and the count becomes 2.
            if (version < entry.version) {
                entry.version = version;
                work.set_entry(slot, entry);
            }
        } else if (!(entry.flags & PLACEHOLDER_PRESENT) && !exists(work.paths.file(IMAGE_FILE, id)) &&
                   !exists(work.paths.file(PREVIEW_FILE, id))) {
            problems.push_back({IMG_CHECK_LOST, slot});
        }
    }
    work.head.flags &= ~uint32_t{VIRTUAL_RESCAN_RUNNING};
    work.commit(0);
    return problems;
}

} // namespace

std::vector<img_check_entry> img_list_check(const std::shared_ptr<img_store> &store,
                                            const std::stop_token &stop, bool force)
{
    if (store->head().version < CURRENT_VERSION)
        convert(store, stop);
    // Even with `force` one uninterrupted repair is enough, as it returns from inside the loop.
    // Only an interrupted one comes round again, with a new turn.
    while (!stop.stop_requested() && (force || store->head().flags & VIRTUAL_RESCAN_RUNNING)) {
        const auto work = img_work::begin(store, img_turn::take_aside(*store, stop));
        if (!work)
            break;
        if (const auto problems = repair(*work, stop))
            return *problems;
    }
    return {};
}

std::string img_check_list_print(const std::vector<img_check_entry> &problems)
{
    std::string text = "IMG_LIST_CHECK: start\n";
    for (const img_check_entry &problem : problems)
        text += clv_strdup_printf("IMG_LIST_CHECK:           Virtual rescan\nIMG_LIST_CHECK: pos   = %3d\n"
                                  "IMG_LIST_CHECK: error = %3d:%s\nIMG_LIST_CHECK:\n",
                                  problem.slot, problem.error,
                                  problem.error == IMG_CHECK_LOST ? "Virtual rescan file recover failed"
                                                                  : "Ready");
    return text + "IMG_LIST_CHECK: end\n";
}

std::vector<dir_check_entry> file_list_check_files_presence(const img_store &store, uint32_t mask,
                                                            const std::stop_token &stop)
{
    static constexpr std::pair<uint32_t, const char *> FOLDERS[] = {
        {IMAGE_PRESENT, "images"}, {PREVIEW_PRESENT, "previews"}, {SPECIAL_PRESENT, "special"}};
    file_list &list = *store.list;
    const std::string &capture = store.paths.capture;
    const bool repairs_names = file_list_get_head(list).head_version < CURRENT_HEAD_VERSION;
    struct absent_file {
        int slot, position;
        uint32_t flag;
        std::string path;
    };
    std::vector<absent_file> absent;
    // Counted from 1 over all pages, because the button needs the position in the list and not the
    // slot.
    int position = 0;
    file_list_foreach(list, 0, [&](int slot, const std::string &data) {
        const auto entry = img_list_record<img_list_entry>(data);
        const std::string image = img_page_id(slot, entry);
        ++position;
        for (const auto &[flag, folder] : FOLDERS)
            if (const std::string path = gen_path({capture, folder, image});
                flag & mask & entry.flags && !exists(path))
                absent.push_back({slot, position, flag, path});
        if (const std::string info = gen_path({capture, "info", image});
            repairs_names && entry.flags & DST_PRESENT && exists(info)) {
            const file_turn typing(info);
            if (const auto cfg = kvn_cfg_open(info.c_str(), LOCK_MODE_NONE);
                cfg && !cfg->read_error && kvn_cfg_id_get_str(cfg->root, "user_name", "").empty()) {
                kvn_cfg_id_set_str(cfg->root, "user_name", img_list_text(entry.dst).c_str());
                kvn_cfg_write(*cfg);
            }
        }
        return stop.stop_requested() ? 1 : 0;
    });
    // A stopped walk leaves the old number, and the next one goes over all pages again; names that
    // are filled in by then are passed over.
    if (repairs_names && !stop.stop_requested())
        file_list_set_head_version(list, CURRENT_HEAD_VERSION);

    // Whoever changes a page takes its files away for a moment: what is missing is so while nobody does.
    std::vector<dir_check_entry> missing;
    std::unique_ptr<img_turn> turn;
    for (const absent_file &file : absent) {
        if (!turn || turn->is_wanted()) {
            // Given back before the next turn is asked for. The assignment alone would hold the
            // old one while waiting for the new one.
            turn.reset();
            turn = img_turn::take_aside(store, stop);
        }
        if (!turn)
            break;
        // The page may have been deleted since the walk, or its file may have come back.
        if (!(store.entry(file.slot).flags & file.flag) || exists(file.path))
            continue;
        LogPrint(LOG_TIME, "file_list_check_files_presence: MISSING >%s<\n", file.path.c_str());
        missing.push_back({.path = file.path,
                           .action = {lang_get_string("img_nav", "Goto"), "signal-img-mng-goto-image",
                                      clv_strdup_printf("pos=%d", file.position)}});
    }
    return missing;
}
