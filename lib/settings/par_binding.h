#pragma once

#include "parameters/drx_par_update.h"

#include <functional>

// What a widget has of the set of settings that it shows: it holds the set, hears of every update pass, and
// writes what the user changes. While it only shows the values, it hears nothing and writes nothing.
class par_binding
{
public:
    explicit par_binding(std::function<void()> update) : update_(std::move(update)) {}
    ~par_binding() { hold(nullptr); }
    par_binding(const par_binding &) = delete;
    par_binding &operator=(const par_binding &) = delete;

    void hold(std::shared_ptr<drx_par> par); // null: none
    const std::shared_ptr<drx_par> &par() const { return par_; }

    void show(const std::function<void()> &show);
    // With an update pass, which may end the widget. False: there was nothing to do.
    bool write(const std::function<void(drx_par &)> &change);

private:
    const std::function<void()> update_;
    std::shared_ptr<drx_par> par_;
    bool showing_ = false;
};
