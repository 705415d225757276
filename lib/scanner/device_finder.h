#pragma once

#include "net/ip_range.h"
#include "platform/worker_pool.h"
#include "scanner/device_task.h"

#include <functional>
#include <memory>
#include <stop_token>
#include <string>
#include <vector>

// The scanners that this user knows, and what is done with them: they are searched for on the network, asked,
// woken, switched off and updated, many at once. The window of it is settings/clv_device_finder.h.
//
// All calls come from the GUI thread and return at once; what the scanners answer goes into the list, and
// into their definitions, later.

struct found_device {
    kvn_scanner_cfg scanner;
    enum { NOT_ASKED, OFF, ON } power = NOT_ASKED;
    std::string status;                // what became of the last action
    std::shared_ptr<device_task> task; // the one that runs; null: none

    std::string status_text() const { return task ? task->status() : status; }
};

class device_finder
{
public:
    // `undo_file` keeps the definition removed last.
    device_finder(std::string directory, std::string undo_file, std::function<void()> changed);
    ~device_finder(); // waits for the end of all that runs, which is a matter of moments
    device_finder(const device_finder &) = delete;
    device_finder &operator=(const device_finder &) = delete;

    const std::vector<found_device> &devices() const { return devices_; }
    void end();  // stops all, and changes nothing any more: the window goes
    void load(); // reads the definitions; who is there stays as he is

    // ---- with the scanners of these ids ----

    // Scanners that are busy are left as they are. Gives the number of those that were left out because they
    // have to be on for it, and are not known to be.
    int start(const std::vector<std::string> &ids, device_action action, const std::string &firmware = {});
    void stop(const std::vector<std::string> &ids);
    void set_quick_select(const std::string &id, bool on);
    // The name by which Windows networks know it becomes its address: the user's, or the scanner's own.
    void copy_name(const std::vector<std::string> &ids, std::string kvn_scanner_cfg::*name);
    bool remove(const std::string &id); // false: its definition could not be moved away, and it stays
    bool can_undo() const;
    std::string undo(); // its new id; empty: nothing came back
    bool save_quick_list();

    // ---- on the network ----

    // Adds the scanners that are not listed yet; `refresh` brings the others up to date. One search at a
    // time.
    void search(std::vector<ip_range> ranges, bool refresh);
    bool is_searching() const { return search_ != nullptr; }
    void stop_search();

private:
    struct running_search;

    found_device *device_of(const std::string &id);
    void end_task(const std::shared_ptr<device_task> &task, const device_outcome &outcome);
    void take_answer(found_device &device, const scanner_answer &answer, const std::string &host = {});
    void take_found(const std::string &host, const scanner_answer &answer, bool refresh);
    void change(found_device &device, const std::function<void(kvn_scanner_cfg &)> &change) const;

    const std::string directory_, undo_file_;
    const std::function<void()> changed_;
    std::vector<found_device> devices_;
    std::stop_source gone_; // nobody looks at the results any more
    std::unique_ptr<running_search> search_;
    worker_pool workers_; // the last member: what runs uses the others
};
