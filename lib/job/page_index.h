#pragma once

#include <map>
#include <mutex>
#include <string>

// The fields of a page that wait for what is read from it are empty. They stand in this group of the ".vr"
// file beside its info file, as long as its entry has the flag ZONES_UNREAD.
inline constexpr char PAGE_INDEX_UNREAD[] = "AfterScan.Fields";

struct file_list;
struct name_script;

// The index fields of a page may go on from those of the page before it, such as a counter. Their values are
// kept for each page in "cmd/<image>" of the capture directory.
class page_index
{
public:
    // Works them out for one page, for file_list_set_nth_func, which walks the pages in their order. True:
    // they differ from those kept before.
    bool img_mng_file_list_nth_func(name_script &script, const std::string &job_id, file_list &list,
                                    int previous, int slot, int position);
    // Pages that go on from a change can be thousands: what differs reaches the disk together, behind the
    // last page of a walk. A page that somebody else has changed meanwhile keeps what he gave it. Any thread.
    void store();

private:
    struct changed_text {
        std::string before, now;
    };
    std::string text_of(const std::string &path);

    std::mutex mutex_;
    std::map<std::string, changed_text> changes_; // by the files' paths
};

// Whether any page's values depend on where it stands, or on how many there are.
bool page_index_counts_pages(const name_script &script);
