/*
 * Brings pages into a job as one change: appended, inserted, in place of old ones, or as a new
 * version of a page. The order of calls is begin, then for each page new_image or insert_image
 * followed by put_data for its files, and at last commit. The calls share entry_, id_ and slot_ of
 * the page in hand, and current_, behind or before which the next one goes. Entries go through
 * work_ and files through work_->files, which saves what is overwritten. Once commit has taken
 * work_ away, further calls return 1.
 */
#include "imgmng/img_transaction.h"

#include "config/kvn_cfg.h"
#include "foundation/clv_file.h"
#include "foundation/log.h"
#include "imgmng/img_position.h"
#include "platform/file_turn.h"
#include "scan/img_msg.h"

#include <algorithm>
#include <cstring>
#include <fstream>

namespace
{

// Where each kind of file goes.
struct put_row {
    // The folder alone does not name a kind: info, messages and rescan data all lie in
    // FOLDER_INFO, and the suffix tells them apart.
    int typ;
    img_folder folder;
    const char *suffix;
};
constexpr put_row PUTS[] = {
    {PUT_PREVIEW, FOLDER_PREVIEWS, ""},
    {PUT_IMAGE, FOLDER_IMAGES, ""},
    {PUT_INFO, FOLDER_INFO, ""},
    {PUT_THUMBNAIL, FOLDER_THUMBNAILS, ""},
    {PUT_SPECIAL, FOLDER_SPECIAL, ""},
    {PUT_CMD, FOLDER_CMD, ""},
    {PUT_MESSAGE, FOLDER_INFO, ".kvn-msg"},
    {PUT_VIRTUAL_RESCAN_FILE, FOLDER_INFO, ".vr"},
};

// A type without a row in PUTS, such as PUT_PLACEHOLDER, gives null; put_data then changes the
// entry and places no file.
const img_file_kind *kind_of(int typ) // null: no file
{
    for (const put_row &row : PUTS)
        for (const img_file_kind &kind : IMG_FILE_KINDS)
            if (row.typ == typ && kind.folder == row.folder && strcmp(kind.suffix, row.suffix) == 0)
                return &kind;
    return nullptr;
}

// What a page counts as, by the mode that brought it.
struct counter_row {
    // Pointers to members of the head, so that one loop in count serves each mode.
    // PUT_VIRTUAL_RESCAN has no row: a rescan and its parts are not counted as new pages.
    int mode;
    int32_t img_list_head::*front, img_list_head::*back, img_list_head::*placeholder;
};
constexpr counter_row COUNTERS[] = {
    {PUT_APPEND, &img_list_head::cnt_scan_front, &img_list_head::cnt_scan_back,
     &img_list_head::cnt_placeholder},
    {PUT_INSERT, &img_list_head::cnt_scan_front, &img_list_head::cnt_scan_back,
     &img_list_head::cnt_placeholder},
    {PUT_REPLACE, &img_list_head::cnt_replace_scan_front, &img_list_head::cnt_replace_scan_back,
     &img_list_head::cnt_replace_placeholder},
    {PUT_INSERT_DELETED, &img_list_head::cnt_insert_deleted_front, &img_list_head::cnt_insert_deleted_back,
     &img_list_head::cnt_insert_deleted_placeholder},
};

constexpr uint32_t OF_THE_PAGE = // whatever picture it has
    MESSAGE_PRESENT | TODO_PRESENT | DONE_PRESENT | CMD_FILE_PRESENT;

} // namespace

// A version asked of a kind that has none is ignored, and the path of the current file comes back.
std::string img_put_place(const img_paths &paths, int typ, const std::string &id, int version)
{
    const img_file_kind *kind = kind_of(typ);
    return kind ? paths.file(*kind, id, kind->has_versions ? version : -1) : "";
}

std::unique_ptr<img_transaction> img_transaction::begin(std::shared_ptr<img_store> store,
                                                        const img_place &place,
                                                        const std::optional<std::stop_token> &wait)
{
    std::unique_ptr<img_work> work = img_work::begin(std::move(store), wait);
    // No work, no transaction: the caller gets null when img_work::begin gives none.
    return std::unique_ptr<img_transaction>(work ? new img_transaction(std::move(work), place) : nullptr);
}

