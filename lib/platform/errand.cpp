/*
 * Keeps the turns of each thread as a chain through outer_. They must end in reverse order, as the
 * destructor puts back the one before.
 */
#include "platform/errand.h"

#include <glib.h>
#include <utility>

static thread_local const errand_turn *turn = nullptr;

errand_ptr errand_now() { return turn && turn->is_now() ? turn->whose() : nullptr; }

errand_turn::errand_turn(errand_ptr whose)
    : whose_(std::move(whose)), depth_(g_main_depth()), outer_(std::exchange(turn, this))
{
}
errand_turn::~errand_turn() { turn = outer_; }

const errand_turn *errand_turn::innermost() { return turn; }

bool errand_turn::is_now() const { return depth_ == g_main_depth(); }
