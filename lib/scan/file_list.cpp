#include "scan/file_list.h"

#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "platform/replace_file.h"
#include "scan/file_list_files.h"
#include "scan/file_list_operation.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <ctime>
#include <unistd.h>

namespace
{

// Runs one call; an error ends it with a line in the log and this result.
template <class Result, class Work>
Result attempt(const char *name, file_list &list, Result failure, Work work)
{
    try {
        list_operation op(list);
        return work(op);
    } catch (const list_error &error) {
        LogPrint(LOG_TIME, "%s: ERROR: %s\n", name, error.what());
        return failure;
    }
}

// Takes the slot out of the positions known, and puts it behind `prev`, if that is one of them.
void keep_positions(file_list &list, int slot, std::optional<int> prev)
{
    // In a long transaction one search at its end costs less.
    constexpr size_t LONG_TRANSACTION = 1000;
    const bool is_long = list.pending.records().size() > LONG_TRANSACTION;
    if (is_long && !list.nth_func)
        return list.order.forget(1);
    if (const size_t old = list.order.find(slot))
        is_long ? list.order.forget(old) : list.order.take_out(old);
    const size_t before = prev && *prev ? list.order.find(*prev) : 0;
    if (!prev || (*prev && !before))
        return;
    is_long ? list.order.forget(before + 1) : list.order.put(before + 1, slot);
}

// Adds an entry where `place` links it.
template <class Place>
int add(const char *name, file_list &list, std::string_view data, Place place)
{
    return attempt(name, list, -1, [&](list_operation &op) {
        auto room = static_cast<size_t>(op.head.data_size);
        if (data.size() > room)
            LogPrint(LOG_TIME, "%s: WARNING set size %zu to %zu\n", name, data.size(), room);
        data = data.substr(0, room);
        file_list_entry &entry = op.new_entry(data.size());
        place(op, entry);
        op.put_links();
        op.put(LOG_DATA, op.data_of(entry.pos), data);
        op.commit();
        if (entry.next)
            keep_positions(list, entry.pos, entry.prev);
        return entry.pos;
    });
}

// Goes on from the last position known until there are n. False when the chain ends before.
bool find_positions(list_operation &op, size_t n)
{
    list_positions &order = op.list.order;
    while (order.known() < n) {
        int next = op.next(order.slot(order.known()));
        if (!next)
            return false;
        order.add(next);
    }
    return true;
}

int search(const char *name, file_list &list, std::optional<int> position)
{
    std::vector<list_positions::pass> passing;
    file_list_nth_func function;
    std::function<void()> passed;
    int slot = attempt(name, list, -1, [&](list_operation &op) {
        if (!position)
            list.order.forget(1);
        op.check_order();
        int n = position.value_or(op.head.used);
        if (n < 1 || n > std::min(op.head.used, op.head.count))
            return 0;
        auto wanted = static_cast<size_t>(n);
        if (!find_positions(op, wanted)) { // a damaged chain
            list.order.forget(1);
            return 0;
        }
        function = list.nth_func;
        passed = list.nth_passed;
        if (function)
            passing = list.order.take_due(wanted);
        return list.order.slot(wanted);
    });
    bool goes_on = false;
    for (const auto &[previous, its_slot, its_position, is_due] : passing)
        if (is_due || goes_on)
            goes_on = function(list, previous, its_slot, its_position);
    if (passed && !passing.empty())
        passed();
    if (goes_on) { // beyond the one that was asked for
        std::lock_guard lock(list.mutex);
        if (const size_t last = list.order.find(passing.back().slot))
            list.order.set_due(last + 1);
    }
    return slot;
}

} // namespace