// is_other_ says that the slot no longer holds the page the caller saw, because it was emptied or
// has another picture since. Without a given limit, changes_ is one below this change's own
// number: 11 in change 12.
img_transaction::img_transaction(std::unique_ptr<img_work> work, const img_place &place)
    : work_(std::move(work)),
      mode_(place.mode),
      changes_(place.changes ? place.changes : work_->head.trans_count - 1),
      current_(place.slot),
      is_other_(current_ > 0 && !work_->store->has(place.seen()))
{
    // No real sheet has the number 0, so the comparison in find_place cannot succeed, and scanned
    // pages do not overwrite a picture the caller never saw.
    if (is_other_ && mode_ == PUT_REPLACE)
        old_sheet_ = 0;
}

// ---- a page ----

// The slot of the next page, or -1.
int img_transaction::find_place(bool before, bool is_scanned)
{
    // The first image takes the page at current_, later ones the next that img_next_older finds.
    // Scanned images replace just the pages of one sheet. With old pages brought by 5, 5 and 6, a
    // scan of three replaces the first two; the third meets 6, not 5, and is inserted, so the page
    // of the next sheet stays. Images that were not scanned go on replacing.
    if (how_ == PUT_REPLACE) {
        const int replaced = images_ == 0 ? current_
                             : current_   ? img_next_older(work_->list, current_, changes_)
                                          : 0;
        const int sheet = replaced > 0 ? work_->entry(replaced).brought_by : 0;
        const bool stays = std::exchange(is_other_, false);
        if (replaced > 0 && !stays && (!old_sheet_ || !is_scanned || (sheet > 0 && sheet == old_sheet_))) {
            old_sheet_ = sheet;
            return replace(replaced) ? replaced : -1;
        }
        // An old page that must stay gets the new one as its neighbour. If there is no old page
        // left, the mode stays PUT_REPLACE: the page goes to the end, but count still books it as
        // a replacement.
        how_ = replaced > 0 ? PUT_INSERT : PUT_REPLACE;
    }
    const bool at_the_end = how_ == PUT_APPEND || how_ == PUT_REPLACE;
    const int slot = work_->add_entry(img_list_data(entry_), at_the_end ? 0 : current_, before);
    id_ = img_mng_gen_file_id(slot);
    is_new_ = true;
    // Something may lie there of a page that never came into the list.
    for (const std::string &file : work_->paths.all(id_, false))
        if (slot > 0 && clv_unlink(file.c_str()) != 0)
            return -1;
    return slot;
}

// The page goes with all its versions; its index values and texts stay, and what was said about it.
bool img_transaction::replace(int slot)
{
    id_ = work_->id(slot);
    is_new_ = false;
    renewed_.push_back(id_);
    std::vector<std::string> old;
    // Kinds whose flag is in OF_THE_PAGE, and the .img-msg files, are left out and so survive.
    // Version -1 is the current file and is listed even if absent; numbered versions are listed
    // only if they exist.
    for (const img_file_kind &kind : IMG_FILE_KINDS)
        if (!(kind.flag & OF_THE_PAGE) && strcmp(kind.suffix, ".img-msg") != 0)
            for (int version = -1; version < (kind.has_versions ? IMG_VERSIONS : 0); ++version)
                if (const std::string file = work_->paths.file(kind, id_, version);
                    version < 0 || clv_exists(file.c_str()))
                    old.push_back(file);
    entry_.flags = work_->entry(slot).flags & OF_THE_PAGE;
    unread_ = img_zones_unread(*work_->store, slot);
    if (!work_->files.save(old))
        return false;
    const std::string info = place(PUT_INFO);
    // Held until the function returns, so that nobody can type between the reading of the texts
    // and the writing of the info file, which would lose what was typed.
    const file_turn typing(info);
    texts_ = img_page_get_texts(*work_->store, slot);
    // They never leave their place, where somebody may type.
    const bool has_texts = texts_ != img_page_texts();
    for (const std::string &file : old)
        if (!(has_texts && file == info) && !work_->files.remove(file))
            return false;
    // With texts the info file was not removed above; it is overwritten here with one that holds
    // nothing but the texts.
    return !has_texts || write(img_page_with_texts("", texts_), info);
}

