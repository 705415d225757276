/*
 * Keeps a page picture or a logo, works out which part of it the window shows, and draws it with
 * the tools, their covers and a message on top. A new picture or a size announced in advance goes
 * into the tool root's view space, which lay_out then fits to the window's size; painting and the
 * conversion between window and page coordinates read that space. A change of the view marks the
 * scaled pixels as stale, and the next expose event makes them anew, so several changes in a row
 * cost one scaling. Button events are offered to the tools first, and a press they leave alone may
 * pan the page, open a magnifier or start a new tool. Magnifiers are further widgets of the same
 * class that are linked to their owner, which hands them each page it gets.
 */
#include "view/clv_draw.h"

#include "dialog/icon.h"
#include "foundation/clv_str.h"
#include "image/img_type.h"
#include "script/signal_command.h"
#include "view/painted_window.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>
#include <optional>
#include <string>

namespace
{

constexpr int AROUND = 6; // pixels that lines and handles reach beyond their shape
// A handle is 2 * 3 + 1 = 7 pixels wide and reaches 3 from its corner, which has to stay within
// AROUND, or redrawing a tool's area would leave bits of it behind.
constexpr int HANDLE = 3; // half a side

struct clv_draw {
    explicit clv_draw(GtkWidget *self);
    // The "destroy" signal runs destroy() as well, so it has to bear a second run: by then the
    // links to other widgets are already cut.
    ~clv_draw() { destroy(); }

    GtkWidget *self;
    tool_root root;
    view_picture_ptr picture, logo;
    std::string message;
    // Set from clv_draw_expect_page until clv_draw_put_image. In between, root.space belongs to
    // the coming page, while the picture is still the old one.
    std::optional<view_space> last_space; // of the picture, while that of another page is on its way
    // The other end of shares. Both ends are plain pointers that own nothing, so whichever widget
    // goes first has to cut the link on both sides.
    std::vector<GtkWidget *> sharing;     // magnifiers of this picture
    GtkWidget *shares = nullptr;          // whose picture it shows

    int fit = FIT_WINDOW;
    // The scale counts pixels of the full image for one of the window, so a larger one shows the
    // page smaller. The offsets are pixels of the full image, too.
    double scale = 1, offset_x = 0, offset_y = 0; // as wished; the space has what is possible
    // The active mode lasts, one_tool outranks it until a button is released, and hover_mode is
    // what the pointer would do, or does in a drag, with the keys held. 0 in the last two means
    // none.
    unsigned tools = 0, active = SELECT_CHANGE, one_tool = 0, hover_mode = 0;
    bool is_busy = false;
    bool lacks_details = false; // the picture had, when a tool looked at it
    // The first is the user's switch and the second the choice of the window; moves are sent and
    // followed while both are set.
    bool synchron = false, takes_part = false;
    std::function<void(clv_draw_need)> need;
    std::function<void(screen_point)> magnifier;
    std::function<void()> followed;
    std::function<void(unsigned mode)> tell_mode;

    painted_window window;
    // False makes the next expose event scale the picture again. Changes of tools leave it alone,
    // as they are drawn over the scaled pixels.
    bool is_painted = false;
    // The old area has to be known when a tool moves, as its elements tell just the new one by
    // then.
    std::map<const tool *, GdkRectangle> places; // of the tools in the window, as they were drawn
    bool is_panning = false;
    screen_point pan; // the pointer at the last step
    // The one last set; -1 stands for unknown and makes show_mode set it again.
    int cursor = -1;

    void destroy();
    const view_picture_ptr &shown() const { return picture ? picture : logo; }
    std::shared_ptr<clv_img> picture_for_tools();
    void set_size(view_size full, view_size shown, int dpi);
    void lay_out(bool is_new);
    void place(bool is_new); // the picture in the window
    void place_fitted();
    void repaint();
    void show_page_again();

    void paint_window(const view_picture &now);
    void expose(GdkRegion *region);
    void draw_tools(cairo_t *cairo);
    void draw_covers(cairo_t *cairo) const;
    void draw_message(cairo_t *cairo);
    GdkRectangle find_place(const tool &which) const;
    void on_tool(tool_event event, tool *which);

