#pragma once

#include "commands/activity.h"
#include "pages/page_zones.h"
#include "platform/worker.h"

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

struct clv_img_mng;

// Bar codes and texts that are read from the new pages of the open job, for their index values. Some pages
// are read at a time; later ones go on from earlier ones, so what was found is stored in the order of the
// pages.
class zone_reader
{
public:
    explicit zone_reader(clv_img_mng &manager) : manager_(manager) {}

    void expect(); // the job that is being opened has such pages: who leaves it waits for them
    void find();   // them: they were left unread when it was closed, in whatever way
    // The page is new, or has another picture. False: there is nothing new to read from it.
    bool await(int slot);
    void read(); // goes on with the pages that wait, unless it is at work
    // What was read because the user asked for it at a page: takes the place of what stood there.
    void store(int slot, const std::vector<after_scan_zone> &zones);

    // Waits until nothing is left, while the windows live on. False: the user has stopped it, or the window
    // has gone. What is left is read when the job is opened again.
    bool finish();
    void close(); // with the job

    std::string empty_pages() const; // in a zone of which nothing was found: "3, 5-7"
    void forget_empty() { empty_.clear(); }

private:
    std::string positions_of(const std::set<int> &slots) const;
    void have_read(const std::vector<page_zones> &pages);
    void store(const page_zones &page);
    bool write_forms_of(int slot);
    void tell(const std::vector<after_scan_zone> &zones, int slot);
    void tell_left() const;
    void clear_flags();
    void give_up();

    clv_img_mng &manager_;
    std::map<int, int> awaited_;       // slots, each since which change of the job
    std::set<int> unread_;             // of these, those whose turn has not come
    std::vector<int> reading_;         // is being read, in the order of the pages
    std::optional<running> finishing_; // as long as there are such pages
    std::set<int> were_read_;          // whose flag still says otherwise
    bool knows_all_ = false;           // no others are unread
    std::set<int> empty_;              // see empty_pages
    bool is_awaited_ = false;          // by the user, in finish()
    worker worker_;                    // the last member: it ends before the others
};
