/*
 * Carries out what people do to the pages of a job: delete and bring back, mark, move, put place
 * holders, and undo or purge versions. Each change to the list begins an img_work or an
 * img_transaction, prepares files and entries, and comes into force with the commit at its end. A
 * function that returns early leaves out that commit. File changes are mostly gathered in
 * file_moves first, so that all places are saved before the first one is touched. The functions
 * that return int give 0 for success, also where nothing had to be done, and 1 for failure.
 */
#include "imgmng/img_edit.h"

#include "config/kvn_cfg.h"
#include "foundation/clv_file.h"
#include "foundation/clv_lex.h"
#include "foundation/clv_path.h"
#include "imgmng/img_page.h"
#include "imgmng/img_transaction.h"
#include "imgmng/img_work.h"
#include "naming/name_sym_cfg.h"
#include "scan/usr_msg.h"

#include <algorithm>
#include <cstddef>
#include <map>
#include <span>

namespace
{

bool exists(const std::string &path) { return clv_exists(path.c_str()); }

// Files that change their places, and files that go.
struct file_moves {
    std::vector<std::pair<std::string, std::string>> moved;
    std::vector<std::string> removed;

    // What is at the target goes, whether or not there is something to come.
    void add(const std::string &from, const std::string &to)
    {
        // Both files are looked for now and not in carry_out(), so the moves must be gathered when
        // the files are in their final state before the change.
        if (exists(to))
            removed.push_back(to);
        if (exists(from))
            moved.emplace_back(from, to);
    }
    bool carry_out(img_change &files) const
    {
        // Both ends of a move are saved, since the one is emptied and the other filled. Removing
        // comes before renaming, so the targets are free when the files arrive.
        std::vector<std::string> places = removed;
        for (const auto &[from, to] : moved)
            places.insert(places.end(), {from, to});
        if (!files.save(places))
            return false;
        for (const std::string &file : removed)
            if (!files.remove(file))
                return false;
        for (const auto &[from, to] : moved)
            if (!files.rename(from, to))
                return false;
        return true;
    }
};

int change_entry(const std::shared_ptr<img_store> &store, int slot,
                 const std::function<bool(img_work &work, img_list_entry &entry)> &change,
                 const img_edit_wait &wait = {})
{
    const auto work = img_work::begin(store, wait);
    // A slot without data belongs to no page any more; it may have been deleted while this waited
    // for its turn.
    if (!work || file_list_get_data(work->list, slot).empty())
        return 1;
    img_list_entry entry = work->entry(slot);
    // `entry` is a copy, and the list sees it only when `change` has succeeded. If it returns
    // false, nothing is committed.
    return change(*work, entry) && work->set_entry(slot, entry) && work->commit(slot) ? 0 : 1;
}

// The page as it is, and as it was scanned, each with its place in the deleted area.
void add_deleted(file_moves &moves, const img_paths &paths, const std::string &id, bool back)
{
    // The number -1 stands for the current file and 0 for the page as first scanned. Versions in
    // between have no place in the deleted area, so the caller has to remove them.
    for (const img_file_kind &kind : IMG_FILE_KINDS)
        for (const int version : {-1, 0}) {
            if (version == 0 && !kind.has_versions)
                continue;
            const std::string place = paths.file(kind, id, version),
                              deleted = paths.deleted(kind, version == 0);
            // The target is cleared even if this page has no such file, or a file of the page
            // deleted before would be taken for one of this page.
            back ? moves.add(deleted, place) : moves.add(place, deleted);
        }
}

// The name of one that lies in the mask.
bool is_region(const std::string &mask, const std::string &name)
{
    // The closing quote belongs to the search: without it the name "Sum" would be found in a
    // region called "Sum2".
    return mask.find("masking_name=\"" + lex_esc_str(name) + '"') != mask.npos;
}

// What a person typed at a page stays, whatever is taken back. Only the name of the region that was cut out
// goes with the cut.
bool keep_texts(img_work &work, int slot, int version, img_page_texts typed)
{
    // To be called when the older files are back in place: `typed` was read before that, and this
    // reads what the older version holds.
    const img_page_texts before = img_page_get_texts(*work.store, slot);
    // A name that is a region in the mask of this version came from the cut that is being taken
    // back, so the older name returns.
    if (is_region(img_page_get_mask(*work.store, slot, version).value_or(""), typed.masking_name))
        typed.masking_name = before.masking_name;
    const std::string info = img_put_place(work.paths, PUT_INFO, img_page_id(slot, work.entry(slot))),
                      text = typed == before ? "" : img_page_with_texts(info, typed);
    return text.empty() || work.files.write(text, info);
}

// The page goes on with fewer versions, and with the tools that lie on it.
bool keep_masks(img_work &work, const std::string &id, int last, int version)
{
    const std::string vr = img_put_place(work.paths, PUT_VIRTUAL_RESCAN_FILE, id);
    const auto text = img_page_keep_masks(vr, last, version);
    // No text means failure, an empty one that nothing has to change. The file is saved before it
    // is written, because writing replaces it.
    return text && (text->empty() || (work.files.save({vr}) && work.files.write(*text, vr)));
}

// What the fields of a page hold, by their storage and name.
std::map<std::string, std::string> index_values(const std::string &file, const std::string &group)
{
    std::map<std::string, std::string> values;
    const auto cfg = exists(file) ? kvn_cfg_read(file.c_str()) : nullptr;
    for (const char *const storage : {"local", "persistent"})
        if (cfg)
            kvn_cfg_var_foreach(cfg->root, group + '.' + storage, [&](const kvn_cfg_item &item) {
                // The storage is part of the key, so that fields of one name in "local" and
                // "persistent" stay apart. Without a readable file the map is empty.
                values[std::string(storage) + '.' + item.name()] = name_cfg_text(item);
            });
    return values;
}

// A person has done something to a page since this version of another one was cut into it. What stands at
// both came along.
bool is_worked_on(const img_work &work, int part, int whole, int version)
{
    const img_store &store = *work.store;
    const img_list_entry entry = work.entry(part);
    const img_page_texts texts = img_page_get_texts(store, part),
                         first = img_page_read_texts(work.paths.file(INFO_FILE, work.id(whole), version));
    // Marks count only where the whole page lacks them: 3 at the part and 1 at the whole leave 3 &
    // ~1 = 2, so somebody set one. A mask that cannot be read is unequal to "" too, and so the
    // page counts as worked on and is kept.
    if (entry.version != 0 || entry.mark & ~work.entry(whole).mark ||
        entry.flags & (TODO_PRESENT | DONE_PRESENT) || img_page_get_mask(store, part, 0) != "" ||
        texts.user_name != first.user_name || texts.user_text != first.user_text ||
        !(texts.masking_name.empty() || texts.masking_name == first.masking_name ||
          is_region(img_page_get_mask(store, whole, version).value_or(""), texts.masking_name)))
        return true;
    const std::string group = clv_split_path_file(store.job_files).file;
    const auto values_of = [&](int slot) {
        return index_values(img_put_place(work.paths, PUT_CMD, work.id(slot)), group);
    };
    const auto own = values_of(part), others = values_of(whole),
               usual = index_values(gen_path({store.job_files, "page-index"}), group);
    // A filled field counts as a person's work only if its value is neither that of the whole page
    // nor the usual one of the job. Empty fields tell nothing.
    return std::ranges::any_of(own, [&](const auto &field) {
        const auto is_in = [&field](const auto &values) {
            const auto other = values.find(field.first);
            return other != values.end() && other->second == field.second;
        };
        return !field.second.empty() && !is_in(others) && !is_in(usual);
    });
}

// The page goes back to this version: what was cut out beside it since is in it again.
bool remove_parts(img_work &work, int slot, int version, file_moves &moves, std::vector<int> *stay)
{
    const std::string vr = img_put_place(work.paths, PUT_VIRTUAL_RESCAN_FILE, work.id(slot));
    std::vector<img_page_part> parts = img_page_get_parts(vr);
    const size_t before = parts.size();
    for (const auto &[from, part, brought_by] : parts) {
        const img_list_entry entry = work.entry(part);
        // When the page goes back to version 1, parts cut out of versions 1 and 2 are looked at,
        // while those from version 0 remain. The comparison of brought_by protects a new picture
        // that now has the same slot.
        if (from < version || !*entry.image || entry.brought_by != brought_by) // deleted, or another picture
            continue;
        if (is_worked_on(work, part, slot, from)) {
            if (stay)
                stay->push_back(part);
            continue;
        }
        // The files are only noted here. They go when the caller carries out `moves`, whereas the
        // entry is taken from the list at once.
        for (const std::string &file : work.paths.all(work.id(part), true))
            if (exists(file))
                moves.removed.push_back(file);
        if (file_list_del(work.list, part) != 0)
            return false;
    }
    // Parts that stay are dropped from here as well: they are pages of their own from now on, and
    // a later undo does not touch them.
    std::erase_if(parts, [version](const img_page_part &part) { return part.version >= version; });
    return parts.size() == before ||
           (work.files.save({vr}) && work.files.write(img_page_with_parts(vr, parts), vr));
}

} // namespace

