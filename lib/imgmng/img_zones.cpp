/*
 * Keeps the record of pages whose index fields wait for bar codes and texts, and brings the
 * results in. Who adds a page notes the waiting fields in its ".vr" file with img_zones_write and
 * blanks them with img_zones_empty. The reader later hands its findings to img_zones_take or
 * img_zones_store, which fill the fields and remove the note. The flag in the list entry only
 * marks candidates; img_zones_clear removes it in a change of its own. Pages have to be stored in
 * list order, since a field without a value goes on from the page before.
 */
#include "imgmng/img_zones.h"

#include "config/kvn_cfg.h"
#include "config/kvn_cfg_job_dir.h"
#include "config/kvn_cfg_text.h"
#include "foundation/clv_file.h"
#include "foundation/clv_lex.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"
#include "imgmng/img_names.h"
#include "imgmng/img_page.h"
#include "imgmng/img_transaction.h"
#include "job/page_index.h"

#include <algorithm>
#include <cstddef>
#include <map>

namespace
{

constexpr char GROUP[] = "AfterScan", SINCE[] = "AfterScan.Since";

std::string file_of(const img_store &store, int slot, int typ)
{
    return img_put_place(store.paths, typ, img_page_id(slot, store.entry(slot)));
}

std::shared_ptr<kvn_cfg> read(const std::string &file) // null: there is none
{
    return clv_exists(file.c_str()) ? kvn_cfg_read(file.c_str()) : nullptr;
}

// ---- index values ----

// Where a field may lie.
constexpr const char *LOCAL = "local", *PERSISTENT = "persistent";

// A value lies under template, storage and field: with the template "invoice", the field "Total"
// is at "invoice.local.Total" or "invoice.persistent.Total". find copes with a missing cfg, all()
// does not.
struct index_values {
    std::shared_ptr<kvn_cfg> cfg; // null: there are none
    std::string group;            // the job's template

    kvn_cfg_item &all() const { return *kvn_cfg_get_add_group(cfg->root, group); }
    kvn_cfg_item *find(const std::string &storage, const std::string &field = {}) const
    {
        return cfg ? kvn_cfg_search_item(cfg->root,
                                         group + '.' + storage + (field.empty() ? "" : '.' + field))
                   : nullptr;
    }
};

index_values values_in(const img_store &store, std::shared_ptr<kvn_cfg> cfg)
{
    return {std::move(cfg), clv_split_path_file(store.job_files).file};
}

// Numbers become text, but 0 counts as nothing written: 42 gives "42", 0 gives "". Values of other
// types count as empty, too.
std::string text_of(const kvn_cfg_item *item) // empty: nobody has written there
{
    const auto text = []<class Type>(const Type &value) -> std::string {
        if constexpr (std::is_same_v<Type, std::string>)
            return value;
        else if constexpr (std::is_integral_v<Type>)
            return value ? std::to_string(value) : "";
        else
            return {};
    };
    return item ? std::visit(text, item->value) : "";
}

void put(kvn_cfg_item *item, const std::string &text)
{
    if (item)
        img_page_put(*item, text);
}

std::string written_in(const index_values &values, const std::string &field)
{
    const std::string text = text_of(values.find(PERSISTENT, field));
    return text.empty() ? text_of(values.find(LOCAL, field)) : text;
}

// With what was found on the page, else with what stood there before, else as each new page: `first` has the
// values with which those of the job begin.
void fill(const index_values &own, const std::string &field, const std::string &found, const std::string &old,
          const index_values &first, int previous)
{
    // Found "A" beats old "B"; with nothing found "B" comes back. An empty `text` from here on
    // means that neither exists.
    const std::string &text = found.empty() ? old : found;
    for (const char *const storage : {LOCAL, PERSISTENT}) {
        // Without a text, the local value starts afresh from the job's values on each page. The
        // persistent one does so only on the first page; behind another it is emptied here and
        // taken over from that page below.
        const bool begins = text.empty() && (storage == LOCAL || previous <= 0);
        kvn_cfg_item *const group = own.find(storage), *const item = own.find(storage, field);
        // An existing item is overwritten even with an empty text. Where the storage lacks the
        // field, only something found on the page adds it, not an old text.
        if (item)
            put(item, begins ? text_of(first.find(storage, field)) : text);
        else if (group && !found.empty())
            kvn_cfg_id_set_str(*group, field, found.c_str());
    }
    if (text.empty() && previous > 0)
        page_index_take_over(own.all(), field, previous);
    else
        page_index_keep(own.all(), field);
}

} // namespace

