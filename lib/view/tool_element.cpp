/*
 * Tells which part of a shape the pointer is on, and changes the shape when that part is dragged.
 * find() compares in pixels of the window, so the reach stays the same at every zoom, while move()
 * and stretch() work in coordinates of the full image. The part that find() gives is meant to be
 * handed to move(); HIT_ALL and HIT_NEW do not come from find(), so the caller has to choose them.
 */
#include "view/tool_element.h"

#include <array>
#include <cmath>

namespace
{

constexpr double REACH = 8;     // pixels of the window beside a shape that still catch it
constexpr double SMALLEST = 32; // pixels of the picture on show that a drag leaves of a side

bool is_near(double a, double b) { return std::fabs(a - b) <= REACH; }
bool is_near(screen_point a, screen_point b) { return is_near(a.x, b.x) && is_near(a.y, b.y); }

// One side of a rectangle follows the pointer, as long as enough is left of it.
void move_begin(double &begin, double &length, double to, double smallest)
{
    // The far side stays where it is. With begin 100, length 200 and smallest 32, a pointer at 250
    // leaves 50 and is followed; one at 280 would leave 20, so nothing changes.
    const double rest = begin + length - to;
    if (rest > smallest) {
        begin = to;
        length = rest;
    }
}
void move_end(double begin, double &length, double to, double smallest)
{
    // A pointer on the wrong side of `begin` gives a negative length and is ignored here as well,
    // so the rectangle never turns inside out.
    if (to - begin > smallest)
        length = to - begin;
}

} // namespace

// ---- rectangle ----

tool_hit tool_rectangle::find(const view_space &space, screen_point at) const
{
    const screen_point begin = space.to_screen(full_point{rect.x, rect.y});
    const screen_point end = space.to_screen(full_point{rect.x + rect.width, rect.y + rect.height});
    const bool left = is_near(at.x, begin.x), right = is_near(at.x, end.x);
    const bool top = is_near(at.y, begin.y), bottom = is_near(at.y, end.y);
    // Being near the x of a side is not enough, as that also holds far above or below the
    // rectangle; these two limit the hit to the length of the side.
    const bool beside = at.y >= begin.y && at.y <= end.y, above = at.x >= begin.x && at.x <= end.x;
    // Corners are tested before sides, since a point at a corner is near two of them. On a
    // rectangle so small that opposite sides are both in reach, left wins over right and top over
    // bottom.
    if (left && top)
        return HIT_TOP_LEFT;
    if (right && top)
        return HIT_TOP_RIGHT;
    if (left && bottom)
        return HIT_BOTTOM_LEFT;
    if (right && bottom)
        return HIT_BOTTOM_RIGHT;
    if (left && beside)
        return HIT_LEFT;
    if (right && beside)
        return HIT_RIGHT;
    if (top && above)
        return HIT_TOP;
    return bottom && above ? HIT_BOTTOM : HIT_NONE;
}

void tool_rectangle::move(const view_space &space, tool_hit part, full_point from, full_point to)
{
    // The limit is meant on the picture on show, but the rectangle is in full pixels: at a ratio
    // of 4, the 32 become 128.
    const double least_width = SMALLEST * space.ratio_x(), least_height = SMALLEST * space.ratio_y();
    if (part == HIT_ALL) {
        // It stays on the page: a mask would bring it back there.
        rect.x = std::clamp(rect.x + to.x - from.x, 0.0, std::max(space.full.width - rect.width, 0.0));
        rect.y = std::clamp(rect.y + to.y - from.y, 0.0, std::max(space.full.height - rect.height, 0.0));
        return;
    }
    // A corner matches two of these four tests, one for each axis, so its width can stop at the
    // limit while its height still follows the pointer.
    if (part == HIT_TOP_LEFT || part == HIT_LEFT || part == HIT_BOTTOM_LEFT)
        move_begin(rect.x, rect.width, to.x, least_width);
    if (part == HIT_TOP_RIGHT || part == HIT_RIGHT || part == HIT_BOTTOM_RIGHT)
        move_end(rect.x, rect.width, to.x, least_width);
    if (part == HIT_TOP_LEFT || part == HIT_TOP || part == HIT_TOP_RIGHT)
        move_begin(rect.y, rect.height, to.y, least_height);
    if (part == HIT_BOTTOM_LEFT || part == HIT_BOTTOM || part == HIT_BOTTOM_RIGHT)
        move_end(rect.y, rect.height, to.y, least_height);
}

std::vector<full_point> tool_rectangle::outline(const view_space &) const
{
    const double right = rect.x + rect.width, bottom = rect.y + rect.height;
    return {{rect.x, rect.y}, {right, rect.y}, {right, bottom}, {rect.x, bottom}};
}

void tool_rectangle::stretch(double x, double y)
{
    rect = {rect.x * x, rect.y * y, rect.width * x, rect.height * y};
}

// ---- quadrilateral ----

