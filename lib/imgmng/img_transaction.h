#pragma once

#include "image/img_type.h"
#include "imgmng/img_page.h"
#include "imgmng/img_place.h"
#include "imgmng/img_work.h"
#include "imgmng/img_zones.h"

#include <memory>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

class kvn_cfg;

enum img_mng_put_typ {
    PUT_PREVIEW = 2,
    PUT_IMAGE = 3,
    PUT_INFO = 4,
    PUT_THUMBNAIL = 6,
    PUT_SPECIAL = 7,
    PUT_CMD = 9,
    PUT_PLACEHOLDER = 10, // a page without a picture; no file
    PUT_MESSAGE = 11,
    PUT_VIRTUAL_RESCAN_FILE = 12,
};
enum img_mng_put_action {
    ACTION_MOVE = 1,
    ACTION_COPY = 2,
    ACTION_IN_PLACE = 3, // the producer has written it where it belongs
    ACTION_LINK = 100,   // a second name of a file that is only ever replaced, such as the page's image
};

struct img_put {
    int typ; // img_mng_put_typ
    std::string file = {};
    int action = ACTION_MOVE; // img_mng_put_action
    int format = 0;           // img_type
    int side = 0, split_page = 0, split_count = 0;
    uint32_t scan_time = 0;
};

// Where such a file of a page belongs, or of its earlier `version`; empty: that kind has none.
std::string img_put_place(const img_paths &paths, int typ, const std::string &id, int version = -1);

// How pages enter a job: begin, then for each page new_image and a put_data for every file, then commit. The
// producer owns it; what ends without a commit has never happened.
//
// A scanned sheet that replaces pages takes the place of one other sheet. When it has more pages than that
// one, the others are inserted: no page of a third sheet is lost.
class img_transaction
{
public:
    // Null, and `wait`, as img_work has it. `current`: the page beside or in place of which the others go.
    static std::unique_ptr<img_transaction> begin(std::shared_ptr<img_store> store, const img_place &place,
                                                  const std::optional<std::stop_token> &wait = {});
    static std::unique_ptr<img_transaction> begin(std::shared_ptr<img_store> store, int mode,
                                                  const img_seen &current = {},
                                                  const std::optional<std::stop_token> &wait = {})
    {
        return begin(std::move(store), {.mode = mode, .slot = current.slot, .brought_by = current.brought_by},
                     wait);
    }

    // These return 0, or 1 with the reason in the log; then the producer ends, or goes on without that file.
    // `flags` are added to the entry's; `before`: an inserted page goes before the current one. The job's
    // tools for new pages lie on those with SCANNED_IMAGE_PRESENT or ZONES_UNREAD, and what they read waits.
    // `original`: the page that it is a copy of.
    int new_image(int format, uint32_t flags = 0, bool before = false, int original = 0);
    // The same beside the last one, or the current one, also where others are replaced.
    int insert_image(int format, uint32_t flags = 0, bool before = false);
    int put_data(const img_put &put);
    int set_mask(const std::string &mask); // what lies on the page, as masks are saved
    // 1: the disk did not take it, and the job is as it was.
    int commit();

    int slot() const { return slot_; } // of the page that was announced last
    // Behind a commit: where the page that follows goes, whatever others do to the job before it comes.
    const img_place &next() const { return next_; }
    std::string place(int typ) const { return img_put_place(work_->paths, typ, id_); }
    // For a file on its way into the page. It goes with the transaction.
    std::string work_file(const char *name) const { return work_->files.work_file(name); }

private:
    img_transaction(std::unique_ptr<img_work> work, const img_place &place);
    int add_image(int format, uint32_t flags, bool before, int original);
    int find_place(bool before, bool is_scanned);
    bool replace(int slot);
    bool new_version();
    bool await_zones(bool has_zones, int original);
    bool write(const std::string &text, const std::string &place);
    bool write_unread();
    bool keep_texts();
    bool place_file(const img_put &put, const std::string &place);
    bool take_over(const std::string &info_file, const kvn_cfg *before) const;
    void count(bool placeholder);

    std::unique_ptr<img_work> work_;
    const int mode_, changes_;     // as img_place has them
    int current_;                  // beside or in place of which the next page goes
    bool is_other_;                // and not the one that was meant: it stays
    int how_ = mode_;              // the slot's page comes
    std::optional<int> old_sheet_; // of which a page was replaced, as brought_by; 0: of none that is left
    int slot_ = 0, images_ = 0;
    img_place next_;
    std::string id_;                   // of the slot's files
    bool is_new_ = false;              // nobody had a file there
    bool has_picture_ = false;         // one of the pages; the others are place holders
    img_list_entry entry_ = {};        // of the slot
    img_unread unread_;                // of that page
    std::string mask_;                 // the tools that lie on it; empty: none
    img_page_texts texts_;             // that a person typed at the page that it replaces
    std::vector<std::string> renewed_; // pages that have other pictures now, by their ids
    int left_version_ = 0;             // of the page that is rescanned
    std::vector<img_page_part> parts_; // that were cut out of it beside its own
    std::string info_before_;          // a rescan: where the new info file takes the user's texts from
};