// ---- that a page waits ----

img_unread img_zones_read(const std::string &vr_file)
{
    img_unread unread;
    const auto cfg = img_page_read_vr(vr_file);
    // -1 is not 0, so a page whose file cannot be read still counts as waiting, and
    // img_zones_clear leaves its flag alone.
    if (!cfg)
        return {.since = -1};
    if (!kvn_cfg_search_item(cfg->root, GROUP))
        return unread;
    unread.since = kvn_cfg_id_get_int(cfg->root, SINCE, 0);
    kvn_cfg_var_foreach(cfg->root, PAGE_INDEX_UNREAD, [&unread](const kvn_cfg_item &item) {
        unread.fields.emplace_back(item.name(), text_of(&item));
    });
    return unread;
}

img_unread img_zones_unread(const img_store &store, int slot)
{
    return store.entry(slot).flags & ZONES_UNREAD
               ? img_zones_read(file_of(store, slot, PUT_VIRTUAL_RESCAN_FILE))
               : img_unread();
}

std::vector<int> img_zones_pages(const img_store &store)
{
    std::vector<int> pages;
    file_list_foreach(*store.list, 0, [&pages](int slot, const std::string &data) {
        if (img_list_record<img_list_entry>(data).flags & ZONES_UNREAD)
            pages.push_back(slot);
        return 0;
    });
    return pages;
}

std::vector<int> img_zones_waiting(const std::string &capture)
{
    const auto list = file_list_open(kvn_gen_file_list_path(capture.c_str()).c_str());
    if (!list)
        return {};
    const img_store store(capture, "", list);
    std::vector<int> pages = img_zones_pages(store);
    // The flag may outlast the reading, so the ".vr" file has the last word.
    std::erase_if(pages, [&store](int slot) { return !img_zones_unread(store, slot).since; });
    return pages;
}

// Collects the names that follow "variable =" in the mask's text, in the order of their first
// appearance. If "variable = Total" stands there twice, the result has one "Total"; an empty name,
// or one with a character that no identifier may have, is left out.
std::vector<std::string> img_zones_fields(const std::string &mask)
{
    std::vector<std::string> fields;
    const auto lex = clv_lex_new({}, LEX_ONE_NUMBER | LEX_ESCAPES | LEX_KEEP_ESCAPES | LEX_NEWLINE_BLANK |
                                         LEX_NO_COMMENTS);
    clv_lex_set_buf(*lex, clv_lex_buf_mem_new(mask));
    for (clv_token token = clv_next_token(*lex); token.id > 0; token = clv_next_token(*lex)) {
        if (token.id != LEX_ID || token.text != "variable" || !lex_take(*lex, '='))
            continue;
        const clv_token name = clv_next_token(*lex);
        const bool is_name = !name.text.empty() && std::ranges::all_of(name.text, [](char letter) {
            return lex_id_char_valid(static_cast<unsigned char>(letter), true);
        });
        if (is_name && std::ranges::find(fields, name.text) == fields.end())
            fields.push_back(name.text);
    }
    return fields;
}

