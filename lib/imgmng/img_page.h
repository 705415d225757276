#pragma once

#include "imgmng/img_store.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

class kvn_cfg;
class kvn_cfg_item;

// What people and programs write at a page, beside its pictures. Functions that write return 0, or 1 with the
// reason in the log.

// Whoever writes what belongs to a page, into `file` of the job, does it in here: that is a change of the
// job, which finalize then does not delete for what it has read before. False: it is not stored. Nothing is,
// once finalize deletes the job.
bool img_page_write(const std::string &file, const std::function<bool()> &write);
// How often the pages of a job have changed, and what is written at them. `head`: of its list.
int img_page_changes(const std::string &capture_directory, const img_list_head &head);

struct img_page_texts {
    std::string user_name = {}, user_text = {}, masking_name = {};

    bool operator==(const img_page_texts &) const = default;
};
inline constexpr struct {
    const char *id; // in the page's info file, and for scripts
    std::string img_page_texts::*text;
} IMG_PAGE_TEXTS[] = {{"user_name", &img_page_texts::user_name},
                      {"user_text", &img_page_texts::user_text},
                      {"masking_name", &img_page_texts::masking_name}};
img_page_texts img_page_get_texts(const img_store &store, int slot);
img_page_texts img_page_read_texts(const std::string &info_file); // also of an earlier version
// `before`: what they were for whoever changes them. The others stay as they are by now.
int img_page_set_texts(const img_store &store, int slot, const img_page_texts &texts,
                       const std::optional<img_page_texts> &before = {});

// The text of an info file with what a person typed at its page. Empty: that file is damaged.
std::string img_page_with_texts(const std::string &info_file, const img_page_texts &texts);

// The name that the next page goes on from, where the job copies names: of the current page, or of the last
// one. Empty: none. A page that is replaced keeps its own. `mode` is an img_mng_put_mode.
std::string img_page_next_user_name(const img_store &store, int mode, int current);

// What its footer warns of: 3 a note to do, 2 one that is done, else the highest level of what programs said.
// 0: nothing.
int img_page_get_sign(const img_store &store, int slot);

// What a ".vr" file says: nothing where there is none yet. Null: it cannot be read. Then nobody knows what
// covers the page, and nothing takes the file's place.
std::shared_ptr<kvn_cfg> img_page_read_vr(const std::string &vr_file);
const char *img_page_unknown_drawing(); // tells the user

// The tools that lay on an earlier version of the page, as masks are saved. None: they cannot be read. The id
// is that of its ".vr" file.
std::string img_page_mask_id(int version);
std::optional<std::string> img_page_get_mask(const img_store &store, int slot, int version);
// The current one of a page whose entry has just been read: for all pages of a job, one after the other.
std::optional<std::string> img_page_get_mask(const img_store &store, int slot, const img_list_entry &entry);
int img_page_set_mask(const img_store &store, int slot, int version, const std::string &mask);
// The pages that a rescan has cut out beside this one, each with the change that brought it and the version
// that it was cut from. They stand in the same file; its new text with others. Empty: it cannot be read.
struct img_page_part {
    int version = 0, slot = 0, brought_by = 0;
};
std::vector<img_page_part> img_page_get_parts(const std::string &vr_file);
std::string img_page_with_parts(const std::string &vr_file, const std::vector<img_page_part> &parts);
// Something of it changes the picture, once it is applied. Zones to be read do not.
bool img_page_mask_changes(const std::string &mask);
// The same as the new text of its ".vr" file. Empty: that cannot be read.
std::string img_page_with_mask(const std::string &vr_file, int version, const std::string &mask);
// Versions above `last` are gone, and what lies on the page is what lay on `version`: the new text of its
// ".vr" file. Empty: that stays as it is. None: it cannot be read.
std::optional<std::string> img_page_keep_masks(const std::string &vr_file, int last, int version);

// Index values that were read from the page after its scan, such as bar codes. 1 also for a page that has
// none yet.
int img_page_set_results(const img_store &store, int slot,
                         const std::vector<std::pair<std::string, std::string>> &results);
// Into a field of the page. In one for numbers, too, what is none stands as it is: "1893/12" is not 1893. The
// form shows it, and the page is not finalized.
void img_page_put(kvn_cfg_item &field, const std::string &text);

// Of the whole job: the mask that is put on each new page, and all that programs had to say about its pages.
int img_job_get_property(const img_store &store, const char *id); // of its "job-properties"; 0: it has none
std::string img_job_get_after_scan_mask(const img_store &store);
int img_job_set_after_scan_mask(const img_store &store, const std::string &name);
void img_job_delete_messages(const img_store &store, int slot = 0); // slot: only of this page