int img_mng_del(const std::shared_ptr<img_store> &store, const img_seen &page)
{
    file_list_pass_next(*store->list, page.slot);
    const auto work = img_work::begin(store);
    // Asked with the turn in hand: the page that the user saw may have been deleted or replaced
    // while this waited.
    if (!work || !store->has(page))
        return 1;
    const int slot = page.slot;
    const img_list_entry entry = work->entry(slot);
    const std::string id = img_page_id(slot, entry), record = work->paths.deleted_entry();
    file_moves moves;
    add_deleted(moves, work->paths, id, false);
    // Version 0 is left out, as add_deleted() has already noted its move.
    for (const img_file_kind &kind : IMG_FILE_KINDS)
        for (int version = 1; kind.has_versions && version < IMG_VERSIONS; ++version)
            if (const std::string file = work->paths.file(kind, id, version); exists(file))
                moves.removed.push_back(file);

    img_list_head &head = work->head;
    if (!(entry.flags & PLACEHOLDER_PRESENT))
        ++(entry.side ? head.cnt_deleted_back : head.cnt_deleted_front);
    else if (!entry.side)
        ++head.cnt_deleted_placeholder;
    // The record is written over by each deletion, so only the page deleted last can come back. It
    // holds the entry, from which img_mng_insert_deleted() builds the page again.
    return moves.carry_out(work->files) && work->files.save({record}) &&
                   work->files.write(img_list_data(entry), record) && file_list_del(work->list, slot) == 0 &&
                   work->commit(0)
               ? 0
               : 1;
}

