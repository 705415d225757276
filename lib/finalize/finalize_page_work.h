#pragma once

#include "finalize/finalize_command.h"
#include "finalize/finalize_journal.h"
#include "foundation/log.h"

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <set>
#include <string>
#include <thread>
#include <vector>

// Where the thread that goes through a run is in the job.
struct finalize_page {
    std::string srcid;                   // its file id; empty: none
    int position = 0;                    // of the page
    std::vector<finalize_command> state; // commands that set the page, not yet performed
    bool is_asked = true;                // commands yet to come may need what these set
    bool is_failed = false;              // the current command, and its error was collected
    int number = 0;     // of the page, worked at beside others; 0: it is the run's own thread
    std::string reason; // why it failed, for the user
    std::string log;    // its lines, when it is worked at beside others

    bool is_beside_others() const { return number != 0; }
};

// Works at several pages at once.
//
// What programs do for a page, such as reading its text, takes seconds of one processor. So each page whose
// programs touch nothing but its own files gets a thread, which performs its commands one by one, and as many
// pages are worked at as there are processors and memory. Only the thread whose turn it is goes through the
// run; it hands it on while it waits for a program.
//
// Such a page counts when all of it is done, and those before it are. A run that goes on after a crash makes
// the others anew: what a page changes or removes is therefore made by itself.
class finalize_page_work
{
public:
    struct commands {
        std::function<int(finalize_command &)> perform; // 0 or a finalize_err
        std::function<bool(const finalize_command &)> use_script;
    };
    // `now`: the page of the thread whose turn it is.
    finalize_page_work(finalize_page &now, std::string capture_path, finalize_journal &journal, clv_log &log,
                       commands its);

    std::unique_lock<std::mutex> begin()
    {
        return std::unique_lock(mutex_);
    } // the turn of the run's own thread
    // All commands of a page. An error may be that of one before it.
    int perform(std::vector<finalize_command> page);
    int finish();         // 0, or the error of the first page that failed
    int position() const; // of the first page that is not done

    class others_turn // while a thread waits
    {
    public:
        explicit others_turn(finalize_page_work &all);
        ~others_turn();
        others_turn(const others_turn &) = delete;
        others_turn &operator=(const others_turn &) = delete;

    private:
        finalize_page_work &all_;
        finalize_page page_;
    };

private:
    struct work {
        std::vector<finalize_command> steps;
        int number = 0;
        std::set<std::string> touches, makes; // files
        size_t script_until = 0;              // the steps before this one may use the naming script
        size_t done = 0;                      // steps
        int64_t memory = 0;                   // bytes that its programs take
        int error = 0;
        bool has_ended = false;
        finalize_page page;
        std::jthread thread;
    };
    void go_on_with(finalize_page page); // as the thread that has its turn again
    void wait_until(const std::function<bool()> &holds);
    bool may_go_beside(work &page) const;
    bool has_room_for(const work &page) const;
    void work_at(work &page);
    bool has_failed_before(const work &page) const;
    void take_ended();
    void take_first();

    finalize_page &now_;
    const std::string capture_path_;
    finalize_journal &journal_;
    clv_log &log_;
    const commands commands_;
    std::mutex mutex_;                    // whoever holds it has its turn
    std::condition_variable_any changed_; // how far the pages are
    int begun_ = 0;
    std::deque<work> pages_; // in their order; the last member: their threads use the others
};
