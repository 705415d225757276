#include "parameters/drx_par_undo.h"

#include "parameters/drx_par_update.h"

#include <algorithm>

namespace
{

int limited(int group) { return std::clamp(group, 0, 31); }

std::string group_state(const drx_par &par, int group)
{
    std::string text;
    for (const auto &entry : par.entries)
        if (entry->undo_mask & drx_par_get_undo_mask(group))
            drx_par_str_add(text, {entry->name, entry->value});
    return text;
}

// To the other groups that have some of these entries this is a change like any other.
void restore(drx_par &par, int group, const std::string &state)
{
    const unsigned own = drx_par_get_undo_mask(group);
    unsigned groups = 0;
    for (const auto &entry : par.entries)
        if (entry->undo_mask & own)
            groups |= entry->undo_mask;
    const drx_par_undo_step step(par, groups & ~own);
    drx_par_no_history guard(par);
    drx_par_merge_par_str(par, state.c_str());
    drx_par_do_update(par, DRX_PAR_CHECK_CHANGED);
}

} // namespace

drx_par_undo_step::drx_par_undo_step(drx_par &par, unsigned groups) : par_(par)
{
    if (!par.undo || par.check_running || par.set_running)
        return;
    for (int group = 0; group < 32; ++group)
        if (groups & drx_par_get_undo_mask(group))
            before_.emplace_back(group, group_state(par, group));
    par.set_running = !before_.empty();
}

drx_par_undo_step::~drx_par_undo_step()
{
    if (!before_.empty())
        par_.set_running = false;
    for (auto &[group, before] : before_) {
        std::string after = group_state(par_, group);
        if (after == before)
            continue;
        drx_par_history &history = par_.history[group];
        if (history.position != drx_par_history::NEWEST)
            history.states.resize(history.position); // what came after it is no longer there to redo
        history.states.push_back(std::move(before));
        history.last_state = std::move(after);
        history.position = drx_par_history::NEWEST;
    }
}

unsigned drx_par_get_undo_mask(int group) { return 1u << limited(group); }

int drx_par_undo(drx_par &par, int group)
{
    drx_par_history &history = par.history[limited(group)];
    if (history.states.empty())
        return 2;
    if (history.position == drx_par_history::NEWEST)
        history.position = history.states.size();
    if (history.position > 0)
        --history.position;
    restore(par, group, std::string(history.states[history.position]));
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
    restore(par, group, std::string(is_newest ? history.last_state : history.states[history.position]));
    return 0;
}

void drx_par_reset_undo(drx_par &par) { par.history = {}; }
