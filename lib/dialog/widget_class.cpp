#include "dialog/widget_class.h"

#include "dialog/modal_loop.h"

#include <algorithm>
#include <vector>

struct widget_life {
    size_t loops; // that had begun before it: what uses the widget waits in none of them
    bool is_over = false;
};

namespace
{

using life_ptr = std::shared_ptr<widget_life>;

GQuark life_key()
{
    static const GQuark key = g_quark_from_static_string("kvn-widget-life");
    return key;
}

const life_ptr &life_of(gpointer widget)
{
    if (const gpointer known = g_object_get_qdata(G_OBJECT(widget), life_key()))
        return *static_cast<life_ptr *>(known);
    auto *const life = new life_ptr(std::make_shared<widget_life>(modal_loops_begun()));
    g_object_set_qdata_full(G_OBJECT(widget), life_key(), life,
                            [](gpointer its) { delete static_cast<life_ptr *>(its); });
    // GTK's own widgets tell it last; those of a widget_class have said so long before.
    g_object_weak_ref(
        G_OBJECT(widget), [](gpointer its, GObject *) { (*static_cast<life_ptr *>(its))->is_over = true; },
        life);
    return *life;
}

// Widgets that have ended, while functions of theirs may still be running: below a question that is open, or
// in the event that ended them. Once the main loop comes by, with no question open that is younger than the
// widget, all of these have returned.
struct ended_widget {
    widget_hold widget;
    size_t loops;
};
std::vector<ended_widget> &ended = *new std::vector<ended_widget>; // main() takes them away: widgets_end

bool has_returned(const ended_widget &each) { return modal_loop_newest() <= each.loops; }

void keep_until_all_has_returned(GtkWidget *widget, size_t loops)
{
    static GSourceFuncs functions = {
        [](GSource *, gint *timeout) -> gboolean {
            *timeout = -1;
            return std::ranges::any_of(ended, has_returned);
        },
        nullptr,
        [](GSource *, GSourceFunc, gpointer) -> gboolean {
            const auto rest = std::ranges::stable_partition(ended, std::not_fn(has_returned));
            const std::vector<ended_widget> over(std::make_move_iterator(rest.begin()),
                                                 std::make_move_iterator(rest.end()));
            ended.erase(rest.begin(), rest.end()); // their members may end others
            return G_SOURCE_CONTINUE;
        },
        nullptr,
        nullptr,
        nullptr};
    [[maybe_unused]] static GSource *const source = [] {
        GSource *const made = g_source_new(&functions, sizeof(GSource));
        g_source_set_priority(made, G_PRIORITY_HIGH);
        g_source_attach(made, nullptr);
        return made;
    }();
    ended.push_back({hold_widget(widget), loops});
}

// The handler lives as long as its connection; GLib keeps it while it runs, also when it ends its own widget.
template <class Handler>
gulong connect(gpointer object, const char *signal, GCallback call, Handler handler)
{
    return g_signal_connect_data(
        object, signal, call, new Handler(std::move(handler)),
        [](gpointer data, GClosure *) { delete static_cast<Handler *>(data); }, G_CONNECT_SWAPPED);
}

} // namespace

GType widget_subclass(const char *name, GType parent)
{
    if (const GType known = g_type_from_name(name))
        return known;
    GTypeQuery size;
    g_type_query(parent, &size);
    return g_type_register_static_simple(parent, name, size.class_size, nullptr, size.instance_size, nullptr,
                                         GTypeFlags(0));
}

void widget_begins(GTypeInstance *instance) { life_of(instance); }

void widget_ends(GObject *object)
{
    widget_life &life = *life_of(object);
    if (std::exchange(life.is_over, true))
        return;
    keep_until_all_has_returned(GTK_WIDGET(object), life.loops);
}

void widgets_end()
{
    while (!ended.empty()) // their members may end others
        const std::vector<ended_widget> over = std::exchange(ended, {});
}

bool is_gone(GtkWidget *widget) { return life_of(widget)->is_over; }

std::shared_ptr<const widget_life> widget_life_of(GtkWidget *widget) { return life_of(widget); }

bool is_over(const widget_life &life) { return life.is_over; }

widget_hold hold_widget(GtkWidget *widget)
{
    return widget ? widget_hold(GTK_WIDGET(g_object_ref(widget)), g_object_unref) : nullptr;
}

void widget_class_add_key(GtkWidgetClass *klass, const char *action, guint key, unsigned modifiers,
                          void (*handler)(GtkWidget *widget))
{
    g_signal_new_class_handler(action, G_TYPE_FROM_CLASS(klass),
                               GSignalFlags(G_SIGNAL_RUN_LAST | G_SIGNAL_ACTION), G_CALLBACK(handler),
                               nullptr, nullptr, g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
    gtk_binding_entry_add_signal(gtk_binding_set_by_class(klass), key, GdkModifierType(modifiers), action, 0);
}

gulong on_signal(gpointer object, const char *signal, std::function<void()> handler)
{
    return connect(object, signal, G_CALLBACK(+[](std::function<void()> *call) { (*call)(); }),
                   std::move(handler));
}

gulong on_event(gpointer object, const char *signal, std::function<bool(GdkEvent *event)> handler)
{
    return connect(object, signal, G_CALLBACK(+[](std::function<bool(GdkEvent *)> *call, GdkEvent *event) {
                       return static_cast<gboolean>((*call)(event));
                   }),
                   std::move(handler));
}
