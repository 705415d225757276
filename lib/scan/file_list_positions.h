#pragma once

#include <algorithm>
#include <utility>
#include <vector>

// The positions of a page list as far as somebody asked for them, from 1, and which of these entries are due
// to pass its function (file_list_set_nth_func): those that it has not seen, or not since a change before
// them.
class list_positions
{
public:
    size_t known() const { return slots_.size() - 1; }
    int slot(size_t position) const { return slots_[position]; } // 0 for position 0

    void add(int slot) // behind the last one known
    {
        slots_.push_back(slot);
        due_.push_back(true);
    }
    void forget(size_t from)
    {
        slots_.resize(std::min(std::max(from, size_t{1}), slots_.size()));
        due_.resize(slots_.size());
    }

    size_t find(int slot) const // 0: not known
    {
        const auto found = std::find(slots_.begin() + 1, slots_.end(), slot);
        return found == slots_.end() ? 0 : static_cast<size_t>(found - slots_.begin());
    }
    void take_out(size_t position)
    {
        slots_.erase(at(slots_, position));
        due_.erase(at(due_, position));
        set_due(position);
    }
    void put(size_t position, int slot)
    {
        slots_.insert(at(slots_, position), slot);
        due_.insert(at(due_, position), true);
        set_due(position + 1);
    }

    void set_due(size_t position)
    {
        if (position < due_.size())
            due_[position] = true;
    }
    bool is_due(size_t last) const { return first_due(last) <= last; } // any up to there

    // The entries from the first that is due to `last`. They are no longer.
    struct pass {
        int previous, slot, position;
        bool is_due;
    };
    std::vector<pass> take_due(size_t last)
    {
        std::vector<pass> all;
        for (size_t i = first_due(last); i <= last; ++i)
            all.push_back(
                {slots_[i - 1], slots_[i], static_cast<int>(i), std::exchange(due_[i], false) != 0});
        return all;
    }

private:
    template <class T>
    static typename std::vector<T>::iterator at(std::vector<T> &all, size_t position)
    {
        return all.begin() + static_cast<ptrdiff_t>(position);
    }
    size_t first_due(size_t last) const
    {
        return static_cast<size_t>(
            std::find(due_.begin() + 1, due_.begin() + static_cast<ptrdiff_t>(last) + 1, true) -
            due_.begin());
    }

    std::vector<int> slots_ = {0};
    std::vector<char> due_ = {false}; // a byte each: they are searched
};
