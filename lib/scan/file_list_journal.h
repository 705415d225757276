#pragma once

#include "platform/descriptor.h"
#include "scan/clv_log_file.h"
#include "scan/file_list.h"

#include <chrono>
#include <string>
#include <vector>

// How a change gets into a page list. A page lost here is lost for an archive, so this is the only way.
//
//   1. The writes go into the journal. It is written beside its place, synced, and then takes its name: a
//      journal of that name is whole and on the disk.
//   2. The writes go into the list file, which is synced. First those behind its end, the only ones that a
//      full disk refuses, and that can be taken back.
//   3. A transaction is added to the trace, which is synced.
//   4. The journal is removed.
//
// A kill or a power failure in step 1 leaves the old list; its half journal never got the name. In steps 2 to
// 4 it leaves the journal, and whoever opens the list next repeats steps 2 to 4 before looking at it. Writing
// the same bytes twice changes nothing. The trace can only be torn at its end, and only while the journal
// stands: the repetition cuts the torn end off first. That the removal in step 4 reached the disk is of no
// concern: the next change first puts its own journal in that place.
//
// When the disk is full, step 1 fails. The change is then made unprotected, since a page is safer in the list
// than nowhere; if there is no room for that either, the list stays as it was. When step 2 fails behind a
// journal, that stays, the list can be read, and no change is made before the journal could be applied. A
// trace that cannot be written lacks that transaction: the list goes first.
//
// All this is done under a lock on the list file, which other handles and programs wait for.

// `traced` marks a transaction. Any other change is made now or not at all, never kept for later.
file_list_commit_result journal_commit(const std::string &list, const std::vector<log_record> &writes,
                                       bool traced);

using file_time = std::chrono::sys_time<std::chrono::nanoseconds>;

// The list file while one operation lasts, locked, with a journal that was left behind applied.
class list_file
{
public:
    explicit list_file(const std::string &path);

    bool is_open() const { return file_.fd >= 0; }
    bool whole() const { return whole_; } // false: the journal cannot be applied, nothing may be changed

    // When it was last changed. Two changes within one tick of the system's clock have the same time: who
    // remembers it after a change of his own stamps the file first.
    file_time changed() const;
    file_time stamp();

    // Gives how many of the bytes there are.
    size_t read(int64_t offset, void *to, size_t length);

private:
    size_t fetch(int64_t offset, char *to, size_t length);

    descriptor file_;
    bool whole_ = true;
    // What lies behind the last place read: the data of an entry, and mostly the next entries. Whoever reads
    // on from block to block gets larger ones.
    char first_block_[8192];
    std::vector<char> large_block_;
    std::span<char> block_ = first_block_;
    int64_t block_start_ = 0, block_end_ = 0;
};
