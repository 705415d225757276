/*
 * Shows the page names around a current position in a strip and turns clicks and typed numbers
 * into calls to the manager. clv_img_nav_set_file_list puts in the list, the names and the
 * position and queues a redraw, and paint then works from that state. Painting and clicking both
 * get their top row from first_position and row_height, so a click finds the name drawn under it.
 * Neither a click nor the entry changes the position here; the highlight moves when the caller
 * next sets the list.
 */
#include "img-window/clv_img_nav.h"

#include "foundation/lang.h"
#include "img-window/clv_img_mng.h"

#include <algorithm>
#include <cstdlib>

namespace
{

struct clv_img_nav {
    explicit clv_img_nav(GtkWidget *its_self);
    int row_height() const;
    int first_position() const;
    void paint() const;

    GtkWidget *const self;
    GtkWidget *const area = gtk_drawing_area_new(), *const scroll_bar = gtk_vscrollbar_new(nullptr),
                     *const goto_entry = gtk_entry_new();
    GtkWidget *manager = nullptr; // which holds the strip
    std::shared_ptr<img_store> store;
    std::shared_ptr<img_names> names;
    int position = 1;
};

clv_img_nav &self_of(GtkWidget *strip) { return members<clv_img_nav>(strip); }

clv_img_nav::clv_img_nav(GtkWidget *its_self) : self(its_self)
{
    // An eighth of the screen with a floor: 1920 pixels give 240, and 1024 would give 128, so 150
    // is used.
    const int width = std::max(gdk_screen_width() / 8, 150); // enough for most names
    GtkWidget *const box = gtk_vbox_new(FALSE, 2), *const list = gtk_hbox_new(FALSE, 0),
                     *const frame = gtk_frame_new(nullptr), *const row = gtk_hbox_new(FALSE, 2),
                     *const button = gtk_button_new_with_label(lang_get_string("img_nav", "Goto"));
    gtk_container_add(GTK_CONTAINER(self), box);
    gtk_box_pack_start(GTK_BOX(box), list, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(list), frame, TRUE, TRUE, 0);
    gtk_container_add(GTK_CONTAINER(frame), area);
    gtk_box_pack_end(GTK_BOX(list), scroll_bar, FALSE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(box), row, FALSE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(row), button, FALSE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(row), goto_entry, TRUE, TRUE, 0);
    gtk_entry_set_width_chars(GTK_ENTRY(goto_entry), 6);
    // The value changes once dragging pauses, so a drag does not run through the pages in between.
    gtk_range_set_update_policy(GTK_RANGE(scroll_bar), GTK_UPDATE_DELAYED);
    gtk_widget_set_size_request(area, width, -1);
    // A drawing area does not ask for these events by itself; without the mask the two handlers
    // below would not run.
    gtk_widget_add_events(area, GDK_BUTTON_PRESS_MASK | GDK_SCROLL_MASK);
    gtk_widget_show_all(box);

    on_event(area, "expose-event", [this](GdkEvent *) { return paint(), true; });
    on_event(area, "button-press-event", [this](GdkEvent *event) {
        // A double click also sends its own event type after the single presses, which must not
        // count as a further click.
        if (event->type != GDK_BUTTON_PRESS || event->button.button != 1)
            return false;
        // With rows 20 high and 6 at the top, a click at y = 45 gives 6 + 2 = 8.
        const int wanted = first_position() + static_cast<int>(event->button.y) / row_height();
        if (store && wanted <= file_list_used(*store->list)) // not below the last one
            clv_img_mng_move_goto(manager, wanted);
        return true;
    });
    on_event(area, "scroll-event", [this](GdkEvent *event) { return gtk_widget_event(scroll_bar, event); });
    const auto go = [this] {
        // An empty entry does nothing. For text that does not start with a number atoi gives 0.
        if (const char *const text = gtk_entry_get_text(GTK_ENTRY(goto_entry)); *text)
            clv_img_mng_move_goto(manager, atoi(text));
    };
    on_signal(button, "clicked", go);
    on_signal(goto_entry, "activate", go);
}

int clv_img_nav::row_height() const
{
    PangoContext *const context = gtk_widget_get_pango_context(area);
    PangoFontMetrics *const font = pango_context_get_metrics(context, gtk_widget_get_style(area)->font_desc,
                                                             pango_context_get_language(context));
    const int height =
        PANGO_PIXELS(pango_font_metrics_get_ascent(font) + pango_font_metrics_get_descent(font));
    pango_font_metrics_unref(font);
    // Both first_position and paint divide by this height, so it must not be zero.
    return std::max(height, 1);
}

// The current page has the last row but one; the last one may be cut off.
int clv_img_nav::first_position() const
{
    GtkAllocation place;
    gtk_widget_get_allocation(area, &place);
    // With a height of 110 and rows of 20 this is 6, so position 10 puts 6 at the top. paint then
    // draws 6 to 11, the last one by half. Near the start the top stays at 1.
    const int rows = place.height / row_height() + 1;
    return std::max(position - rows + 2, 1);
}

// A sheet has one side or two, and each is one page or two.
static bool is_first_of_sheet(const img_list_entry &page) { return page.side == 0 && page.split_page <= 1; }

void clv_img_nav::paint() const
{
    constexpr int INDENT = 20;
    GtkAllocation place;
    gtk_widget_get_allocation(area, &place);
    const GtkStyle *const style = gtk_widget_get_style(area);
    PangoLayout *const layout = gtk_widget_create_pango_layout(area, nullptr);
    pango_layout_set_ellipsize(layout, PANGO_ELLIPSIZE_MIDDLE); // the ends of names tell them apart
    cairo_t *const cairo = gdk_cairo_create(gtk_widget_get_window(area));
    gdk_cairo_set_source_color(cairo, &style->base[GTK_STATE_NORMAL]);
    cairo_paint(cairo);
    const int height = row_height();
    // Rounded up, so that a row which fits only in part is drawn too.
    const int rows = (place.height + height - 1) / height;
    int at = first_position(), y = 0;
    // Without a store there are no rows, and just the background is painted. The names are used
    // unchecked in the loop, so they must come together with a store.
    const auto pages = store ? file_list_get_data_of(*store->list, at, rows) : std::vector<std::string>();
    for (const std::string &data : pages) {
        const auto page = img_list_record<img_list_entry>(data);
        const GtkStateType state = at == position ? GTK_STATE_SELECTED : GTK_STATE_NORMAL;
        const int x = is_first_of_sheet(page) ? 2 : INDENT;
        gdk_cairo_set_source_color(cairo, &style->base[state]);
        cairo_rectangle(cairo, 0, y, place.width, height);
        cairo_fill(cairo);
        pango_layout_set_text(layout, names->name(at, page, nullptr).name.c_str(), -1);
        // Pango takes a negative width as no limit, which would turn the ellipsis off in a very
        // narrow strip.
        pango_layout_set_width(layout, std::max(place.width - x, 0) * PANGO_SCALE);
        gdk_cairo_set_source_color(cairo, &style->text[state]);
        cairo_move_to(cairo, x, y);
        pango_cairo_show_layout(cairo, layout);
        y += height;
        ++at;
    }
    cairo_destroy(cairo);
    g_object_unref(layout);
}

} // namespace

GType clv_img_nav_get_type()
{
    static const GType type = widget_class<clv_img_nav>("ClvImgNav", GTK_TYPE_FRAME);
    return type;
}

GtkWidget *clv_img_nav_new(GtkWidget *manager)
{
    GtkWidget *const strip = widget_new(clv_img_nav_get_type());
    // Set after the widget is built, which is early enough because the handlers read it only when
    // they run.
    self_of(strip).manager = manager;
    return strip;
}

void clv_img_nav_set_adj(GtkWidget *strip, GtkAdjustment *adjustment)
{
    gtk_range_set_adjustment(GTK_RANGE(self_of(strip).scroll_bar), adjustment);
}

void clv_img_nav_set_file_list(GtkWidget *strip, std::shared_ptr<img_store> store,
                               std::shared_ptr<img_names> names, int position)
{
    clv_img_nav &self = self_of(strip);
    self.store = std::move(store);
    self.names = std::move(names);
    self.position = position;
    gtk_widget_queue_draw(self.area);
}
