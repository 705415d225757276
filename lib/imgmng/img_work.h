#pragma once

#include "commands/activity.h"
#include "imgmng/img_change.h"
#include "imgmng/img_store.h"
#include "imgmng/img_turn.h"

#include <memory>
#include <optional>
#include <set>
#include <stop_token>

// One change of a job, of its list and of its files: all of it or nothing, whatever stops the program. One at
// a time for all threads and programs that have the job open.
class img_work
{
public:
    // Null, and `wait`, as img_turn has it.
    static std::unique_ptr<img_work> begin(std::shared_ptr<img_store> store,
                                           const std::optional<std::stop_token> &wait = {});
    static std::unique_ptr<img_work> begin(std::shared_ptr<img_store> store, std::unique_ptr<img_turn> turn);
    ~img_work(); // without a commit nothing has happened
    img_work(const img_work &) = delete;
    img_work &operator=(const img_work &) = delete;

    bool is_wanted() const { return turn_->is_wanted(); }
    // False: the disk would not take it, or it is committed already. What has changed, as img_store tells it.
    bool commit(int slot, int mode = 0, int pages = 0);

    img_list_entry entry(int slot) const { return store->entry(slot); }
    bool set_entry(int slot, const img_list_entry &entry);
    std::string id(int slot) const { return img_page_id(slot, entry(slot)); }
    // Others may have deleted the page beside which something goes: then it goes where that stood. False: to
    // the end of an empty list.
    bool find_place(int &beside, bool &before);
    // The slot of a new page there; with 0 at the end. -1: there is no room. No other page's files have its
    // id.
    int add_entry(std::string_view data, int beside, bool before);

    const std::shared_ptr<img_store> store;
    file_list &list;
    const img_paths &paths;
    img_list_head head; // written with the commit
    img_change files;

private:
    img_work(std::shared_ptr<img_store> its_store, std::unique_ptr<img_turn> turn);
    bool is_taken(const std::string &id);

    running active_; // before the turn: who waits for its end finds the job free
    std::unique_ptr<img_turn> turn_;
    std::optional<std::set<std::string>> ids_; // of all pages, once somebody had to ask
    bool open_ = true;
};
