#pragma once

#include "script/script_signal.h"
#include "script/signal_widgets.h"

#include <algorithm>
#include <memory>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

// Who listens on the signal bus, and what follows: the one table on which script_signal.cpp (registering),
// signal_call.cpp (sending) and signal_widgets.cpp work. On the GUI thread only.

struct signal_follower {
    GtkWidget *widget;
    int kinds;
    kvn_script_signal_update_func update; // empty: its sensitivity follows the signal
};

// A registration. Without a handler it only holds the widgets that wait for one.
struct signal_entry {
    size_t slot;
    std::string name, group;
    const signal_properties *properties;
    bool sensitive;
    const void *owner = nullptr;
    void *object = nullptr;
    std::shared_ptr<const kvn_script_signal_func> handler =
        nullptr; // null: none. Shared with a call that runs it
    signal_moment moment = {};
    std::vector<signal_follower> widgets = {};
};

class signal_entries
{
public:
    signal_entry &add(const std::string &group, const std::string &name, const signal_properties &properties);
    void remove(const signal_entry &entry);
    void clear();

    // Calls `act` for each entry of that name, in the order of their slots; a new entry takes the lowest free
    // one. It may add and remove any: what is added behind has its turn too.
    template <class Act>
    void each(const std::string &name, Act act)
    {
        for (size_t next = 0;;) {
            const std::set<size_t> &named = slots_named(name);
            const auto found = named.lower_bound(next);
            if (found == named.end())
                return;
            next = *found + 1;
            act(*slots_[*found]);
        }
    }

    // The same for every entry there is.
    template <class Act>
    void each(Act act)
    {
        for (size_t slot = 0; slot < slots_.size(); ++slot)
            if (slots_[slot])
                act(*slots_[slot]);
    }

    // The first of that name; null: none.
    template <class Meant>
    signal_entry *find(const std::string &name, Meant is_meant) const
    {
        const std::set<size_t> &named = slots_named(name);
        const auto found = std::ranges::find_if(named, [&](size_t slot) { return is_meant(*slots_[slot]); });
        return found == named.end() ? nullptr : slots_[*found].get();
    }

private:
    const std::set<size_t> &slots_named(const std::string &name) const;

    std::vector<std::unique_ptr<signal_entry>> slots_;
    std::set<size_t> free_slots_;
    std::unordered_map<std::string, std::set<size_t>> slots_of_; // of each name
};
inline signal_entries signal_bus;

// Tells what follows this signal, but not `source`.
void signal_update_widgets(const signal_entry &signal, int kinds, const char *message = nullptr,
                           const GtkWidget *source = nullptr);
// `group` is a copy: an update may end the entry that it comes from.
void signal_set_sensitive(std::string group, const std::string &name, bool on);

signal_hooks signal_call_hooks(); // by which code without windows sends
