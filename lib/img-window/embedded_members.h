#pragma once

#include "img-window/clv_img_mng_members.h"
#include "img-window/embedded_img_mng.h"
#include "platform/gui_call.h"

#include <memory>
#include <utility>

// How the functions for users' scripts reach the image manager.

GtkWidget *embedded_img_mng(); // of the GUI thread; null: there is none, which the log tells

// What `work` gives on the GUI thread; `otherwise` without an image manager, or when a stop comes first. Work
// that has begun then goes on alone, so it owns all that it uses.
template <class Result, class Work>
Result with_img_mng(const std::stop_token &stop, Result otherwise, Work work)
{
    const auto result = std::make_shared<Result>(otherwise);
    const auto run = [result, work = std::move(work)] {
        GtkWidget *const manager = embedded_img_mng();
        if (manager)
            manager_of(manager).catch_up(activity_program());
        if (manager && !is_gone(manager))
            *result = work(manager_of(manager));
    };
    return gui_ask(run, stop) ? *result : otherwise;
}

// The same for what changes the job or the window: it waits for its turn, which another script may take
// first. 1: not done.
template <class Work>
int when_img_mng_idle(const std::stop_token &stop, Work work)
{
    constexpr int TAKEN = -1000; // no function gives that
    const bool can_wait = !g_main_context_is_owner(nullptr);
    for (;;) {
        if (embedded_img_mng_wait_for_ready(stop) != 0)
            return 1;
        const int result = with_img_mng(stop, 1, [work, can_wait](clv_img_mng &manager) {
            if (can_wait && manager.activity() & (ACTIVE_WORK | ACTIVE_LOADING))
                return TAKEN;
            return manager.refuses() ? 1 : work(manager);
        });
        if (result != TAKEN)
            return result;
    }
}

// The same for what makes a page, which goes on after `work`: the error of its end. On the GUI thread, which
// cannot wait for that: 0, it has begun.
template <class Work>
int when_img_mng_done(const std::stop_token &stop, Work work)
{
    const int refused = when_img_mng_idle(stop, [work](clv_img_mng &self) {
        self.page_error = 0;
        return work(self);
    });
    if (refused || g_main_context_is_owner(nullptr))
        return refused;
    if (embedded_img_mng_wait_for_ready(stop) != 0)
        return 1;
    return with_img_mng(stop, 1, [](const clv_img_mng &self) { return self.page_error; });
}
