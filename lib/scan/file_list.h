#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// The list of a job's pages: a file of fixed-size slots, chained in list order, that can be walked, reordered
// and edited without loading it. An entry is known by its slot number, which it keeps while it lives, however
// it moves, and which no later one gets: who has remembered it finds this entry or none. Only file_list_nth
// and file_list_foreach count positions in list order, from 1.
//
// Whatever happens, a kill or a power failure too, the file holds all of a change or nothing of it (see
// file_list_journal.h). file_list_begin and file_list_commit make several changes one.
//
// The handle may be shared by threads: each call is whole by itself. The transaction belongs to the handle,
// so what another thread changes meanwhile is committed, or dropped, with it. Callbacks run without the lock
// and may use the list. No file stays open between calls.

// The file: this head, the caller's head data, the slots. All integers are little-endian.
struct file_list_head {
    int32_t head_version;
    int32_t entry_version;
    int32_t head_size;
    int32_t head_data_size;
    int32_t entry_start; // offset of slot 1
    int32_t entry_size;
    int32_t data_size; // room for data in every slot
    int32_t used;      // living entries
    int32_t count;     // slots in the file
    int32_t free;      // first slot of the chain of deleted ones, for older programs; 0: none
    int32_t first;     // ends of the list; 0: empty
    int32_t last;
};
static_assert(sizeof(file_list_head) == 48);

// What a slot begins with; its data follows.
enum file_list_flag : uint32_t { FILE_LIST_DELETED = 1 };
struct file_list_entry {
    int32_t pos;  // the slot's own number
    int32_t size; // of its data
    uint32_t flag;
    int32_t free; // next slot in the chain of deleted ones
    int32_t next; // neighbours in list order; 0: none
    int32_t prev; // of a deleted one: behind which it stood
};
static_assert(sizeof(file_list_entry) == 24);

struct file_list;

// An empty list; one of that name is removed first. Null: it cannot be created.
std::shared_ptr<file_list> file_list_create(const char *path, int head_data_size, int data_size);
// Null: no list. An open transaction is dropped with the last holder.
std::shared_ptr<file_list> file_list_open(const char *path);

const std::string &file_list_path(const file_list &list);
file_list_head file_list_get_head(file_list &list); // as this handle last read or wrote it
int file_list_used(file_list &list);                // the number of entries, from the same

// Changes from here to the commit reach the file together. Beginning again goes on with the same transaction.
void file_list_begin(file_list &list);
void file_list_abort(file_list &list);
enum file_list_commit_result {
    FILE_LIST_COMMITTED = 0, // also without a transaction
    FILE_LIST_KEPT = 1,      // safe in the journal; enters the list before anything else changes there
    // No room at all, or another handle has moved the same entries meanwhile. The transaction is still open,
    // to be committed again or aborted.
    FILE_LIST_UNWRITTEN = 2,
};
file_list_commit_result file_list_commit(file_list &list);
// The slots of entries that the transaction has put behind another one than they stood behind.
std::vector<int> file_list_moved(file_list &list);

// The slot of the new entry, or -1. Data beyond the slot's room is cut off.
int file_list_append(file_list &list, std::string_view data);
int file_list_prepend(file_list &list, std::string_view data);
// Beside the entry in slot `beside`; with 0, at the start of the list.
int file_list_insert(file_list &list, int beside, bool before, std::string_view data);

// 0, or -1.
int file_list_move(file_list &list, int slot, int beside, bool before);
int file_list_del(file_list &list, int slot);

// Neighbours in list order; 0 at the end and on errors. The next of 0 is the first.
int file_list_first(file_list &list);
int file_list_last(file_list &list);
int file_list_next(file_list &list, int slot);
int file_list_prev(file_list &list, int slot);
// The entry itself, or once it is deleted the living one behind which it stood; 0: it was the first. -1 on
// errors.
int file_list_stood_behind(file_list &list, int slot);

// The data of an entry; empty when there is none, or no such entry.
std::string file_list_get_data(file_list &list, int slot);
// Of so many entries from this position on, in one look at the file; fewer at the end.
std::vector<std::string> file_list_get_data_of(file_list &list, int position, int count);
// Writes over the start of an entry's data; its size stays. The bytes written; 0 on errors.
int file_list_set_data(file_list &list, int slot, std::string_view data);
// The same for many slots, in a fraction of the time: all of them, or false and none.
bool file_list_set_data_of(file_list &list, std::span<const std::pair<int, std::string>> entries);
// The data of the list as a whole; empty until it was written once.
std::string file_list_get_head_data(file_list &list);
int file_list_set_head_data(file_list &list, std::string_view data);

// Any slot of the file, also a deleted one.
std::optional<file_list_entry> file_list_read_entry(file_list &list, int slot);
// For repairs: the record as it is, and the head as it stands in the file. The bytes written, or -1.
int file_list_write_entry(file_list &list, int slot, const file_list_entry &entry);
bool file_list_set_head_version(file_list &list, int version);

// The slot of the n-th entry; 0 when there are fewer, -1 when the file cannot be read. Positions found once
// are remembered, and the next search goes on from there.
int file_list_nth(file_list &list, int n);
// The position of the entry in this slot, without a call for those before it; 0: it is not in the list.
int file_list_position(file_list &list, int slot);
// Finds all positions anew. The slot of the last entry.
int file_list_calc_nth(file_list &list);
// Called for every entry that a search for a position passes, in list order; once for each, until something
// changes. Then it is called again from the changed entry on, for as long as it returns true: what it made of
// this entry is new, and the next one may depend on it.
using file_list_nth_func = std::function<bool(file_list &list, int previous_slot, int slot, int position)>;
// `passed` is called when such a search has called the function for the last time.
void file_list_set_nth_func(file_list &list, file_list_nth_func function, std::function<void()> passed = {});
// This entry has changed: it and the next one pass again.
void file_list_set_nth_by_pos(file_list &list, int slot);
void file_list_clr_nth(file_list &list); // all of them do
// Before this entry goes or moves: the next one passes, which may depend on what has changed here.
void file_list_pass_next(file_list &list, int slot);

// Calls the function for every entry with its data, in the order of this moment, from position `start` on (0:
// all). The data is read some dozen entries ahead; entries gone by then are left out. 0, or -1 when the
// function returned something else than 0, which ends the walk, or when the list cannot be read.
using file_list_func = std::function<int(int slot, const std::string &data)>;
int file_list_foreach(file_list &list, int start, const file_list_func &function);
// The number of entries that the links reach from slot 1.
int file_list_test(file_list &list);