// The page's files become those of an earlier version, and the new ones take their places.
bool img_transaction::new_version()
{
    // With entry_.version 2, the current files become those of version 2 and the entry goes on
    // with 3. The list entry on disk changes later, when add_image calls set_entry.
    slot_ = current_;
    entry_ = work_->entry(slot_);
    id_ = work_->id(slot_);
    renewed_.push_back(id_);
    const int version = entry_.version;
    std::vector<std::string> places;
    for (const img_file_kind &kind : IMG_FILE_KINDS)
        if (kind.has_versions)
            places.insert(places.end(),
                          {work_->paths.file(kind, id_), work_->paths.file(kind, id_, version)});
        else if (strcmp(kind.suffix, ".vr") == 0)
            places.push_back(work_->paths.file(kind, id_));
    if (!work_->files.save(places))
        return false;
    for (const img_file_kind &kind : IMG_FILE_KINDS) {
        const std::string now = work_->paths.file(kind, id_), old = work_->paths.file(kind, id_, version);
        if (!kind.has_versions)
            continue;
        const bool is_info = kind.folder == FOLDER_INFO; // somebody may type there until the new one comes
        // If a kind has no current file, an old one under the number is removed, or it would pass
        // for part of this version.
        if (!(!clv_exists(now.c_str()) ? work_->files.remove(old)
              : is_info                ? work_->files.copy(now, old)
                                       : work_->files.rename(now, old)))
            return false;
        // place_file reads this copy for take_over, to carry settings and names into the new info
        // file.
        if (is_info)
            info_before_ = old;
    }
    // What a version that was taken back had on it has the same number.
    const std::string vr = place(PUT_VIRTUAL_RESCAN_FILE);
    const auto masks = img_page_keep_masks(vr, version, version);
    if (!masks || (!masks->empty() && !write(*masks, vr)))
        return false;
    left_version_ = version;
    entry_.version = version + 1;
    // The flags of the old picture files go, and put_data sets them again as the new files come. A
    // page that still waits for its zones keeps waiting.
    entry_.flags = (entry_.flags & (OF_THE_PAGE | ZONES_UNREAD)) | VIRTUAL_RESCAN_PRESENT;
    // The drawings of the version just left are carried over to the new one.
    return set_mask(img_page_get_mask(*work_->store, slot_, version).value_or("")) == 0;
}

// What is read from the page later goes into its index values.
bool img_transaction::await_zones(bool has_zones, int original)
{
    // Collects the fields still to be read: from the original page if there is one, from the mask
    // for new pages, and from the page before if that waits too. unread_ may already hold those of
    // a replaced page. A field that is there keeps its value; add brings in missing names with an
    // empty one.
    const img_store &store = *work_->store;
    if (original)
        unread_.fields = img_zones_own(store, original); // which stand there when nothing else is read
    mask_ = has_zones && store.new_page_mask ? store.new_page_mask() : "";
    const auto add = [this](const std::string &field) {
        if (std::ranges::find(unread_.fields, field, [](const auto &each) { return each.first; }) ==
            unread_.fields.end())
            unread_.fields.emplace_back(field, "");
    };
    std::ranges::for_each(img_zones_fields(mask_), add);
    if (const int previous = is_new_ ? file_list_prev(work_->list, slot_) : 0; previous > 0)
        for (const auto &[field, before] : img_zones_unread(store, previous).fields) // it may wait itself
            add(field);
    // 0 means that nothing waits; otherwise it is the number of this change. The mask alone is
    // enough to make the page wait, even if it names no field.
    unread_.since = mask_.empty() && unread_.fields.empty() ? 0 : work_->head.trans_count;
    if (!unread_.since)
        return true;
    entry_.flags |= ZONES_UNREAD;
    work_->head.flags |= PAGES_UNREAD;
    // A replaced page kept its index values, and those of the fields to be read belong to the old
    // picture. The file is saved before it is overwritten.
    if (const std::string values = place(PUT_CMD); !is_new_ && clv_exists(values.c_str())) {
        const std::string text = img_zones_empty(store, values, unread_); // empty: of a damaged one
        if (!text.empty() && !(work_->files.save({values}) && work_->files.write(text, values)))
            return false;
    }
    return write_unread();
}

