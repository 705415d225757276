#pragma once

#include "imgmng/img_place.h"
#include "scan/file_list.h"

#include <chrono>
#include <memory>
#include <mutex>
#include <optional>
#include <set>

// Which page of an open job is the current one, and where the next one goes, whoever brings it. It is told
// what happens and answers at once, on any thread; the windows only draw what it says. Pages are known by
// their slots; 0: there is none.
class img_current
{
public:
    explicit img_current(std::shared_ptr<file_list> list) : list_(std::move(list)) {} // null: no job is open

    // What commands work on. Whoever works at a page keeps it while others come.
    int page() const;
    int chosen() const; // the one to which somebody has turned: others come by themselves
    int mode() const;   // img_mng_put_mode

    // `mode` 0: as it is set. None that has just come is replaced by the next one, unless somebody turns to
    // it.
    img_place next(int mode = 0) const;
    img_place deleted() const; // where the page that was deleted last comes back

    // ---- what happens ----

    void changed(int slot, int mode, int pages); // as img_store tells it, on the thread that did it
    // Since the last time somebody asked here.
    bool has_changed();
    // Somebody turns to this page. With `works` to its name or its tools: it is not to be scanned again.
    void turn(int slot, bool works = false);
    void stay(int slot); // he could not leave that one after all
    void choose();       // he clicks on the current page itself: it may be scanned again
    // He types, draws or looks at the page for so long.
    void work(std::chrono::seconds time);
    // The page `slot` was deleted, which stood behind that one.
    void remove(int slot, int behind);
    void set_mode(int mode);
    void restore_mode(int mode); // as it was before a rescan

    // Who asks for a page has done with the one before. `program`: whose command it is (activity_program); 0:
    // a person's.
    void expect(unsigned program);
    // Its next command is for the page that it has asked for, whoever works at another one.
    void follow(unsigned program);

private:
    const std::shared_ptr<file_list> list_;
    mutable std::mutex mutex_; // of all that follows
    int mode_ = PUT_APPEND;
    int page_ = 0, chosen_ = 0;
    int newest_ = 0;         // the page that came last, until somebody turns to another one
    img_place following_;    // PUT_REPLACE goes on with this one
    int changes_ = 0;        // of the job when he turned to a page: pictures that have come since stay
    bool waits_ = false;     // it is a place holder: the next scan replaces it
    std::set<int> replaced_; // have got other pictures since PUT_REPLACE was set
    bool works_ = false;     // at one of those
    struct gap {
        int page;        // that is the current one since
        img_place place; // of the deleted page
        bool is_next;    // the next page closes it
    };
    std::optional<gap> gap_;
    std::chrono::steady_clock::time_point works_until_;
    unsigned program_ = 0; // that has asked for the newest page
    bool has_changed_ = false;

    img_place beside(int slot) const;
    img_place replacing(int slot) const;
    void begin();
    void turn_to(int slot, bool works);
};
