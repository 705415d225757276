/*
 * Hands one set of settings to a column of widgets and tells them when something in it changes.
 * The binding holds the set and calls back on changes; the box passes both events on to its
 * children through the calls they were appended with. Children come and go on their own, even in
 * the middle of such a round, so the list is shared and is checked again before each call.
 */
#include "settings/clv_setbox.h"

#include "settings/clv_set.h"
#include "settings/par_binding.h"

#include <algorithm>

namespace
{

struct setbox_child {
    GtkWidget *widget;
    setbox_calls calls;
};

struct clv_setbox {
    explicit clv_setbox(GtkWidget *self);
    void refresh();
    template <class Call, class... Value>
    void tell(Call setbox_calls::*call, const Value &...value);

    GtkWidget *self;
    // Shared with the children, one of which may outlive the box.
    std::shared_ptr<std::vector<setbox_child>> children = std::make_shared<std::vector<setbox_child>>();
    par_binding binding;
};

clv_setbox::clv_setbox(GtkWidget *self_)
    : self(self_), binding([this] {
          tell(&setbox_calls::update);
          gtk_widget_queue_resize(self);
      })
{
    on_signal(self, "show", [this] { refresh(); });
    // Lets go of the set as soon as the widget is destroyed.
    on_signal(self, "destroy", [this] { binding.hold(nullptr); });
}

// What a child does may end others, or append some.
template <class Call, class... Value>
void clv_setbox::tell(Call setbox_calls::*call, const Value &...value)
{
    // Holding the list keeps it alive if a call destroys the box, and the loop runs over a copy.
    // With children A, B and C, if A's call destroys B, B is erased from the list but not from the
    // copy; the count is then 0 and B is skipped. A child appended meanwhile waits for the next
    // round.
    const auto all = children;
    for (const auto &[widget, calls] : std::vector(*all))
        if (calls.*call && std::ranges::count(*all, widget, &setbox_child::widget))
            (calls.*call)(value...);
}

void clv_setbox::refresh()
{
    // The children get a pointer of their own, so the set outlasts the round even if one of them
    // makes the box hold another.
    binding.show([this] { tell(&setbox_calls::set, std::shared_ptr(binding.par())); });
}

clv_setbox &self_of(GtkWidget *setbox) { return members<clv_setbox>(setbox); }

} // namespace

GType clv_setbox_get_type()
{
    static const GType type = widget_class<clv_setbox>("ClvSetBox", GTK_TYPE_VBOX);
    return type;
}

GtkWidget *clv_setbox_new() { return widget_new(clv_setbox_get_type()); }

void clv_setbox_append_child(GtkWidget *setbox, GtkWidget *child, setbox_calls calls)
{
    // A child that comes after the set is given it at once; one that comes before gets it with the
    // next refresh.
    const clv_setbox &self = self_of(setbox);
    if (self.binding.par() && calls.set)
        calls.set(self.binding.par());
    self.children->push_back({child, std::move(calls)});
    // The weak pointer covers a child that is destroyed after the box: the list is gone then, and
    // there is nothing to erase.
    on_signal(child, "destroy", [child, weak = std::weak_ptr(self.children)] {
        if (const auto alive = weak.lock())
            std::erase_if(*alive, [child](const setbox_child &each) { return each.widget == child; });
    });
}

void clv_setbox_append_child(GtkWidget *setbox, GtkWidget *set)
{
    clv_setbox_append_child(setbox, set, // which hears of updates by itself
                            {.set = [set](const auto &par) { clv_set_drx_par(set, par); }});
}

void clv_setbox_set_drx_par(GtkWidget *setbox, std::shared_ptr<drx_par> par)
{
    self_of(setbox).binding.hold(std::move(par));
    self_of(setbox).refresh();
}

const std::shared_ptr<drx_par> &clv_setbox_get_drx_par(GtkWidget *setbox)
{
    return self_of(setbox).binding.par();
}

void clv_setbox_refresh(GtkWidget *setbox) { self_of(setbox).refresh(); }