std::shared_ptr<file_list> file_list_create(const char *path, int head_data_size, int data_size)
{
    file_list_head head{2, 1, sizeof head, head_data_size, 0, sizeof(file_list_entry), data_size, 0, 0, 0,
                        0, 0};
    if (head_data_size < 0 || data_size < 0 || file_list_unlink(path) != 0)
        return nullptr;
    head.entry_start = head.head_size + head.head_data_size;
    int64_t now = time(nullptr);
    auto trace = [&](FILE *out) {
        return clv_log_file_put(out, {{LOG_HEAD, 0, std::string(bytes_of(head))}}, bytes_of(now)) ? 0 : 1;
    };
    // The list comes last and whole, so that no kill leaves one that does not open.
    if (replace_file(clv_log_file_trace(path).c_str(), trace) != REPLACE_OK ||
        replace_file(path, bytes_of(head)) != REPLACE_OK) {
        LogPrint(LOG_TIME, "file_list_create: ERROR: create %s >%s<\n", path, strerror(errno));
        return nullptr;
    }
    return file_list_open(path);
}

std::shared_ptr<file_list> file_list_open(const char *path)
{
    auto list = std::make_shared<file_list>(path);
    bool opened = attempt("file_list_open", *list, false, [](list_operation &) { return true; });
    return opened ? list : nullptr;
}

const std::string &file_list_path(const file_list &list) { return list.path; }

file_list_head file_list_get_head(file_list &list)
{
    std::lock_guard lock(list.mutex);
    return list.head;
}

int file_list_used(file_list &list) { return file_list_get_head(list).used; }

void file_list_begin(file_list &list)
{
    std::lock_guard lock(list.mutex);
    if (!list.in_transaction)
        list.head_before = list.head;
    list.in_transaction = true;
}

static void end_transaction(file_list &list)
{
    list.in_transaction = false;
    list.pending.clear();
}

void file_list_abort(file_list &list)
{
    std::lock_guard lock(list.mutex);
    if (!list.in_transaction)
        return;
    if (!list.pending.records().empty())
        list.order.forget(1);
    end_transaction(list);
    list.head = list.head_before;
}

file_list_commit_result file_list_commit(file_list &list)
{
    std::lock_guard lock(list.mutex);
    file_list_commit_result result = FILE_LIST_COMMITTED;
    if (list.in_transaction && !list.pending.records().empty()) {
        list_file file(list.path); // keeps others out
        list.look_for_changes(file);
        bool fits = !file.is_open() || list.pending.fits(file);
        result = file.whole() && fits ? journal_commit(list.path, list.pending.records(), true)
                                      : FILE_LIST_UNWRITTEN;
        if (result == FILE_LIST_COMMITTED)
            list.changed = file.stamp();
    }
    if (result == FILE_LIST_UNWRITTEN) {
        LogPrint(LOG_TIME, "file_list_commit: ERROR %s is not written, the transaction stays open\n",
                 list.path.c_str());
        return result;
    }
    if (result == FILE_LIST_KEPT) {
        LogPrint(LOG_TIME,
                 "file_list_commit: ERROR %s is not written yet, the log file keeps the transaction\n",
                 list.path.c_str());
        list.head = list.head_before;
        list.order.forget(1);
    }
    end_transaction(list);
    return result;
}

std::vector<int> file_list_moved(file_list &list)
{
    std::lock_guard lock(list.mutex);
    return list.pending.moved();
}

int file_list_append(file_list &list, std::string_view data)
{
    return add("file_list_append", list, data,
               [](list_operation &op, file_list_entry &entry) { op.link(entry, op.head.last, 0); });
}

int file_list_prepend(file_list &list, std::string_view data)
{
    return add("file_list_prepend", list, data,
               [](list_operation &op, file_list_entry &entry) { op.link(entry, 0, op.head.first); });
}

int file_list_insert(file_list &list, int beside, bool before, std::string_view data)
{
    return add("file_list_insert", list, data, [&](list_operation &op, file_list_entry &entry) {
        if (beside == 0)
            op.link(entry, 0, op.head.first);
        else if (beside > 0 && op.head.used == 1) // the new one: the list was empty
            op.link(entry, op.head.last, 0);
        else
            op.link_beside(entry, beside, before);
    });
}

