#include "scanner/drx_par_undo.h"

#include "scanner/drx_par_update.h"

#include <algorithm>
#include <bit>

namespace
{

int limited(int group) { return std::clamp(group, 0, 31); }

std::string group_state(const drx_par &par, unsigned undo_mask)
{
    std::string text;
    for (const auto &entry : par.entries)
        if (entry->undo_mask & undo_mask)
            drx_par_str_add(text, {entry->name, entry->value});
    return text;
}

// Of the page in use, when the entry is on that one; else 0.
int group_of(const drx_par_entry &entry)
{
    unsigned mask = entry.undo_mask & entry.par->undo_group_mask;
    return std::has_single_bit(mask) ? std::countr_zero(mask) : 0;
}

void restore(drx_par &par, const std::string &state)
{
    drx_par_no_history guard(par);
    drx_par_merge_par_str(par, state.c_str());
    drx_par_do_update(par, DRX_PAR_CHECK_CHANGED);
}

} // namespace

drx_par_undo_step::drx_par_undo_step(drx_par_entry &entry) : entry_(entry)
{
    drx_par &par = *entry.par;
    if (!par.undo || !entry.undo_mask || par.check_running || par.set_running)
        return;
    par.set_running = true;
    history_ = &par.history[group_of(entry)];
    if (history_->position != drx_par_history::NEWEST)
        history_->states.resize(history_->position); // what came after it is no longer there to redo
    history_->states.push_back(group_state(par, entry.undo_mask));
    history_->position = drx_par_history::NEWEST;
}

drx_par_undo_step::~drx_par_undo_step()
{
    if (!history_)
        return;
    entry_.par->set_running = false;
    history_->last_state = group_state(*entry_.par, entry_.undo_mask);
}

void drx_par_set_undo_group(drx_par &par, int group) { par.undo_group_mask = drx_par_get_undo_mask(group); }

unsigned drx_par_get_undo_mask(int group) { return 1u << limited(group); }

unsigned drx_par_get_undo_visible_groups(const drx_par &par)
{
    unsigned groups = 0;
    for (const auto &entry : par.entries)
        if (entry->visible)
            groups |= entry->undo_mask;
    return groups;
}

int drx_par_undo(drx_par &par, int group)
{
    drx_par_history &history = par.history[limited(group)];
    if (history.states.empty())
        return 2;
    if (history.position == drx_par_history::NEWEST)
        history.position = history.states.size();
    if (history.position > 0)
        --history.position;
    restore(par, std::string(history.states[history.position]));
    return 0;
}

int drx_par_redo(drx_par &par, int group)
{
    drx_par_history &history = par.history[limited(group)];
    if (history.states.empty())
        return 2;
    if (history.position != drx_par_history::NEWEST && ++history.position == history.states.size())
        history.position = drx_par_history::NEWEST;
    bool is_newest = history.position == drx_par_history::NEWEST;
    restore(par, std::string(is_newest ? history.last_state : history.states[history.position]));
    return 0;
}

void drx_par_reset_undo(drx_par &par) { par.history = {}; }