bool img_transaction::write(const std::string &text, const std::string &place)
{
    if (text.empty()) // nobody knows what stands there
        return false;
    const std::string file = work_->files.work_file("text");
    std::ofstream out(file, std::ios::binary); // to be synced with the page
    // The flush brings out a failed write, as on a full disk, before the file is taken to its
    // place.
    return !(out << text << std::flush).fail() && work_->files.take(file, place);
}

bool img_transaction::write_unread()
{
    const std::string vr = place(PUT_VIRTUAL_RESCAN_FILE);
    return write(img_zones_write(vr, unread_, mask_), vr);
}

int img_transaction::new_image(int format, uint32_t flags, bool before, int original)
{
    // Set anew for each image, as find_place may have turned a replacement into an insertion for
    // the one before.
    how_ = mode_;
    return add_image(format, flags, before, original);
}

int img_transaction::insert_image(int format, uint32_t flags, bool before)
{
    how_ = PUT_INSERT;
    return add_image(format, flags, before, 0);
}

int img_transaction::add_image(int format, uint32_t flags, bool before, int original)
{
    if (!work_)
        return 1;
    // The caller's ZONES_UNREAD is a request and is cut from the flags; await_zones sets it in the
    // entry if something really waits.
    const bool has_zones = flags & (SCANNED_IMAGE_PRESENT | ZONES_UNREAD);
    flags &= ~uint32_t{ZONES_UNREAD};
    // The first image of a rescan becomes a new version of the page at current_, and fails if
    // another picture has come there. Further images are parts cut from the same page and get
    // slots of their own.
    if (mode_ == PUT_VIRTUAL_RESCAN && images_ == 0) {
        if (current_ == 0 || is_other_ || !new_version())
            return 1;
    } else {
        if (mode_ == PUT_VIRTUAL_RESCAN) {
            flags |= MASKED_IMAGE_PRESENT;
            // Must come before the exchange below, which empties entry_.
            format = entry_.format; // a rescan leaves it as it was scanned
        }
        const img_list_entry whole = std::exchange(entry_, {}); // of whose parts this is one, in a rescan
        unread_ = {};
        const int slot = find_place(before, flags & SCANNED_IMAGE_PRESENT);
        if (slot <= 0) {
            LogPrint(LOG_TIME, "img_transaction: ERROR no place for a page behind %d\n", current_);
            return 1;
        }
        slot_ = slot;
        img_list_set_id(entry_, id_);
        // The sign tells scanned pages from others: in change 12 they get 12, the rest -12.
        // find_place relies on it when it asks for sheet > 0.
        entry_.brought_by =
            flags & SCANNED_IMAGE_PRESENT ? work_->head.trans_count : -work_->head.trans_count;
        entry_.format = format;
        if (mode_ == PUT_VIRTUAL_RESCAN) {
            entry_.side = whole.side;
            entry_.mark = whole.mark;
        }
        if (mode_ == PUT_VIRTUAL_RESCAN)
            parts_.push_back({left_version_, slot, entry_.brought_by});
        // The next image takes its place from this one, so a row of pages stays in its order.
        current_ = slot;
        if (!await_zones(has_zones, original))
            return 1;
    }
    ++images_;
    entry_.flags |= flags;
    if (!work_->set_entry(slot_, entry_))
        return 1;
    if (is_new_)
        file_list_set_nth_by_pos(work_->list, slot_); // who passed it a moment ago saw no page yet
    return 0;
}

// ---- its files ----

void img_transaction::count(bool placeholder)
{
    // In append, a scanned front page adds to cnt_scan_front, an imported one just to
    // cnt_image_imported. In replace, the scanned one adds to cnt_replace_scan_front and
    // cnt_scan_front, the imported one to cnt_image_imported and cnt_replace_scan_front. A
    // placeholder adds to its own counter alone.
    for (const counter_row &row : COUNTERS) {
        if (row.mode != how_)
            continue;
        const bool imported = !placeholder && entry_.flags & IMPORTED_IMAGE_PRESENT;
        if (imported)
            ++work_->head.cnt_image_imported;
        if (!imported || how_ == PUT_REPLACE)
            ++(work_->head.*(placeholder ? row.placeholder : entry_.side ? row.back : row.front));
        if (how_ == PUT_REPLACE && !placeholder && !imported)
            ++(entry_.side ? work_->head.cnt_scan_back : work_->head.cnt_scan_front);
    }
}