bool img_mng_has_deleted(const img_store &store) { return exists(store.paths.deleted_entry()); }

int img_mng_insert_deleted(const std::shared_ptr<img_store> &store, int beside, bool before, int *inserted)
{
    const auto work = img_work::begin(store);
    const std::string record = store->paths.deleted_entry();
    const auto data = work ? clv_read_file(record.c_str()) : std::nullopt;
    if (!data)
        return 1;
    img_list_entry entry = img_list_record<img_list_entry>(*data);
    // The old id belonged to the old slot. The page gets a new one from its new slot, which is
    // known only after add_entry().
    img_list_set_id(entry, "");
    const int slot = work->add_entry(img_list_data(entry), beside, before);
    if (slot <= 0)
        return 1;
    const std::string id = img_mng_gen_file_id(slot);
    // Leftovers under the new id go first, in all versions. The moves further down clear only the
    // current places and those of version 0.
    file_moves moves;
    for (const std::string &file : work->paths.all(id, true))
        if (exists(file))
            moves.removed.push_back(file);
    if (!moves.carry_out(work->files))
        return 1;
    // The record goes too, so a deleted page comes back only once.
    moves = {.moved = {}, .removed = {record}};
    add_deleted(moves, work->paths, id, true);
    if (!moves.carry_out(work->files))
        return 1;

    img_list_set_id(entry, id);
    // What cannot be read is known by the page's number until somebody has mended it.
    if (img_page_read_vr(img_put_place(work->paths, PUT_VIRTUAL_RESCAN_FILE, id))) {
        // At most the page as first scanned came along, so the count becomes 1 or 0 whatever it
        // was. An entry with a count of 3 and a file 0 goes on with 1, and keep_masks() is told of
        // both numbers.
        const int version = std::exchange(entry.version, exists(work->paths.file(IMAGE_FILE, id, 0)) ? 1 : 0);
        if (!keep_masks(*work, id, entry.version, std::max(version, 0)))
            return 1;
    }
    img_list_head &head = work->head;
    head.flags |= entry.flags & ZONES_UNREAD ? uint32_t{PAGES_UNREAD} : 0;
    ++(entry.flags & PLACEHOLDER_PRESENT ? head.cnt_insert_deleted_placeholder
       : entry.side                      ? head.cnt_insert_deleted_back
                                         : head.cnt_insert_deleted_front);
    if (!work->set_entry(slot, entry) || !work->commit(slot, PUT_INSERT_DELETED, 1))
        return 1;
    // Set only after the commit, so a failed call leaves the caller's variable alone.
    if (inserted)
        *inserted = slot;
    return 0;
}