int file_list_move(file_list &list, int slot, int beside, bool before)
{
    return attempt("file_list_move", list, -1, [&](list_operation &op) {
        file_list_entry &moved = op.entry(slot);
        op.entry(beside);
        if (slot == beside)
            return 0;
        op.unlink(moved);
        op.link_beside(moved, beside, before);
        op.put_links();
        op.commit();
        keep_positions(list, slot, moved.prev);
        return 0;
    });
}

int file_list_del(file_list &list, int slot)
{
    return attempt("file_list_del", list, -1, [&](list_operation &op) {
        file_list_entry &entry = op.entry(slot);
        op.unlink(entry);
        entry = {slot, entry.size, entry.flag | FILE_LIST_DELETED, op.head.free, 0, entry.prev};
        op.head.free = slot;
        --op.head.used;
        op.put_links();
        op.commit();
        keep_positions(list, slot, {});
        return 0;
    });
}

int file_list_first(file_list &list) { return file_list_next(list, 0); }

int file_list_last(file_list &list)
{
    return attempt("file_list_last", list, 0, [](list_operation &op) { return op.head.last; });
}

int file_list_next(file_list &list, int slot)
{
    return attempt("file_list_next", list, 0,
                   [&](list_operation &op) { return slot < 1 ? op.head.first : op.entry(slot).next; });
}

int file_list_prev(file_list &list, int slot)
{
    return attempt("file_list_prev", list, 0, [&](list_operation &op) { return op.entry(slot).prev; });
}

int file_list_stood_behind(file_list &list, int slot)
{
    return attempt("file_list_stood_behind", list, -1, [&](list_operation &op) {
        for (int steps = op.head.count; steps > 0; --steps) {
            const auto found = op.look(slot);
            if (!found)
                break;
            if (!(found->flag & FILE_LIST_DELETED))
                return slot;
            slot = found->prev;
        }
        return 0;
    });
}

std::string file_list_get_data(file_list &list, int slot)
{
    return attempt("file_list_get_data", list, std::string(),
                   [&](list_operation &op) { return op.data(op.entry(slot)); });
}

std::vector<std::string> file_list_get_data_of(file_list &list, int position, int count)
{
    const int first = file_list_nth(list, position);
    return attempt("file_list_get_data_of", list, std::vector<std::string>(), [&](list_operation &op) {
        std::vector<std::string> all;
        for (auto entry = op.living(first); entry && count > 0; entry = op.living(entry->next), --count)
            all.push_back(op.data(*entry));
        return all;
    });
}

int file_list_set_data(file_list &list, int slot, std::string_view data)
{
    return attempt("file_list_set_data", list, 0, [&](list_operation &op) {
        data = data.substr(0, static_cast<size_t>(op.head.data_size));
        op.put(LOG_DATA, op.data_of(op.entry(slot).pos), data);
        op.commit();
        return static_cast<int>(data.size());
    });
}

bool file_list_set_data_of(file_list &list, std::span<const std::pair<int, std::string>> entries)
{
    return attempt("file_list_set_data_of", list, false, [&](list_operation &op) {
        for (const auto &[slot, data] : entries) {
            if (!op.living(slot))
                throw list_error("entry " + std::to_string(slot) + " never exist");
            op.put(LOG_DATA, op.data_of(slot),
                   std::string_view(data).substr(0, static_cast<size_t>(op.head.data_size)));
        }
        op.commit();
        return true;
    });
}

std::string file_list_get_head_data(file_list &list)
{
    return attempt("file_list_get_head_data", list, std::string(),
                   [](list_operation &op) { return op.data(op.head.head_size, op.head.head_data_size); });
}

int file_list_set_head_data(file_list &list, std::string_view data)
{
    return attempt("file_list_set_head_data", list, 0, [&](list_operation &op) {
        data = data.substr(0, static_cast<size_t>(op.head.head_data_size));
        op.put(LOG_DATA, op.head.head_size, data);
        op.commit();
        return static_cast<int>(data.size());
    });
}