    bool press(const GdkEventButton &event);
    bool release(const GdkEventButton &event);
    bool motion(const GdkEventMotion &event);
    bool is_dragging() const { return is_panning || root.drag.which; }
    void drag(screen_point to);
    void end_drag();
    unsigned find_mode(guint state) const;
    void show_mode();
    void show_pixel(int x, int y);
    void move_by(double x, double y); // in windows
    void tell_others();
    void follow(const script_signal_call &call);
};

clv_draw &get(GtkWidget *draw) { return members<clv_draw>(draw); }

clv_draw::clv_draw(GtkWidget *its_self) : self(its_self)
{
    gtk_widget_set_can_focus(self, TRUE); // so that keys leave the field where the user has typed
    gtk_widget_add_events(self, GDK_EXPOSURE_MASK | GDK_POINTER_MOTION_MASK | GDK_POINTER_MOTION_HINT_MASK |
                                    GDK_BUTTON_PRESS_MASK | GDK_BUTTON_RELEASE_MASK | GDK_LEAVE_NOTIFY_MASK |
                                    GDK_SCROLL_MASK);
    root.picture = [this] { return picture_for_tools(); };
    tool_root_listen(root, this, [this](tool_event event, tool *which) { on_tool(event, which); });

    on_event(self, "expose-event", [this](GdkEvent *event) {
        expose(event->expose.region);
        return false;
    });
    on_event(self, "button-press-event", [this](GdkEvent *event) { return press(event->button); });
    on_event(self, "button-release-event", [this](GdkEvent *event) { return release(event->button); });
    on_event(self, "motion-notify-event", [this](GdkEvent *event) { return motion(event->motion); });
    on_event(self, "leave-notify-event", [this](GdkEvent *) {
        cursor = -1;
        return false;
    });
    // A new size of the window changes the fitted scale, the margins and the furthest offset, but
    // the page is the same, hence not new to the tools.
    on_signal(self, "size-allocate", [this] { place(false); });
    // Until now show_mode has left the cursor out, as there was no window to set it on.
    on_signal(self, "realize", [this] {
        cursor = -1;
        show_mode();
    });
    on_signal(self, "destroy", [this] { destroy(); });

    // The first signal asks for the state of the user's switch, the second brings the place and
    // zoom that another widget has moved to.
    kvn_script_signal_follow(
        self,
        {{"signal-draw-cmd",
          [this](const script_signal_call &call) { call.read({msg_request::on("synchron", synchron)}); }},
         {"signal-draw-move-synchron", [this](const script_signal_call &call) { follow(call); }}});
}

void clv_draw::destroy()
{
    tool_root_unlisten(root, this);
    if (shares)
        std::erase(get(shares).sharing, self);
    shares = nullptr;
    // The list is emptied before the loop, so nothing can find this widget in it any more. A
    // magnifier that loses its owner keeps its picture, but then asks with its own need function.
    for (GtkWidget *magnifier_draw : std::exchange(sharing, {}))
        get(magnifier_draw).shares = nullptr;
}

// ---- the picture ----

std::shared_ptr<clv_img> clv_draw::picture_for_tools()
{
    // With last_space set, tools already work in the coming page's coordinates. What they found in
    // the old picture would land in the wrong places, so they get none.
    if (!picture || last_space)
        return nullptr;
    const clv_img &loaded = picture->loaded();
    // The limit is 1200 * 3 / 4 = 900 pixels: a picture that is not whole and has a longer side of
    // 899 lacks details, one of 900 does not, so a slightly small one causes no new request.
    lacks_details = !picture->is_whole() && std::max(loaded.width, loaded.height) < DRAW_DETAILS * 3 / 4;
    // The small picture is returned all the same. When a better one comes through
    // clv_draw_put_image, lacks_details lets the tools know that they may look again.
    if (lacks_details && need)
        need(DRAW_NEEDS_DETAILS);
    return view_picture_small(*picture, DRAW_DETAILS);
}

void clv_draw::set_size(view_size full, view_size shown, int dpi)
{
    // Changes a copy and hands it over as a whole. Scale, offsets and margins in it are still
    // those of the last layout, so lay_out has to follow.
    view_space space = root.space;
    space.full = full;
    space.shown = shown;
    space.dpi = dpi;
    tool_root_set_space(root, space, false);
}

// Fits the page into the window, and keeps the part on show within it.
void clv_draw::lay_out(bool is_new)
{
    view_space space = root.space;
    // Before the widget has got its size these could be 0, and the divisions below need at least
    // 1.
    const int width = std::max(self->allocation.width, 1), height = std::max(self->allocation.height, 1);
    const double full_width = space.full.width, full_height = space.full.height;
    const double least = std::max(space.ratio_x(), 1e-6); // pictures are never enlarged to fit
    switch (fit) {
    // The larger quotient wins, so that both sides fit. A page of 2400 x 3000 in a window of 800 x
    // 600 gives 3 and 5: the scale is 5, while FIT_WIDTH would take 3 and leave the lower part to
    // be scrolled to, if least is below both.
    case FIT_WINDOW: scale = std::max({full_width / width, full_height / height, least}); break;
    case FIT_WIDTH: scale = std::max(full_width / width, least); break;
    case FIT_HEIGHT: scale = std::max(full_height / height, least); break;
    default: break;
    }
    // Keeps the offset on the page and centres a side that is shorter than the window. With a full
    // side of 3000 and a window side of 600, scale 2 allows offsets from 0 to 3000 - 1200 = 1800
    // and leaves no margin; scale 10 forces the offset to 0 and leaves (600 - 300) / 2 = 150 free.
    // The offset is a reference, so the wish itself is corrected, too.
    const auto fit_side = [&](double &offset, double full, int window_side, int &free) {
        offset = std::clamp(offset, 0.0, std::max(full - window_side * scale, 0.0));
        free = std::max(static_cast<int>((window_side - full / scale) / 2), 0);
    };
    fit_side(offset_x, full_width, width, space.left);
    fit_side(offset_y, full_height, height, space.top);
    space.scale = scale;
    space.offset_x = offset_x;
    space.offset_y = offset_y;
    root.fit = fit;
    tool_root_set_space(root, space, is_new);
}

void clv_draw::place(bool is_new)
{
    // Comes before the check because a logo has to be scaled anew as well when the window changes
    // its size.
    repaint();
    if (root.has_picture) // a logo is no page: tools keep the space of the last one
        lay_out(is_new);
}

// After a change of the fit.
void clv_draw::place_fitted()
{
    // The layout comes first, so that whoever answers the request below finds the new scale in the
    // space. A free zoom asks for nothing here; paint_window does so when pixels are lacking.
    place(false);
    if (fit != FIT_ZOOM && need)
        need(DRAW_NEEDS_LESS);
}

void clv_draw::repaint()
{
    // Without this the next expose would copy the old scaled pixels again. Where those are still
    // right, a plain gtk_widget_queue_draw is enough and cheaper.
    is_painted = false;
    gtk_widget_queue_draw(self);
}

void clv_draw::paint_window(const view_picture &now)
{
    const int width = self->allocation.width, height = self->allocation.height;
    // An old picture that is still on the screen is drawn with the space it was laid out for, not
    // with that of the page to come.
    view_space space = last_space.value_or(root.space);
    if (!picture) { // the logo, in the middle
        space = {};
        space.full = space.shown = now.size;
        // The 1.0 keeps a small logo at its own size. One of 400 x 100 in a window of 200 x 200
        // gets scale 2, is drawn 200 x 50 and starts at left 0, top 75.
        space.scale = std::max({double(now.size.width) / width, double(now.size.height) / height, 1.0});
        space.left = std::max(static_cast<int>((width - now.size.width / space.scale) / 2), 0);
        space.top = std::max(static_cast<int>((height - now.size.height / space.scale) / 2), 0);
    }
    is_painted = window.paint(now, space, {width, height});
    // A magnifier asks through its owner's function. The answer has to be put into the owner,
    // which passes it on to all widgets in sharing.
    const auto &ask = shares ? get(shares).need : need;
    if (is_painted && ask && picture && view_picture_is_coarse(*picture, space))
        ask(shares ? DRAW_NEEDS_ALL : DRAW_NEEDS_MORE);
}

void clv_draw::expose(GdkRegion *region)
{
    const int width = self->allocation.width, height = self->allocation.height;
    const view_picture_ptr &now = shown();
    cairo_t *const cairo = gdk_cairo_create(gtk_widget_get_window(self));
    gdk_cairo_region(cairo, region);
    cairo_clip(cairo);
    // Scaling is put off until here, so that many steps of a drag between two expose events are
    // painted once.
    if (now && !is_painted)
        paint_window(*now);
    if (const clv_img *const image = now ? window.image() : nullptr) {
        GdkRectangle *areas = nullptr;
        int count = 0;
        gdk_region_get_rectangles(region, &areas, &count);
        for (int i = 0; i < count; ++i) {
            GdkRectangle area;
            // The rows are read directly from memory below, so each exposed area is first cut to
            // the window, the size the image was painted for.
            const GdkRectangle all{0, 0, width, height};
            if (!gdk_rectangle_intersect(&areas[i], &all, &area))
                continue;
            const uint8_t *const pixels = image->row(area.y) + area.x * image->bytes_per_pixel();
            (image->pixel_type == CLV_IMG_GRAY ? gdk_draw_gray_image : gdk_draw_rgb_image)(
                gtk_widget_get_window(self), self->style->black_gc, area.x, area.y, area.width, area.height,
                GDK_RGB_DITHER_NONE, pixels, static_cast<int>(image->row_size));
        }
        // The array that gdk_region_get_rectangles fills in belongs to the caller.
        g_free(areas);
    } else {
        constexpr double GREY = painted_window::BACKGROUND / 255.0;
        cairo_set_source_rgb(cairo, GREY, GREY, GREY);
        cairo_paint(cairo);
    }
    // Covers come before the tools, or they would hide the lines and handles. A magnifier draws
    // them as well, but no lines.
    if (picture)
        draw_covers(cairo);
    if (picture && !shares)
        draw_tools(cairo);
    // Last, so that it lies above whatever has been drawn.
    if (!message.empty())
        draw_message(cairo);
    cairo_destroy(cairo);
}

void clv_draw::draw_message(cairo_t *cairo)
{
    PangoLayout *const layout = gtk_widget_create_pango_layout(self, message.c_str());
    const int width = self->allocation.width, height = self->allocation.height;
    // Leaves 8 pixels free on either side, as the text starts at x = 8. Pango takes the width in
    // units of 1 / PANGO_SCALE pixel, and a negative one would switch wrapping off, hence the
    // minimum of 1.
    pango_layout_set_width(layout, std::max(width - 16, 1) * PANGO_SCALE);
    pango_layout_set_wrap(layout, PANGO_WRAP_WORD_CHAR);
    pango_layout_set_alignment(layout, PANGO_ALIGN_CENTER);
    PangoAttrList *const look = pango_attr_list_new();
    pango_attr_list_insert(look, pango_attr_scale_new(PANGO_SCALE_X_LARGE));
    pango_layout_set_attributes(layout, look);
    pango_attr_list_unref(look);
    int text_width = 0, text_height = 0;
    pango_layout_get_pixel_size(layout, &text_width, &text_height);
    // A text taller than the window starts at its top, so the beginning can be read and the end is
    // cut off.
    const double top = std::max((height - text_height) / 2, 0);
    cairo_set_source_rgb(cairo, 0.15, 0.2, 0.25);
    cairo_move_to(cairo, 8, top);
    pango_cairo_show_layout(cairo, layout);
    g_object_unref(layout);
}

// ---- tools ----

// Lines that show on every page: a white one below, blue above; dashed when the tool is selected.
void clv_draw::draw_tools(cairo_t *cairo)
{
    // Rebuilt with each drawing, because after a move or zoom of the page the same tools lie
    // elsewhere in the window.
    places.clear();
    for (const auto &which : root.tools) {
        places[which.get()] = find_place(*which);
        const bool is_selected = which.get() == root.selected;
        for (const auto &element : which->elements) {
            const auto outline = element->outline(root.space);
            for (const full_point &corner : outline) {
                const screen_point at = root.space.to_screen(corner);
                cairo_line_to(cairo, std::floor(at.x) + 0.5, std::floor(at.y) + 0.5);
            }
            // An outline of two points is a plain line and stays open.
            if (outline.size() > 2)
                cairo_close_path(cairo);
            if (element->overlaps) {
                cairo_set_source_rgba(cairo, 0.85, 0.2, 0.1, 0.3);
                cairo_fill_preserve(cairo);
            }
            cairo_set_dash(cairo, nullptr, 0, 0);
            cairo_set_line_width(cairo, 4);
            cairo_set_source_rgba(cairo, 1, 1, 1, is_selected ? 1 : 0.6);
            // The path is kept for the blue line. White is 4 wide and blue 2 or 3, so a white rim
            // stays on both sides, and white fills the gaps between the dashes.
            cairo_stroke_preserve(cairo);
            const double dashes[] = {6, 4};
            if (is_selected)
                cairo_set_dash(cairo, dashes, 2, 0);
            cairo_set_line_width(cairo, is_selected ? 3 : 2);
            cairo_set_source_rgb(cairo, 0.08, 0.42, 0.78);
            cairo_stroke(cairo);
            if (!is_selected)
                continue;
            for (const full_point &corner : outline) {
                const screen_point at = root.space.to_screen(corner);
                cairo_rectangle(cairo, std::floor(at.x) - HANDLE, std::floor(at.y) - HANDLE, 2 * HANDLE + 1,
                                2 * HANDLE + 1);
            }
            cairo_set_dash(cairo, nullptr, 0, 0);
            cairo_fill(cairo);
        }
    }
}

// The page as it will look, in a magnifier, too.
void clv_draw::draw_covers(cairo_t *cairo) const
{
    constexpr double SEEN_THROUGH = 0.5;
    // The tools are the owner's, but the conversion below uses this widget's own space. That works
    // because covered areas are given in pixels of the full image, whatever the zoom.
    const tool_root &drawn = shares ? get(shares).root : root;
    for (const auto &which : drawn.tools) {
        GdkColor color;
        // A tool without a colour, or with one that GDK cannot read, covers nothing.
        if (which->color.empty() || !gdk_color_parse(which->color.c_str(), &color))
            continue;
        for (const full_rect &area : which->covered()) {
            const screen_point begin = root.space.to_screen(full_point{area.x, area.y}),
                               end = root.space.to_screen(
                                   full_point{area.x + area.width, area.y + area.height});
            cairo_rectangle(cairo, begin.x, begin.y, end.x - begin.x, end.y - begin.y);
        }
        // Who draws a border has to see what it shall go around.
        const bool is_moving = which->info.kind == TOOL_FILL_BORDER && drawn.drag.which == which.get();
        // GdkColor has 16 bits for each channel and cairo wants 0 to 1, so 0xffff becomes 1.
        constexpr double MOST = 0xffff;
        cairo_set_source_rgba(cairo, color.red / MOST, color.green / MOST, color.blue / MOST,
                              is_moving ? SEEN_THROUGH : 1);
        // The areas of one tool form one path and are filled at once, so where they overlap the
        // half-transparent colour is not laid on twice.
        cairo_fill(cairo);
    }
}

GdkRectangle clv_draw::find_place(const tool &which) const
{
    if (which.info.kind == TOOL_FILL_BORDER)
        return {0, 0, self->allocation.width, self->allocation.height};
    // The bounds start inside out, so the first corner replaces all four. If left is still beyond
    // right, there was no corner, and the empty rectangle returned makes on_tool skip the redraw.
    double left = 1e9, top = 1e9, right = -1e9, bottom = -1e9;
    for (const auto &element : which.elements)
        for (const full_point &corner : element->outline(root.space)) {
            const screen_point at = root.space.to_screen(corner);
            left = std::min(left, at.x);
            right = std::max(right, at.x);
            top = std::min(top, at.y);
            bottom = std::max(bottom, at.y);
        }
    if (left > right)
        return {};
    // Under a strong zoom corners may lie far outside the window; the clamp keeps the conversion
    // to int within its range.
    const auto pixel = [](double value) { return static_cast<int>(std::clamp(value, -30000.0, 30000.0)); };
    const int x = pixel(left) - AROUND, y = pixel(top) - AROUND;
    // The 1 counts the last pixel in: corners at x 10.4 and 20.8 give x = 10 - 6 = 4 and width 20
    // + 6 + 1 - 4 = 23, which are the pixels 4 to 26.
    return {x, y, pixel(right) + AROUND + 1 - x, pixel(bottom) + AROUND + 1 - y};
}

void clv_draw::on_tool(tool_event event, tool *which)
{
    if (event == TOOL_UNDO || event == TOOL_ORDER || event == TOOL_ROOT_ENDS)
        return;
    // Magnifiers show the covers at a zoom of their own, so the areas kept here say nothing about
    // them and they are drawn as a whole.
    for (GtkWidget *const magnifier_draw : sharing)
        gtk_widget_queue_draw(magnifier_draw);
    // A selection changes the look of two tools, the old and the new one, and without a tool no
    // area is known, so the whole window is drawn again.
    if (!which || event == TOOL_SELECTED) {
        gtk_widget_queue_draw(self);
        return;
    }
    const auto draw_again = [&](const GdkRectangle &area) {
        if (area.width > 0)
            gtk_widget_queue_draw_area(self, area.x, area.y, area.width, area.height);
    };
    // The place where the tool was is drawn again as well, or its old lines would stay on the
    // screen.
    if (const auto old = places.find(which); old != places.end())
        draw_again(old->second);
    // The pointer must not stay behind as a key once the tool is gone, and the elements of a
    // removed tool are not looked at here.
    if (event == TOOL_REMOVED)
        places.erase(which);
    else
        draw_again(places[which] = find_place(*which));
}

// ---- the mouse ----

unsigned clv_draw::find_mode(guint state) const
{
    // The order is the rule: busy outranks the keys, and the keys outrank the chosen tools. Alt
    // with Shift removes, Alt alone changes, Ctrl moves, and without them one_tool comes before
    // the active one.
    if (is_busy)
        return SELECT_BUSY;
    if (state & GDK_MOD1_MASK)
        return state & GDK_SHIFT_MASK ? SELECT_REMOVE : SELECT_CHANGE;
    if (state & GDK_CONTROL_MASK)
        return SELECT_MOVE;
    return one_tool ? one_tool : active;
}

void clv_draw::show_mode()
{
    const unsigned mode = is_busy ? SELECT_BUSY : one_tool ? one_tool : active;
    // The cursor follows the keys held through hover_mode, while tell_mode below gets the mode
    // without them.
    const int wanted = tool_get_cursor(root, hover_mode && !is_busy ? hover_mode : mode);
    if (gtk_widget_get_realized(self) && cursor != wanted)
        cursor_set(self, cursor = wanted);
    // Runs with each call, mouse motions included, even if the mode is the same as before, so the
    // function has to be quick.
    if (tell_mode)
        tell_mode(mode);
}

bool clv_draw::press(const GdkEventButton &event)
{
    if (shares)
        return false;
    gtk_widget_grab_focus(self);
    // On a double click GDK sends an event of another type after the plain presses; it is dropped,
    // so the click does not count once more.
    if (event.type != GDK_BUTTON_PRESS || !picture)
        return false;
    const screen_point at{event.x, event.y};
    const unsigned mode = find_mode(event.state);
    // The tools see each button first. What follows is for the first button, and then if no tool
    // has taken the press.
    const bool is_taken = tool_button_press(root, at, static_cast<int>(event.button), mode);
    if (event.button == 1 && !is_taken) {
        if ((mode & SELECT_MAGNIFIER) && magnifier)
            magnifier(at);
        if (mode & (SELECT_MOVE | SELECT_PAN)) {
            is_panning = true;
            pan = at;
        }
        const tool_kind_info *const kind = tool_kind_by_select(mode);
        // These four kinds are not drawn with the mouse: clv_draw_set_active_tool makes the first
        // three at once, and clv_draw_put_image sets up the user format.
        const bool is_drawn = kind && kind->kind != TOOL_ASPLIT && kind->kind != TOOL_MSPLIT &&
                              kind->kind != TOOL_ENTIRE_IMAGE && kind->kind != TOOL_USER_FORMAT;
        if (is_drawn && tool_draw_new(root, kind->kind, at) &&
            (mode & (SELECT_VSPLIT | SELECT_HSPLIT | SELECT_EXT_VSPLIT | SELECT_RECTIFY)))
            active = SELECT_CHANGE; // the next press corrects it
    }
    // Stays the same until the release, as drag() hands it to the tools. Letting go of a key in
    // the middle of a drag therefore changes nothing.
    hover_mode = mode;
    show_mode();
    return false;
}

bool clv_draw::release(const GdkEventButton &event)
{
    if (is_dragging())
        drag({event.x, event.y}); // the last step may have ended before
    end_drag();
    return false;
}

void clv_draw::end_drag()
{
    tool_button_release(root);
    is_panning = false;
    // The single-use tool is spent on the release and not on the press, so it holds for the whole
    // drag.
    one_tool = hover_mode = 0;
    show_mode();
}

bool clv_draw::motion(const GdkEventMotion &event)
{
    constexpr guint BUTTONS = GDK_BUTTON1_MASK | GDK_BUTTON2_MASK | GDK_BUTTON3_MASK;
    screen_point at{event.x, event.y};
    if (event.is_hint) { // the next one comes after this question
        int x, y;
        GdkModifierType state;
        gdk_window_get_pointer(event.window, &x, &y, &state);
        // The XOR leaves the buttons that differ between the event and now. If one does, the
        // pointer's present place belongs to after a press or release, and that of the event is
        // kept.
        if (((event.state ^ state) & BUTTONS) == 0) // the same drag, and further by now
            at = {double(x), double(y)};
    }
    if (is_dragging() && !(event.state & BUTTONS))
        end_drag(); // a menu or a message has got the release
    if (is_dragging()) {
        drag(at);
        return false;
    }
    // Only outside a drag may the keys change the mode.
    hover_mode = find_mode(event.state);
    tool_motion(root, at, hover_mode);
    show_mode();
    show_pixel(static_cast<int>(at.x), static_cast<int>(at.y));
    return false;
}

void clv_draw::drag(screen_point to)
{
    if (!is_panning) {
        tool_motion(root, to, hover_mode);
        return;
    }
    // The page follows the pointer: 10 pixels to the right at scale 3 lower the offset by 30. Each
    // step starts from the space as it was laid out and from the last pointer, so after running
    // against an edge the page moves again as soon as the pointer turns back.
    offset_x = root.space.offset_x - (to.x - pan.x) * scale;
    offset_y = root.space.offset_y - (to.y - pan.y) * scale;
    pan = to;
    place(false);
    tell_others();
}

void clv_draw::show_pixel(int x, int y)
{
    const clv_img *const image = window.image();
    // The image has the size of the last painting, and the pointer may be outside it, in a drag
    // for instance or after the window has grown.
    if (!picture || !image || x < 0 || y < 0 || x >= image->width || y >= image->height)
        return;
    // Read from the scaled image, so x, y and the colours are those on the screen and not those of
    // the page's own pixel.
    const uint8_t *const pixel = image->row(y) + x * image->bytes_per_pixel();
    const std::string text =
        image->pixel_type == CLV_IMG_GRAY
            ? clv_strdup_printf("imgTyp=Grayscale&x=%d&y=%d&red=0&green=0&blue=0&gray=%d", x, y, pixel[0])
            : clv_strdup_printf("imgTyp=%s&x=%d&y=%d&red=%d&green=%d&blue=%d",
                                picture->loaded().pixel_type == CLV_IMG_INDEXED ? "Indexed%20Color" : "RGB",
                                x, y, pixel[0], pixel[1], pixel[2]);
    kvn_script_signal_send({.name = "signal-view-dbg-changed", .message = text.c_str(), .is_frequent = true});
}

// ---- the part on show ----

void clv_draw::move_by(double x, double y)
{
    // Turns windows into pixels of the full image: half a window of 800 pixels at scale 3 is 1200.
    // Going too far is harmless, as lay_out stops at the edge.
    offset_x = root.space.offset_x + x * scale * self->allocation.width;
    offset_y = root.space.offset_y + y * scale * self->allocation.height;
    place(false);
    tell_others();
}

void clv_draw::tell_others()
{
    if (!takes_part || !synchron)
        return;
    // Sent after place(), so the offsets are the corrected ones. Their fractions are cut off,
    // which loses less than one pixel of the full image.
    const std::string text =
        clv_strdup_printf("fit=%d&scale=%s&offset_x=%d&offset_y=%d", fit, clv_ftoa(scale).c_str(),
                          static_cast<int>(offset_x), static_cast<int>(offset_y));
    kvn_script_signal_send({.name = "signal-draw-move-synchron",
                            .message = text.c_str(),
                            .sender = self,
                            .is_frequent = is_panning});
}

void clv_draw::follow(const script_signal_call &call)
{
    // The sender gets its own signal too and has to ignore it. As nothing below calls tell_others,
    // two widgets cannot keep answering each other.
    if (!call.sender || call.sender == self || !takes_part || !synchron)
        return;
    int its_fit, x, y;
    double wanted;
    call.read({msg_request::integer("fit", its_fit, -1), msg_request::number("scale", wanted),
               msg_request::integer("offset_x", x, -1), msg_request::integer("offset_y", y, -1)});
    // Checked before anything is stored, so a message with a missing offset, read as -1, changes
    // nothing.
    if (its_fit < FIT_ZOOM || its_fit > FIT_HEIGHT || wanted <= 0 || x < 0 || y < 0)
        return;
    fit = its_fit;
    scale = wanted;
    offset_x = x;
    offset_y = y;
    // With a fit other than the free zoom, lay_out replaces the scale received by one for this
    // window's own size.
    place_fitted();
    if (followed)
        followed();
}

} // namespace

