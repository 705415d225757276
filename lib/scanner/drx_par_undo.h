#pragma once

#include "scanner/drx_par.h"

// Puts one change into the histories of these undo groups. What the change brings with it (values of the
// set-list, the parameter check) belongs to the same step.
class drx_par_undo_step
{
public:
    drx_par_undo_step(drx_par &par, unsigned groups);
    ~drx_par_undo_step();
    drx_par_undo_step(const drx_par_undo_step &) = delete;
    drx_par_undo_step &operator=(const drx_par_undo_step &) = delete;

private:
    drx_par &par_;
    const unsigned groups_; // 0: this change is not recorded
};

// No history is kept while this lives.
class drx_par_no_history
{
public:
    explicit drx_par_no_history(drx_par &par) : par_(par), was_running_(par.check_running)
    {
        par.check_running = true;
    }
    ~drx_par_no_history() { par_.check_running = was_running_; }
    drx_par_no_history(const drx_par_no_history &) = delete;
    drx_par_no_history &operator=(const drx_par_no_history &) = delete;

private:
    drx_par &par_;
    const bool was_running_;
};
