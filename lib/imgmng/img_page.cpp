/*
 * Reads and writes the small files that lie beside a page's pictures and a few that belong to the
 * whole job. A slot becomes a path through file_of; single values are fetched by read and stored
 * by write. Whatever is stored here passes through img_page_write, which checks before and after
 * that the job still stands and raises a counter in its capture directory. The functions that
 * return a file's new text, such as img_page_with_mask and img_page_keep_masks, store nothing
 * themselves: that is left to the caller.
 */
#include "imgmng/img_page.h"

#include "config/kvn_cfg.h"
#include "config/kvn_cfg_job_dir.h"
#include "config/kvn_cfg_text.h"
#include "foundation/clv_file.h"
#include "foundation/clv_lex.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "imgmng/img_transaction.h"
#include "job/page_index.h"
#include "naming/name_sym_cfg.h"
#include "platform/file_turn.h"
#include "platform/replace_file.h"
#include "scan/img_msg.h"
#include "scan/page_folder.h"
#include "scan/usr_msg.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <sstream>

namespace
{

constexpr char CHANGES[] = "page-changes"; // the file that counts them, in the capture directory
constexpr char AFTER_SCAN_MASK[] = "ImgMng.AfterScanMaskName", MASKS[] = "RedoList", PARTS[] = "Parts";

std::string file_of(const img_store &store, int slot, const img_list_entry &entry, int typ)
{
    // An entry without an image name has no files. The empty path makes write fail at once.
    return *entry.image ? img_put_place(store.paths, typ, img_page_id(slot, entry)) : "";
}

std::string file_of(const img_store &store, int slot, int typ)
{
    return file_of(store, slot, store.entry(slot), typ);
}

std::string read(const std::string &file, const std::string &id)
{
    const auto cfg = clv_exists(file.c_str()) ? kvn_cfg_read(file.c_str()) : nullptr;
    return cfg ? kvn_cfg_id_get_str(cfg->root, id, "") : "";
}

// Writes only what has changed.
int write(const std::string &file, const std::vector<std::pair<std::string, std::string>> &values)
{
    // The negation turns true for "stored" into the 0 that callers expect, and an empty path into
    // 1.
    return file.empty() || !img_page_write(file, [&] {
               const file_turn turn(file); // threads that look after the job write there, too
               const auto cfg = kvn_cfg_new(file.c_str(), LOCK_MODE_NONE);
               // A file that could not be read is left alone; otherwise it would be replaced by
               // one that has only the new values.
               if (!cfg || cfg->read_error)
                   return false;
               // A missing value counts as "", so storing "" does not create it. With nothing
               // changed the file is not rewritten, but this still succeeds.
               bool changed = false;
               for (const auto &[id, value] : values)
                   if (kvn_cfg_id_get_str(cfg->root, id, "") != value) {
                       kvn_cfg_id_set_str(cfg->root, id, value.c_str());
                       changed = true;
                   }
               return !changed || kvn_cfg_write(*cfg) == 0;
           });
}

// Keeps two cases apart: no value means that the file cannot be read, "" that nothing is noted for
// this version or that there is no file yet.
std::optional<std::string> mask_in(const std::string &vr_file, int version)
{
    const auto cfg = img_page_read_vr(vr_file);
    return cfg ? std::optional(kvn_cfg_id_get_str(cfg->root, img_page_mask_id(version), "")) : std::nullopt;
}

std::string with_value(const std::string &vr_file, const std::string &id, const std::string &text)
{
    const auto cfg = img_page_read_vr(vr_file);
    if (!cfg)
        return {};
    // Only this value changes; the rest of the file comes along in the returned text. A missing
    // file starts out empty.
    kvn_cfg_id_set_str(cfg->root, id, text.c_str());
    return kvn_cfg_write_text(*cfg);
}

std::string parts_text(const std::vector<img_page_part> &parts)
{
    std::string text;
    // The binding follows the order in which img_page_part declares its fields, while
    // img_page_get_parts reads them by name. Reordering the fields would therefore swap numbers in
    // the stored text. The blank at the end separates one group from the next.
    for (const auto &[version, slot, brought_by] : parts)
        text += clv_strdup_printf("%d %d %d ", version, slot, brought_by);
    return text;
}

std::string job_settings(const img_store &store) { return gen_path({store.job_files, "img-mng"}); }

// A file that is missing or empty counts as 0, so the first change stores 1.
int count_of(const std::string &file) { return atoi(clv_read_file(file.c_str()).value_or("").c_str()); }

} // namespace

