/*
 * Runs one call on a list: the constructor locks the handle, then reads and checks the head, and
 * reads lay the pending writes over the file. Entries that a call asks for are copied into the
 * operation, where link() and unlink() change them together with its own head. put() and
 * put_links() turn the result into writes, which commit() hands to the pending transaction or to
 * journal_commit(). Links changed after put_links() would not be written.
 */
#include "scan/file_list_operation.h"

#include "foundation/clv_str.h"
#include "foundation/log.h"

#include <algorithm>
#include <climits>
#include <cstring>

const log_record *pending_writes::find(int64_t offset) const
{
    auto found = index_.find(offset);
    return found == index_.end() ? nullptr : &records_[found->second];
}

void pending_writes::put(log_record record)
{
    auto [place, is_new] = index_.try_emplace(record.offset, records_.size());
    if (is_new) {
        records_.push_back(std::move(record));
        return;
    }
    // What a shorter write does not cover stays, as it does in a file.
    std::string &data = records_[place->second].data;
    // With "ABCDEF" pending, "xy" at the same offset makes "xyCDEF".
    if (data.size() > record.data.size())
        data.replace(0, record.data.size(), record.data);
    else
        data = std::move(record.data);
}

bool pending_writes::fits(list_file &file) const
{
    return std::ranges::all_of(base_, [&](const log_record &old) {
        std::string now(old.data.size(), '\0');
        return file.read(old.offset, now.data(), now.size()) == now.size() && now == old.data;
    });
}

std::vector<int> pending_writes::moved() const
{
    std::vector<int> slots;
    for (const log_record &old : base_) {
        if (old.kind != LOG_ENTRY)
            continue;
        file_list_entry before, now;
        memcpy(&before, old.data.data(), sizeof before);
        // find() has a result here: commit() puts a new write for the same offset right after a
        // base, and clear() empties both.
        memcpy(&now, find(old.offset)->data.data(), sizeof now);
        if (now.prev != before.prev && !(now.flag & FILE_LIST_DELETED))
            slots.push_back(now.pos);
    }
    return slots;
}

void pending_writes::clear()
{
    records_.clear();
    base_.clear();
    index_.clear();
}

list_operation::list_operation(file_list &of) : list(of), lock_(of.mutex)
{
    if (read(0, &head, sizeof head) != sizeof head || !sound())
        throw list_error("no list in " + list.path);
    // Some drives know the time of a change to two seconds only.
    list.order_holds &= bytes_of(head) == bytes_of(list.head);
    list.head = head;
}

// The sizes are tested before offset_of() multiplies them. With entry_start 1000 and 300 bytes for
// an entry and its data, slot 3 begins at 1000 + 2 * 300 = 1600.
bool list_operation::sound() const
{
    return head.head_size == sizeof head && head.entry_size == sizeof(file_list_entry) &&
           head.head_data_size >= 0 && head.data_size >= 0 &&
           head.entry_start == int64_t{head.head_size} + head.head_data_size && head.count >= 0 &&
           offset_of(head.count) <= INT_MAX;
}

list_file &list_operation::file()
{
    if (!file_) {
        file_.emplace(list.path);
        list.look_for_changes(*file_);
    }
    if (!file_->is_open())
        throw list_error("open " + list.path);
    return *file_;
}

// Gives how many of the bytes there are.
size_t list_operation::read(int64_t offset, void *to, size_t length)
{
    const log_record *pending = list.pending.find(offset);
    size_t known = pending ? std::min(length, pending->data.size()) : 0;
    // With 40 bytes pending, 100 wanted and 70 in the file, the 40 are laid over what was read and
    // 70 is the result. A pending write that covers everything leaves the file unopened.
    size_t there = known < length ? std::max(known, file().read(offset, to, length)) : known;
    if (known)
        memcpy(to, pending->data.data(), known);
    return there;
}

std::optional<file_list_entry> list_operation::look(int slot)
{
    file_list_entry entry;
    if (slot < 1 || read(offset_of(slot), &entry, sizeof entry) != sizeof entry || entry.pos != slot)
        return {};
    return entry;
}

std::optional<file_list_entry> list_operation::living(int slot)
{
    auto found = look(slot);
    return found && !(found->flag & FILE_LIST_DELETED) ? found : std::nullopt;
}

int list_operation::next(int slot)
{
    if (slot == 0)
        return head.first;
    auto found = living(slot);
    return found ? found->next : 0;
}