// A rescanned page keeps its name, its texts, and what only the scanner knew.
bool img_transaction::take_over(const std::string &info_file, const kvn_cfg *before) const
{
    static constexpr const char *KEPT[] = {
        "user_name",     "settings",        "user_text",       "format",
        "format_id",     "image_dpi",       "image_ppi",       "preview_dpi",
        "preview_ppi",   "preview_x_dpi",   "preview_y_dpi",   "thumbnail_dpi",
        "thumbnail_ppi", "thumbnail_x_dpi", "thumbnail_y_dpi", "drx_xmp_name_space"};
    const auto now = kvn_cfg_open(info_file.c_str(), LOCK_MODE_NONE);
    // If either file cannot be read there is nothing to carry over, and that does not make the
    // rescan fail.
    if (!before || !now || now->read_error)
        return true;
    for (const char *name : KEPT)
        if (const kvn_cfg_item *item = before->root.child(name)) {
            kvn_cfg_item *own = now->root.child(name);
            if (!own)
                own = &now->root.append(std::make_unique<kvn_cfg_item>(item->type, name));
            own->type = item->type;
            own->value = item->value;
        }
    return kvn_cfg_write(*now) == 0;
}

// A new picture of a page does not change how a person named and described it.
bool img_transaction::keep_texts()
{
    // For the name and the description, the text from before wins and the new file's fills a gap:
    // "Invoice" before and "Scan 1" now gives "Invoice". For the masking name it is the other way
    // round.
    const img_page_texts own = img_page_get_texts(*work_->store, slot_);
    const auto first = [](const std::string &one, const std::string &other) {
        return one.empty() ? other : one;
    };
    const img_page_texts all = {first(texts_.user_name, own.user_name),
                                first(texts_.user_text, own.user_text),
                                first(own.masking_name, texts_.masking_name)}; // that of its region
    const std::string info = place(PUT_INFO), text = all == own ? "" : img_page_with_texts(info, all);
    return text.empty() || write(text, info);
}

bool img_transaction::place_file(const img_put &put, const std::string &place)
{
    img_change &files = work_->files;
    bool placed = false;
    // A new page has nothing at the place that would need saving; find_place has cleared it.
    if (!is_new_ && !files.save({place})) // its index values, and what was said about it
        return false;
    const bool is_info = put.typ == PUT_INFO, is_rescan = mode_ == PUT_VIRTUAL_RESCAN;
    std::optional<file_turn> typing;
    if (is_info && !is_new_)
        typing.emplace(place);
    // In place, the new file has already overwritten the old one, so the texts and info_before_
    // from the start of the page must do.
    if (typing && put.action != ACTION_IN_PLACE) { // what was typed since the page began is there
        info_before_ = place;
        texts_ = img_page_get_texts(*work_->store, slot_);
    }
    // Read before the switch, because info_before_ may be the very file that is overwritten there.
    const auto before = is_info && is_rescan ? kvn_cfg_read(info_before_.c_str()) : nullptr;
    switch (put.action) {
    case ACTION_MOVE: placed = files.take(put.file, place); break;
    case ACTION_COPY: placed = files.copy(put.file, place); break;
    case ACTION_LINK: placed = files.link(put.file, place); break;
    case ACTION_IN_PLACE:
        files.written(place);
        placed = clv_exists(place.c_str());
        break;
    }
    if (placed && is_info && is_rescan) {
        placed = take_over(place, before.get());
        // The next part of the rescan takes its settings and names from this one.
        info_before_ = place;
    } else if (placed && is_info && !is_new_) {
        placed = keep_texts();
    }
    return placed;
}

