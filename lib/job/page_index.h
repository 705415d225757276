#pragma once

#include <functional>
#include <future>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

// The fields of a page that wait for what is read from it are empty. They stand in this group of the ".vr"
// file beside its info file, as long as its entry has the flag ZONES_UNREAD.
inline constexpr char PAGE_INDEX_UNREAD[] = "AfterScan.Fields";

class kvn_cfg;
class kvn_cfg_item;
struct file_list;
struct name_script;

// The index fields of a page may go on from those of the page before it, such as a counter. Their values are
// kept for each page in "cmd/<image>" of the capture directory.
class page_index
{
public:
    // Whether the pages of the job have such fields.
    static bool is_used(const name_script &script);

    // The script has not seen a page yet. `of_some`: the list is one of some pages only. They count among
    // themselves, and keep what they have taken over from others.
    explicit page_index(const name_script &script, bool of_some = false);

    // Works them out for one page, for file_list_set_nth_func, which walks the pages in their order. True:
    // those of the next page may have to change, too.
    bool img_mng_file_list_nth_func(name_script &script, const std::string &job_id, file_list &list,
                                    int previous, int slot, int position);
    // Pages that go on from a change can be thousands: what differs reaches the disk together, behind the
    // last page of a walk. A page that somebody else has changed meanwhile keeps what he gave it. Any thread.
    //
    // What new pages have taken over follows by itself: the page that they have it from may change or go.
    void store();

private:
    struct changed_text {
        std::string before, now;
    };
    struct worked_out {
        int slot = 0;
        std::shared_ptr<kvn_cfg> values;
    };
    std::string text_of(const std::string &path);
    std::shared_ptr<kvn_cfg> values_at(int slot, const std::function<std::string()> &path);
    std::shared_ptr<kvn_cfg> values_of_new_pages(const std::string &path);
    void keep(const std::string &path, const std::string &before, std::string now);
    void sync_new();

    const std::shared_ptr<kvn_cfg> declared_; // the values that the script begins with
    const bool of_some_;
    const bool counts_pages_; // its values depend on where a page stands, or on how many there are
    std::mutex mutex_;
    std::map<std::string, changed_text> changes_; // by the files' paths
    // Of this walk: the next page goes on from them.
    worked_out last_;
    std::shared_ptr<kvn_cfg> first_;
    std::vector<std::string> new_; // files that are not synced yet
    bool syncs_ = false;
    std::future<void> syncing_; // the last member: it uses the others
};

// Fields have other variables now, each by its old one, and take their values along.
using index_renamed = std::map<std::string, std::string>;
void page_index_rename(kvn_cfg_item &values, const index_renamed &renamed);

// A persistent field goes on from the page before, until somebody gives the page a value of its own.
// `values`: the group of the job's template in the page's file. What is taken over comes when the page is
// worked out.
void page_index_take_over(kvn_cfg_item &values, const std::string &field, int previous); // by its slot
void page_index_keep(kvn_cfg_item &values, const std::string &field); // what stands there is the page's own
bool page_index_is_taken(kvn_cfg_item &values, const std::string &field);

// What somebody has typed into a form whose fields the script does not know: it stays with the page, though
// no name has it. Each with its id in the file of the page's values.
void page_index_unknown(kvn_cfg &values, const name_script &script,
                        const std::function<void(const std::string &id, const kvn_cfg_item &value)> &visit);