bool img_page_write(const std::string &file, const std::function<bool()> &write)
{
    // Two steps up from the folder lead to the capture directory, so `file` must lie in a folder
    // exactly two levels below it. That also goes for store.job_files, because the job settings
    // are written through here.
    const std::string folder = clv_split_path_file(file).directory, // "<job>/info/0000"
        capture = clv_split_path_file(clv_split_path_file(folder).directory).directory,
                      changes = gen_path({capture, CHANGES});
    // The list is opened anew on each call, so that the second check sees what others have done
    // since the first. A list that cannot be opened means that the job has gone.
    const auto is_given_up = [&capture] {
        const auto list = file_list_open(kvn_gen_file_list_path(capture.c_str()).c_str());
        return !list || img_store(capture, "", list).is_given_up();
    };
    // This comes before make_page_folder, which would otherwise put folders into a job that is
    // being deleted.
    if (is_given_up()) {
        LogPrint(LOG_TIME, "img_page: the job has gone: nothing is written to >%s<\n", file.c_str());
        return false;
    }
    make_page_folder(file);
    if (!write())
        return false;
    // Reading, adding and replacing need one turn: two writers that both read 7 would both store
    // 8, and one change would be lost. The counter follows the data, so a raised count stands for
    // something already written.
    const file_turn turn(changes);
    const replace_unsynced unsynced; // without it a job counts as changed
    // False here does not mean that the file is unchanged: write() has already succeeded, but the
    // change was not counted or the job was given up meanwhile.
    return replace_file(changes.c_str(), std::to_string(count_of(changes) + 1), 0666, REPLACE_PROTECTED) ==
               REPLACE_OK &&
           !is_given_up(); // since a moment ago
}

int img_page_changes(const std::string &capture, const img_list_head &head)
{
    // Changes of the list and changes beside it add up: a trans_count of 12 and a counter of 3
    // give 15.
    return head.trans_count + count_of(gen_path({capture, CHANGES}));
}

img_page_texts img_page_get_texts(const img_store &store, int slot)
{
    return img_page_read_texts(file_of(store, slot, PUT_INFO));
}

img_page_texts img_page_read_texts(const std::string &info)
{
    const auto cfg = clv_exists(info.c_str()) ? kvn_cfg_read(info.c_str()) : nullptr;
    if (!cfg)
        return {};
    return {kvn_cfg_id_get_str(cfg->root, "user_name", ""), kvn_cfg_id_get_str(cfg->root, "user_text", ""),
            kvn_cfg_id_get_str(cfg->root, "masking_name", "")};
}

int img_page_set_texts(const img_store &store, int slot, const img_page_texts &texts,
                       const std::optional<img_page_texts> &before)
{
    std::vector<std::pair<std::string, std::string>> changed;
    // With `before`, only what this caller has altered is passed on. If just user_text differs, a
    // user_name that somebody else stored meanwhile survives. Without it all the texts are
    // written.
    for (const auto &[id, text] : IMG_PAGE_TEXTS)
        if (!before || texts.*text != (*before).*text)
            changed.emplace_back(id, texts.*text);
    return write(file_of(store, slot, PUT_INFO), changed);
}

std::string img_page_with_texts(const std::string &info_file, const img_page_texts &texts)
{
    // A missing file starts from an empty configuration, so null is left for one that exists but
    // cannot be read.
    const auto cfg = clv_exists(info_file.c_str()) ? kvn_cfg_read(info_file.c_str()) : kvn_cfg_from_mem("");
    if (!cfg)
        return {};
    for (const auto &[id, text] : IMG_PAGE_TEXTS)
        kvn_cfg_id_set_str(cfg->root, id, (texts.*text).c_str());
    return kvn_cfg_write_text(*cfg);
}

std::string img_page_next_user_name(const img_store &store, int mode, int current)
{
    const int source = mode == PUT_APPEND || !current ? file_list_last(*store.list) : current;
    return read(file_of(store, source, PUT_INFO), "user_name");
}

