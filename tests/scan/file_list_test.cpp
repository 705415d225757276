/*
 * Checks the list against plain expectations: a model in memory, slot numbers worked out by hand,
 * or a second handle on the same file. Random changes run through model and list side by side,
 * inside transactions that are committed or aborted, and are then read back through a fresh
 * handle. Other tests damage the file, refuse bad slots, follow which positions are remembered,
 * and let threads or handles compete for one file. Slots are numbered from 1 and keep their number
 * when entries move, while positions count along the current order, and 0 stands for no entry in
 * both.
 */
#include "scan/file_list.h"

#include "scan/clv_log_file.h"
#include "temp_folder.h"

#include <algorithm>
#include <atomic>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <map>
#include <random>
#include <set>
#include <sys/file.h>
#include <thread>

namespace
{

std::vector<int> slots_of(file_list &list, int start = 0)
{
    std::vector<int> slots;
    EXPECT_EQ(file_list_foreach(list, start,
                                [&](int slot, const std::string &data) {
                                    EXPECT_EQ(data, file_list_get_data(list, slot));
                                    // The comma makes the callback return 0, which lets the walk
                                    // go on. Another value would end it and turn the result into
                                    // -1.
                                    return slots.push_back(slot), 0;
                                }),
              0);
    return slots;
}

std::vector<int> slots_backwards(file_list &list)
{
    std::vector<int> slots;
    // Follows the backward links and puts each slot in front, so the result compares directly with
    // slots_of and a broken link in one direction shows up.
    for (int slot = file_list_last(list); slot; slot = file_list_prev(list, slot))
        slots.insert(slots.begin(), slot);
    return slots;
}

// What a list should hold, kept in the simplest way.
struct model {
    std::vector<int> order;
    std::map<int, std::string> data;
    // Deleted slots stay in here, so a number handed out twice is noticed. Going back to the copy
    // made before an aborted transaction also forgets the slots given in it.
    std::set<int> given; // all slots so far

    void place(int slot, int beside, bool before)
    {
        // The neighbour must be in the order, since a position behind the end would be invalid.
        // With 1, 2, 3, placing 4 behind 2 gives 1, 2, 4, 3.
        auto at = std::find(order.begin(), order.end(), beside);
        order.insert(before ? at : at + 1, slot);
    }
};

void write_at(const std::string &path, size_t offset, int32_t value)
{
    // Opening for both reading and writing keeps the rest of the file; for writing alone it would
    // be emptied.
    std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
    file.seekp(static_cast<std::streamoff>(offset));
    file.write(reinterpret_cast<const char *>(&value), sizeof value);
}

} // namespace

