#include "parameters/drx_par.h"

#include "foundation/clv_file.h"
#include "foundation/clv_str.h"
#include "parameters/drx_par_check.h"
#include "parameters/drx_par_entry.h"

#include <algorithm>

namespace
{

auto find_entry(const drx_par &par, std::string_view name)
{
    return std::ranges::find_if(par.entries,
                                [&](const auto &each) { return clv_str_same(each->name, name); });
}

std::unique_ptr<drx_par_entry> dup_entry(const drx_par_entry &entry, drx_par &owner)
{
    auto copy = std::make_unique<drx_par_entry>(entry);
    copy->par = &owner;
    drx_par_entry_release(*copy);
    copy->fixed = copy->undo_mask = 0;
    copy->hidden = copy->impl = false;
    return copy;
}

void merge_enum_list(std::vector<drx_par_enum_entry> &list, const std::vector<drx_par_enum_entry> &other)
{
    for (const drx_par_enum_entry &each : other) {
        auto known = std::ranges::find(list, each.text, &drx_par_enum_entry::text);
        if (known != list.end())
            known->set_mask |= each.set_mask;
        else
            list.push_back(each);
    }
}

bool is_sent(const drx_par_entry &entry, unsigned flags) { return entry.set_mask && entry.flags & flags; }

} // namespace

std::shared_ptr<drx_par> drx_par_parse_mem(const char *text, bool check, unsigned set_mask)
{
    auto par = std::make_shared<drx_par>();
    par->check = check;
    par->set_mask = set_mask;
    while (std::optional<std::string> line = clv_min_lex_mget_line(text))
        drx_par_add_entry_from_str(*par, *line, set_mask);
    return par;
}

std::shared_ptr<drx_par> drx_par_parse_file(const char *path, bool check, unsigned set_mask)
{
    std::optional<std::string> text = clv_read_file(path);
    if (!text)
        return nullptr;
    auto par = drx_par_parse_mem(text->c_str(), check, set_mask);
    if (check)
        drx_par_check(*par, DRX_PAR_CHECK_ALL);
    return par;
}

void drx_par_add_entry_from_str(drx_par &par, std::string_view line, unsigned set_mask)
{
    auto entry = std::make_unique<drx_par_entry>();
    entry->par = &par;
    entry->set_mask = set_mask;
    drx_par_parse(*entry, line, set_mask);
    if (!entry->name.empty())
        par.entries.push_back(std::move(entry));
}

drx_par_entry *drx_par_get_entry(const drx_par &par, std::string_view name, unsigned set_mask)
{
    auto found = find_entry(par, name);
    if (found == par.entries.end() || !((*found)->set_mask & (set_mask ? set_mask : par.active_mode)))
        return nullptr;
    return found->get();
}

std::unique_ptr<drx_par_entry> drx_par_list_remove_setting(drx_par &par, std::string_view name)
{
    auto found = find_entry(par, name);
    if (found == par.entries.end())
        return nullptr;
    auto entry = std::move(par.entries[found - par.entries.begin()]);
    par.entries.erase(found);
    std::ranges::replace(par.check_entries, entry.get(), nullptr);
    return entry;
}

std::shared_ptr<drx_par> drx_par_dup(const drx_par &par)
{
    auto copy = std::make_shared<drx_par>();
    copy->set_mask = par.set_mask;
    copy->active_mode = par.active_mode;
    copy->check = par.check;
    copy->scanner = par.scanner;
    for (const auto &entry : par.entries)
        copy->entries.push_back(dup_entry(*entry, *copy));
    copy->check_prog = par.check_prog;
    for (const drx_par_entry *entry : par.check_entries) {
        auto at = std::ranges::find(par.entries, entry, &std::unique_ptr<drx_par_entry>::get);
        copy->check_entries.push_back(at != par.entries.end() ? copy->entries[at - par.entries.begin()].get()
                                                              : nullptr);
    }
    return copy;
}

void drx_par_merge(drx_par &par, const drx_par &other)
{
    for (const auto &entry : other.entries) {
        if (drx_par_entry *known = drx_par_get_entry(par, entry->name)) {
            known->set_mask |= entry->set_mask;
            merge_enum_list(known->enum_list, entry->enum_list);
        } else {
            par.entries.push_back(dup_entry(*entry, par));
        }
    }
}

std::string drx_par_gen_str(const drx_par &par)
{
    std::string text;
    for (const auto &entry : par.entries)
        if (is_sent(*entry, DRX_PAR_FLAG_STANDARD))
            drx_par_str_add(text, {entry->name, entry->value});
    return text;
}

std::string drx_par_gen_str_ext(const drx_par &par, unsigned flags)
{
    std::string text;
    for (const auto &entry : par.entries)
        if (is_sent(*entry, flags))
            drx_par_str_add(text, {entry->name, drx_par_entry_get_own(*entry)});
    return text;
}

std::string drx_par_gen_str_trim(const drx_par &par, char separator, char assign)
{
    std::string text;
    for (const auto &entry : par.entries)
        if (is_sent(*entry, DRX_PAR_FLAG_STANDARD)) {
            bool is_typed = entry->typ == DRX_PAR_STRING;
            std::string value = is_typed ? clv_str_trim(entry->value) : entry->value;
            drx_par_str_add(text, {entry->name, value}, separator, assign);
        }
    return text;
}

std::string drx_par_gen_str_fixed(const drx_par &par, unsigned fixed)
{
    std::string text;
    for (const auto &entry : par.entries)
        if (entry->fixed & fixed)
            drx_par_str_add(text, {entry->name, drx_par_entry_get_own(*entry)});
    return text;
}

drx_par_list drx_par_gen_list_from_set_list(const drx_par &par, std::string_view set_list)
{
    drx_par_list list;
    for (const std::string &name : min_lex_split_str_by_sep(std::string(set_list).c_str(), '+'))
        for (const auto &entry : par.entries)
            if (clv_str_same(entry->name, name))
                list.push_back({entry->name, drx_par_entry_get_own(*entry)});
    return list;
}

std::string drx_par_gen_str_from_set_list(const drx_par &par, std::string_view set_list)
{
    std::string text;
    for (const auto &[name, value] : drx_par_gen_list_from_set_list(par, set_list))
        text += (text.empty() ? "" : "+") + name + ":" + value;
    return text;
}

msg_list drx_par_gen_split_msg_list(const drx_par &par)
{
    msg_list list;
    for (const auto &entry : par.entries)
        list.push_back({entry->name, entry->value});
    return list;
}