// Returns 1 on failure. If the drawings of this version are already the same, nothing is written
// and the result is 0.
int img_transaction::set_mask(const std::string &mask)
{
    const std::string vr = place(PUT_VIRTUAL_RESCAN_FILE);
    return mask != img_page_get_mask(*work_->store, slot_, entry_.version) &&
           !write(img_page_with_mask(vr, entry_.version, mask), vr);
}

int img_transaction::put_data(const img_put &put)
{
    // There must be a page first: slot_ is 0 until new_image or insert_image has found one.
    if (!work_ || slot_ == 0)
        return 1;
    if (mode_ != PUT_VIRTUAL_RESCAN) { // which knows only the picture
        entry_.format = put.format;
        entry_.split_count = put.split_count;
        entry_.split_page = put.split_page;
        entry_.side = put.side;
    }
    entry_.scan_time = put.scan_time;
    entry_.flags &= ~uint32_t{PLACEHOLDER_PRESENT};

    const img_file_kind *kind = kind_of(put.typ);
    const bool is_there = put.action == ACTION_IN_PLACE || clv_exists(put.file.c_str());
    // A missing thumbnail is passed over. Another kind of file that is missing goes on to
    // place_file, so that its absence makes the call fail.
    if (kind && (is_there || put.typ != PUT_THUMBNAIL)) { // not every scan has one
        if (!place_file(put, place(put.typ))) {
            LogPrint(LOG_TIME, "img_transaction: ERROR(%d) copy/rename >%s<\n", put.action, put.file.c_str());
            return 1;
        }
        entry_.flags |= kind->flag;
        // The file just placed has overwritten what await_zones wrote there, so the waiting fields
        // are written once more.
        if (put.typ == PUT_VIRTUAL_RESCAN_FILE && unread_.since && !write_unread())
            return 1;
    }
    // Drops the flags of picture files, since a placeholder has none; what waits to be read stays.
    if (put.typ == PUT_PLACEHOLDER)
        entry_.flags = PLACEHOLDER_PRESENT | (entry_.flags & ZONES_UNREAD);
    has_picture_ |= put.typ == PUT_IMAGE || put.typ == PUT_PREVIEW;
    entry_.disp = 1;
    // The preview stands for the page in the counters, so its image file does not count it a
    // second time.
    if (put.typ == PUT_PREVIEW || put.typ == PUT_PLACEHOLDER)
        count(put.typ == PUT_PLACEHOLDER);
    return work_->set_entry(slot_, entry_) ? 0 : 1;
}

int img_transaction::commit()
{
    if (!work_)
        return 1;
    if (!parts_.empty()) { // who takes the rescan back takes them back, too
        // Parts come after a successful new_version, so the front of renewed_ is the rescanned
        // page. Its file gets the parts of earlier rescans first, then the new ones.
        const std::string vr = img_put_place(work_->paths, PUT_VIRTUAL_RESCAN_FILE, renewed_.front());
        const std::vector<img_page_part> before = img_page_get_parts(vr);
        parts_.insert(parts_.begin(), before.begin(), before.end());
        if (!write(img_page_with_parts(vr, parts_), vr))
            return work_.reset(), 1;
    }
    const std::unique_ptr<img_work> work = std::move(work_); // whatever comes of it, this is over
    // What finalize had to say was about the old pictures. Who hears of the new ones looks at once.
    for (const std::string &id : renewed_)
        if (const std::string messages = img_msg_create_file(work->paths.capture, id);
            clv_exists(messages.c_str()) && work->files.save({messages}))
            img_msg_delete(work->paths.capture, id, "FinalizeExec");
    // Mode 0 tells those who listen for changes that no new picture has come.
    if (!work->commit(slot_, has_picture_ ? mode_ : 0, images_))
        return 1;
    // Where the next transaction can go on. In replace mode that is the next old page together
    // with its brought_by, by which the constructor notices if it has changed meanwhile. Slot 0
    // means that none is left, and the next image then goes to the end.
    next_ = {.mode = mode_, .slot = slot_, .changes = changes_};
    if (mode_ == PUT_REPLACE)
        next_.slot = img_next_older(work->list, slot_, changes_);
    if (mode_ == PUT_REPLACE && next_.slot)
        next_.brought_by = work->entry(next_.slot).brought_by;
    return 0;
}