TEST(file_list, thousands_of_random_changes_leave_what_they_should)
{
    temp_folder folder;
    std::string path = folder / "L";
    auto list = file_list_create(path.c_str(), 10, 16);
    model now, before;
    std::mt19937 random(6);
    // Both ends are included, so an index into a vector needs its size less one.
    auto up_to = [&](size_t n) { return static_cast<int>(random() % (n + 1)); };

    for (int round = 0; round < 200; ++round) {
        before = now;
        file_list_begin(*list);
        // Counts down to 0 inclusive, which makes 1 to 13 changes in a round.
        for (int change = up_to(12); change >= 0; --change) {
            std::string data = std::to_string(random()).substr(0, static_cast<size_t>(up_to(9)));
            int some = now.order.empty() ? 0 : now.order[static_cast<size_t>(up_to(now.order.size() - 1))];
            int other = now.order.empty() ? 0 : now.order[static_cast<size_t>(up_to(now.order.size() - 1))];
            bool in_front = up_to(1) != 0;
            int kind = up_to(9);
            // Of ten kinds, 0 to 4 add an entry, 5 and 6 move one, 7 and 8 delete one and 9
            // overwrites data. An empty list has nothing to move or delete, so there every kind
            // adds.
            if (kind < 5 || !some) {
                int slot = kind == 0   ? file_list_prepend(*list, data)
                           : kind == 1 ? file_list_append(*list, data)
                                       : file_list_insert(*list, some, in_front, data);
                ASSERT_GT(slot, 0);
                ASSERT_TRUE(now.given.insert(slot).second) << "it would be taken for the page before";
                now.data[slot] = data;
                if (kind == 1)
                    now.order.push_back(slot);
                else if (kind == 0 || !some)
                    now.order.insert(now.order.begin(), slot);
                else
                    now.place(slot, some, in_front);
            } else if (kind < 7) {
                ASSERT_EQ(file_list_move(*list, some, other, in_front), 0);
                // Moving an entry beside itself succeeds and changes nothing. The model must skip
                // it, because after the erase the neighbour could no longer be found.
                if (some != other) {
                    std::erase(now.order, some);
                    now.place(some, other, in_front);
                }
            } else if (kind < 9) {
                ASSERT_EQ(file_list_del(*list, some), 0);
                std::erase(now.order, some);
                now.data.erase(some);
            } else {
                std::string &old = now.data[some];
                ASSERT_EQ(file_list_set_data(*list, some, data), static_cast<int>(data.size()));
                // Writing data never changes its length: "12345" overwritten with "99" becomes
                // "99345", and "12" overwritten with "3456" becomes "34", although the call
                // reports all 4 bytes.
                old.replace(0, data.size(), data.substr(0, old.size()));
            }
            // Positions known from before a change.
            if (!now.order.empty()) {
                // Asked right after each change, so positions remembered from before it have to be
                // corrected or dropped. Two entries are requested from there on, and at the last
                // one a single entry comes back.
                const size_t at = random() % now.order.size();
                ASSERT_EQ(file_list_position(*list, now.order[at]), static_cast<int>(at + 1));
                const auto two = file_list_get_data_of(*list, static_cast<int>(at + 1), 2);
                ASSERT_EQ(two.size(), std::min<size_t>(2, now.order.size() - at));
                ASSERT_EQ(two.back(), now.data[now.order[at + two.size() - 1]]);
            }
            // Position 0 is asked for as well and has to give slot 0.
            const int position = up_to(now.order.size());
            ASSERT_EQ(file_list_nth(*list, position),
                      position ? now.order[static_cast<size_t>(position) - 1] : 0);
        }
        // Inside the transaction, after its end, and through a handle that was not there.
        ASSERT_EQ(slots_of(*list), now.order);
        // About one round in five is aborted, and the model goes back to its copy from the start
        // of the round.
        if (up_to(4) == 0) {
            file_list_abort(*list);
            now = before;
        } else {
            ASSERT_EQ(file_list_commit(*list), FILE_LIST_COMMITTED);
        }
        ASSERT_EQ(file_list_used(*list), static_cast<int>(now.order.size()));
        int position = up_to(now.order.size());
        ASSERT_EQ(file_list_nth(*list, position),
                  position ? now.order[static_cast<size_t>(position) - 1] : 0);
        // A new handle has nothing remembered, so it shows what really reached the file, in both
        // directions.
        auto reopened = file_list_open(path.c_str());
        ASSERT_EQ(slots_of(*reopened), now.order);
        ASSERT_EQ(slots_backwards(*reopened), now.order);
        for (auto &[slot, data] : now.data)
            ASSERT_EQ(file_list_get_data(*reopened, slot), data);
    }
    // The trace has to give the same bytes after 200 rounds, so aborted transactions must have
    // left nothing in it that counts.
    ASSERT_EQ(clv_file_list_re_construct(path + "-trace", folder / "rebuilt"), 0);
    EXPECT_EQ(read_text(folder / "rebuilt"), read_text(path));
}

TEST(file_list, a_long_transaction_is_whole_in_its_trace)
{
    temp_folder folder;
    const std::string path = folder / "L";
    auto list = file_list_create(path.c_str(), 0, 1000);
    file_list_begin(*list);
    // The sizes run from 0 to 1000, the full room of an entry, and start again: entry 1000 has
    // 1000 bytes and entry 1001 has none. Together that is about 2.5 million bytes in one
    // transaction.
    for (int i = 0; i < 5000; ++i)
        file_list_append(*list, std::string(static_cast<size_t>(i % 1001), static_cast<char>('a' + i % 26)));
    ASSERT_EQ(file_list_commit(*list), FILE_LIST_COMMITTED);
    ASSERT_EQ(clv_file_list_re_construct(path + "-trace", folder / "rebuilt"), 0);
    // Compared as a truth value, so that a failure does not print megabytes of both files.
    EXPECT_TRUE(read_text(folder / "rebuilt") == read_text(path));
    EXPECT_EQ(slots_of(*list).size(), 5000u);
}

