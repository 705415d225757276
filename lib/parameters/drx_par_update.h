#pragma once

#include "parameters/drx_par_check.h"
#include "parameters/drx_par_entry.h"

// Changes of a whole set: many values at once, the update pass that brings rules and widgets up to date, and
// undo.

// How settings change that come together, out of a mask, a file, a script or another window: all of them, and
// then the rules and whoever shows them. The log names who has asked. `flags`: drx_par_merge_flags.
void drx_par_change(drx_par &par, const std::string &values, const char *who, unsigned flags = 0);

// The first half of it. Sets what the value string names, wherever it is in the set, and lets the parameter
// check follow. Unknown names and values are logged and passed over. A setting that brings others along goes
// before them: they become what was asked for, not what it was left with.
void drx_par_merge_par_str(drx_par &par, const char *text, unsigned flags = 0);

// ---- the update pass: the callbacks before, the parameter check, the other callbacks, those after ----

enum drx_par_when : unsigned { DRX_PAR_CALL = 0, DRX_PAR_CALL_BEFORE = 1, DRX_PAR_CALL_AFTER = 2 };

// One call for each owner; a second one takes its place. Calls may add and remove others.
void drx_par_set_update_func(drx_par &par, const void *owner, std::function<void(drx_par &)> call,
                             drx_par_when when = DRX_PAR_CALL);
void drx_par_clr_update_func(drx_par &par, const void *owner, drx_par_when when = DRX_PAR_CALL);

// Dirty bits, when given, take the place of every entry's own.
void drx_par_do_update(drx_par &par, drx_par_check_mode mode, unsigned dirty = 0);

// ---- undo ----
// Entries belong to up to 32 groups, by their undo_mask: the pages that show them. While drx_par::undo is
// on, every change leaves a step in the history of each of its groups.

unsigned drx_par_get_undo_mask(int group); // limited to 0 to 31

// Back to the state before the last change, and forward again. 2: the group has no history.
int drx_par_undo(drx_par &par, int group);
int drx_par_redo(drx_par &par, int group);
void drx_par_reset_undo(drx_par &par);
