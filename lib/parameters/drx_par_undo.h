#pragma once

#include "parameters/drx_par.h"

// What changes while this lives is one step in the history of each of these undo groups that it touches.
class drx_par_undo_step
{
public:
    drx_par_undo_step(drx_par &par, unsigned groups);
    ~drx_par_undo_step();
    drx_par_undo_step(const drx_par_undo_step &) = delete;
    drx_par_undo_step &operator=(const drx_par_undo_step &) = delete;

private:
    drx_par &par_;
    std::vector<std::pair<int, std::string>> before_; // groups and their states; none: it is not recorded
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
