#include "settings/clv_barbox.h"

#include "foundation/lang.h"

#include <string>

namespace
{

struct clv_barbox {
    explicit clv_barbox(GtkWidget *self) : open(gtk_vbox_new(FALSE, 0)), closed(gtk_hbox_new(FALSE, 2))
    {
        for (GtkWidget *box : {open, closed}) {
            gtk_box_pack_start(GTK_BOX(self), box, FALSE, FALSE, 0);
            gtk_widget_show(box);
        }
    }
    GtkWidget *open, *closed; // the bars with their handles, and the handles of closed ones
};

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

GtkWidget *clv_barbox_new() { return widget_new(clv_barbox_get_type()); }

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