TEST(file_list, a_change_outside_a_transaction_is_in_the_file_at_once)
{
    temp_folder folder;
    std::string path = folder / "L";
    auto list = file_list_create(path.c_str(), 4, 8), other = file_list_open(path.c_str());
    std::string trace = read_text(path + "-trace");
    EXPECT_EQ(file_list_get_head_data(*list), "");
    // The list was made with room for 4 bytes in its head and 8 in each entry, so longer text is
    // cut and the result is the number of bytes that went in.
    EXPECT_EQ(file_list_set_head_data(*list, "headlong"), 4);
    EXPECT_EQ(file_list_insert(*list, 7, true, "longer than room"), 1); // anywhere, while the list is empty
    EXPECT_EQ(file_list_append(*other, "b"), 2);
    EXPECT_EQ(file_list_prepend(*list, "c"), 3);
    EXPECT_EQ(slots_of(*other), (std::vector{3, 1, 2}));
    // The start is a position and not a slot: in the order 3, 1, 2 the second place holds slot 1.
    // Behind the end there is nothing to pass, which is no error.
    EXPECT_EQ(slots_of(*other, 2), (std::vector{1, 2}));
    EXPECT_EQ(slots_of(*other, 4), std::vector<int>());
    EXPECT_EQ(file_list_get_data(*other, 1), "longer t");
    EXPECT_EQ(file_list_get_head_data(*other), "head");
    EXPECT_EQ(file_list_foreach(*list, 0, [](int slot, const std::string &) { return slot == 1; }), -1);
    // Changes made outside a transaction leave the trace as it was.
    EXPECT_EQ(read_text(path + "-trace"), trace);

    // Who has remembered a page that is deleted finds none, and where it stood.
    EXPECT_EQ(file_list_del(*list, 1), 0);
    EXPECT_EQ(file_list_get_data(*other, 1), "");
    EXPECT_EQ(file_list_next(*other, 1), 0);
    EXPECT_TRUE(file_list_read_entry(*other, 1)->flag & FILE_LIST_DELETED);
    // The deleted slot 1 is not given again, so a handle that remembers it cannot take a new page
    // for the old one.
    EXPECT_EQ(file_list_append(*other, "new"), 4);
    EXPECT_EQ(file_list_get_data(*list, 1), "");
    // Slot 1 stood behind 3. Once 3 is deleted too, nothing is left in front and the answer is 0,
    // while an entry still in the list gives its own number.
    EXPECT_EQ(file_list_stood_behind(*other, 1), 3);
    EXPECT_EQ(file_list_del(*other, 3), 0);
    EXPECT_EQ(file_list_stood_behind(*other, 1), 0);
    EXPECT_EQ(file_list_stood_behind(*other, 2), 2);

    // The file ends inside its last slot, whose entry may have more room than was written.
    file_list_entry last = *file_list_read_entry(*list, 4);
    // The data "new" has 3 bytes, and the entry now claims 4. The read goes past what was written
    // and has to fill up with a zero byte.
    last.size = 4;
    EXPECT_EQ(file_list_write_entry(*list, 4, last), 24);
    EXPECT_EQ(file_list_get_data(*other, 4), std::string("new\0", 4));
}

TEST(file_list, refuses_what_is_no_entry_and_changes_nothing)
{
    temp_folder folder;
    std::string path = folder / "L";
    auto list = file_list_create(path.c_str(), 0, 8);
    for (const char *data : {"a", "b", "c"})
        file_list_append(*list, data);
    file_list_del(*list, 2);
    std::string before = read_text(path);
    // These are a negative slot, none, a deleted one, one past the end and both extremes, whose
    // offset would not fit into 32 bits. Refusals differ: changes to the order give -1, data calls
    // give 0 or an empty text.
    for (int slot : {-1, 0, 2, 4, INT32_MAX, INT32_MIN}) {
        EXPECT_EQ(file_list_del(*list, slot), -1) << slot;
        EXPECT_EQ(file_list_move(*list, slot, 1, true), -1) << slot;
        EXPECT_EQ(file_list_move(*list, 1, slot, true), -1) << slot;
        EXPECT_EQ(file_list_set_data(*list, slot, "x"), 0) << slot;
        EXPECT_EQ(file_list_get_data(*list, slot), "") << slot;
        EXPECT_EQ(file_list_prev(*list, slot), 0) << slot;
        // Slot 0 is left out for the insert, and the other calls do get it.
        EXPECT_EQ(slot ? file_list_insert(*list, slot, true, "x") : -1, -1) << slot;
    }
    EXPECT_EQ(read_text(path), before);
    EXPECT_EQ(file_list_used(*list), 2);

    EXPECT_EQ(file_list_open((folder / "none").c_str()), nullptr);
    EXPECT_EQ(file_list_open(folder.file("text", std::string(100, 'x')).c_str()), nullptr);
    EXPECT_EQ(file_list_create((folder / "no/where").c_str(), 0, 8), nullptr);
}

