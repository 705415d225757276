/*
 * Keeps one saving function for each window until the window is destroyed.
 */
#include "dialog/unsaved.h"

#include "dialog/widget_class.h"

#include <map>
#include <utility>

static std::map<GtkWidget *, std::function<void()>> keepers;

void unsaved_keep_with(GtkWidget *window, std::function<void()> keep)
{
    keepers[window] = std::move(keep);
    on_signal(window, "destroy", [window] { keepers.erase(window); });
}

void unsaved_keep_all()
{
    // `keep` must not destroy its window, which would erase the entry in use.
    for (const auto &[window, keep] : keepers)
        keep();
}