tool_hit tool_rectify_element::find(const view_space &space, screen_point at) const
{
    const std::array<std::pair<full_point, tool_hit>, 4> corners{{{quad.a, HIT_BOTTOM_LEFT},
                                                                  {quad.b, HIT_BOTTOM_RIGHT},
                                                                  {quad.c, HIT_TOP_RIGHT},
                                                                  {quad.d, HIT_TOP_LEFT}}};
    // Only the corners catch the pointer, not the sides between them. Where several are in reach,
    // the first in the order A, B, C, D is taken.
    for (const auto &[corner, part] : corners)
        if (is_near(at, space.to_screen(corner)))
            return part;
    return HIT_NONE;
}

// A dragged corner goes exactly to the pointer, with no smallest size; `from` matters only when
// the whole shape moves.
void tool_rectify_element::move(const view_space &space, tool_hit part, full_point from, full_point to)
{
    switch (part) {
    case HIT_BOTTOM_LEFT: quad.a = to; break;
    case HIT_BOTTOM_RIGHT: quad.b = to; break;
    case HIT_TOP_RIGHT: quad.c = to; break;
    case HIT_TOP_LEFT: quad.d = to; break;
    case HIT_ALL:
        for (full_point *corner : {&quad.a, &quad.b, &quad.c, &quad.d})
            *corner = {corner->x + to.x - from.x, corner->y + to.y - from.y};
        break;
    case HIT_NEW: // upright while it is drawn, from the top left corner
        // D stays fixed, and each axis follows by itself. With D at (100, 100) and a ratio of 1, a
        // pointer at (300, 120) puts the right side at 300 but leaves the lower one, as 120 is not
        // beyond 132.
        if (to.y > quad.d.y + SMALLEST * space.ratio_y())
            quad.a.y = quad.b.y = to.y;
        if (to.x > quad.d.x + SMALLEST * space.ratio_x())
            quad.b.x = quad.c.x = to.x;
        break;
    default: break;
    }
}

// The corners run from the bottom left to the right and then up, while those of a rectangle start
// at the top left and run the other way round.
std::vector<full_point> tool_rectify_element::outline(const view_space &) const
{
    return {quad.a, quad.b, quad.c, quad.d};
}

void tool_rectify_element::stretch(double x, double y)
{
    for (full_point *corner : {&quad.a, &quad.b, &quad.c, &quad.d})
        *corner = {corner->x * x, corner->y * y};
}

// ---- line through the image ----

tool_hit tool_full_line::find(const view_space &space, screen_point at) const
{
    // The position stands for both x and y, so one conversion serves either direction; only the
    // coordinate across the line is read from it.
    const screen_point line = space.to_screen(full_point{position, position});
    if (vertical)
        return is_near(at.x, line.x) ? HIT_VLINE : HIT_NONE;
    return is_near(at.y, line.y) ? HIT_HLINE : HIT_NONE;
}

// The part is not looked at: whatever was hit, the line jumps to the pointer.
void tool_full_line::move(const view_space &, tool_hit, full_point, full_point to)
{
    position = vertical ? to.x : to.y;
}

std::vector<full_point> tool_full_line::outline(const view_space &space) const
{
    if (vertical)
        return {{position, 0}, {position, double(space.full.height)}};
    return {{0, position}, {double(space.full.width), position}};
}

void tool_full_line::stretch(double x, double y) { position *= vertical ? x : y; }

// ---- line between two points ----

tool_hit tool_degree_line_element::find(const view_space &space, screen_point at) const
{
    // Where both ends are in reach, the first one is taken, so a line whose ends coincide is
    // pulled apart by its first end.
    if (is_near(at, space.to_screen(first)))
        return HIT_TOP_LEFT;
    return is_near(at, space.to_screen(second)) ? HIT_BOTTOM_RIGHT : HIT_NONE;
}

void tool_degree_line_element::move(const view_space &, tool_hit part, full_point from, full_point to)
{
    if (part == HIT_TOP_LEFT)
        first = to;
    if (part == HIT_BOTTOM_RIGHT)
        second = to;
    if (part == HIT_ALL) { // as it is: at an edge it stops, and keeps its angle
        // The shift is cut so that the end nearer to zero stops there. With ends at x 30 and 200,
        // a drag by -50 becomes -30 and gives 0 and 170; both ends get the same shift, which keeps
        // the angle.
        const double x = std::max(to.x - from.x, -std::min(first.x, second.x));
        const double y = std::max(to.y - from.y, -std::min(first.y, second.y));
        for (full_point *end : {&first, &second})
            *end = {end->x + x, end->y + y};
    }
}

std::vector<full_point> tool_degree_line_element::outline(const view_space &) const
{
    return {first, second};
}

// With different factors for x and y, the angle of the line changes along with the image.
void tool_degree_line_element::stretch(double x, double y)
{
    first = {first.x * x, first.y * y};
    second = {second.x * x, second.y * y};
}
