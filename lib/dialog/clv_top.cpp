#include "dialog/clv_top.h"

#include "dialog/icon.h"
#include "dialog/window_place.h"

namespace
{

struct clv_top {
    explicit clv_top(GtkWidget *self)
    {
        gtk_window_set_icon_list(GTK_WINDOW(self), kvn_get_logo_list());
        on_signal(self, "realize", [this, self] { window_place_restore(self, "pos", width, height); });
        on_event(self, "configure-event", [self](GdkEvent *) {
            window_place_keep(self, "pos");
            return false;
        });
    }
    int width = 800, height = 600;
};

} // namespace

GType clv_top_get_type()
{
    static const GType type = widget_class<clv_top>("ClvTop", GTK_TYPE_WINDOW);
    return type;
}

GtkWidget *clv_top_new(int width, int height)
{
    GtkWidget *top = GTK_WIDGET(g_object_new(clv_top_get_type(), nullptr));
    clv_top &self = members<clv_top>(top);
    if (width > 0 && height > 0) {
        self.width = width;
        self.height = height;
    }
    gtk_window_set_default_size(GTK_WINDOW(top), self.width, self.height);
    return top;
}