GType clv_draw_get_type()
{
    // The type is registered on the first call, and later ones return the same.
    static const GType type = widget_class<clv_draw>("ClvDraw", GTK_TYPE_DRAWING_AREA);
    return type;
}

GtkWidget *clv_draw_new(unsigned tools)
{
    GtkWidget *const draw = widget_new(clv_draw_get_type());
    get(draw).tools = tools;
    return draw;
}

GtkWidget *clv_draw_new_sharing(GtkWidget *other)
{
    // The link has to be there before the page is put in, so that the first painting already asks
    // the owner for pixels.
    GtkWidget *const draw = widget_new(clv_draw_get_type());
    get(draw).shares = other;
    get(draw).active = 0;
    get(other).sharing.push_back(draw);
    // The size and resolution come from the owner's space, since the picture may be a reduced one
    // and does not tell them.
    const view_space &space = get(other).root.space;
    clv_draw_put_image(draw, {get(other).picture, space.full, space.dpi});
    return draw;
}

void clv_draw_put_image(GtkWidget *draw, const clv_draw_page &page)
{
    clv_draw &self = get(draw);
    self.window.forget();
    self.picture = page.picture;
    // From here on the picture and root.space belong together again, and tools get the picture
    // when they ask.
    self.last_space = std::nullopt;
    self.root.has_picture = page.picture != nullptr;
    self.message.clear();
    if (!page.picture) {
        self.repaint();
    } else {
        const view_size shown = page.picture->size;
        // One side of 0 is enough to fall back to the picture's own size.
        const view_size full = page.full.width > 0 && page.full.height > 0 ? page.full : shown;
        // A reduced picture has fewer pixels on the same paper: 100 dpi at 850 pixels width stand
        // for 300 dpi of a page 2550 wide.
        const double own_dpi = double(page.picture->loaded().file_dpi) * full.width / shown.width;
        self.set_size(full, shown, page.dpi > 0 ? page.dpi : static_cast<int>(std::lround(own_dpi)));
        // Taken and cleared before place(), so that a tool which asks for the picture from then on
        // can set it anew. A new page clears it, too, but needs no page_refined, as place() tells
        // the tools that it is new.
        const bool may_refine = std::exchange(self.lacks_details, false) && !page.is_new;
        self.place(page.is_new);
        for (size_t i = 0; may_refine && i < self.root.tools.size(); ++i)
            self.root.tools[i]->page_refined();
        // Made once and kept for later pages. The frame leaves an eighth free on each side: 800 x
        // 1600 gives x 100, y 200, width 600 and height 1200.
        if ((self.tools & SELECT_USER_FORMAT) && !tool_search_by_type(self.root, TOOL_USER_FORMAT)) {
            const double x = full.width / 8, y = full.height / 8;
            full_rect rect{x, y, full.width - 2 * x, full.height - 2 * y};
            // On so small a picture the tool starts with an empty rectangle.
            if (shown.width <= 64 || shown.height <= 64)
                rect = {};
            tool_rect_new(self.root, TOOL_USER_FORMAT, {rect});
            clv_draw_set_active_tool(draw, SELECT_CHANGE);
        }
    }
    // Also done without a picture, so that magnifiers let go of the old one. Each keeps its own
    // fit and scale.
    for (GtkWidget *magnifier : self.sharing)
        clv_draw_put_image(magnifier, page);
}

