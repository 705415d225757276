#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "parameters/drx_par_undo.h"
#include "parameters/drx_par_update.h"

#include <algorithm>
#include <cstdlib>
#include <glib.h>
#include <limits>
#include <utility>

// Every value of every entry is changed by drx_par_entry_set_par, but for what a window needs for a while.

namespace
{

bool begins_with(const std::string &text, const char *word)
{
    return g_ascii_strncasecmp(text.c_str(), word, strlen(word)) == 0;
}

int new_range_value(const drx_par_entry &entry, const std::string &text)
{
    bool is_plus = begins_with(text, "plus");
    if (is_plus || begins_with(text, "minus")) {
        int64_t step = drx_par_to_int(text.substr(is_plus ? 4 : 5)).value_or(1);
        int64_t value = entry.range_val + (is_plus ? step : -step);
        return static_cast<int>(
            std::max<int64_t>(std::min<int64_t>(value, entry.range_max), entry.range_min));
    }
    int value = drx_par_to_int(text).value_or(1);
    return value < entry.range_min || value > entry.range_max ? entry.range_val : value;
}

// Only what a user types may differ in nothing but its case.
bool is_value(const drx_par_entry &entry, const std::string &value)
{
    return entry.typ == DRX_PAR_STRING ? entry.value == value : clv_str_same(entry.value, value);
}

// Nobody has chosen it: it is not recorded, and there is nothing to undo.
void put_value(drx_par_entry &entry, const std::string &text)
{
    LogPrint(LOG_TIME, "drx_par_entry_hold: %s: >%s< becomes >%s<\n", entry.name.c_str(), entry.value.c_str(),
             text.c_str());
    if (entry.typ == DRX_PAR_RANGE)
        entry.range_val = new_range_value(entry, text);
    entry.value = entry.typ == DRX_PAR_RANGE ? std::to_string(entry.range_val) : text;
    entry.dirty |= DRX_PAR_DIRTY_VALUE;
}

const std::string *find_saved(const drx_par_entry &entry)
{
    for (const drx_par_list_entry &saved : entry.saved_list)
        if (clv_str_same(saved.name, entry.value))
            return &saved.value;
    return nullptr;
}

int not_set(std::string_view name, const std::string &value)
{
    LogPrint(LOG_TIME, "drx_par_set_par: %.*s cannot be set to >%s<\n", static_cast<int>(name.size()),
             name.data(), value.c_str());
    return 1;
}

} // namespace

std::optional<int> drx_par_to_int(const std::string &text)
{
    char *end;
    long long value = strtoll(text.c_str(), &end, 0);
    if (end == text.c_str())
        return {};
    return static_cast<int>(
        std::clamp<long long>(value, std::numeric_limits<int>::min(), std::numeric_limits<int>::max()));
}

void drx_par_entry_set_par(drx_par_entry &entry, const std::string &text, unsigned flags)
{
    drx_par &par = *entry.par;
    int number = entry.typ == DRX_PAR_RANGE ? new_range_value(entry, text) : entry.range_val;
    std::string value = entry.typ == DRX_PAR_RANGE ? std::to_string(number) : text;
    if (entry.fixed)
        return;
    if (entry.is_held) {
        entry.kept = value;
        return;
    }
    entry.kept.reset();
    if (is_value(entry, value))
        return;
    if (entry.name.find(':') == entry.name.npos) // else it is the state of a button, and no setting
        LogPrint(LOG_TIME, "drx_par_entry_set_par: %s: >%s< becomes >%s<\n", entry.name.c_str(),
                 entry.value.c_str(), value.c_str());
    drx_par_undo_step step(par, entry.undo_mask);
    bool has_set_list = !entry.set_list.empty() && !(flags & DRX_PAR_IGNORE_SAVED);
    if (has_set_list)
        drx_par_entry_put_saved_par(
            entry, entry.value,
            drx_gen_str_from_par_list(drx_par_gen_list_from_set_list(par, entry.set_list)));
    entry.range_val = number;
    entry.value = std::move(value);
    entry.dirty |= DRX_PAR_DIRTY_VALUE;
    if (const std::string *saved = has_set_list ? find_saved(entry) : nullptr)
        drx_par_merge_par_str(par, std::string(*saved).c_str());
    if (par.callback)
        par.callback(entry.name, entry.value);
}

