/*
 * Turns pointer events on a small window into moves and sizes inside its parent. Outside a drag,
 * motion and entering choose the part under the pointer; a press of button 1 keeps that part and
 * starts a drag. From then on drag() works out a new rectangle in the parent's coordinates, and
 * clv_tool_place() limits and applies it. The box must be in its GtkFixed before it is placed.
 */
#include "view/clv_tool.h"

#include "dialog/icon.h"

#include <algorithm>
#include <utility>

namespace
{

constexpr int BORDER = 4, ENTERED = 8; // pixels; it is easier to catch for who comes from outside
constexpr int SMALLEST = 4 * BORDER;   // a side is longer

// What a drag moves: a side, -1 or 1, in each direction; the whole box.
struct box_part {
    int x = 0, y = 0;
    bool operator==(const box_part &) const = default;
};

// Opposite corners share a cursor: -1, -1 and 1, 1 both give 6, the two other corners give 5.
int cursor_of(box_part part)
{
    if (part.x && part.y)
        return part.x == part.y ? 6 : 5;
    return part.x ? 4 : part.y ? 3 : 2;
}

struct clv_tool {
    explicit clv_tool(GtkWidget *self);
    GdkPoint inside(const GdkEvent *event) const;
    void show_part(GdkPoint at, int margin);
    bool press(const GdkEvent &event);
    bool drag();

    GtkWidget *self, *child = nullptr; // null: none yet
    box_part part;
    int cursor = -1;
    bool dragging = false;
    GdkPoint grab = {}; // the pointer in it, when the drag began
};

clv_tool::clv_tool(GtkWidget *its_self) : self(its_self)
{
    // A GtkFixed has no window by default; without one the box would have no pointer events and no
    // background of its own.
    gtk_widget_set_has_window(self, TRUE);
    on_signal(self, "realize", [this] { // it stands out from light and dark pages
        gtk_widget_modify_bg(self, GTK_STATE_NORMAL, &self->style->bg[GTK_STATE_SELECTED]);
    });
    gtk_widget_add_events(self, GDK_POINTER_MOTION_MASK | GDK_POINTER_MOTION_HINT_MASK |
                                    GDK_BUTTON_MOTION_MASK | GDK_BUTTON_PRESS_MASK | GDK_BUTTON_RELEASE_MASK |
                                    GDK_ENTER_NOTIFY_MASK | GDK_LEAVE_NOTIFY_MASK);
    on_event(self, "button-press-event", [this](GdkEvent *event) { return press(*event); });
    on_event(self, "button-release-event",
             [this](GdkEvent *event) { return event->button.button != 2 && std::exchange(dragging, false); });
    on_event(self, "motion-notify-event", [this](GdkEvent *event) {
        if (dragging)
            return drag();
        show_part(inside(event), BORDER);
        // With motion hints, GDK sends the next motion after it has been asked for. During a drag,
        // gtk_widget_get_pointer() does the asking.
        gdk_event_request_motions(&event->motion);
        return false;
    });
    on_event(self, "enter-notify-event", [this](GdkEvent *event) {
        if (!dragging)
            show_part(inside(event), ENTERED);
        return !dragging;
    });
    gtk_widget_show(self);
}

// Where it happened, in the box: while pages arrive, the pointer may be elsewhere by now.
GdkPoint clv_tool::inside(const GdkEvent *event) const
{
    double x = 0, y = 0;
    int left = 0, top = 0;
    gdk_event_get_root_coords(event, &x, &y);
    gdk_window_get_origin(gtk_widget_get_window(self), &left, &top);
    return {static_cast<int>(x) - left, static_cast<int>(y) - top};
}

// The part there, and its cursor.
void clv_tool::show_part(GdkPoint at, int margin)
{
    // With a margin of 4 and a length of 100, 0 to 3 is the near side, 4 to 96 the middle, and 97
    // or more the far side.
    const auto side = [&](int place, int length) {
        return place < margin ? -1 : place > length - margin ? 1 : 0;
    };
    part = {side(at.x, self->allocation.width), side(at.y, self->allocation.height)};
    if (std::exchange(cursor, cursor_of(part)) != cursor)
        cursor_set(self, cursor);
}

bool clv_tool::press(const GdkEvent &event)
{
    // Double clicks come as event types of their own and start nothing; button 2 is left to other
    // handlers.
    if (event.type != GDK_BUTTON_PRESS || event.button.button == 2)
        return false;
    if (event.button.button == 1) {
        // From here on motion and enter events leave part alone, so the drag keeps the side it
        // began with even if the pointer crosses the box.
        dragging = true;
        grab = inside(&event);
    }
    return true;
}

bool clv_tool::drag()
{
    GtkWidget *const parent = gtk_widget_get_parent(self);
    const int width = parent->allocation.width, height = parent->allocation.height;
    int x = 0, y = 0;
    gtk_widget_get_pointer(parent, &x, &y);
    x = std::clamp(x, 0, width);
    y = std::clamp(y, 0, height);

    GdkRectangle at = self->allocation;
    if (!gtk_widget_get_has_window(parent)) { // then it counts from the window around both
        at.x -= parent->allocation.x;
        at.y -= parent->allocation.y;
    }
    if (part == box_part{}) {
        // Keeps the grabbed point under the pointer: caught 20 pixels from its left, with the
        // pointer now at 150, the box begins at 130.
        at.x = x - grab.x;
        at.y = y - grab.y;
    }
    // The opposite side stays in place. With begin 100 and length 80, pulling the near side to 90
    // gives begin 90 and length 90, so the end is still 180; pulling the far side to 200 gives
    // length 100.
    const auto pull = [](int side, int to, int &begin, int &length) {
        if (side < 0)
            length += begin - to, begin = to;
        if (side > 0)
            length = to - begin;
    };
    pull(part.x, x, at.x, at.width);
    pull(part.y, y, at.y, at.height);
    // A side pulled past the opposite one has a negative length and is refused here, too; the box
    // keeps its last size until the pointer comes back.
    if (at.width > SMALLEST && at.height > SMALLEST)
        clv_tool_place(self, at);
    return true;
}

} // namespace

GType clv_tool_get_type()
{
    static const GType type = widget_class<clv_tool>("ClvTool", GTK_TYPE_FIXED);
    return type;
}

GtkWidget *clv_tool_new() { return widget_new(clv_tool_get_type()); }

void clv_tool_put(GtkWidget *box, GtkWidget *child)
{
    // Remembered for clv_tool_place(), which gives the child its size within the border.
    members<clv_tool>(box).child = child;
    gtk_fixed_put(GTK_FIXED(box), child, BORDER, BORDER);
}

void clv_tool_place(GtkWidget *box, GdkRectangle at)
{
    GtkWidget *const parent = gtk_widget_get_parent(box), *const child = members<clv_tool>(box).child;
    // The upper limit comes first, so a box larger than its parent begins at 0. In a parent 500
    // wide, a box 100 wide that is asked to 450 lands at 400.
    at.x = std::max(std::min(at.x, parent->allocation.width - at.width), 0);
    at.y = std::max(std::min(at.y, parent->allocation.height - at.height), 0);
    gtk_fixed_move(GTK_FIXED(parent), box, at.x, at.y);
    gtk_widget_set_size_request(box, at.width, at.height);
    if (child)
        gtk_widget_set_size_request(child, at.width - 2 * BORDER, at.height - 2 * BORDER);
}