void clv_draw_expect_page(GtkWidget *draw, view_size full, view_size shown, int dpi)
{
    clv_draw &self = get(draw);
    // Only the first announcement saves the space. A second one before the picture comes would
    // otherwise store the space of a page that was never shown, and the old picture would be drawn
    // with it.
    if (self.picture && !self.last_space)
        self.last_space = self.root.space;
    self.root.has_picture = true;
    self.set_size(full, shown, dpi);
    // Not place(), because the scaled pixels of the last page are still what the screen shows.
    self.lay_out(false);
}

void clv_draw_set_logo(GtkWidget *draw, view_picture_ptr logo)
{
    get(draw).window.forget();
    get(draw).logo = std::move(logo);
    get(draw).repaint();
}

void clv_draw_set_message(GtkWidget *draw, const char *text)
{
    get(draw).message = text ? text : "";
    // The scaled picture stays valid, so drawing is enough. The text lasts until it is replaced or
    // the next page is put in.
    gtk_widget_queue_draw(draw);
}

const view_picture_ptr &clv_draw_get_image(GtkWidget *draw) { return get(draw).picture; }

void clv_draw_set_need_func(GtkWidget *draw, std::function<void(clv_draw_need need)> ask)
{
    get(draw).need = std::move(ask);
}

// ---- the part on show ----

