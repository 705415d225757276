#include "dialog/clv_top.h"

#include "dialog/window_place.h"

namespace
{

struct clv_top {
    explicit clv_top(GtkWidget *self)
    {
        on_event(self, "configure-event", [self](GdkEvent *) {
            window_place_keep(self, "pos");
            return false;
        });
    }
    GtkRequisition size = {800, 600};
};

// The place is asked for before the window is made: when its first size is reported while another is being
// asked for, it can keep the first. A window that was hidden is a new one to the window manager.
void restore_before_show(GtkWidgetClass *klass)
{
    static const auto parent_show = klass->show;
    klass->show = [](GtkWidget *self) {
        window_place_restore(self, "pos", members<clv_top>(self).size, GtkRequisition{600, 800});
        parent_show(self);
    };
}

} // namespace

GType clv_top_get_type()
{
    static const GType type = widget_class<clv_top>("ClvTop", GTK_TYPE_WINDOW, restore_before_show);
    return type;
}

GtkWidget *clv_top_new(int width, int height)
{
    GtkWidget *top = widget_new(clv_top_get_type());
    clv_top_set_size(top, width, height);
    return top;
}

void clv_top_set_size(GtkWidget *top, int width, int height)
{
    GtkRequisition &size = members<clv_top>(top).size;
    if (width > 0)
        size.width = width;
    if (height > 0)
        size.height = height;
}