void list_operation::check_order()
{
    // Called for its effect: the first opening compares the file's time and may clear order_holds.
    file();
    if (list.order_holds)
        return;
    size_t same = 1;
    // With known slots 4, 7, 9 and a chain that now runs 4, 7, 2, `same` stops at 3, the first
    // position that no longer agrees.
    for (int slot = head.first; same <= list.order.known() && list.order.slot(same) == slot; ++same)
        slot = next(slot);
    list.order.forget(same);
    list.order_holds = true;
}

std::vector<int> list_operation::chain(int slot)
{
    std::vector<int> slots;
    while (slots.size() < static_cast<size_t>(head.count)) {
        auto found = living(slot);
        if (!found)
            break;
        slots.push_back(slot);
        slot = found->next;
    }
    return slots;
}

file_list_entry &list_operation::keep(const file_list_entry &entry)
{
    // The array does not move, so references handed out earlier stay good while more entries are
    // fetched. A sixth entry makes at() throw.
    return entries_.at(entry_count_++) = entry;
}

file_list_entry &list_operation::entry(int slot)
{
    // A slot has one copy here, so changes made through several calls meet in it. The new slot is
    // refused, even when a damaged link leads to it.
    for (file_list_entry &known : entries())
        if (known.pos == slot && slot != new_slot_)
            return known;
    auto found = slot == new_slot_ ? std::nullopt : living(slot);
    if (!found)
        throw list_error(clv_strdup_printf("entry %d never exist", slot));
    return keep(*found);
}

// Never the slot of a deleted one: whoever still has its number would take the new entry for it.
file_list_entry &list_operation::new_entry(size_t size)
{
    file_list_entry fresh{};
    fresh.pos = ++head.count;
    // The start of the next slot is the end of this one, and has to stay within INT_MAX. Only the
    // operation's own head was raised so far, so throwing leaves the handle's head alone.
    if (offset_of(fresh.pos + 1) > INT_MAX)
        throw list_error("the list is full");
    new_slot_ = fresh.pos;
    fresh.size = static_cast<int>(size);
    ++head.used;
    return keep(fresh);
}

void list_operation::link(file_list_entry &placed, int prev, int next)
{
    (prev ? entry(prev).next : head.first) = placed.pos;
    (next ? entry(next).prev : head.last) = placed.pos;
    placed.prev = prev;
    placed.next = next;
}

void list_operation::link_beside(file_list_entry &placed, int beside, bool before)
{
    const file_list_entry &there = entry(beside);
    before ? link(placed, there.prev, beside) : link(placed, beside, there.next);
}

// When an entry is moved this has to come before link(), which overwrites the prev and next that
// are read here.
void list_operation::unlink(const file_list_entry &taken)
{
    (taken.prev ? entry(taken.prev).next : head.first) = taken.next;
    (taken.next ? entry(taken.next).prev : head.last) = taken.prev;
}

// A file may end inside its last slot: the rest of the room counts as zeros.
std::string list_operation::data(int64_t offset, int size)
{
    std::string data(static_cast<size_t>(std::max(size, 0)), '\0');
    if (!data.empty() && read(offset, data.data(), data.size()) == 0)
        data.clear();
    return data;
}

void list_operation::put(log_kind kind, int64_t offset, std::string_view data)
{
    if (!data.empty())
        writes_.push_back({kind, offset, std::string(data)});
}

void list_operation::put_links()
{
    put(LOG_HEAD, 0, bytes_of(head));
    for (const file_list_entry &changed : entries())
        put(LOG_ENTRY, offset_of(changed.pos), bytes_of(changed));
}

// Asks the file itself, since read() would lay the transaction over it. A place that the file does
// not fully have yet gets no base.
void list_operation::put_base(const log_record &record)
{
    std::string old(record.data.size(), '\0');
    if (file_->read(record.offset, old.data(), old.size()) == old.size())
        list.pending.put_base({record.kind, record.offset, std::move(old)});
}

void list_operation::commit()
{
    if (file_ && !file_->whole())
        throw list_error("the log file of " + list.path + " has to be written first");
    if (list.in_transaction)
        for (log_record &record : writes_) {
            // Only the first write to a place takes a base: afterwards the transaction's own bytes
            // stand there.
            if (file_ && record.kind != LOG_DATA && !list.pending.find(record.offset))
                put_base(record);
            list.pending.put(std::move(record));
        }
    else if (!writes_.empty() && journal_commit(list.path, writes_, false) != FILE_LIST_COMMITTED)
        throw list_error("write " + list.path);
    else if (!writes_.empty())
        list.changed = file().stamp();
    // Reached only when nothing threw, so a failed write does not show in the handle's head.
    list.head = head;
}