int img_page_get_sign(const img_store &store, int slot)
{
    constexpr int TODO_SIGN = 3, DONE_SIGN = 2;
    const std::string id = img_page_id(slot, store.entry(slot));
    int states = 0;
    // The states of all notes are merged into one set of bits, except for notes with the id
    // NOTE_NEW. If the notes cannot be read, the page counts as having none.
    for (const usr_msg &note :
         clv_usr_msg_read(clv_usr_msg_create_file(store.paths.capture, id)).value_or(std::vector<usr_msg>()))
        states |= note.id == NOTE_NEW ? 0 : note.state;
    // To do outranks done: a page with one note of each kind gives 3. The messages of programs are
    // looked at only if neither bit is set.
    return states & NOTE_TODO   ? TODO_SIGN
           : states & NOTE_DONE ? DONE_SIGN
                                : img_msg_check(store.paths.capture, id).level;
}

std::shared_ptr<kvn_cfg> img_page_read_vr(const std::string &vr_file)
{
    const auto text = clv_read_file(vr_file.c_str());
    // errno must still be that of clv_read_file, so no other call may come between. Only ENOENT
    // counts as an empty file; after any other failure the result is null, and callers do not
    // write over what they could not read.
    return text || errno == ENOENT ? kvn_cfg_from_mem(text.value_or("")) : nullptr;
}

const char *img_page_unknown_drawing()
{
    return lang_get_string("img_mng", "What is drawn on this page is locked or damaged");
}

// Version 3 gives "RedoList.03.masking". img_page_keep_masks gets the number back from the middle
// part.
std::string img_page_mask_id(int version) { return clv_strdup_printf("%s.%02d.masking", MASKS, version); }

std::optional<std::string> img_page_get_mask(const img_store &store, int slot, int version)
{
    return mask_in(file_of(store, slot, PUT_VIRTUAL_RESCAN_FILE), version);
}

std::optional<std::string> img_page_get_mask(const img_store &store, int slot, const img_list_entry &entry)
{
    return mask_in(file_of(store, slot, entry, PUT_VIRTUAL_RESCAN_FILE), entry.version);
}

int img_page_set_mask(const img_store &store, int slot, int version, const std::string &mask)
{
    return write(file_of(store, slot, PUT_VIRTUAL_RESCAN_FILE), {{img_page_mask_id(version), mask}});
}

std::string img_page_with_mask(const std::string &vr_file, int version, const std::string &mask)
{
    return with_value(vr_file, img_page_mask_id(version), mask);
}

std::vector<img_page_part> img_page_get_parts(const std::string &vr_file)
{
    std::vector<img_page_part> parts;
    // Reading stops at the first group that is not whole. Unlike img_page_read_vr, this does not
    // tell a file that cannot be read from one without parts.
    std::istringstream text(read(vr_file, PARTS)); // "0 12 -34 1 13 -40 "
    for (img_page_part part; text >> part.version >> part.slot >> part.brought_by;)
        parts.push_back(part);
    return parts;
}

std::string img_page_with_parts(const std::string &vr_file, const std::vector<img_page_part> &parts)
{
    return with_value(vr_file, PARTS, parts_text(parts));
}

bool img_page_mask_changes(const std::string &mask)
{
    // Names that are not listed here count as changing the picture, so a new tool that leaves it
    // alone has to be added.
    constexpr std::string_view NO_CHANGE[] = {"settings", "set", "size", "barcode", "ocr", "user_format"};
    const auto lex = clv_lex_new({}, LEX_ONE_NUMBER | LEX_ESCAPES | LEX_KEEP_ESCAPES | LEX_NEWLINE_BLANK |
                                         LEX_NO_COMMENTS);
    clv_lex_set_buf(*lex, clv_lex_buf_mem_new(mask));
    bool begins = true; // a statement: "tool rect x=1 ...;"
    for (clv_token token = clv_next_token(*lex); token.id > 0; token = clv_next_token(*lex)) {
        // "tool" is skipped and leaves `begins` set, so the name behind it is judged. In "tool
        // barcode x=1; tool rect x=2;" barcode is listed and x is passed over; the semicolon
        // starts a new statement, and rect returns true.
        if (begins && token.id == LEX_ID && token.text != "tool") {
            if (std::ranges::find(NO_CHANGE, token.text) == std::end(NO_CHANGE))
                return true;
            begins = false;
        }
        begins = begins || token.id == ';';
    }
    return false;
}

