#include "dialog/widget_class.h"

namespace
{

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
