/*
 * Gives a widget's window a cursor chosen by number. cursor_set has cursor_new make a cursor when
 * its number is first asked for and keeps it in a static array, so that later calls with that
 * number share it.
 */
#include "dialog/icon.h"
#include "foundation/log.h"
#include "platform/data_path.h"

#include <iterator>

namespace
{

struct shape {
    const char *picture; // in data/cursors; null: the default
    int x, y;            // the point that it points with
};
// The position in this table is the number that callers pass: a row put in between would shift
// those after it, and BUSY with them.
constexpr shape shapes[] = {
    {},
    {"magnifier", 8, 8},
    {"trck4way", 8, 8},
    {"trckns", 8, 8},
    {"trckwe", 8, 8},
    {"trcknesw", 8, 8},
    {"trcknwse", 8, 8},
    {"hsplit", 0, 0},
    {"vsplit", 0, 0},
    {"ext_hsplit", 0, 0},
    {"ext_vsplit", 0, 0},
    {"rectangle", 0, 0},
    {},
    {},
    {"rectify", 0, 0},
    {"fill_rect", 0, 0},
    {"fill_border", 0, 0},
    {"user_format", 0, 0},
    {"delete", 0, 0},
    {"hand", 0, 0},
    {"tool_move", 12, 12},
    {"rot_degree", 0, 0},
    {}, // busy: the desktop's own
    {},
};
constexpr int BUSY = 22;

GdkCursor *cursor_new(int index)
{
    if (index == BUSY)
        return gdk_cursor_new(GDK_WATCH);
    const shape &shape = shapes[index];
    if (!shape.picture)
        return nullptr;
    const std::string file = data_path("pixmaps/cursors/" + std::string(shape.picture) + ".png");
    GdkPixbuf *picture = gdk_pixbuf_new_from_file(file.c_str(), nullptr);
    if (!picture) {
        LogPrint(LOG_TIME, "cursor_set: cannot read %s\n", file.c_str());
        return nullptr;
    }
    GdkCursor *cursor = gdk_cursor_new_from_pixbuf(gdk_display_get_default(), picture, shape.x, shape.y);
    g_object_unref(picture);
    return cursor;
}

} // namespace

void cursor_set(GtkWidget *widget, int index)
{
    GdkWindow *window = widget ? gtk_widget_get_window(widget) : nullptr;
    // A widget has no window until it is realized.
    if (!window) {
        LogPrint(LOG_TIME, "WARNING: cursor_set: no %s\n", widget ? "Window" : "Widget");
        return;
    }
    static GdkCursor *cursors[std::size(shapes)]; // each made when it is first needed
    if (index < 0 || index >= int(std::size(shapes)))
        index = 0;
    // A failed cursor stays null, so an unreadable picture is tried, and logged, again at the next
    // call.
    if (!cursors[index])
        cursors[index] = cursor_new(index);
    // Null makes the window use its parent's cursor.
    gdk_window_set_cursor(window, cursors[index]);
}