// The masks of the page and of the job are joined before the search, so a field that both fill
// comes once. Only local values are returned; a page without a file of values gives an empty list.
std::vector<std::pair<std::string, std::string>> img_zones_own(const img_store &store, int slot)
{
    const index_values values = values_in(store, read(file_of(store, slot, PUT_CMD)));
    const std::string of_job = store.new_page_mask ? store.new_page_mask() : "";
    std::vector<std::pair<std::string, std::string>> own;
    for (const std::string &field : img_zones_fields(img_page_get_mask(store, slot, 0).value_or("") + of_job))
        if (const std::string text = text_of(values.find(LOCAL, field)); !text.empty())
            own.emplace_back(field, text);
    return own;
}

// Returns the new text and leaves the file as it is; writing it is up to the caller. With an empty
// `mask` the one in the file stays.
std::string img_zones_write(const std::string &vr_file, const img_unread &unread, const std::string &mask)
{
    const auto cfg = img_page_read_vr(vr_file);
    if (!cfg)
        return {};
    if (!mask.empty())
        kvn_cfg_id_set_str(cfg->root, img_page_mask_id(0), mask.c_str());
    kvn_cfg_unlink_item_by_id(cfg->root, GROUP); // of the job that the page comes from
    kvn_cfg_id_set_int(cfg->root, SINCE, unread.since);
    for (const auto &[field, before] : unread.fields)
        kvn_cfg_id_set_str(cfg->root, std::string(PAGE_INDEX_UNREAD) + '.' + field, before.c_str());
    return kvn_cfg_write_text(*cfg);
}

std::string img_zones_empty(const img_store &store, const std::string &values_file, img_unread &unread)
{
    const index_values values = values_in(store, read(values_file));
    if (!values.cfg)
        return {};
    // The page's own text moves into `before`, from where fill can bring it back: "17" is blanked
    // here, and returns if the reader finds nothing. A value taken over from the page before is
    // not kept, since the field would go on from there anyway.
    for (auto &[field, before] : unread.fields) {
        if (const std::string text = written_in(values, field);
            !text.empty() && !page_index_is_taken(values.all(), field))
            before = text;
        page_index_keep(values.all(), field);
        for (const char *const storage : {LOCAL, PERSISTENT})
            put(values.find(storage, field), "");
    }
    return kvn_cfg_write_text(*values.cfg);
}

// ---- that it has been read ----

void img_zones_forget(const img_store &store, int slot)
{
    // Only the note in the file goes. The flag lies in the job's list, which needs a turn to
    // change, so it waits for img_zones_clear.
    const std::string file = file_of(store, slot, PUT_VIRTUAL_RESCAN_FILE);
    const auto cfg = clv_exists(file.c_str()) ? kvn_cfg_open(file.c_str(), LOCK_MODE_NONE) : nullptr;
    if (cfg && !cfg->read_error && kvn_cfg_search_item(cfg->root, GROUP)) {
        kvn_cfg_unlink_item_by_id(cfg->root, GROUP);
        kvn_cfg_write(*cfg); // else it is read once more, which changes nothing
    }
}