void drx_par_entry_hold(drx_par_entry &entry, const std::string &value, drx_par_hold how)
{
    const bool is_possible = entry.typ != DRX_PAR_ENUM || drx_par_entry_enum_exist(entry, value);
    if (entry.kept || !is_possible || (entry.fixed && how == DRX_PAR_LENT))
        return;
    entry.kept = entry.value;
    entry.is_held = how == DRX_PAR_HELD;
    put_value(entry, value);
}

void drx_par_entry_release(drx_par_entry &entry)
{
    if (const auto own = std::exchange(entry.kept, std::nullopt))
        put_value(entry, *own);
    entry.is_held = false;
}

const std::string &drx_par_entry_get_own(const drx_par_entry &entry)
{
    return entry.kept ? *entry.kept : entry.value;
}

void drx_par_entry_put_saved_par(drx_par_entry &entry, const std::string &value, const std::string &settings)
{
    for (drx_par_list_entry &saved : entry.saved_list)
        if (clv_str_same(saved.name, value)) {
            saved.value = settings;
            return;
        }
    entry.saved_list.push_back({value, settings});
}

int drx_par_entry_set_par_enum(drx_par_entry &entry, const std::string &value)
{
    if (!drx_par_entry_enum_exist(entry, value))
        return not_set(entry.name, value);
    drx_par_entry_set_par(entry, value);
    return 0;
}

int drx_par_entry_set_par_range(drx_par_entry &entry, int number)
{
    if (entry.typ != DRX_PAR_RANGE || number < entry.range_min || number > entry.range_max)
        return not_set(entry.name, std::to_string(number));
    drx_par_entry_set_par(entry, std::to_string(number));
    return 0;
}

int drx_par_entry_set_par_string(drx_par_entry &entry, const std::string &text)
{
    if (entry.typ != DRX_PAR_STRING)
        return not_set(entry.name, text);
    drx_par_entry_set_par(entry, text);
    return 0;
}

bool drx_par_entry_is_valid_par_set(const drx_par_entry &entry)
{
    if (entry.typ == DRX_PAR_RANGE)
        return entry.range_val >= entry.range_min && entry.range_val <= entry.range_max;
    return entry.typ != DRX_PAR_ENUM || drx_par_entry_get_enum(entry, entry.value);
}

int drx_par_set_par(drx_par &par, std::string_view name, const std::string &text)
{
    drx_par_entry *entry = drx_par_get_entry(par, name);
    if (!entry)
        return not_set(name, text);
    if (is_value(*entry, text) && !entry->kept)
        return 0;
    switch (entry->typ) {
    case DRX_PAR_RANGE: return drx_par_entry_set_par_range(*entry, drx_par_to_int(text).value_or(0));
    case DRX_PAR_ENUM: return drx_par_entry_set_par_enum(*entry, text);
    case DRX_PAR_STRING: return drx_par_entry_set_par_string(*entry, text);
    case DRX_PAR_SEPARATOR:
    case DRX_PAR_UPDATE: return 0; // they have no value to set
    default: return not_set(name, text);
    }
}

int drx_par_set_par_enum(drx_par &par, std::string_view name, const std::string &value, unsigned set_mask)
{
    drx_par_entry *entry = drx_par_get_entry(par, name, set_mask);
    return entry ? drx_par_entry_set_par_enum(*entry, value) : not_set(name, value);
}

int drx_par_set_par_range(drx_par &par, std::string_view name, int number, unsigned set_mask)
{
    drx_par_entry *entry = drx_par_get_entry(par, name, set_mask);
    return entry ? drx_par_entry_set_par_range(*entry, number) : not_set(name, std::to_string(number));
}

int drx_par_set_par_string(drx_par &par, std::string_view name, const std::string &text, unsigned set_mask)
{
    drx_par_entry *entry = drx_par_get_entry(par, name, set_mask);
    return entry ? drx_par_entry_set_par_string(*entry, text) : not_set(name, text);
}
