/*
 * Adds undo, line numbers and XML colours to a GtkTextView. Undo is there from the start, the
 * other two once their functions have been called. The work is left to the expose handler, which
 * paints only the numbers in the exposed part of the left border and has only the visible lines
 * coloured, so a long text costs little more than a short one.
 */
#include "editors/source_view.h"

#include "editors/text_undo.h"
#include "editors/xml_highlight.h"
#include "foundation/clv_str.h"

#include <algorithm>
#include <optional>

namespace
{

constexpr int NUMBER_MARGIN = 4; // on both sides of a line's number, in pixels

struct clv_source_view {
    explicit clv_source_view(GtkWidget *self);
    void paint(const GdkEventExpose &event);
    void fit_numbers(); // the border becomes as wide as the last number
    void paint_numbers(const GdkRectangle &area);

    GtkTextView *view;
    GtkTextBuffer *buffer;
    text_undo undo;
    // Empty until clv_source_view_highlight_xml() is called; paint() leaves the text uncoloured
    // till then.
    std::optional<xml_highlight> xml;
};

clv_source_view::clv_source_view(GtkWidget *self)
    : view(GTK_TEXT_VIEW(self)), buffer(gtk_text_view_get_buffer(view)), undo(view)
{
    gtk_text_view_set_left_margin(view, 4);
    on_event(self, "expose-event", [this](GdkEvent *event) {
        paint(event->expose);
        // False lets the text view's own handler run after this one and draw the text.
        return false;
    });
}

void clv_source_view::paint(const GdkEventExpose &event)
{
    // The view gets an expose event for each of its windows, and event.window tells which one it
    // is. Without line numbers there is no left window, and this never matches.
    if (event.window == gtk_text_view_get_window(view, GTK_TEXT_WINDOW_LEFT)) {
        paint_numbers(event.area);
    } else if (xml && event.window == gtk_text_view_get_window(view, GTK_TEXT_WINDOW_TEXT)) {
        GdkRectangle shown;
        gtk_text_view_get_visible_rect(view, &shown);
        GtkTextIter first, last;
        gtk_text_view_get_line_at_y(view, &first, shown.y, nullptr);
        // Below the end of the text this gives the last line, so a short text needs no check.
        gtk_text_view_get_line_at_y(view, &last, shown.y + shown.height, nullptr);
        xml->show(gtk_text_iter_get_line(&first), gtk_text_iter_get_line(&last));
    }
}

void clv_source_view::fit_numbers()
{
    const std::string last = std::to_string(std::max(gtk_text_buffer_get_line_count(buffer), 10));
    PangoLayout *layout = gtk_widget_create_pango_layout(GTK_WIDGET(view), last.c_str());
    int width;
    pango_layout_get_pixel_size(layout, &width, nullptr);
    g_object_unref(layout);
    gtk_text_view_set_border_window_size(view, GTK_TEXT_WINDOW_LEFT, width + 2 * NUMBER_MARGIN);
}

// Numbers are aligned to the right. The border's width has to be set by fit_numbers() before, as
// the right edge is counted from it.
void clv_source_view::paint_numbers(const GdkRectangle &area)
{
    GtkWidget *self = GTK_WIDGET(view);
    const int right = gtk_text_view_get_border_window_size(view, GTK_TEXT_WINDOW_LEFT) - NUMBER_MARGIN;
    PangoLayout *layout = gtk_widget_create_pango_layout(self, nullptr);
    cairo_t *cairo = gdk_cairo_create(gtk_text_view_get_window(view, GTK_TEXT_WINDOW_LEFT));
    gdk_cairo_set_source_color(cairo, &gtk_widget_get_style(self)->text_aa[GTK_STATE_NORMAL]);

    int y;
    // The exposed area is in coordinates of the window, the lines are in those of the buffer,
    // which differ by how far the view is scrolled.
    gtk_text_view_window_to_buffer_coords(view, GTK_TEXT_WINDOW_LEFT, 0, area.y, nullptr, &y);
    GtkTextIter line;
    gtk_text_view_get_line_at_y(view, &line, y, nullptr);
    for (int number = gtk_text_iter_get_line(&line); number < gtk_text_buffer_get_line_count(buffer);) {
        int top, width;
        gtk_text_view_get_line_yrange(view, &line, &top, nullptr);
        // The range is that of a whole line of the buffer, so a wrapped line has one number, at
        // its top.
        gtk_text_view_buffer_to_window_coords(view, GTK_TEXT_WINDOW_LEFT, 0, top, nullptr, &top);
        if (top >= area.y + area.height)
            break;
        pango_layout_set_text(layout, std::to_string(++number).c_str(), -1);
        pango_layout_get_pixel_size(layout, &width, nullptr);
        cairo_move_to(cairo, right - width, top);
        pango_cairo_show_layout(cairo, layout);
        gtk_text_iter_forward_line(&line);
    }
    // The break above leads here too; a return from the loop would leak both objects.
    cairo_destroy(cairo);
    g_object_unref(layout);
}

} // namespace

GType clv_source_view_get_type()
{
    static const GType type = widget_class<clv_source_view>("ClvSourceView", GTK_TYPE_TEXT_VIEW);
    return type;
}

GtkWidget *clv_source_view_new() { return widget_new(clv_source_view_get_type()); }

void clv_source_view_show_line_numbers(GtkWidget *view)
{
    clv_source_view &self = members<clv_source_view>(view);
    self.fit_numbers();
    on_signal(self.buffer, "changed", [&self] { self.fit_numbers(); });
    // Another font or theme changes the width of the digits.
    on_signal(view, "style-set", [&self] { self.fit_numbers(); });
}

void clv_source_view_highlight_xml(GtkWidget *view)
{
    clv_source_view &self = members<clv_source_view>(view);
    // The highlighter takes the buffer as it is now and follows its changes, so the text may be
    // set before or after.
    self.xml.emplace(self.buffer);
}

void clv_source_view_set_text(GtkWidget *view, const char *text)
{
    const std::string shown = clv_str_valid(text ? text : "");
    // This is no action of the user, so it clears the undo history.
    gtk_text_buffer_set_text(members<clv_source_view>(view).buffer, shown.c_str(), -1);
}

std::string clv_source_view_get_text(GtkWidget *view)
{
    GtkTextBuffer *buffer = members<clv_source_view>(view).buffer;
    GtkTextIter start, end;
    gtk_text_buffer_get_bounds(buffer, &start, &end);
    // TRUE includes text that a tag hides. The buffer's copy is freed after the returned string
    // has been made from it.
    g_autofree char *text = gtk_text_buffer_get_text(buffer, &start, &end, TRUE);
    return text;
}
