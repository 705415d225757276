#pragma once

#include <chrono>
#include <functional>
#include <optional>
#include <stop_token>
#include <string>

// What the program is doing. Whoever begins a work makes a `running` and moves it into the work, which ends
// it when it has really ended, not when its window has given it up:
//
//     tasks.run([job, active = std::make_shared<running>(ACTIVE_PAGES, job->paths.capture)](...) { ... });
//
// Commands, buttons and the end of the program ask here, and nowhere else, whether their moment has come.

enum activity_kind : unsigned {
    ACTIVE_SCAN = 0x01,       // into the open job
    ACTIVE_QUICK_SCAN = 0x02, // into quick scan's pages
    ACTIVE_SCAN_TOOL = 0x04,  // for a preview
    ACTIVE_HOTKEY = 0x08,     // a hotkey program
    ACTIVE_LUA = 0x10,        // a script
    ACTIVE_PAGES = 0x20,      // pages are imported, moved, duplicated or made anew
    ACTIVE_LOADING = 0x40,    // the pages of a job are looked through; who leaves it loses nothing
    // What a page still gets, such as its bar codes. It hinders nobody: who leaves the job waits for it.
    ACTIVE_FINISHING = 0x80,
    ACTIVE_PUTTING = 0x100, // somebody puts pages, a signal for each step

    ACTIVE_ANY_SCAN = ACTIVE_SCAN | ACTIVE_QUICK_SCAN | ACTIVE_SCAN_TOOL,
    ACTIVE_WORK =
        ACTIVE_ANY_SCAN | ACTIVE_PAGES | ACTIVE_PUTTING, // would be cut off; the buttons wait for its end
};

class running
{
public:
    running() = default; // nothing
    explicit running(activity_kind kind,
                     std::string job = {}); // the capture directory of the job it works on
    running(running &&other) noexcept;
    running &operator=(running &&other) noexcept; // what it was has ended
    ~running();                                   // wakes who waits, and tells the listeners

    // It was stopped: who wants its place may wait for it. False: it goes on after all.
    void ends_soon(bool does = true);
    // The scan of one page, unless it waits for a person, or a program that goes straight to its end: who
    // gives the next command waits for it.
    void is_single(bool does = true);
    // A batch, until its first sheet is scanned: who has begun it hears what is in the way.
    void is_beginning(bool does = true);

private:
    unsigned kind_ = 0;
    std::string job_;
};

// The kinds that run; with a job: on its pages.
unsigned activities(const std::string &job = {});
// Hotkey programs and scripts may do their next step: what they have scanned is there, with its bar codes.
// The pages that they put themselves need that step.
bool activity_next_step();
// Of these, what has been stopped and is about to end.
unsigned activities_ending();
bool activity_is_single_scan(); // no other one runs
bool activity_scan_begins();    // a batch, and has brought nothing yet
bool activity_ends_by_itself(); // all that runs does, soon
// The number of the scan that has begun last; they count from 1 on.
unsigned activity_scans();
// It does not bring its pages: what a program does next would meet the page before. Told while it runs.
void activity_scan_failed();
void activity_scan_trouble(const std::string &text); // what it tells the user before that
// What this scan has told before it failed. Nothing: it did not fail, or long ago.
std::optional<std::string> activity_scan_failure(unsigned scan);
// The hotkey program or script that runs, by a number that no other one gets; 0: none does.
unsigned activity_program();
// Why not now, for the user, in his language. `beside`: the kinds that do not matter. Empty: go on.
std::string activity_refusal(unsigned beside);

// Waits until `done` holds, which looks at the functions above and at values that are `awaited`
// (commands/awaited.h). False: a stop came first, or patience has ended.
bool activity_wait(const std::function<bool()> &done, const std::stop_token &stop,
                   std::chrono::milliseconds patience = std::chrono::hours(1000));

// From now on called when a kind of work begins that did not run, and when the last one of a kind has ended,
// on the thread that did it, which may hold locks of its own: it posts what it wants. Once at the start of a
// module.
void activity_listen(std::function<void()> changed);
