#pragma once

#include "scan/file_list.h"
#include "scan/file_list_journal.h"
#include "scan/file_list_positions.h"

#include <algorithm>
#include <array>
#include <mutex>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

// The inside of a page list: what its handle holds, and how one call on it reads and changes the file.

// The writes of an open transaction. Each place in the file stands once, where it was first written.
class pending_writes
{
public:
    const log_record *find(int64_t offset) const;
    void put(log_record record);
    void clear();
    const std::vector<log_record> &records() const { return records_; }

    // Links that the transaction replaces, as they are in the file. Another handle may change them before the
    // commit, which would then cut off that one's pages.
    void put_base(log_record old) { base_.push_back(std::move(old)); }
    bool fits(list_file &file) const;
    std::vector<int> moved() const; // as file_list_moved has them

private:
    std::vector<log_record> records_, base_;
    std::unordered_map<int64_t, size_t> index_;
};

struct file_list {
    explicit file_list(const char *list_path) : path(list_path ? list_path : "") {}

    // Whether another handle has written the file since this one last looked.
    void look_for_changes(const list_file &file)
    {
        order_holds &= file.changed() == changed;
        changed = file.changed();
    }

    const std::string path;
    std::mutex mutex; // guards everything below
    file_list_head head{};
    file_list_head head_before{}; // the transaction
    bool in_transaction = false;
    pending_writes pending;
    list_positions order;
    bool order_holds = true; // false: another handle has changed the list since
    file_time changed{};     // when this handle last saw it change
    file_list_nth_func nth_func;
    std::function<void()> nth_passed;
};

struct list_error : std::runtime_error {
    using std::runtime_error::runtime_error;
};

template <class T>
std::string_view bytes_of(const T &record)
{
    return {reinterpret_cast<const char *>(&record), sizeof record};
}

// One call on a list. It sees the transaction's writes over the file's bytes, and keeps its own changes to
// itself until commit(), so that a call that fails on its way has changed nothing. Failures are list_errors.
class list_operation
{
public:
    explicit list_operation(file_list &of); // locks the handle, reads the head

    // Leaves of the positions known those that still hold.
    void check_order();
    // Any slot; nothing for one that was never written.
    std::optional<file_list_entry> look(int slot);
    std::optional<file_list_entry> living(int slot);
    // The slot that follows a living entry in list order, the first for 0; 0 at the end of the chain.
    int next(int slot);
    // The living entries from this slot on. A damaged chain ends after as many steps as there are slots.
    std::vector<int> chain(int slot);

    // A living entry, to be read or changed.
    file_list_entry &entry(int slot);
    file_list_entry &new_entry(size_t size);
    // Puts the entry between two neighbours, where 0 is the end of the list; takes it from between its own.
    void link(file_list_entry &placed, int prev, int next);
    void link_beside(file_list_entry &placed, int beside, bool before);
    void unlink(const file_list_entry &taken);

    std::string data(const file_list_entry &of)
    {
        return data(data_of(of.pos), std::min(of.size, head.data_size));
    }
    std::string data(int64_t offset, int size); // empty when nothing was written there

    void put(log_kind kind, int64_t offset, std::string_view data);
    void put_links(); // the head, and all entries that were asked for or made
    void commit();    // into the transaction, or at once into the file

    int64_t offset_of(int slot) const
    {
        return head.entry_start + (int64_t{slot} - 1) * (int64_t{head.entry_size} + head.data_size);
    }
    int64_t data_of(int slot) const { return offset_of(slot) + head.entry_size; }

    file_list &list;
    file_list_head head;

private:
    bool sound() const;
    list_file &file();
    size_t read(int64_t offset, void *to, size_t length);
    file_list_entry &keep(const file_list_entry &entry);
    void put_base(const log_record &record); // what it replaces

    std::span<file_list_entry> entries() { return {entries_.data(), entry_count_}; }

    std::unique_lock<std::mutex> lock_;
    std::optional<list_file> file_; // opened when something is needed from it
    // A move needs the most: the entry, and two neighbours at either place.
    std::array<file_list_entry, 5> entries_;
    size_t entry_count_ = 0;
    int new_slot_ = 0; // nobody's neighbour yet
    std::vector<log_record> writes_;
};
