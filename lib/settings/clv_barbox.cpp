#include "settings/clv_barbox.h"

#include "foundation/lang.h"

#include <algorithm>
#include <string>

namespace
{

struct clv_barbox {
    explicit clv_barbox(GtkWidget *its_self) : self(its_self), closed(gtk_hbox_new(FALSE, 2))
    {
        gtk_box_pack_start(GTK_BOX(self), closed, FALSE, FALSE, 0);
        gtk_widget_show(closed);
    }
    void hold(GtkWidget *bars)
    {
        open = bars;
        gtk_box_pack_start(GTK_BOX(self), open, FALSE, FALSE, 0);
        gtk_box_reorder_child(GTK_BOX(self), open, 0);
        gtk_widget_show(open);
    }

    GtkWidget *self, *open = nullptr, *closed; // the bars with their handles, and the handles of closed ones
};

// ---- bars side by side ----

int requested(GtkWidget *widget)
{
    GtkRequisition size;
    gtk_widget_size_request(widget, &size);
    return size.width;
}

void add_missing(GtkWidget *widget, gpointer missing);

// A tool bar asks for no more than the arrow at its end.
int missing_in(GtkWidget *widget)
{
    int width = 0;
    if (GTK_IS_TOOLBAR(widget)) {
        int padding = 0;
        gtk_widget_style_get(widget, "internal-padding", &padding, nullptr);
        width = 2 * (padding + gtk_widget_get_style(widget)->xthickness) - requested(widget);
        g_autoptr(GList) items = gtk_container_get_children(GTK_CONTAINER(widget));
        for (GList *item = items; item; item = item->next)
            if (gtk_widget_get_visible(GTK_WIDGET(item->data)))
                width += requested(GTK_WIDGET(item->data));
    } else if (GTK_IS_CONTAINER(widget)) {
        gtk_container_foreach(GTK_CONTAINER(widget), add_missing, &width);
    }
    return std::max(width, 0);
}

void add_missing(GtkWidget *widget, gpointer missing)
{
    if (gtk_widget_get_visible(widget))
        *static_cast<int *>(missing) += missing_in(widget);
}

struct bar_row {
    explicit bar_row(GtkWidget *) {}
};

void share_out(GtkWidget *row, GtkAllocation *place)
{
    row->allocation = *place;
    int room = place->width, x = place->x;
    g_autoptr(GList) bars = gtk_container_get_children(GTK_CONTAINER(row));
    for (GList *bar = bars; bar; bar = bar->next)
        room -= gtk_widget_get_visible(GTK_WIDGET(bar->data)) ? requested(GTK_WIDGET(bar->data)) : 0;
    for (GList *each = bars; each; each = each->next) {
        const auto bar = static_cast<GtkWidget *>(each->data);
        if (!gtk_widget_get_visible(bar))
            continue;
        const int more = each->next ? std::clamp(missing_in(bar), 0, std::max(room, 0)) : std::max(room, 0);
        GtkAllocation its = {x, place->y, requested(bar) + more, place->height};
        gtk_widget_size_allocate(bar, &its);
        x += its.width;
        room -= more;
    }
}

GtkWidget *bar_row_new()
{
    static const GType type = widget_class<bar_row>(
        "ClvBarRow", GTK_TYPE_HBOX, [](GtkWidgetClass *klass) { klass->size_allocate = share_out; });
    return widget_new(type);
}

// A hidden one stays hidden when the window shows all it holds.
void set_visible(GtkWidget *widget, bool visible)
{
    gtk_widget_set_no_show_all(widget, !visible);
    gtk_widget_set_visible(widget, visible);
}

GtkWidget *new_handle(GtkWidget *box, const char *does, const char *label, int width, int height)
{
    GtkWidget *handle = gtk_button_new();
    gtk_widget_set_size_request(handle, width, height);
    gtk_widget_set_tooltip_text(handle, (does + std::string(label ? label : "")).c_str());
    gtk_box_pack_start(GTK_BOX(box), handle, FALSE, FALSE, 0);
    return handle;
}

// The handle that was pressed goes; the other one is in the same place for the keyboard.
void pass_focus(GtkWidget *from, GtkWidget *to)
{
    if (gtk_widget_is_focus(from))
        gtk_widget_grab_focus(to);
}

} // namespace

GType clv_barbox_get_type()
{
    static const GType type = widget_class<clv_barbox>("ClvBarbox", GTK_TYPE_VBOX);
    return type;
}

GtkWidget *clv_barbox_new()
{
    GtkWidget *const barbox = widget_new(clv_barbox_get_type());
    members<clv_barbox>(barbox).hold(gtk_vbox_new(FALSE, 0));
    return barbox;
}

GtkWidget *clv_barbox_row_new()
{
    GtkWidget *const barbox = widget_new(clv_barbox_get_type());
    members<clv_barbox>(barbox).hold(bar_row_new());
    return barbox;
}

void clv_barbox_append(GtkWidget *barbox, GtkWidget *bar, const char *label)
{
    const clv_barbox &self = members<clv_barbox>(barbox);
    GtkWidget *row = gtk_hbox_new(FALSE, 0),
              *close = new_handle(row, lang_get_string("barbox", "Close "), label, 8, -1),
              *open = new_handle(self.closed, lang_get_string("barbox", "Open  "), label, 24, 8);
    gtk_box_pack_start(GTK_BOX(row), bar, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(self.open), row, FALSE, FALSE, 0);
    gtk_widget_show(close);
    gtk_widget_show(row);
    set_visible(open, false);

    on_signal(close, "clicked", [=] {
        set_visible(open, true);
        pass_focus(close, open);
        set_visible(row, false);
    });
    on_signal(open, "clicked", [=] {
        set_visible(row, true);
        pass_focus(open, close);
        set_visible(open, false);
    });
}