std::optional<file_list_entry> file_list_read_entry(file_list &list, int slot)
{
    return attempt("file_list_read_entry", list, std::optional<file_list_entry>(),
                   [&](list_operation &op) { return op.look(slot); });
}

int file_list_write_entry(file_list &list, int slot, const file_list_entry &entry)
{
    return attempt("file_list_write_entry", list, -1, [&](list_operation &op) {
        if (slot < 1 || slot > op.head.count)
            throw list_error(clv_strdup_printf("entry %d never exist", slot));
        op.put(LOG_ENTRY, op.offset_of(slot), bytes_of(entry));
        op.commit();
        list.order_holds = false;
        return static_cast<int>(sizeof entry);
    });
}

bool file_list_set_head_version(file_list &list, int version)
{
    return attempt("file_list_set_head_version", list, false, [version](list_operation &op) {
        op.head.head_version = version;
        op.put(LOG_HEAD, 0, bytes_of(op.head));
        op.commit();
        return true;
    });
}

int file_list_nth(file_list &list, int n)
{
    {
        std::lock_guard lock(list.mutex);
        const size_t last = list.order.known();
        if (n > 0 && list.order_holds && static_cast<size_t>(n) == last &&
            !(list.nth_func && list.order.is_due(last)))
            return list.order.slot(last);
    }
    return search("file_list_nth", list, n);
}

int file_list_position(file_list &list, int slot)
{
    return attempt("file_list_position", list, 0, [&](list_operation &op) {
        if (!op.living(slot))
            return 0;
        op.check_order();
        if (!list.order.find(slot))
            find_positions(op, static_cast<size_t>(std::min(op.head.used, op.head.count)));
        return static_cast<int>(list.order.find(slot));
    });
}

int file_list_calc_nth(file_list &list) { return search("file_list_calc_nth", list, {}); }

void file_list_set_nth_func(file_list &list, file_list_nth_func function, std::function<void()> passed)
{
    std::lock_guard lock(list.mutex);
    list.nth_func = std::move(function);
    list.nth_passed = std::move(passed);
    if (list.nth_func)
        list.order.forget(1); // it has seen no entry yet
}

void file_list_set_nth_by_pos(file_list &list, int slot)
{
    std::lock_guard lock(list.mutex);
    if (slot < 1 || list.head.used == 0)
        list.order.forget(1);
    else if (const size_t position = list.order.find(slot))
        for (const size_t due : {position, position + 1})
            list.order.set_due(due);
}

void file_list_clr_nth(file_list &list) { file_list_set_nth_by_pos(list, 0); }

void file_list_pass_next(file_list &list, int slot)
{
    size_t position;
    {
        std::lock_guard lock(list.mutex);
        if (!list.nth_func)
            return;
        position = list.order.find(slot);
    }
    file_list_nth(list, position ? static_cast<int>(position) + 1 : file_list_used(list));
}

int file_list_foreach(file_list &list, int start, const file_list_func &function)
{
    constexpr size_t BATCH = 64; // read under one lock
    int from = start > 1 ? file_list_nth(list, start) : 0;
    if (start > 1 && from < 1)
        return from;
    std::vector<int> slots;
    std::vector<std::pair<int, std::string>> batch;
    size_t done = 0;
    do {
        bool read = attempt("file_list_foreach", list, false, [&](list_operation &op) {
            if (done == 0)
                slots = op.chain(from ? from : op.head.first);
            batch.clear();
            for (size_t end = std::min(done + BATCH, slots.size()); done < end; ++done)
                if (auto entry = op.living(slots[done]))
                    batch.emplace_back(slots[done], op.data(*entry));
            return true;
        });
        if (!read)
            return -1;
        for (auto &[slot, data] : batch)
            if (function(slot, data) != 0) // it has what it looked for
                return -1;
    } while (done < slots.size());
    return 0;
}

int file_list_test(file_list &list)
{
    return attempt("file_list_test", list, 0,
                   [](list_operation &op) { return static_cast<int>(op.chain(1).size()); });
}
