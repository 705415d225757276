/*
 * Ties a widget to one set, with `this` as the key of its update function.
 */
#include "settings/par_binding.h"

#include <utility>

void par_binding::hold(std::shared_ptr<drx_par> par)
{
    if (par_)
        drx_par_clr_update_func(*par_, this);
    par_ = std::move(par);
    if (par_)
        drx_par_set_update_func(*par_, this, [this](drx_par &) {
            if (!showing_)
                update_();
        });
}

void par_binding::show(const std::function<void()> &show)
{
    // Putting back the former value lets calls nest.
    const bool outer = std::exchange(showing_, true);
    show();
    showing_ = outer;
}

bool par_binding::write(const std::function<void(drx_par &)> &change)
{
    if (showing_ || !par_)
        return false;
    // A copy of its own, since the pass may end this binding.
    const std::shared_ptr<drx_par> par = par_;
    change(*par);
    drx_par_do_update(*par, DRX_PAR_CHECK_CHANGED);
    return true;
}