void clv_draw_set_fit(GtkWidget *draw, int fit)
{
    clv_draw &self = get(draw);
    // A 0 or 7 becomes FIT_ZOOM, and FIT_ZOOM itself also sets the scale back to 1, one pixel of
    // the page for one of the window.
    self.fit = fit >= FIT_WINDOW && fit <= FIT_HEIGHT ? fit : FIT_ZOOM;
    if (self.fit == FIT_ZOOM)
        self.scale = 1;
    self.place_fitted();
    self.tell_others();
}

int clv_draw_get_fit(GtkWidget *draw) { return get(draw).fit; }

void clv_draw_set_scale(GtkWidget *draw, double scale, const screen_point *around)
{
    g_return_if_fail(scale > 0);
    clv_draw &self = get(draw);
    const screen_point middle{draw->allocation.width / 2.0, draw->allocation.height / 2.0};
    const screen_point at = around ? *around : middle;
    // A pointer in the margin beside the page is moved to the nearest point on it, which then
    // serves as the fixed point.
    const full_point stays = self.root.space.nearest(self.root.space.to_full(at));
    // With a fit left on, lay_out would overwrite the scale at once.
    self.fit = FIT_ZOOM;
    self.scale = scale;
    // If x = 200 in the window shows 1000 of the page and the new scale is 2, the offset becomes
    // 1000 - 400 = 600, and 600 + 200 * 2 is 1000 again. Near an edge lay_out may still shift it.
    self.offset_x = stays.x - at.x * scale;
    self.offset_y = stays.y - at.y * scale;
    self.place(false);
    self.tell_others();
}

