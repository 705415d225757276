#include "script/signal_entries.h"

#include "script/signal_properties.h"

#include <utility>

signal_entry &signal_entries::add(const std::string &group, const std::string &name,
                                  const signal_properties &properties)
{
    size_t slot = slots_.size();
    if (free_slots_.empty()) {
        slots_.emplace_back();
    } else {
        slot = *free_slots_.begin();
        free_slots_.erase(free_slots_.begin());
    }
    slots_[slot] = std::make_unique<signal_entry>(
        signal_entry{slot, name, group, &properties, properties.default_sensitive != 0});
    slots_of_[name].insert(slot);
    return *slots_[slot];
}

void signal_entries::remove(const signal_entry &entry)
{
    const size_t slot = entry.slot;
    const auto named = slots_of_.find(entry.name);
    named->second.erase(slot);
    if (named->second.empty())
        slots_of_.erase(named);
    slots_[slot].reset();
    free_slots_.insert(slot);
}

void signal_entries::clear()
{
    const auto gone = std::exchange(slots_, {}); // what handlers hold may end with them, and say so here
    free_slots_.clear();
    slots_of_.clear();
}

const std::set<size_t> &signal_entries::slots_named(const std::string &name) const
{
    static const std::set<size_t> none;
    const auto found = slots_of_.find(name);
    return found == slots_of_.end() ? none : found->second;
}
