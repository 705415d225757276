#include "settings/clv_parbox_top.h"

#include "dialog/clv_top.h"
#include "foundation/lang.h"
#include "foundation/log.h"

#include <gdk/gdkkeysyms.h>

namespace
{

constexpr unsigned IGNORE_MODES = PARBOX_TOP_IGNORE_MODES | 0x20; // callers know both

struct clv_parbox_top {
    explicit clv_parbox_top(GtkWidget *self);
    void focus_lost(GtkWidget *self) const;

    GtkWidget *parbox = clv_parbox_new(0);
    unsigned policy = 0;
    bool stop_focus_out = false;
};

// One of its menus or dialogs is open, which has the focus for a while.
bool is_waiting(GtkWidget *self)
{
    if (gtk_grab_get_current())
        return true;
    bool found = false;
    GList *windows = gtk_window_list_toplevels();
    for (GList *each = windows; each && !found; each = each->next)
        found = gtk_widget_get_visible(GTK_WIDGET(each->data)) &&
                gtk_window_get_transient_for(GTK_WINDOW(each->data)) == GTK_WINDOW(self);
    g_list_free(windows);
    return found;
}

clv_parbox_top::clv_parbox_top(GtkWidget *self)
{
    gtk_window_set_title(GTK_WINDOW(self), lang_get_string("setting", "Scanner Settings"));
    gtk_container_add(GTK_CONTAINER(self), parbox);
    gtk_widget_show(parbox);
    on_event(self, "focus-out-event", [this, self](GdkEvent *) {
        focus_lost(self);
        return false;
    });
}

void clv_parbox_top::focus_lost(GtkWidget *self) const
{
    if (!(policy & PARBOX_TOP_CLOSE_ON_FOCUS_OUT) || stop_focus_out || is_waiting(self))
        return;
    LogPrint(LOG_TIME, "clv_parbox_top_focus_out_event: Destroy by focus out\n");
    gtk_widget_destroy(self);
}

void add_keys(GtkWidgetClass *klass)
{
    widget_class_add_key(klass, "close", GDK_KEY_Escape, 0, gtk_widget_destroy);
}

clv_parbox_top &self_of(GtkWidget *window) { return members<clv_parbox_top>(window); }

} // namespace

GType clv_parbox_top_get_type()
{
    static const GType type = widget_class<clv_parbox_top>("ClvParBoxTop", clv_top_get_type(), add_keys);
    return type;
}

GtkWidget *clv_parbox_top_new(unsigned flags)
{
    GtkWidget *window = widget_new(clv_parbox_top_get_type());
    clv_parbox_set_flags(self_of(window).parbox, flags);
    gtk_window_set_resizable(GTK_WINDOW(window), !(flags & PARBOX_FIXED_SIZE));
    return window;
}

GtkWidget *clv_parbox_top_get_parbox(GtkWidget *window) { return self_of(window).parbox; }

void clv_parbox_top_set(GtkWidget *window, std::shared_ptr<drx_par> par)
{
    clv_parbox_set_drx_par(self_of(window).parbox, std::move(par));
}

void clv_parbox_top_set_policy(GtkWidget *window, unsigned bits)
{
    self_of(window).policy |= bits;
    if (bits & IGNORE_MODES)
        clv_parbox_set_ignore_modes(self_of(window).parbox, true);
}

void clv_parbox_top_set_stop_focus_out(GtkWidget *window, bool stop)
{
    self_of(window).stop_focus_out = stop;
}