void clv_draw_set_offset(GtkWidget *draw, double x, double y)
{
    clv_draw &self = get(draw);
    if (x >= 0)
        self.offset_x = x;
    if (y >= 0)
        self.offset_y = y;
    // Unlike the other ways to move, this one does not tell the synchronised widgets.
    self.place(false);
}

const view_space &clv_draw_get_space(GtkWidget *draw) { return get(draw).root.space; }

void clv_draw_set_direction(GtkWidget *draw, int direction) { get(draw).root.direction = direction; }

void clv_draw_move_left(GtkWidget *draw) { get(draw).move_by(-0.5, 0); }
void clv_draw_move_right(GtkWidget *draw) { get(draw).move_by(0.5, 0); }
void clv_draw_move_up(GtkWidget *draw) { get(draw).move_by(0, -0.5); }
void clv_draw_move_down(GtkWidget *draw) { get(draw).move_by(0, 0.5); }

// The corners are reached by overshooting: move_by asks for far too much, and the clamp in lay_out
// stops at the edge of the page.
constexpr double FAR = 1e6; // windows: more than any page has
void clv_draw_move_left_top(GtkWidget *draw) { get(draw).move_by(-FAR, -FAR); }
void clv_draw_move_right_top(GtkWidget *draw) { get(draw).move_by(FAR, -FAR); }
void clv_draw_move_left_button(GtkWidget *draw) { get(draw).move_by(-FAR, FAR); }
void clv_draw_move_right_button(GtkWidget *draw) { get(draw).move_by(FAR, FAR); }