int img_mng_mark(const std::shared_ptr<img_store> &store, int slot, bool on, const img_edit_wait &wait)
{
    // Only the lowest bit is this mark; the others are kept. If it is right already, nobody has to
    // wait for a turn.
    if ((store->entry(slot).mark & 1) == int{on})
        return 0;
    const auto mark = [on](img_work &, img_list_entry &entry) {
        entry.mark = on ? entry.mark | 1 : entry.mark & ~1;
        return true;
    };
    return change_entry(store, slot, mark, wait);
}

int img_mng_mark_pages(const std::shared_ptr<img_store> &store, int first, int last, bool on,
                       const img_edit_wait &wait)
{
    const auto work = img_work::begin(store, wait);
    if (!work)
        return 1;
    // A `first` of 0 extends the range back to the nearest page that already has the wanted state.
    // If page 3 is marked and `last` is 7, the search stops at 3 and pages 4 to 7 are marked. If
    // there is none before `last`, nothing happens.
    if (first == 0) {
        int before = last - 1;
        while (before > 0 && (work->entry(file_list_nth(work->list, before)).mark & 1) != int{on})
            --before;
        if (before == 0)
            return 0;
        first = before + 1;
    }
    int position = first - 1;
    std::vector<std::pair<int, std::string>> changed;
    // Only the start of an entry, up to the mark: a large job has a hundred megabytes of them.
    constexpr size_t UP_TO_MARK = offsetof(img_list_entry, mark) + sizeof(img_list_entry::mark);
    file_list_foreach(work->list, first, [&](int slot, const std::string &data) {
        auto entry = img_list_record<img_list_entry>(data);
        if (++position > last || (entry.mark & 1) == int{on})
            return 0;
        // The bit is known to differ here, so flipping it sets the wanted state.
        entry.mark ^= 1;
        changed.emplace_back(slot, img_list_data(entry).substr(0, UP_TO_MARK));
        return 0;
    });
    constexpr size_t TOGETHER = 1000; // who leafs meanwhile does not wait for all
    // 2500 changed pages go in blocks of 1000, 1000 and 500.
    for (std::span rest(changed); !rest.empty(); rest = rest.subspan(std::min(TOGETHER, rest.size())))
        if (!file_list_set_data_of(work->list, rest.first(std::min(TOGETHER, rest.size()))))
            return 1;
    return changed.empty() || work->commit(0) ? 0 : 1;
}

int img_mng_check_notes(const std::shared_ptr<img_store> &store, int slot, const img_edit_wait &wait)
{
    const img_list_entry before = store->entry(slot);
    const auto notes =
        clv_usr_msg_read(clv_usr_msg_create_file(store->paths.capture, img_page_id(slot, before)));
    // Notes that cannot be read leave the flags as they are, instead of looking like a page
    // without notes.
    if (!*before.image || !notes)
        return 1;
    // One open and one finished note set both flags. New and empty notes set none, so a page with
    // nothing else loses both.
    uint32_t flags = 0;
    for (const usr_msg &note : *notes)
        if (note.id != NOTE_NEW && note.state != NOTE_EMPTY)
            flags |= note.state == NOTE_DONE ? DONE_PRESENT : TODO_PRESENT;
    if (flags == (before.flags & (TODO_PRESENT | DONE_PRESENT)))
        return 0;
    const auto tell = [flags](img_work &, img_list_entry &entry) {
        // Applied to the entry as it is when the turn has come; its other flags may have changed
        // since `before` was read.
        entry.flags = (entry.flags & ~uint32_t{TODO_PRESENT | DONE_PRESENT}) | flags;
        return true;
    };
    return change_entry(store, slot, tell, wait);
}

int img_mng_put_place_holder(const std::shared_ptr<img_store> &store, const img_place &place,
                             const std::string &user_name)
{
    const auto page = img_transaction::begin(store, place);
    if (!page || page->new_image(IMG_TYPE_PLACEHOLDER, 0, place.before) != 0)
        return 1;
    const std::string file = page->work_file("placeholder-info");
    const auto info = kvn_cfg_new(file.c_str(), LOCK_MODE_NONE);
    kvn_cfg_id_set_str(info->root, "user_name", user_name.c_str());
    kvn_cfg_id_set_str(info->root, "format", "placeholder");
    // The info file must be whole on the disk before put_data() is given its name.
    if (kvn_cfg_write(*info) != 0 ||
        page->put_data({.typ = PUT_INFO, .file = file, .format = IMG_TYPE_PLACEHOLDER}) != 0)
        return 1;
    return page->put_data({.typ = PUT_PLACEHOLDER, .format = IMG_TYPE_PLACEHOLDER}) != 0 ||
           page->commit() != 0;
}