std::optional<std::string> img_page_keep_masks(const std::string &vr_file, int last, int version)
{
    const auto cfg = img_page_read_vr(vr_file);
    if (!cfg)
        return {};
    bool changed = false;
    // With last 4 and version 2, the mask of 02 is copied to 04. This has to precede the removal
    // below, which would take the source away if `version` were above `last`.
    if (last != version) {
        const std::string lying = kvn_cfg_id_get_str(cfg->root, img_page_mask_id(version), "");
        kvn_cfg_id_set_str(cfg->root, img_page_mask_id(last), lying.c_str());
        changed = true;
    }
    kvn_cfg_group_foreach(cfg->root, MASKS, [&](kvn_cfg_item &mask) {
        if (atoi(mask.name().c_str()) > last) {
            mask.unlink();
            changed = true;
        }
    });
    std::vector<img_page_part> parts = img_page_get_parts(vr_file);
    std::erase_if(parts,
                  [&](img_page_part &part) { // what they were cut from is the newest version that is left
                      // With last 2, parts cut from version 0 or 1 stay, and those from 2 or
                      // higher now belong to 1. With last 0 each part ends at -1 and is dropped.
                      changed |= part.version >= last;
                      part.version = std::min(part.version, last - 1);
                      return part.version < 0;
                  });
    if (changed)
        kvn_cfg_id_set_str(cfg->root, PARTS, parts_text(parts).c_str());
    return changed ? kvn_cfg_write_text(*cfg) : "";
}

void img_page_put(kvn_cfg_item &field, const std::string &text)
{
    // Noted first, because the next line makes the field a string. It becomes a number again only
    // if name_cfg_number finds one in it.
    const bool is_number = field.type == KVN_CFG_TYP_INT || field.type == KVN_CFG_TYP_UINT;
    kvn_cfg_put(field, KVN_CFG_TYP_STRING, text);
    if (const auto number = text.empty() ? 0 : name_cfg_number(field); is_number && number)
        kvn_cfg_put(field, KVN_CFG_TYP_INT, *number);
}

int img_page_set_results(const img_store &store, int slot,
                         const std::vector<std::pair<std::string, std::string>> &results)
{
    const std::string file = file_of(store, slot, PUT_CMD);
    const auto cfg = clv_exists(file.c_str()) ? kvn_cfg_open(file.c_str(), LOCK_MODE_NONE) : nullptr;
    if (!cfg || cfg->read_error)
        return 1;
    // The last component of store.job_files names the group in the page's file that holds both
    // storages.
    const std::string active = clv_split_path_file(store.job_files).file;
    for (const char *storage : {"local", "persistent"})
        if (kvn_cfg_item *group = kvn_cfg_search_item(cfg->root, active + '.' + storage))
            for (const auto &[name, value] : results)
                if (!name.empty() && !value.empty()) {
                    img_page_put(*kvn_cfg_get_handle(*group, name), value);
                    page_index_keep(*kvn_cfg_search_item(cfg->root, active), name);
                }
    return !img_page_write(file, [&cfg] { return kvn_cfg_write(*cfg) == 0; });
}

int img_job_get_property(const img_store &store, const char *id)
{
    const std::string file = gen_path({store.job_files, "job-properties"});
    const auto cfg = clv_exists(file.c_str()) ? kvn_cfg_read(file.c_str()) : nullptr;
    return cfg ? kvn_cfg_id_get_int(cfg->root, id, 0) : 0;
}

std::string img_job_get_after_scan_mask(const img_store &store)
{
    return read(job_settings(store), AFTER_SCAN_MASK);
}

int img_job_set_after_scan_mask(const img_store &store, const std::string &name)
{
    // Going through write makes this count as a change of the job, just like a change at a page.
    return write(job_settings(store), {{AFTER_SCAN_MASK, name}});
}

void img_job_delete_messages(const img_store &store, int only)
{
    if (only)
        return (void)clv_unlink(file_of(store, only, PUT_MESSAGE).c_str());
    // Returning 0 keeps the walk going to the end of the list. The files are deleted directly,
    // without img_page_write, so the counter of changes stays as it is.
    file_list_foreach(*store.list, 0, [&](int slot, const std::string &) {
        clv_unlink(file_of(store, slot, PUT_MESSAGE).c_str());
        return 0;
    });
}
