#pragma once

#include <gtk/gtk.h>

#include <functional>
#include <memory>
#include <utility>

// Widget classes whose members are C++. `Members` is made with the widget, its constructor builds the
// content, and it is deleted with the widget:
//
//     struct clv_status_line {
//         explicit clv_status_line(GtkWidget *self);
//         GtkWidget *label;
//     };
//     GType clv_status_line_get_type()
//     {
//         static const GType type = widget_class<clv_status_line>("ClvStatusLine", GTK_TYPE_FRAME);
//         return type;
//     }
//     ... members<clv_status_line>(widget).label ...
//
// A base class has its own members; each class sees those of its own. `init` may add signals and key
// bindings.
//
// The end of a window can come in the middle of any of its functions: whatever asks the user, waits or sends
// a signal may bring it. Nothing has to be held for that. The members stay until all that was going on has
// returned; only the widgets inside are gone. So this is all there is to do:
//
//     if (!clv_dialog_check_discard(self))     a question gives "no", a dialog "cancelled", when the window
//         return;                              that asked has gone: this is enough
//     leave_pages();                           behind anything else that may end it: look
//     if (is_gone(self))
//         return;
//
// What comes later, or from something else that may live longer:
//
//     gui_post(unless_gone(self, [this] { show_pages(); }));
//     on_signal(other, "changed", unless_gone(self, [this] { show_pages(); }));
//
// What must end with the window (timers, bus entries) ends on "destroy"; is_gone is true by then.

template <class Members>
struct widget_members_place {
    static inline gsize offset = 0; // behind the parent's part of the instance
};

template <class Members>
Members &members(gpointer widget)
{
    return **reinterpret_cast<Members **>(static_cast<char *>(widget) +
                                          widget_members_place<Members>::offset);
}

// What widget_class does for every widget at its beginning and its end.
void widget_begins(GTypeInstance *instance);
void widget_ends(GObject *object);
// main() calls it behind its last window, when no main loop comes any more: all that has ended goes now.
void widgets_end();

template <class Members>
GType widget_class(const char *name, GType parent, void (*init)(GtkWidgetClass *klass) = nullptr)
{
    GTypeQuery size;
    g_type_query(parent, &size);
    widget_members_place<Members>::offset = size.instance_size;

    GTypeInfo info = {};
    info.class_size = static_cast<guint16>(size.class_size);
    info.instance_size = static_cast<guint16>(size.instance_size + sizeof(Members *));
    info.class_data = reinterpret_cast<gconstpointer>(init);
    info.class_init = [](gpointer klass, gpointer data) {
        static const GObjectClass *const parent_class =
            G_OBJECT_CLASS(g_type_class_peek_parent(klass)); // one class for each Members
        G_OBJECT_CLASS(klass)->dispose = [](GObject *object) {
            widget_ends(object);
            parent_class->dispose(object);
        };
        G_OBJECT_CLASS(klass)->finalize = [](GObject *object) {
            delete &members<Members>(object);
            parent_class->finalize(object);
        };
        if (data)
            reinterpret_cast<void (*)(GtkWidgetClass *)>(data)(GTK_WIDGET_CLASS(klass));
    };
    info.instance_init = [](GTypeInstance *instance, gpointer) {
        widget_begins(instance);
        auto *place = reinterpret_cast<Members **>(reinterpret_cast<char *>(instance) +
                                                   widget_members_place<Members>::offset);
        *place = new Members(reinterpret_cast<GtkWidget *>(instance));
    };
    return g_type_register_static(parent, name, &info, GTypeFlags(0));
}

// For `init`: an action of the class and its key. `handler` may be null, for actions that others listen to.
void widget_class_add_key(GtkWidgetClass *klass, const char *action, guint key, unsigned modifiers,
                          void (*handler)(GtkWidget *widget));

// A class without members of its own, for the name that themes and settings know it by. The same one each
// time.
GType widget_subclass(const char *name, GType parent);
inline GtkWidget *widget_new(GType type) { return GTK_WIDGET(g_object_new(type, nullptr)); }

// The widget, made by a widget_class, has been destroyed, or is just being.
bool is_gone(GtkWidget *widget);

struct widget_life; // until its end
std::shared_ptr<const widget_life> widget_life_of(GtkWidget *widget);
bool is_over(const widget_life &life);

// The same function for later: once the widget has gone it does nothing. Made on the GUI thread and called
// there; any thread may carry it.
template <class Work>
auto unless_gone(GtkWidget *widget, Work work)
{
    return [life = widget_life_of(widget), work = std::move(work)](auto &&...arguments) {
        if (!is_over(*life))
            work(std::forward<decltype(arguments)>(arguments)...);
    };
}

// Keeps a widget for as long as this or a copy lives. Only for GTK's own widgets, and for what is shown again
// later: those of a widget_class need it nowhere.
using widget_hold = std::shared_ptr<GtkWidget>;
widget_hold hold_widget(GtkWidget *widget); // may be null

// Calls `handler` whenever the object emits a signal such as "clicked" or "changed", as long as it lives. For
// signals that want no answer.
gulong on_signal(gpointer object, const char *signal, std::function<void()> handler);
// The same for events such as "delete-event" and "key-press-event". True: the event goes no further.
gulong on_event(gpointer object, const char *signal, std::function<bool(GdkEvent *event)> handler);
