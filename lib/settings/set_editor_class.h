#pragma once

#include "settings/set_editors.h"

// Says what the editors of a class offer, which lives as long as the program, and gives the class back.
GType set_editor_offers(GType type, const set_functions &functions);

// A class of value editors with the signal "changed".
template <class Members>
GType set_editor_class(const char *name, GType parent, const set_functions &functions)
{
    const auto add_signal = [](GtkWidgetClass *klass) {
        g_signal_new("changed", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_FIRST, 0, nullptr, nullptr,
                     g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
    };
    return set_editor_offers(widget_class<Members>(name, parent, add_signal), functions);
}

// Fills an editor with an entry and a button, which opens a dialog for it.
void set_editor_add_entry(GtkWidget *editor, GtkWidget *entry, const char *label, std::function<void()> edit);