TEST(file_list, a_damaged_list_neither_hangs_nor_loses_more)
{
    temp_folder folder;
    std::string path = folder / "L";
    auto list = file_list_create(path.c_str(), 0, 8);
    for (const char *data : {"a", "b", "c", "d"})
        file_list_append(*list, data);
    auto slot_field = [](int slot, size_t field) {
        // With no head data the slots start at byte 48 and take 32 bytes each, made of fields of 4
        // bytes. Field 4 of slot 3 is at 48 + 64 + 16 = 128.
        return 48 + static_cast<size_t>(slot - 1) * 32 + field * 4;
    };

    write_at(path, slot_field(3, 4), 2); // 3 leads back to 2
    // The links now run in a circle between 2 and 3. The walk must end after four steps, as many
    // as the list has entries.
    EXPECT_EQ(slots_of(*list), (std::vector{1, 2, 3, 2}));
    EXPECT_EQ(file_list_test(*list), 4);
    write_at(path, slot_field(3, 4), 4);

    write_at(path, slot_field(3, 2), FILE_LIST_DELETED); // a neighbour that is none
    std::string before = read_text(path);
    // Deleting 2, or inserting behind it, would have to change its neighbour 3, which is marked as
    // deleted. Both must be refused before anything is written, as the comparison of the bytes
    // shows.
    EXPECT_EQ(file_list_del(*list, 2), -1);
    EXPECT_EQ(file_list_insert(*list, 2, false, "x"), -1);
    EXPECT_EQ(read_text(path), before);
    EXPECT_EQ(file_list_nth(*list, 4), 0);
}

TEST(file_list, positions_are_remembered_and_each_entry_passed_once)
{
    temp_folder folder;
    std::string path = folder / "L";
    auto list = file_list_create(path.c_str(), 0, 8);
    for (int i = 1; i <= 6; ++i)
        file_list_append(*list, std::to_string(i));
    std::vector<std::string> passed;
    file_list_set_nth_func(*list, [&](file_list &of, int previous, int slot, int position) {
        // Notes position, data of the entry before and data of the entry itself. The first entry
        // has slot 0 before it, which reads as empty, hence "1:>1".
        passed.push_back(std::to_string(position) + ":" + file_list_get_data(of, previous) + ">" +
                         file_list_get_data(of, slot));
        return true;
    });
    EXPECT_EQ(file_list_nth(*list, 2), 2);
    EXPECT_EQ(file_list_nth(*list, 4), 4);
    // Position 3 was passed on the way to 4, so this answer comes without another call of the
    // function.
    EXPECT_EQ(file_list_nth(*list, 3), 3);
    EXPECT_EQ(passed, (std::vector<std::string>{"1:>1", "2:1>2", "3:2>3", "4:3>4"}));
    passed.clear();
    // Forgets position 4 and what follows but keeps 1 to 3, so the next search calls the function
    // for 4 and 5 alone.
    file_list_set_nth_by_pos(*list, 4);
    EXPECT_EQ(file_list_nth(*list, 5), 5);
    EXPECT_EQ(passed, (std::vector<std::string>{"4:3>4", "5:4>5"}));
    EXPECT_EQ(file_list_nth(*list, 7), 0);

    file_list_move(*list, 6, 1, true);
    passed.clear();
    EXPECT_EQ(file_list_calc_nth(*list), 5);
    EXPECT_EQ(passed.size(), 6u);
    EXPECT_EQ(file_list_nth(*list, 1), 6);

    // Entries behind a change pass again: their names may depend on it.
    passed.clear();
    // The order is 6, 1, 2, 3, 4, 5, with slot 2 in third place. The page comes and goes at
    // position 4, so the three entries from there on pass again.
    file_list_del(*list, file_list_insert(*list, 2, false, "x"));
    EXPECT_EQ(file_list_nth(*list, 6), 5);
    EXPECT_EQ(passed.size(), 3u);

    // Another handle's page in the middle moves those behind it.
    auto other = file_list_open(path.c_str());
    const int between = file_list_insert(*other, 1, false, "x");
    EXPECT_EQ(file_list_nth(*list, 3), between);
    file_list_del(*other, between);
    EXPECT_EQ(file_list_nth(*list, 6), 5);

    // Another handle takes away the last entry but one, and adds one.
    file_list_set_nth_by_pos(*list, 5);
    // Slot 4 goes from position 5 and a new one comes at the end, so the list has six entries
    // before and after. The number of entries alone would not reveal the change.
    file_list_del(*other, 4);
    const int last = file_list_append(*other, "7");
    EXPECT_EQ(file_list_nth(*list, 6), last);
    EXPECT_EQ(file_list_nth(*list, 5), 5);

    // Makes every position known before the file goes, so that the two searches below differ just
    // in whether they need it.
    file_list_calc_nth(*list);
    std::filesystem::remove(path);
    EXPECT_EQ(file_list_nth(*list, 6), last); // the last one known needs no file
    EXPECT_EQ(file_list_nth(*list, 5), -1);
}

