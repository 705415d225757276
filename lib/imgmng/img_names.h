#pragma once

#include "imgmng/img_store.h"

#include <atomic>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

class page_index;
struct name_script;

// The naming script of an open job: the names of its pages as the operator sees them, their index values, and
// how many pages the job may have. Any thread may ask.
class img_names
{
public:
    img_names() = default;
    ~img_names();
    img_names(const img_names &) = delete;
    img_names &operator=(const img_names &) = delete;

    // Compiles the job's script and gives the page list its chain of index values. What is wrong with the
    // script: a text for the user, and all of it in "log/name.log". The job can be used without one.
    std::string load(const std::shared_ptr<img_store> &store, const std::string &job_id);

    // Of the page at this position of the list; its file id where the script has no name for it.
    struct page_name {
        std::string name;
        int page_number = 0, page_number_reverse = 0;
        std::vector<std::string> files = {}; // that it will be in

        bool operator==(const page_name &) const = default;
    };
    std::atomic<bool> shows_extensions = true; // a setting of the user's
    page_name name(int position, const img_list_entry &entry, const char *user_name);

    // The index values of a page have changed: what the script makes of them, on the thread that changed
    // them.
    void work_out(int slot, int position);
    // Of these, what was typed into fields that the script does not know: their names.
    std::vector<std::string> unknown_fields(int slot);

    void set_counters(const img_list_head &head); // after each commit

    bool has_page_index() const { return has_page_index_; }
    int max_images() const { return max_images_; }
    int user_name_copy() const { return user_name_copy_; }
    // By the names of the pages, or by the form for their index values.
    bool uses(const std::string &variable) const { return scripts_.find(variable) != scripts_.npos; }
    std::string fixed_settings() const; // that a scan for this job needs, such as "duplex:on"

private:
    std::string compile(const std::shared_ptr<img_store> &store);
    void name_documents(const img_store &store);

    // The page list has it too: on another thread it may still pass pages when the job is closed.
    struct naming {
        std::atomic<bool> is_closed = false; // or closing would wait for all pages that a search still passes
        // The script may ask the list for positions, which runs it for index values
        std::recursive_mutex mutex;
        std::shared_ptr<name_script> script; // null: none
        bool has_new_first = false;          // page: the documents are to be named anew
    };
    const std::shared_ptr<naming> naming_ = std::make_shared<naming>();
    std::weak_ptr<img_store> store_;
    std::shared_ptr<page_index> index_;
    file_list_nth_func chain_; // works out the index values of a page; empty: there are none
    bool has_page_index_ = false;
    std::string scripts_; // their texts
    int max_images_ = 10000, user_name_copy_ = 0;
};

// The counters in the list's head, as variables of a naming script.
void img_mng_set_scan_counter_vars(const img_list_head &head, name_script &script);