int img_zones_store(const img_store &store, int slot, int since,
                    const std::vector<std::pair<std::string, std::string>> &found,
                    const std::vector<std::string> &failed)
{
    // `since` ties the findings to one picture. If the reader began with change 7 and the page was
    // rescanned in change 9, the file says 9: the findings are dropped, and that is no error, as
    // the page waits for a new reading.
    img_unread unread = img_zones_unread(store, slot);
    if (!unread.since || unread.since != since) // read already, or it has another picture now
        return 0;
    const std::string file = file_of(store, slot, PUT_CMD);
    const index_values own =
        values_in(store, clv_exists(file.c_str()) ? kvn_cfg_open(file.c_str(), LOCK_MODE_NONE) : nullptr);
    if (!own.cfg || own.cfg->read_error) {
        LogPrint(LOG_TIME, "img_zones: ERROR open >%s<\n", file.c_str());
        return 1;
    }
    // Later values of a field replace earlier ones. Looking up a field that was not found yields
    // an empty text, which fill takes as nothing found.
    std::map<std::string, std::string> texts;
    for (const auto &[field, text] : found) {
        texts[field] = text;
        if (!std::ranges::count(unread.fields, field, [](const auto &each) { return each.first; }))
            unread.fields.emplace_back(field, ""); // the tools on the page may be others by now
    }
    const index_values first = values_in(store, read(gen_path({store.job_files, "page-index"})));
    const int previous = file_list_prev(*store.list, slot);
    bool waits = false;
    // The fields were blanked when the page came in, so a text that is there now was written
    // since, by a person or by an earlier call that left others waiting. It stays.
    for (const auto &[field, old] : unread.fields) {
        if (!written_in(own, field).empty())
            continue;
        // A failed field holds the page back only if the file has a place for it, where somebody
        // could write. Otherwise it is treated as not found, or the page would wait without end.
        if (std::ranges::count(failed, field) && (own.find(LOCAL, field) || own.find(PERSISTENT, field)))
            waits = true;
        else
            fill(own, field, texts[field], old, first, previous);
    }
    // The values are written before the note is removed. If the program stops in between, the page
    // is read again, and the fields filled here are skipped as written.
    if (!img_page_write(file, [&own] { return kvn_cfg_write(*own.cfg) == 0; }))
        return 1;
    if (!waits)
        img_zones_forget(store, slot);
    return 0;
}

int img_zones_take(const img_store &store, img_names &names, int position, int slot, int since,
                   const std::vector<std::pair<std::string, std::string>> &found,
                   const std::vector<std::string> &failed)
{
    // Here, too, the note goes only if it belongs to the picture that was read; a newer one still
    // has its reading before it.
    if (!names.has_page_index()) {
        if (img_zones_unread(store, slot).since == since)
            img_zones_forget(store, slot);
        return 0;
    }
    // img_zones_store returns 1 for a page without a file of values, so the names are worked out
    // beforehand in that case, and once more below with what was read.
    if (!clv_exists(file_of(store, slot, PUT_CMD).c_str()))
        names.work_out(slot, position);
    if (img_zones_store(store, slot, since, found, failed) != 0)
        return 1;
    names.work_out(slot, position);
    // Behind an inserted page are older ones, which go on from its values.
    if (const int next = file_list_next(*store.list, slot); next > 0 && !img_zones_unread(store, next).since)
        file_list_set_nth_by_pos(*store.list, next);
    return 0;
}

// Works under a turn of its own, without waiting for one: false may just mean that somebody else
// is changing the job, and the flags can go another time.
bool img_zones_clear(const std::shared_ptr<img_store> &store, const std::vector<int> &slots, bool all)
{
    const auto work = img_work::begin(store);
    if (!work)
        return false;
    // The length of an entry up to the end of its flags; what lies behind them is not handed to
    // the list. With four bytes of flags at offset 8 it would be 12.
    constexpr size_t UP_TO_FLAGS = offsetof(img_list_entry, flags) + sizeof(img_list_entry::flags);
    std::vector<std::pair<int, std::string>> changed;
    for (const int slot : slots) {
        img_list_entry entry = work->entry(slot);
        // Asked again under the turn, because a page in `slots` may have got a new picture since
        // the caller looked. Such a page keeps its flag.
        if (!(entry.flags & ZONES_UNREAD) || img_zones_unread(*store, slot).since)
            continue;
        entry.flags &= ~uint32_t{ZONES_UNREAD};
        changed.emplace_back(slot, img_list_data(entry).substr(0, UP_TO_FLAGS));
    }
    const bool is_last = all && work->head.flags & PAGES_UNREAD;
    if (is_last)
        work->head.flags &= ~uint32_t{PAGES_UNREAD};
    // With nothing to change this is true without a commit, and `work` ends as if it had not
    // begun. Otherwise the list has to take the entries and the commit has to succeed; when only
    // the head's flag goes, the commit alone decides.
    return (changed.empty() && !is_last) ||
           ((changed.empty() || file_list_set_data_of(work->list, changed)) && work->commit(0));
}