// Two programs that work on one job, each with positions from before the other's change.
TEST(file_list, positions_hold_whatever_another_handle_does)
{
    temp_folder folder;
    const std::string path = folder / "L";
    const auto first = file_list_create(path.c_str(), 0, 8), second = file_list_open(path.c_str());
    for (int i = 0; i < 8; ++i)
        file_list_append(*first, "x");
    std::mt19937 random(7);
    std::map<int, int> value; // of each page, as the first handle's search works it out
    for (int round = 0; round < 600; ++round) {
        const bool counts = round / 10 % 2;
        if (round % 10 == 0)
            file_list_set_nth_func(*first,
                                   counts ? [&](file_list &, int previous, int slot, int) {
                                       // Works out each value from the entry before, so it is
                                       // right only if entries pass in order and pass again after
                                       // a change in front of them. The result tells whether the
                                       // value changed.
                                       const int now = previous ? value[previous] + 1 : 1;
                                       return std::exchange(value[slot], now) != now;
                                   }
                                          : file_list_nth_func());
        // Rounds 10, 30, 50 and so on begin a counting phase, and each starts without values from
        // the last one.
        if (round % 20 == 10)
            value.clear();
        file_list &list = random() % 2 ? *first : *second;
        const bool together = random() % 3 == 0;
        if (together)
            file_list_begin(list);
        for (size_t change = random() % 3; change < 3; ++change) {
            const std::vector<int> order = slots_of(list);
            const int some = order[random() % order.size()], other = order[random() % order.size()];
            const size_t kind = random() % 4;
            // Below four entries the list can only grow, so a delete leaves at least three and the
            // random index never divides by zero.
            if (order.size() < 4 || (kind == 0 && order.size() < 20))
                file_list_insert(list, some, random() % 2, "x");
            else if (kind == 1)
                file_list_append(list, "x");
            else if (kind == 2)
                file_list_del(list, some);
            else
                file_list_move(list, some, other, random() % 2);
            // A search between the changes makes the handle remember positions inside the
            // transaction, which an abort has to take back.
            file_list_nth(list, static_cast<int>(random() % order.size()));
        }
        if (together && random() % 2)
            file_list_abort(list);
        else
            ASSERT_EQ(file_list_commit(list), FILE_LIST_COMMITTED);

        const std::vector<int> order = slots_of(*first);
        const size_t position = 1 + random() % order.size();
        for (file_list *each : {first.get(), second.get()}) {
            file_list_first(*each); // reads the file, which the last position known does not need
            ASSERT_EQ(file_list_position(*each, order[position - 1]), static_cast<int>(position)) << round;
            ASSERT_EQ(file_list_nth(*each, static_cast<int>(position)), order[position - 1]) << round;
            // At most 8 + 600 * 3 = 1808 slots are ever given, so 10000 is no entry.
            ASSERT_EQ(file_list_position(*each, 10000), 0);
        }
        // The search up to this position has passed these entries on the first handle, so each
        // value must equal its place in the order.
        for (size_t i = 0; counts && i < position; ++i)
            ASSERT_EQ(value[order[i]], static_cast<int>(i + 1)) << round;
    }
}

