#include "parameters/drx_par_entry.h"

#include "foundation/clv_str.h"
#include "foundation/log.h"

#include <algorithm>

namespace
{

auto same_text(std::string_view text)
{
    return [text](const drx_par_enum_entry &each) { return clv_str_same(each.text, text); };
}

bool is_enum(const drx_par_entry &entry, const char *function)
{
    if (entry.typ != DRX_PAR_ENUM)
        LogPrint(LOG_TIME, "%s: ERROR %s is no enum\n", function, entry.name.c_str());
    return entry.typ == DRX_PAR_ENUM;
}

// Only lists that belong to the entry for good: another type may bring its own.
bool is_only_enum(const drx_par_entry &entry, const char *function)
{
    return is_enum(entry, function) && entry.typ_mask == DRX_PAR_ENUM;
}

void set_state(drx_par_entry &entry, bool &state, bool value)
{
    if (state != value)
        entry.dirty |= DRX_PAR_DIRTY_STATE;
    state = value;
}

void offer_all(drx_par_entry &entry, bool enabled)
{
    for (drx_par_enum_entry &each : entry.enum_list) {
        if (each.enabled != enabled)
            entry.dirty |= DRX_PAR_DIRTY_ENUM;
        each.enabled = enabled;
    }
}

drx_par_entry *find_range(drx_par &par, std::string_view name)
{
    drx_par_entry *entry = drx_par_get_entry(par, name, DRX_PAR_ALL);
    return entry && entry->typ_mask == DRX_PAR_RANGE ? entry : nullptr;
}

void move_range(drx_par_entry &entry, int number)
{
    entry.range_val = number;
    entry.value = std::to_string(number);
}

} // namespace

void drx_par_entry_set_visible(drx_par_entry &entry, bool visible)
{
    set_state(entry, entry.visible, visible);
}

void drx_par_entry_set_sensitive(drx_par_entry &entry, bool sensitive)
{
    set_state(entry, entry.sensitive, sensitive);
}

int drx_par_set_visible(drx_par &par, std::string_view name, bool visible)
{
    drx_par_entry *entry = drx_par_get_entry(par, name);
    if (entry)
        drx_par_entry_set_visible(*entry, visible);
    return entry ? 0 : 1;
}

int drx_par_set_sensitive(drx_par &par, std::string_view name, bool sensitive)
{
    drx_par_entry *entry = drx_par_get_entry(par, name);
    if (entry)
        drx_par_entry_set_sensitive(*entry, sensitive);
    return entry ? 0 : 1;
}

bool drx_par_entry_check_sensitive(const drx_par_entry &entry, unsigned allowed_fixed)
{
    return entry.sensitive && !(entry.fixed & ~allowed_fixed);
}

bool drx_par_if_attr(const drx_par_entry &entry, std::string_view attribute)
{
    return std::ranges::any_of(entry.attr_list,
                               [&](const std::string &each) { return clv_str_same(each, attribute); });
}

bool drx_par_entry_set_typ_active(drx_par_entry &entry, drx_par_typ typ)
{
    if (entry.typ == typ)
        return false;
    if (!(entry.typ_mask & typ)) {
        LogPrint(LOG_TIME, "drx_par_entry_set_typ_active: %s was never described as type %u\n",
                 entry.name.c_str(), typ);
        return false;
    }
    if (typ == DRX_PAR_RANGE) {
        entry.enum_value = entry.value;
        entry.value = std::to_string(entry.range_val);
    } else if (typ == DRX_PAR_ENUM) {
        entry.value = entry.enum_value;
    }
    entry.typ = typ;
    entry.dirty |= DRX_PAR_DIRTY_TYP | DRX_PAR_DIRTY_VALUE;
    return true;
}

int drx_par_range_set_max(drx_par &par, std::string_view name, int maximum)
{
    drx_par_entry *entry = find_range(par, name);
    if (!entry)
        return 1;
    entry->range_max = maximum;
    if (entry->range_val > maximum) {
        move_range(*entry, maximum);
        entry->dirty |= DRX_PAR_DIRTY_VALUE;
    }
    return 0;
}

bool drx_par_entry_enum_exist(const drx_par_entry &entry, std::string_view text)
{
    return entry.typ == DRX_PAR_ENUM && std::ranges::any_of(entry.enum_list, same_text(text));
}