void clv_draw_set_synchron(GtkWidget *draw, bool takes_part) { get(draw).takes_part = takes_part; }

void clv_draw_set_followed_func(GtkWidget *draw, std::function<void()> tell)
{
    get(draw).followed = std::move(tell);
}

// ---- tools ----

tool_root &clv_draw_get_tool_root(GtkWidget *draw) { return get(draw).root; }

void clv_draw_set_tools(GtkWidget *draw, unsigned tools) { get(draw).tools |= tools; }

unsigned clv_draw_get_tools(GtkWidget *draw) { return get(draw).tools; }

void clv_draw_set_active_tool(GtkWidget *draw, unsigned tool, bool on)
{
    clv_draw &self = get(draw);
    self.active = tool;
    // A pending single-use tool would outrank the new choice, so it is dropped.
    self.one_tool = self.hover_mode = 0;
    // Makes the tool if it is absent and destroys it if it is present, so repeating a call neither
    // doubles it nor fails.
    const auto switch_tool = [&](tool_kind kind, auto make) {
        // The word class is needed, as the parameter called tool hides the type of that name.
        class tool *const present = tool_search_by_type(self.root, kind);
        if (on && !present)
            make();
        if (!on && present)
            tool_destroy(*present);
    };
    if (tool == SELECT_ENTIRE_IMAGE)
        switch_tool(TOOL_ENTIRE_IMAGE, [&] { tool_entire_image_new(self.root); });
    if (tool == SELECT_ASPLIT)
        switch_tool(TOOL_ASPLIT, [&] { tool_asplit_new(self.root); });
    if (tool == SELECT_MSPLIT)
        switch_tool(TOOL_MSPLIT, [&] { tool_msplit_new(self.root); });
    self.show_mode();
}