TEST(file_list, threads_share_a_handle)
{
    temp_folder folder;
    std::string path = folder / "L";
    auto list = file_list_create(path.c_str(), 0, 8);
    constexpr int EACH = 40;
    std::atomic<bool> done = false;
    std::thread reader([&] {
        while (!done)
            file_list_foreach(*list, 0, [&](int slot, const std::string &) {
                // Asks the same handle again from inside the walk, so the walk must not hold a
                // lock that its own thread could not take again.
                return file_list_get_data(*list, slot).size() != 3;
            });
    });
    std::vector<std::thread> writers;
    // Two writers share the reader's handle and the third has its own, so both threads on one
    // handle and separate handles are tried at the same time.
    for (int i = 0; i < 3; ++i)
        writers.emplace_back([&, of = i == 2 ? file_list_open(path.c_str()) : list] {
            for (int n = 0; n < EACH; ++n)
                EXPECT_GT(file_list_append(*of, "abc"), 0);
        });
    for (std::thread &writer : writers)
        writer.join();
    done = true;
    reader.join();
    // Three writers with 40 entries each must give 120. If two appends overlapped, a slot or a
    // link would be lost and one of the two directions would differ.
    EXPECT_EQ(slots_of(*list).size(), 3u * EACH);
    EXPECT_EQ(slots_backwards(*list), slots_of(*list));
}

TEST(file_list, a_transaction_never_cuts_off_the_pages_of_another_handle)
{
    temp_folder folder;
    std::string path = folder / "L";
    auto list = file_list_create(path.c_str(), 0, 8), other = file_list_open(path.c_str());
    for (const char *data : {"a", "b", "c", "d"})
        file_list_append(*list, data);

    const std::function<void()> CHANGES[] = {[&] { file_list_append(*other, "e"); },
                                             [&] { file_list_move(*other, 2, 3, false); }};
    for (auto &change : CHANGES) {
        file_list_begin(*list);
        // The transaction touches links of old entries and adds a slot at the end, so both changes
        // of the other handle, one at the end and one in the middle, collide with it.
        EXPECT_EQ(file_list_move(*list, 3, 2, true), 0);
        EXPECT_GT(file_list_append(*list, "f"), 0);
        change();
        std::vector<int> order = slots_of(*other);
        // The commit must refuse rather than write its own view of the order over the other
        // handle's pages. After the abort this handle has to see the other's order.
        EXPECT_EQ(file_list_commit(*list), FILE_LIST_UNWRITTEN);
        file_list_abort(*list);
        EXPECT_EQ(slots_of(*list), order);
    }

    // What another one writes on a page is no hindrance.
    file_list_begin(*list);
    // The other handle's "e" took slot 5, so this is 6: slots from the aborted transactions are
    // free again.
    EXPECT_EQ(file_list_append(*list, "f"), 6);
    file_list_set_data(*other, 1, "A");
    EXPECT_EQ(file_list_commit(*list), FILE_LIST_COMMITTED);
    EXPECT_EQ(file_list_get_data(*list, 1), "A");
}

TEST(file_list, a_change_that_had_to_wait_finds_the_list_that_is_there_then)
{
    temp_folder folder;
    std::string path = folder / "L", next = folder / "M";
    auto list = file_list_create(path.c_str(), 0, 8);
    file_list_append(*list, "old");
    auto rebuilt = file_list_create(next.c_str(), 0, 8);
    for (const char *data : {"a", "b", "c"})
        file_list_append(*rebuilt, data);

    int fd = open(path.c_str(), O_RDWR | O_CLOEXEC);
    // The lock belongs to this separate opening of the file, so the append in the thread has to
    // wait for it even within one process.
    flock(fd, LOCK_EX);
    std::thread waiting([&] { EXPECT_EQ(file_list_append(*list, "d"), 4); });
    // Gives the thread time to reach the lock before the file is replaced.
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    std::filesystem::rename(next, path);
    // Closing the descriptor releases the lock. The thread then holds a file that no longer has
    // this name and must turn to the new one: there the append gives slot 4, in the old list it
    // would have been 2.
    close(fd);
    waiting.join();
    EXPECT_EQ(slots_of(*list), (std::vector{1, 2, 3, 4}));
}