const drx_par_enum_entry *drx_par_entry_get_enum(const drx_par_entry &entry, std::string_view text)
{
    auto found = std::ranges::find_if(entry.enum_list, same_text(text));
    return found != entry.enum_list.end() && found->enabled ? &*found : nullptr;
}

const drx_par_enum_entry *drx_par_entry_get_first_visible_enum(const drx_par_entry &entry)
{
    auto found = std::ranges::find_if(entry.enum_list,
                                      [](const auto &each) { return each.enabled && !each.text.empty(); });
    return found != entry.enum_list.end() ? &*found : nullptr;
}

bool drx_par_entry_enum_is_set(const drx_par_entry &entry, std::string_view text)
{
    return entry.typ == DRX_PAR_ENUM && clv_str_same(entry.value, text);
}

bool drx_par_is_set(const drx_par &par, std::string_view name, std::string_view text)
{
    const drx_par_entry *entry = drx_par_get_entry(par, name);
    return entry && clv_str_same(entry->value, text);
}

void drx_par_entry_enable_enum(drx_par_entry &entry, std::string_view text)
{
    if (!is_enum(entry, "drx_par_entry_enable_enum"))
        return;
    auto found = std::ranges::find_if(entry.enum_list, same_text(text));
    if (found == entry.enum_list.end() || found->enabled)
        return;
    found->enabled = true;
    entry.dirty |= DRX_PAR_DIRTY_ENUM;
}

void drx_par_entry_disable_enum(drx_par_entry &entry, std::string_view text)
{
    if (!is_enum(entry, "drx_par_entry_disable_enum"))
        return;
    auto found = std::ranges::find_if(entry.enum_list, same_text(text));
    if (found != entry.enum_list.end())
        found->enabled = false;
    // Checks that hang on this entry run again, also when the value was already withdrawn.
    entry.dirty |= DRX_PAR_DIRTY_ENUM;
}

void drx_par_entry_enable_all_enum(drx_par_entry &entry)
{
    if (is_enum(entry, "drx_par_entry_enable_all_enum"))
        offer_all(entry, true);
}

void drx_par_entry_disable_all_enum(drx_par_entry &entry)
{
    if (is_enum(entry, "drx_par_entry_disable_all_enum"))
        offer_all(entry, false);
}

int drx_par_entry_remove_enum(drx_par_entry &entry, std::string_view text)
{
    if (!is_only_enum(entry, "drx_par_entry_remove_enum"))
        return 1;
    auto found = std::ranges::find_if(entry.enum_list, same_text(text));
    if (found == entry.enum_list.end())
        return 0;
    bool was_set = clv_str_same(entry.value, found->text);
    entry.enum_list.erase(found);
    entry.dirty |= DRX_PAR_DIRTY_ENUM;
    if (const drx_par_enum_entry *first = drx_par_entry_get_first_visible_enum(entry); was_set && first) {
        entry.value = first->text;
        entry.dirty |= DRX_PAR_DIRTY_VALUE;
    }
    return 0;
}

int drx_par_entry_remove_enums_except(drx_par_entry &entry, std::string_view kept)
{
    if (kept.empty() || !is_only_enum(entry, "drx_par_entry_remove_enums_except"))
        return 1;
    std::vector<std::string> names = min_lex_split_str_by_sep(std::string(kept).c_str(), '+');
    std::erase_if(entry.enum_list, [&](const drx_par_enum_entry &each) {
        return std::ranges::none_of(names, [&](const auto &name) { return clv_str_same(name, each.text); });
    });
    entry.dirty |= DRX_PAR_DIRTY_ENUM;
    return 0;
}

void drx_par_entry_clr_fixed(drx_par_entry &entry, unsigned bits)
{
    if (!(entry.fixed & bits))
        return;
    entry.fixed &= ~bits;
    entry.dirty |= DRX_PAR_DIRTY_STATE;
    if (entry.fixed)
        return;
    // Whoever merges a fixed value also switches the setting off, or withdraws its other values.
    drx_par_entry_set_sensitive(entry, true);
    if (std::ranges::count(entry.enum_list, true, &drx_par_enum_entry::enabled) == 1)
        drx_par_entry_enable_all_enum(entry);
}

void drx_par_entry_clr_fixed_all(drx_par &par, unsigned bits)
{
    for (auto &entry : par.entries)
        drx_par_entry_clr_fixed(*entry, bits);
}
