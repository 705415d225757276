#include "parameters/drx_par_update.h"

#include "foundation/log.h"

#include <algorithm>
#include <utility>

namespace
{

constexpr unsigned FIX = DRX_PAR_FIX_1 | DRX_PAR_FIX_2;

void merge_value(drx_par_entry &entry, const std::string &value, unsigned flags)
{
    unsigned fixed = entry.fixed;
    if (entry.typ == DRX_PAR_ENUM && !drx_par_entry_enum_exist(entry, value)) {
        LogPrint(LOG_TIME, "drx_par_merge_par_str: %s has no value >%s<\n", entry.name.c_str(),
                 value.c_str());
        return;
    }
    if (flags & FIX) {
        entry.fixed = 0; // what fixes it again decides
        if (entry.typ == DRX_PAR_ENUM) {
            drx_par_entry_disable_all_enum(entry);
            drx_par_entry_enable_enum(entry, value);
        } else {
            drx_par_entry_set_sensitive(entry, false);
        }
    }
    drx_par_entry_set_par(entry, value, flags);
    entry.fixed = fixed | (flags & FIX);
}

struct merged_value {
    drx_par_entry *entry;
    std::string value;
    unsigned typ = 0; // of the entry, which took it as that
};

// A mode that came along may have made a list of what was a range: then the text means one of that.
void merge_again(drx_par &par, const std::vector<merged_value> &values, unsigned flags)
{
    bool is_other = false;
    for (const merged_value &each : values)
        if (each.entry->typ != each.typ) {
            merge_value(*each.entry, each.value, flags);
            is_other = true;
        }
    if (is_other)
        drx_par_check(par, DRX_PAR_CHECK_CHANGED);
}

void call_all(drx_par &par, drx_par_when when)
{
    for (const auto &each : std::vector(par.update_lists[when]))
        if (each->owner)
            each->call(par);
}

} // namespace

void drx_par_merge_par_str(drx_par &par, const char *text, unsigned flags)
{
    std::vector<merged_value> values;
    for (drx_par_list_entry pair; drx_par_str_get_next(text, pair);)
        if (drx_par_entry *entry = drx_par_get_entry(par, pair.name, DRX_PAR_ALL))
            values.push_back({entry, pair.value});
        else
            LogPrint(LOG_TIME, "drx_par_merge_par_str: setting >%s< not found\n", pair.name.c_str());
    std::ranges::stable_partition(values, [](const auto &each) { return !each.entry->set_list.empty(); });
    unsigned dirty = 0;
    for (merged_value &each : values) {
        each.typ = each.entry->typ;
        merge_value(*each.entry, each.value, flags);
        dirty |= each.entry->dirty;
    }
    if (!dirty)
        return;
    drx_par_check(par, DRX_PAR_CHECK_CHANGED);
    merge_again(par, values, flags);
}

void drx_par_change(drx_par &par, const std::string &values, const char *who, unsigned flags)
{
    LogPrint(LOG_TIME, "settings: by %s: >%s<\n", who, values.c_str());
    drx_par_merge_par_str(par, values.c_str(), flags);
    drx_par_do_update(par, DRX_PAR_CHECK_ALL);
}

void drx_par_set_update_func(drx_par &par, const void *owner, std::function<void(drx_par &)> call,
                             drx_par_when when)
{
    auto callback = std::make_shared<drx_par_callback>(owner, std::move(call));
    auto &list = par.update_lists[when];
    auto old = std::ranges::find_if(list, [&](const auto &each) { return each->owner == owner; });
    if (old == list.end()) {
        list.push_back(callback);
    } else {
        (*old)->owner = nullptr;
        *old = callback;
    }
}

void drx_par_clr_update_func(drx_par &par, const void *owner, drx_par_when when)
{
    std::erase_if(par.update_lists[when], [&](const auto &each) {
        if (each->owner != owner)
            return false;
        each->owner = nullptr; // a pass that is under way leaves it out too
        return true;
    });
}

void drx_par_do_update(drx_par &par, drx_par_check_mode mode, unsigned dirty)
{
    auto alive = par.weak_from_this().lock(); // a callback may drop the last holder
    call_all(par, DRX_PAR_CALL_BEFORE);
    if (dirty)
        for (auto &entry : par.entries)
            entry->dirty = dirty;
    if (par.check)
        drx_par_check(par, mode);
    call_all(par, DRX_PAR_CALL);
    call_all(par, DRX_PAR_CALL_AFTER);
    for (auto &entry : par.entries)
        entry->dirty = 0;
}
