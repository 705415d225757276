#pragma once

#include "finalize/finalize_hidden.h"
#include "finalize/finalize_job_request.h"
#include "image/kvn_copy.h"

#include <chrono>
#include <ctime>
#include <future>
#include <map>
#include <string>
#include <string_view>
#include <sys/types.h>
#include <unordered_set>
#include <vector>

// What the commands of a job did, brought to the disk step by step.
//
// Commands form groups. When a group ends, its files are synced together, and only then is the position of
// its last command recorded. After a crash or a power failure the job goes on behind that position, so a
// group may run twice. That this always ends well needs three rules, which are kept here:
//
// - What a command takes away or writes over was not needed by its own group: commands that create, that move
//   and that remove files have groups of their own, and so does writing over a file that the job has used.
// - A finished file gets its name when all of it is on the disk. Until then the name holds what it held
//   before, and it gets none that another job has taken meanwhile.
// - The source of a move goes last, when its copy has its name on the disk.
//
// A group ends with its kind, or by itself before it takes longer than a few seconds to repeat.
class finalize_journal
{
public:
    enum kind { NONE, CREATE, MOVE, REMOVE };

    // `job`: its finished files are marked as its own.
    explicit finalize_journal(std::string command_file, finalize_job_request job);

    bool resumed() const { return resumed_; }    // the command file was begun by an earlier run
    int recorded() const { return recorded_; }   // the last command that need not run again; 0: none
    int performed() const { return performed_; } // the last one that an earlier run has come to

    // These return 0 or a finalize_err, with the reason in errno.

    // Finds out how far the job came. Comes first.
    int start();
    int begin_anew(); // what was recorded has to run again
    // Before a command of that kind, unless it copies or moves; `outputs` are the files that it writes.
    int begin(kind next, const std::vector<std::string> &outputs = {});
    // The command has written this file, or changed this directory.
    void changed(const std::string &path);
    // The command has made this file for the job.
    void made(const std::string &path);
    // A program was to write this file. It may have written more: what is new beside it since the program
    // began counts too.
    void changed_around(const std::string &path, std::timespec since);
    std::timespec group_began() const { return group_began_; }
    // The same for one that a program has made in a hidden place, and that gets this name when the group
    // ends.
    void take(const std::string &made, const std::string &name);
    // The command has read, or may have read, this file.
    void used(const std::string &path) { used_.insert(path); }

    // The destination gets its name when the group ends. Copies are written while the job goes on, and what
    // one of them fails of ends the group: `failed_copy` tells which it was.
    int copy(const kvn_copy &page);
    int copy_now(const kvn_copy &page);
    int move(const std::string &from, const std::string &to);
    // A text. One that is no finished file has its name at once, since programs may need it.
    int write(const std::string &path, std::string_view text);
    // Once, however often the command runs.
    int append(const std::string &path, std::string_view text);

    int done(int position); // the command is complete
    int settle();           // ends the group; once that has failed, every call gives the same error

    // While several pages are worked at at once, `position` begins the first of them: whatever was done from
    // there on will run again. 0: it counts.
    void hold(int position) { held_ = position; }
    // Instead of `begin`, before and behind a program that touches only these files: what is not among them
    // goes on waiting for its name.
    int begin_beside(const std::vector<std::string> &files, const std::vector<std::string> &outputs = {});

    const std::string &failed_copy() const { return failed_copy_; } // its files, for messages
    const std::string &refused() const { return refused_; } // a name that another job has; empty: none
    finalize_hidden &hidden() { return hidden_; }

    // Another job, perhaps another user's, has made the file, or somebody has since ours was asked for. That
    // job may have deleted its pages: then its files are all that there is of them.
    bool is_others(const std::string &path) const;
    bool has_used(const std::string &path) const { return used_.contains(path); }
    bool is_own(const std::string &path) const { return own_.contains(path); } // one of its finished files
    // The file gets this name only when the group ends.
    bool awaits(const std::string &path) const { return waiting_names_.contains(path); }

private:
    struct waiting {
        std::string file; // the copy, or the source itself when a rename is enough
        std::string to;
        bool is_copy;
        std::string remove; // a source on another disk; empty: none
    };
    bool writes_over(const std::vector<std::string> &outputs) const; // what the job has used
    // Ends the one before where the command may not share it.
    int enter_group(kind next, bool needs_new);
    int begin_file(kind next, const std::string &from, const std::string &to);
    int write_copy(const kvn_copy &page); // of a move, too
    void write_copies(bool all);
    void wait_with(const std::string &made, const std::string &name, const std::string &then_remove = {});
    void find_new_files(const std::string &directory, std::timespec since);
    bool is_appended(int file, std::string_view text);
    int end_group();
    int mark_made();
    int give_name(const waiting &entry);
    int give_names();

    const std::string command_file_;
    finalize_hidden hidden_;
    const finalize_job_request job_;
    bool resumed_ = false;
    int recorded_ = 0, performed_ = 0, done_ = 0, held_ = 0;
    int failed_ = 0; // the error that ended the journal: what was not recorded by then will run again
    int reason_ = 0; // its errno
    kind kind_ = NONE;
    std::vector<std::string> changed_, made_;
    std::map<std::string, std::timespec>
        around_;                     // directories that programs have written into, and since when
    std::timespec group_began_ = {}; // by the clock of the files
    std::vector<waiting> waiting_;
    std::vector<kvn_copy> copies_; // to be written, into their hidden places
    int64_t copies_size_ = 0;      // bytes of their pages
    int copy_error_ = 0;           // the errno of the first that failed
    std::string failed_copy_;
    std::unordered_set<std::string> own_; // see finalize_own_files
    std::unordered_set<std::string> waiting_names_;
    std::string refused_;
    std::unordered_set<std::string> used_; // by any command so far
    std::string appended_;                 // the file that this group appends to
    std::string again_;                    // the same, while its texts may be there from the run before
    off_t again_at_ = 0;                   // where the next of them is
    std::chrono::steady_clock::time_point due_;
    std::future<int> writing_; // copies; gives 0 or the errno. The last member: it uses the others
};