int img_mng_move(const std::shared_ptr<img_store> &store, const std::vector<int> &slots, int beside,
                 bool before, const std::stop_token &stop)
{
    for (const int slot : slots)
        file_list_pass_next(*store->list, slot);
    const auto work = img_work::begin(store, stop.stop_possible() ? std::optional(stop) : std::nullopt);
    if (!work || !work->find_place(beside, before))
        return 1;
    // Each page goes behind the one moved before it, which keeps the order of `slots`: 5, 2, 9 put
    // before 3 become 5, 2, 9, 3.
    for (const int slot : slots) {
        if (stop.stop_requested())
            return 1;
        // Deleted meanwhile. The next page then goes behind the last one that was still there.
        if (!store->has(slot))
            continue;
        // A page cannot go beside itself. It stays, and the following ones go behind it.
        if (slot != beside && file_list_move(work->list, slot, beside, before) != 0)
            return 1;
        beside = slot;
        before = false;
    }
    return work->commit(0) ? 0 : 1;
}

int img_mng_undo_version_files(const std::shared_ptr<img_store> &store, int slot, std::vector<int> *stay)
{
    if (store->entry(slot).version == 0)
        return 0;
    return change_entry(store, slot, [slot, stay](img_work &work, img_list_entry &entry) {
        const std::string id = img_page_id(slot, entry);
        // Asked again, for somebody else may have undone the last version while this waited. A
        // mask that cannot be read stops the undo before any file is touched.
        if (entry.version == 0 || !img_page_get_mask(*work.store, slot, entry))
            return false;
        // The lowered count is also the number of the version that returns: from a count of 2,
        // file 1 becomes the current one and the count is 1.
        const int version = --entry.version;
        if (version == 0)
            entry.flags &= ~uint32_t{VIRTUAL_RESCAN_PRESENT};
        file_moves moves;
        uint32_t present = 0, all = 0;
        for (const img_file_kind &kind : IMG_FILE_KINDS) {
            if (!kind.has_versions)
                continue;
            const std::string old = work.paths.file(kind, id, version);
            moves.add(old, work.paths.file(kind, id));
            all |= kind.flag;
            present |= exists(old) ? kind.flag : 0;
        }
        if (moves.moved.empty())
            return true; // without such files the page stays as it is
        // For kinds with versions the flags now tell which files the older version really has;
        // other flags stay.
        entry.flags = (entry.flags & ~all) | present;
        // Read before carry_out() replaces the info file in which these texts stand.
        const img_page_texts typed = img_page_get_texts(*work.store, slot);
        // remove_parts() comes first, as it compares with files of older versions that carry_out()
        // moves away, and adds files to `moves`. The texts come last, because they go into the
        // info file that has returned.
        return remove_parts(work, slot, version, moves, stay) && moves.carry_out(work.files) &&
               keep_texts(work, slot, version, typed);
    });
}

int img_mng_purge_version_files(const std::shared_ptr<img_store> &store, int slot)
{
    if (store->entry(slot).version == 0)
        return 0;
    return change_entry(store, slot, [slot](img_work &work, img_list_entry &entry) {
        const std::string id = img_page_id(slot, entry);
        const int versions = std::min(entry.version, IMG_VERSIONS);
        file_moves moves;
        // With a count of 4 the files 1, 2 and 3 go, while version 0 and the current page stay.
        // One undo then leads straight back to the first scan.
        for (const img_file_kind &kind : IMG_FILE_KINDS)
            for (int version = 1; kind.has_versions && version < versions; ++version)
                if (const std::string file = work.paths.file(kind, id, version); exists(file))
                    moves.removed.push_back(file);
        entry.flags &= ~uint32_t{VIRTUAL_RESCAN_PRESENT};
        // The old count is still needed, so that keep_masks() knows from which version to which
        // the page goes.
        const int version = std::exchange(entry.version, 1);
        return moves.carry_out(work.files) && keep_masks(work, id, 1, version);
    });
}