unsigned clv_draw_get_active_tool(GtkWidget *draw) { return get(draw).active; }

void clv_draw_set_one_tool(GtkWidget *draw, unsigned tool)
{
    get(draw).one_tool = tool;
    get(draw).hover_mode = 0;
    get(draw).show_mode();
}

void clv_draw_set_busy(GtkWidget *draw, bool busy)
{
    get(draw).is_busy = busy;
    get(draw).show_mode();
}

void clv_draw_set_mode_func(GtkWidget *draw, std::function<void(unsigned mode)> tell)
{
    get(draw).tell_mode = std::move(tell);
    get(draw).show_mode();
}

void clv_draw_set_magnifier_func(GtkWidget *draw, std::function<void(screen_point at)> open)
{
    get(draw).magnifier = std::move(open);
}

tool_parlist clv_draw_get_parlist(GtkWidget *draw, unsigned flags)
{
    clv_draw &self = get(draw);
    tool_parlist list = tool_gen_parlist(self.root, {.flags = flags});
    // The extra entry is added for lists with this flag, and needs a picture to read the
    // resolution from.
    if (!(flags & TOOL_PARLIST_FLAG_LIST) || !self.picture)
        return list;
    const clv_img &image = self.picture->loaded();
    switch (image.format) { // these tell their resolution themselves
    case IMG_TYPE_JFIF:
    case IMG_TYPE_JFXX:
    case IMG_TYPE_JPEG:
    case IMG_TYPE_TIFF:
    case IMG_TYPE_JP2:
    case IMG_TYPE_TIFF64: break;
    default: list.push_back("image_magick_density:" + std::to_string(image.x_resolution));
    }
    return list;
}
