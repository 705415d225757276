/*
 * Nests a label in an event box in a frame and uses them as one coloured line of text.
 * clv_status_line_set_text finds both widgets again through members, takes a colour pair from
 * KVN_ENV by the type, and cuts the text down to its first line.
 */
#include "dialog/clv_status_line.h"

#include "config/kvn_env.h"
#include "foundation/clv_str.h"

#include <string>

namespace
{

struct clv_status_line {
    explicit clv_status_line(GtkWidget *self) : background(gtk_event_box_new()), label(gtk_label_new(nullptr))
    {
        gtk_misc_set_alignment(GTK_MISC(label), 0, 0.5);
        gtk_misc_set_padding(GTK_MISC(label), 10, 3);
        gtk_label_set_ellipsize(GTK_LABEL(label), PANGO_ELLIPSIZE_END);
        // A GtkLabel has no window of its own and so paints no background; the event box gives it
        // one.
        gtk_container_add(GTK_CONTAINER(background), label);
        gtk_container_add(GTK_CONTAINER(self), background);
        gtk_widget_show_all(background);
    }
    GtkWidget *background, *label;
};

void set_colors(const clv_status_line &line, const kvn_color_pair &colors)
{
    // An empty pair takes back both colours, so that the theme's show again.
    if (colors == kvn_color_pair()) {
        gtk_widget_modify_bg(line.background, GTK_STATE_NORMAL, nullptr);
        gtk_widget_modify_fg(line.label, GTK_STATE_NORMAL, nullptr);
        return;
    }
    const auto gdk = [](const kvn_color &color) { return GdkColor{0, color.red, color.green, color.blue}; };
    const GdkColor background = gdk(colors.background), foreground = gdk(colors.foreground);
    gtk_widget_modify_bg(line.background, GTK_STATE_NORMAL, &background);
    gtk_widget_modify_fg(line.label, GTK_STATE_NORMAL, &foreground);
}

} // namespace

GType clv_status_line_get_type()
{
    static const GType type = widget_class<clv_status_line>("ClvStatusLine", GTK_TYPE_FRAME);
    return type;
}

GtkWidget *clv_status_line_new() { return GTK_WIDGET(g_object_new(clv_status_line_get_type(), nullptr)); }

void clv_status_line_set_text(GtkWidget *widget, int type, const char *text)
{
    // Indexed by clv_status_line_type. The entry for LINE_DEFAULT only fills its place: that type
    // gets the empty pair.
    static constexpr kvn_status_color colors[] = {COLOR_COUNT,    COLOR_READY,   COLOR_WORK,  COLOR_INFO,
                                                  COLOR_QUESTION, COLOR_WARNING, COLOR_ERROR, COLOR_ERROR};
    const clv_status_line &line = members<clv_status_line>(widget);
    // A type outside the range changes the text but keeps the colours last set.
    if (type >= LINE_DEFAULT && type <= LINE_FATAL)
        set_colors(line, type == LINE_DEFAULT ? kvn_color_pair() : KVN_ENV.color[colors[type]]);
    const std::string all = clv_str_valid(text ? text : "");
    // "Saved\r\nas copy" shows "Saved"; without a line break find_first_of gives npos, and substr
    // keeps it all.
    gtk_label_set_text(GTK_LABEL(line.label), all.substr(0, all.find_first_of("\r\n")).c_str());
}
